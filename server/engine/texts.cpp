#include "server/engine/texts.h"

#include "core/language.h"

namespace vq::server
{

void setLanguage(Call& call, const std::string& language)
{
    call.mine<Reader>().language = call.table<Language>().find(language) ? language : "en";
}

const Texts::Lines& Texts::in(const std::string& language)
{
    static const Lines none;
    if (!packs_)
        return none;
    // A language without the file is no better known the next time.
    const std::string file = "texts/" + language + "/lord_talk.json";
    if (!packs_->has(file))
        return none;
    const auto [place, isNew] = languages_.try_emplace(language);
    if (isNew)
        if (auto lines = packs_->load(
                file, [&](const std::string& text) { return readRecord<Lines>(Value::parse(text), file); }))
            place->second = std::move(*lines);
    return place->second;
}

std::string Texts::get(const std::string& language, std::string_view key)
{
    for (const Lines* lines : {&in(language), &english()})
        if (const auto found = lines->find(key); found != lines->end())
            return found->second;
    return {};
}

}
