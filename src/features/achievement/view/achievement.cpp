/*
 * Draws the page of achievements from a single server answer. Building the page sends the request.
 * The reply is joined by id with the static table of goals into cards, which are sorted and handed
 * to a list that draws each row through one function. The cards are made anew for each reply, and
 * this page keeps no copy of them.
 */
#include "achievement/view/achievement.h"

#include "achievement/model/achievement_mgr.h"
#include "ui/lists/claimable_row.h"
#include "ui/view.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/stars.h"

namespace vq
{

namespace
{

struct Card {
    std::string id;
    // Points at the row in the tables and doesn't own it.
    const LordAchievement* goal;
    AchievementState state;
};

// What a level asks, counted from 0.
std::string describe(const Card& card, std::size_t level)
{
    const LordAchievement& goal = *card.goal;
    // A goal may have fewer values than levels. The last value then serves for the levels beyond
    // it: with values {3, 5}, level 4 still reads 5.
    const int value = goal.value.at(std::min(level, goal.value.size() - 1));
    return tr("achievement_desc_" + card.id, goal.num[level],
              goal.counts == "hero_rank" ? tr(fmt::format("rank_name_RK{}", value)) : std::to_string(value));
}

void showCard(ListRow& row, const Card& card)
{
    const auto& [id, goal, state] = card;
    const int most = static_cast<int>(goal->num.size());
    const bool complete = state.lv >= most;
    // The level that the card describes, counted from 0. With five levels and `lv` 2 it is 2, so
    // the name ends in 3. With `lv` 5 it stays at 4, so a complete card keeps showing its last
    // level instead of reading past the end.
    const auto next = static_cast<std::size_t>(std::min(state.lv, most - 1));
    row.picture("back").picture(complete ? "row_selected" : "row");
    row.picture("medal").picture("lord_achievement_" + id).opacity(state.lv > 0 ? 255 : 150);
    row.picture("fire").visible(state.lv > 0);
    showStars(row.part<Node>("stars"), state.lv, most);
    row.label("name").tr(fmt::format("achievement_name_{}_{}", id, next + 1));
    fitInto(row.label("words").plain(describe(card, next)), {270, 42});

    row.part<Node>("complete").visible(complete);
    row.part<Node>("next").visible(!complete);
    showRewardIcons(row.part<Node>("rewards"), goal->reward.at(next));
    auto& bar = row.part<QEProgressBar>("progress");
    bar.updateScale(static_cast<float>(state.cur) / static_cast<float>(goal->num[next]));
    bar.setRate(static_cast<double>(state.cur), static_cast<double>(goal->num[next]));
}

// A card for each achievement: the stars that he has, and what the next one asks and brings.
class AchieveMentView final : public View
{
public:
    explicit AchieveMentView(Game& its) : View(its, "achievements") {}

    void build() override
    {
        game.get<AchievementMgr>().getAchievementView({}, *this, [this](const Achievements& told) {
            std::vector<Card> cards;
            // Shows only what both sides know. A goal without levels is dropped, since `showCard`
            // would have no level to clamp to.
            for (const auto& [id, goal] : game.device.tables.get<LordAchievement>())
                if (told.contains(id) && !goal.num.empty())
                    cards.push_back({id, &goal, told.at(id)});
            // Goals with an equal `sort` keep the order of the table.
            std::ranges::stable_sort(cards, {}, [](const Card& card) { return card.goal->sort; });
            list("cards").show(cards, showCard);
        });
    }
};

}

void registerAchievements(Features& features)
{
    features.manager<AchievementMgr>();
    features.view<AchieveMentView>("app.View.Achievement.AchieveMentView");
}

}
