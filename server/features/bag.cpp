#include "server/features/features.h"

namespace vq::server
{

void addBag(Actions& actions)
{
    actions.block<Bag>();
    // All six currencies are there from the start, also those of which there is nothing yet.
    actions.newAccount([](Call& call) {
        call.grant({{"G", 5000}, {"D", 100}, {"W", 2000}, {"S", 2000}, {"I", 0}, {"R", 2000}});
    });
    actions.prepared("lord60", [](Call& call) {
        const std::int64_t much = 50'000'000;
        call.grant({{"G", much}, {"D", 1'000'000}, {"W", much}, {"S", much}, {"I", much}, {"R", much}});
    });
}

}
