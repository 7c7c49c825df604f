/*
 * Spends what the traveller holds, in shops, at the festival and on fairies. A purchase or claim
 * goes through lord.act, which lets time pass until the answer shows, so the loops here can judge
 * by the state it left behind. visitShop is the common loop: goShopping leads it past the shops,
 * and joinFestival uses it for the festival's own store. Pointers into shelves and stores hold
 * only until the next act, since an answer may rewrite what they point at.
 */
#include "traveller.h"

#include "arena/model/arena_mgr.h"
#include "expedition/model/expedition_mgr.h"
#include "fairy/model/sprite_mgr.h"
#include "festival/model/theme_mgr.h"
#include "guild/model/guild_mgr.h"
#include "guild/model/tech_mgr.h"
#include "guild_war/model/war_mgr.h"
#include "hero/model/hero_mgr.h"
#include "island/model/prizes_mgr.h"
#include "store/model/store_mgr.h"
#include "task/model/task_mgr.h"
#include "tower/model/tower_mgr.h"

namespace vq
{

namespace
{

// Diamonds are for heroes, and gold for his city, but for what he has plenty of.
bool isForOthers(Traveller& lord, const Items& price)
{
    // A price with diamonds is always refused. One with gold passes only if he holds at least five
    // times the amount: at 1000 G he buys with 5000 in hand, but not with 4999.
    constexpr int plenty = 5;
    return price.contains("D") || (price.contains("G") && lord.me().count("G") < plenty * price.at("G"));
}

// Once a sitting. The soul stones of his favourites come first, then the dearest that he can pay. He has other goods
// brought for cards, which are good for nothing else.
void visitShop(Traveller& lord, const std::string& feature, Shop& shop)
{
    if (!lord.has(feature) || !lord.occurs(shop.key()))
        return;
    // The shelf is bound before ask runs, so that the answer can't come unheard. Any write to the
    // shelf ends the wait, be it from a load, a refresh or a purchase.
    const auto act = [&](const std::string& what, FunctionRef<void()> ask) {
        lord.act(what, [&](Owner& owner, Traveller::Then then) {
            shop.shelf.bindWrites(owner, [then](auto&) { then(); });
            ask();
        });
    };
    act("look into " + shop.key(), [&] { shop.load(); });
    const std::vector<std::string> stones = stonesOfFavourites(lord);
    const auto worth = [&](const ShopOffer& offer) {
        // Pairs compare by their first part, so a favourite's soul stone at 50 beats other goods
        // at 900. Only the first goods and the first price of an offer count, hence neither may be
        // empty. Amounts are compared as bare numbers, whatever the currency.
        return std::pair(std::ranges::count(stones, offer.goods.begin()->first), offer.price.begin()->second);
    };
    const auto cardsWillDo = [&] {
        const auto& others = shop.shelf->refresh;
        return others && others->price.contains("FCARD") && lord.canPay(others->price);
    };
    // The search starts afresh after each deed, because buying changes both the shelf and the
    // purse. It ends when no offer is left that he may have and can pay.
    for (;;) {
        const ShopOffer* best = nullptr;
        for (const ShopOffer& offer : shop.shelf->offers)
            if (!offer.need && offer.left() > 0 && !isForOthers(lord, offer.price) && lord.canPay(offer.price) &&
                (!best || worth(offer) > worth(*best)))
                best = &offer;
        if (!best)
            return;
        // New goods are sought before ordinary ones are bought, as long as FCARD pays for the
        // refresh. Once a stone turns up, or the cards run out, he buys. The offer is copied into
        // the request, since best points into the shelf.
        if (worth(*best).first == 0 && cardsWillDo())
            act("new goods", [&] { shop.refresh(); });
        else
            act("buy " + best->goods.begin()->first, [&, offer = *best] { shop.buy(offer, 1); });
    }
}

}

// Nothing is bought before the novice guide is finished. A shop is skipped when its feature is
// closed, and the two guild shops ask for membership as well.
void goShopping(Traveller& lord)
{
    if (!lord.get<TaskMgr>().isFinishNoviceGuide())
        return;
    ArenaMgr& arena = lord.get<ArenaMgr>();
    if (lord.has("ARENA") && lord.occurs("the arena's shops")) // his place there opens some goods
        lord.act("look at the arena", [&](Owner&, Traveller::Then then) { arena.look(then); });
    visitShop(lord, "ARENA", arena.heroShop);
    visitShop(lord, "ARENA", arena.hallowShop);
    visitShop(lord, "CROSS_ARENA", lord.get<CrossArenaMgr>().itemShop);
    visitShop(lord, "EXPEDITION", lord.get<ExpeditionMgr>().shop);
    visitShop(lord, "DUNGEON", lord.get<ChallengeDungeonMgr>().shop);
    visitShop(lord, "ISRES", lord.get<IslandPrizesMgr>().shop);
    visitShop(lord, "HEROSTORE", lord.get<StoreMgr>().heroes);
    visitShop(lord, "MESTERYSTORE", lord.get<StoreMgr>().mystery);
    if (lord.get<GuildMgr>().isMember()) {
        visitShop(lord, "UNION", lord.get<GuildTechMgr>().shop);
        visitShop(lord, "UNIONWAR", lord.get<GuildWarMgr>().shop);
    }
}

void joinFestival(Traveller& lord)
{
    ThemeActivityMgr& fair = lord.get<ThemeActivityMgr>();
    if (!lord.has("THEME_ACTIVITY") || !fair.isOpen())
        return;
    // No change is watched for here: the condition is true at once, so the deed takes the single
    // wait that await makes before it first asks.
    if (lord.occurs("festival"))
        lord.act(
            "look at the festival", [&] { fair.openThemeActivityView(); }, [] { return true; });
    for (const auto& [kind, steps] : fair.theme().task)
        for (int index = 1; index <= std::ssize(steps); ++index)
            if (themeStep(lord.me(), {kind, index}).ready())
                lord.act("festival", fair.getReward, {kind, index});
    if (themePlace(lord.me()).ready())
        lord.act("festival's place", fair.getRankReward);
    const std::int64_t now = lord.me().now();
    visitShop(lord, "THEME_ACTIVITY", fair.store);
    // He spins only with ten times consume in hand: at 20 for consume he stops below 200.
    while (fair.festival.time_arr->runs(now) && lord.canPay({{fair.theme().coin, 10 * fair.theme().consume}}))
        lord.act("wheel", fair.getLotteryReward);
    // Silver comes before gold, and each kind is broken until its hammers no longer suffice for
    // one egg.
    for (const Egg egg : {Egg::silver, Egg::gold})
        while (now < fair.festival.eggs_end && lord.canPay({{hammerFor(egg), hammersForAnEgg}}))
            lord.act("egg", fair.breakEgg, {egg});
}

// The best caller who is awake calls until the list is full. Who lives in the house goes to the heroes, the others
// teach.
void callFairies(Traveller& lord)
{
    if (!lord.has("ELF") || !lord.get<TaskMgr>().isFinishNoviceGuide())
        return;
    SpriteMgr& house = lord.get<SpriteMgr>();
    if (lord.occurs("fairies"))
        lord.act(
            "look at the fairies", [&] { house.openWarehouseSpriteView(); }, [] { return true; });
    const Fairies& fairies = house.fairies;
    // After a call the search goes back to the highest caller, so one who has woken meanwhile is
    // used at once. Otherwise it steps down, and ends below caller 1, or earlier when no more may
    // wait or there is no room.
    for (int caller = fairyCallers; fairies.mayWait() && fairies.hasRoom() && caller >= 1;) {
        if (fairies.isAwake(caller) && lord.canPay(priceOfCall(lord.tables(), caller)))
            lord.act("call a fairy", house.fairyCall, {CallFairy::one, caller}), caller = fairyCallers;
        else
            --caller;
    }
    if (!fairies.FairyView.empty() && fairies.hasRoom())
        lord.act("collect fairies", house.collectFairy);
    for (const std::string& hero : favourites(lord))
        for (int slot = 1; slot <= fairySlots; ++slot) {
            // Looked up anew for each slot, because the fairy set in the slot before changes
            // fairy_. The result isn't checked, so favourites must name heroes he has.
            const Hero& his = *lord.get<HeroMgr>().heroes.had.find(hero);
            if (his.lv < fairySlotOpensAt(lord.tables(), slot) || his.fairy_.contains(std::to_string(slot)))
                continue;
            // A hero gets no second fairy of a kind: if slot 1 holds one, others of that kind are
            // passed over for slot 2, whatever their quality. Locked fairies and those of quality
            // 0 stay in the store.
            const auto isNewToHim = [&](const Fairy& fairy) {
                const FairyGrade grade = FairyGrade::of(fairy.id);
                return grade.quality > 0 && !fairy.locked && std::ranges::none_of(his.fairy_, [&](const auto& worn) {
                           return FairyGrade::of(worn.second.id).kind == grade.kind;
                       });
            };
            const Fairy* best = nullptr;
            for (const auto& [idu, fairy] : fairies.FairyStore)
                if (isNewToHim(fairy) && (!best || livesBefore(fairy, *best)))
                    best = &fairy;
            if (best)
                lord.act("fairy for " + hero, house.setHeroFairy, {hero, slot, best->idu});
        }
    // Worked out after the heroes have chosen, so the lesson is drawn from the fairies still in
    // the store.
    if (const auto lesson = lessonForAll(lord.tables(), fairies.FairyStore); lesson && !lesson->teachers.empty())
        lord.act("teach fairies", house.spriteCombine, {CombineFairies::all});
}

}
