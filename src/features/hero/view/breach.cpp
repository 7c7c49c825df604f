/*
 * Shows a hero beside what he becomes at the next quality and lets him train for it. Each
 * refresh() looks up his training stage, compares him with a raised copy of himself and fills the
 * training part, which also remembers the stone and its price. The buttons work with these
 * remembered values, so they count on a refresh having come first. The window closes on a
 * breakthrough, or when no stage is left.
 */
#include "hero/rules/growth.h"
#include "hero/view/item_access.h"
#include "hero/view/look.h"
#include "hero/view/windows.h"
#include "scene/figure.h"
#include "scene/particles.h"
#include "ui/named.h"
#include "ui/widgets/atlas_num.h"
#include "ui/widgets/progress_bar.h"
#include "ui/widgets/rich_text.h"

namespace vq
{

namespace
{

// A hero between what he is and what he becomes at the next quality. With all his stars he can train for it, once or
// rapidly, until he breaks through.
class HeroBreachView final : public HeroWindow
{
public:
    explicit HeroBreachView(Game& its) : HeroWindow(its, "hero_breach") {}

    void build() override
    {
        button("once").onClicked([this] { train(TrainingKind::once); });
        button("rapid").onClicked([this] { train(TrainingKind::rapid); });
        button("more").onClicked([this] { showWays(game, stone_, AccessWay::heroMainSoul, hero.id); });
        picture("halo").run(forever(rotateBy(24, 360)));
    }

private:
    void introduce() override { part<Figure>("figure").costume(largeModelOf(hero.id)).loop("stand"); }

    void refresh() override
    {
        const auto [number, stage] = trainingOf(tables(), hero);
        if (!stage)
            return closeView();
        // The raised hero is only a copy for the comparison. He is one quality higher and has the
        // stars the stage gives him, while the hero himself stays as he is.
        Hero next = hero;
        ++next.quality;
        next.star = stage->advance_star;
        label("name").tr("city_at_level", tr("hero_name_" + hero.id), hero.lv);
        part<QEAtlasNum>("power").number(hero.sword);
        const auto lines = growthLines(hero, next);
        showSide("now", hero, lines, &Upgrade::Line::now);
        showSide("next", next, lines, &Upgrade::Line::next);

        // Without all his stars he sees the comparison and a note in place of the training.
        const bool trains = hero.star >= hero.max_star;
        part<Node>("training").visible(trains);
        label("too_early").visible(!trains);
        showTraining(*stage, number);
    }

    void showSide(const char* name, const Hero& shown, const std::vector<Upgrade::Line>& lines,
                  std::string Upgrade::Line::*value)
    {
        const Parts side(&part<Node>(name));
        showQuality(side.label("quality"), shown.quality);
        showStars(side.part<Node>("stars"), shown.star);
        // The colour is read after showQuality() has run, so the numbers take the colour the
        // quality label has by then.
        side.list("growth").show(
            lines, [value, color = side.label("quality").color()](ListRow& row, const Upgrade::Line& line) {
                row.label("name").setString(line.name);
                row.label("value").plain(line.*value).color(color);
            });
    }

    void showTraining(const TrainingStage& stage, int number)
    {
        // Only the first entry of the price is used, so a stage must name at least one item. The
        // two fields set here serve train() and the button that shows where to find the stone.
        std::tie(stone_, each_) = *stage.train_consume.begin();
        picture("stone").picture(stone_ + "_80_80");
        picture("price").picture(stone_ + "_80_80");
        label("held").plain(named("word_CurrentOwned", convertNumber(double(game.books.count(stone_)))));
        label("each").plain(convertNumber(double(each_)));
        auto& bar = part<QEProgressBar>("progress");
        bar.setRate(hero.brech, stage.train_limit);
        // Dividing as floats keeps the fraction: 30 of 120 gives 0.25, where whole numbers would
        // give 0.
        bar.updateScale(float(hero.brech) / float(stage.train_limit));
        part<QERichText>("chance").tr(
            "H_Breach_tips2",
            Markup{fmt::format("<color=grassgreen>{}</color>", tr(fmt::format("H_Breach_probability_{}", number)))});
    }

    void train(TrainingKind kind)
    {
        // Checked before any effect plays, so a refused training shows just the message. Both
        // kinds are checked against the price of a single training.
        if (game.books.count(stone_) < each_)
            return game.prompts->showMsg("msg_code_202");
        Figure& figure = part<Figure>("figure");
        figure.play("skill", [&figure] { figure.loop("stand"); });
        figure.parent()->add<Particles>("hero_training").size(200, 20).pos(figure.pos());
        game.device.music.playEffect("hero_training");
        heroes.breachHero({hero.id, kind}, *this, [this](const Trained& outcome) {
            if (outcome.break_flag)
                closeView();
        });
        if (kind == TrainingKind::once)
            game.stage.keepDoubleTap();
    }

    std::string stone_;
    std::int64_t each_ = 0;
};

}

void registerBreach(Features& features)
{
    features.view<HeroBreachView>(breachView);
}

}
