#pragma once

#include "game/server_action.h"
#include "prologue/rules/actions.h"

namespace vq
{

// A new account's way from the sign-in to its city. The guide says when each thing is to happen, and the siege's scene
// shows it.
//
//     opening -> stage 1 -> siege run -> march -> stage 6, the battle -> stage 5 -> the choice of a lord -> city
class LoginStoryMgr final : public ModuleBase
{
public:
    static constexpr const char* key = "loginStoryMgr";
    explicit LoginStoryMgr(Game& its);

    static constexpr int afterBattle = 5; // the stage

    // ---- For the guide

    // The enemy storms and the catapults fire. PreCityMoveComplete tells that the run is over.
    void startBoomAtkAndMoveMap() { siegeBegins.raise(); }
    // The heroes march out. `done` follows at the end of the march, and then the battle begins.
    void startAttackMonster(std::function<void()> done) { marchBegins.raise(done); }
    // Opens the choice of a lord, which ends the prologue.
    void selectHero();
    Signal<> lordChosen;

    // ---- For the scenes

    Signal<> siegeBegins;
    Signal<const std::function<void()>&> marchBegins;

    // Tells the server which of the story's first tasks is behind the player.
    void setTask(const std::string& id);
    // Until the account has data of its own, the books hold the town that is besieged.
    void raiseTown();
    // The heroes of the story take their places before its army.
    void callParade();
    void startBattle();
    // Loads the account with this lord. The city waits for whoever keeps a hold of PrePlayStory.
    void chooseLord(int id);

private:
    const Request<action::beginStoryBattle> cAttackPreInfo_;
    const Request<action::viewParade> viewParade_;
};

}
