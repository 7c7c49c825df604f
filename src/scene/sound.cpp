/*
 * Music and effects go through SDL_mixer: one looping track, decoded while it plays, and up to 32
 * effects at once, each decoded whole before it begins. playEffect() lists a Voice at once and
 * hands out a Sound that refers to it weakly. The samples come from the cache chunks_ or from a
 * worker, and then the voice gets its channel. Ended voices leave the list when the next effect
 * begins. The Device must be open before anything is decoded, as samples are converted to its
 * format.
 */
#include "scene/sound.h"

#include "core/log.h"
#include "core/record.h"

#include <SDL.h>
#include <SDL_mixer.h>

#include <algorithm>
#include <cmath>
#include <filesystem>

namespace vq
{

namespace
{

constexpr int sampleRate = 44100;
constexpr int voiceCount = 32;
constexpr double trackStartVolume = 0.7;
constexpr auto fallbackTrack = "castle";

// One moment of a decoded sound.
struct Frame {
    // Decoded samples are read as this pair, which holds because the device is opened for 16-bit
    // stereo and Mix_LoadWAV_RW converts to the device's format.
    Sint16 left, right;
};

int mixerVolume(double volume)
{
    return static_cast<int>(std::lround(std::clamp(volume, 0.0, 1.0) * MIX_MAX_VOLUME));
}

SDL_RWops* open(const std::string& bytes)
{
    return SDL_RWFromConstMem(bytes.data(), static_cast<int>(bytes.size()));
}

std::string soundPath(const std::string& name)
{
    return "sound/" + name + ".ogg";
}

std::shared_ptr<Mix_Chunk> decode(const Packs& packs, const std::string& name)
{
    auto parse = [](const std::string& bytes) {
        std::shared_ptr<Mix_Chunk> chunk(Mix_LoadWAV_RW(open(bytes), 1), Mix_FreeChunk);
        if (!chunk || chunk->alen < sizeof(Frame))
            throw DataError(chunk ? "it is empty" : Mix_GetError());
        return chunk;
    };
    return packs.load(soundPath(name), parse).value_or(nullptr);
}

// On another thread, since a long sound takes longer than a frame may last. The device stays open meanwhile.
void decodeAside(Workers& workers, Owner& owner, const std::shared_ptr<const void>& device, const Packs& packs,
                 const std::string& name, std::function<void(const std::shared_ptr<Mix_Chunk>&)> done)
{
    // The job holds the device itself, so it can't close while the decoder needs its format; packs
    // goes by reference and must outlive the job.
    workers.run(
        owner,
        [device, &packs, name] {
            auto chunk = decode(packs, name);
            SDL_TLSCleanup(); // frees SDL's last error: on threads that SDL hasn't made, nobody else does
            return chunk;
        },
        [done = std::move(done)](const std::optional<std::shared_ptr<Mix_Chunk>>& chunk) {
            done(chunk.value_or(nullptr));
        });
}

std::map<std::string, std::string> readAllMusic(const Packs& packs)
{
    auto parse = [](const std::string& text) {
        return readRecord<std::map<std::string, std::string>>(Value::parse(text));
    };
    return packs.load("tables/all_music.json", parse).value_or(std::map<std::string, std::string>());
}

// Reads the frames in steps of factor and blends the two neighbours. Five frames at factor 2
// become 4 / 2 + 1 = 3, taken from places 0, 2 and 4; at 0.5 they become 9. Needs at least one
// frame, which decode() checks, and a factor above 0.
std::shared_ptr<Mix_Chunk> atSpeed(const Mix_Chunk& normal, double factor)
{
    const auto* from = reinterpret_cast<const Frame*>(normal.abuf);
    const std::size_t last = normal.alen / sizeof(Frame) - 1;
    const auto count = static_cast<std::size_t>(static_cast<double>(last) / factor) + 1;
    // Mix_FreeChunk gives the samples back with SDL_free, so they must come from SDL_malloc.
    auto* to = static_cast<Frame*>(SDL_malloc(count * sizeof(Frame)));
    for (std::size_t i = 0; i < count; ++i) {
        const double place = static_cast<double>(i) * factor;
        const std::size_t before = std::min(static_cast<std::size_t>(place), last);
        const Frame a = from[before], b = from[std::min(before + 1, last)];
        const double part = place - static_cast<double>(before);
        to[i] = {static_cast<Sint16>(std::lerp(a.left, b.left, part)),
                 static_cast<Sint16>(std::lerp(a.right, b.right, part))};
    }
    Mix_Chunk* chunk = Mix_QuickLoad_RAW(reinterpret_cast<Uint8*>(to), static_cast<Uint32>(count * sizeof(Frame)));
    chunk->allocated = 1; // the samples go with it
    return {chunk, Mix_FreeChunk};
}

}

struct Sound::Voice {
    std::string name;
    std::shared_ptr<Mix_Chunk> chunk = {}; // none until it has been decoded; then it begins
    int channel = 0;
    double length = 0;
    double volume = 1;
    int priority = 0;
    bool looping = false;
    bool stopped = false;

    // One that still waits for its samples counts as lasting, or it would be dropped from the list
    // before it could begin. Mix_Playing is true for a paused channel too.
    bool lasts() const { return !stopped && (!chunk || Mix_Playing(channel)); }

    void play() const
    {
        Mix_Volume(channel, mixerVolume(volume));
        Mix_PlayChannel(channel, chunk.get(), looping ? -1 : 0);
    }

    // The flag keeps a voice that is still being decoded from beginning later. Until it has a
    // chunk, its channel is just the initial 0, which may be sounding for another voice, so it
    // isn't halted.
    void stop()
    {
        stopped = true;
        if (chunk)
            Mix_HaltChannel(channel);
        chunk = nullptr;
    }
};

Sound::operator bool() const
{
    const auto voice = voice_.lock();
    return voice && voice->lasts();
}

// Known once it has begun.
double Sound::length() const
{
    const auto voice = voice_.lock();
    return voice ? voice->length : 0;
}

void Sound::setVolume(double volume)
{
    const auto voice = voice_.lock();
    if (!voice)
        return;
    voice->volume = volume;
    if (voice->chunk)
        Mix_Volume(voice->channel, mixerVolume(volume));
}

void Sound::setPriority(int priority)
{
    if (const auto voice = voice_.lock())
        voice->priority = priority;
}

void Sound::loop()
{
    const auto voice = voice_.lock();
    // A second call doesn't start it over. Without samples only the flag is set, and play() heeds
    // it when the voice begins.
    if (*this && !std::exchange(voice->looping, true) && voice->chunk)
        voice->play();
}

void Sound::stop()
{
    if (const auto voice = voice_.lock())
        voice->stop();
}

struct MusicManager::Device {
    Device()
    {
        Mix_Init(MIX_INIT_OGG);
        if (open())
            return;
        printInfo("no audio device, the game stays silent: {}", SDL_GetError());
        SDL_SetHintWithPriority(SDL_HINT_AUDIODRIVER, "dummy", SDL_HINT_OVERRIDE);
        open();
    }
    ~Device()
    {
        Mix_CloseAudio();
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
        Mix_Quit();
    }

    static bool open()
    {
        if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0)
            return false;
        // The last 0 allows no other format than the one asked for; Frame and the length of a
        // voice rely on it.
        if (Mix_OpenAudioDevice(sampleRate, AUDIO_S16SYS, 2, 1024, nullptr, 0) == 0) {
            Mix_AllocateChannels(voiceCount);
            return true;
        }
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
        return false;
    }
};

// Music is decoded while it plays, so its bytes stay.
struct MusicManager::Track {
    // The music reads from the member bytes, not from the parameter, so bytes must be declared
    // before music and freed after it.
    Track(std::string track, std::string file)
        : name(std::move(track)), bytes(std::move(file)), music(Mix_LoadMUS_RW(open(bytes), 1))
    {
        if (!music)
            throw DataError(Mix_GetError());
    }
    ~Track() { Mix_FreeMusic(music); }

    const std::string name;
    const std::string bytes;
    Mix_Music* const music;
};

MusicManager::MusicManager(const Packs& packs, Workers& workers, const BuildConfig& config,
                           const SystemSettingMgr& settings)
    : packs_(packs), workers_(workers), config_(config), settings_(settings), allMusic_(readAllMusic(packs)),
      device_(std::make_shared<Device>())
{
    settings.bindBgMusicVol(bindings_, [this](double) { applyMusicVolume(); });
    settings.bindEffectVol(bindings_, [](double volume) { Mix_MasterVolume(mixerVolume(volume)); });
}

MusicManager::~MusicManager() = default;

// Effects that sound now hold their chunks themselves and go on. Failed sounds are forgotten with
// the rest, so they are tried and, if need be, reported again.
void MusicManager::reload()
{
    allMusic_ = readAllMusic(packs_);
    chunks_.clear();
    missing_.clear();
}

void MusicManager::playMusic(const std::string& name)
{
    const std::string bare = bareName(name);
    if (!config_.MUSIC_BGM || bare == bgMusic())
        return;
    const std::string path = "music/" + bare + ".ogg";
    if (config_.IS_SMALL_PKG && !packs_.has(path) && bare != fallbackTrack)
        return playMusic(fallbackTrack); // until the pack that holds it has come
    auto track = packs_.load(path, [&](std::string bytes) { return std::make_unique<Track>(bare, std::move(bytes)); });
    if (!track) {
        tellMissing(path);
        if (bare != fallbackTrack)
            playMusic(fallbackTrack);
        return;
    }
    if (usage_)
        usage_->flagRes(path);
    setBackgroundMusicVolume(trackStartVolume);
    Mix_PlayMusic((*track)->music, -1);
    if (paused_)
        Mix_PauseMusic();
    // The old track is freed only now that the mixer has turned to the new one.
    track_ = *std::move(track);
}

void MusicManager::stopMusic()
{
    track_.reset();
    for (const auto& voice : voices_)
        voice->stop();
    printInfo("MusicManager  stopMusic");
}

std::string MusicManager::bgMusic() const
{
    return track_ ? track_->name : "";
}

Sound MusicManager::playEffect(const std::string& name)
{
    if (!config_.MUSIC_EFFECT || paused_)
        return {};
    // Listed before it is decoded, so that the returned handle is valid and stopEffect() can reach
    // it meanwhile.
    const auto voice = voices_.emplace_back(std::make_shared<Sound::Voice>(Sound::Voice{.name = bareName(name)}));
    const auto begin = [this, voice](const Chunk& chunk) {
        // Ended voices must go before their channels are given away: Mix_Playing would then answer
        // for the new sound, and the old handle would seem alive.
        std::erase_if(voices_, [](const auto& each) { return !each->lasts(); });
        if (!chunk || paused_ || voice->stopped)
            return voice->stop();
        if (usage_)
            usage_->flagRes(soundPath(voice->name));
        if (Mix_GroupAvailable(-1) < 0) {
            // Voices with samples come first, then those of low priority, and among equals the
            // oldest. The new one has no samples yet, so it ranks behind all that play.
            const auto rank = [](const auto& each) { return std::pair(!each->chunk, each->priority); };
            const auto least = std::ranges::min_element(voices_, {}, rank);
            (*least)->stop();
            voices_.erase(least);
        }
        // Taken from the samples at normal speed: 88200 frames give 2 seconds, whatever the time
        // factor is.
        voice->length = static_cast<double>(chunk->alen / sizeof(Frame)) / sampleRate;
        voice->chunk = timeFactor_ == 1 ? chunk : atSpeed(*chunk, timeFactor_);
        voice->channel = Mix_GroupAvailable(-1);
        voice->play();
    };
    if (const auto known = chunks_.find(voice->name); known != chunks_.end())
        begin(known->second);
    else
        decodeAside(workers_, bindings_, device_, packs_, voice->name,
                    [this, voice, begin](const Chunk& chunk) { begin(keep(voice->name, chunk)); });
    return Sound(voice);
}

void MusicManager::stopEffect(const std::string& name)
{
    const std::string bare = bareName(name);
    for (const auto& voice : voices_)
        if (voice->name == bare)
            voice->stop();
}

void MusicManager::loadBattleMusic(const std::vector<std::string>& names)
{
    loading_.end();
    // A count of 1 means that only the map holds the chunk. Failed entries are null with a count
    // of 0 and go too, so they get another try.
    std::erase_if(chunks_, [](const auto& entry) { return entry.second.use_count() <= 1; });
    for (const std::string& name : names) {
        const std::string bare = bareName(name);
        decodeAside(workers_, loading_, device_, packs_, bare, [this, bare](const Chunk& chunk) { keep(bare, chunk); });
    }
    printInfo("MusicManager  loadBattleMusic");
}

void MusicManager::setBackgroundMusicVolume(double factor)
{
    trackVolume_ = factor;
    applyMusicVolume();
}

void MusicManager::applyMusicVolume()
{
    Mix_VolumeMusic(mixerVolume(trackVolume_ * settings_.getBgMusicRealVol()));
}

// Read when a sound begins, so one still being decoded takes the newest factor. 20 is cut to 10,
// and 0.05 is raised to 0.1.
void MusicManager::setTimeFactor(double factor)
{
    timeFactor_ = factor > 0 ? std::clamp(factor, 0.1, 10.0) : 1; // while the game stands still, buttons sound as ever
}

void MusicManager::pauseAllMusic()
{
    // Makes playEffect() refuse, and stops effects whose samples arrive meanwhile; those already
    // sounding are held and go on later.
    paused_ = true;
    Mix_PauseMusic();
    Mix_Pause(-1);
    printInfo("MusicManager  pauseAllMusic");
}

void MusicManager::resumeAllMusic()
{
    paused_ = false;
    Mix_ResumeMusic();
    Mix_Resume(-1);
    printInfo("MusicManager  resumeAllMusic");
}

// "music/hero/MH1_atk.mp3" is MH1_atk, and the key bgm_1 is battleBgm_1.
std::string MusicManager::bareName(const std::string& name) const
{
    const auto key = allMusic_.find(name);
    // A name found in the table is used as it is; another loses its folders and its last ending,
    // so a.b.ogg gives a.b.
    return key != allMusic_.end() ? key->second : std::filesystem::path(name).stem().string();
}

MusicManager::Chunk MusicManager::keep(const std::string& name, const Chunk& chunk)
{
    if (!chunk)
        tellMissing(soundPath(name));
    // Decoded, all effects of the game would take half as much memory as its pictures. One that is forgotten is decoded
    // again within a frame or two.
    constexpr std::size_t most = 24 << 20;
    // Counted before the new chunk is added, so the sum may still pass the limit, which is about
    // 142 seconds of sound at 176400 bytes a second.
    std::size_t bytes = 0;
    for (const auto& [other, known] : chunks_)
        bytes += known ? known->alen : 0;
    if (bytes > most)
        std::erase_if(chunks_, [](const auto& entry) { return entry.second.use_count() <= 1; });
    // When the same sound was decoded twice at once, the first copy stays and both voices share
    // it.
    return chunks_.try_emplace(name, chunk).first->second;
}

void MusicManager::tellMissing(const std::string& path)
{
    if (missing_.insert(path).second)
        printError("there is no good copy of {}", path);
}

}
