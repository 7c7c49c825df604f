/*
 * Binds the requests about fairies to what happens when an answer comes. A rule first works out in
 * the ledger what the player's own side can know, such as a price or a hero's slots, and then lets
 * the answer replace the parts it tells of, so the order inside a rule matters. A done step
 * follows with a sound, a message or a signal. Two windows wait until the fairies have been asked
 * for once, while the exchange fills its shelf from the tables and opens at once.
 */
#include "fairy/model/sprite_mgr.h"

#include "bag/model/gained.h"
#include "hero/rules/attributes.h"

namespace vq
{

namespace
{

// The server may tell the hero's power.
void weigh(Ledger& me, const std::string& hero, const FairyNews& news)
{
    // Comes after wearFairy or takeOffFairy, which set sword to their own result. If nothing is
    // told, that result stays.
    if (news.sword)
        me.need(me.mine<Heroes>().had.find(hero)).sword = *news.sword;
}

// For answers that always tell of the warehouse, and in `hearOfAll` also of the fairies who wait: what is left out is
// empty.
void hearOfHouse(Ledger& me, FairyNews news)
{
    // hearOfFairies leaves a part alone when it isn't told, so a missing warehouse has to become
    // an empty one here. Without this the old fairies would stay in it.
    if (!news.FairyStore)
        news.FairyStore.emplace();
    hearOfFairies(me, news);
}

void hearOfAll(Ledger& me, FairyNews news)
{
    if (!news.FairyView)
        news.FairyView.emplace();
    hearOfHouse(me, std::move(news));
}

// After a call the Fairy King has gone, unless the answer says that he is still there.
void hearOfCall(Ledger& me, const CallFairy&, FairyNews news)
{
    // Has to be filled in, since a missing FairyKing would otherwise leave the old value standing.
    news.FairyKing = news.FairyKing.value_or(0);
    hearOfAll(me, std::move(news));
}

// The fairy is looked up in the old warehouse, so this must happen before hearOfHouse replaces it.
// Whom she replaces is ignored here, because the warehouse that follows is the one from the
// answer.
void wear(Ledger& me, const FairyOfHero& order, const FairyNews& news)
{
    wearFairy(me, order, me.need(me.mine<Fairies>().FairyStore.find(order.fairy_idu)));
    weigh(me, order.hero_idu, news);
    hearOfHouse(me, news);
}

void takeOff(Ledger& me, const FairyOfHero& order, const FairyNews& news)
{
    takeOffFairy(me, order);
    weigh(me, order.hero_idu, news);
    hearOfHouse(me, news);
}

// Lists the attributes above zero, joined by commas: with 5 of one, 0 of the next and 3 of a
// third, the text has two entries, "+5" and "+3". It is empty if there are none.
std::string giftOf(Tables& tables, const std::string& id, int level)
{
    const Attributes gift = fairyAttributes(tables, id, level);
    std::string text;
    for (const Attribute& attribute : attributeList)
        if (gift.*attribute.of > 0)
            text += fmt::format("{}{} +{}", text.empty() ? "" : ", ", tr(std::string("word_") + attribute.id),
                                gift.*attribute.of);
    return text;
}

}

void FairyExchange::load()
{
    Tables& tables = fairies_.game.device.tables;
    Shelf goods;
    // The fairy_id put into the order here is what buy reads back with at(), so the two must keep
    // the same key.
    for (const auto& [id, offer] : tables.get<FairyOffer>())
        goods.offers.push_back({.id = id,
                                .order = {{"fairy_id", id}},
                                .goods = {{id, offer.num}},
                                .price = {{offer.consume_type, offer.consume_num}},
                                .gives = giftOf(tables, id, offer.fairy_lv)});
    shelf = std::move(goods);
}

void FairyExchange::buy(const ShopOffer& offer, int count)
{
    if (!fairies_.fairies.hasRoom())
        return fairies_.game.prompts->showMsg("Spirit_tips10");
    // The goods are copied into the step, as offer is a mere reference and may not outlive the
    // wait for the answer.
    fairies_.exchangeFairy({offer.order.at("fairy_id"), count}, fairies_, [this, goods = offer.goods](auto&) {
        showRewards(fairies_.game, {.items = goods, .title = ""});
    });
}

// clang-format off
SpriteMgr::SpriteMgr(Game& its)
    : MgrBase(its, "app.Mgr.SpriteMgr"),
      fairyCall(*this, {.rule = hearOfCall,
                        .done = [this](auto&, const FairyNews& news) {
                            if (news.demon.value_or(0) > 0)
                                game.prompts->showMsg(tr("Spirit_tips18", *news.demon, news.sold_gold.value_or(0)));
                        }}),
      buyKingCall(*this, {.rule = [](Ledger& me, auto&, auto& news) {
          me.pay({{"D", kingsCall(me.tables()).king_summon_diamond}});
          hearOfFairies(me, news);
      }}),
      collectFairyOne(*this, {.rule = [this](Ledger& me, auto&, auto& news) { collect(me, news); },
                              .done = [this](auto&, auto&) { collected.raise(gone_); }}),
      collectFairy(*this, {.rule = [this](Ledger& me, auto&, auto& news) { collect(me, news); },
                           .done = [this](auto&, auto&) { collected.raise(gone_); }}),
      unlockStoreSpace(*this, {.rule = [](Ledger& me, auto& order, auto& news) {
          openFairyCells(me, order);
          hearOfFairies(me, news);
      }}),
      spriteCombine(*this, {.rule = [](Ledger& me, auto&, auto& news) { hearOfHouse(me, news); }}),
      setHeroFairy(*this, {.rule = wear, .done = [this](auto&, auto&) { game.device.music.playEffect("click_Wear"); }}),
      unSetHeroFairy(*this, {.rule = takeOff}),
      exchangeFairy(*this, {.rule = [](Ledger& me, auto&, auto& news) { hearOfHouse(me, news); }}),
      openFairyView_(*this, {.rule = [](Ledger& me, auto&, auto& news) { hearOfFairies(me, {.FairyPiece = news.FairyPiece}); },
                             .done = [this](auto&, auto&) { known_ = true; }})
// clang-format on
{
    keepLater(fairies);
}

// What the sleepy ones have paid is no part of the answer. A balance that is told all the same has the last word.
void SpriteMgr::collect(Ledger& me, const FairyNews& news)
{
    // Those who have left are the ones who were waiting and are not in the answer's list: with a,
    // b and c waiting and b told, a and c are gone. An answer without a list means that all have
    // left. This must be worked out before hearOfAll replaces the old list. The result stays in
    // gone_ for the done steps to raise.
    gone_.clear();
    for (const auto& [idu, fairy] : me.mine<Fairies>().FairyView)
        if (!news.FairyView || !news.FairyView->contains(idu))
            gone_.push_back(fairy);
    sayFarewell(me, gone_);
    hearOfAll(me, news);
}

// Sends the first order and hands the rest to the step after its answer, which calls this again.
// Three orders make three requests, and the sound comes once, after the third. The list must not
// be empty, since front() needs an element.
void SpriteMgr::combine(std::vector<CombineFairies> orders)
{
    const CombineFairies next = orders.front();
    orders.erase(orders.begin());
    spriteCombine(next, *this, [this, orders = std::move(orders)](auto&) {
        if (orders.empty())
            game.device.music.playEffect("hero_compose");
        else
            combine(orders);
    });
}

// Runs the step at once if the fairies are known, or else after the answer to openFairyView_,
// whose done step sets known_. The step may therefore run after the caller has returned, and must
// own what it captures.
void SpriteMgr::whenKnown(std::function<void()> step)
{
    if (known_)
        return step();
    openFairyView_({}, *this, [step = std::move(step)](auto&) { step(); });
}

void SpriteMgr::openSummonSpriteView()
{
    whenKnown([this] { openView(summonView); });
}

void SpriteMgr::openExchangeSpriteView()
{
    // The shelf is filled before the window gets a pointer to it. The pointer leads to a member,
    // so it holds as long as this manager does.
    exchange_.load();
    openView(exchangeView, ShopArgs{&exchange_});
}

void SpriteMgr::openWarehouseSpriteView(const std::string& hero)
{
    whenKnown([this, hero] { openView(warehouseView, hero); });
}

}
