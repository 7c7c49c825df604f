/*
 * Compares a hero with a copy of him that has one more star, and asks for that star at the press
 * of the button. introduce() works it all out in one go: the stars, the team skill, the growth and
 * the price in soul stones, which the upgrade panel shows beside its button.
 */
#include "hero/rules/growth.h"
#include "hero/rules/skills.h"
#include "hero/view/look.h"
#include "hero/view/windows.h"
#include "ui/widgets/rich_text.h"

namespace vq
{

namespace
{

// A hero now and with one more star: how he grows, the team skill that it opens, and the soul stones that it takes.
class HeroStarLvUpView final : public HeroWindow
{
public:
    explicit HeroStarLvUpView(Game& its) : HeroWindow(its, "hero_star_up") {}

private:
    void introduce() override
    {
        // A copy, so that the hero himself stays as he is. Only the star differs, so the growth
        // lines show what the star alone brings.
        Hero next = hero;
        ++next.star;
        for (const auto& [side, star] : {std::pair<std::string, int>{"now", hero.star}, {"next", next.star}}) {
            part<QEIcons>(side).show({.id = hero.id, .military_lv = hero.military_lv});
            showStars(part<Node>(side + "_stars"), star);
        }
        // Looked up at his present quality. An empty id means no skill at that star, and the text
        // is then left alone.
        if (const HeroSkill skill = teamSkillAt(tables(), hero.id, hero.quality, next.star); !skill.id.empty())
            part<QERichText>("skill").setString(fmt::format("{} <color=darkgreen>{}</color><br/>{}", tr("legion_tips1"),
                                                            tr("new_legion_name_" + skill.id), tr("legion_tips2")));
        const SoulStones stones = soulStonesOf(game.books, hero.id);
        part<UpgradePanel>("upgrade").show(game, {.lines = growthLines(hero, next),
                                                  .price = {{stones.item, stones.needed}},
                                                  .button = "word_rS",
                                                  .go = [this] {
                                                      heroes.lvUpStar({hero.id});
                                                      // Closes at once, without waiting for an answer to
                                                      // the request.
                                                      closeView();
                                                  }});
    }
};

}

void registerStarUp(Features& features)
{
    features.view<HeroStarLvUpView>(starUpView);
}

}
