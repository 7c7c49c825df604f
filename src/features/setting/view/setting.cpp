/*
 * Builds the settings window with its pages, and a small window that restarts the game in another
 * language. The sound and switch pages work directly on game.device.settings, so a change holds
 * before it is saved. SystemSettingView keeps a copy from its opening, compares the two on
 * closing, and then saves or puts the copy back. Notices and language go their own ways:
 * PushNoticeHelp stores a notice switch by itself, and restartIn() saves the settings and starts
 * the game anew.
 */
#include "setting/view/setting.h"

#include "core/language.h"
#include "setting/model/push_notices.h"
#include "setting/view/account.h"
#include "ui/widgets/slider_bar.h"
#include "ui/widgets/switch.h"
#include "ui/windows/message_box.h"
#include "ui/windows/tabbed_window.h"

namespace vq
{

namespace
{

constexpr const char* soundPage = "app.View.setting.SoundPage";
constexpr const char* switchPage = "app.View.setting.SwitchPage";
constexpr const char* languagePage = "app.View.setting.LanguagePage";
constexpr const char* noticePage = "app.View.setting.PushNoticeSettingView";

// One row of a SwitchPage: a text key and the member of Settings that it turns. The pointer to
// member lets a single page class serve both the battle and the map tab.
struct Switch {
    const char* text;
    Observable<bool> Settings::*setting;
};
using Switches = std::vector<Switch>;

const Switches battleSwitches = {
    {"setUp_type_2_1", &Settings::battleShowHeroHp},   {"setUp_type_2_2", &Settings::battleShowSoldierHp},
    {"setUp_type_2_3", &Settings::battleShowHeroHurt}, {"setUp_type_2_4", &Settings::battleShowSoldierHurt},
    {"setUp_type_2_5", &Settings::battleLordSkillAni}, {"setUp_type_2_6", &Settings::battleLookAtHero},
};
const Switches mapSwitches = {
    {"setUp_type_3_1", &Settings::camelotHidePlayer},
    {"setUp_type_3_9", &Settings::camelotOnlyGuild},
    {"setUp_type_3_2", &Settings::camelotHideTitle},
    {"setUp_type_3_3", &Settings::camelotHideEffect},
};

// The order of the flags on the page. fill() looks each code up with at(), so a new one needs its
// row in the Language table too.
constexpr const char* languages[] = {"bg", "cs", "de", "en", "es", "fr", "hu", "id", "it",
                                     "pl", "pt", "ro", "ru", "th", "tr", "vi", "zh", "zh_tw"};

// Music and sounds: on or off, and how loud.
class SoundPage final : public View
{
public:
    explicit SoundPage(Game& its) : View(its, "setting_sound") {}

    void build() override
    {
        Settings& settings = game.device.settings;
        connect("music", settings.bgMusic, settings.bgMusicVol);
        connect("effects", settings.effectMusic, settings.effectVol);
    }

private:
    // Expects two parts in the layout, the second named after the first: "music" for the switch
    // and "musicVolume" for the slider.
    void connect(const std::string& name, Observable<bool>& on, Observable<int>& volume)
    {
        part<QESwitch>(name).follow(on);
        // The captured reference leads into the device's settings and not into this page, and
        // assigning to it changes the volume at once.
        part<QESliderBar>(name + "Volume").setBarValue(volume).onChanged(*this, [&volume](int percent) {
            volume = percent;
        });
    }
};

// A list of settings that are on or off.
class SwitchPage final : public View
{
public:
    explicit SwitchPage(Game& its) : View(its, "setting_switches") {}

    // The rows come from the tab's `args`, which therefore have to be of type Switches.
    void show(const ViewArgs& args) override
    {
        list("switches").show(args.as<Switches>(), [this](ListRow& row, const Switch& each) {
            row.label("title").setString(each.text);
            // Joins the row's member pointer to the live settings: the first battle row ends up at
            // settings.battleShowHeroHp.
            row.part<QESwitch>("switch").follow(game.device.settings.*each.setting);
        });
    }
};

// A flag for each language, with a mark on the one that the game speaks.
class LanguagePage final : public View
{
public:
    explicit LanguagePage(Game& its) : View(its, "setting_language") {}

    void build() override
    {
        label("header").plain(_TC("word_Languages"));
        // The array is copied into a vector that lives only for this call, which is why fill()
        // captures `code` by value in its handler.
        list("languages")
            .show(std::vector<std::string>(std::begin(languages), std::end(languages)),
                  [this](ListRow& row, const std::string& code) { fill(row, code); });
    }

private:
    void fill(ListRow& row, const std::string& code)
    {
        const Language& language = game.device.tables.get<Language>().at(code);
        const bool chosen = code == game.device.language.getNowLang();
        row.picture("back").picture(chosen ? "row_selected" : "row");
        row.picture("flag").picture(language.flag);
        row.picture("chosen").visible(chosen);
        row.label("name").plain(language.name);
        row.onClicked([this, code, &language] {
            // The question is given the game as its owner, and its handler holds the game and the
            // code but not the page, so the restart doesn't depend on the page still being there.
            askToConfirm(game, {.text = tr("language_Choice_tips2", language.name), .type = MsgBoxType::eQuery}, game,
                         [&game = game, code] { restartIn(game, code); });
        });
    }
};

// What the phone may remind the player of.
class PushNoticeSettingView final : public View
{
public:
    explicit PushNoticeSettingView(Game& its) : View(its, "setting_notices") {}

    void build() override
    {
        auto& notices = game.get<PushNoticeHelp>();
        list("kinds").show(game.device.tables.get<RemindTip>(), [&notices](ListRow& row, const RemindTip& kind) {
            row.label("title").setString(kind.type_key);
            // No actual notice is at hand here, so general words fill the place of the soldiers in
            // the text.
            row.label("words").tr(kind.key, tr("setting_any_soldiers"));
            // The state lies in a map of PushNoticeHelp and not in an Observable, and a change
            // also has to push or cancel, so this switch gets a handler instead of follow(). Since
            // the choice isn't part of Settings, closing the window neither asks about it nor
            // takes it back.
            row.part<QESwitch>("switch").show(notices.isOn(kind.id),
                                              [&notices, &kind](bool on) { notices.setOn(kind.id, on); });
        });
    }
};

// The settings. A change holds at once; on leaving, the player says whether it shall be kept.
class SystemSettingView final : public TabbedWindow
{
public:
    // The copy is taken in the constructor, before any page can change a setting.
    explicit SystemSettingView(Game& its) : TabbedWindow(its, "setting"), atOpening_(its.device.settings) {}

    void build() override
    {
        const BuildConfig& config = game.device.config;
        // A copy, so that the extra row goes into this window only and the shared list stays as it
        // is.
        Switches map = mapSwitches;
        if (config.SHOW_MEMORY_DISPLAY_BTN)
            map.push_back({"memory_display", &Settings::debugShowView});
        // Reads the last sign-in whenever it is called, so the tab for linking accounts shows only
        // to those who came in without a network.
        const auto isGuest = [this] {
            return game.device.settings.lastLoginType.get() == int(Platform::LoginType::LOGIN_WITH_NONE);
        };
        setTabs({{.text = "setUp_type_1", .page = soundPage},
                 {.text = "setUp_type_2", .page = switchPage, .args = battleSwitches},
                 {.text = "setUp_type_3", .page = switchPage, .args = map},
                 {.text = "setUp_type_4", .page = languagePage},
                 {.text = "setting_notices",
                  .page = noticePage,
                  .shown = [&config] { return config.OPEN_LOCAL_PUSH_NOTICE; }},
                 {.text = "setting_link_account", .page = accountPage, .shown = isGuest}});
    }

private:
    // Compares values, not the number of changes: a volume moved from 50 to 30 and back again
    // counts as unchanged. Only what writeRecord() puts out is compared.
    bool checkChange() const { return writeRecord<Settings>(game.device.settings) != writeRecord(atOpening_); }

    // Returns true to hold the closing back while the question is open, and false to let it go on.
    // The answer calls closeView() itself, which comes through here a second time.
    bool onCloseView() override
    {
        if (answered_ || !checkChange())
            return false;
        createMsgBox(game, {.text = "language_Choice_tips1"}, *this, [this](const MsgBoxAnswer& answer) {
            if (answer.confirmed)
                game.device.settings.saveSetting();
            else
                game.device.settings.updateSetting(atOpening_);
            // Has to be set before closeView(). After saving, the settings still differ from
            // atOpening_, so without the flag the question would come up again and again.
            answered_ = true;
            closeView();
        });
        return true;
    }

    // When the whole scene goes, nobody is asked: what holds now stays.
    void onExit() override
    {
        TabbedWindow::onExit();
        // After an answer the settings have already been saved or put back, so there is nothing
        // left to do here.
        if (!answered_ && checkChange())
            game.device.settings.saveSetting();
    }

    // Serves both as the measure for checkChange() and as what a refusal restores. It stays fixed
    // even after saving.
    const Settings atOpening_;
    bool answered_ = false;
};

// For translators: starts the game anew in the device's own language, or in English.
class SettingView final : public View
{
public:
    explicit SettingView(Game& its) : View(its, "setting_tables") {}

    void build() override
    {
        // The device's language is asked for at the tap, not when the window is built.
        button("own").onClicked([this] { restartIn(game, game.device.platform->getCurrentLanguage()); });
        button("test").onClicked([this] { restartIn(game, "en"); });
    }
};

}

// Both the language page and the translators' window end here. The language is stored before the
// restart so that the new start can find it, and other changes that were not yet confirmed in the
// settings window are saved along with it.
void restartIn(Game& game, const std::string& language)
{
    game.device.settings.langVersion = language;
    game.device.settings.saveSetting();
    game.restart();
}

void registerSetting(Features& features)
{
    // The manager goes with the page that uses it, as registerAccount() does for its own.
    features.manager<PushNoticeHelp>();
    registerAccount(features);
    features.view<SystemSettingView>("app.View.setting.SystemSettingView");
    // These names have to be the ones that setTabs() gives as `page`, so both sides use the same
    // constants.
    features.view<SoundPage>(soundPage);
    features.view<SwitchPage>(switchPage);
    features.view<LanguagePage>(languagePage);
    features.view<PushNoticeSettingView>(noticePage);
    features.view<SettingView>("app.View.setting.SettingView");
}

}
