#include "lord/rules/power.h"
#include "lord/view/parts.h"
#include "ui/lists/free_places.h"
#include "ui/tips/tips.h"

namespace vq
{

namespace
{

// The lord's attributes, and what his heroes and each type of soldiers have of them.
class LordAttributePage final : public LordView
{
public:
    explicit LordAttributePage(Game& its) : LordView(its, "lord_attributes") {}

    void build() override
    {
        button("help").onClicked([this] { showTips(button("help"), std::string_view("LordMainAttribute_tips")); });
        lord.lv.bind(*this, [this](int) { fill(); });
        lord.equip_on.bindUpdate(*this, [this](int, const LordEquip&) { fill(); });
        lord.sword.bindWrites(*this, [this](std::int64_t) { fill(); }); // whatever else of his gear has changed
    }

private:
    void fill()
    {
        const LordAttributes base = baseAttributes(tables, lord.lv), gear = getLordAddAttr(game.books);
        // Any answer may tell his power, and the player may have scrolled.
        if (std::pair now(base, gear); std::exchange(shown_, now) == now)
            return;
        const auto rows = attributeRows(base, gear);
        showSheet(list("own_left"), {rows[3], rows[2]});
        showSheet(list("own_right"), {rows[1], rows[0]});
        std::vector<UnitBonus> bonuses;
        for (int type = 1; type <= soldierTypes; ++type)
            bonuses.push_back(soldierBonus(tables, base + gear, type));
        list("soldiers").show(std::move(bonuses), showSoldiers);
    }

    static void showSoldiers(ListRow& row, const UnitBonus& bonus)
    {
        const int type = std::stoi(row.key()) + 1;
        row.label("type").setString(fmt::format("attribute_S{}", type));
        row.picture("head").picture(fmt::format("avatar_S{}", type)).size(56, 56);
        auto figure = [&](const char* name, auto member) {
            row.part<QERichText>(name).tr("lord_bonus", tr(std::string("word_") + name),
                                          static_cast<std::int64_t>(bonus.*member));
        };
        UnitBonus::fields(figure);
    }

    std::pair<LordAttributes, LordAttributes> shown_; // his own, and what his gear adds
};

// The pieces that he doesn't wear. A tap tells about one, and offers to put it on.
class LordEquipPage final : public LordView
{
public:
    explicit LordEquipPage(Game& its) : LordView(its, "lord_equipment") {}

    void build() override
    {
        const auto order = [this](const LordEquip& piece) {
            return std::pair(equipKind(tables, piece.id).sort, piece.streng);
        };
        list("pieces").show(
            lord.equip_bag, [this](ListRow& row, const LordEquip& piece) { showPiece(row, piece); },
            [order](const LordEquip& a, const LordEquip& b) { return order(a) < order(b); });
        button("find").onClicked([this] {
            constexpr int hallowedShop = 29;
            game.routes.accessRoute(hallowedShop);
        });
        showEmptiness();
        lord.equip_bag.bindUpdate(*this, [this](const std::string&, const LordEquip&) { showEmptiness(); });
    }

protected:
    void onScaleOver() override
    {
        if (ListRow* first = list("pieces").getItem(list("pieces").getFirstKey()))
            game.controls.registerControlID("btn_lord_equip", {.ctrl = first});
    }

private:
    void showPiece(ListRow& row, const LordEquip& piece)
    {
        auto& icon = row.widget<QEIcons>(QEIcons::Options{.before = "+"});
        icon.show({.id = piece.id, .num = piece.streng > 0 ? piece.streng : -1});
        row.onClicked([this, &row] { showEquipTips(game, row, row.key()); });
    }

    void showEmptiness()
    {
        part<Node>("empty").visible(lord.equip_bag.empty());
        list("pieces").visible(!lord.equip_bag.empty());
        showFreePlaces(list("places"), list("pieces"));
    }
};

}

void registerLordPages(Features& features)
{
    features.view<LordAttributePage>(lordAttributePage);
    features.view<LordEquipPage>(lordEquipPage);
}

}
