#pragma once

#include "core/packs.h"
#include "server/engine/call.h"

#include <map>

namespace vq::server
{

// In which language a player reads.
struct Reader {
    static constexpr auto block = "reader";
    std::string language = "en";
    static void fields(auto& f) { f("language", &Reader::language); }
};
// Takes what his client says; a language that nobody knows is English.
void setLanguage(Call& call, const std::string& language);

// What the server itself puts into words for players who read different languages: two files of the packs' texts.
class Texts
{
public:
    using Lines = std::map<std::string, std::string, std::less<>>;

    // Until the packs are there, nobody has anything to say.
    void open(const Packs& packs) { packs_ = &packs; }

    const Lines& english() { return in("en"); }
    // In English where his language lacks it; empty for a key that nobody knows.
    std::string get(const std::string& language, std::string_view key);
    // For the player of the call.
    std::string get(Call& call, std::string_view key) { return get(call.mine<Reader>().language, key); }

private:
    const Lines& in(const std::string& language);

    const Packs* packs_ = nullptr;
    std::map<std::string, Lines> languages_;
};

}
