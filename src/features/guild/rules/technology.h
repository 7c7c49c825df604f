#pragma once

#include "guild/rules/tables.h"
#include "lord/rules/player_picture.h"
#include "shop/rules/shop.h"

// What a guild knows. Donations fill a technology's next level with experience; once that is full, an officer begins
// its study, and at its end the cities of all members are better off.

namespace vq
{

struct TechProgress {
    int lv = 0;
    std::int64_t exp = 0; // towards the next level

    static void fields(auto& f)
    {
        f("lv", &TechProgress::lv, within(0, 1000));
        f("exp", &TechProgress::exp, within(0, mostOfAnything));
    }
};
using TechProgresses = std::map<std::string, TechProgress>; // those that were ever given to

// The ordinary donation, and the great one that counts twice. What they take differs from one to the next.
enum class DonationKind { ordinary = 1, great };
struct DonationPrice {
    std::string id;
    std::int64_t num = 0;

    static void fields(auto& f)
    {
        f("id", &DonationPrice::id, needed);
        f("num", &DonationPrice::num, within(0, mostOfAnything));
    }
};
using DonationPrices = std::map<int, DonationPrice>; // by DonationKind; the great one may be missing

// ---- On the wire

struct GuildStudies {
    TechProgresses tech_list;
    std::map<std::string, DonationPrices> need_item; // by technology
    std::int64_t score = 0, group_score = 0;         // points of the member, and of the guild
    std::int64_t cool_time = 0;                      // seconds of rest that he has gathered
    int cool_cd = 0;                                 // 1 until he has rested them all
    std::int64_t up_cool_time = 0;                   // seconds until the study is over
    std::string up_tech_id;
    std::optional<std::int64_t> honor; // that he has

    static void fields(auto& f)
    {
        f("tech_list", &GuildStudies::tech_list);
        f("need_item", &GuildStudies::need_item);
        f("score", &GuildStudies::score);
        f("group_score", &GuildStudies::group_score);
        f("cool_time", &GuildStudies::cool_time);
        f("cool_cd", &GuildStudies::cool_cd);
        f("up_cool_time", &GuildStudies::up_cool_time);
        f("up_tech_id", &GuildStudies::up_tech_id);
        f("honor", &GuildStudies::honor);
    }
};

struct Donate {
    std::string tech_id;
    DonationKind type = DonationKind::ordinary;

    static void fields(auto& f)
    {
        f("tech_id", &Donate::tech_id, needed);
        f("type", &Donate::type, needed);
    }
};
// An answer without new prices means that nothing was taken, as the member has to rest.
struct Donated {
    std::optional<DonationPrices> need_item;
    std::string tech_id;
    std::optional<std::int64_t> tech_exp, score, group_score;
    std::int64_t cool_time = 0;
    std::optional<std::int64_t> honor; // that he has by now

    static void fields(auto& f)
    {
        f("need_item", &Donated::need_item);
        f("tech_id", &Donated::tech_id);
        f("tech_exp", &Donated::tech_exp);
        f("score", &Donated::score);
        f("group_score", &Donated::group_score);
        f("cool_time", &Donated::cool_time);
        f("honor", &Donated::honor);
    }
};

struct OfTech {
    std::string tech_id;
    static void fields(auto& f) { f("tech_id", &OfTech::tech_id, needed); }
};
struct StudyBegun {
    std::int64_t up_cool_time = 0;
    std::string up_tech_id;
    DonationPrices need_item;

    static void fields(auto& f)
    {
        f("up_cool_time", &StudyBegun::up_cool_time);
        f("up_tech_id", &StudyBegun::up_tech_id);
        f("need_item", &StudyBegun::need_item);
    }
};

struct DonorRanking {
    static constexpr int today = 1, ever = 2;
    struct Row : PlayerPicture {
        std::string name;
        std::int64_t num = 0;

        static void fields(auto& f)
        {
            PlayerPicture::fields(f);
            f("name", &Row::name);
            f("num", &Row::num);
        }
    };

    int type = today;
    std::map<std::string, Row> rank;

    // The highest first; equals by name.
    std::vector<Row> sorted() const;

    static void fields(auto& f)
    {
        f("type", &DonorRanking::type);
        f("rank", &DonorRanking::rank);
    }
};
struct OfDonorRanking {
    int type = DonorRanking::today;
    static void fields(auto& f) { f("type", &OfDonorRanking::type, needed); }
};

// Where honour is spent.
inline constexpr ShopWire guildShop{.shop = "UNIONSTORE",
                                    .view = "GroupAction.groupStore",
                                    .buy = "GroupAction.buyItem",
                                    .coins = "honor_num",
                                    .coinsLeft = "honor_num",
                                    .byItem = true};

// ---- How far the guild is

const DonationRow& donationRow(Tables& tables, TechGroup group);
const DonationRules& donationRules(Tables& tables);

// Each finished level counts as all of its stars.
int starsIn(Tables& tables, const TechProgresses& all, TechGroup group);
// The stars of all groups before this one. With enough of them it opens.
int starsBefore(Tables& tables, const TechProgresses& all, TechGroup group);
bool isOpen(Tables& tables, const TechProgresses& all, TechGroup group);

bool isFull(const GuildTechnology& technology, const TechProgress& progress);
// All experience that was ever given, in ten thousands.
std::int64_t getTechValue(Tables& tables, const TechProgresses& all);

// The study is over. The next level begins empty.
void finishStudy(TechProgresses& all, const std::string& technology);
inline constexpr int roomForMembers = 47; // an effect's number in the tables
// What all technologies together give of an effect.
double effectOf(Tables& tables, const TechProgresses& all, int effect);

// ---- What it changes for a member

// Makes his city as good as his guild's knowledge, or as it was without any.
void setGuildRates(Ledger& me, const TechProgresses& all);
// Takes the price and gives the honour.
void payDonation(Ledger& me, const DonationPrice& price, TechGroup group, DonationKind kind);
// Diamonds for so many seconds of rest.
std::int64_t restPrice(Ledger& me, std::int64_t seconds);

}
