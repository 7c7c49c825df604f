#pragma once

#include "core/record.h"
#include "scene/sprite.h"
#include "session/rules/claimable.h"

namespace vq
{

// The chest of a claimable reward: grey while it is locked, rattling when it is ready, open once it was taken. A tap
// is heard with onClick, and usually opens the ClaimView.
class RewardBox : public Node
{
public:
    struct Options {
        std::string chest = "wood"; // "wood", "silver", "gold" or "boss"
        static void fields(auto& f) { f("chest", &Options::chest); }
    };
    explicit RewardBox(const Options& options);

    RewardBox& show(ClaimState state);
    ClaimState state() const { return state_.value_or(ClaimState::locked); }
    // The name of its picture.
    std::string picture(bool open) const { return "reward_box_" + chest_ + (open ? "_open" : ""); }

protected:
    void onResize() override;

private:
    std::string chest_;
    Sprite &glow_, &box_;
    std::optional<ClaimState> state_;
};

}
