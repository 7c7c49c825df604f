#include "orchestra.h"

#include "core/errors.h"

#include <algorithm>
#include <cmath>
#include <fluidsynth.h>
#include <fmt/format.h>
#include <memory>

namespace vq::sound
{

namespace
{

constexpr double echo = 1.5;  // seconds that a sound may ring on after its score
constexpr double seam = 0.05; // in which the end of a loop gives way to its beginning

struct Synthesizer {
    std::unique_ptr<fluid_settings_t, decltype(&delete_fluid_settings)> settings{new_fluid_settings(),
                                                                                 delete_fluid_settings};
    std::unique_ptr<fluid_synth_t, decltype(&delete_fluid_synth)> synth{nullptr, delete_fluid_synth};

    explicit Synthesizer(const std::filesystem::path& soundFont)
    {
        fluid_set_log_function(FLUID_WARN, nullptr, nullptr);
        fluid_settings_setnum(settings.get(), "synth.sample-rate", sampleRate);
        fluid_settings_setnum(settings.get(), "synth.gain", 0.5);
        synth.reset(new_fluid_synth(settings.get()));
        fluid_synth_set_reverb_group_roomsize(synth.get(), -1, 0.7);
        fluid_synth_set_reverb_group_level(synth.get(), -1, 0.6);
        if (fluid_synth_sfload(synth.get(), soundFont.c_str(), 1) == FLUID_FAILED)
            throw Error(fmt::format("can't read the sound font {}", soundFont.string()));
    }

    void seat(int channel, const Voice& voice)
    {
        fluid_sfont_t* font = fluid_synth_get_sfont(synth.get(), 0);
        fluid_sfont_iteration_start(font);
        while (fluid_preset_t* preset = fluid_sfont_iteration_next(font))
            if (voice.instrument == fluid_preset_get_name(preset)) {
                fluid_synth_program_select(synth.get(), channel, fluid_sfont_get_id(font),
                                           fluid_preset_get_banknum(preset), fluid_preset_get_num(preset));
                fluid_synth_cc(synth.get(), channel, 7, voice.volume);
                fluid_synth_cc(synth.get(), channel, 10, voice.pan);
                fluid_synth_cc(synth.get(), channel, 91, 60);
                return;
            }
        throw Error(fmt::format("the sound font has no {}", voice.instrument));
    }
};

struct Event {
    int frame;
    bool on;
    const Note* note;
};

}

std::vector<int16_t> play(const Score& score, const std::filesystem::path& soundFont, bool loop)
{
    static const Synthesizer librarian(soundFont); // while there is one, the samples stay in memory for all others
    Synthesizer player(soundFont);
    for (size_t i = 0; i < score.voices.size(); ++i)
        player.seat(static_cast<int>(i), score.voices[i]);

    // A loop is played three times, and the second round is kept, as it begins with the echo of the first. No two
    // echoes are quite alike, so it starts with the first moment of the third round, which follows its own end without
    // a break.
    int once = static_cast<int>(std::lround(score.seconds * sampleRate));
    std::vector<Event> events;
    for (int round = 0; round < (loop ? 3 : 1); ++round)
        for (const Note& note : score.notes) {
            int start = round * once + static_cast<int>(note.start * sampleRate);
            events.push_back({start, true, &note});
            events.push_back({start + static_cast<int>(note.length * 0.97 * sampleRate), false, &note});
        }
    std::stable_sort(events.begin(), events.end(), [](auto& a, auto& b) { return a.frame < b.frame; });

    const int over = static_cast<int>((loop ? seam : echo) * sampleRate);
    int frames = (loop ? 2 * once : once) + over;
    std::vector<int16_t> samples(static_cast<size_t>(frames) * 2);
    int done = 0;
    auto playUntil = [&](int frame) {
        fluid_synth_write_s16(player.synth.get(), frame - done, samples.data(), done * 2, 2, samples.data(),
                              done * 2 + 1, 2);
        done = frame;
    };
    for (const Event& event : events) {
        playUntil(std::min(event.frame, frames));
        if (event.on)
            fluid_synth_noteon(player.synth.get(), event.note->voice, event.note->key, event.note->velocity);
        else
            fluid_synth_noteoff(player.synth.get(), event.note->voice, event.note->key);
    }
    playUntil(frames);
    if (!loop)
        return samples;
    const auto second = samples.begin() + static_cast<ptrdiff_t>(once) * 2, third = second + (second - samples.begin());
    for (ptrdiff_t i = 0; i < over * 2; ++i)
        second[i] = static_cast<int16_t>(std::lerp(third[i], second[i], double(i / 2) / over));
    return {second, third};
}

}
