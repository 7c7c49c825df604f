#include "hub/view/hub.h"

#include "hub/model/hub_mgr.h"
#include "hub/model/king_gift_mgr.h"

namespace vq
{

void registerHub(Features& features)
{
    features.manager<HubMgr>();
    features.manager<KingGiftMgr>(true);
}

}
