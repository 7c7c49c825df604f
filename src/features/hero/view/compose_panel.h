#pragma once

#include "hero/view/item_access.h"
#include "ui/parts.h"

namespace vq
{

// The recipe of a rank item as a tree that the player walks layer by layer, with the buttons that compose it. It
// connects the parts of a group in its window's layout.
class ItemComposeView final : public Owner, Parts
{
public:
    // `inspect` hears of a tap on a material that can only be found, and of an empty id when the player walks on.
    ItemComposeView(Game& game, Node& group, std::string item,
                    std::function<void(const std::string& material)> inspect);

    // After any change of the bag or the purse.
    void refresh();
    // How many of a material the chosen layer takes.
    std::int64_t needs(const std::string& material) const;

private:
    void walkTo(std::size_t depth, const std::string& item);
    void drawPath();
    void drawMaterials(const Items& materials);
    void drawButtons();
    void compose();
    void composeRapidly();
    void buyAndCompose();
    void flyMaterials();

    Game& game_;
    std::vector<std::string> path_; // from the rank item down to the chosen layer
    std::function<void(const std::string&)> inspect_;
};

}
