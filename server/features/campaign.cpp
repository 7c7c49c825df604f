#include "campaign/rules/campaign.h"

#include "server/features/features.h"

namespace vq::server
{

void addCampaign(Actions& actions)
{
    actions.block<Campaign>();
}

}
