#include "activity/rules/challenges.h"

namespace vq
{

namespace
{

// The phase that the guild war or the ancient expedition is in.
struct Phase {
    int time_part = 0;
    std::int64_t start = 0, end = 0;   // of an expedition
    std::optional<std::int64_t> timer; // seconds left of a war's phase

    static void fields(auto& f)
    {
        f("time_part", &Phase::time_part);
        f("start", &Phase::start);
        f("end", &Phase::end);
        f("timer", &Phase::timer, within(0, 1'000'000'000));
    }
};

struct BossHour {
    bool on = false;
    std::optional<std::int64_t> last_time; // until it goes or comes

    static void fields(auto& f)
    {
        f("on", &BossHour::on);
        f("last_time", &BossHour::last_time, within(0, 1'000'000'000));
    }
};

constexpr auto resting = "union_boss_resurrectionTime";

// The next thing that any of the bosses does.
std::optional<std::int64_t> nextOf(const Value& bosses, Challenge& it)
{
    std::optional<std::int64_t> next;
    for (const auto& [id, boss] : readWire<std::map<std::string, BossHour>>(bosses, "time")) {
        it.fights |= boss.on;
        if (boss.last_time)
            next = std::min(next.value_or(*boss.last_time), *boss.last_time);
    }
    if (!it.fights)
        it.words = resting;
    return next;
}

std::optional<std::int64_t> timeLeft(const ActivityEntry& entry, Challenge& it)
{
    if (entry.key == "WORLDBOSS" && !entry.time.is_null())
        return nextOf(entry.time, it);
    const Phase phase = entry.time.is_object() ? readWire<Phase>(entry.time, "time") : Phase();
    if (entry.key == "EXPEDITION_A" && phase.time_part == 1)
        return std::max<std::int64_t>(0, phase.end - phase.start);
    if (entry.key == "UNIONWAR" && phase.time_part > 0) {
        it.words = fmt::format("activity_state_{}", phase.time_part);
        return phase.timer.value_or(0) > 0 ? phase.timer : std::nullopt; // a phase may have no end
    }
    if (entry.key == "UNIONBARRIER") {
        it.fights = entry.last_time.value_or(0) > 0;
        // The boss rests. A server may leave out `last_time` then.
        if (entry.revive_time.value_or(0) > 0 && (it.fights || !entry.last_time)) {
            it.words = resting;
            return entry.revive_time;
        }
        if (!it.fights) {
            it.words = "word_noCall";
            return {};
        }
    }
    return entry.last_time;
}

}

Challenge challengeOf(const ActivityEntry& entry, const ChallengedLord& lord, std::int64_t told, std::int64_t now)
{
    using enum Challenge::State;
    if (lord.level < lord.needed || entry.state == ActivityEntry::locked)
        return {.state = locked, .level = std::max(lord.needed, entry.lv)};
    const bool isGuilds = entry.key == "UNIONWAR" || entry.key == "UNIONBARRIER";
    if (isGuilds && !lord.isMember)
        return {.state = closed, .words = "activity_needs_guild"};
    if (entry.state != ActivityEntry::open)
        return {.state = closed};

    Challenge it{.state = entry.fn == 1 ? full : open};
    if (const auto left = timeLeft(entry, it)) {
        it.until = told + *left;
        // The list is asked for anew then. Until it comes nobody knows what is there.
        if (*it.until <= now)
            return {.state = closed};
    }
    return it;
}

}
