/*
 * Filters requests for battle sounds, notes by name those that pass, and starts them later from
 * the regular update. A name stays in entries_ from its request until its interval has run out,
 * and further requests for it are dropped meanwhile. init forgets the entries and counters but
 * leaves settings alone, so the intervals noted there carry over to the next battle.
 */
#include "battle/model/battle_music.h"

namespace vq
{

namespace
{

using Kind = BattleMusicMgr::Kind;

constexpr int mostFightsForSteps = 4; // in a greater noise nobody hears them
constexpr int steppedBack = 20;       // percent
constexpr int heroPriority = 100;

int usualInterval(Kind kind)
{
    return kind == Kind::move ? 580 : kind == Kind::ultimate ? 360 : 120;
}

}

void BattleMusicMgr::init()
{
    entries_.clear();
    maxEffectInSecond = 20;
    cycleLoop = 200;
    window_ = heroSoundLeft_ = 0;
    newInWindow_ = attackingNum_ = 0;
}

bool BattleMusicMgr::isWanted(const Request& request) const
{
    // Type 0 passes even with its group switched off. A type beyond the array has no switch of its
    // own and follows the group's.
    const auto passes = [](bool all, const auto& byType, int type) {
        const auto place = static_cast<std::size_t>(type);
        return type == 0 || (all && (place >= byType.size() || byType[place]));
    };
    return settings.byKind[static_cast<std::size_t>(request.kind)] &&
           passes(settings.soldiers, settings.bySoldierType, request.soldierType) &&
           passes(settings.heroSkills, settings.bySkillType, request.skillType) &&
           (request.kind != Kind::move || attackingNum_ <= mostFightsForSteps) &&
           !settings.muted.contains(request.name);
}

void BattleMusicMgr::playEffectLimited(const Request& request)
{
    if (request.name.empty() || entries_.contains(request.name) || !isWanted(request))
        return;
    const std::string name(request.name);
    if (!settings.musicDuration.find(name))
        settings.musicDuration.set(name, usualInterval(request.kind));
    // With a limit of 20, the 21st new name in a window is counted but gets no entry.
    if (++newInWindow_ <= maxEffectInSecond)
        entries_.emplace(name, Entry{request.kind, request.delay, settings.musicDuration.get(name) / 1000.0});
}

void BattleMusicMgr::update(double seconds)
{
    if ((window_ += seconds) > cycleLoop / 1000.0)
        window_ = newInWindow_ = 0;
    // Taken before the loop, so a hero's skill that starts in this update lowers other sounds only
    // from the next one on.
    const bool heroSounds = (heroSoundLeft_ -= seconds) > 0;
    for (auto& [name, entry] : entries_) {
        if (entry.delay > 0)
            entry.delay -= seconds;
        else if (entry.started)
            entry.left -= seconds;
        else
            start(name, entry, heroSounds);
    }
    std::erase_if(entries_, [](const auto& each) { return each.second.started && each.second.left <= 0; });
}

void BattleMusicMgr::start(const std::string& name, Entry& entry, bool heroSounds)
{
    entry.started = true;
    if (entry.kind == Kind::ultimate) {
        // A shorter skill must not cut the time of a longer one: with 2 s left, one of 1.5 s
        // leaves it at 2.
        heroSoundLeft_ = std::max(heroSoundLeft_, play_(name, settings.heroVolume / 100.0, heroPriority));
        return;
    }
    const int volume = entry.kind == Kind::heroAtk ? settings.heroVolume : settings.soldierVolume;
    // A volume of 100 steps back to 20, while one of 10 stays at 10.
    play_(name, (heroSounds ? std::min(volume, steppedBack) : volume) / 100.0, 0);
}

}
