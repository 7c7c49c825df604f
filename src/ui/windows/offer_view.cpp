/*
 * Fills the offer window from a SingleOffer and, on a click, lets the purchase go on only after
 * the price has been checked.
 */
#include "ui/windows/offer_view.h"

#include "ui/widgets/cost_row.h"

namespace vq
{

void OfferView::show(const ViewArgs& args)
{
    const auto offer = args.as<SingleOffer>();
    setTitleName(offer.action);
    Node& place = part<Node>("goods");
    // Whatever was shown here before makes room, so there is one icon.
    place.removeAllChildren();
    place.add<QEIcons>(QEIcons::Options{.style = offer.style}).show({.id = offer.id}).size(96, 96);
    label("name").setString(offer.name);
    fitInto(label("hint").setString(offer.hint), {340, 46});
    part<CostRow>("price").show(game, offer.price, offer.access);
    // The click comes after show() has returned, so `offer` is captured by value.
    button("accept").setLabelString(offer.action).onClicked([this, offer] {
        closeView();
        if (offer.asker && checkPrice(*offer.asker, game, offer.price, offer.access))
            offer.accept();
    });
}

}
