/*
 * Fills a window with a box's rewards and sets its button to take them when the box is ready, or
 * else just to close; a successful take closes it too.
 */
#include "ui/windows/claim_view.h"

#include "ui/icons/icon.h"

namespace vq
{

void ClaimView::show(const ViewArgs& args)
{
    constexpr float step = 100;
    const auto offer = args.as<ClaimOffer>();
    Node& row = part<Node>("rewards");
    row.removeAllChildren();
    const float width = step * float(offer.box.reward.size());
    row.setScale(std::min(1.0f, row.size().width / std::max(step, width)));
    // With three rewards in a row 250 wide, x runs 25, 125, 225 around the middle at 125; the
    // scale of 250 / 300 then makes them fit.
    float x = (row.size().width - width + step) / 2;
    for (const auto& [id, count] : offer.box.reward) {
        auto& icon = row.add<QEIcons>(QEIcons::Options{.tips = true});
        icon.show({.id = id, .num = count, .check = offer.box.taken}).name(id).pos(x, row.size().height / 2);
        x += step;
    }

    const bool ready = offer.box.ready();
    label("wanted").setString(offer.box.taken ? "claim_taken" : ready ? "" : offer.wanted);
    button("take").setLabelString(ready ? "word_receive" : "word_return").onClicked([this, ready, take = offer.take] {
        ready ? take(*this, [this] { closeView(); }) : closeView();
    });
}

}
