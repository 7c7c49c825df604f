#pragma once

#include "core/bindable_array.h"
#include "core/observable.h"
#include "lord/rules/attributes.h"
#include "session/rules/ledger.h"

// The lord's mounts. Normal ones form a ladder of grades, which he climbs by training; special ones are traded for
// their fragments and rise in stars. Every mount that he owns makes him stronger, ridden or not.

namespace vq
{

enum class MountType { normal = 1, special };

// "MT1_3" is the normal mount of grade 3, and that is its number; special ones are "MT2_501" and so on.
int numberOfMount(const std::string& id);

struct MountKind : LordAttributes {
    static constexpr auto table = "lord_mount";

    std::string mount_id;
    MountType type = MountType::normal;
    bool if_mb_on = false; // it is in the game

    // Of a normal one
    std::string next_id;
    std::int64_t exp_need = 0;  // of training, before it can advance
    int unlock_need_lordlv = 0; // to reach it
    Items intensify, advance;   // the price of one training, and of the step to the next grade
    // The server's dice: a training brings r1 to r2 times exp_coeff, may count double, and may add a point.
    int r1 = 0, r2 = 0, exp_coeff = 0;
    double crit_rate = 0, attribute_rate = 0;

    // Of a special one
    int unlock_need_prosperity = 0; // the level of the world
    Items exchange;
    std::string start_time, end_time; // of its offer, if that is limited

    int number() const { return numberOfMount(mount_id); }
    bool isLimited() const { return !start_time.empty() && !end_time.empty(); }
    bool onOfferAt(std::int64_t now) const;

    static void fields(auto& f)
    {
        LordAttributes::fields(f);
        f("mount_id", &MountKind::mount_id, needed);
        f("type", &MountKind::type, needed);
        f("if_mb_on", &MountKind::if_mb_on);
        f("next_id", &MountKind::next_id);
        f("exp_need", &MountKind::exp_need);
        f("unlock_need_lordlv", &MountKind::unlock_need_lordlv);
        f("intensify", &MountKind::intensify);
        f("advance", &MountKind::advance);
        f("r1", &MountKind::r1);
        f("r2", &MountKind::r2);
        f("exp_coeff", &MountKind::exp_coeff);
        f("crit_rate", &MountKind::crit_rate);
        f("attribute_rate", &MountKind::attribute_rate);
        f("unlock_need_prosperity", &MountKind::unlock_need_prosperity);
        f("exchange", &MountKind::exchange);
        f("start_time", &MountKind::start_time);
        f("end_time", &MountKind::end_time);
    }
};

// What the player has in his stable.
struct Stable {
    static constexpr auto block = "mountInfo";
    static constexpr auto lasts = "";

    Observable<int> gr_d{1};          // the grade: normal mounts up to it are his
    Observable<std::int64_t> bl_n{0}; // how far the training of that grade has come
    BindableArray<int> sp_;           // his special mounts, each with its stars plus 1
    Observable<LordAttributes> add_;  // what training has added
    Observable<std::string> on;       // the one he rides, if any

    static void fields(auto& f)
    {
        f("gr_d", &Stable::gr_d, within(1, 999));
        f("bl_n", &Stable::bl_n);
        f("sp_", &Stable::sp_);
        f("add_", &Stable::add_);
        f("on", &Stable::on, orZero);
    }
};

// What others see of it.
struct ProfileRide {
    std::string on_id;
    int grade = 1;
    std::map<std::string, int> special;
    LordAttributes add_propertys;

    static void fields(auto& f)
    {
        f("on_id", &ProfileRide::on_id, orZero);
        f("grade", &ProfileRide::grade);
        f("special", &ProfileRide::special);
        f("add_propertys", &ProfileRide::add_propertys);
    }
};

// ---- What there is

inline constexpr int mostMountStars = 5;

// Null for a grade that the game doesn't have.
const MountKind* mountOfGrade(Tables& tables, int grade);
// Those in the game, by their numbers. A limited one is listed while it is on offer, and to its owner.
std::vector<const MountKind*> getAllNormalMount(Tables& tables);
std::vector<const MountKind*> getAllSpecialMount(Ledger& me);

// What a special mount's star costs, and what so many stars give. Nothing for a star that doesn't exist.
Items getRisingStarConsume(Tables& tables, const std::string& id, int star);
LordAttributes starAttributes(Tables& tables, const std::string& id, int stars);

// ---- What he has

bool bolHaveMount(Ledger& me, const std::string& id);
int countMounts(Ledger& me);
// 0 also for one that he doesn't own.
int starsOf(const Stable& stable, const std::string& id);

struct MountBonus {
    LordAttributes base;  // of the normal mounts
    LordAttributes added; // by special mounts, their stars, and training
};
MountBonus mountBonus(Tables& tables, const Stable& stable);
// Both together; nothing until mounts have opened for him.
LordAttributes getLordMountOfferAttr(Ledger& me);

// Whether he could train, advance, trade for a special mount or give it a star right now.
bool bolCultureMount(Ledger& me);
bool bolLvUpMount(Ledger& me);
bool canExchange(Ledger& me, const MountKind& mount, int serverLevel);
bool canBreach(Ledger& me, const std::string& id);

// ---- What he does. A mount that he has just gained or bettered he rides.

struct TrainMount {
    enum Type : int { once, rapidly };
    int type = once;
    static void fields(auto& f) { f("type", &TrainMount::type, needed); }
};
// What the server has drawn. Progress and attributes are gains.
struct MountTrained : LordAttributes {
    std::int64_t bl_n = 0;
    int crit = 0; // how many of the trainings counted double
    int real_times = 1;
    std::optional<std::int64_t> sword;

    static void fields(auto& f)
    {
        LordAttributes::fields(f);
        f("bl_n", &MountTrained::bl_n);
        f("crit", &MountTrained::crit, within(0, 1000));
        f("real_times", &MountTrained::real_times, within(0, 1000));
        f("sword", &MountTrained::sword);
    }
};
void trainMount(Ledger& me, const MountTrained& drawn);

// Where the stable stands after the step.
struct MountAdvanced {
    int gr_d = 1;
    std::int64_t bl_n = 0;
    int crit = 0;
    std::optional<std::int64_t> sword;

    static void fields(auto& f)
    {
        f("gr_d", &MountAdvanced::gr_d, needed);
        f("bl_n", &MountAdvanced::bl_n);
        f("crit", &MountAdvanced::crit);
        f("sword", &MountAdvanced::sword);
    }
};
void advanceMount(Ledger& me, const MountAdvanced& after);

struct ExchangeMount {
    std::string mount_id;
    static void fields(auto& f) { f("mount_id", &ExchangeMount::mount_id, needed); }
};
// The server sees to the level of the world.
void exchangeMount(Ledger& me, const ExchangeMount& order);

struct RaiseMount {
    std::string rideID;
    static void fields(auto& f) { f("rideID", &RaiseMount::rideID, needed); }
};
struct MountRaised {
    int star = 1; // that it has now
    std::optional<std::int64_t> sword;

    static void fields(auto& f)
    {
        f("star", &MountRaised::star, needed);
        f("sword", &MountRaised::sword);
    }
};
void raiseMount(Ledger& me, const RaiseMount& order, const MountRaised& after);

// A normal mount goes by its grade, a special one by its id.
struct RideMount {
    enum Type : int { normal = 1, special, dismount };
    int type = dismount;
    std::optional<int> grade;
    std::optional<std::string> mount_id;

    static void fields(auto& f)
    {
        f("type", &RideMount::type, needed);
        f("grade", &RideMount::grade);
        f("mount_id", &RideMount::mount_id);
    }
};
RideMount orderToRide(const MountKind& mount);
void rideMount(Ledger& me, const RideMount& order);

}
