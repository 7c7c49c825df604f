/*
 * Draws the lord's three skill slots in a screen and lets the player put another skill into one of
 * them. `fill` draws a row from the formation's `skillSlots` and the lord's level, and a tap on a
 * filled row goes to `select`, which lays the chooser beside it. The chosen skill goes out through
 * `setLordSkill`. A change of `skillSlots` comes back as `select(0)`, which hides the chooser and
 * redraws the rows.
 */
#include "formation/model/formation_mgr.h"
#include "formation/view/pages.h"
#include "lord/model/lord_mgr.h"
#include "lord/rules/skills.h"
#include "ui/look.h"

namespace vq
{

namespace
{

constexpr float choiceWidth = 58, chooserMargin = 10;

std::string iconOf(const std::string& skill)
{
    return Pictures::current().has(skill + "_80_80") ? skill + "_80_80" : "SK1_80_80";
}

// The three skills that the lord takes into battle. A tap on one offers his others in its place; a tap on an empty slot
// leads to where he learns them. It is the sheet that catches a tap beside the offer.
class LordSkillsPanel final : public Node
{
public:
    LordSkillsPanel(View& screen, std::map<std::string, Value> unused)
        : screen_(screen), game_(screen.game), unused_(std::move(unused))
    {
        anchor(0, 0).size(screen.size()).z(-1).swallowTouch(false);
        onClick([this](const Touch& touch) {
            if (!screen_.part<Node>("skills").containsWorld(touch.at()))
                select(0);
        });
        screen.list("skill_slots").show(std::vector{1, 2, 3}, [this](ListRow& row, const int& slot) {
            fill(row, slot);
        });
        screen.list("skill_slots").setScrollEnabled(false);
        formations().skillSlots.bind(*this, [this](const SkillSlots&) { select(0); });
    }

private:
    FormationMgr& formations() const { return game_.get<FormationMgr>(); }
    const Lord& lord() const { return game_.get<UserLordMgr>().lord; }

    // A skill out of `unused_` may have no level among the lord's own, so the level shown is at
    // least 1.
    void showSkill(ListRow& row, const std::string& skill) const
    {
        row.picture("icon").picture(iconOf(skill)).size(44, 44);
        row.label("level").tr("lord_level", std::max(1, lord().have_skill.get(skill)));
    }

    void fill(ListRow& row, int slot)
    {
        // Slots count from 1 and tiers from 0, so slot 2 reads tier 1.
        const int opensAt = skillTiers(game_.device.tables).at(std::size_t(slot - 1)).lord_lv;
        const SkillSlots& used = formations().skillSlots.get();
        // A slot above the lord's level counts as empty even if a skill is entered for it.
        const bool locked = lord().lv < opensAt, filled = !locked && used.contains(slot);
        row.part<Node>("light").visible(slot == selected_);
        row.label("level").visible(filled);
        row.label("name").color(colorOf(filled ? "ricewhite" : "grassgreen"));
        if (filled) {
            showSkill(row, used.at(slot));
            row.label("name").tr("lord_name_" + used.at(slot));
        } else {
            row.picture("icon").picture(locked ? "icon_lock" : "plus").size(32, 32);
            row.label("name").tr(locked ? "word_rankOfLord" : "word_canActivate", opensAt);
        }
        row.onClicked([this, slot, locked, filled] {
            if (filled)
                select(slot);
            else if (!locked)
                game_.get<UserLordMgr>().openView("view.LordSeeSKillView");
        });
    }

    // With A, B and C learnt, A in a slot and D in `unused_`, this gives B, C and D, sorted by id.
    std::vector<std::string> choices() const
    {
        std::set<std::string> ids;
        for (const auto& [skill, level] : lord().have_skill)
            ids.insert(skill);
        for (const auto& [slot, skill] : formations().skillSlots.get())
            ids.erase(skill);
        // These come in after the erasing, so they are offered even if a slot holds them.
        for (const auto& [skill, any] : unused_)
            ids.insert(skill);
        return {ids.begin(), ids.end()};
    }

    void select(int slot)
    {
        // Must be set before the refresh, because `fill` compares it with each slot to light the
        // row.
        selected_ = slot;
        screen_.label("swap").visible(!formations().skillSlots.get().empty());
        QEScrollList& slots = screen_.list("skill_slots");
        slots.refresh();
        Node& chooser = screen_.part<Node>("chooser").visible(slot != 0);
        if (slot == 0)
            return;
        const std::vector<std::string> skills = choices();
        // Three skills take 3 * 58 = 174, and the chooser 194 with its margins. With none, the
        // width of 200 leaves room for the text.
        const float width = skills.empty() ? 200 : choiceWidth * float(skills.size());
        // Rows are named from "0", so slot 3 is the item "2".
        const Node& row = *slots.getItem(std::to_string(slot - 1));
        chooser.size(width + 2 * chooserMargin, chooser.size().height);
        // The row lies under another parent, so its centre goes through world coordinates to give
        // the chooser's height.
        chooser.pos(chooser.pos().x, chooser.parent()->fromWorld(row.worldBounds().centre()).y);
        screen_.picture("chooser_back").size(chooser.size());
        screen_.label("no_choice").visible(skills.empty());
        screen_.list("choices").size(width, choiceWidth);
        screen_.list("choices").show(skills, [this, slot](ListRow& choice, const std::string& skill) {
            showSkill(choice, skill);
            choice.onClicked([this, slot, skill] {
                formations().setLordSkill({skill, slot});
                // This returns before the choices are listed again, so the row whose handler is
                // running stays in place.
                select(0);
            });
        });
    }

    View& screen_;
    Game& game_;
    std::map<std::string, Value> unused_;
    // 0 while no slot is chosen.
    int selected_ = 0;
};

}

void showLordSkills(View& screen, std::map<std::string, Value> unused)
{
    constexpr auto name = "lord_skills_panel";
    if (!screen.child(name))
        screen.add<LordSkillsPanel>(screen, std::move(unused)).name(name);
}

}
