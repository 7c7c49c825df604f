#pragma once

#include "core/config.h"
#include "core/packs.h"
#include "core/resource_usage.h"
#include "core/settings.h"
#include "core/workers.h"

#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

struct Mix_Chunk;

namespace vq
{

// An effect that was started. Once it has ended, or when it never began, its calls do nothing.
class Sound
{
public:
    Sound() = default;

    explicit operator bool() const; // whether it still plays
    double length() const;          // seconds, at the game's normal speed; 0 until a new sound has been decoded

    void setVolume(double volume);  // 0 to 1 of the player's effect volume, 1 at the start
    void setPriority(int priority); // 0 at the start; when too many play at once, the lowest gives way
    void loop();                    // from its beginning, until it is stopped
    void stop();

private:
    friend class MusicManager;
    struct Voice;
    explicit Sound(const std::shared_ptr<Voice>& voice) : voice_(voice) {}

    std::weak_ptr<Voice> voice_;
};

// Plays one looping track of music and any number of effects: "music/NAME.ogg" and "sound/NAME.ogg" of the packs. Names
// are bare, a folder in front and an ending like ".mp3" don't matter; a key of the table all_music stands for its name.
// What is missing or broken gives one line in the log and stays silent; for music the castle's track steps in. Without
// an audio device everything runs the same, unheard.
class MusicManager
{
public:
    // Follows the player's volumes. While a switch of the configuration is off, nothing of its kind starts; what plays
    // already goes on.
    MusicManager(const Packs& packs, Workers& workers, const BuildConfig& config, const SystemSettingMgr& settings);
    ~MusicManager();

    // A track that plays already goes on as it is.
    void playMusic(const std::string& name);
    // Ends the effects too.
    void stopMusic();
    // The name of the track that plays, or nothing.
    std::string bgMusic() const;

    Sound playEffect(const std::string& name);
    void stopEffect(const std::string& name);
    // Decodes the effects of the coming battle in the background and lets go of those used before.
    void loadBattleMusic(const std::vector<std::string>& names);

    // How loud this track is, of what the player has set. Every track begins at 0.7.
    void setBackgroundMusicVolume(double factor);

    // How fast the game runs. Effects that start from now on are that much faster, and higher, as in a film.
    void setTimeFactor(double factor);

    // While the program is in the background nothing sounds, and no effect starts.
    void pauseAllMusic();
    void resumeAllMusic();

    // Other packs have come: what they bring is heard from now on.
    void reload();

    void countInto(ResourceUsage& usage) { usage_ = &usage; }
    const std::set<std::string>& missing() const { return missing_; }

private:
    struct Device;
    struct Track;
    using Chunk = std::shared_ptr<Mix_Chunk>;

    std::string bareName(const std::string& name) const;
    Chunk keep(const std::string& name, const Chunk& chunk);
    void tellMissing(const std::string& path);
    void applyMusicVolume();

    const Packs& packs_;
    Workers& workers_;
    ResourceUsage* usage_ = nullptr;
    const BuildConfig& config_;
    const SystemSettingMgr& settings_;
    std::map<std::string, std::string> allMusic_;
    const std::shared_ptr<Device> device_; // closes after all that plays or is being decoded
    std::unique_ptr<Track> track_;
    std::map<std::string, Chunk> chunks_;
    std::vector<std::shared_ptr<Sound::Voice>> voices_; // in the order of their start
    std::set<std::string> missing_;
    double trackVolume_ = 1;
    double timeFactor_ = 1;
    bool paused_ = false;
    Owner bindings_, loading_;
};

}
