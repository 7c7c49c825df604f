/*
 * Two windows about a hero's ranks: a list of those from 1 to the highest he knows, and the
 * question before a rise, which sends the request. Both fill themselves in introduce() from his
 * present rank and hold no state of their own. Both ask skillOfRank() what a rank opens, and an
 * empty id means that it opens nothing.
 */
#include "hero/rules/ranks.h"
#include "hero/rules/skills.h"
#include "hero/view/look.h"
#include "hero/view/windows.h"
#include "ui/tips/tips_heroes.h"

#include <numeric>

namespace vq
{

namespace
{

// The ranks that a hero has heard of, with his own marked and the skills that they open.
class HeroRankListView final : public HeroWindow
{
public:
    explicit HeroRankListView(Game& its) : HeroWindow(its, "hero_ranks") {}

private:
    void introduce() override
    {
        // A highest known rank of 4 gives the rows 1, 2, 3 and 4.
        std::vector<int> ranks(std::size_t(highestKnownRank(hero.military_lv)));
        std::iota(ranks.begin(), ranks.end(), 1);
        list("ranks").show(ranks, [this](ListRow& row, int rank) {
            const std::string skill = skillOfRank(tables(), hero.id, rank);
            row.picture("own").visible(rank == hero.military_lv);
            row.picture("emblem").picture(rankEmblem(rank));
            showRank(row.label("name"), rank);
            // The skill of a rank above his own is grey; a rank without a skill hides the icon.
            QEIcons& icon = row.part<QEIcons>("skill").show({.id = skill, .grey = rank > hero.military_lv});
            // The skill's id is copied into the click, because the local one ends with this fill.
            icon.onClicked([&icon, skill] { showTips(icon, SkillTips{skill}); }).visible(!skill.empty());
        });
    }
};

// Asks before a rise in rank: what the next rank is worth by itself, and the skill that it opens.
class HeroMilitaryUpgradeResult final : public HeroWindow
{
public:
    explicit HeroMilitaryUpgradeResult(Game& its) : HeroWindow(its, "hero_rank_up") {}

    void build() override
    {
        game.controls.registerControlID("btn_quickLvUp_close", {&button("frame_close")});
        game.controls.registerControlID("btn_quickLvUp_confirm", {&part<UpgradePanel>("upgrade").button()});
    }

private:
    // Rows are keyed by hero and rank, as in "<id>_3". A missing row counts as empty attributes,
    // so the comparison still works.
    Attributes worthOf(int rank) const
    {
        const Attributes* row = tables().get<Attributes>(Rank::table).find(fmt::format("{}_{}", hero.id, rank));
        return row ? *row : Attributes();
    }

    void introduce() override
    {
        // At the highest rank the next one is the present one, so both sides look alike and no
        // attribute has risen.
        const int next = std::min(hero.military_lv + 1, highestRank(tables()));
        // The side's name finds both the icon, "now", and its label, "now_rank".
        for (const auto& [side, rank] : {std::pair<std::string, int>{"now", hero.military_lv}, {"next", next}}) {
            part<QEIcons>(side).show({.id = hero.id, .military_lv = rank});
            showRank(label(side + "_rank"), rank);
        }
        const std::string skill = skillOfRank(tables(), hero.id, next);
        QEIcons& icon = part<QEIcons>("skill").show({.id = skill});
        icon.onClicked([&icon, skill] { showTips(icon, SkillTips{skill}); }).visible(!skill.empty());
        label("opens").setString(skill.empty() ? "word_noNewSkills" : "word_newSkills");
        part<UpgradePanel>("upgrade").show(
            game, {.lines = risenLines(worthOf(hero.military_lv), worthOf(next)), .button = "word_ok", .go = [this] {
                       // The window closes only when the request has been answered.
                       heroes.militaryUpgrade({hero.id}, *this, [this](const auto&) { closeView(); });
                   }});
    }
};

}

void registerRankWindows(Features& features)
{
    features.view<HeroRankListView>(rankListView);
    features.view<HeroMilitaryUpgradeResult>(rankUpView);
}

}
