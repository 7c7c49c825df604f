#include "vip/rules/vip.h"

#include "server/features/features.h"

namespace vq::server
{

void addVip(Actions& actions)
{
    actions.block<VipTime>();
}

}
