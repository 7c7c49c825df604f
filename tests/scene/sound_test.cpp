/*
 * Runs the sound manager on SDL's dummy driver and measures what the mixer puts out. The fixture
 * fills a folder with tones of one level, opens it as a pack and hooks a callback behind the mixer
 * that keeps the level, the sounding frames and the number of buffers. The callback runs on the
 * audio thread, so a test asks for something, waits with output() or waitForEnd(), then compares
 * the sum of the levels it expects. Effects are decoded by workers: play() waits for them, while
 * playEffect() alone leaves a sound that hasn't begun.
 */
#include "scene/sound.h"

#include "core/log.h"
#include "places.h"
#include "temp_folder.h"

#include <SDL.h>
#include <SDL_mixer.h>
#include <gtest/gtest.h>

#include <atomic>
#include <thread>

namespace vq
{

using namespace std::chrono_literals;

constexpr int rate = 44100;

// A sound of one even level, so that what comes out tells which sounds play and how loud.
std::string tone(double seconds, Sint16 level)
{
    // A frame is two channels of 16 bits, so four bytes: 0.05 seconds are 2205 frames or 8820
    // bytes.
    const auto size = static_cast<Uint32>(seconds * rate) * 4;
    std::string wav;
    auto number = [&](auto value) { wav.append(reinterpret_cast<const char*>(&value), sizeof value); };
    wav += "RIFF";
    // The RIFF size leaves out the 8 bytes up to its own end, so 36 of the 44 header bytes count.
    number(Uint32(36 + size));
    wav += "WAVEfmt ";
    number(Uint32(16));
    number(Uint16(1));
    number(Uint16(2));
    number(Uint32(rate));
    number(Uint32(rate * 4));
    number(Uint16(4));
    number(Uint16(16));
    wav += "data";
    number(size);
    for (Uint32 i = 0; i < size / 2; ++i)
        number(level);
    return wav;
}

class SoundTest : public testing::Test
{
protected:
    SoundTest()
    {
        SDL_setenv("SDL_AUDIODRIVER", "dummy", 1);
        folder.write("tables/all_music.json", readFile(inSource("content/tables/all_music.json")));
        folder.write("music/castle.ogg", tone(0.05, 1000));
        folder.write("music/battleBgm_3.ogg", tone(0.05, 2000));
        folder.write("music/broken.ogg", "OggS and so on");
        folder.write("sound/click.ogg", tone(0.2, 100));
        folder.write("sound/horn.ogg", tone(20, 400));
        folder.write("sound/late.ogg", tone(1, 100));
        // Thirty bytes end inside the format block, before any samples; the next file has a whole
        // header and no samples at all.
        folder.write("sound/broken.ogg", tone(1, 100).substr(0, 30));
        folder.write("sound/empty.ogg", tone(0, 0));
        packs.open(folder.path());
        config.IS_SMALL_PKG = false;
        sounds.emplace(packs, workers, config, settings);
        Mix_SetPostMix(
            [](void* self, Uint8* stream, int size) {
                auto& test = *static_cast<SoundTest*>(self);
                const auto* samples = reinterpret_cast<const Sint16*>(stream);
                test.level = samples[0];
                // Left and right alternate, so a step of two counts frames: 0.2 seconds of one
                // tone add 8820.
                for (int i = 0; i < size / 2; i += 2)
                    test.heard += samples[i] != 0;
                ++test.buffers;
            },
            this);
    }
    // The callback writes into this object, so it has to be unhooked before the members go.
    ~SoundTest() override { Mix_SetPostMix(nullptr, nullptr); }

    // What comes out once all that was asked for has reached the device.
    int output()
    {
        // The buffer in progress at the call may have been begun before the request. The one after
        // it is mixed wholly later, so its level can be relied on.
        for (const int from = buffers; buffers < from + 2;)
            std::this_thread::sleep_for(1ms);
        return level;
    }
    // A new sound begins once it has been decoded.
    Sound play(const char* name)
    {
        Sound sound = sounds->playEffect(name);
        workers.finish();
        return sound;
    }
    void waitForEnd(const Sound& sound)
    {
        while (sound)
            std::this_thread::sleep_for(1ms);
        // The handle may end before the buffer with its last samples has been counted in heard.
        output();
    }

    std::atomic<int> level = 0, heard = 0, buffers = 0;
    Log log{{.quiet = true}};
    TempFolder folder;
    Packs packs;
    Workers workers;
    BuildConfig config;
    LocalData local{folder / "local.db"};
    SystemSettingMgr settings{local, "en"};
    // Declared last and so destroyed first, while what it was constructed with still exists.
    std::optional<MusicManager> sounds;
};

TEST_F(SoundTest, oneTrackLoopsAtThePlayersVolume)
{
    sounds->playMusic("castle.mp3");
    // A track begins at 0.7 of its level: 1000 becomes 700.
    EXPECT_NEAR(output(), 700, 10);
    // Twice the length of the track, which lasts 50 ms.
    std::this_thread::sleep_for(100ms);
    EXPECT_NEAR(output(), 700, 10) << "it starts again at its end";

    sounds->setBackgroundMusicVolume(1);
    settings.bgMusicVol = 50;
    // 1000 at the full factor and half the player's volume.
    EXPECT_NEAR(output(), 500, 10);
    sounds->playMusic("music/castle");
    EXPECT_NEAR(output(), 500, 10) << "it plays already and goes on as it is";
    settings.bgMusic = false;
    EXPECT_EQ(output(), 0);
    settings.bgMusic = true;
    settings.bgMusicVol = 100;

    config.MUSIC_BGM = false;
    // With music switched off a new track is ignored and the old one stays.
    sounds->playMusic("bgm_3");
    EXPECT_EQ(sounds->bgMusic(), "castle");
    config.MUSIC_BGM = true;
    sounds->playMusic("bgm_3");
    EXPECT_EQ(sounds->bgMusic(), "battleBgm_3");
    // A new track starts at 0.7 again, though the factor was set to 1 before: 2000 becomes 1400.
    EXPECT_NEAR(output(), 1400, 10);

    play("horn");
    sounds->stopMusic();
    EXPECT_EQ(output(), 0);
    EXPECT_EQ(sounds->bgMusic(), "");
}

TEST_F(SoundTest, theCastlesTrackStepsInForABadOne)
{
    for (const char* name : {"broken", "nowhere.mp3"}) {
        // Another track plays first, so that the castle's has to be started anew.
        sounds->playMusic("bgm_3");
        sounds->playMusic(name);
        EXPECT_EQ(sounds->bgMusic(), "castle") << name;
    }
    sounds->stopMusic();
    folder.write("music/castle.ogg", "");
    sounds->playMusic("nowhere");
    EXPECT_EQ(sounds->bgMusic(), "");
    EXPECT_EQ(sounds->missing(), (std::set<std::string>{"music/broken.ogg", "music/castle.ogg", "music/nowhere.ogg"}));
}

TEST_F(SoundTest, anEffectObeysItsHandleUntilItHasEnded)
{
    Sound click = play("res/music/click.mp3");
    EXPECT_DOUBLE_EQ(click.length(), 0.2);
    waitForEnd(click);
    EXPECT_EQ(heard, rate / 5);
    click.loop();
    EXPECT_FALSE(click) << "what has ended stays so";

    Sound horn = play("horn");
    horn.setVolume(0.5);
    EXPECT_NEAR(output(), 200, 5);
    settings.effectVol = 50;
    EXPECT_NEAR(output(), 100, 5);
    settings.effectVol = 100;
    // The click has ended, and its handle must not touch the horn that plays now.
    click.setVolume(0);
    click.stop();
    EXPECT_NEAR(output(), 200, 5) << "an old handle reaches no other sound";

    Sound run = play("click");
    run.loop();
    // Longer than the click's 0.2 seconds, so its 100 on top of the horn's 200 can only come from
    // the loop.
    std::this_thread::sleep_for(300ms);
    EXPECT_NEAR(output(), 300, 5);
    run.stop();
    EXPECT_NEAR(output(), 200, 5);

    config.MUSIC_EFFECT = false;
    EXPECT_FALSE(play("click"));
    sounds->stopEffect("horn.mp3");
    EXPECT_EQ(output(), 0) << "switched off or not, what plays can be stopped";
}

TEST_F(SoundTest, whatIsSaidToANewSoundHoldsWhenItBegins)
{
    Sound horn = sounds->playEffect("horn"), click = sounds->playEffect("click");
    // A handle holds from the request on, before anything is decoded.
    EXPECT_TRUE(horn);
    horn.setVolume(0.5);
    horn.loop();
    click.stop();
    EXPECT_FALSE(click);
    workers.finish();
    EXPECT_NEAR(output(), 200, 5);

    Sound late = sounds->playEffect("late");
    // What finishes decoding during a pause is dropped, not begun late on resuming.
    sounds->pauseAllMusic();
    workers.finish();
    sounds->resumeAllMusic();
    EXPECT_FALSE(late);
}

TEST_F(SoundTest, whatHasToEndBeforeItHasBegunStaysSilent)
{
    Sound horn = sounds->playEffect("horn"), late = sounds->playEffect("late");
    horn.loop();
    sounds->stopEffect("horn");
    EXPECT_FALSE(horn);
    EXPECT_TRUE(late);
    sounds->stopMusic();
    workers.finish();
    EXPECT_EQ(output(), 0);
}

TEST_F(SoundTest, theLeastImportantAndOldestGivesWay)
{
    std::vector<Sound> horns;
    // These 20-second horns take all the room there is, so one more must displace one. The first
    // is the oldest but is raised in priority, so the second goes.
    for (int i = 0; i < 32; ++i)
        horns.push_back(play("horn"));
    horns[0].setPriority(100);
    EXPECT_TRUE(play("horn"));
    EXPECT_TRUE(horns[0]);
    EXPECT_FALSE(horns[1]);
    EXPECT_TRUE(horns[2]);
}

TEST_F(SoundTest, aBadEffectIsSilentAndToldOnce)
{
    for (const char* name : {"nowhere", "broken", "empty", "", "nowhere.mp3"}) {
        Sound none = play(name);
        EXPECT_FALSE(none) << name;
        EXPECT_EQ(none.length(), 0);
        none.loop();
        none.stop();
    }
    // Five names but four entries, as "nowhere" and "nowhere.mp3" lead to the same file.
    EXPECT_EQ(sounds->missing().size(), 4u);
}

TEST_F(SoundTest, effectsFollowTheSpeedOfTheGame)
{
    for (const double factor : {2.0, 0.5}) {
        heard = 0;
        sounds->setTimeFactor(factor);
        const Sound click = play("click");
        EXPECT_DOUBLE_EQ(click.length(), 0.2);
        waitForEnd(click);
        // Twice the speed leaves 4410 frames and half the speed 17640, while length() stays that
        // of the file.
        EXPECT_NEAR(heard, rate / 5 / factor, 2);
    }
}

TEST_F(SoundTest, nothingSoundsInTheBackground)
{
    sounds->playMusic("castle");
    play("horn");
    sounds->pauseAllMusic();
    sounds->playMusic("bgm_3");
    play("horn");
    EXPECT_EQ(output(), 0);
    sounds->resumeAllMusic();
    // The track asked for during the pause plays now, but the horn asked for then doesn't: a
    // second one would make 2200.
    EXPECT_NEAR(output(), 1400 + 400, 15);
}

TEST_F(SoundTest, aBattlesEffectsAreDecodedAhead)
{
    sounds->loadBattleMusic({"click", "nowhere"});
    workers.finish();
    EXPECT_EQ(sounds->missing(), (std::set<std::string>{"sound/nowhere.ogg"}));
    // Without its file the click can only come from memory.
    std::filesystem::remove_all(folder / "sound");
    EXPECT_TRUE(play("click"));

    sounds->loadBattleMusic({"horn"});
    sounds.reset(); // while it is being decoded
    workers.finish();
}

TEST_F(SoundTest, effectsThatTakeMuchMemoryAreForgotten)
{
    const auto name = [](int number) { return fmt::format("song_{}", number); };
    constexpr int last = 8; // each takes 3.5 MB
    for (int i = 0; i <= last; ++i)
        folder.write(fmt::format("sound/{}.ogg", name(i)), tone(20, 100));
    // Opened again for the files written since the fixture did so.
    packs.open(folder.path());
    for (int i = 0; i <= last; ++i)
        play(name(i).c_str()).stop();
    // From here on a sound plays only if it is still held in memory: the newest is, the oldest has
    // made room.
    std::filesystem::remove_all(folder / "sound");
    EXPECT_TRUE(play(name(last).c_str()));
    EXPECT_FALSE(play(name(0).c_str()));
}

TEST_F(SoundTest, withoutADeviceEverythingRunsUnheard)
{
    sounds.reset();
    SDL_setenv("SDL_AUDIODRIVER", "none", 1);
    sounds.emplace(packs, workers, config, settings);
    sounds->playMusic("castle");
    EXPECT_EQ(sounds->bgMusic(), "castle");
    const Sound click = play("click");
    EXPECT_DOUBLE_EQ(click.length(), 0.2);
    // waitForEnd() would go on to wait for buffers, which need a device.
    while (click)
        std::this_thread::sleep_for(1ms);
    EXPECT_TRUE(sounds->missing().empty());
}

}
