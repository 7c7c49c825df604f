/*
 * Shows the item for one of a hero's rank places, lets him wear it, and leads to the stages and
 * places where it or its materials are found. show() stores the place before it turns to the hero,
 * because introduce() derives the item from it. introduce() sets up what belongs to the item, with
 * its recipe if there is one, while refresh() fills in what depends on the bag and the hero's
 * level. inspect() switches between the item and the ways by setting sought_, which refresh() and
 * the end of a sweep then read.
 */
#include "hero/rules/ranks.h"
#include "hero/view/compose_panel.h"
#include "hero/view/look.h"
#include "hero/view/windows.h"
#include "ui/look.h"
#include "ui/named.h"
#include "ui/tips/tips_items.h"

namespace vq
{

namespace
{

constexpr const char* stageDetailView = "app.View.dungeon.StageDetail";

// The item that one of a hero's places asks for, with the button to wear it, beside its recipe. The ways to a material
// cover the item while the player looks at them. An item without a recipe has the ways to it in the recipe's place.
class HeroRankItemView final : public HeroWindow
{
public:
    explicit HeroRankItemView(Game& its) : HeroWindow(its, "hero_rank_item") {}

    void build() override
    {
        button("wear").onClicked([this] {
            heroes.militarySet({hero.id, position_, item_}, *this, [this](const auto&) {
                // The item has to be uncovered first: while ways cover it, onCloseView() answers
                // that the window stays.
                inspect({});
                closeView();
            });
        });
        game.controls.registerControlID("btn_set", {&button("wear")});
        game.events.addTaskListener(*this, RAIDS_END, [this](const TaskEvent&) { comeBackFromSweep(); });
    }

    void show(const ViewArgs& args) override
    {
        const auto at = args.as<AtHero>();
        position_ = at.position;
        turnTo(at.hero_idu);
    }

private:
    void introduce() override
    {
        item_ = rankOf(tables(), hero).item(position_);
        part<QEIcons>("icon").show({.id = item_});
        label("name")
            .setString("item_name_" + item_)
            .color(colorOf(colorOfQuality(tables().get<ItemKind>().at(item_).quality)));
        label("words").setString("item_desc_" + item_);
        // Compared with empty attributes, so that next holds the item's own value.
        list("effects").show(risenLines({}, itemAttributes(tables(), item_)),
                             [](ListRow& row, const Upgrade::Line& line) {
                                 row.label("name").setString(line.name);
                                 row.label("value").plain("+" + line.next);
                             });
        // Emptied first, so that an item without a recipe doesn't keep the one before it. Whether
        // recipe_ is set decides the layout from here on.
        recipe_.reset();
        if (part<Node>("recipe").visible(recipeOf(tables(), item_) != nullptr).visible())
            recipe_.emplace(game, part<Node>("recipe"), item_,
                            [this](const std::string& material) { inspect(material); });
        // Comes after the recipe is settled, since inspect() goes by it.
        inspect({});
    }

    void refresh() override
    {
        const std::int64_t held = game.books.count(item_);
        const int level = tables().get<ItemKind>().at(item_).need_herolv;
        const MitState state = slotState(tables(), game.books.mine<Bag>(), hero, position_);
        label("held").plain(named("castle_have", held));
        // An item for level 30 shows the red text to a hero of level 25, and the brown one from
        // level 30 on.
        label("level").plain(level > hero.lv ? tr("bk_tips3", level) : named("bk_wearLv", level));
        label("level").color(colorOf(level > hero.lv ? "red" : "brown"));
        button("wear").setIsEnabled(state == MitState::CAN_USER).visible(state != MitState::HAS_USER);
        if (recipe_)
            recipe_->refresh();
        if (sought_.empty())
            return;
        label("sought_held").plain(named("castle_have", fmt::format("{}/{}", game.books.count(sought_), wanted())));
        // Fires once, when the count reaches the need: he had 3 of 5 when the ways were opened,
        // and now has 5. Clearing lacking_ stops the message from repeating; found_ stays set for
        // the sweep's end.
        if (lacking_ && game.books.count(sought_) >= wanted()) {
            game.prompts->showMsg("sweep_tips_1");
            lacking_ = false, found_ = true;
        }
    }

    // Without a recipe the item itself is sought, and one is enough.
    std::int64_t wanted() const { return recipe_ ? recipe_->needs(sought_) : 1; }

    // Shows the ways to a material; without one, the item again.
    void inspect(const std::string& material)
    {
        // Without a recipe the argument is ignored and the ways to the item itself stay open.
        sought_ = recipe_ ? material : item_;
        const bool covers = recipe_ && !sought_.empty();
        part<Node>("about").visible(!covers);
        setTitleName(covers ? "word_get" : "word_set");
        Node& ways = part<Node>("finding").visible(!sought_.empty());
        ways.pos(part<Node>(recipe_ ? "about" : "recipe").pos());
        // Forgets the success of an earlier search. lacking_ may keep its old value when nothing
        // is sought, as refresh() returns before reading it.
        found_ = false;
        if (sought_.empty())
            return;
        lacking_ = game.books.count(sought_) < wanted();
        part<QEIcons>("sought").show({.id = sought_});
        label("sought_name").setString("item_name_" + sought_);
        fillWays();
        refreshSoon();
    }

    void fillWays()
    {
        // The hero and the place go along, so that the player can be brought back to this very
        // item.
        listWays(game, list("ways"), {sought_, static_cast<int>(AccessWay::militaryCompose), hero.id, position_});
    }

    void comeBackFromSweep()
    {
        // With enough gathered, the stage's window closes and the item shows again; otherwise the
        // ways are listed anew and he can go on sweeping.
        if (found_) {
            game.scenes.getScene()->views.close(stageDetailView);
            inspect({});
        } else if (!sought_.empty()) {
            fillWays();
        }
    }

    bool onCloseView() override
    {
        // Closing while ways cover the item only leads back to it; the next closing ends the
        // window.
        const bool stays = !part<Node>("about").visible();
        if (stays)
            inspect({});
        return stays;
    }

    int position_ = 0;
    std::string item_;
    std::optional<ItemComposeView> recipe_;
    std::string sought_;                   // whose ways are shown
    bool lacking_ = false, found_ = false; // he had too few of it; he has enough by now
};

}

void registerRankItem(Features& features)
{
    features.view<HeroRankItemView>(rankItemView);
}

}
