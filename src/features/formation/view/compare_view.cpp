/*
 * Shows both formations on one field, the enemy's to look at and the player's under a board. build
 * lays both areas, then the first show sets the board on the player's one. The lineup is shared
 * with the screen that opened this one, so a move made here needs no handing back.
 */
#include "formation/view/board.h"
#include "formation/view/pages.h"

namespace vq
{

namespace
{

// Both sides on one field, so that the player can move his teams to where they meet whom they beat.
class FormationCompareView final : public View, public GuidedFormation
{
public:
    explicit FormationCompareView(Game& its) : View(its, "formation_compare") {}

    void build() override
    {
        button("back").onClicked([this] { closeView(); });
        game.controls.registerControlID("btn_back_warF", {button("back")});
        part<FormationAreaPanel>("own").lay({.hp = true});
        part<FormationAreaPanel>("enemy").lay({.front = true, .red = true, .hp = true});
    }

    void show(const ViewArgs& args) override
    {
        const auto given = args.as<CompareArgs>();
        require(given.lineup != nullptr, "there is no formation to compare");
        part<FormationAreaPanel>("enemy").show(given.enemy.teams);
        // A later show renews the enemy's teams only; board and lineup remain those of the first.
        if (board_)
            return;
        lineup_ = given.lineup;
        board_ = &add<FormationBoard>(game, *lineup_, part<FormationAreaPanel>("own"));
        board_->z(10);
        board_->teamTapped.bind(*this, [this](const std::string& hero) {
            game.scenes.getScene()->views.open(heroInBattleView, HeroInBattleArgs{lineup_, hero});
        });
    }

    bool doGuide(const FormationGuide& guide) override
    {
        // The board exists from the first show on, so the guide must not call before that.
        board_->doGuide(guide);
        return guide.bGuide;
    }

private:
    void onEnter() override
    {
        performWithDelay([this] { tellEntered(); }, 0);
    }

    std::shared_ptr<Lineup> lineup_;
    FormationBoard* board_ = nullptr;
};

}

void registerCompareView(Features& features)
{
    features.view<FormationCompareView>(compareView);
}

}
