/*
 * Keeps the formations that the server has told, one record for each mode, together with the
 * lord's skill slots. getFormation() answers from the records or asks the server, take() stores
 * what comes back, and confirm() writes a saved formation into a record that is already there.
 * Heroes' states that come along with some modes are passed on to the roster. The constructor ties
 * the requests and two outside events to these records, so that they don't grow old.
 */
#include "formation/model/formation_mgr.h"

#include "game/plot_event.h"
#include "hero/model/hero_mgr.h"
#include "lord/model/lord_mgr.h"

namespace vq
{

namespace
{

constexpr auto taskThatPlacesAHero = "MQ_20"; // a server may do it when the task is complete

}

// clang-format off
FormationMgr::FormationMgr(Game& its)
    : ModuleBase(its), setFormation(*this, {.done = [this](auto& asked, auto& saved) { confirm(asked, saved); }}),
      setLordSkill(*this, {.done = [this](auto&, SkillSlots told) {
          // The new answer wins, and slots that it doesn't name keep what they had: told {1: A}
          // over {1: B, 2: C} gives {1: A, 2: C}. The old slots are copied because merge() moves
          // entries out of its source.
          told.merge(SkillSlots(skillSlots.get()));
          skillSlots = std::move(told);
      }}),
      buySoldier(*this, {.done = [this](auto& asked, auto& bought) {
          // For a mode without a record there is nothing to add to. A record that has no number
          // yet counts from 0.
          if (const auto known = records_.find(asked.mode); known != records_.end())
              known->second.soldier_num = known->second.soldier_num.value_or(0) + bought.add_num;
      }}),
      viewFormation_(*this, {.done = [this](auto& asked, auto& told) { take(asked.type, told); }})
// clang-format on
{
    // The server may have changed the preset itself, so the record is dropped and the next
    // getFormation() asks again.
    game.events.addTaskListener(*this, PlotEvent::TaskComplete, [this](const TaskEvent& told) {
        if (told.event.get<std::string>("task") == taskThatPlacesAHero)
            forget(FormationProxyType::PRESET);
    });
    // A newly learned skill goes into a free slot at once. Before the first record the slots
    // haven't been told yet, so there is nothing to fill up.
    game.get<UserLordMgr>().lord.have_skill.bindUpdate(*this, [this](auto&, auto&) {
        if (!records_.empty())
            skillSlots = fillSkillSlots(game.books, skillSlots.get());
    });
}

BaseView* FormationMgr::toOpenView(const char* path, FormationArgs args)
{
    return game.scenes.getScene()->views.open(path, std::move(args));
}

void FormationMgr::getFormation(FormationProxyType mode, Owner& owner, std::function<void(const FormationRecord&)> then)
{
    // Here `then` runs before this method returns. The record belongs to the manager and goes with
    // forget(), so a caller shouldn't keep the reference.
    if (const FormationRecord* known = record(mode))
        return then(*known);
    viewFormation_({mode}, owner, std::move(then));
}

const FormationRecord* FormationMgr::record(FormationProxyType mode) const
{
    const auto known = records_.find(mode);
    return known == records_.end() ? nullptr : &known->second;
}

void FormationMgr::take(FormationProxyType mode, FormationRecord told)
{
    Roster& roster = game.get<HeroMgr>().roster;
    if (mode == FormationProxyType::GUILD_WAR)
        roster.takeList(HeroMode::guildWar, told.war_formation_data);
    else if (mode == FormationProxyType::EXPEDITION)
        roster.takeExpedition(HeroMode::expedition, told.expedition_herolist, writeRecord(told.formation));
    else if (mode == FormationProxyType::ANCIENT_EP)
        roster.takeExpedition(HeroMode::ancientEp, told.theme_expedition_herolist, writeRecord(told.formation));
    // An answer without skills leaves the slots alone, unless it is the very first. This has to be
    // asked before the record is stored, or `records_` would never be empty.
    if (!told.lord_skill.had.empty() || records_.empty())
        skillSlots = told.lord_skill.used;
    records_[mode] = std::move(told);
}

void FormationMgr::confirm(const SetFormation& asked, const FormationSaved& saved)
{
    // Only the numbers that were saved are replaced; the others stay. An unknown mode gets no
    // record, because getFormation() would take the partial one for complete.
    if (const auto known = records_.find(asked.type); known != records_.end())
        for (const auto& [number, entry] : saved.formation)
            known->second.formation[number] = entry;
    // The heroes' states in these modes come with the formation, and aren't in the books.
    if (asked.type >= FormationProxyType::GUILD_WAR)
        for (const auto& [slot, choice] : asked.form_json) {
            Value told = writeRecord(choice);
            told["idu"] = choice.heroidu;
            game.get<HeroMgr>().roster.update(heroModeOf(asked.type), told);
        }
    // Raised last, so that listeners find the records and the roster already changed.
    confirmed.raise(asked);
    if (asked.type == FormationProxyType::PRESET)
        game.events.dispatchEvent({EVENT_PRESET_FMT_CHANGE, {{"fmt_type", asked.type}, {"data", writeRecord(saved)}}});
}

}
