#pragma once

#include "bag/rules/items.h"
#include "ui/icons/icon.h"
#include "ui/view.h"

namespace vq
{

// One thing and what is asked for it. All words are keys or finished texts.
struct SingleOffer {
    std::string action = "word_buy"; // the title, and what the button says
    std::string id;
    IconType style = IconType::ITEM;
    std::string name;
    std::string hint;
    Items price;
    Value access = Value::object(); // goes along on the way to what is missing
    Weak<Node> asker;
    std::function<void()> accept; // follows when the player agrees and can pay, unless the asker has gone
};

// Shows an offer, and closes at its button either way. Who is short of something is told so and led to more.
class OfferView final : public View
{
public:
    explicit OfferView(Game& its) : View(its, "offer") {}
    void show(const ViewArgs& args) override;
};

}
