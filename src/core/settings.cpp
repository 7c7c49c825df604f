#include "core/settings.h"

#include "core/log.h"
#include "core/record.h"

namespace vq
{

namespace
{
constexpr auto storedAs = "system_setting";
}

SystemSettingMgr::SystemSettingMgr(LocalData& local, const std::string& deviceLanguage) : local_(local)
{
    langVersion = deviceLanguage;
    const Value stored = local.getData(storedAs);
    for (const auto& [key, value] : stored.items()) {
        try {
            patchRecord<Settings>(*this, {{key, value}}, storedAs);
        } catch (const DataError& error) {
            printError("a stored setting is broken and counts as absent: {}", error.what());
        }
    }
}

void SystemSettingMgr::saveSetting()
{
    local_.writeData(storedAs, writeRecord<Settings>(*this));
}

void SystemSettingMgr::updateSetting(const Settings& other)
{
    bool changed = false;
    auto field = [&](const char*, auto member) {
        if ((this->*member).get() == (other.*member).get())
            return;
        this->*member = other.*member;
        changed = true;
    };
    Settings::fields(field);
    if (changed)
        saveSetting();
}

void SystemSettingMgr::bindBgMusicVol(Owner& owner, std::function<void(double)> handler) const
{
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
