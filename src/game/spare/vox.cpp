/*
 * Puts checks of the group number before the host's sound engine, shares loaded data among those
 * who hold it, and finds out by polling when a sound has ended.
 */
#include "game/spare/vox.h"

#include "core/errors.h"
#include "core/timers.h"

namespace vq
{

namespace
{

constexpr const char* noSuchGroup = "无效的groupId";
constexpr double pollInterval = 0.1;

bool isGroup(int group)
{
    return group >= 0 && group < k_nVoxGroupId_max;
}

std::uint32_t maskOf(int group)
{
    // Group 2 gives 4. The check also keeps the shift below 32, beyond which it is undefined for
    // 32 bits.
    return isGroup(group) ? 1u << group : 0;
}

}

void VoxManger::setGroupVolume(float volume, int group)
{
    if (check(isGroup(group), noSuchGroup))
        engine_.SetGroupGain(maskOf(group), volume, 0);
}

float VoxManger::getGroupVolume(int group)
{
    return check(isGroup(group), noSuchGroup) ? engine_.GetGroupGain(group) : 0;
}

void VoxManger::stopGroupSound(int group)
{
    engine_.StopAllEmitters(maskOf(group));
}

VoxEngine::Data VoxManger::loadSndData(const std::string& path, FormatTypes type, int group)
{
    if (!check(isGroup(group), noSuchGroup))
        return {};
    // A failed load leaves an empty entry, so the next call tries again.
    std::weak_ptr<void>& known = loaded_[{group, path}];
    if (VoxEngine::Data held = known.lock())
        return held;
    VoxEngine::Data data = engine_.LoadDataSourceFromFile(path, type, group);
    if (!data || !engine_.IsReady(data))
        return {};
    known = data;
    return data;
}

VoxMusic::VoxMusic(VoxEngine& engine, Timers& timers, VoxEngine::Data data, int group)
    : engine_(engine), timers_(timers), data_(std::move(data))
{
    // Must precede CreateEmitter: if a constructor throws, its destructor doesn't run, and nobody
    // would kill the emitter.
    require(isGroup(group), noSuchGroup);
    emitter_ = engine_.CreateEmitter(data_);
    engine_.Set3DEmitterParameteri(emitter_, Vox3DEmitterParameter::k_nRelativeToListener, 1);
    engine_.SetGroup(emitter_, group);
}

void VoxMusic::play(bool loop, float start, float fade)
{
    if (start > 0)
        engine_.SetPlayCursor(emitter_, start);
    engine_.Play(emitter_, loop, fade);
}

void VoxMusic::waitDone(std::function<void()> done)
{
    waiting_.push_back(std::move(done));
    // Only the first to wait starts the timer; `poll` renews it for all.
    if (waiting_.size() == 1)
        timers_.performWithDelay(
            *this, [this] { poll(); }, pollInterval);
}

// The engine tells nobody when a sound ends.
void VoxMusic::poll()
{
    if (!isDone())
        return timers_.performWithDelay(
            *this, [this] { poll(); }, pollInterval);
    // The list is taken out first, because a callback may destroy this object, or call `waitDone`,
    // which then starts a new timer.
    for (const auto& done : std::exchange(waiting_, {}))
        guard("end of a sound", done);
}

}
