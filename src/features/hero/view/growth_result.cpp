/*
 * Plays the result of a hero's growth as a timed chain: the banner, the change of rank, quality or
 * stars, the power and attribute lines, a new skill if there is one, and last the button. Each
 * stage sets the delay for the next, and showChange and showSkill decide how long that is. The
 * stages read one stored GrowthResult, so show stores it before it starts them. The sheet is
 * fitted to the same lines and skill that are told later. Closing is refused until the button is
 * visible, and then the caller's callback runs.
 */
#include "hero/rules/ranks.h"
#include "hero/rules/skills.h"
#include "hero/view/look.h"
#include "hero/view/windows.h"
#include "scene/figure.h"
#include "scene/particles.h"
#include "ui/notices/float_msg.h"
#include "ui/widgets/atlas_num.h"
#include "ui/widgets/rich_text.h"

namespace vq
{

namespace
{

// In seconds. A beat is one move of a part that comes in; a flash is one sweep of light over a
// row, or the pause after a part that has to be read.
constexpr double beat = 0.2, flash = 0.5;
constexpr float lineHeight = 28, skillHeight = 148, margin = 20; // on the sheet, from the attributes down

// The end of a great step, over the whole screen: the hero in his glory, and beside him one after the other what has
// changed, his power, his attributes and a new skill. Only the last thing, the button, closes it.
class ChangeHeroView final : public View
{
public:
    explicit ChangeHeroView(Game& its) : View(its, "hero_result") {}

    void build() override
    {
        picture("night").stopTouches();
        picture("halo").run(forever(rotateBy(30, 360)));
        button("ok").onClicked([this] { closeView(); });
    }

    void show(const ViewArgs& args) override
    {
        result_ = args.as<GrowthResult>();
        const Growth& growth = result_.growth;
        Figure& figure = part<Figure>("figure").costume(largeModelOf(growth.after.id));
        figure.play("cheer", 2, [&figure] { figure.loop("stand"); });
        figure.parent()->add<Particles>("hero_glory").size(320, 20).pos(figure.pos());
        label("hero").setString("hero_name_" + growth.after.id);
        // The order decides when more than one holds: a rise in rank comes before a breakthrough,
        // and what is neither takes the last title.
        label("title").setString(growth.roseInRank()     ? "word_ASu"
                                 : growth.brokeThrough() ? "H_Breach_tips7"
                                                         : "word_RSS");
        // Must come before comeIn, which takes the place where a node stands at the call as its
        // home.
        fitSheet();
        comeIn(part<Node>("banner"), {0, 100}, beat);
        // The banner waits one beat and moves for another, so it is home after 0.4 seconds. Only
        // then does showChange run, and the seconds it returns become the delay before
        // showFigures.
        run(sequence(wait(2 * beat), call([this] { performWithDelay([this] { showFigures(); }, showChange()); })));
    }

protected:
    void onResize() override
    {
        View::onResize();
        // Until show has stored a result there are no lines to measure.
        if (!result_.growth.after.id.empty())
            fitSheet();
    }

private:
    // The sheet is as long as what it has to tell, and stands in the middle with the button below it.
    void fitSheet()
    {
        Node &report = part<Node>("report"), &skill = part<Node>("skill"), &ok = button("ok");
        QEScrollList& attributes = list("lines");
        // Four lines take 4 * 28 = 112; a longer list stops at the list's own height.
        const float listed = std::min(attributes.size().height, float(lines().size()) * lineHeight);
        // The lower edge of what is told. With the list at 300 and four lines it is 300 - 112 - 20
        // = 168, or 300 - 112 - 148 = 40 with a skill. The sheet gives up that height, the button
        // rises by it, and the report sinks by half of it, 84 in the first case, which keeps it in
        // the middle.
        const float end = attributes.pos().y - listed - (newSkill().empty() ? margin : skillHeight);
        skill.pos(skill.pos().x, attributes.pos().y - listed - 12);
        part<Node>("sheet").size(report.size().width, report.size().height - end);
        // Counted from where the button stands now, as is the report below, so a fitting has to
        // start from the places of the layout; otherwise the shifts add up.
        ok.pos(ok.pos().x, end + ok.pos().y);
        report.pos(report.pos().x, report.pos().y - end / 2);
    }

    // Remembers the node's present place, moves it off by the given offset while hidden, and after
    // the delay lets it slide home within one beat.
    static void comeIn(Node& node, Vec2 from, double delay = 0)
    {
        const Vec2 home = node.pos();
        node.visible(false).pos(home + from);
        // The namespace is needed: inside the class the plain name would find the view's own show.
        node.run(sequence(wait(delay), vq::show(), ease(Ease::backOut, moveTo(beat, home))));
    }

    // Gives the seconds that it takes.
    double showChange()
    {
        const auto& [before, after] = result_.growth;
        // New stars are dropped into their row instead of setting an old name beside a new one,
        // and their number decides the time.
        if (result_.growth.gainedStar())
            return dropStars(after.star);
        const auto name = [rose = result_.growth.roseInRank()](QELabel& label, const Hero& hero) {
            rose ? showRank(label, hero.military_lv) : showQuality(label, hero.quality);
        };
        name(label("was"), before);
        name(label("is"), after);
        part<Node>("change").visible(true);
        // Starts after 0.2 seconds and moves for 0.2, so it has arrived within the 0.5 returned
        // below.
        comeIn(label("is"), {-120, 0}, beat);
        return flash;
    }

    double dropStars(int count)
    {
        Node& row = part<Node>("stars");
        showStars(row, count);
        double delay = 0;
        for (const auto& star : row.children()) {
            const Vec2 home = star->pos();
            star->visible(false).setScale(2).pos(home + Vec2{-70, 140});
            // The exchange hands this star the present delay and moves it on by one beat, so the
            // stars start at 0, 0.2, 0.4 and so on.
            star->run(sequence(wait(std::exchange(delay, delay + beat)), vq::show(), moveTo(beat, home),
                               scaleTo(beat, 1), call([&row, home] {
                                   // The spark hangs on the row's parent, so the star's place is
                                   // turned into the parent's coordinates by way of the world's.
                                   row.parent()->add<Particles>("spark").pos(
                                       row.parent()->fromWorld(row.worldOf(home)));
                               })));
        }
        // The end of the last star. With three the delay stands at 0.6 and 0.8 is returned: the
        // last one starts at 0.4, falls for 0.2 and shrinks for 0.2.
        return delay + beat;
    }

    // The attribute lines of this growth. fitSheet counts them and showFigures lists them, so both
    // must get them from here or the sheet would not match its list.
    std::vector<Upgrade::Line> lines() const
    {
        const auto& [before, after] = result_.growth;
        Tables& tables = game.device.tables;
        if (result_.growth.roseInRank())
            return risenLines(allAttributes(tables, before), allAttributes(tables, after));
        auto grown = growthLines(before, after);
        std::erase_if(grown, [](const Upgrade::Line& line) { return line.next == "0"; });
        return grown;
    }

    void showFigures()
    {
        part<QEAtlasNum>("power_was").number(result_.growth.before.sword);
        // Starts at the old power too; reveal rolls it up to the new one.
        part<QEAtlasNum>("power_is").number(result_.growth.before.sword);
        comeIn(part<Node>("power"), {350, 0});
        list("lines").show(lines(), [this](ListRow& row, const Upgrade::Line& line) {
            row.label("name").setString(line.name);
            row.label("now").plain(line.now);
            row.label("next").plain(line.next);
            row.part<Node>("risen").visible(revealed_);
            // The first filling sends a light across the row, which removes itself at the far
            // side. The second filling, from reveal, shows the sign of the rise instead.
            if (!revealed_)
                row.add<Sprite>("glow")
                    .glowing(true)
                    .size(160, 40)
                    .pos(0, row.size().height / 2)
                    .run(sequence(moveBy(flash, {row.size().width, 0}), removal()));
        });
        performWithDelay([this] { reveal(); }, flash);
    }

    void reveal()
    {
        // Set before the refresh, since the rows read it while they are filled again.
        revealed_ = true;
        list("lines").refresh();
        part<Node>("power_risen").visible(true);
        part<QEAtlasNum>("power_is").roll(result_.growth.after.sword);
        // A skill gets half a second to come in before the button appears; without one the button
        // follows at once. Its control is registered in the same step, so that the guide cannot
        // find it earlier.
        performWithDelay(
            [this] {
                button("ok").visible(true);
                game.controls.registerControlID("btn_quickLvUp_confirm", {&button("ok")});
            },
            showSkill() ? flash : 0);
    }

    // The skill that his new rank has opened, or the team skill of his new star.
    std::string newSkill() const
    {
        const auto& [growth, done] = result_;
        const Hero& hero = growth.after;
        if (growth.roseInRank())
            return skillOfRank(game.device.tables, hero.id, hero.military_lv);
        // A breakthrough brings no skill. The empty id then keeps the sheet short and makes
        // showSkill return false.
        return growth.gainedStar() ? teamSkillAt(game.device.tables, hero.id, hero.quality, hero.star).id : "";
    }

    bool showSkill()
    {
        const std::string skill = newSkill();
        if (skill.empty())
            return false;
        // Tells a skill of his own from a team skill; the icon, the sign, the name and the text
        // all follow from it.
        const bool own = result_.growth.roseInRank();
        if (part<QEIcons>("skill_icon").visible(own).visible())
            part<QEIcons>("skill_icon").show({.id = skill});
        picture("team_sign").picture(fmt::format("team_skill_{}", result_.growth.after.quality)).visible(!own);
        label("skill_name").setString((own ? "name_" : "new_legion_name_") + skill);
        part<QERichText>("skill_words").setString(own ? tr("desc_" + skill) : teamSkillEffect(skill, "grassgreen"));
        comeIn(part<Node>("skill"), {350, 0});
        return true;
    }

    // With some ranks the player hears of higher ones, which were a secret before.
    void tellNewRanks() const
    {
        const int rank = result_.growth.after.military_lv, highest = highestKnownRank(rank);
        std::vector<std::string> names;
        // Names the ranks above his present one. At rank 4 with 6 as the highest known, these are
        // 5 and 6.
        for (int next = rank + 1; next <= highest; ++next)
            names.push_back(tr(fmt::format("rank_name_RK{}", next)));
        // Told only if this growth has raised the highest known rank; otherwise the names go
        // unused.
        if (highest > highestKnownRank(result_.growth.before.military_lv))
            showFloatMsg(game, {.text1 = tr("Interface_Unlock_tips4", listed(names))}, game);
    }

    bool onCloseView() override
    {
        // True keeps the view open, so the chain can't be cut off before its last stage.
        if (!button("ok").visible())
            return true;
        tellNewRanks();
        if (result_.done)
            result_.done();
        return false;
    }

    GrowthResult result_;
    // False while the light sweeps over the rows, true from reveal on.
    bool revealed_ = false;
};

}

void registerGrowthResult(Features& features)
{
    features.view<ChangeHeroView>(HeroMgr::resultView);
}

}
