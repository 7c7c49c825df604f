/*
 * Shows the soul-stone shop, where each card joins a sale from the shop with the hero's progress
 * from the player's books. A write to the shop's shelf calls showShelf(), which fills the cards
 * through showOffer() and showWay(). A card may later stand for another offer, so what depends on
 * the hero is set with each fill or looked up at the tap.
 */
#include "hero/model/hero_mgr.h"
#include "hero/rules/growth.h"
#include "hero/view/look.h"
#include "hero/view/windows.h"
#include "shop/view/shop.h"
#include "store/model/store_mgr.h"
#include "store/view/pages.h"
#include "ui/lists/sale_card.h"
#include "ui/named.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/progress_bar.h"

namespace vq
{

namespace
{

// The soul stones of three heroes, a card each: how near he is to his next star, the way there once it suffices, and
// what five more stones cost.
class SoulStoneStoreView final : public View
{
public:
    explicit SoulStoneStoreView(Game& its) : View(its, "soul_stones"), shop_(its.get<StoreMgr>().soulStones) {}

    void show(const ViewArgs&) override
    {
        // If the way isn't open, nothing is bound and no goods are asked for.
        if (!game.routes.goTo("big_package"))
            return;
        showShelf({}); // what it had when he was here last may have gone
        // Bound before load() is called, so that the new shelf can't arrive unnoticed.
        shop_.shelf.bindWrites(*this, [this](const Shelf& shelf) { showShelf(shelf); });
        // A change of this score fills the same cards again without a new shelf.
        game.user.score().bind(*this, "D", [this](const std::int64_t*) { list("offers").refresh(); });
        shop_.load();
    }

private:
    static constexpr int beatTag = 2803;

    void showShelf(const Shelf& shelf)
    {
        part<Node>("renewal").visible(shelf.renewal > 0);
        if (shelf.renewal > 0)
            awaitNewGoods(part<QECountdown>("left"), game, shop_);
        // The place is kept before the list is filled and restored after it, so that new goods or
        // a purchase don't move the player away from the card he was looking at.
        const Vec2 scrolled = list("offers").scrolled();
        list("offers").show(shelf.offers, [this](ListRow& card, const ShopOffer& offer) { showOffer(card, offer); });
        list("offers").scrollTo(scrolled);
    }

    void showOffer(ListRow& card, const ShopOffer& offer)
    {
        // The first of the goods is taken as the stone, so an offer must have at least one. The
        // hero's id is the stone's without its last character: "12x" would give "12".
        const std::string& stone = offer.goods.begin()->first;
        const std::string id = stone.substr(0, stone.size() - 1);
        card.name("slot_" + offer.order.at("type").get<std::string>());
        // The offer is captured by value, because the click comes after this call, when the shelf
        // behind the reference may have been replaced.
        showSale(game, card, saleOf(shop_, offer, [this, offer] { shop_.buy(offer, 1); }));
        card.label("times").plain(named("STONESTORE_tips2", offer.left()));
        card.label("name").setString("hero_name_" + id);
        card.picture("bust").picture("hero_bust_" + id);
        showQuality(card.label("quality"), game.device.tables.get<HeroKind>().at(id).quality);
        card.button("look").onClicked([this, id] { game.get<HeroMgr>().openHero(id); });
        showWay(card, id);
    }

    void showWay(ListRow& card, const std::string& id)
    {
        const SoulStones stones = soulStonesOf(game.books, id);
        // No stones needed means that there is no further star. Such a hero counts as ready, and
        // his bar shows just the number held.
        const bool isHighest = stones.needed == 0, isReady = isHighest || stones.suffice();
        auto& bar = card.part<QEProgressBar>("stones");
        showGathered(bar, stones);
        if (isHighest)
            bar.label().plain(std::to_string(stones.held));
        Sprite& star = card.picture("star");
        // The old beat is stopped and the scale reset first, for the card may have been left half
        // swollen by a hero who was ready, while the present one isn't.
        star.picture(isReady ? "star" : "star_off").stop(beatTag);
        star.setScale(1);
        // The click is attached once for each card and finds the hero here at the tap. Had it
        // captured the id, it would go on leading to the first hero the card showed.
        heroes_[&card] = id;
        if (!star.takesTouches()) // a new card, which will stand for other heroes too
            star.onClick([this, &card](const Touch&) { tappedStar(heroes_.at(&card)); });
        if (isReady)
            star.run(forever(sequence(scaleTo(0.4, 1.25f), scaleTo(0.4, 1))), beatTag);
    }

    void tappedStar(const std::string& id)
    {
        // Counted again at the tap, since the stones may have changed after the card was drawn.
        // With too few of them the tap does nothing.
        const SoulStones stones = soulStonesOf(game.books, id);
        if (stones.needed == 0)
            game.prompts->showMsg("hero_tips11");
        else if (stones.suffice())
            leadOn(id);
    }

    // To his next star, or to where he is called.
    void leadOn(const std::string& id)
    {
        HeroMgr& heroes = game.get<HeroMgr>();
        const bool isHere = heroes.heroes.had.contains(id);
        closeView();
        isHere ? heroes.openView(starUpView, id) : heroes.openView(HeroMgr::browseView);
    }

    Shop& shop_;
    std::map<const ListRow*, std::string> heroes_; // by their cards
};

}

void registerSoulStonePage(Features& features)
{
    features.view<SoulStoneStoreView>(soulStonePage);
}

}
