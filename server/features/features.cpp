#include "server/features/features.h"

namespace vq::server
{

Actions allFeatures()
{
    Actions actions;
    for (auto add : {addSignIn, addPlayers, addClientData, addLord, addCity, addHeroes, addBag, addTasks, addCampaign,
                     addMail, addVip, addActivities})
        add(actions);
    return actions;
}

}
