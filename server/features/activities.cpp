#include "activity/rules/fourteen_pay.h"
#include "server/features/features.h"

namespace vq::server
{

void addActivities(Actions& actions)
{
    actions.block<FourteenPay>();
}

}
