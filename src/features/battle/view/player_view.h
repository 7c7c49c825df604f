#pragma once

#include "battle/model/battle_args.h"
#include "lord/rules/player_picture.h"
#include "ui/view.h"

namespace vq
{

// The other lord, as start data tells of him.
struct BattleOpponent : PlayerPicture {
    std::string name, gName;
    Value npc_id; // set when the computer plays him
    bool is_npc = false;
    std::optional<int> rank, vip;
    bool active = false; // his VIP time
    std::int64_t medal = 0, sword = 0;
    int lv = 0, fashion = 0;

    static void fields(auto& f)
    {
        PlayerPicture::fields(f);
        f("npc_id", &BattleOpponent::npc_id, orZero);
        f("is_npc", &BattleOpponent::is_npc);
        f("rank", &BattleOpponent::rank);
        f("vip", &BattleOpponent::vip);
        f("active", &BattleOpponent::active);
        f("medal", &BattleOpponent::medal);
        f("sword", &BattleOpponent::sword);
        f("lv", &BattleOpponent::lv);
        f("fashion", &BattleOpponent::fashion);
        f("gName", &BattleOpponent::gName);
    }
};

// Whom this kind of battle shows to one who watches from a camp, if anybody.
std::optional<BattleOpponent> opponentOf(const BattleArgs& args, const BattleKind& kind, int ownCamp);

// A card with the opponent's head, name and power, which a tap slides out of sight and back.
class BattlePlayerView final : public View
{
public:
    static constexpr Size card{240, 84};

    BattlePlayerView(Game& its, BattleOpponent opponent, bool withMedals);

    void build() override;
    void showOpen(bool open);

private:
    BattleOpponent opponent_;
    bool withMedals_;
    bool open_ = true;
};

}
