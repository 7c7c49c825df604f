/*
 * Carries out what a player does with his mounts and tells him his new power. For training,
 * advancing and raising, the outcome is worked out first, as the reply itself, and then handed to
 * the rule of that action together with the call. Chance is decided here, in `drawTraining`, so
 * the rule receives a finished result. `newSword` is asked after the rule in each handler, because
 * it has to see the changed stable.
 */
#include "mount/rules/actions.h"

#include "server/engine/actions.h"
#include "server/engine/chance.h"
#include "server/features/lord/lord.h"

namespace vq::server
{

namespace
{

constexpr int mostTrainingsAtOnce = 50;

// A rapid training goes on for as long as he can pay and the grade has something to learn.
MountTrained drawTraining(Call& call, int mostTimes)
{
    const Stable& stable = call.mine<Stable>();
    const MountKind& mount = call.need(mountOfGrade(call.tables(), stable.gr_d));
    // The scarcest material sets the limit, and nothing is paid yet. With 30 of one at 3 each and
    // 40 of another at 2 each, 50 trainings shrink to 10.
    for (const auto& [id, each] : mount.intensify)
        mostTimes = static_cast<int>(std::min<std::int64_t>(mostTimes, call.count(id) / each));
    const std::int64_t room = mount.exp_need - stable.bl_n;
    MountTrained drawn;
    drawn.real_times = 0;
    // The first training is drawn whatever the limit and the room are; they only decide whether
    // another follows.
    do {
        const bool crit = happens(mount.crit_rate);
        // Both ends are possible: with `r1` 2 and `r2` 5, `roll(4)` gives 0 to 3, and so 2 to 5
        // steps.
        const int steps = mount.r1 + static_cast<int>(Call::roll(static_cast<std::size_t>(mount.r2 - mount.r1 + 1)));
        // Never more than the grade can still take. With room for 100 and 90 learnt, 3 steps worth
        // 10 each would add 60 when doubled, but the sum stops at 100.
        drawn.bl_n = std::min(room, drawn.bl_n + steps * mount.exp_coeff * (crit ? 2 : 1));
        drawn.crit += crit;
        // A training raises at most one attribute, by 1; the roll picks which counter of the reply
        // that is.
        if (happens(mount.attribute_rate))
            ++(drawn.*lordAttributeKinds[Call::roll(lordAttributeKinds.size())].of);
    } while (++drawn.real_times < mostTimes && drawn.bl_n < room);
    return drawn;
}

MountTrained train(Call& call, const TrainMount& order)
{
    MountTrained drawn = drawTraining(call, order.type == TrainMount::rapidly ? mostTrainingsAtOnce : 1);
    trainMount(call, drawn);
    drawn.sword = newSword(call);
    return drawn;
}

MountAdvanced advance(Call& call)
{
    // Read before the rule runs, since the grade may have risen afterwards and would be counted up
    // twice.
    MountAdvanced after{.gr_d = call.mine<Stable>().gr_d + 1};
    advanceMount(call, after);
    after.sword = newSword(call);
    return after;
}

NewSword exchange(Call& call, const ExchangeMount& order)
{
    const MountKind& mount = call.need(call.table<MountKind>().find(order.mount_id));
    // Measured by the level of the world, not by his own, and settled before the rule can change
    // anything.
    call.require(mount.unlock_need_prosperity <= serverLevel(call), "mount_tips8");
    exchangeMount(call, order);
    return {newSword(call)};
}

MountRaised raise(Call& call, const RaiseMount& order)
{
    // Names the star that he is to reach, one above what this mount has now, so it too is read
    // before the rule.
    MountRaised after{.star = starsOf(call.mine<Stable>(), order.rideID) + 1};
    raiseMount(call, order, after);
    after.sword = newSword(call);
    return after;
}

void addPreparedMounts(Actions& actions)
{
    // Just old enough to ride.
    actions.prepared("firstRider", [](Call& call) { setLordLevel(call, 6); });
    // A few trainings below the second grade, and with fragments for a special mount and its first star.
    actions.prepared("rider", [](Call& call) {
        call.begin("lord60");
        call.mine<Stable>().bl_n = 7000;
        // The last amount fills up to 990, whatever he has from the start: with 40 there, 950 are
        // added.
        call.grant({{"MT4", 600}, {"MT3", 70}, {"MTIT2_501", 2600}, {"MTIT2_502", 990 - call.count("MTIT2_502")}});
    });
    // His mount has learnt all it can, but he is too young for the next.
    actions.prepared("youngRider", [](Call& call) {
        setLordLevel(call, 25);
        Stable& stable = call.mine<Stable>();
        stable.gr_d = 2;
        stable.bl_n = mountOfGrade(call.tables(), 2)->exp_need;
        // Comes after the grade has been set, because the order names that very grade.
        rideMount(call, {.type = RideMount::normal, .grade = 2});
    });
    // Has come as far as anybody can.
    actions.prepared("masterRider", [](Call& call) {
        setLordLevel(call, 110);
        Stable& stable = call.mine<Stable>();
        stable.gr_d = 8;
        stable.bl_n = mountOfGrade(call.tables(), 8)->exp_need;
        stable.add_ = LordAttributes{430, 418, 441, 425};
        int stars = 0;
        // The special mounts get different stars in turn, from the highest down. If
        // `mostMountStars` were 5, the values would be 6, 5, 4, 3, 2 and then 6 again.
        for (const auto& [id, mount] : call.table<MountKind>())
            if (mount.type == MountType::special)
                stable.sp_.set(id, 1 + mostMountStars - stars++ % mostMountStars);
        rideMount(call, {.type = RideMount::normal, .grade = 8});
    });
}

}

void addMounts(Actions& actions)
{
    actions.keep<Stable>();
    actions.on(action::viewStable);
    actions.on(action::trainMount, train);
    actions.on(action::advanceMount, advance);
    actions.on(action::exchangeMount, exchange);
    actions.on(action::raiseMount, raise);
    actions.on(action::rideMount);
    addPreparedMounts(actions);
}

}
