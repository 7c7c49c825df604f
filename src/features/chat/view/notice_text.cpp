/*
 * Turns a chat record into the title, markup and link words the player reads, and puts such markup
 * on the screen. getData finds the notice's kind and row, has fill work out one argument for each
 * place the text names, and passes them to the language text in that order. A place is looked up
 * among the special ones first and then among the record's own fields. showWithLink and plainWords
 * take finished markup and read it back into parts, either to show it with a link or to keep just
 * the words.
 */
#include "chat/view/notice_text.h"

#include "bag/rules/items.h"
#include "charge/model/charge_mgr.h"
#include "chat/model/chat_mgr.h"
#include "hero/rules/attributes.h"
#include "hub/rules/gifts.h"
#include "scene/text/plain_text.h"
#include "ui/look.h"
#include "ui/tips/tips_items.h"

namespace vq
{

namespace
{

// Holds references only, so it must not outlive the getData call that makes it for a single place.
struct Telling {
    Game& game;
    const ChatRecord& record;
    const NoticeRow& row;
};

// The text is made plain before the tags go round it, so callers hand in raw words. Markup passed
// as `text` would lose its effect.
Markup coloured(std::string_view color, const std::string& text)
{
    return {fmt::format("<font color='{}'>{}</font>", convertColor2(colorOf(color)), plainText(text))};
}

std::string inBrackets(const std::string& text)
{
    return "【" + text + "】";
}

std::string orQuestion(const std::string& text)
{
    return text.empty() ? "?" : text;
}

// The name of something by its id, which a notice made by hand may lack.
std::string named(const std::string& key, const std::string& id)
{
    return id.empty() ? "?" : LangManager::current().tryGet(key + id);
}

Markup heroOf(const Telling& it, int quality)
{
    return coloured(colorOfHeroQuality(quality), inBrackets(named("hero_name_", it.record.text("hero"))));
}

Markup equipmentOf(const Telling& it)
{
    const std::string id = it.record.text("equip_id");
    // Without an id there is no item to take a colour from, so the notice shows an orange 【?】.
    return coloured(id.empty() ? "orange" : colorOfItem(id), inBrackets(named("item_name_", id)));
}

std::string towerOf(const Telling& it)
{
    // Each round searches from the start again, until no "DG" is left: "DG12" becomes "12" and is
    // looked up as "dungeons_difficulty_12". An id that is empty afterwards reads "?".
    std::string id = it.record.text("dnf_type");
    for (std::size_t at; (at = id.find("DG")) != std::string::npos;)
        id.erase(at, 2);
    return named("dungeons_difficulty_", id);
}

std::string joinedOf(const Telling& it)
{
    const int type = int(it.record.number("bType"));
    // A limit told in the record goes before the one the tables give for this type. With 3 joined
    // of 10 the text is "3/10".
    const std::int64_t limit = it.record.number("limit", getLimitByType(it.game.device.tables, type));
    return fmt::format("{}/{}", it.record.number("curNum"), limit);
}

// What the places of a text can be filled with, beside the notice's own fields.
using Place = TextArg (*)(const Telling&);
// Every entry is a function without captures, called anew for each notice. The keys view string
// literals, so they stay valid as long as the map does.
const std::map<std::string_view, Place> places{
    {"nick", [](const Telling& it) -> TextArg { return coloured("orange", inBrackets(orQuestion(it.record.name))); }},
    {"condition", [](const Telling& it) -> TextArg { return it.row.condition; }},
    {"equipment", [](const Telling& it) -> TextArg { return equipmentOf(it); }},
    {"hero", [](const Telling& it) -> TextArg { return heroOf(it, int(it.record.number("quality", 1))); }},
    {"epic_hero", [](const Telling& it) -> TextArg { return heroOf(it, 3); }},
    {"quality",
     [](const Telling& it) -> TextArg {
         const int quality = int(it.record.number("quality", 1));
         return coloured(colorOfHeroQuality(quality), tr(fmt::format("hero_quality_{}", quality)));
     }},
    {"item",
     [](const Telling& it) -> TextArg {
         const std::string id = it.record.text("item_id");
         return coloured(id.empty() ? "orange" : colorOfItem(id), named("item_name_", id));
     }},
    {"item_num", [](const Telling& it) -> TextArg { return it.record.number("item_num", 1); }},
    {"guild", [](const Telling& it) -> TextArg { return coloured("blue", inBrackets(it.record.g_name)); }},
    {"tower", [](const Telling& it) -> TextArg { return towerOf(it); }},
    {"climb",
     [](const Telling& it) -> TextArg {
         return tr(fmt::format("dungeons_exaggerate_{}", it.record.number("dc_lv", 1)));
     }},
    {"gift",
     [](const Telling& it) -> TextArg { return tr(fmt::format("Gift_name_{}", it.record.number("bType", 1))); }},
    {"joined", [](const Telling& it) -> TextArg { return joinedOf(it); }},
    {"box",
     [](const Telling& it) -> TextArg {
         constexpr std::array colors{"green", "blue", "violet"};
         // The clamp keeps the index within the three colours: box 1 is green, and a box 7 is told
         // as box 3, in violet.
         const auto id = std::clamp<std::int64_t>(it.record.number("box_id", 1), 1, 3);
         return coloured(colors[std::size_t(id - 1)], fmt::format("[{}]", tr(fmt::format("mysterious_box_{}", id))));
     }},
};

// Some fields hold a lord with all that is known of him. The text takes only his name.
TextArg fill(const Telling& it, const std::string& place)
{
    // The special places win over a field of the same name in the record, so a new entry in
    // `places` hides that field in every notice.
    if (const auto known = places.find(place); known != places.end())
        return known->second(it);
    const Value& field = it.record.field(place);
    return field.is_object() ? readWire<std::string>(field.value("name", Value("")), place) : it.record.text(place);
}

// A call for revenge that somebody has answered is another notice than the call itself.
int rowOf(const ChatRecord& record)
{
    // An id of 0 or 22 stays as it is. With any other id the result decides: a win of 1 takes row
    // 24, everything else row 23.
    constexpr int asked = 22, lost = 23, avenged = 24;
    const int id = record.id.value_or(0);
    if (record.kind() != SYSTEM_MSG_TYPE::RES_HELP_REVENGE || id == 0 || id == asked)
        return id;
    return record.number("win") == 1 ? avenged : lost;
}

// Depends on the player's state at the time of the call, so the same record may get a link once
// and none later. The kind must also have a route, whatever words the row has for the link.
bool leads(Game& game, const ChatRecord& record, const NoticeKind& kind)
{
    if (record.kind() == SYSTEM_MSG_TYPE::GAIN_FST_PAY_GIFT && game.user.actorInfo.first_pay_gift.get() == 1)
        return false; // he has it, too
    if (record.kind() == SYSTEM_MSG_TYPE::RES_HELP_REVENGE &&
        !game.get<ChatMgr>().mayAvenge(record.uid_w, record.text("fname")))
        return false;
    return !kind.route.empty();
}

}

FormattedNotice getData(Game& game, const ChatRecord& record)
{
    const SYSTEM_MSG_TYPE type = record.kind();
    const NoticeKind* kind = findNotice(game.device.tables, type);
    const bool isTalk = type == SYSTEM_MSG_TYPE::WORDS || type == SYSTEM_MSG_TYPE::GUILD_WORDS;
    // Talk, and kinds that the tables don't know, show their content as plain words under the
    // general title, without a link.
    if (!kind || isTalk)
        return {tr("word_system"), plainText(record.content), ""};

    const NoticeRow& row = kind->row(rowOf(record)).second;
    // A row with places of its own replaces those of its kind altogether; the two lists aren't
    // joined.
    const std::vector<std::string>& own = row.places.empty() ? kind->places : row.places;
    TextArgs args;
    for (const std::string& place : own)
        args.push_back(fill({game, record, row}, place));
    const std::string& text = row.says.empty() ? row.content : row.says;
    // A notice without places that brings its own words shows those instead of the table's text,
    // made plain first.
    const bool isFree = own.empty() && !record.content.empty();
    // A row's link counts even when it is empty, so a row can take away the link its kind would
    // have.
    const std::string link = row.link.value_or(kind->link);
    return {type == SYSTEM_MSG_TYPE::NET_ERROR ? tr(row.prefix, game.get<ChatMgr>().port()) : tr(row.prefix),
            isFree ? plainText(record.content) : LangManager::current().get(text, args),
            link.empty() || !leads(game, record, *kind) ? "" : tr(link)};
}

void showWithLink(RichText& text, const std::string& markup, const TextOptions& look, const std::string& link,
                  std::function<void()> tapped)
{
    std::vector<TextPart> parts = readMarkup(markup, textStyle(look), findColor);
    if (!link.empty()) {
        auto label = std::make_unique<QELabel>(TextOptions{.size = look.size, .color = "grassgreen"});
        label->plain(link);
        // The underline is as wide as the label, so the words must be set before it is measured.
        auto& line = label->add<Sprite>("plain").anchor(0, 0).pos(0, 1);
        line.size(label->size().width, 1).color(colorOf("grassgreen"));
        parts.push_back({.text = "  ", .style = textStyle(look)});
        parts.push_back({.link = "go", .node = std::move(label)});
    }
    text.show(std::move(parts));
    // The name of the tapped link is ignored: each link in this text calls the same function. An
    // empty function must not be called, hence the check.
    text.onLink([tapped = std::move(tapped)](const std::string&) {
        if (tapped)
            tapped();
    });
}

std::string plainWords(const std::string& markup)
{
    std::string words;
    for (const TextPart& part : readMarkup(markup, {}, findColor))
        words += part.text;
    return words;
}

}
