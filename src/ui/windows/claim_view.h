#pragma once

#include "session/rules/claimable.h"
#include "ui/view.h"

namespace vq
{

struct ClaimOffer {
    Claimable box;
    std::string wanted; // says what opens it, while it is locked
    // Sends the request; `taken` is to follow its success.
    std::function<void(Owner& window, std::function<void()> taken)> take;
};

// What a box holds, ticked off once it was taken, and the button that takes it when it is ready. Opened with a
// ClaimOffer.
class ClaimView final : public View
{
public:
    static constexpr auto path = "app.View.dungeon.StageRewardView";
    explicit ClaimView(Game& its) : View(its, "claim") {}

    void show(const ViewArgs& args) override;
};

}
