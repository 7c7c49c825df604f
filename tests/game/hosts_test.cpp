/*
 * Checks how the game talks to what lies outside it: tracking services, crash reports, the voice
 * service and the sound engine. The platform of the fixture's device records what it is asked, and
 * the tests read that record back, choose the channel or hand in a crash report. Voice gets a
 * desktop service, while the sound engine is a mock, so that loads, gains and ends can be counted.
 */
#include "game/game_fixture.h"
#include "game/spare/vox.h"
#include "game/voice.h"

#include <gmock/gmock.h>

namespace vq
{
namespace
{

using testing::ElementsAre;
using testing::Return;

class HostTest : public GameTest
{
protected:
    HostTest()
    {
        // The feature has to be there before start(), which hands the features to the device and
        // then makes the game.
        features.manager<VoiceEngine>();
        start();
    }
    DesktopPlatform& phone() { return static_cast<DesktopPlatform&>(*device->platform); }

    // What the statistics have heard since the last time.
    std::vector<std::string> tracked()
    {
        // The exchange empties the record, so each call returns only what has come since the one
        // before. A line is the name followed by its arguments as JSON, as in onCompleted["MQ_1"].
        std::vector<std::string> lines;
        for (const auto& [what, with] : std::exchange(phone().asked, {}))
            lines.push_back(with[1].get<std::string>() + with[2].dump());
        return lines;
    }
};

TEST_F(HostTest, eachChannelReportsToItsOwnServices)
{
    MotionTracking& tracking = game->tracking;
    const auto play = [&](const char* channel) {
        phone().channel = channel;
        tracking.finishTask("MQ_1");
        tracking.DownloadResEvent(2, "End");
        return tracked();
    };
    const char *completed = R"(onCompleted["MQ_1"])", *task = R"(logFacebookEvent["MQ_1","3"])";
    // ElementsAre wants the exact list in this order, so a service that this channel shouldn't
    // reach fails the test too.
    EXPECT_THAT(play("QQ"), ElementsAre(completed));
    EXPECT_THAT(play("GooglePlay"), ElementsAre(completed, task));
    EXPECT_THAT(play("Russia"),
                ElementsAre(completed, task, R"(googleAnalyticsEvent["ET_LoadRes","EN_LoadResEnd2","[]"])",
                            R"(facebookEvent["ET_LoadRes","EN_LoadResEnd2","[]"])"));
}

TEST_F(HostTest, onlyTheFirstTwoLoginsAreCountedAndKept)
{
    phone().channel = "Russia";
    // Two logins bring six events each and the third only four. The count kept in the settings
    // stops at 2 and outlives the reload.
    for (const std::size_t events : {6u, 6u, 4u}) {
        game->tracking.clickLoginButton();
        EXPECT_EQ(tracked().size(), events);
    }
    device->reload();
    EXPECT_EQ(device->settings.loginIndex.get(), 2);
}

TEST_F(HostTest, aCrashOfTheLastRunIsReported)
{
    features.scenes["LoginScene"].make = [](Game& its, const ViewArgs&) {
        return std::make_unique<BaseScene>(its, "LoginScene");
    };
    // The report has to lie ready before the game starts, since it is picked up on the way and
    // goes to the log at level 20.
    phone().crashReport = "signal 11";
    game->start();
    std::string reported;
    device->log.deliver([&](const std::string& text, int level) { reported += fmt::format("{} {}", level, text); });
    EXPECT_EQ(reported, "20 signal 11\n");
}

TEST_F(HostTest, voiceIsSilentWithoutItsServiceAndRelaysItsNewsWithIt)
{
    EXPECT_FALSE(game->get<VoiceEngine>().isSDKValid());
    EXPECT_FALSE(game->get<VoiceEngine>().joinConference("hall"));

    DesktopVoice service;
    phone().voice = &service;
    device->config.VOICE_APP_KEY = "key";
    // A second game is made because the service and its key have come only now, after the first
    // one was built.
    game = std::make_unique<Game>(*device);
    Value heard;
    game->events.addTaskListener(*game, "YouMeConferenceCallback", [&](const TaskEvent& e) { heard = e.event.fields; });
    EXPECT_EQ(game->get<VoiceEngine>().joinConference("hall"), 0);
    EXPECT_EQ(service.key + " " + service.conference, "key hall");
    service.YouMeConferenceCallback(5, 0);
    EXPECT_EQ(heard, (Value{{"event", 5}, {"errCode", 0}}));
    game.reset();
    service.YouMeConferenceCallback(6, 0); // nobody is left to hear it
}

struct StandInVox : VoxEngine {
    MOCK_METHOD(Data, LoadDataSourceFromFile, (const std::string&, FormatTypes, int));
    MOCK_METHOD(bool, IsReady, (const Data&));
    MOCK_METHOD(void, SuspendEngine, ());
    MOCK_METHOD(void, ResumeEngine, ());
    MOCK_METHOD(void, SetGroupGain, (std::uint32_t, float, float));
    MOCK_METHOD(float, GetGroupGain, (int));
    MOCK_METHOD(void, StopAllEmitters, (std::uint32_t));
    MOCK_METHOD(void, PauseAllEmitters, (std::uint32_t));
    MOCK_METHOD(void, ResumeAllEmitters, (std::uint32_t));
    MOCK_METHOD(Emitter, CreateEmitter, (const Data&));
    MOCK_METHOD(void, KillEmitter, (Emitter));
    MOCK_METHOD(void, Set3DEmitterParameteri, (Emitter, Vox3DEmitterParameter, int));
    MOCK_METHOD(void, SetGroup, (Emitter, int));
    MOCK_METHOD(void, SetGain, (Emitter, float, float));
    MOCK_METHOD(void, setPitch, (Emitter, float, float));
    MOCK_METHOD(void, SetPriority, (Emitter, int));
    MOCK_METHOD(void, SetPlayCursor, (Emitter, float));
    MOCK_METHOD(void, Play, (Emitter, bool, float));
    MOCK_METHOD(void, Stop, (Emitter));
    MOCK_METHOD(bool, IsPlaying, (Emitter));
    MOCK_METHOD(bool, IsEmitterDone, (Emitter));
};

TEST_F(HostTest, soundDataIsSharedWhileItIsHeldAndASoundTellsOfItsEnd)
{
    testing::NiceMock<StandInVox> engine;
    VoxManger groups(engine);
    ON_CALL(engine, IsReady).WillByDefault(Return(true));
    // Three loads of "horn" follow, but only two may reach the engine: the second finds the data
    // that the sound still holds, and the third comes after the sound is gone.
    EXPECT_CALL(engine, LoadDataSourceFromFile).Times(2).WillRepeatedly([] { return std::make_shared<int>(); });
    // The two volume calls below may reach the engine once between them; another call, or other
    // arguments, would fail the test.
    EXPECT_CALL(engine, SetGroupGain(4, 0.5f, 0));
    // The sound is found still playing at the first look and done at the second. A third look
    // would fail the test, so the asking must stop with the end.
    EXPECT_CALL(engine, IsEmitterDone).WillOnce(Return(false)).WillOnce(Return(true));
    EXPECT_CALL(engine, KillEmitter);
    groups.setGroupVolume(0.5f, k_nVoxGroupId_sfx);
    groups.setGroupVolume(0.5f, k_nVoxGroupId_max);

    auto sound = std::make_unique<VoxMusic>(engine, game->timers, groups.loadSndData("horn"), k_nVoxGroupId_sfx);
    EXPECT_TRUE(groups.loadSndData("horn"));
    std::string ends;
    // The first listener destroys the sound from within its own call, and the second must still be
    // called. The list of listeners therefore can't depend on the sound staying alive.
    sound->waitDone([&] { sound.reset(), ends += "first "; });
    sound->waitDone([&] { ends += "second"; });
    pass(0.5);
    EXPECT_EQ(ends, "first second");
    EXPECT_TRUE(groups.loadSndData("horn")) << "loaded anew";
}

}
}
