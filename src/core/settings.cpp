/*
 * Loads, saves and replaces the player's settings as one record. Loading and updating both go
 * through takeOver(), which writes only the fields that differ, and the volume bindings combine a
 * switch and a percentage into one loudness.
 */
#include "core/settings.h"

#include "core/log.h"
#include "core/record.h"

namespace vq
{

namespace
{
constexpr auto storedAs = "system_setting";
}

std::string languageCode(const std::string& language)
{
    // These come first because the cut at the hyphen would make "zh-TW" a plain "zh", as it does
    // with "zh-CN".
    for (const char* traditional : {"zh-TW", "zh-HK", "zh-MO", "zh-Hant"})
        if (language.starts_with(traditional))
            return "zh_tw";
    return language.substr(0, language.find('-'));
}

SystemSettingMgr::SystemSettingMgr(LocalData& local, const std::string& deviceLanguage)
    : local_(local), deviceLanguage_(deviceLanguage)
{
    loadValue();
}

void SystemSettingMgr::loadValue()
{
    // Starts from the defaults and the device's language, so a setting that isn't stored falls
    // back to these.
    Settings loaded;
    loaded.langVersion = deviceLanguage_;
    const Value stored = local_.getData(storedAs);
    for (const auto& [key, value] : stored.items()) {
        try {
            // Each entry is patched in by itself, so a broken one doesn't cost the player the
            // others.
            patchRecord(loaded, {{key, value}}, storedAs);
        } catch (const DataError& error) {
            printError("a stored setting is broken and counts as absent: {}", error.what());
        }
    }
    // Covers the device's name as well as a stored one. A code such as "zh_tw" has no hyphen and
    // passes unchanged.
    loaded.langVersion = languageCode(loaded.langVersion);
    takeOver(loaded);
}

void SystemSettingMgr::saveSetting()
{
    local_.writeData(storedAs, writeRecord<Settings>(*this));
}

void SystemSettingMgr::updateSetting(const Settings& other)
{
    if (takeOver(other))
        saveSetting();
}

// Whether anything differed.
bool SystemSettingMgr::takeOver(const Settings& other)
{
    bool changed = false;
    auto field = [&](const char*, auto member) {
        if ((this->*member).get() == (other.*member).get())
            return;
        this->*member = other.*member;
        changed = true;
    };
    Settings::fields(field);
    return changed;
}

void SystemSettingMgr::bindBgMusicVol(Owner& owner, std::function<void(double)> handler) const
{
    // The written value is ignored, since the loudness depends on both fields: 40 percent gives
    // 0.4 with the music on and 0 with it off. The handler's wrapper holds `this`, so the bindings
    // mustn't outlive this object.
    auto tell = [this, handler = std::move(handler)](int) { handler(getBgMusicRealVol()); };
    bgMusic.bindWrites(owner, tell);
    bgMusicVol.bind(owner, tell);
}

void SystemSettingMgr::bindEffectVol(Owner& owner, std::function<void(double)> handler) const
{
    auto tell = [this, handler = std::move(handler)](int) { handler(getEffectMusicRealVol()); };
    effectMusic.bindWrites(owner, tell);
    effectVol.bind(owner, tell);
}

}
