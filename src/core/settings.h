#pragma once

#include "core/local_data.h"
#include "core/observable.h"

#include <optional>

namespace vq
{

// The game's name for a language of the system. It knows no countries, but two ways to write Chinese: "de-AT" is "de",
// "zh-HK" is "zh_tw".
std::string languageCode(const std::string& language);

// What the player chooses on this device, each with its value before the first choice.
struct Settings {
    Observable<bool> bgMusic{true};
    Observable<bool> effectMusic{true};
    Observable<int> bgMusicVol{100}; // percent
    Observable<int> effectVol{100};

    Observable<bool> battleShowHeroHp{true};
    Observable<bool> battleShowSoldierHp{false};
    Observable<bool> battleShowHeroHurt{true};
    Observable<bool> battleShowSoldierHurt{false};
    Observable<bool> battleLordSkillAni{false};
    Observable<bool> battleLookAtHero{true};
    Observable<bool> battleSpeed{false};

    Observable<bool> camelotHidePlayer{false};
    Observable<bool> camelotOnlyGuild{false};
    Observable<bool> camelotHideTitle{false};
    Observable<bool> camelotHideEffect{false};

    Observable<std::string> langVersion; // as chosen, or the device's own at first: "de", "zh_tw"
    Observable<bool> debugShowView{false};

    Observable<std::optional<int>> lastLoginType; // how the player signed in last
    Observable<int> loginIndex{0};                // sign-ins so far

    static void fields(auto& f)
    {
        f("bgMusic", &Settings::bgMusic);
        f("effectMusic", &Settings::effectMusic);
        f("bgMusicVol", &Settings::bgMusicVol);
        f("EffectVol", &Settings::effectVol);
        f("battleShowHeroHp", &Settings::battleShowHeroHp);
        f("battleShowSoldierHp", &Settings::battleShowSoldierHp);
        f("battleShowHeroHurt", &Settings::battleShowHeroHurt);
        f("battleShowSoldierHurt", &Settings::battleShowSoldierHurt);
        f("battleLordSkillAni", &Settings::battleLordSkillAni);
        f("battleLookAtHero", &Settings::battleLookAtHero);
        f("battleSpeed", &Settings::battleSpeed);
        f("camelotHidePlayer", &Settings::camelotHidePlayer);
        f("camelotOnlyGuild", &Settings::camelotOnlyGuild);
        f("camelotHideTitle", &Settings::camelotHideTitle);
        f("camelotHideEffect", &Settings::camelotHideEffect);
        f("langVersion", &Settings::langVersion);
        f("debugShowView", &Settings::debugShowView);
        f("lastLoginType", &Settings::lastLoginType);
        f("loginIndex", &Settings::loginIndex);
    }
};

// The settings in force. Writing one tells whoever observes it; the next start knows only what was saved.
class SystemSettingMgr : public Settings
{
public:
    // `deviceLanguage` as the system names it, "de-DE" or "zh-TW".
    SystemSettingMgr(LocalData& local, const std::string& deviceLanguage);

    // Forgets what wasn't saved.
    void loadValue();
    void saveSetting();
    // Takes over whatever differs and saves it. A copy taken before the player's changes brings the old state back.
    void updateSetting(const Settings& other);

    // How loud it shall be, 0 to 1.
    double getBgMusicRealVol() const { return bgMusic ? bgMusicVol / 100.0 : 0; }
    double getEffectMusicRealVol() const { return effectMusic ? effectVol / 100.0 : 0; }
    void bindBgMusicVol(Owner& owner, std::function<void(double)> handler) const;
    void bindEffectVol(Owner& owner, std::function<void(double)> handler) const;

private:
    bool takeOver(const Settings& other);

    LocalData& local_;
    std::string deviceLanguage_;
};

}
