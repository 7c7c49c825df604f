/*
 * Retells a successful reply in other forms of the same values, guided by the shapes that the
 * server's actions declare. The constructor gathers these shapes by action, the function from
 * retelling looks up the request's action, and retoldReply passes on either the whole info or
 * single fields of it. From there retold and retoldRecord call each other down through nested
 * lists, maps and records. Replies that don't report success, or whose action has no shapes, keep
 * their content.
 */
#include "tour/another_hand.h"

#include "core/outside.h"
#include "server/engine/server.h"
#include "tour/visit.h"

namespace vq
{

namespace
{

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
    // The keys must run from 0 without a gap. A map with "0" and "2" has size 2 but no "1", so it
    // comes back unchanged as a map.
    Value list = Value::array();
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
    // A number has to write itself back as the very same text: "12" becomes 12, but "1.5" is cut
    // to 1 and so stays a text.
    const Value whole = number ? Value(static_cast<std::int64_t>(*number)) : Value();
    return whole.dump() == text.get_ref<const std::string&>() ? whole : text;
}

// What nobody looks at may be anything.
const Value& nonsense(std::string_view name)
{
    static const Value all[] = {"none", Value::array({"NPC", 7}), {{"why", {{"not", "?"}}}}, -1, false};
    // The name's length chooses, so a name gets the same nonsense in every reply: "gold" has 4
    // letters and gets false.
    return all[name.size() % std::size(all)];
}

}

AnotherHand::AnotherHand(Visit& visit, Manner manner) : manner_(manner)
{
    visit.server().extend([&](server::Actions& actions) { agreed_ = actions.told(); });
    agreed_["IndexAction.run"] = agreed_[""];
}

std::function<std::string(const std::string&)> AnotherHand::retelling(const HttpRequest& request) const
{
    // The action is copied, so the request may go, but this object must outlive the function.
    return [this, action = request.url.substr(request.url.rfind('=') + 1)](const std::string& body) {
        Value reply = parseOutside(body);
        if (reply.value("msg", "") == "success" && agreed_.contains(action))
            reply["info"] = retoldReply(action, reply["info"]);
        return reply.dump();
    };
}

Value AnotherHand::retoldReply(const std::string& action, Value info) const
{
    for (const auto& [field, shape] : agreed_.at(action))
        if (field.empty())
            info = retold(info, shape());
        else if (info.contains(field))
            info[field] = retold(info[field], shape());
    // Nobody looks there.
    return info.empty() ? nonsense(action) : info;
}

Value AnotherHand::retold(const Value& told, const WireShape& shape) const
{
    using Kind = WireShape::Kind;
    const bool wordy = manner_ == Manner::wordy;
    switch (shape.kind) {
    case Kind::truth:
        return told.is_boolean() ? wordy ? Value(told == true ? "1" : "0") : Value(int(told == true)) : told;
    case Kind::number:
        return wordy && told.is_number() ? Value(told.dump()) : told;
    case Kind::text:
        return !wordy && told.is_string() ? asNumber(told) : told;
    case Kind::record:
        return told.is_object() ? retoldRecord(told, shape) : told;
    case Kind::list:
    case Kind::map:
        break;
    default:
        return told;
    }
    Value all = told;
    for (Value& item : all)
        item = retold(item, shape.item());
    // An empty container has no items to show its kind, so in both manners [] becomes {} and {}
    // becomes [].
    if (all.empty())
        return all.is_array() ? Value::object() : Value::array();
    return wordy && all.is_array() ? byPlace(all) : !wordy && all.is_object() ? asList(all) : all;
}

// What any reply may bring isn't in the shape, and stays as it is.
Value AnotherHand::retoldRecord(const Value& told, const WireShape& shape) const
{
    Value record = told;
    for (const WireShape::Member& member : shape.members) {
        const auto found = told.find(member.name);
        if (found == told.end())
            continue;
        // This comes first, so an unread member is replaced even where the terse manner would
        // leave it out for having its usual value.
        if (member.marks.mark == unread)
            record[member.name] = nonsense(member.name);
        else if (manner_ == Manner::terse && !member.marks.needed && *found == member.usual)
            record.erase(member.name);
        else
            record[member.name] = retold(*found, member.shape());
    }
    if (manner_ == Manner::wordy)
        record["said_besides"] = {{"by", "another hand"}};
    return record;
}

}
