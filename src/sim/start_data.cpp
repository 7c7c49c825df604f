#include "sim/start_data.h"

#include <algorithm>

namespace vq::sim
{

namespace
{

const Value& member(const Value& value, const char* name)
{
    static const Value none;
    auto found = value.is_object() ? value.find(name) : value.end();
    return found == value.end() ? none : *found;
}

// Refuses what no battle has: figures that would overflow, and records within records without end. Whole numbers can't
// be that large, and may be ids.
std::optional<std::string> faultIn(const Value& value, int depth = 0)
{
    constexpr int deepest = 10;
    if (depth > deepest)
        return ": nested too deeply";
    if (value.is_number_float() && !(std::abs(value.get<double>()) <= largestNumber))
        return ": a smaller number";
    if (value.is_structured())
        for (const auto& entry : value.items())
            if (const auto fault = faultIn(entry.value(), depth + 1))
                return "." + entry.key() + *fault; // put together only for a fault, as it takes long for many entries
    return std::nullopt;
}

void checkNumbers(const Value& value, const std::string& place)
{
    if (const auto fault = faultIn(value))
        throw DataError(place + *fault);
}

// A record holds its replay as a map from "1", "2" ... to the uses; its other keys aren't uses.
Value listOf(const Value& value)
{
    if (!value.is_object())
        return value;
    std::map<int, Value> items;
    for (const auto& [key, item] : value.items()) {
        int place = 0;
        auto [end, fault] = std::from_chars(key.data(), key.data() + key.size(), place);
        if (fault == std::errc() && end == key.data() + key.size())
            items.emplace(place, item);
    }
    Value list = Value::array();
    for (auto& [place, item] : items)
        list.push_back(std::move(item));
    return list;
}

// A camp comes as a list, which some write as a map from 0 on. In any other map the teams join by where they stand.
std::vector<BattleTeamRecord> readCamp(const Value& value, const std::string& place)
{
    if (value.is_null())
        throw DataError(place + ": is missing");
    if (!value.is_object() || value.contains("0"))
        return readBooked<std::vector<BattleTeamRecord>>(value, place);
    std::vector<BattleTeamRecord> camp;
    for (const auto& [key, team] : value.items())
        camp.push_back(readBooked<BattleTeamRecord>(team, place + "." + key));
    std::stable_sort(camp.begin(), camp.end(), [](const auto& a, const auto& b) { return a.teamPos < b.teamPos; });
    return camp;
}

// The lord's other fields are the display's, and may well be large numbers.
BattleLordRecord readLord(const Value& value, const std::string& place)
{
    checkNumbers(member(value, "lord_property"), place + ".lord_property");
    checkNumbers(member(value, "sword"), place + ".sword");
    return readBooked<BattleLordRecord>(value, place);
}

LordTarget readLordTarget(const Value& value, const std::string& place)
{
    if (value.is_null())
        return {};
    if (!value.is_structured())
        return {.teamId = readBooked<std::string>(value, place)};
    const Value& area = member(value, "p");
    if (area.is_null())
        return {.cell = readBooked<Cell>(value, place)};
    return {.cell = readBooked<Cell>(area, place + ".p"),
            .worldP = readBooked<Point>(member(value, "worldP"), place + ".worldP")};
}

// Entries that aren't uses, or don't tell when, are passed over, as they always were.
std::vector<BattleReplayEvent> readReplay(const Value& value)
{
    std::vector<BattleReplayEvent> replay;
    const Value list = listOf(value);
    if (list.is_null())
        return replay;
    if (!list.is_array())
        throw DataError(fmt::format("replay: a list, not {}", list.type_name()));
    for (std::size_t i = 0; i < list.size(); ++i) {
        const Value& entry = list[i];
        if (member(entry, "frameIndex").is_null())
            continue;
        const std::string place = fmt::format("replay.{}", i);
        auto text = [&](const char* name) {
            const Value& found = member(entry, name);
            return found.is_null() ? std::string() : readBooked<std::string>(found, place + "." + name);
        };
        replay.push_back({text("teamId"), text("lordId"), readBooked<int>(entry["frameIndex"], place + ".frameIndex"),
                          readLordTarget(member(entry, "target"), place + ".target")});
    }
    std::stable_sort(replay.begin(), replay.end(),
                     [](const auto& a, const auto& b) { return a.frameIndex < b.frameIndex; });
    return replay;
}

}

BattleStartData readStartData(const Value& value)
{
    if (!value.is_object())
        throw DataError(fmt::format("start data: a record, not {}", value.type_name()));
    BattleStartData start;
    const Value& camps = member(value, "campList");
    const Value& lords = member(value, "lord");
    if (!lords.is_object() && !lords.empty())
        throw DataError(fmt::format("lord: a map, not {}", lords.type_name()));
    checkNumbers(camps, "campList");
    checkNumbers(member(value, "replay"), "replay");
    for (int camp : {0, 1}) {
        const char* key = camp == 0 ? "1" : "2";
        start.camps[camp] = readCamp(member(camps, key), fmt::format("campList.{}", key));
        if (const Value& lord = member(lords, key); !lord.is_null())
            start.lords[camp] = readLord(lord, fmt::format("lord.{}", key));
    }
    if (member(value, "seed").is_null())
        throw DataError("seed: is missing");
    start.seed = readBooked<std::int64_t>(value["seed"], "seed");
    if (const Value& type = member(value, "pk_type"); !type.is_null() && type != "")
        start.battleType = readBooked<BattleType>(type, "pk_type");
    start.replay = readReplay(member(value, "replay"));
    return start;
}

Value writeReplayEvent(const BattleReplayEvent& event)
{
    Value value{{"frameIndex", event.frameIndex}};
    if (event.lordId.empty()) {
        value["teamId"] = event.teamId;
        return value;
    }
    value["lordId"] = event.lordId;
    const LordTarget& target = event.target;
    if (target.worldP)
        value["target"] = {{"p", writeRecord(*target.cell)}, {"worldP", writeRecord(*target.worldP)}};
    else if (target.cell)
        value["target"] = writeRecord(*target.cell);
    else if (!target.teamId.empty())
        value["target"] = target.teamId;
    return value;
}

}
