/*
 * Checks that an icon shows only what its latest data holds, and that the card which a tap opens
 * fits on the screen, tells about the icon's present item and goes when the icon goes. Taps pass
 * through the stage and need a short run of game time to take effect; the card is then looked up
 * afresh in the node tree.
 */
#include "ui/screen_fixture.h"
#include "ui/tips/tips_items.h"

namespace vq
{
namespace
{

class IconTest : public ScreenTest
{
protected:
    // The one card that is open, or null.
    QEIconTips* card()
    {
        QEIconTips* open = nullptr;
        std::function<void(Node&)> look = [&](Node& node) {
            if (auto* tips = dynamic_cast<QEIconTips*>(&node)) {
                EXPECT_EQ(open, nullptr) << "two cards at once";
                open = tips;
            }
            for (const auto& child : node.children())
                look(*child);
        };
        look(game->stage.root());
        return open;
    }
    std::string told()
    {
        // The card's picture is found by its name, and the QEIcons that holds the data stands two
        // levels above it. The static_cast checks nothing, so this nesting must hold.
        return card() ? static_cast<QEIcons&>(*card()->child("icon")->parent()->parent()).data().id : "";
    }
    void tap(const Node& node)
    {
        game->stage.tap(node.worldBounds().centre());
        pass(0.2);
    }
    QEIcons& icon(Vec2 at, IconData data)
    {
        auto& scene = game->stage.root().children().empty() ? game->stage.root().add<Node>()
                                                            : *game->stage.root().children().front();
        auto& icon = scene.anchor(0, 0).add<QEIcons>(QEIcons::Options{.tips = true});
        icon.show(std::move(data)).pos(at);
        return icon;
    }
};

TEST_F(IconTest, whatAnUpdateLeavesOutIsGone)
{
    QEIcons& hero = put<QEIcons>({80, 80}, QEIcons::Options{.style = IconType::HERO});
    hero.show({.id = "H1", .check = true, .lv = 5, .star = 5, .military_lv = 11, .type = "T", .hp_rate = 0.5f});
    // What is left out falls back to its default, so the level, rank and the rest must vanish
    // instead of staying from the first call.
    hero.show({.id = "H1", .star = 3});
    EXPECT_EQ(hero.child("stars")->children().size(), 3u);
    for (const char* part : {"check", "level", "rank", "step", "type", "hp"})
        EXPECT_FALSE(hero.child(part)->visible()) << part;

    QEIcons& item = put<QEIcons>({80, 80});
    item.show({.id = "PW1", .num = 1500});
    EXPECT_EQ(static_cast<QELabel*>(item.child("numLabel"))->text(), "1.5k");
    item.show({.id = "no such item"});
    EXPECT_FALSE(item.child("numLabel")->visible());
}

TEST_F(IconTest, onlyFragmentsWearTheirBadge)
{
    folder.write("pack/tables/item.json", R"({ "PW1": { "type": 34, "quality": 2, "pack": 4 },
        "shard": { "type": 4, "quality": 2, "pack": 3, "iconName": "MR2_1" },
        "antler": { "type": 52, "quality": 4, "pack": 3, "iconName": "MT1_3" } })");
    device->packs.open(folder / "pack");
    QEIcons& item = put<QEIcons>({80, 80});
    // The reference is used again after the next call, so show() has to refill this node and not
    // replace it.
    const Node& body = *item.show({.id = "shard"}).children().front();
    const std::size_t parts = body.children().size();
    item.show({.id = "antler"});
    ASSERT_TRUE(item.child("fragment") && item.child("fragment")->visible());
    EXPECT_EQ(body.children().size(), parts) << "badges don't pile up";
    item.show({.id = "PW1"});
    EXPECT_FALSE(item.child("fragment")->visible());
}

TEST_F(IconTest, aCardStandsBesideWhatItTellsAboutAndIsAlwaysWhole)
{
    const Rect screen{0, 0, 960, 640};
    // Takes an icon of 80 by 80 round a centre; what comes back is the card's upper left corner,
    // with y growing upwards.
    auto at = [&](Vec2 centre, Size card) {
        return QEIconTips::placeBeside({centre.x - 40, centre.y - 40, 80, 80}, card, screen);
    };
    EXPECT_EQ(at({60, 300}, {370, 200}), (Vec2{120, 340})) << "no room on the left";
    // The icon's left edge, 760, less a gap of 20 is 740, and 740 - 370 = 370. Hanging from the
    // icon's top at 140 the card would end at -160, so its top rises to 300 + 20.
    EXPECT_EQ(at({800, 100}, {370, 300}), (Vec2{370, 320})) << "lifted from the lower edge";
    // On the left the card would begin at 440 - 20 - 450 = -30, on the right it would end at 990,
    // past the margin at 940. Below, 940 - 450 = 490 is as far right as it can begin.
    EXPECT_EQ(at({480, 300}, {450, 100}), (Vec2{490, 240})) << "no room on either side: below";
    for (const Vec2 centre : {Vec2{40, 40}, {920, 40}, {40, 600}, {920, 600}, {480, 320}, {990, 700}})
        for (const Size card : {Size{70, 40}, {370, 600}, {454, 300}, {700, 100}}) {
            const Vec2 corner = at(centre, card);
            EXPECT_TRUE(corner.x >= 20 && corner.x + card.width <= 940 && corner.y <= 620 &&
                        corner.y - card.height >= 20)
                << centre.x << " " << centre.y << " " << card.width;
        }
}

TEST_F(IconTest, aTapTellsAboutTheItemThatIsShownNow)
{
    QEIcons& left = icon({100, 320}, {.id = "PW1"});
    QEIcons& right = icon({860, 320}, {.id = "BS1"});
    tap(left);
    EXPECT_EQ(told(), "PW1");
    tap(right);
    EXPECT_EQ(told(), "BS1") << "the tap that closes one card opens the other";
    game->stage.tap({480, 40});
    pass(0.2);
    EXPECT_EQ(card(), nullptr);

    left.show({.id = "PARCEL1"});
    tap(left);
    EXPECT_EQ(told(), "PARCEL1");
    left.removeSelf();
    pass(0.2);
    EXPECT_EQ(card(), nullptr) << "it goes with what it tells about";
}

}
}
