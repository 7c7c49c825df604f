#pragma once

#include "chat/rules/actions.h"
#include "game/server_action.h"
#include "surprise/rules/actions.h"

namespace vq
{

// The surprise boxes of the player and of his guild.
class MisteryBoxMgr final : public MgrBase
{
public:
    static constexpr const char* key = "MisteryBoxMgr";
    static constexpr const char *boxView = "app.View.dungeon.MisteryBox",
                                *listView = "app.View.dungeon.MysteryboxHelpView";
    explicit MisteryBoxMgr(Game& its);

    // By owner and end; the player's own come first.
    BindableArray<SurpriseBox> boxes;
    Observable<int> bought{0}, helped{0}; // helps today
    int helpsLeft() const;

    const Request<action::viewSurpriseBoxes> upDateBoxData;
    const Request<action::helpSurpriseBox> helpOpenMysteryBox;
    const Request<action::buySurpriseHelp> buyHelpNum;
    const Request<action::openSurpriseBox> getBoxReward;
    // Tells the guild of one.
    void callFor(const SurpriseBox& box) const;

    // Gives the box that was won in the last battle to the scene that shows it, and only once.
    std::optional<SurpriseBox> takeWon();
    Signal<> due;

    void onLogin(const LoginBlocks& blocks, Hold ready) override;

private:
    void take(const SurpriseBoxes& told);
    void heard(const BoxStatus& status);

    const Request<action::sayInChat> call_{*this, {.says = "M_box_tips10"}};
    std::optional<SurpriseBox> won_;
    Owner untilOver_; // the time in which the guild's boxes can be helped with
};

}
