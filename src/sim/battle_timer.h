#pragma once

#include "sim/battle_team.h"

#include <cstddef>
#include <limits>
#include <vector>

namespace vq::sim
{

// Things that wait for their time, kept in the order in which they were added. Their times shrink step by step, never
// by a product, so that rounding lets them fall due at the same step everywhere. Those that are over keep their places
// until they are many: moving the others up costs more than all the rest.
template <class Entry>
class WaitList
{
public:
    explicit WaitList(std::size_t room)
    {
        left_.reserve(room);
        entries_.reserve(room);
    }

    void add(double seconds, const Entry& entry)
    {
        left_.push_back(seconds);
        entries_.push_back(entry);
    }
    std::size_t size() const { return left_.size(); }

    // One step. What `run` adds to this very list is first looked at in the next one.
    template <class Run>
    void update(Run&& run)
    {
        const std::size_t known = size();
        bool due = false;
        for (std::size_t i = 0; i < known; ++i) {
            left_[i] -= stepTime;
            due |= left_[i] <= 0;
        }
        if (!due)
            return;
        for (std::size_t i = 0; i < known; ++i)
            if (left_[i] <= 0) {
                left_[i] = never;
                ++over_;
                const Entry entry = entries_[i];
                run(entry);
            }
        if (2 * over_ > size())
            dropOver();
    }

private:
    static constexpr double never = std::numeric_limits<double>::infinity();

    void dropOver()
    {
        std::size_t kept = 0;
        for (std::size_t i = 0; i < size(); ++i)
            if (left_[i] != never) {
                left_[kept] = left_[i];
                entries_[kept++] = entries_[i];
            }
        left_.resize(kept);
        entries_.resize(kept);
        over_ = 0;
    }

    std::vector<double> left_;
    std::vector<Entry> entries_;
    std::size_t over_ = 0;
};

// Something that a team or one of its figures does or suffers later. It is dropped when they are gone by then.
struct TimedAction {
    enum class What : std::uint8_t { hit, endCover, endSkill, startPassive, leave };

    What what;
    HitKind kind = HitKind::plain;
    int human = BattleTeam::nobody;
    BattleTeam* team = nullptr;
    BattleTeam* attacker = nullptr;
    double damage = 0;
};

// The teams that one side of a skill is aimed at: some, or everybody who is in the army when it lands.
struct SkillTargets {
    bool all = false;
    TeamList teams;
};

struct SkillRelease {
    BattleTeam* team;
    const Skill* skill;
    SkillTargets own, enemy;
    int shakes = 0; // a prepared skill is dropped when its team was shaken since
};

struct BuffTicker {
    BattleTeam* team;
    const BuffRow* row;
    bool heroOnly;
    double left, interval, times; // until the next tick, between two, and ticks to come
    bool ended = false;
};

}
