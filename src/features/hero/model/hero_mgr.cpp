/*
 * Carries out what the player does with heroes and tells the rest of the game what came of it.
 * From login on, follow() hears of each update in heroes.had, keeps the hero before and after it
 * in last_, and sends the events. The handlers of finished actions then read last_ for their
 * sounds, result windows and `grown`, so the update has to come before them. The rest between
 * skill upgrades is kept twice: as it was told, and as it applies once VIP is considered. The
 * remaining methods pick and sort heroes for lists and hints, and lead back to a hero's window.
 */
#include "hero/model/hero_mgr.h"

#include "game/call_at.h"
#include "game/plot_event.h"
#include "hero/model/reveal.h"
#include "hero/rules/growth.h"
#include "hero/rules/ranks.h"
#include "hero/rules/skills.h"
#include "vip/rules/vip.h"

namespace vq
{

namespace
{

constexpr std::string_view tutorialHero = "H1"; // the story raises her rank, so that doesn't count as the first time

// What the block of heroes says beside them.
struct AtLogin {
    std::int64_t skill_cd = 0;
    // When it isn't told, onLogin() works out the lock from the length of the rest.
    std::optional<int> clean;
    // When it is told, it decides alone which heroes notOwned() offers.
    std::optional<HeroStates> purchase;

    static void fields(auto& f)
    {
        f("skill_cd", &AtLogin::skill_cd);
        f("clean", &AtLogin::clean);
        f("purchase", &AtLogin::purchase);
    }
};

void takeSummoned(Ledger& me, const SummonHero& asked, const Summoned& got)
{
    Hero& hero = summonHero(me, asked);
    // Each entry is copied because it gets a second key: the answer says `pos`, and the state is
    // read with `hero_pos`. All entries are applied to the one summoned hero, through the
    // reference into the ledger.
    for (auto [key, told] : got.summon) {
        if (told.contains("pos"))
            told["hero_pos"] = told["pos"];
        hero = withState(hero, told);
    }
}

}

// clang-format off
HeroMgr::HeroMgr(Game& its)
    : MgrBase(its, "app.hero.HeroMgr"),
      summon(*this, {.rule = takeSummoned, .done = [this](auto& asked, auto&) { playHeroAction(game, {asked.hero_id}); }}),
      lvUp(*this, {.done = [this](auto&...) { celebrate("click_use_exp"); }}),
      lvUpStar(*this, {.done = [this](auto&...) { showResult("Hero_star"); }}),
      breachHero(*this, {.done = [this](auto&, const Trained& got) {
          // Training that breaks nothing ends here without sound or window; follow() has already
          // told of any change.
          if (got.break_flag)
              showResult("hero_breakthrough");
      }}),
      lvUpSkill(*this, {.done = [this](auto&, const SkillRaised& got) {
          // An answer without a time leaves the present rest alone, whereas a told 0 would end it.
          if (got.cd_time)
              setCoolDown(*got.cd_time, locksSkills(game.device.tables, *got.cd_time));
          game.prompts->showMsg("boss_tips5");
          celebrate("click_lord_skillup");
      }}),
      delSkillCd(*this, {.rule = [this](Ledger& me, auto&...) { me.pay({{"D", skillRestPrice(getSkillCdTime())}}); },
                         .done = [this](auto&...) { setCoolDown(0, false); }}),
      activateSkill(*this, {.done = [this](auto&...) {
          game.prompts->showMsg("word_activateSu");
          celebrate("click_lord_activation");
      }}),
      militarySet(*this, {.done = [this](auto&...) { tellWorn(false); }}),
      militarySetAll(*this, {.done = [this](auto&...) { tellWorn(true); }}),
      militaryUpgrade(*this, {.done = [this](auto&...) { showResult("Hero_star"); }})
// clang-format on
{
    keep(heroes);
}

void HeroMgr::onLogin(const LoginBlocks& blocks, Hold)
{
    const auto told = readWire<AtLogin>(blocks.block(Heroes::block), Heroes::block);
    purchase_ = told.purchase;
    setCoolDown(told.skill_cd, told.clean ? *told.clean == 1 : locksSkills(game.device.tables, told.skill_cd));
    // Filled before the binding, so that the first change of an old hero is compared with his
    // state at login and he isn't announced as new.
    known_ = {heroes.had.begin(), heroes.had.end()};
    // A second login would otherwise bind everything twice, and each change would be told twice.
    following_.endTies();
    heroes.had.bindUpdate(following_, [this](const std::string&, const Hero& hero) { follow(hero); });

    // Both the end of the VIP time and the level can change the waiver. The told rest is kept, so
    // it can be worked out again without the server.
    const auto followVip = [this](const auto&) { showCoolDown(); };
    game.books.mine<Vip>().until.bindWrites(following_, followVip);
    game.user.actorInfo.user_info.vip_lv.bindWrites(following_, followVip);
}

// Whatever has changed a hero, be it a battle's experience or a gift, the others hear of it from here.
void HeroMgr::follow(const Hero& hero)
{
    // Has to be asked before known_ takes in the new state, or this hero's own team skill would
    // count as an earlier one.
    const bool firstTeamSkill = !hero.skill_m.empty() && std::ranges::all_of(known_, [](const auto& entry) {
        return entry.second.skill_m.empty();
    });
    // A new hero is entered as he is, so before and after are equal, and his level, skills and
    // stars don't count as raised.
    const auto [known, isNew] = known_.try_emplace(hero.id, hero);
    last_ = {std::exchange(known->second, hero), hero};

    const Hero& was = last_.before;
    // Several can be true at once and are then sent in this order. They are all settled before the
    // first event goes out, because a listener that changes a hero would overwrite last_, to which
    // `was` refers.
    const std::pair<bool, const char*> news[] = {{isNew, HeroEvent::ADD_NEW_HERO},
                                                 {hero.lv > was.lv, HeroEvent::HERO_LVUP},
                                                 {hero.skills != was.skills, HeroEvent::HERO_MAXSKILL_LVUP},
                                                 {hero.star != was.star, HeroEvent::HERO_LVUP_STAR},
                                                 {last_.roseInRank(), HeroEvent::HERO_LVUP_MILITARY}};
    if (isNew || hero.lv > was.lv)
        game.device.music.playEffect(isNew ? "click_hero_activation" : "Hero_levelup");
    for (const auto& [happened, event] : news)
        if (happened)
            game.events.dispatchEvent({event});
    if (firstTeamSkill)
        game.events.dispatchEvent({PlotEvent::UserStateChange, {{"key", "learn_hero_team_skl"}, {"value", true}}});
}

void HeroMgr::celebrate(const char* sound)
{
    game.device.music.playEffect(sound);
    grown.raise(last_);
}

// Unlike celebrate(), this leaves `grown` to the window, which gets the call to raise it. The
// growth is copied, since last_ may belong to another hero by then.
void HeroMgr::showResult(const char* sound)
{
    game.device.music.playEffect(sound);
    openView(resultView, GrowthResult{last_, [this, growth = last_] { grown.raise(growth); }});
}

void HeroMgr::tellWorn(bool allAtOnce)
{
    Event worn{PlotEvent::MilitarySet};
    // Looks for the slot that is filled now and wasn't before. When all are put on at once the
    // loop is skipped, and the event carries no itemId.
    for (int position = 1; position <= rankSlots && !allAtOnce; ++position)
        if (last_.after.wears(position) && !last_.before.wears(position))
            worn.fields["itemId"] = rankOf(game.device.tables, last_.after).item(position);
    celebrate("click_Wear");
    game.events.dispatchEvent(worn);
}

std::vector<std::string> HeroMgr::owned() const
{
    std::vector<std::string> ids;
    // Heroes without a row in the tables are left out here, and so in whoCan() too.
    for (const auto& [id, hero] : heroes.had)
        if (game.device.tables.get<HeroKind>().find(id))
            ids.push_back(id);
    std::ranges::sort(ids, standsBefore, [this](const std::string& id) -> const Hero& { return *heroes.had.find(id); });
    return ids;
}

std::vector<std::string> HeroMgr::notOwned() const
{
    const auto& kinds = game.device.tables.get<HeroKind>();
    std::vector<std::string> ids;
    // The told list goes before the table; without one, kinds whose `sort` is 1 are offered.
    for (const auto& [id, kind] : kinds)
        if ((purchase_ ? purchase_->contains(id) : kind.sort == 1) && !heroes.had.contains(id))
            ids.push_back(id);
    // Most soul stones first. Being stable, it keeps equals in the order of the table: counts of
    // 3, 10 and 3 become 10, 3, 3 with the two threes as they were.
    std::ranges::stable_sort(ids, std::greater(),
                             [&](const std::string& id) { return game.books.count(kinds.at(id).soulstone); });
    return ids;
}

std::string HeroMgr::whoCan(HeroChore chore) const
{
    Tables& tables = game.device.tables;
    // Whether he has done it, and whether he can.
    const auto ask = [&](const Hero& hero) -> std::pair<bool, bool> {
        switch (chore) {
        case HeroChore::lv_up_skl:
            // Never counts as done, so this hint comes back whenever a hero can raise a skill.
            return {false, !skillsLocked && canRaiseSkill(tables, game.books.mine<Bag>(), hero)};
        case HeroChore::lv_up_mit:
            return hero.id == tutorialHero ? std::pair(false, false)
                                           : std::pair(hero.military_lv > 1, canRise(tables, hero));
        case HeroChore::lv_up_star:
            return {hero.star > 1, soulStonesOf(game.books, hero.id).suffice()};
        case HeroChore::lv_up_team_skl:
            return {!hero.skill_m.empty(), canActivateAny(tables, hero)};
        }
        return {};
    };
    std::string first;
    // One hero who has done the chore makes the answer empty, even if he comes after one who can.
    // If the first could gain a star and the second has two already, nobody is named. So the loop
    // can't stop at the first who can.
    for (const std::string& id : owned()) {
        const auto [hasDone, can] = ask(*heroes.had.find(id));
        if (hasDone)
            return {};
        if (can && first.empty())
            first = id;
    }
    return first;
}

std::int64_t HeroMgr::getSkillCdTime() const
{
    // Rounded up and never negative: 0.2 seconds left count as 1. The price of ending the rest is
    // worked out from this number.
    return static_cast<std::int64_t>(std::ceil(std::max(0.0, coolDownEnd - game.serverTime.now())));
}

void HeroMgr::setCoolDown(std::int64_t seconds, bool locked)
{
    // Bounds what is told: a negative rest ends now, and none lasts longer than a year.
    constexpr std::int64_t aYear = 365 * 24 * 3600;
    toldEnd_ = game.serverTime.now() + static_cast<double>(std::clamp<std::int64_t>(seconds, 0, aYear));
    toldLock_ = locked;
    showCoolDown();
}

// A VIP's skills need no rest. When his time ends, what is left of it counts again, as it does for the server.
void HeroMgr::showCoolDown()
{
    const double now = game.serverTime.now();
    const bool isWaived = vipEffects(game.books).non_skill_upgrade_cool_time == 1;
    // Told 600 seconds at time 1000, the rest ends at 1600. With the waiver at 1100 it shows as
    // ended; worked out again at 1200 without it, 400 seconds are left.
    coolDownEnd = isWaived ? now : std::max(now, toldEnd_);
    // A rest can run without locking anything; both are needed.
    skillsLocked = toldLock_ && coolDownEnd > now;
    // Time running out writes nothing by itself, so the lock has to be lifted by a call at that
    // moment.
    callAt(game, untilUnlocked_, skillsLocked ? coolDownEnd.get() : 0, [this] { skillsLocked = false; });
}

void HeroMgr::saveCloseViewData(AccessWay way, const std::string& hero, int position)
{
    wayBack_ = way;
    left_ = {.hero_idu = hero, .position = position};
}

void HeroMgr::openAllRelevantView()
{
    // Compares by the order of the enumerators, so moving one in AccessWay changes which ways lead
    // back.
    if (wayBack_ < AccessWay::militaryCompose || wayBack_ > AccessWay::heroMainSoul)
        return;
    openView(browseView);
    // The list was opened first so that the hero's window comes after it. Whether he is owned is
    // asked now and not when the way was saved, since he may have been summoned meanwhile.
    if (wayBack_ != AccessWay::heroBrowseSoul)
        openView(heroes.had.contains(left_.hero_idu) ? mainView : noOwnView, left_);
}

void HeroMgr::openHero(const std::string& id)
{
    openView(heroes.had.contains(id) ? mainView : noOwnView, AtHero{id});
}

}
