#pragma once

#include "game/module_base.h"

namespace vq
{

// The service for talking with other players, on hosts that bring it along. Its results and codes are its own. It calls
// back on the game's thread.
class VoiceSdk
{
public:
    using Callback = std::function<void(int event, int error)>;

    virtual ~VoiceSdk() = default;

    Callback YouMeCommonCallback, YouMeConferenceCallback;

    virtual void init(const std::string& appKey, const std::string& appSecret) = 0;
    virtual int unInit() = 0;
    virtual int getState() = 0;
    virtual int joinConference(const std::string& name) = 0;
    virtual int leaveConference(const std::string& name) = 0;

    virtual void setSpeakerMute(bool mute) = 0;
    virtual bool getSpeakerMute() = 0;
    virtual void setMicrophoneMute(bool mute) = 0;
    virtual bool getMicrophoneMute() = 0;
    virtual void setVolume(int volume) = 0;
    virtual int getVolume() = 0;
    virtual void setUseMobileNetworkEnabled(bool enabled) = 0;
    virtual bool getUseMobileNetworkEnabled() = 0;
};

// Stands in for it on a desktop: it keeps what it is told, and nobody hears anything.
class DesktopVoice final : public VoiceSdk
{
public:
    std::string key, secret, conference;

    void init(const std::string& appKey, const std::string& appSecret) override { key = appKey, secret = appSecret; }
    int unInit() override { return leaveConference(conference); }
    int getState() override { return conference.empty() ? 0 : 1; }
    int joinConference(const std::string& name) override;
    int leaveConference(const std::string& name) override;

    void setSpeakerMute(bool mute) override { speakerMute_ = mute; }
    bool getSpeakerMute() override { return speakerMute_; }
    void setMicrophoneMute(bool mute) override { microphoneMute_ = mute; }
    bool getMicrophoneMute() override { return microphoneMute_; }
    void setVolume(int volume) override { volume_ = volume; }
    int getVolume() override { return volume_; }
    void setUseMobileNetworkEnabled(bool enabled) override { mobile_ = enabled; }
    bool getUseMobileNetworkEnabled() override { return mobile_; }

private:
    bool speakerMute_ = false, microphoneMute_ = false, mobile_ = false;
    int volume_ = 100;
};

// Starts the service with the build's key and turns what it reports into the events "YouMeCommonCallback"
// (eventType, iErrorCode) and "YouMeConferenceCallback" (event, errCode). On a host without it nothing is done, and
// nothing answered.
class VoiceEngine final : public ModuleBase
{
public:
    static constexpr const char* key = "voiceEngine";
    explicit VoiceEngine(Game& its);

    void init() override;
    bool isSDKValid() const { return sdk_ != nullptr; }
    const std::string& getAppKey() const;
    const std::string& getAppSecret() const;

    std::optional<int> unInit() { return ask(&VoiceSdk::unInit); }
    std::optional<int> getState() { return ask(&VoiceSdk::getState); }
    std::optional<int> joinConference(const std::string& name) { return ask(&VoiceSdk::joinConference, name); }
    std::optional<int> leaveConference(const std::string& name) { return ask(&VoiceSdk::leaveConference, name); }

    void setSpeakerMute(bool mute) { tell(&VoiceSdk::setSpeakerMute, mute); }
    std::optional<bool> getSpeakerMute() { return ask(&VoiceSdk::getSpeakerMute); }
    void setMicrophoneMute(bool mute) { tell(&VoiceSdk::setMicrophoneMute, mute); }
    std::optional<bool> getMicrophoneMute() { return ask(&VoiceSdk::getMicrophoneMute); }
    void setVolume(int volume) { tell(&VoiceSdk::setVolume, volume); }
    std::optional<int> getVolume() { return ask(&VoiceSdk::getVolume); }
    void setUseMobileNetworkEnabled(bool enabled) { tell(&VoiceSdk::setUseMobileNetworkEnabled, enabled); }
    std::optional<bool> getUseMobileNetworkEnabled() { return ask(&VoiceSdk::getUseMobileNetworkEnabled); }

private:
    template <class Result, class... Args>
    std::optional<Result> ask(Result (VoiceSdk::*call)(const Args&...), const Args&... args)
    {
        return sdk_ ? std::optional((sdk_->*call)(args...)) : std::nullopt;
    }
    template <class Arg>
    void tell(void (VoiceSdk::*call)(Arg), Arg arg)
    {
        if (sdk_)
            (sdk_->*call)(arg);
    }

    VoiceSdk* sdk_;
};

}
