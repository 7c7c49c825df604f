/*
 * Ties the rules of the stable to the rest of the game: when a request is done, its callback here
 * plays the sound and sends the events that other parts listen for. The stable is first asked for
 * at the sign-in; `loaded_` remembers that it came, and openMountView asks again if it didn't.
 */
#include "mount/model/mount_mgr.h"

#include "game/plot_event.h"
#include "lord/model/lord_mgr.h"

namespace vq
{

// clang-format off
MountMgr::MountMgr(Game& its)
    : MgrBase(its, "app.Mgr.MountMgr"),
      trainMount(*this, {.done = [this](auto&, auto&) { cheer(); }}),
      enhanceMount(*this, {.done = [this](auto&, auto& after) { advanced(after); }}),
      exchangeMount(*this, {.done = [this](auto&, auto&) { mounted(); }}),
      riseStarMount(*this, {.done = [this](auto&, auto&) { cheer(), mounted(); }}),
      rideMount(*this, {.done = [this](auto&, auto&) { mounted(); }}),
      view_(*this, {.rule = [](Ledger& me, auto&, auto&) { me.mine<Lord>().mount = me.mine<Stable>().on; },
                    .done = [this](auto&, auto&) { loaded(); },
                    .silent = true})
// clang-format on
{
    keepLater(mountInfo);
}

// The sign-in goes on without mounts too.
void MountMgr::onLogin(const LoginBlocks&, Hold ready)
{
    view_({}, *this, [ready](auto&) {});
}

// Runs after each answer to `view_`, whoever asked. A lord on foot needs no ActorChange.
void MountMgr::loaded()
{
    loaded_ = true;
    if (!mountInfo.on->empty())
        game.events.dispatchEvent({PlotEvent::ActorChange});
}

void MountMgr::openMountView(MountType tab)
{
    // The window counts its tabs from 0 and MountType from 1, so normal opens tab 0 and special
    // tab 1.
    const auto open = [this, tab] { openView(window, Value{{"tab", static_cast<int>(tab) - 1}}); };
    if (loaded_)
        return open();
    view_(
        {}, opening_, [open](auto&) { open(); }, [this] { game.prompts->showMsg("mount_stable_shut"); });
}

bool MountMgr::bolCanExchangeSpecialMount() const
{
    const int world = game.get<UserLordMgr>().getServerLv();
    return std::ranges::any_of(getAllSpecialMount(game.books),
                               [&](const MountKind* mount) { return canExchange(game.books, *mount, world); });
}

bool MountMgr::bolCanBreachSpecialMount() const
{
    return std::ranges::any_of(mountInfo.sp_, [this](const auto& owned) { return canBreach(game.books, owned.first); });
}

bool MountMgr::bolGuideFstMountRide() const
{
    // An empty `on` is no mount that he has, so he counts as not riding.
    return countMounts(game.books) <= 1 && !bolHaveMount(game.books, mountInfo.on);
}

bool MountMgr::bolGuideFstMountRideEnd() const
{
    // The other half of the same case: with two mounts or more, both answers are false.
    return countMounts(game.books) <= 1 && !bolGuideFstMountRide();
}

void MountMgr::cheer()
{
    game.device.music.playEffect("mount_up");
}

void MountMgr::mounted()
{
    game.events.dispatchEvent({PlotEvent::ActorChange});
    game.events.dispatchEvent({PlotEvent::LordMountChange, {{"bFstGuideRideEnd", bolGuideFstMountRideEnd()}}});
}

void MountMgr::advanced(const MountAdvanced& after)
{
    cheer();
    mounted();
    game.events.dispatchEvent({MOUNT_ENHANCE, {{"data", writeRecord(after)}}});
}

}
