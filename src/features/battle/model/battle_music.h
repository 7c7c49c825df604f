#pragma once

#include "core/bindable_array.h"

#include <array>
#include <functional>
#include <map>
#include <set>

namespace vq
{

// Two hundred figures ask for sounds all the time, and all go through here: a sound starts once in its interval, only
// so many new ones in a short while, and the rest step back while a hero's skill is heard.
class BattleMusicMgr
{
public:
    enum class Kind { atk, atked, block, dead, move, heroAtk, ultimate };
    static constexpr std::size_t kinds = 7;

    struct Request {
        Kind kind;
        std::string_view name;
        int soldierType = 0; // 1 to 5, of a soldier's sound
        int skillType = 0;   // 1 to 3, of a hero's skill
        double delay = 0;    // seconds until the blow that it belongs to
    };

    // What may sound, and how. It lasts until the game ends.
    struct Settings {
        bool soldiers = true, heroSkills = true;
        std::array<bool, kinds> byKind{true, true, true, true, true, true, true};
        std::array<bool, 6> bySoldierType{true, true, true, true, true, true};
        std::array<bool, 4> bySkillType{true, true, true, true};
        int heroVolume = 100, soldierVolume = 100, bgMusicVolume = 100; // percent
        BindableArray<int> musicDuration; // milliseconds until a sound may start again, of all asked for so far
        std::set<std::string, std::less<>> muted;

        bool& allows(Kind kind) { return byKind[static_cast<std::size_t>(kind)]; }
    };

    // Starts a sound at a volume from 0 to 1, and tells how many seconds it lasts.
    using Play = std::function<double(const std::string& name, double volume, int priority)>;
    explicit BattleMusicMgr(Play play) : play_(std::move(play)) {}

    Settings settings;
    int maxEffectInSecond = 20; // new sounds in a window
    int cycleLoop = 200;        // the window, in milliseconds

    void init(); // at the start of a battle
    void playEffectLimited(const Request& request);
    void setAttackingNum(int teams) { attackingNum_ = teams; }
    // Sounds start here only.
    void update(double seconds);

private:
    struct Entry {
        Kind kind;
        double delay, left; // seconds until it starts, and then until it may be asked for again
        bool started = false;
    };

    bool isWanted(const Request& request) const;
    void start(const std::string& name, Entry& entry, bool heroSounds);

    Play play_;
    std::map<std::string, Entry, std::less<>> entries_;
    double window_ = 0, heroSoundLeft_ = 0;
    int newInWindow_ = 0, attackingNum_ = 0;
};

}
