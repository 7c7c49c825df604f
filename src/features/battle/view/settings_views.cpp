/*
 * Two views on the settings that BattleSetMgr holds. BattleSetView copies the switches into boxes
 * and writes them back on confirmation, while BattleMusicSetView binds its controls straight to
 * the stored sound settings, so that each change is heard at once. The first opens the second by
 * its registered name, in developer builds.
 */
#include "battle/view/settings_views.h"

#include "battle/model/battle_set_mgr.h"
#include "ui/view.h"
#include "ui/widgets/check_box.h"
#include "ui/widgets/slider_bar.h"
#include "ui/widgets/text_input.h"

namespace vq
{

namespace
{

// The battle's switches, a box to tick for each. They take effect together, when the player confirms.
class BattleSetView final : public View
{
public:
    explicit BattleSetView(Game& its) : View(its, "battle_settings"), set_(game.get<BattleSetMgr>()) {}

    // The boxes hold the player's choice until "confirm" writes it. Closing the view in another
    // way leaves the switches as they were.
    void build() override
    {
        for (const auto& [name, which] : boxes)
            part<QECheckBoxGroup>(name).setCheckedAt(0, set_.isOn(which));
        // A hidden box is still filled above and read on confirmation, so its switch keeps its
        // value.
        part<Node>("fps").visible(game.device.config.SHOW_MEMORY_DISPLAY_BTN);
        button("sounds").onClicked([this] { game.scenes.getScene()->openView(battleSoundView); });
        button("sounds").visible(game.device.config.isDeveloperBuild());
        button("confirm").onClicked([this] {
            for (const auto& [name, which] : boxes)
                set_.set(which, part<QECheckBoxGroup>(name).isCheckedAt(0));
            // Sent once, after the whole loop, so that whoever hears it finds the new state of
            // every switch and no mixture of old and new.
            game.events.dispatchEvent({"BATTLE_SETTING_EVENT"});
            closeView();
        });
    }

private:
    // Each name is that of a check box group in the layout. A further switch needs a line here and
    // a group of that name, and both loops in build then cover it.
    static constexpr std::pair<const char*, BattleSwitch> boxes[] = {{"follow", BattleSwitch::cameraFollow},
                                                                     {"sound", BattleSwitch::soundEffects},
                                                                     {"music", BattleSwitch::music},
                                                                     {"buffs", BattleSwitch::buffIcons},
                                                                     {"fps", BattleSwitch::fps},
                                                                     {"attack", BattleSwitch::atkSound},
                                                                     {"move", BattleSwitch::moveSound}};

    BattleSetMgr& set_;
};

// For developers who tune the noise of battle while they listen: every control acts at once.
class BattleMusicSetView final : public View
{
public:
    explicit BattleMusicSetView(Game& its)
        : View(its, "battle_sounds"), set_(game.get<BattleSetMgr>()), settings_(set_.sounds.settings)
    {
    }

    void build() override
    {
        using enum BattleMusicMgr::Kind;
        auto& skills = settings_.bySkillType;
        auto& soldiers = settings_.bySoldierType;
        // The place in each list is the index of the box in its group, so the order follows the
        // layout and not the numbers of the types: box 0 of the heroes is skill type 3.
        tie("heroes", {&skills[3], &settings_.allows(heroAtk), &skills[1], &skills[2]});
        tie("soldiers", {&settings_.allows(atk), &settings_.allows(block), &settings_.allows(move),
                         &settings_.allows(atked), &settings_.allows(dead)});
        tie("arms", {&soldiers[1], &soldiers[3], &soldiers[2], &soldiers[4], &soldiers[5]});
        tie("hero_volume", settings_.heroVolume);
        tie("soldier_volume", settings_.soldierVolume);
        // tellVolume reads the stored volume, so the handler that tie has set must have written it
        // before this one runs.
        tie("music_volume", settings_.bgMusicVolume).onChanged(*this, [this](int) { tellVolume(); });
        part<QECheckBoxGroup>("all")
            .setCheckedAt(0, set_.isOn(BattleSwitch::music))
            .setCheckedAt(1, set_.isOn(BattleSwitch::soundEffects))
            .onSelectChanged(*this, [this](int index, bool on) {
                set_.set(index == 0 ? BattleSwitch::music : BattleSwitch::soundEffects, on);
                tellVolume();
            });
        tellVolume();
        list("files").show(settings_.musicDuration, [this](ListRow& row, int interval) { fill(row, interval); });
    }

private:
    // The setting is a percentage and the player takes a fraction: 40 becomes 0.4. Dividing by
    // 100.0 avoids integer division, which would give 0 for everything below 100.
    void tellVolume() { game.device.music.setBackgroundMusicVolume(settings_.bgMusicVolume / 100.0); }

    // The handler keeps its own copy of the list, which is a temporary in build. The pointers in
    // it lead into the settings, so those values must not move while the view is open.
    void tie(const char* name, const std::vector<bool*>& switches)
    {
        auto& boxes = part<QECheckBoxGroup>(name);
        for (std::size_t i = 0; i < switches.size(); ++i)
            boxes.setCheckedAt(static_cast<int>(i), *switches[i]);
        boxes.onSelectChanged(*this,
                              [switches](int index, bool on) { *switches.at(static_cast<std::size_t>(index)) = on; });
    }

    // The handler keeps a reference to `volume`, so it must be a stored setting and not a local
    // variable. The bar is returned for callers that want to add a handler.
    QESliderBar& tie(const char* name, int& volume)
    {
        return part<QESliderBar>(name).setBarValue(volume).onChanged(*this, [&volume](int now) { volume = now; });
    }

    void fill(ListRow& row, int interval)
    {
        // A copy, because the handlers below outlive this call and each needs the name of its
        // file.
        const std::string file = row.key();
        row.label("file").plain(file);
        row.button("play").onClicked([this, file] { game.device.music.playEffect(file); });
        // The box says "allowed" but the set holds what is muted, so a tick means that the file
        // isn't in it.
        row.part<QECheckBoxGroup>("allowed")
            .setCheckedAt(0, !settings_.muted.contains(file))
            .onSelectChanged(row, [this, file](int, bool on) {
                // erase and insert return different types; the casts to void let them stand in one
                // conditional.
                on ? void(settings_.muted.erase(file)) : void(settings_.muted.insert(file));
            });
        auto& input = row.part<QETextInput>("interval");
        input.setText(std::to_string(interval));
        input.onEdit(row, [this, file, &input](QETextInput::Edit edit) {
            // Half-typed numbers are passed over; the text is read when editing has ended.
            if (edit != QETextInput::Edit::ended)
                return;
            const std::string& text = input.getText();
            int number = 0;
            const auto [end, fault] = std::from_chars(text.data(), text.data() + text.size(), number);
            // The whole text must be a number from 0 up. Empty text, "12a", "-5" and what
            // overflows an int are refused with a message, and the old interval stays stored.
            if (fault != std::errc() || end != text.data() + text.size() || number < 0)
                return game.prompts->showMsg("word_ReasonableInput");
            settings_.musicDuration.set(file, number);
        });
    }

    // settings_ refers into the manager's sounds and is initialised from set_, so set_ has to be
    // declared first.
    BattleSetMgr& set_;
    BattleMusicMgr::Settings& settings_;
};

}

void registerBattleSettings(Features& features)
{
    // Both views fetch this manager in their constructors, so it has to be registered for them to
    // open.
    features.manager<BattleSetMgr>(true);
    features.view<BattleSetView>(battleSetView);
    features.view<BattleMusicSetView>(battleSoundView);
}

}
