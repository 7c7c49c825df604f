/*
 * Tells which features the player can use, what text explains a locked one, and where the icons
 * stand in the bars. The answers come from one table, copied into `rows_` at the first question,
 * and from facts about the player that other features supply. `whyLocked` and `boolUnlock` judge a
 * single key, while the lists of keys go through `keys`, which filters the rows and sorts them.
 * Scenes pass through `placeOf` first, so icons follow the scene that really counts.
 */
#include "game/unlocks.h"

#include "core/log.h"
#include "game/game.h"
#include "game/scene_ids.h"

#include <algorithm>

namespace vq
{

namespace
{

// The bottom bar has room for five icons; those behind them fold out.
constexpr int bottomRoom = 5;

// Type 3, for example, shows in the city and on the island but not in the hub. An unknown type
// shows nowhere.
bool showsIn(int type, std::string_view place)
{
    switch (type) {
    case 1:
        return true;
    case 2:
        return isTown(place);
    case 3:
        return place == User::cityScene || place == islandScene;
    case 4:
        return place == hubScene || place == islandScene;
    case 5:
        return place == User::cityScene;
    case 6:
        return place == islandScene;
    case 7:
        return place == hubScene;
    default:
        return false;
    }
}

}

const Unlocks::Rows& Unlocks::rows() const
{
    if (!rows_.empty())
        return rows_;
    for (const auto& [key, row] : game_.device.tables.get<FunctionUnlock>())
        rows_[key] = row;
    // Done once on the copy, so later questions see the final bar: weight 5 stays at the bottom,
    // weight 6 moves to `bottomMore`.
    for (auto& [key, row] : rows_)
        if (row.direction == IconBar::bottom && row.weight > bottomRoom)
            row.direction = IconBar::bottomMore;
    return rows_;
}

const FunctionUnlock& Unlocks::getConfigById(std::string_view key) const
{
    // Unknown keys share this default row, so callers get a valid reference and need no null
    // check.
    static const FunctionUnlock none;
    const auto found = rows().find(key);
    return found == rows().end() ? none : found->second;
}

bool Unlocks::reaches(Fact fact, int wanted, const std::string& of) const
{
    const auto& facts = game_.device.features.facts;
    if (const auto owner = facts.find(fact); owner != facts.end())
        return owner->second(game_, of) >= wanted;
    // `insert` succeeds only the first time, so each unanswered fact is logged once however often
    // it is asked for.
    if (unowned_.insert(fact).second)
        printInfo("nobody answers for the {} yet: it counts as reached", wordsOf(fact)[static_cast<std::size_t>(fact)]);
    return true;
}

std::string Unlocks::whyLocked(std::string_view key) const
{
    const FunctionUnlock& row = getConfigById(key);
    switch (awaitedBy(row, [this](Fact fact, int wanted, const std::string& of) {
        const bool isFavour = fact == Fact::svipLevel; // not reached if no feature answers for it
        return (!isFavour || game_.device.features.facts.contains(fact)) && reaches(fact, wanted, of);
    })) {
    case Awaits::nothing:
        return {};
    case Awaits::release:
        return tr("word_funnOpen");
    case Awaits::lordLevel:
        return tr("unlock_condition",
                  tr("copy_lordUnlock", row.lord_lv) + (row.svip_level > 0 ? tr("SIPV_tips7", row.svip_level) : ""));
    case Awaits::task:
        return tr("unlock_task", tr("task_name_" + row.task_id));
    case Awaits::building:
        return tr("unlock_condition", tr("unlock_build", tr("build_name_" + row.need_build), row.build_lv));
    case Awaits::serverDay:
        return tr("unlock_day", row.server_day);
    }
    return {};
}

bool Unlocks::boolUnlock(std::string_view key) const
{
    const std::string why = whyLocked(key);
    if (!why.empty())
        game_.prompts->showMsg(why);
    return why.empty();
}

std::string Unlocks::whyNotForSale(std::string_view key) const
{
    // A zero in the row waives that condition. The lord's level is checked first, so if both are
    // missing, the tip names that one. An svip level that no feature answers for counts as reached
    // here, while `whyLocked` counts it as missing.
    const BuyUnlock& row = game_.device.tables.get<BuyUnlock>().at(key);
    if (row.lv > 0 && !reaches(Fact::lordLevel, row.lv))
        return tr(row.tip, row.lv);
    if (row.svip > 0 && !reaches(Fact::svipLevel, row.svip))
        return tr(row.tip, row.svip);
    return {};
}

std::vector<std::string> Unlocks::keys(auto&& wanted, int FunctionUnlock::*order) const
{
    std::vector<std::string> keys;
    for (const auto& [key, row] : rows())
        if (wanted(row))
            keys.push_back(key);
    // The keys arrive in the map's order, and the stable sort keeps that order between rows of
    // equal value.
    std::ranges::stable_sort(keys, {}, [&](const std::string& key) { return getConfigById(key).*order; });
    return keys;
}

std::vector<std::string> Unlocks::getUnlockItem(int newLevel, int oldLevel) const
{
    return keys(
        [&](const FunctionUnlock& row) {
            // The old level is excluded and the new one included: a rise from 4 to 6 announces
            // rows of level 5 and 6.
            return row.open == FunctionUnlock::State::open && row.reminder && row.lord_lv > oldLevel &&
                   row.lord_lv <= newLevel;
        },
        &FunctionUnlock::lord_lv);
}

std::string Unlocks::getUnlockItemByTaskId(std::string_view taskId) const
{
    const auto found = std::ranges::find_if(rows(), [&](const auto& each) { return each.second.task_id == taskId; });
    // An empty id would match the first row that names no task, hence the check.
    return taskId.empty() || found == rows().end() ? std::string() : found->first;
}

std::vector<std::string> Unlocks::getKeyByDirection(IconBar bar, std::string_view sceneId) const
{
    const std::string place = placeOf(sceneId);
    return keys([&](const FunctionUnlock& row) { return row.direction == bar && showsIn(row.type_mobile, place); },
                &FunctionUnlock::weight);
}

std::pair<IconBar, int> Unlocks::getIconPosWeight(std::string_view key) const
{
    const FunctionUnlock& own = getConfigById(key);
    // A feature inside another one's window has the place of that entrance.
    const FunctionUnlock& row = own.farther_entrance.empty() ? own : getConfigById(own.farther_entrance);
    // Rows of equal weight share a place: with weights 1, 2, 2 and 4 the places are 1, 2, 2 and 4.
    // Scenes and locks don't matter here.
    const auto before = std::ranges::count_if(rows(), [&](const auto& each) {
        return each.second.direction == row.direction && each.second.weight < row.weight;
    });
    return {row.direction, static_cast<int>(before) + 1};
}

std::vector<std::string> Unlocks::getActivitySetsIcon() const
{
    return keys(
        [](const FunctionUnlock& row) { return row.activity_entrance && row.open == FunctionUnlock::State::open; },
        &FunctionUnlock::activity_order);
}

std::vector<std::string> Unlocks::getStrengthenItem() const
{
    return keys([](const FunctionUnlock& row) { return row.farther_entrance == "STRENGTHEN"; },
                &FunctionUnlock::weight);
}

std::string Unlocks::placeOf(std::string_view sceneId) const
{
    const bool hubMissing = (sceneId == hubScene || sceneId == smallHubScene) && !reaches(Fact::packHere, 1, "camelot");
    return hubMissing ? User::cityScene : std::string(sceneId);
}

}
