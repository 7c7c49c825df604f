/*
 * Lays developers' tools over a running battle. Toggles flip a stored flag and hand the battle the
 * whole set of switches at once, other buttons and the buff list force skills and buffs directly,
 * and sliders tint the figures or change the limits on sounds. The stored flags live in the
 * settings manager, so they outlast this view. Reloaded tables serve only the next battle.
 */
#include "battle/view/debug_view.h"

#include "battle/model/battle_set_mgr.h"
#include "battle/view/main_view.h"
#include "core/log.h"
#include "ui/widgets/drop_down.h"
#include "ui/widgets/slider_bar.h"

namespace vq
{

namespace
{

// Buttons that stop walking, striking and harm or force a skill, lists of buffs and heroes, and sliders for the
// figures' colours and the noise.
class BattleDebugView final : public View
{
public:
    explicit BattleDebugView(BattleMainView& main)
        : View(main.game, "battle_debug"), main_(main), set_(game.get<BattleSetMgr>())
    {
    }

    void build() override
    {
        button("again").onClicked([this] {
            givenUp_ = main_.run().pause();
            game.routes.goTo("test_formation");
        });
        button("reload").onClicked([this] {
            set_.reloadTables();
            printInfo("the next battle reads its tables anew");
        });
        toggle("move", set_.debug.switches.noMove, "word_StopMoving", "word_StartMoving");
        toggle("attack", set_.debug.switches.noAttack, "word_StopAttack", "word_StartAttack");
        toggle("hurt", set_.debug.switches.noHurt, "battle_no_harm", "word_injured");
        // This one is no switch of the battle. It only tells the two active skill buttons below
        // which camp to use.
        toggle("side", forEnemy_, "word_switch2", "word_switch1");
        // Side and hero are read at the press, so the latest choice counts.
        button("active1").onClicked([this] { battle().forceSkill(forEnemy_ ? 2 : 1, hero_, 1); });
        button("active2").onClicked([this] { battle().forceSkill(forEnemy_ ? 2 : 1, hero_, 2); });
        // The side and the chosen hero don't matter here: it is always camp 2, with no hero named.
        button("ultimate").onClicked([this] { battle().forceSkill(2, {}, 3); });
        buildLists();

        for (const char* name : {"hue", "red", "green", "blue"})
            slider(name).onChanged(*this, [this](int) { dye(); });
        // The sliders' starting numbers are written to the settings straight away, so merely
        // opening this view already replaces both values.
        for (const auto& [name, value] :
             {std::pair("sounds", &set_.sounds.maxEffectInSecond), {"window", &set_.sounds.cycleLoop}})
            *value = slider(name).onChanged(*this, [value = value](int now) { *value = now; }).getNum();
    }

private:
    sim::Battle& battle() { return main_.run().battle(); }
    QESliderBar& slider(const char* name) { return part<QESliderBar>(name); }

    // The handler keeps `on` by reference, so it must be a setting or a member that lives as long
    // as the button.
    void toggle(const char* name, bool& on, const char* whileOff, const char* whileOn)
    {
        QEButton& pressed = button(name);
        pressed.setLabelString(on ? whileOn : whileOff).onClicked([=, this, &pressed, &on] {
            on = !on;
            pressed.setLabelString(on ? whileOn : whileOff);
            // All switches go each time, not just the one that was flipped, joined with what the
            // open debug mode adds.
            battle().setSwitches(debugSwitches(set_));
        });
    }

    void buildLists()
    {
        std::vector<std::string> buffs, heroes;
        // The list takes the row's buffId and not its key, because that is what forceBuff is
        // given.
        for (const auto& [id, buff] : main_.run().tables().buffs)
            buffs.push_back(buff.buffId);
        // The hero listed last stays in hero_, so the active skills have one before anything is
        // picked. Without heroes it stays empty and the list is hidden.
        for (const sim::BattleTeam* team : battle().army(1))
            if (team->hasHero())
                heroes.push_back(hero_ = team->heroId);
        part<QEDropDownList>("buffs").setTexts(buffs);
        // The handler owns a copy of the list, since the local one is gone by the time an index
        // arrives.
        part<QEDropDownList>("buffs").onSelect(*this, [this, buffs](int index) {
            printInfo("buffId = {}", buffs.at(static_cast<std::size_t>(index)));
            battle().forceBuff(buffs.at(static_cast<std::size_t>(index)));
        });
        part<QEDropDownList>("heroes").setTexts(heroes);
        part<QEDropDownList>("heroes").onSelect(
            *this, [this, heroes](int index) { hero_ = heroes.at(static_cast<std::size_t>(index)); });
        part<Node>("heroes").visible(!heroes.empty());
    }

    void dye()
    {
        // Moving one slider sends all four values again. Each colour must lie within 0 to 255 to
        // fit the byte.
        const auto of = [this](const char* name) { return static_cast<std::uint8_t>(slider(name).getNum()); };
        for (BattleTeamView* team : main_.field().teams())
            team->dye(static_cast<float>(slider("hue").getNum()), {of("red"), of("green"), of("blue")});
    }

    BattleMainView& main_;
    BattleSetMgr& set_;
    Hold givenUp_; // the battle must not go on, and end, behind the editor of the next one
    std::string hero_;
    bool forEnemy_ = false;
};

}

sim::BattleSwitches debugSwitches(const BattleSetMgr& set)
{
    // A copy, so the debug mode adds its two freedoms without changing the stored switches. It can
    // turn them on but never off.
    sim::BattleSwitches switches = set.debug.switches;
    switches.freeSkills |= set.debug.open;
    switches.quickLord |= set.debug.open;
    return switches;
}

void addDebugView(BattleMainView& main)
{
    auto view = std::make_unique<BattleDebugView>(main);
    view->prepare();
    main.addChild(std::move(view)).anchor(0, 0);
}

}
