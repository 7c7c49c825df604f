#pragma once

#include "core/signal.h"

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

// A sound engine that some hosts bring along (Platform::voxEngine), for compressed battle sounds.

namespace vq
{

class Timers;

enum class FormatTypes {
    k_nDecoderTypeInvalid = -1,
    k_nDecoderTypeRAW,
    k_nDecoderTypeMSWav,
    k_nDecoderTypeStbVorbis,
    k_nDecoderTypeMPC8,
    k_nDecoderTypeInteractiveMusic,
    k_nDecoderTypeBCWav,
    k_nDecoderTypeCount,
};

// Any number below the last is a group.
enum VoxGroupId { k_nVoxGroupId_default, k_nVoxGroupId_bgm, k_nVoxGroupId_sfx, k_nVoxGroupId_max = 32 };

enum class Vox3DEmitterParameter {
    k_nRelativeToListener,
    k_nMaxDistance,
    k_nReferenceDistance,
    k_nRolloffFactor,
    k_nInnerConeAngle,
    k_nOuterConeAngle,
    k_nOuterConeGain,
    k_nCullingDistance,
    k_nPosition,
    k_nVelocity,
    k_nDirection,
    k_nCount,
};

// The host's side, under its own names. A mask has a bit for each group.
class VoxEngine
{
public:
    using Data = std::shared_ptr<void>; // the engine lets go of a sound with its last holder
    using Emitter = int;

    virtual ~VoxEngine() = default;

    virtual Data LoadDataSourceFromFile(const std::string& path, FormatTypes type, int group) = 0;
    virtual bool IsReady(const Data& data) = 0;

    virtual void SuspendEngine() = 0;
    virtual void ResumeEngine() = 0;
    virtual void SetGroupGain(std::uint32_t mask, float gain, float fade) = 0;
    virtual float GetGroupGain(int group) = 0;
    virtual void StopAllEmitters(std::uint32_t mask) = 0;
    virtual void PauseAllEmitters(std::uint32_t mask) = 0;
    virtual void ResumeAllEmitters(std::uint32_t mask) = 0;

    virtual Emitter CreateEmitter(const Data& data) = 0;
    virtual void KillEmitter(Emitter emitter) = 0;
    virtual void Set3DEmitterParameteri(Emitter emitter, Vox3DEmitterParameter which, int value) = 0;
    virtual void SetGroup(Emitter emitter, int group) = 0;
    virtual void SetGain(Emitter emitter, float gain, float fade) = 0;
    virtual void setPitch(Emitter emitter, float pitch, float fade) = 0;
    virtual void SetPriority(Emitter emitter, int priority) = 0;
    virtual void SetPlayCursor(Emitter emitter, float seconds) = 0;
    virtual void Play(Emitter emitter, bool loop, float fade) = 0;
    virtual void Stop(Emitter emitter) = 0;
    virtual bool IsPlaying(Emitter emitter) = 0;
    virtual bool IsEmitterDone(Emitter emitter) = 0;
};

// The groups of sounds, and the data of those that somebody holds. A group that doesn't exist is reported.
class VoxManger
{
public:
    explicit VoxManger(VoxEngine& engine) : engine_(engine) {}

    void setGroupVolume(float volume, int group);
    float getGroupVolume(int group);
    void stopGroupSound(int group);

    void suspendEngine() { engine_.SuspendEngine(); }
    void resumeEngine() { engine_.ResumeEngine(); }
    void suspendSound() { engine_.PauseAllEmitters(allGroups); }
    void resumeSound() { engine_.ResumeAllEmitters(allGroups); }

    // Null when it can't be played.
    VoxEngine::Data loadSndData(const std::string& path, FormatTypes type = FormatTypes::k_nDecoderTypeMPC8,
                                int group = k_nVoxGroupId_bgm);

private:
    static constexpr std::uint32_t allGroups = 0xffffffff;

    VoxEngine& engine_;
    std::map<std::pair<int, std::string>, std::weak_ptr<void>> loaded_;
};

// One sound that plays; it is cleared away with this object. Throws for a group that doesn't exist.
class VoxMusic : public Owner
{
public:
    VoxMusic(VoxEngine& engine, Timers& timers, VoxEngine::Data data, int group);
    VoxMusic(const VoxMusic&) = delete;
    ~VoxMusic() { engine_.KillEmitter(emitter_); }

    void play(bool loop = false, float start = 0, float fade = 0);
    void stop() { engine_.Stop(emitter_); }
    bool isPlay() const { return engine_.IsPlaying(emitter_); }
    bool isDone() const { return engine_.IsEmitterDone(emitter_); }

    void setVolume(float gain) { engine_.SetGain(emitter_, gain, 0); }
    void setPitch(float pitch, float fade = 0) { engine_.setPitch(emitter_, pitch, fade); }
    void setPriority(int priority) { engine_.SetPriority(emitter_, priority); }

    // All who wait are called in their order once it has ended. Any of them may destroy it.
    void waitDone(std::function<void()> done);

private:
    void poll();

    VoxEngine& engine_;
    Timers& timers_;
    VoxEngine::Data data_;
    VoxEngine::Emitter emitter_;
    std::vector<std::function<void()>> waiting_;
};

}
