#pragma once

#include "core/value.h"

#include <concepts>
#include <cstdint>
#include <filesystem>
#include <map>
#include <set>
#include <string>
#include <vector>

struct sqlite3;

namespace vq
{

// A key of the store with its type and the value it has before anybody writes it. One row may serve several kinds of a
// thing, each under the key with the kind's name behind it.
template <class T>
struct LocalKey {
    const char* name;
    T fallback;
};

// What this device remembers from run to run: choices of the player, what he has seen, never a secret.
//
// Every write is on the disk when it returns; what a full disk didn't take follows with a later one. Killed or without
// power, the store opens again with its last whole state. A broken file is set aside, and the state of the last start
// or exit takes its place.
class LocalData
{
public:
    explicit LocalData(std::filesystem::path file);
    LocalData(const LocalData&) = delete;
    ~LocalData();

    // A key that nobody has written gives an empty record.
    Value getData(std::string_view key) const;
    void writeData(const std::string& key, const Value& value);

    std::int64_t getDataByInt(std::string_view key, std::int64_t fallback = 0) const;
    void writeDataByInt(const std::string& key, std::int64_t value) { writeData(key, value); }

    // Whole numbers are kept as such, fractions in tenths, lists of texts as JSON.
    template <class T>
    T get(const LocalKey<T>& key, std::string_view kind = {}) const
    {
        const std::string name = key.name + std::string(kind);
        if constexpr (std::floating_point<T>) {
            return getDataByInt(name, static_cast<std::int64_t>(key.fallback * 10)) / T(10);
        } else if constexpr (std::integral<T>) {
            return static_cast<T>(getDataByInt(name, key.fallback));
        } else {
            T texts;
            for (const Value& text : getData(name))
                if (text.is_string())
                    texts.push_back(text);
            return texts;
        }
    }
    template <class T>
    void set(const LocalKey<T>& key, const std::type_identity_t<T>& value, std::string_view kind = {})
    {
        const std::string name = key.name + std::string(kind);
        if constexpr (std::floating_point<T>)
            writeDataByInt(name, static_cast<std::int64_t>(value * 10));
        else if constexpr (std::integral<T>)
            writeDataByInt(name, value);
        else
            writeData(name, value);
    }

private:
    bool open();
    void discard();
    void keep();
    void keepCopy();
    std::filesystem::path beside(const char* ending) const { return file_.string() + ending; }

    std::filesystem::path file_;
    sqlite3* store_ = nullptr;
    std::map<std::string, Value, std::less<>> values_;
    std::set<std::string> unkept_; // keys whose values aren't on the disk yet
};

// How battles are tuned on this device.
namespace battle_tuning
{
inline constexpr LocalKey<int> nearlyRule{"NEARLY_RULE", 3};        // how melee troops choose their targets
inline constexpr LocalKey<int> farRule{"FAR_RULE", 1};              // how ranged troops do
inline constexpr LocalKey<int> diamondSize{"DIAMOND_SIZE", 28};     // grid of the field
inline constexpr LocalKey<double> soldierScale{"SOLDIER_SCALE", 1}; // size on screen, for each kind of troops
inline const LocalKey<std::vector<std::string>> shieldMusic{"SHIELD_TYPE", {}}; // kinds of troops that make no sound
inline constexpr LocalKey<int> musicCycle{"MUSIC_CYCLE", 2000};
inline constexpr LocalKey<int> musicInterval{"MUSIC_INTERVAL", 200};
inline constexpr LocalKey<int> musicTimes{"MUSIC_TIMES", 3}; // repeats, for each kind of sound
inline constexpr LocalKey<int> backgroundMusic{"BackgroundMusic", 1};
inline constexpr LocalKey<int> backgroundMusicVolume{"BackgroundMusicVolume", 100}; // percent
}

}
