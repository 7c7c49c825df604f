#pragma once

#include "bag/rules/items.h"
#include "core/bindable_array.h"
#include "core/observable.h"
#include "lord/rules/player_picture.h"

// Boxes that are found in battles. One opens after ten minutes, and holds the more the more of the guild have helped.

namespace vq
{

struct SurpriseBox : PlayerPicture {
    int box_id = 1; // its kind, from 1 to 3
    std::int64_t end_time = 0;
    std::string name; // of its owner
    int num = 0;      // so many have helped
    std::map<std::string, PlayerPicture> uid;
    std::string fid_w; // its owner; none for the player's own

    int helpers() const { return std::max(num, int(uid.size())); }

    static void fields(auto& f)
    {
        PlayerPicture::fields(f);
        f("box_id", &SurpriseBox::box_id, within(1, 3));
        f("end_time", &SurpriseBox::end_time, needed);
        f("name", &SurpriseBox::name);
        f("num", &SurpriseBox::num, within(0, 1000));
        f("uid", &SurpriseBox::uid);
        f("fid_w", &SurpriseBox::fid_w, orZero);
    }
};

struct SurpriseRule {
    static constexpr auto table = "mysterybox_rule";

    int auto_open_time = 600;
    int help_people_limit = 6;
    double help_addition = 0.5;                   // of the goods, for each who has helped
    int free_help_time = 5, help_time_limit = 10; // helps a day: for nothing, and with those that are bought
    int buy_help_a = 10, buy_help_b = 5;          // the first one costs a, each further one b more
    int open_lv = 16, get_box_limit = 3;          // a day
    double get_box_odds = 0.1;                    // for each so much stamina that is spent in the campaign
    int need_physical_power = 60;

    int helpPrice(int bought) const { return buy_help_a + buy_help_b * bought; }
    int mostToBuy() const { return help_time_limit - free_help_time; }

    static void fields(auto& f)
    {
        f("auto_open_time", &SurpriseRule::auto_open_time, needed);
        f("help_people_limit", &SurpriseRule::help_people_limit, needed);
        f("help_addition", &SurpriseRule::help_addition, needed);
        f("free_help_time", &SurpriseRule::free_help_time, needed);
        f("help_time_limit", &SurpriseRule::help_time_limit, needed);
        f("buy_help_a", &SurpriseRule::buy_help_a, needed);
        f("buy_help_b", &SurpriseRule::buy_help_b, needed);
        f("open_lv", &SurpriseRule::open_lv, needed);
        f("get_box_limit", &SurpriseRule::get_box_limit, needed);
        f("get_box_odds", &SurpriseRule::get_box_odds, needed);
        f("need_physical_power", &SurpriseRule::need_physical_power, needed);
    }
};
const SurpriseRule& surpriseRule(Tables& tables);

// By kind.
struct SurpriseReward {
    static constexpr auto table = "mysterybox_reward";

    int odds = 0; // out of a million
    Items reward;

    static void fields(auto& f)
    {
        f("odds", &SurpriseReward::odds, needed);
        f("reward", &SurpriseReward::reward, needed);
    }
};
Items contentOf(Tables& tables, const SurpriseBox& box);

// What the player may see: his own boxes, and those of his guild by their owners.
struct SurpriseBoxes {
    std::vector<SurpriseBox> mine;
    std::map<std::string, std::vector<SurpriseBox>> box;
    int buy_num = 0, helped_num = 0; // today

    static void fields(auto& f)
    {
        f("mine", &SurpriseBoxes::mine);
        f("box", &SurpriseBoxes::box);
        f("buy_num", &SurpriseBoxes::buy_num, within(0, 1000));
        f("helped_num", &SurpriseBoxes::helped_num, within(0, 1000));
    }
};

// ---- What is asked and answered. A box is known by its owner and its end.

struct OfBox {
    std::int64_t index = 0;
    std::optional<std::string> fid_w;

    static void fields(auto& f)
    {
        f("index", &OfBox::index, needed);
        f("fid_w", &OfBox::fid_w);
    }
};
struct BoxGoods {
    Items item_list;
    static void fields(auto& f) { f("item_list", &BoxGoods::item_list, within(0, mostOfAnything)); }
};
struct HelpsBought {
    std::optional<int> buy_num;
    static void fields(auto& f) { f("buy_num", &HelpsBought::buy_num, within(0, 1000)); }
};
void buyHelp(Ledger& me, int bought);

// Somebody has helped with a box, or, with type 2, it is gone.
struct BoxStatus {
    int type = 0;
    std::int64_t index = 0;
    static constexpr int helped = 1, gone = 2;

    static void fields(auto& f)
    {
        f("type", &BoxStatus::type);
        f("index", &BoxStatus::index);
    }
};

}
