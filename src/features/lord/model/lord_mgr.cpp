#include "lord/model/lord_mgr.h"

#include "game/plot_event.h"
#include "lord/rules/fashion.h"

namespace vq
{

namespace
{

// Follows the names of fields into a record. Null where one of them is missing.
const Value& inside(const Value& whole, std::initializer_list<const char*> way)
{
    static const Value nothing;
    const Value* at = &whole;
    for (const char* step : way)
        at = at->contains(step) ? &at->at(step) : &nothing;
    return *at;
}

}

// clang-format off
UserLordMgr::UserLordMgr(Game& its)
    : MgrBase(its, "app.lord.UserLordMgr"),
      updateLordInfo(*this, {.completes = [this](Value& told) { keepFigures(told); },
                             .rule = [](Ledger& me, auto&, auto&) { dropUnlistedFashion(me); }}),
      getLordInfoMsg(*this, {.done = [this](auto&, auto& figures) { openView("view.LordDetailView", figures); }}),
      changeName(*this, {.done = [this](auto&, auto&) { game.events.dispatchEvent({PlotEvent::ActorChange}); }}),
      lvUp(*this, {.done = [this](auto&, auto&) { game.device.music.playEffect("click_use_exp"); }}),
      serverLevelAddition(*this, {.done = [this](auto&, auto& world) { serverLv_ = world.server_lv; }}),
      viewWorld_(*this, {.done = [this](auto&, auto& world) { serverLv_ = world.server_lv; }, .silent = true})
// clang-format on
{
    keep(lord);
    game.network.onBlock(*this, "lord_sword",
                         [this](const Value& sword) { lord.sword = readWire<std::int64_t>(sword); });
    game.network.onBlock(*this, "stamina", [this](const Value& stamina) { lord.power = readWire<int>(stamina); });
}

void UserLordMgr::onLogin(const LoginBlocks& blocks, Hold)
{
    game.device.language.setLordName([name = Weak<UserLordMgr>(this)] { return name ? name->getLordName() : ""; });
    guard("stamina", [&] { takeStaminaFrom(blocks.info); });
    if (!std::exchange(signedIn_, true))
        follow();
    viewWorld_();
}

// A server may tell stamina and power beside the record of the lord instead of within it.
void UserLordMgr::takeStaminaFrom(const Value& basicInfo)
{
    const auto take = [&](Observable<int>& figure, const char* name, std::initializer_list<const char*> otherwise) {
        if (const Value& told = inside(basicInfo, otherwise);
            !told.is_null() && inside(basicInfo, {Lord::block, name}).is_null())
            figure = readWire<int>(told);
    };
    take(lord.power, "power", {"stamina"});
    take(lord.day_power, "day_power", {"user_info", "p_i_l"});
    take(lord.use_power_potion, "use_power_potion", {"user_info", "p_i_num"});
    if (const Value& sword = inside(basicInfo, {"lord_sword"}); !sword.is_null())
        lord.sword = readWire<std::int64_t>(sword);
}

// Such a server leaves them out of an answer that tells only the lord. Then they stay as they were, and so do his mount
// and his wardrobe: no lord loses those.
void UserLordMgr::keepFigures(Value& told) const
{
    const Value known = writeRecord(lord);
    for (const char* field : {"power", "day_power", "use_power_potion", "sword", "mount", "dress", "dressOn"})
        if (told.is_object() && !told.contains(field))
            told[field] = known[field];
}

// Any rule may change the lord's level and power, so both are watched here.
void UserLordMgr::follow()
{
    level_ = celebrated_ = lord.lv;
    oldSword_ = sword_ = lord.sword;
    lord.lv.bindWrites(*this, [this](int level) { levelWritten(level); });
    lord.sword.bindWrites(*this, [this](std::int64_t sword) {
        if (sword != sword_)
            oldSword_ = std::exchange(sword_, sword);
    });
}

void UserLordMgr::levelWritten(int level)
{
    if (level <= std::exchange(level_, level))
        return;
    game.device.music.playEffect("Lord_levelup");
    game.events.dispatchEvent({LORD_LVUP});
}

void UserLordMgr::openLordLvUpView(LevelUp before)
{
    before.oldLv = std::max(before.oldLv, celebrated_);
    if (before.oldLv >= lord.lv)
        return;
    celebrated_ = lord.lv;
    game.scenes.openSeq(getFullViewPath("view.LordLvUpView"), before);
}

void UserLordMgr::celebrateAfter(Node& window)
{
    window.life().bind(*this, [this, before = LevelUp{lord.lv, lord.sword}](Node::Life life) {
        if (life != Node::Life::exit)
            return;
        // The window may be leaving with its whole scene.
        game.timers.performWithDelay(
            *this,
            [this, before] {
                if (lord.lv > std::max(before.oldLv, celebrated_))
                    openLordLvUpView(before);
                else if (lord.sword > before.oldSword)
                    game.events.dispatchEvent({HISTORY_SWORD_UP, {{"sword", lord.sword.get()}}});
            },
            0);
    });
}

std::string UserLordMgr::expBonusText(int serverLevel) const
{
    return inPercent(fmt::format("{:.0f}", 100 * expBonusOf(game.device.tables, lord.lv, serverLevel)));
}

}
