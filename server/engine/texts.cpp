/*
 * Looks up texts by language and key, with English as the fallback. A language's files are read on
 * its first use and kept from then on.
 */
#include "server/engine/texts.h"

#include "core/language.h"

namespace vq::server
{

void setLanguage(Call& call, const std::string& language)
{
    // A language missing from the table is stored as "en".
    call.mine<Reader>().language = call.table<Language>().find(language) ? language : "en";
}

const Texts::Lines& Texts::in(const std::string& language)
{
    static const Lines none;
    // Nothing is remembered here, so a later call can still load the texts once there are packs.
    if (!packs_)
        return none;
    const auto fileOf = [&](const char* name) { return fmt::format("texts/{}/{}.json", language, name); };
    // Only languages that have texts get an entry.
    if (!packs_->has(fileOf("lord_talk")))
        return none;
    const auto [place, isNew] = languages_.try_emplace(language);
    if (!isNew)
        return place->second;
    for (const char* name : {"lord_talk", "island"}) {
        const std::string file = fileOf(name);
        if (auto lines = packs_->load(
                file, [&](const std::string& text) { return readRecord<Lines>(Value::parse(text), file); }))
            place->second.merge(*lines);
    }
    return place->second;
}

std::string Texts::get(const std::string& language, std::string_view key)
{
    // The reader's language is searched first. A key found in neither gives an empty text, not an
    // error.
    for (const Lines* lines : {&in(language), &english()})
        if (const auto found = lines->find(key); found != lines->end())
            return found->second;
    return {};
}

}
