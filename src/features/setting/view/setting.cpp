#include "setting/view/setting.h"

#include "setting/model/push_notices.h"

namespace vq
{

void registerSetting(Features& features)
{
    features.manager<PushNoticeHelp>();
}

}
