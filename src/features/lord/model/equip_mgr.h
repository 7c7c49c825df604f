#pragma once

#include "game/server_action.h"
#include "lord/rules/actions.h"

namespace vq
{

// What the forging house is opened with.
struct AtForge {
    ForgeWork type = ForgeWork::strengthen;
    std::string idu; // the piece to begin with, if any

    static void fields(auto& f)
    {
        f("type", &AtForge::type);
        f("idu", &AtForge::idu);
    }
};

// The lord's equipment: he puts pieces on and takes them off, and the smith makes them better.
class LordEquipMgr final : public MgrBase
{
public:
    static constexpr const char* key = "LordEquipMgr";
    explicit LordEquipMgr(Game& its);

    // On the game's event bus.
    static constexpr auto EQ_STRENG_LVUP = "eqStrengLvUp";
    static constexpr auto EQ_QUALITY_LVUP = "eqQualityLvUp";
    static constexpr auto STRENG_EQUIP = "STRENG_EQUIP"; // for the day's tasks

    const Request<action::wearEquip> setLordEquip;
    const Request<action::takeOffEquip> offLordEquip{*this};
    // For the guide: he has a piece, and wears none.
    bool checkFirstEquip() const { return lord_.equip_on.empty() && !lord_.equip_bag.empty(); }

    // ---- The forging house

    struct ForgeRest {
        double until = 0;     // on the server's clock
        bool blocked = false; // nothing can be strengthened until then
    };
    Observable<ForgeRest> forgeRest;
    // Asks how the forge stands, and opens its window.
    void forgingView(const AtForge& at);
    // The request for this work on one of his pieces.
    DoForging orderFor(const std::string& idu, ForgeWork work) const;
    const Request<action::forge> doForging;
    const Request<action::coolForge> delForgingCd;
    // Whether the player could have it done now.
    bool canForge(const LordEquip& piece, ForgeWork work) const;

    void onLogin(const LoginBlocks& blocks, Hold ready) override;

private:
    void forged(const DoForging& order, const ForgeCooldown& rest);
    void setForgeRest(const ForgeCooldown& rest);
    void showForgeRest();

    const Request<action::viewForge> viewForge_;
    const Lord& lord_;
    ForgeRest toldRest_; // by the server
    Owner untilRested_;
};

}
