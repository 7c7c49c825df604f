/*
 * Answers what the player owns, what it gives him and what he could do now, and carries out each
 * step in the ledger. The steps check their conditions themselves and don't rely on the yes-or-no
 * questions having been asked. They check, pay, and then write the stable. Where the server has
 * decided the outcome, its answer is taken over, not worked out again. Every step but training
 * ends in setOnMount.
 */
#include "mount/rules/mounts.h"

#include "bag/rules/trades.h"
#include "core/season.h"
#include "lord/rules/lord.h"
#include "task/rules/measures.h"

namespace vq
{

namespace
{

// By the number of the star. What so many stars give takes the place of what fewer gave.
struct MountStars {
    static constexpr auto table = "lord_mount_star";

    std::map<int, Items> rising_star_consume;
    std::map<int, LordAttributes> rising_star_attribute;

    static void fields(auto& f)
    {
        f("rising_star_consume", &MountStars::rising_star_consume, needed);
        f("rising_star_attribute", &MountStars::rising_star_attribute, needed);
    }
};

std::vector<const MountKind*> mountsOf(Tables& tables, MountType type)
{
    std::vector<const MountKind*> mounts;
    for (const auto& [id, mount] : tables.get<MountKind>())
        if (mount.if_mb_on && mount.type == type)
            mounts.push_back(&mount);
    // By number and not by id, since as text "MT1_10" would come before "MT1_2".
    std::ranges::sort(mounts, {}, &MountKind::number);
    return mounts;
}

const MountKind* inTraining(Ledger& me)
{
    return mountOfGrade(me.tables(), me.mine<Stable>().gr_d);
}

// The ridden mount is kept in two places, the stable and the lord, and both must be written
// together. An empty id means that he rides none.
void setOnMount(Ledger& me, const std::string& id)
{
    requireOpen(me, "MOUNT");
    me.mine<Stable>().on = id;
    me.mine<Lord>().mount = id;
}

}

int numberOfMount(const std::string& id)
{
    // For "MT1_3" the part after the underscore is "3", which gives 3. An id without an underscore
    // is read from its start, and gives 0 if it begins with a letter.
    return std::atoi(id.substr(id.find('_') + 1).c_str());
}

bool MountKind::onOfferAt(std::int64_t now) const
{
    const auto moment = static_cast<double>(now);
    // The season only matters when both a start and an end are given; otherwise the mount is on
    // offer as long as it is in the game.
    return if_mb_on && (!isLimited() || seasonAt(start_time, end_time, moment).isOn(moment));
}

const MountKind* mountOfGrade(Tables& tables, int grade)
{
    const MountKind* mount = tables.get<MountKind>().find(fmt::format("MT1_{}", grade));
    return mount && mount->if_mb_on ? mount : nullptr;
}

std::vector<const MountKind*> getAllNormalMount(Tables& tables)
{
    return mountsOf(tables, MountType::normal);
}

std::vector<const MountKind*> getAllSpecialMount(Ledger& me)
{
    auto mounts = mountsOf(me.tables(), MountType::special);
    std::erase_if(mounts,
                  [&](const MountKind* it) { return !it->onOfferAt(me.now()) && !bolHaveMount(me, it->mount_id); });
    return mounts;
}

Items getRisingStarConsume(Tables& tables, const std::string& id, int star)
{
    const MountStars* row = tables.get<MountStars>().find(id);
    return row && row->rising_star_consume.contains(star) ? row->rising_star_consume.at(star) : Items();
}

LordAttributes starAttributes(Tables& tables, const std::string& id, int stars)
{
    const MountStars* row = tables.get<MountStars>().find(id);
    if (!row)
        return {};
    // Takes the last row that is not above `stars`. With rows for 1, 2 and 3, five stars get the
    // row of 3, and no stars get nothing.
    const auto above = row->rising_star_attribute.upper_bound(stars); // another server may know more stars
    return above == row->rising_star_attribute.begin() ? LordAttributes() : std::prev(above)->second;
}

// A special mount is owned by its entry in `sp_`, a normal one by the grade reached: at grade 3 he
// has "MT1_1" to "MT1_3".
bool bolHaveMount(Ledger& me, const std::string& id)
{
    const Stable& stable = me.mine<Stable>();
    const MountKind* mount = me.table<MountKind>().find(id);
    return stable.sp_.contains(id) ||
           (mount && mount->if_mb_on && mount->type == MountType::normal && mount->number() <= stable.gr_d);
}

int countMounts(Ledger& me)
{
    return static_cast<int>(
        std::ranges::count_if(me.table<MountKind>(), [&](const auto& entry) { return bolHaveMount(me, entry.id); }));
}

int starsOf(const Stable& stable, const std::string& id)
{
    // An entry of 1 is a mount without stars, and 4 means three stars. The floor keeps a mount
    // that he doesn't own from coming out at -1.
    return std::max(0, stable.sp_.get(id) - 1);
}

MountBonus mountBonus(Tables& tables, const Stable& stable)
{
    MountBonus bonus{.added = stable.add_};
    for (const auto& [id, mount] : tables.get<MountKind>()) {
        if (mount.type == MountType::normal && mount.if_mb_on && mount.number() <= stable.gr_d)
            bonus.base = bonus.base + mount;
        // One row of stars is added and not the sum of the lower ones, because each row already
        // replaces those before it.
        if (stable.sp_.contains(id))
            bonus.added = bonus.added + mount + starAttributes(tables, id, starsOf(stable, id));
    }
    return bonus;
}

LordAttributes getLordMountOfferAttr(Ledger& me)
{
    if (!isFeatureOpen(me, "MOUNT"))
        return {};
    const auto [base, added] = mountBonus(me.tables(), me.mine<Stable>());
    return base + added;
}

// Training and advancing exclude each other: if `exp_need` is 100, he can train at 99 and advance
// at 100.
bool bolCultureMount(Ledger& me)
{
    const MountKind* mount = inTraining(me);
    return mount && isFeatureOpen(me, "MOUNT_INTENSIFY") && me.mine<Stable>().bl_n < mount->exp_need &&
           canPay(me, mount->intensify);
}

bool bolLvUpMount(Ledger& me)
{
    const Stable& stable = me.mine<Stable>();
    const MountKind *mount = inTraining(me), *next = mountOfGrade(me.tables(), stable.gr_d + 1);
    return mount && next && stable.bl_n >= mount->exp_need && me.mine<Lord>().lv >= next->unlock_need_lordlv &&
           canPay(me, mount->advance);
}

bool canExchange(Ledger& me, const MountKind& mount, int serverLevel)
{
    return mount.onOfferAt(me.now()) && !bolHaveMount(me, mount.mount_id) &&
           mount.unlock_need_prosperity <= serverLevel && canPay(me, mount.exchange);
}

bool canBreach(Ledger& me, const std::string& id)
{
    // For a mount that he doesn't own this finds the price of the first star, so ownership has to
    // be tested too. An empty price means that there is no further star, not that it is free.
    const Items price = getRisingStarConsume(me.tables(), id, starsOf(me.mine<Stable>(), id) + 1);
    return bolHaveMount(me, id) && !price.empty() && canPay(me, price);
}

void trainMount(Ledger& me, const MountTrained& drawn)
{
    Stable& stable = me.mine<Stable>();
    const MountKind& mount = me.need(inTraining(me));
    requireOpen(me, "MOUNT_INTENSIFY");
    me.require(stable.bl_n < mount.exp_need, "mount_trained_out");
    // Pays for as many trainings as the server really made: `real_times` of 7 costs seven times
    // `intensify`.
    me.pay(mount.intensify, drawn.real_times);
    // The gain is added whole, so the progress may end above `exp_need`.
    stable.bl_n = stable.bl_n + drawn.bl_n;
    stable.add_ = stable.add_.get() + drawn;
    me.note("mount_train", "", drawn.real_times);
}

void advanceMount(Ledger& me, const MountAdvanced& after)
{
    Stable& stable = me.mine<Stable>();
    const MountKind& from = me.need(inTraining(me));
    // The new grade comes from the answer, and is looked up before anything is paid, so a grade
    // missing from the tables stops the step here.
    const MountKind& to = me.need(mountOfGrade(me.tables(), after.gr_d), "msg_code_118");
    me.require(stable.bl_n >= from.exp_need, "mount_untrained");
    me.require(me.mine<Lord>().lv >= to.unlock_need_lordlv, "lord_too_low");
    me.pay(from.advance);
    stable.gr_d = after.gr_d;
    // Replaces the progress, where trainMount adds to it.
    stable.bl_n = after.bl_n;
    setOnMount(me, to.mount_id);
}

void exchangeMount(Ledger& me, const ExchangeMount& order)
{
    const MountKind& mount = me.need(me.table<MountKind>().find(order.mount_id));
    me.require(mount.type == MountType::special);
    me.require(!bolHaveMount(me, order.mount_id), "mount_owned");
    me.require(mount.onOfferAt(me.now()), "msg_code_713");
    me.pay(mount.exchange);
    // 1 stands for owned with no stars yet.
    me.mine<Stable>().sp_.set(order.mount_id, 1);
    setOnMount(me, order.mount_id);
}

void raiseMount(Ledger& me, const RaiseMount& order, const MountRaised& after)
{
    Stable& stable = me.mine<Stable>();
    me.require(stable.sp_.contains(order.rideID));
    // The price depends on the stars he has now, so it must be read before `sp_` is changed.
    const Items price = getRisingStarConsume(me.tables(), order.rideID, starsOf(stable, order.rideID) + 1);
    me.require(!price.empty(), "mount_tips19");
    me.pay(price);
    // The answer counts plain stars: 2 is stored as 3, which starsOf turns back into 2.
    stable.sp_.set(order.rideID, after.star + 1);
    setOnMount(me, order.rideID);
}

// Makes the order that rideMount resolves back to the same mount.
RideMount orderToRide(const MountKind& mount)
{
    if (mount.type == MountType::normal)
        return {.type = RideMount::normal, .grade = mount.number()};
    return {.type = RideMount::special, .mount_id = mount.mount_id};
}

void rideMount(Ledger& me, const RideMount& order)
{
    // Getting off comes first, since it names no mount whose ownership could be tested.
    if (order.type == RideMount::dismount)
        return setOnMount(me, "");
    const std::string id = order.type == RideMount::normal
                               ? me.need(mountOfGrade(me.tables(), order.grade.value_or(0))).mount_id
                               : order.mount_id.value_or("");
    me.require(bolHaveMount(me, id));
    setOnMount(me, id);
}

}
