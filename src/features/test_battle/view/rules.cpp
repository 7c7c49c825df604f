/*
 * Edits the battle tuning values kept in the device's local data, by check boxes and by a list of
 * sliders. Each `Dial` turns a slider's percent into the stored whole number and back, and `fill`
 * binds one to a row. Changes are written as they happen, with no button to confirm or undo them.
 * The chosen track and the music volume can also be heard at once.
 */
#include "test_battle/view/test_battle.h"
#include "ui/named.h"
#include "ui/view.h"
#include "ui/widgets/check_box.h"
#include "ui/widgets/slider_bar.h"

namespace vq
{

namespace
{

namespace tuning = battle_tuning;

// A stored whole number as a slider from 0 to 100: it is `offset` and the percent times `times` / `by`.
struct Dial {
    const char* title;
    std::string key;
    // Taken when nothing is stored under the key.
    int fallback;
    int times = 1, by = 1, offset = 0;
    bool roundsUp = false;
    bool inTenths = false;

    // With `times` 30, 50 percent is stored as 1500. With `by` 10 and `roundsUp`, 0 stays 0, but 1
    // to 10 give 1 and 11 to 20 give 2.
    int stored(int percent) const { return offset + (percent * times + (roundsUp ? by - 1 : 0)) / by; }
    // Undoes `stored`, cutting off what falls between two steps: with `times` 100 a value of 250
    // stands at 2 percent. The result isn't held within 0 to 100.
    int percent(std::int64_t value) const { return int((value - offset) * by / times); }
    std::string shown(int percent) const
    {
        // Reads the stored number as tenths, but with the percent's finer steps: at offset 5, 55
        // percent shows 1.05 while 10 is stored. The 0.1 fits only dials with `times` 1 and `by`
        // 10.
        return inTenths ? fmt::format("{:.2f}", (offset + percent * 0.1) / 10) : std::to_string(stored(percent));
    }
};

// The first five must stay in the order of the "sounds" boxes, which find their kind by position.
// The first name of each pair becomes part of stored keys and of the muted list, so renaming it
// loses what was saved.
constexpr std::array<std::pair<const char*, const char*>, 7> figures{{{"footman", "arms_name_S1"},
                                                                      {"bowman", "arms_name_S2"},
                                                                      {"pikeman", "arms_name_S5"},
                                                                      {"magicman", "arms_name_S4"},
                                                                      {"cavalryman", "arms_name_S3"},
                                                                      {"hero", "word_hero"},
                                                                      {"hero_skill", "word_UltimateHero"}}};

std::vector<Dial> dials()
{
    // Steps of 30 up to 3000, and steps of 100 up to 10000.
    std::vector<Dial> all{{"word_SoundInterval", tuning::musicInterval.name, tuning::musicInterval.fallback, 30},
                          {"word_cycle", tuning::musicCycle.name, tuning::musicCycle.fallback, 100}};
    for (const auto& [kind, title] : {std::pair{"atk", "word_ASoundF"},
                                      {"block", "word_BSoundF"},
                                      {"move", "word_MSoundF"},
                                      {"dead", "word_DeadSoundF"}})
        all.push_back(
            {title, std::string(tuning::musicTimes.name) + kind, tuning::musicTimes.fallback, 1, 10, 0, true});
    all.push_back({"word_BM", tuning::backgroundMusicVolume.name, tuning::backgroundMusicVolume.fallback});
    // From 5 to 15 tenths, shown as 0.50 to 1.50; the fallback 10 stands at 50 percent.
    for (const auto& [kind, title] : figures)
        all.push_back({title, std::string(tuning::soldierScale.name) + kind, 10, 1, 10, 5, false, true});
    all.push_back({"word_GridSize", tuning::diamondSize.name, tuning::diamondSize.fallback});
    return all;
}

// Values for tuning battles on this device. Each is stored as it is changed.
class BattleRuleSetting final : public View
{
public:
    explicit BattleRuleSetting(Game& its) : View(its, "test_rules") {}

    void build() override
    {
        connectChoice("melee", tuning::nearlyRule, 3);
        connectChoice("ranged", tuning::farRule, 3);
        connectChoice("track", tuning::backgroundMusic, 7);
        // `playTrack` plays the stored track, not the ticked one, so it relies on the handler from
        // `connectChoice` having stored the choice.
        part<QECheckBoxGroup>("track").onSelectChanged(*this, [this](int, bool) { playTrack(); });
        playTrack();
        connectSounds();
        list("dials").show(dials(), [this](ListRow& row, const Dial& dial) { fill(row, dial); });
    }

private:
    LocalData& local() const { return game.device.local; }

    // Choices are stored from 1 but boxes count from 0, so a stored 3 ticks box 2. A stored number
    // out of range ticks the nearest box and is not corrected in storage. The handler refers to
    // `key` itself, which must therefore outlive the view.
    void connectChoice(const char* name, const LocalKey<int>& key, int choices)
    {
        part<QECheckBoxGroup>(name)
            .setCheckedAt(std::clamp(local().get(key), 1, choices) - 1)
            .onSelectChanged(*this, [this, &key](int index, bool chosen) {
                if (chosen)
                    local().set(key, index + 1);
            });
    }

    void playTrack()
    {
        game.device.music.playMusic(
            fmt::format("battleBgm_{}", std::clamp(local().get(tuning::backgroundMusic), 1, 7)));
    }

    void connectSounds()
    {
        constexpr int soldierKinds = 5;
        auto& sounds = part<QECheckBoxGroup>("sounds");
        // A tick means heard, while the stored list names the muted kinds; hence the test for a
        // count of 0.
        for (int kind = 0; kind < soldierKinds; ++kind)
            sounds.setCheckedAt(
                kind, std::ranges::count(local().get(tuning::shieldMusic), figures[std::size_t(kind)].first) == 0);
        sounds.onSelectChanged(*this, [this](int kind, bool heard) {
            std::vector<std::string> muted = local().get(tuning::shieldMusic);
            // Erased in either case and added again only if muted, so that no kind stands in the
            // list twice.
            std::erase(muted, figures.at(std::size_t(kind)).first);
            if (!heard)
                muted.emplace_back(figures.at(std::size_t(kind)).first);
            local().set(tuning::shieldMusic, muted);
        });
    }

    void fill(ListRow& row, const Dial& dial)
    {
        const auto entitle = [&row, dial](const std::string& value) {
            row.label("title").plain(named(dial.title, value));
        };
        const std::int64_t value = local().getDataByInt(dial.key, dial.fallback);
        // Set before the handler is attached, so opening the panel stores nothing: a value between
        // two steps is kept, and shown exactly in the title, until the slider is moved.
        auto& slider = row.part<QESliderBar>("slider").setBarValue(dial.percent(value));
        row.name(dial.key);
        entitle(dial.inTenths ? fmt::format("{:.2f}", double(value) / 10) : std::to_string(value));
        // The dial is captured by copy, since the list it came from is a temporary.
        slider.onChanged(row, [this, dial, entitle](int percent) {
            local().writeDataByInt(dial.key, dial.stored(percent));
            entitle(dial.shown(percent));
            if (dial.key == tuning::backgroundMusicVolume.name)
                game.device.music.setBackgroundMusicVolume(percent / 100.0);
        });
    }
};

}

void registerBattleRules(Features& features)
{
    features.view<BattleRuleSetting>(battleRulesView);
}

}
