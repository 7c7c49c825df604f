/*
 * Checks how settings are loaded from local data, saved, copied back and observed. A second
 * SystemSettingMgr on the same LocalData plays the part of a restart, since the two share nothing
 * but what was written there.
 */
#include "core/log.h"
#include "core/settings.h"

#include "temp_folder.h"

#include <gtest/gtest.h>

namespace vq
{

class SettingsTest : public testing::Test
{
protected:
    Log log{{.quiet = true}};
    TempFolder folder;
    LocalData local{folder / "local.db"};
    Owner owner;
};

TEST_F(SettingsTest, onlyWhatWasSavedOutlivesARestart)
{
    {
        SystemSettingMgr settings(local, "zh-HK");
        EXPECT_TRUE(settings.bgMusic && settings.battleShowHeroHp && !settings.battleShowSoldierHp);
        // With nothing saved the language comes from the system's: zh-HK gives zh_tw.
        EXPECT_EQ(settings.langVersion.get(), "zh_tw");
        EXPECT_FALSE(settings.lastLoginType.get());
        settings.bgMusic = false;
        settings.lastLoginType = 2;
        settings.langVersion = "ru";
        settings.saveSetting();
        // Changed after saveSetting, so the next manager must still find it on.
        settings.effectMusic = false;
    }
    EXPECT_EQ(local.getData("system_setting").value("EffectVol", 0), 100);
    SystemSettingMgr settings(local, "zh-HK");
    EXPECT_TRUE(!settings.bgMusic && settings.effectMusic);
    EXPECT_EQ(settings.lastLoginType.get(), 2);
    EXPECT_EQ(settings.langVersion.get(), "ru");

    // The volume has the wrong type and falls back to 100, while the saved "ru" still wins over
    // the system's "de".
    local.writeData("system_setting", {{"bgMusicVol", "loud"}, {"langVersion", "ru"}});
    EXPECT_EQ(SystemSettingMgr(local, "de").langVersion.get(), "ru") << "one broken setting costs no other";
    EXPECT_EQ(SystemSettingMgr(local, "de").bgMusicVol, 100);
    // Here the whole entry is no record, so the language is again taken from the system.
    local.writeData("system_setting", "broken");
    EXPECT_EQ(SystemSettingMgr(local, "de-DE").langVersion.get(), "de");
}

TEST_F(SettingsTest, aCopyBringsTheOldStateBack)
{
    SystemSettingMgr settings(local, "en");
    const Settings before = settings;
    settings.updateSetting(before);
    EXPECT_TRUE(local.getData("system_setting").empty()) << "nothing differs, so nothing is written";
    int told = 0;
    settings.camelotHidePlayer.bind(owner, [&](bool) { ++told; });
    settings.camelotHidePlayer = true;
    settings.updateSetting(before);
    EXPECT_FALSE(settings.camelotHidePlayer);
    // Told once on binding, once for true and once when the copy brings false back.
    EXPECT_EQ(told, 3);
    EXPECT_FALSE(local.getData("system_setting").empty());
}

TEST_F(SettingsTest, theSwitchAndTheVolumeDecideHowLoudItIs)
{
    SystemSettingMgr settings(local, "en");
    std::vector<double> heard;
    settings.bindBgMusicVol(owner, [&](double volume) { heard.push_back(volume); });
    settings.bgMusicVol = 40;
    settings.bgMusic = false;
    settings.effectMusic = false;
    // Volumes are heard as fractions: 100 gives 1 on binding, 40 gives 0.4, and the switch gives 0
    // whatever the volume. Turning the effects off adds nothing to this list.
    EXPECT_EQ(heard, (std::vector<double>{1, 0.4, 0}));
    EXPECT_EQ(settings.getEffectMusicRealVol(), 0);
}

}
