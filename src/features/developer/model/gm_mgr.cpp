/*
 * Tells from the player's basic info whether the account is an administrator's: a missing, null or
 * false mark means no.
 */
#include "developer/model/gm_mgr.h"

namespace vq
{

GmMgr::GmMgr(Game& its) : MgrBase(its, "app.Mgr.GmMgr") {}

bool GmMgr::isAdministrator() const
{
    const Value& info = game.user.getLowLevelBasicInfo().info;
    const auto found = info.find("admin");
    return found != info.end() && !found->is_null() && *found != false;
}

}
