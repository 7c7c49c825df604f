/*
 * Registers three blocks, and gives a new account a city with building B1 in slot 1 and a queue
 * whose time is already up.
 */
#include "city/rules/city.h"
#include "server/features/features.h"

namespace vq::server
{

void addCity(Actions& actions)
{
    actions.block<City>();
    actions.block<SoldierList>();
    actions.block<Technologies>();
    actions.newAccount([](Call& call) {
        City& city = call.mine<City>();
        city.building_list.set("1", {.build_id = "B1"});
        city.queue.set("1", {.start_time = call.now(), .time = call.now()});
        city.move_need = 20;
    });
}

}
