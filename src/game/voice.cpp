/*
 * Connects the voice service to the game: its callbacks become game events, and DesktopVoice
 * merely remembers which conference was joined.
 */
#include "game/voice.h"

#include "game/game.h"

namespace vq
{

namespace
{

// The service outlives the game that it reports to.
VoiceSdk::Callback relay(Game& game, const char* name, const char* eventField, const char* errorField)
{
    // The names are copied as pointers, so they must be literals or live as long as the callback.
    return [=, game = Weak<Game>(game)](int event, int error) {
        if (game)
            game->events.dispatchEvent({name, {{eventField, event}, {errorField, error}}});
    };
}

}

int DesktopVoice::joinConference(const std::string& name)
{
    conference = name;
    return 0;
}

int DesktopVoice::leaveConference(const std::string& name)
{
    // unInit passes `conference` itself, so `name` may be empty after the clear.
    if (name == conference)
        conference.clear();
    return 0;
}

VoiceEngine::VoiceEngine(Game& its) : ModuleBase(its), sdk_(game.device.platform->voiceSdk()) {}

void VoiceEngine::init()
{
    if (!sdk_)
        return;
    // Set before init, so that reports from the start itself arrive.
    sdk_->YouMeCommonCallback = relay(game, "YouMeCommonCallback", "eventType", "iErrorCode");
    sdk_->YouMeConferenceCallback = relay(game, "YouMeConferenceCallback", "event", "errCode");
    sdk_->init(getAppKey(), getAppSecret());
}

const std::string& VoiceEngine::getAppKey() const
{
    return game.device.config.VOICE_APP_KEY;
}

const std::string& VoiceEngine::getAppSecret() const
{
    return game.device.config.VOICE_APP_SECRET;
}

}
