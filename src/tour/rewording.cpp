/*
 * Rewrites what a server sends, according to a manner. Wordy and terse say the same in other JSON
 * forms: ofReplies looks up the shapes agreed for an action and walks the answer along them, while
 * pushes and data without a shape are retold blindly. Strict keeps the form but takes the
 * features' coins out of the common purses, and notes per access token which coins a client has
 * since asked for. The accents hold copies of the Rewording, and these share that one record,
 * which untold reads.
 */
#include "tour/rewording.h"

#include "arena/rules/actions.h"
#include "core/parsing.h"
#include "expedition/rules/actions.h"
#include "guild/rules/actions.h"
#include "guild_war/rules/war.h"
#include "island/rules/ranking.h"
#include "server/engine/server.h"
#include "session/rules/actions.h"
#include "tour/visit.h"
#include "tower/rules/climb.h"

namespace vq
{

namespace
{

// Each feature's own coins, and what they are told by.
const std::multimap<std::string, std::string> tellers{{"ASC", homeArena.view.name},
                                                      {"ASH", homeArena.view.name},
                                                      {"KASC", crossArena.view.name},
                                                      {"UPHN", action::viewStudies.name},
                                                      {"UPHN", action::viewTreasureHunt.name},
                                                      {"UPHN", guildShop.view},
                                                      {"EPG", action::viewExpedition.name},
                                                      {"DSC", towerShop.view},
                                                      {"UWC", warShop.view},
                                                      {"ISC", worldShop.view}};

// A list and a map whose keys are its places say the same.
Value byPlace(const Value& list)
{
    Value map = Value::object();
    for (std::size_t place = 0; place < list.size(); ++place)
        map[std::to_string(place)] = list[place];
    return map;
}

Value asList(const Value& map)
{
    Value list = Value::array();
    // As many hits as there are keys prove that the keys are exactly 0 to size - 1. {"0": 5, "2":
    // 8} fails at place 1 and stays a map.
    for (std::size_t place = 0; place < map.size(); ++place) {
        const auto item = map.find(std::to_string(place));
        if (item == map.end())
            return map;
        list.push_back(*item);
    }
    return list;
}

Value asNumber(const Value& text)
{
    const auto number = numberIn(text.get_ref<const std::string&>());
    const Value whole = number ? Value(static_cast<std::int64_t>(*number)) : Value();
    // Only a text that the whole number spells identically is replaced: "12" becomes 12, while
    // "012" and "1.5" stay texts.
    return whole.dump() == text.get_ref<const std::string&>() ? whole : text;
}

// The last entry once more, under an id that no table has. Not if its id is only a number, which may be a place.
void addUnheardOf(Value& map)
{
    // The map must not be empty, which retold sees to before it calls. "AB_12" yields "AB_9999";
    // for "12" nothing but digits is found, npos + 1 wraps to 0, and no entry is added.
    const std::string known = std::prev(map.end()).key();
    if (const std::size_t letters = known.find_last_not_of("0123456789") + 1; letters > 0)
        map[known.substr(0, letters) + "9999"] = map[known];
}

// How a wordy server says that something isn't there. Null where there is no way to say it.
Value asZero(const WireShape& shape, const record::Marks& marks)
{
    // A record with a needed id that may be zero is told as absent by that id alone, as in {"id":
    // "0"}. Otherwise an optional member that may be zero becomes a plain 0.
    const auto id = std::ranges::find_if(
        shape.members, [](const WireShape::Member& member) { return member.marks.needed && member.marks.orZero; });
    if (id != shape.members.end())
        return {{id->name, "0"}};
    return marks.orZero && !marks.needed ? Value(0) : Value();
}

// What nobody looks at may be anything.
const Value& nonsense(std::string_view name)
{
    static const Value all[] = {"none", Value::array({"NPC", 7}), {{"why", {{"not", "?"}}}}, -1, false};
    // The name's length picks the value, so a member gets the same nonsense each time: "info" has
    // 4 letters and gives false.
    return all[name.size() % std::size(all)];
}

}

Rewording::Accent Rewording::ofPushes() const
{
    // An empty accent leaves messages as they are. Past this line, and past the same checks in
    // ofReplies, the manner is wordy or terse, so "not wordy" means terse in the functions below.
    if (manner_ == Manner::own || manner_ == Manner::strict)
        return {};
    return [rewording = *this](const std::string& message) {
        if (!message.starts_with('{'))
            return message; // a binary one has but one form
        const Value told = parseOutside(message);
        Value retold = rewording.retoldBlindly(told);
        // The push's stp goes back in its first form, whatever the blind retelling made of it. A
        // push without one makes at() throw.
        retold["stp"] = told.at("stp");
        return retold.dump();
    };
}

std::function<Rewording::Accent(const HttpRequest&)> Rewording::ofReplies(server::Server& server) const
{
    if (manner_ == Manner::own)
        return {};
    if (manner_ == Manner::strict)
        return [rewording = *this](const HttpRequest& request) {
            // The request is copied along, because the body is handed over only later, and
            // withoutCoins needs both the form and the URL.
            return [rewording, request](const std::string& body) { return rewording.withoutCoins(request, body); };
        };
    // All copies of the returned function share this one object, so the agreed shapes are fetched
    // once. The server is held by reference and must outlive them.
    const auto rewording = std::make_shared<Rewording>(*this);
    return [rewording, &server](const HttpRequest& request) {
        // Filled at the first request, not when the accent is made. The shapes listed under the
        // empty name are those of entering, and are entered under its action name too.
        if (rewording->agreed_.empty()) {
            server.extend([&](server::Actions& actions) { rewording->agreed_ = actions.told(); });
            rewording->agreed_[action::enter.name] = rewording->agreed_[""];
        }
        // The action is what follows the last "=" of the URL.
        return [rewording, action = request.url.substr(request.url.rfind('=') + 1)](const std::string& body) {
            return rewording->retoldReply(action, body);
        };
    };
}

std::set<std::string> Rewording::untold(const std::string& token) const
{
    std::set<std::string> coins;
    if (manner_ == Manner::strict)
        for (const auto& [coin, action] : tellers)
            if (!(*told_)[token].contains(coin))
                coins.insert(coin);
    return coins;
}

std::string Rewording::withoutCoins(const HttpRequest& request, const std::string& body) const
{
    Value reply = parseOutside(body);
    const auto token = request.form.find("access_token");
    if (token == request.form.end() || reply.value("msg", "") != "success")
        return body;
    // The coins go even from the reply that tells them, so a client has to take them from the
    // answer's own part. Coins with several tellers are erased repeatedly, which does nothing
    // after the first time.
    for (const char* place : {"/info/money", "/info/user_info/score"})
        if (const Value::json_pointer purse(place); reply.contains(purse))
            for (const auto& [coin, action] : tellers)
                reply[purse].erase(coin);
    // Reached only by successful replies with a token, so a refused request doesn't count as told.
    for (const auto& [coin, action] : tellers)
        if (request.url.ends_with("=" + action))
            (*told_)[token->second].insert(coin);
    return reply.dump();
}

std::string Rewording::retoldReply(const std::string& action, const std::string& body) const
{
    Value reply = parseOutside(body);
    if (reply.value("msg", "") != "success")
        return body;
    Value& info = reply["info"];
    // The state fields are set aside before the shapes are applied, so that an answer with nothing
    // else in it counts as empty in retoldInfo.
    Value besides = Value::object(); // what any reply may bring is no part of the answer
    for (const char* field : GameNetworkEx::stateFields)
        if (info.is_object() && info.contains(field)) {
            besides[field] = retoldBlindly(info[field]);
            info.erase(field);
        }
    const auto agreed = agreed_.find(action);
    info = agreed == agreed_.end() ? retoldBlindly(info) : retoldInfo(agreed->second, info);
    if (!besides.empty()) {
        // The state fields can only be merged into an object. A list [4, 6] becomes {"0": 4, "1":
        // 6} first, and a lone value, such as the nonsense for an empty answer, gives way to an
        // empty object.
        info = info.is_object() ? info : info.is_array() ? byPlace(info) : Value::object();
        info.update(besides);
    }
    return reply.dump();
}

Value Rewording::retoldInfo(const std::vector<server::Actions::Told>& agreed, Value info) const
{
    const auto saysNothing = [](const server::Actions::Told& part) {
        return part.shape().kind == WireShape::Kind::record && part.shape().members.empty();
    };
    // An empty answer for which no members are agreed, or no shapes at all, may be replaced by
    // anything.
    if (info.empty() && std::ranges::all_of(agreed, saysNothing))
        return nonsense("info");
    // A shape without a field name describes the whole answer, the others one member each. Agreed
    // members that the answer lacks are passed over.
    for (const auto& [field, shape] : agreed)
        if (field.empty())
            info = shape().kind == WireShape::Kind::anything ? retoldBlindly(info) : retold(info, shape());
        else if (info.contains(field))
            info[field] = retold(info[field], shape());
    return info;
}

Value Rewording::retold(const Value& told, const WireShape& shape) const
{
    using Kind = WireShape::Kind;
    const bool wordy = manner_ == Manner::wordy;
    switch (shape.kind) {
    case Kind::truth:
        // True is "1" from a wordy server and 1 from a terse one.
        return told.is_boolean() ? wordy ? Value(told == true ? "1" : "0") : Value(int(told == true)) : told;
    case Kind::number:
        return wordy && told.is_number() ? Value(told.dump()) : told;
    case Kind::text:
        return !wordy && told.is_string() ? asNumber(told) : told;
    case Kind::record:
        return told.is_object() ? retoldRecord(told, shape) : told;
    case Kind::choice: {
        const auto fits = [&](WireShape::Get one) {
            return std::ranges::all_of(one().members, [&](const WireShape::Member& member) {
                return !member.marks.needed || told.contains(member.name);
            });
        };
        // The alternative is taken only if exactly one has all its needed members in the data.
        // With none or several the value stays untouched, since a wrong shape would garble it.
        const auto found = std::ranges::find_if(shape.choice, fits);
        return std::ranges::count_if(shape.choice, fits) == 1 ? retold(told, (*found)()) : told;
    }
    case Kind::list:
    case Kind::map:
        break;
    default:
        return told;
    }
    Value all = told;
    for (Value& item : all)
        item = retold(item, shape.item());
    // An empty list and an empty map change places in both manners, and return before
    // addUnheardOf, which needs an entry.
    if (all.empty())
        return all.is_array() ? Value::object() : Value::array();
    // A wordy map also gets an entry that stands for nothing, if the item's shape has an id that
    // can be zero.
    if (const Value free = asZero(shape.item(), record::Marks()); wordy && all.is_object() && !free.is_null())
        all["99"] = free;
    if (isNewer_ && all.is_object())
        addUnheardOf(all);
    // This comes last, when the items are retold and the extra entries are in. A terse map turns
    // into a list only if its keys are places; one keyed by other ids stays.
    return wordy && all.is_array() ? byPlace(all) : !wordy && all.is_object() ? asList(all) : all;
}

// What any reply may bring isn't in the shape, and stays as it is.
Value Rewording::retoldRecord(const Value& told, const WireShape& shape) const
{
    // Changes go into this copy while the lookups read the original, so erasing or adding members
    // can't disturb them.
    Value record = told;
    for (const WireShape::Member& member : shape.members) {
        if (member.name.empty()) // all that no other has taken
            for (const auto& [name, item] : told.items())
                if (member.shape().item && !std::ranges::count(shape.members, name, &WireShape::Member::name))
                    record[name] = retold(item, member.shape().item());
        const auto found = told.find(member.name);
        // A wordy server spells out an absent member where a zero form exists; a terse one leaves
        // it absent.
        if (found == told.end()) {
            if (const Value zero = asZero(member.shape(), member.marks); manner_ == Manner::wordy && !zero.is_null())
                record[member.name] = zero;
            continue;
        }
        if (member.marks.mark == unread)
            record[member.name] = nonsense(member.name);
        else if (manner_ == Manner::terse && !member.marks.needed && *found == member.usual)
            record.erase(member.name);
        else
            record[member.name] = retold(*found, member.shape());
    }
    // Every wordy record carries a member that its shape doesn't know, which a reader has to
    // ignore.
    if (manner_ == Manner::wordy)
        record["said_besides"] = {{"by", "another server"}};
    return record;
}

// For data without a shape: only numbers and lists are put in another way.
Value Rewording::retoldBlindly(const Value& told) const
{
    const bool wordy = manner_ == Manner::wordy;
    if (!told.is_structured())
        return wordy && told.is_number() ? Value(told.dump()) : !wordy && told.is_string() ? asNumber(told) : told;
    Value all = told;
    for (Value& item : all)
        item = retoldBlindly(item);
    // A terse map is not made a list here, for without a shape its keys 0 and 1 might be ids.
    return wordy && all.is_array() ? byPlace(all) : all;
}

}
