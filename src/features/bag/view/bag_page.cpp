/*
 * Lists the goods of one part of the bag and shows the chosen one beside them, with buttons to use
 * and sell it. A page opens by filling the list, choosing its first entry and then watching the
 * bag. From there taps and changes in the bag alike go through `choose`, which paints the panel
 * anew. `chosen_` ties it together: the mark in the list, the panel and both buttons read it.
 * Using and selling are left to `UserItemMgr`, and the panel follows when the bag reports the
 * change.
 */
#include "bag/view/pages.h"
#include "lord/rules/equipment.h"
#include "ui/lists/free_places.h"
#include "ui/look.h"
#include "ui/named.h"
#include "ui/tips/tips_items.h"
#include "ui/windows/item_count_box.h"
#include "ui/windows/message_box.h"

namespace vq
{

namespace
{

// Of these the player is asked how many to use. Everything else is used one by one.
constexpr std::array usedInHeaps{ItemType::RESP,    ItemType::P_G,  ItemType::P_W, ItemType::P_S,
                                 ItemType::P_I,     ItemType::P_R,  ItemType::MRB, ItemType::MRRB,
                                 ItemType::GEM_BOX, ItemType::EXPL, ItemType::PW};
constexpr double doubleTap = 0.5;     // seconds
// With five of a kind in `usedInHeaps` a tap uses one, with six the player is asked.
// `ItemType::PW` has a limit of its own in `use`.
constexpr std::int64_t fewEnough = 5; // of so many nobody is asked

std::string heading(const char* key)
{
    return fmt::format("<color=darkorange>{}</color>", tr(key));
}

// The line break comes first, so facts can be strung together without a separator. `about` puts
// one more before them, which leaves an empty line above.
std::string fact(const std::string& name, const std::string& value, const char* color = "darkorange")
{
    return "<br/>" + named(name, fmt::format("<color={}>{}</color>", color, value));
}

// What rank equipment gives a hero, and the level that he needs for it.
std::string rankFacts(const ItemKind& kind)
{
    std::string facts;
    for (const auto& [what, value] : kind.effect)
        facts += fact("word_" + what, fmt::format("+{}", value.get<int>()));
    return facts + fact("bk_wearLv", std::to_string(kind.need_herolv));
}

// The goods of one kind, and beside them the chosen one: what it is, what it does, and the buttons that use and sell
// it.
class BagPage final : public View
{
public:
    explicit BagPage(Game& its) : View(its, "bag_page"), items_(its.get<UserItemMgr>()) {}

    void build() override
    {
        button("use").onClicked([this] { use(); });
        button("sell").onClicked([this] { sell(); });
    }

    void show(const ViewArgs& args) override
    {
        // The mark of the chosen row is worked out when the row is filled, so a new choice shows
        // only after a refresh of the list. A `pack` of 0 lets everything through.
        list("goods").show(
            items_.goods,
            [this](ListRow& row, const Goods& goods) {
                IconData icon = iconOf(row.key(), goods);
                icon.select = row.key() == chosen_;
                row.widget<QEIcons>().show(icon);
                row.onClicked([this, key = row.key()] { choose(key); });
            },
            inOrder(items_),
            [this, pack = args.as<int>()](const Goods& goods) {
                return pack == 0 || items_.getConfigById(goods.id).pack == pack;
            });
        choose(list("goods").getFirstKey());
        showFreePlaces(list("places"), list("goods"));
        // After the list has heard of it.
        watching_.end();
        // `show` may run again for another `pack`. The ties of the last time are ended first, or
        // each change would be handled twice.
        items_.goods.bindUpdate(
            watching_,
            [this](const std::string& key, const Goods&) {
                // Three cases: the chosen thing is gone, so its neighbour follows; its number has
                // changed, so the panel is painted again; or nothing was chosen and the first
                // entry is taken. A change of another thing leaves the panel alone.
                if (key == chosen_ && !items_.goods.contains(key))
                    moveOn();
                else if (key == chosen_ || chosen_.empty())
                    choose(chosen_.empty() ? list("goods").getFirstKey() : key);
                showFreePlaces(list("places"), list("goods"));
            },
            0);
    }

private:
    // The chosen thing has run out, and its neighbour follows. A second tap that was meant for it mustn't spend this
    // one.
    void moveOn()
    {
        QEScrollList& goods = list("goods");
        choose(goods.getNextKey(chosen_));
        if (!goods.getItem(chosen_)) // the player has scrolled away
            goods.scrollToItem(chosen_);
        // This has to come after `choose`, which sets both buttons by the item's kind.
        button("use").setIsEnabled(false);
        button("sell").setIsEnabled(false);
        // Choosing the same thing again gives the buttons back their proper state. `chosen_` is
        // read when the time is up, so another choice made meanwhile stays.
        performWithDelay([this] { choose(chosen_); }, doubleTap);
    }

    void choose(const std::string& key)
    {
        // Set before the refresh, because the rows compare their keys with it. An empty key means
        // that there is nothing to show: the panel is hidden and the label for an empty bag
        // appears.
        chosen_ = key;
        list("goods").refresh();
        part<Node>("about").visible(!key.empty());
        label("empty").visible(key.empty());
        if (key.empty())
            return;
        const Goods goods = items_.goods.get(key);
        const ItemKind& kind = items_.getConfigById(goods.id);
        part<QEIcons>("icon").show({.id = goods.id});
        label("name")
            .setString("item_name_" + goods.id)
            .color(kind.quality > 1 ? getColorByQuality(kind.quality) : colorOf("brown"));
        label("held").plain(named("word_number", convertNumber(static_cast<double>(goods.num))));
        auto& words = part<QERichText>("words");
        words.setString(about(key, goods.id, kind));
        // The text may reach down to 8 above the button. Longer text is shrunk, shorter text is
        // never enlarged: a room of 200 and a height of 250 give a scale of 0.8.
        const float room = words.pos().y - button("use").bounds().top() - 8;
        words.setScale(std::min(1.0f, room / words.size().height));
        button("use").setIsEnabled(kind.useable);
        button("sell").setIsEnabled(kind.sell);
    }

    // `key` finds the single piece and `id` its kind. Two pieces of one kind can be strengthened
    // differently, so `streng` is looked up by key.
    std::string about(const std::string& key, const std::string& id, const ItemKind& kind) const
    {
        std::string words = heading("word_source") + "<br/>" + itemDescription(id);
        if (kind.type == ItemType::EQ)
            words += "<br/>" + pieceFacts(id, game.books.mine<Lord>().equip_bag.get(key).streng);
        if (kind.type == ItemType::MR)
            words += "<br/>" + rankFacts(kind);
        const std::vector<std::string> ways = waysTo(id);
        if (!ways.empty())
            words += "<br/><br/>" + heading("bk_access");
        for (const std::string& way : ways)
            words += "<br/>" + tr(way);
        return words;
    }

    // What a piece of the lord's equipment gives him, and the level that he needs for it.
    std::string pieceFacts(const std::string& id, int streng) const
    {
        const EquipKind piece = equipKind(game.device.tables, id);
        const LordAttributes bonus = strengthBonus(game.device.tables, id, streng);
        // Attributes that the piece doesn't have at its base are left out, whatever the bonus. A
        // base of 40 with a bonus of 6 is written as 40 +6, without a bonus just as 40.
        std::string facts;
        for (const auto& [name, of] : lordAttributeKinds)
            if (piece.base.*of > 0)
                facts += fact(std::string("boss_") + name,
                              bonus.*of > 0 ? fmt::format("{} <color=darkgreen>+{}</color>", piece.base.*of, bonus.*of)
                                            : std::to_string(piece.base.*of));
        return facts + fact("bk_strengthenLv", fmt::format("{}/{}", streng, piece.intensify_limit)) +
               fact("bk_needLordLv", std::to_string(piece.need_lordlv),
                    game.books.mine<Lord>().lv < piece.need_lordlv ? "red" : "darkgreen");
    }

    void use()
    {
        // The id is copied, since the count box answers later and `chosen_` may be another thing
        // by then.
        const std::string id = items_.goods.get(chosen_).id;
        const ItemKind& kind = items_.getConfigById(id);
        const bool isFood = kind.type == ItemType::PW;
        const std::int64_t most = items_.mostUseable(id);
        if (isFood && most == 0)
            return game.prompts->showMsg("boss_tips9");
        const bool inHeaps = kind.batch_use || std::ranges::find(usedInHeaps, kind.type) != usedInHeaps.end();
        // `most` is both the upper limit and the number that the box begins with. Food is asked
        // about from two on, the other heaps from six on.
        if (inHeaps && most > (isFood ? 1 : fewEnough)) {
            askItemCount(game, {.id = id, .most = static_cast<int>(most), .num = static_cast<int>(most)}, *this,
                         [this, id](int count) { items_.useItem(id, count); });
            return;
        }
        items_.useItem(id, 1);
        if (kind.type == ItemType::EQ) // the lord's window takes the bag's place
            closeView();
    }

    void sell()
    {
        const Goods goods = items_.goods.get(chosen_);
        const std::int64_t price = items_.priceOf(goods.id).sell;
        // Goods that lie in a heap have their id as key and are sold by number. A single piece has
        // a key of its own, so for it there is only a yes or no.
        if (chosen_ == goods.id) {
            askItemCount(game,
                         {.titleName = "word_sell",
                          .button = "word_sell",
                          .id = goods.id,
                          .most = static_cast<int>(std::min(goods.num, mostAtOnce)),
                          .coin = "G",
                          .price = [price](int count) { return price * count; }},
                         *this, [this, id = goods.id](int count) {
                             items_.sellItem({id, count});
                         });
            return;
        }
        // The sale is put together before the question is asked, key included. The answer sells
        // the piece that was asked about, even if the choice has moved on.
        askToConfirm(
            game,
            {.text = tr("bag_sell_piece", tr("item_name_" + goods.id), convertNumber(static_cast<double>(price))),
             .type = MsgBoxType::eQuery},
            *this, [this, sale = SellItem{goods.id, 1, chosen_}] { items_.sellItem(sale); });
    }

    UserItemMgr& items_;
    std::string chosen_; // its key in the bag
    Owner watching_;
};

}

void registerBagPage(Features& features)
{
    features.view<BagPage>(bagPage);
}

}
