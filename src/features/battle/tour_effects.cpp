/*
 * Paints two sheets, one of the script looks and one of the buff looks, and takes a picture of
 * each. A Sheet covers the stage with a grid; cell() gives out its places in order, each with a
 * hero and a label, and put() paints a show behind and before him. Each show has a fixed age, so
 * one still moment is seen. The picture has to be taken while the Sheet lives.
 */
#include "battle/view/buff_view.h"
#include "battle/view/skill_player.h"
#include "scene/figure.h"
#include "scene/shapes.h"
#include "tour/walk.h"
#include "ui/widgets/label.h"

// Sheets of what skills and buffs look like, each in a cell of its own.

namespace vq
{

namespace
{

class Sheet
{
public:
    Sheet(Visit& visit, std::size_t cells) : kit(visit.device().tables), size_(visit.game().stage.size())
    {
        // Chosen so that square cells fill the area: 60 cells on 2400 by 1600 give sqrt(90),
        // rounded up to 10 columns of side 240, and six whole rows fit.
        columns_ = static_cast<int>(std::ceil(std::sqrt(static_cast<float>(cells) * size_.width / size_.height)));
        sheet_ = &visit.game().stage.root().add<Box>(size_, rgb(0x7d9a55)).anchor(0, 0).z(SceneManager::MAXIMUM_LEVEL);
    }
    ~Sheet() { sheet_->removeNow(); }

    // The next cell, with a hero in it. It is `width` units of the field wide.
    Node& cell(const std::string& words, float width)
    {
        const float side = size_.width / static_cast<float>(columns_);
        const Vec2 corner{static_cast<float>(count_ % columns_) * side,
                          size_.height - static_cast<float>(count_ / columns_ + 1) * side};
        ++count_;
        Node& cell = sheet_->add<Node>().pos(corner + Vec2{side * 0.5f, side * 0.36f}).setScale(side / width);
        cell.add<Figure>("MH21").z(1);
        cell.add<QELabel>(
                TextOptions{.text = words, .size = "qe_30", .color = "white", .outline = "darkbrown", .shrink = width})
            .pos(0, -width * 0.27f)
            .setScale(width / 320)
            .z(3);
        return cell;
    }

    static void put(Node& cell, const Show& show)
    {
        // The figure has z 1 and the label 3, so one storey goes to 0 and the other to 2. The
        // painter captures a copy of the show, as the caller's may be gone when it paints.
        for (const Storey storey : {Storey::under, Storey::above})
            cell.add<Painter>([=](const Brush& brush) { paint(brush, show, storey); })
                .z(storey == Storey::under ? 0 : 2);
    }

    EffectKit kit;

private:
    Size size_;
    Node* sheet_;
    int columns_ = 1, count_ = 0;
};

void showSkills(Visit& visit)
{
    constexpr float afterHit = 0.3f;
    const auto& scripts = visit.device().tables.get<ScriptLook>();
    Sheet sheet(visit, scripts.size() + 10);
    for (const auto& [id, script] : scripts) {
        Node& cell = sheet.cell(tr(id.starts_with("Lord_") ? "lord_name_" + id.substr(5) : "name_" + id), 320);
        std::vector<Cue> cues = planScript(sheet.kit, script, {.from = {-210, -50}});
        // Takes out cues without an effect, and those that stand still to the left of the hero, on
        // the side of the start at x -210.
        std::erase_if(cues,
                      [](const Cue& cue) { return !cue.show.effect || (cue.show.at.x < 0 && cue.show.way == Vec2()); });
        // What flies is shown half way, together with what it does.
        for (Cue& cue : cues) {
            // What stands still is shown at least 0.3 of its effect's length in: length 1 and
            // lasts 0.4 give max(0.3, 0.2) = 0.3.
            cue.show.age = cue.show.way == Vec2() ? std::max(afterHit * cue.show.effect->length, cue.show.lasts / 2)
                                                  : cue.show.lasts / 2;
            Sheet::put(cell, cue.show);
        }
    }
    visit.picture("skills");
}

void showBuffs(Visit& visit)
{
    using enum BuffLook::Place;
    const auto& looks = visit.device().tables.get<BuffLook>();
    Sheet sheet(visit, looks.size() + 4);
    for (const auto& [id, look] : looks) {
        Node& cell = sheet.cell(id, 250);
        BuffViews buffs;
        buffs.add(id, look, false, sheet.kit);
        // The figure is the front child because cell() adds it first; with something else before
        // it, the filter would go to the wrong node.
        cell.children().front()->filter(buffs.filter(true));
        cell.add<Sprite>("buff_" + id).pos(-90, 120);
        for (const auto& [place, height] :
             {std::pair(teamUnder, 0.0f), {teamUp, 0}, {feet, 0}, {body, 44}, {head, 104}})
            if (const BuffViews::Shown* shown = buffs.at(place, true))
                Sheet::put(cell, {.effect = shown->effect,
                                  .at = {0, height},
                                  .age = 2.7f,
                                  .lasts = Show::forEver,
                                  .under = place == teamUnder});
    }
    visit.picture("buffs");
}

const Walk sheets{"battle-effects",
                  "lord60",
                  [](Visit& visit) {
                      showSkills(visit);
                      showBuffs(visit);
                  },
                  {2400, 1600}};

}

}
