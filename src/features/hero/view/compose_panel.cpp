/*
 * Runs the recipe tree of a rank item. The path holds the layers the player has walked, and its
 * last entry decides what every drawing and composing method works on, so a step along it ends in
 * a full refresh(). Each entry must have a recipe, because the methods use it without asking. At
 * the top the item is composed through all its layers at once, deeper down just one layer. After
 * any successful composing the materials fly into the product.
 */
#include "hero/view/compose_panel.h"

#include "hero/rules/growth.h"
#include "hero/rules/ranks.h"
#include "scene/particles.h"
#include "ui/icons/icon.h"
#include "ui/look.h"
#include "ui/windows/buy_missing.h"
#include "vip/rules/vip.h"

namespace vq
{

namespace
{

constexpr float materialSide = 68, crumbSide = 52, crumbStep = 78, branch = 4;

// Meant for straight lines across or down, as a slanted one would become a filled block. The extra
// thickness closes the corners: a line of 100 across is drawn 104 by 4.
void addBranch(Node& tree, Vec2 from, Vec2 to)
{
    tree.add<Sprite>("plain")
        .color(colorOf("lightbrown"))
        .size(std::abs(to.x - from.x) + branch, std::abs(to.y - from.y) + branch)
        .pos((from + to) * 0.5f)
        .z(-1);
}

}

ItemComposeView::ItemComposeView(Game& game, Node& group, std::string item,
                                 std::function<void(const std::string&)> inspect)
    : Parts(&group), game_(game), path_{std::move(item)}, inspect_(std::move(inspect))
{
    // The path is looked at on each tap, so one button serves both the top and the deeper layers.
    button("compose").onClicked(*this, [this] { path_.size() > 1 ? compose() : composeRapidly(); });
    button("buy").onClicked(*this, [this] { buyAndCompose(); });
}

std::int64_t ItemComposeView::needs(const std::string& material) const
{
    const Items& materials = recipeOf(game_.device.tables, path_.back())->need_item;
    // A material the chosen layer doesn't use counts as 1.
    return materials.contains(material) ? materials.at(material) : 1;
}

void ItemComposeView::refresh()
{
    label("product_name").setString("item_name_" + path_.back());
    part<QEIcons>("product").show({.id = path_.back(), .num = game_.books.count(path_.back())});
    drawPath();
    drawMaterials(recipeOf(game_.device.tables, path_.back())->need_item);
    drawButtons();
}

void ItemComposeView::walkTo(std::size_t depth, const std::string& item)
{
    // The id may be a reference into the path itself, as with a tap on a crumb, and shortening the
    // path would destroy it. With A, B, C and a tap on B, the path is cut to A and B is put back.
    const std::string chosen = item;
    path_.resize(depth);
    path_.push_back(chosen);
    inspect_({});
    refresh();
}

void ItemComposeView::drawPath()
{
    Node& crumbs = part<Node>("path");
    crumbs.removeAllChildren();
    for (std::size_t depth = 0; depth < path_.size(); ++depth) {
        // Crumbs stand at 26, 104, 182 and so on, with each arrow halfway to the one before.
        const Vec2 place{crumbSide / 2 + crumbStep * float(depth), crumbs.size().height / 2};
        if (depth > 0)
            crumbs.add<Sprite>("hero_arrow").setScale(0.5f).pos(place - Vec2{crumbStep / 2, 0});
        crumbs.add<QEIcons>()
            .show({.id = path_[depth], .select = depth + 1 == path_.size()})
            .onClicked([this, depth] { walkTo(depth, path_[depth]); })
            .name(path_[depth])
            .size(crumbSide, crumbSide)
            .pos(place);
    }
}

void ItemComposeView::drawMaterials(const Items& materials)
{
    Node& tree = part<Node>("materials");
    tree.removeAllChildren();
    const auto [width, height] = tree.size();
    // Every material gets an equal share of the width and stands in its middle: three in a width
    // of 300 stand at 50, 150 and 250. The recipe must name at least one.
    const float step = width / float(materials.size()), fork = height - 22, row = 28 + materialSide / 2;
    addBranch(tree, {width / 2, height}, {width / 2, fork});
    addBranch(tree, {step / 2, fork}, {width - step / 2, fork});
    float x = step / 2;
    for (const auto& [id, needed] : materials) {
        const std::int64_t held = game_.books.count(id);
        const bool hasRecipe = recipeOf(game_.device.tables, id) != nullptr;
        addBranch(tree, {x, fork}, {x, row});
        tree.add<QEIcons>()
            .show({.id = id})
            .onClicked(
                [this, hasRecipe, material = id] { hasRecipe ? walkTo(path_.size(), material) : inspect_(material); })
            .name(id)
            .size(materialSide, materialSide)
            .pos(x, row);
        // Marks a material that is short but whose missing number can be composed from the bag.
        // With 5 needed and 2 held, the plan is asked for 3.
        if (held < needed && hasRecipe &&
            planCompose(game_.device.tables, game_.books.mine<Bag>(), id, needed - held).covered())
            tree.add<Sprite>("hero_yellow_ask").size(28, 28).pos(x + materialSide / 2 - 6, row - materialSide / 2 + 8);
        tree.add<QELabel>(TextOptions{.size = "qe_18", .color = held >= needed ? "grassgreen" : "lightred"})
            .plain(fmt::format("{}/{}", held, needed))
            .pos(x, 12);
        x += step;
    }
}

// The rank item itself is composed through all its layers, a deeper one only of what is held.
void ItemComposeView::drawButtons()
{
    constexpr float aside = 96;
    Tables& tables = game_.device.tables;
    const bool top = path_.size() == 1;
    const Recipe& recipe = *recipeOf(tables, path_.back());
    const ComposePlan plan = planCompose(tables, game_.books.mine<Bag>(), path_.back());
    // The plan uses exactly the recipe's own materials only when none of them has to be composed
    // or bought first.
    const bool allHeld = plan.uses == recipe.need_item;
    // The top pays for all the layers of the plan, a deeper layer for its own recipe alone.
    const std::int64_t gold = top ? plan.gold : recipe.need_gold;
    const bool rich = game_.books.count("G") >= gold;
    label("gold").plain(convertNumber(double(gold))).color(colorOf(rich ? "grassgreen" : "lightred"));

    QEButton &make = button("compose"), &buy = button("buy");
    make.setLabelString(top ? "word_RapidSynthesis" : "word_synthesis").setIsEnabled(top ? plan.covered() : allHeld);
    buy.visible(!allHeld && plan.forSale && game_.books.mine<Vip>().svip_lv >= svipOfBuying);
    const float middle = make.parent()->size().width / 2;
    // Follows the buy button's visibility, so that must be set first. Alone, the compose button
    // stands in the middle; together they stand 96 to either side.
    make.pos(middle + (buy.visible() ? aside : 0), make.pos().y);
    buy.pos(middle - aside, buy.pos().y);
}

void ItemComposeView::compose()
{
    if (game_.books.count("G") < recipeOf(game_.device.tables, path_.back())->need_gold)
        return game_.prompts->showMsg("res_missing_G");
    game_.get<HeroMgr>().militaryCombine({path_.back()}, *this, [this](const auto&) { flyMaterials(); });
}

void ItemComposeView::composeRapidly()
{
    // Asks for the gold of the whole plan, where compose() asks only for that of one recipe.
    if (game_.books.count("G") < planCompose(game_.device.tables, game_.books.mine<Bag>(), path_.back()).gold)
        return game_.prompts->showMsg("res_missing_G");
    game_.get<HeroMgr>().onePointCombine({path_.back()}, *this, [this](const auto&) { flyMaterials(); });
}

void ItemComposeView::buyAndCompose()
{
    const ComposePlan plan = planCompose(game_.device.tables, game_.books.mine<Bag>(), path_.back());
    buyMissing(game_, {plan.missing, plan.diamonds, plan.gold, "one_click_buy_item_promt2"}, *this,
               [this, item = path_.back()] {
                   // The item is copied when the purchase starts, so walking to another layer
                   // meanwhile doesn't change what gets composed.
                   game_.get<HeroMgr>().onePointCombine({item, 1, 1}, *this, [this](const auto&) { flyMaterials(); });
               });
}

void ItemComposeView::flyMaterials()
{
    constexpr double flight = 0.5;
    QEIcons& product = part<QEIcons>("product");
    Node& stage = *product.parent();
    game_.device.music.playEffect("hero_compose");
    // The node also holds branches, marks and labels, so only the icons are picked. The flying
    // pictures are put beside the product, where clearing the tree in a refresh doesn't take them
    // away.
    for (const auto& child : part<Node>("materials").children())
        if (const auto* material = dynamic_cast<const QEIcons*>(child.get()))
            stage.add<Sprite>(material->data().id + "_80_80")
                .pos(stage.fromWorld(material->worldPos()))
                .run(sequence(ease(Ease::backIn, moveTo(flight, product.pos())), removal()));
    product.performWithDelay(
        [&stage, &product, rest = button("compose").rest()] {
            product.showStampEft();
            stage.add<Particles>("hero_sparkle").pos(product.pos());
        },
        flight);
}

}
