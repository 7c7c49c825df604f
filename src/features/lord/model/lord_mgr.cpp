#include "lord/model/lord_mgr.h"

#include "bag/rules/trades.h"
#include "game/plot_event.h"
#include "lord/model/stronger.h"
#include "session/rules/socket_stp.h"
#include "vip/rules/vip.h"

namespace vq
{

namespace
{

constexpr auto staminaTimer = "LORD_STAMINA";
constexpr auto forgeTimer = "FORGING_ST_CD_TIMER";
constexpr auto titleTimer = "LORD_TITLE_SWEARING_TIMER";

void wearTitle(Ledger& me, const TitleNews& worn)
{
    Lord& lord = me.mine<Lord>();
    lord.title = worn.title;
    lord.title_end_time = worn.end_time.value_or(0);
}

// Null where the way ends early.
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
      updateLordInfo(*this, "LordAction.lordView", {.loads = Lord::block}),
      getLordInfoMsg(*this, "LordAction.LordInfo", {.done = [this](auto&, auto& figures) { openView("view.LordDetailView", figures); }}),
      getProfile(*this, "UserAction.view"),
      changeName(*this, "LordAction.changeName",
                 {.rule = by<ChangeName>(rename), .done = [this](auto&, auto&) { game.events.dispatchEvent({PlotEvent::ActorChange}); }}),
      lvUp(*this, "LordAction.lvUp", {.rule = strongerBy(readBooks), .done = [this](auto&, auto&) { play("click_use_exp"); }}),
      serverLevelAddition(*this, "AttackAction.serverLevelAddition", {.done = [this](auto&, auto& world) { serverLv_ = world.server_lv; }}),
      addLordStamina(*this, "LordAction.addLordStamina",
                     {.rule = [](Ledger& me, auto& food, auto&) { takeStamina(me, food); }, .says = "lord_refreshed"}),
      setLordEquip(*this, "LordAction.setLordEquip",
                   {.rule = strongerBy(wear), .done = [this](auto&, auto&) { play("click_Wear"); }}),
      offLordEquip(*this, "LordAction.offLordEquip", {.rule = strongerBy(takeOff)}),
      doForging(*this, "BuildingAction.doForging",
                {.rule = strongerBy(forge), .done = [this](auto& order, auto& got) { forged(order, got); }}),
      delForgingCd(*this, "BuildingAction.delForgingCd",
                   {.rule = [this](Ledger& me, auto&, auto&) { coolForge(me, forgeRest->until - double(me.now())); },
                    .done = [this](auto&, auto&) { setForgeRest({}); }}),
      unlockLordSkill(*this, "LordAction.unlockLordSkill",
                      {.rule = by(learnLordSkill), .done = [this](auto& skill, auto&) { learned(skill.skill_id); }}),
      lordSkillLvUp(*this, "LordAction.lordSkillLvUp",
                    {.rule = by(raiseLordSkill), .done = [this](auto&, auto&) { play("click_lord_skillup"); }, .says = "boss_tips5"}),
      resetLordSkill(*this, "LordAction.resetLordSkill",
                     {.rule = [](Ledger& me, auto&, auto& refund) { resetLordSkills(me, refund); }, .says = "lord_eq_tips7"}),
      requestSwearTitle(*this, "LordAction.setLordTitle",
                        {.rule = [](Ledger& me, auto& order, auto& worn) { wearTitle(me, order.title ? worn : TitleNews()); },
                         .done = [this](auto& order, auto&) { swore(order); }}),
      reflashLordStamina_(*this, "LordAction.reflashLordStamina", {.silent = true}),
      viewWorld_(*this, "AttackAction.serverLevelAddition",
                 {.done = [this](auto&, auto& world) { serverLv_ = world.server_lv; }, .silent = true}),
      viewForge_(*this, "BuildingAction.forgingView", {.done = [this](auto&, auto& rest) { setForgeRest(rest); }}),
      viewTitles_(*this, "LordAction.lordTitleView", {.done = [this](auto&, auto& owned) { titles.updateTo(owned); titlesLoaded_ = true; }})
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
    if (const Value& forge = inside(blocks.info, {"maincity", "forging"}); forge.is_object())
        guard("forge", [&] {
            setForgeRest({readWire<std::int64_t>(forge.value("end_time", Value(0))),
                          readWire<int>(forge.value("clean", Value(0)))});
        });
    if (!std::exchange(signedIn_, true))
        follow();
    viewWorld_();
}

// A server may tell these beside the lord instead of within him.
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

// Whoever changes the lord, by whichever rule, these follow.
void UserLordMgr::follow()
{
    level_ = celebrated_ = lord.lv;
    oldSword_ = sword_ = lord.sword;
    lord.lv.bindWrites(*this, [this](int level) { levelWritten(level); });
    lord.sword.bindWrites(*this, [this](std::int64_t sword) {
        if (sword != sword_)
            oldSword_ = std::exchange(sword_, sword);
    });
    lord.power.bind(*this, [this](int) { startTimerForPower(); });
    lord.title.bind(*this, [this](const std::string&) { watchTitle(); });
    lord.equip_on.bindAdd(*this, [this](int, const LordEquip&) {
        if (lord.equip_on.size() == 1)
            game.events.dispatchEvent({PlotEvent::UserStateChange, {{"key", "equip_lord_eq"}, {"value", true}}});
    });
    game.events.addTaskListener(*this, PlotEvent::NewDay,
                                [this](const TaskEvent&) { game.books.change([](Ledger& me) { endLordDay(me); }); });
    game.events.addTaskListener(*this, "leavingForStage", [this](const TaskEvent& it) { detour_ = it.event; });
    game.broadcast.onData(*this, static_cast<int>(SOCKET_STP::TITLE_TIMELINESS), [this](const Value& message) {
        titlePushed(readWire<TitleNews>(inside(message, {"info"})));
    });
}

void UserLordMgr::play(const std::string& sound) const
{
    game.device.music.playEffect(sound);
}

void UserLordMgr::at(const std::string& timer, double moment, std::function<void()> step)
{
    const int seconds = static_cast<int>(std::clamp(std::ceil(moment - game.serverTime.now()), 0.0, 1e9));
    game.timers.start(*this, timer, seconds, 1, [step = std::move(step)](const TimerEvent& tick) {
        if (tick.counts <= 0)
            step();
    });
}

// ---- Level and power

void UserLordMgr::levelWritten(int level)
{
    if (level <= std::exchange(level_, level))
        return;
    play("Lord_levelup");
    game.events.dispatchEvent({LORD_LVUP});
}

void UserLordMgr::openLordLvUpView(LevelUp before)
{
    before.oldLv = std::max(before.oldLv, celebrated_);
    if (before.oldLv >= lord.lv)
        return;
    celebrated_ = lord.lv;
    game.scenes.openSeq(getfullViewPath("view.LordLvUpView"), std::move(before));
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
    return fmt::format("{:.0f}%", 100 * expBonusOf(game.device.tables, lord.lv, serverLevel));
}

// ---- Stamina

// It comes back on the server, which is asked one period after each change for as long as there is room.
void UserLordMgr::startTimerForPower()
{
    const StaminaRule& rule = staminaRule(game.device.tables);
    if (lord.power > rule.power_restore)
        return game.timers.stop(staminaTimer);
    game.timers.start(*this, staminaTimer, Timers::forever, rule.time,
                      [this](const TimerEvent&) { reflashLordStamina_(); });
}

std::int64_t UserLordMgr::mostToEat(std::int64_t held, std::int64_t each) const
{
    return mostToUse(held, each, staminaRule(game.device.tables).power_max - lord.power);
}

int UserLordMgr::potionsLeft() const
{
    const int inShop = static_cast<int>(mostToBuy(game.books, staminaPotion));
    return std::max(0, std::min(vipEffects(game.books).power_time - lord.use_power_potion, inShop));
}

std::int64_t UserLordMgr::potionPrice() const
{
    return getAllPrice(game.device.tables.get<DailyOffer>(), staminaPotion, lord.use_power_potion, 1);
}

// ---- The forging house

void UserLordMgr::forgingView(const AtForge& at)
{
    viewForge_({}, *this, [this, at](const ForgeCooldown&) { openView("view.ForgingHouseView", at); });
}

DoForging UserLordMgr::orderFor(const std::string& idu, ForgeWork work) const
{
    const LordEquip* piece = findEquipByIdu(lord, idu);
    const bool worn = slotWorn(lord, idu) > 0;
    DoForging order{.equip_idu = idu, .type = work, .where = worn ? 1 : 2};
    if (piece && (worn || work == ForgeWork::strengthen))
        order.position = equipKind(game.device.tables, piece->id).slot;
    return order;
}

bool UserLordMgr::canForge(const LordEquip& piece, ForgeWork work) const
{
    if (work == ForgeWork::advance)
        return canAdvance(game.books, piece) && game.unlocks.whyLocked("ADVANCE").empty();
    return !forgeRest->blocked && canStrengthen(game.books, piece) && game.unlocks.whyLocked("INTENSIFY").empty();
}

void UserLordMgr::forged(const DoForging& order, const ForgeCooldown& rest)
{
    play("click_B22_strengthen");
    if (order.type == ForgeWork::advance)
        return game.events.dispatchEvent({EQ_QUALITY_LVUP});
    setForgeRest(rest);
    game.events.dispatchEvent({STRENG_EQUIP});
    game.events.dispatchEvent({EQ_STRENG_LVUP});
    if (const LordEquip* piece = findEquipByIdu(lord, order.equip_idu))
        game.prompts->showMsg(tr("forging_grade", piece->streng));
}

void UserLordMgr::setForgeRest(const ForgeCooldown& rest)
{
    forgeRest = ForgeRest{game.serverTime.now() + static_cast<double>(rest.cd), rest.clean == 1 && rest.cd > 0};
    if (forgeRest->blocked)
        at(forgeTimer, forgeRest->until, [this] { forgeRest = ForgeRest(); });
    else
        game.timers.stop(forgeTimer);
}

void UserLordMgr::openAllRelevantView()
{
    const auto idu = detour_.get<std::string>("idu");
    switch (static_cast<LordAccessWay>(detour_.get<int>("way"))) {
    case LordAccessWay::forgingHouseLvUp:
        return forgingView({ForgeWork::advance, idu});
    case LordAccessWay::forgingHouseStreng:
        return forgingView({ForgeWork::strengthen, idu});
    case LordAccessWay::lordFashionStreng:
        game.routes.goTo("fashion", {{"tab", 1}, {"id", idu}});
        return;
    case LordAccessWay::lordMountStreng:
        game.routes.goTo("mount");
        return;
    }
}

// ---- Skills

void UserLordMgr::learned(const std::string& skill)
{
    play("click_lord_activation");
    if (lordSkillLevel(game.device.tables, skill, 1)->type.y == 1)
        game.events.dispatchEvent({PlotEvent::UserStateChange, {{"key", "learn_lord_skl"}, {"value", true}}});
}

bool UserLordMgr::checkFirstUnlockSkl() const
{
    return lord.have_skill.empty() && getHadSkillNumByLordLv(game.device.tables, lord.lv) > 0;
}

// ---- Titles

void UserLordMgr::loadTitles(Owner& owner, std::function<void()> then)
{
    if (titlesLoaded_)
        return then();
    viewTitles_({}, owner, [then = std::move(then)](const OwnedTitles&) { then(); });
}

bool UserLordMgr::hasTitle(const std::string& id) const
{
    const OwnedTitle* title = titles.find(id);
    return title && title->holdsAt(game.serverTime.now());
}

// One countdown, for whichever title he wears now.
void UserLordMgr::watchTitle()
{
    if (!lord.title->empty())
        lastTitle_ = lord.title;
    if (lord.title->empty() || lord.title_end_time == 0)
        return game.timers.stop(titleTimer);
    at(titleTimer, static_cast<double>(lord.title_end_time),
       [this] { game.books.change([](Ledger& me) { wearTitle(me, {}); }); });
}

void UserLordMgr::swore(const WearTitle& order)
{
    watchTitle();
    game.events.dispatchEvent({order.title ? SWEAR_TITLE : NO_SWEAR_TITLE, {{"id", lastTitle_}}});
}

void UserLordMgr::titlePushed(const TitleNews& news)
{
    const LordTitle* row = game.device.tables.get<LordTitle>().find(news.title);
    if (!row)
        return;
    const bool worn = news.title == lord.title.get();
    if (news.end_time || !worn)
        titles.set(news.title, {row->time == 0,
                                row->time == 0 ? std::nullopt
                                               : std::optional(news.end_time.value_or(game.books.now() + row->time))});
    if (worn && news.end_time) {
        game.books.change([&](Ledger& me) { wearTitle(me, news); });
        watchTitle();
    } else if (!worn && hasTitle(news.title) && game.unlocks.whyLocked("TITLE").empty()) {
        titleGained.raise(news.title);
    }
}

}
