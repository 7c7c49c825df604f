/*
 * Decides which fashion suits the lord may see and buy, and how pieces are paid for, strengthened,
 * worn and added up into attributes. lord.dress holds what he owns, by site and then by piece id,
 * with a strength for each piece; lord.dressOn holds the id worn at a site. A purchase is checked
 * against the list of shown suits and ends in giveFashion, which records the piece and puts it on.
 * Suit counts are worked out afresh from lord.dress on each call.
 */
#include "lord/rules/fashion.h"

#include "core/levels.h"
#include "core/season.h"
#include "task/rules/measures.h"

namespace vq
{

namespace
{

constexpr int piecesOfSuit = 3;
constexpr std::size_t openFromTheStart = 2; // suits
constexpr auto strengthMaterial = "FS2";

template <class Row>
const Row* rowOf(Tables& tables, int number)
{
    return tables.get<Row>().find(std::to_string(number));
}

// The thousands of the lord's fashion number are his figure: 2001 / 1000 gives 2.
int figureOf(const Lord& lord)
{
    return lord.fashion / 1000;
}

bool isListed(Tables& tables, int id)
{
    const Fashion* piece = rowOf<Fashion>(tables, id);
    const FashionSuit* suit = piece ? rowOf<FashionSuit>(tables, piece->suit_id) : nullptr;
    return suit && suit->if_mb_on;
}

// The numbers of those suits in the game for which something holds, in order.
std::vector<int> suitsWhere(Tables& tables, FunctionRef<bool(int, const FashionSuit&)> holds)
{
    std::vector<int> numbers;
    // The test runs just for suits that are switched on, once for each; getUnlockSuitDress counts
    // inside it and relies on this.
    for (const auto& [id, suit] : tables.get<FashionSuit>())
        if (suit.if_mb_on && holds(std::stoi(id), suit))
            numbers.push_back(std::stoi(id));
    return numbers;
}

// A suit is on sale when its sword is.
bool isSuitOnSale(Tables& tables, int suit, int figure, std::int64_t now)
{
    const Fashion* sword = rowOf<Fashion>(tables, getSuitFashion(tables, suit, figure, swordSite));
    return sword && sword->onSaleAt(now);
}

// Changes a copy of the site's pieces and sets it back whole, so the others there stay. An entry
// with the same id is overwritten, strength included.
void store(Lord& lord, int site, int id, OwnedFashion owned)
{
    auto pieces = lord.dress.get(site);
    pieces[id] = owned;
    lord.dress.set(site, std::move(pieces));
}

}

bool Fashion::onSaleAt(std::int64_t now) const
{
    const auto moment = static_cast<double>(now);
    return buy == 1 && seasonAt(start_time, end_time, moment).isOn(moment);
}

// With a limit of 10, strength 9 leads to row 10 and strength 10 to null. An unknown id gives null
// too.
const FashionLevel* nextFashionLevel(Tables& tables, int id, int strength)
{
    const Fashion* piece = rowOf<Fashion>(tables, id);
    return piece && strength < piece->intensify_limit ? rowOf<FashionLevel>(tables, strength + 1) : nullptr;
}

int getSuitFashion(Tables& tables, int suit, int figure, int site)
{
    for (const auto& [id, piece] : tables.get<Fashion>())
        if (piece.suit_id == suit && piece.lord_id == figure && piece.site == site)
            return std::stoi(id);
    return 0;
}

bool operator==(const LordLook& a, const LordLook& b)
{
    return a.clothes == b.clothes && a.sword == b.sword && a.wing == b.wing;
}

int getLordFashionSmall(const Lord& lord)
{
    for (const int site : {swordSite, clothesSite, wingSite})
        if (const auto* pieces = lord.dress.find(site); pieces && !pieces->empty())
            return pieces->begin()->first;
    return 0;
}

const OwnedFashion* findFashion(const Lord& lord, int id)
{
    for (const auto& [site, pieces] : lord.dress)
        if (const auto found = pieces.find(id); found != pieces.end())
            return &found->second;
    return nullptr;
}

int getOneSuitNum(Tables& tables, const Lord& lord, int suit)
{
    int count = 0;
    for (const auto& [site, pieces] : lord.dress)
        for (const auto& [id, owned] : pieces)
            if (const Fashion* piece = rowOf<Fashion>(tables, id))
                count += piece->suit_id == suit;
    return count;
}

std::vector<int> completedSuits(Tables& tables, const Lord& lord)
{
    return suitsWhere(tables,
                      [&](int suit, const FashionSuit&) { return getOneSuitNum(tables, lord, suit) >= piecesOfSuit; });
}

std::vector<int> getUnlockSuitDress(Tables& tables, const Lord& lord)
{
    std::size_t seen = 0;
    return suitsWhere(tables, [&](int suit, const FashionSuit&) {
        // The count stands first so that it rises for each suit. With 1 and 3 switched on and 2
        // off, the two open ones are 1 and 3.
        return ++seen <= openFromTheStart || getOneSuitNum(tables, lord, suit) > 0;
    });
}

std::vector<int> getHasAndUnlockSuit(Tables& tables, const Lord& lord, std::int64_t now)
{
    std::vector<int> shown = getUnlockSuitDress(tables, lord);
    const auto add = [&](int suit) {
        if (std::ranges::count(shown, suit) == 0)
            shown.push_back(suit);
    };
    const auto normal = suitsWhere(tables, [](int, const FashionSuit& suit) { return !suit.whether_limit; });
    std::size_t earned = openFromTheStart;
    // A whole suit adds one to the two open from the start, unless it is the first shown or is
    // sold for a time. With normal suits 1 to 5, of which 1 and 2 are whole, earned becomes 3 and
    // suit 3 is added. shown can't be empty here, since a whole suit is also a begun one.
    for (const int suit : completedSuits(tables, lord))
        earned += suit != shown.front() && std::ranges::count(normal, suit) > 0;
    // When he has earned more than there are, the last normal suit is taken. Without the check for
    // empty, the index would fall below zero.
    if (!normal.empty())
        add(normal[std::min(earned, normal.size()) - 1]);
    for (const int suit : suitsWhere(tables, [](int, const FashionSuit& each) { return each.whether_limit; }))
        if (isSuitOnSale(tables, suit, figureOf(lord), now))
            add(suit);
    return shown;
}

LordAttributes fashionAttributes(Tables& tables, int id, int strength)
{
    LordAttributes sum;
    if (const Fashion* piece = rowOf<Fashion>(tables, id))
        sum = sum + *piece;
    // Just one level row is added, not all rows up to it, because a level's figures replace those
    // of the level below.
    if (const FashionLevel* level = reachedRow(tables.get<FashionLevel>(), strength))
        sum = sum + *level;
    return sum;
}

LordAttributes getAllAttrByFashion(Ledger& me)
{
    const Lord& lord = me.mine<Lord>();
    LordAttributes sum;
    for (const auto& [site, pieces] : lord.dress)
        for (const auto& [id, owned] : pieces)
            sum = sum + fashionAttributes(me.tables(), id, owned.strength);
    for (const int suit : completedSuits(me.tables(), lord))
        sum = sum + *rowOf<FashionSuit>(me.tables(), suit);
    return sum;
}

bool bolStrengFashion(Ledger& me)
{
    for (const auto& [site, pieces] : me.mine<Lord>().dress)
        for (const auto& [id, owned] : pieces)
            if (const FashionLevel* next = nextFashionLevel(me.tables(), id, owned.strength);
                next && me.count(strengthMaterial) >= next->FS2)
                return true;
    return false;
}

void dropUnlistedFashion(Ledger& me)
{
    Lord& lord = me.mine<Lord>();
    const auto isUnknown = [&](const auto& piece) { return !isListed(me.tables(), piece.first); };
    for (const int site : {swordSite, clothesSite, wingSite}) {
        // The copy is written back only if something was erased. The worn id needs its own check
        // below, or dressOn could still name a dropped piece.
        if (auto pieces = lord.dress.get(site); std::erase_if(pieces, isUnknown) > 0)
            lord.dress.set(site, std::move(pieces));
        if (!isListed(me.tables(), lord.dressOn.get(site)))
            lord.dressOn.remove(site);
    }
}

void buyFashion(Ledger& me, const OfFashion& piece)
{
    Lord& lord = me.mine<Lord>();
    const int id = piece.fashion_id;
    const Fashion& row = me.need(rowOf<Fashion>(me.tables(), id));
    requireOpen(me, "FASHION");
    me.require(row.lord_id == figureOf(lord));
    me.require(!findFashion(lord, id), "fashion_owned");
    // A sale alone isn't enough: the wardrobe must also show him the suit. All these checks come
    // before the first payment.
    me.require(row.onSaleAt(me.now()) &&
                   std::ranges::count(getHasAndUnlockSuit(me.tables(), lord, me.now()), row.suit_id) > 0,
               "bag_not_for_sale");
    me.pay(row.need_item);
    if (row.price > 0)
        me.pay({{"D", row.price}});
    giveFashion(me, id);
}

void giveFashion(Ledger& me, int id)
{
    Lord& lord = me.mine<Lord>();
    const Fashion& row = me.need(rowOf<Fashion>(me.tables(), id));
    // A piece that he already has keeps its strength; storing it again would reset it.
    if (!findFashion(lord, id))
        store(lord, row.site, id, {});
    lord.dressOn.set(row.site, id);
}

void strengthenFashion(Ledger& me, const OfFashion& piece)
{
    Lord& lord = me.mine<Lord>();
    const int id = piece.fashion_id, strength = me.need(findFashion(lord, id)).strength;
    const FashionLevel& next = me.need(nextFashionLevel(me.tables(), id, strength), "msg_code_118");
    me.require(lord.lv >= next.lord_lv, "lord_too_low");
    me.pay({{strengthMaterial, next.FS2}});
    // The row can't be null here, because nextFashionLevel has already found it for this id.
    store(lord, rowOf<Fashion>(me.tables(), id)->site, id, {strength + 1});
}

void wearFashion(Ledger& me, const WearFashion& look)
{
    Lord& lord = me.mine<Lord>();
    lord.dressOn.updateTo({});
    for (const int id : look.fashion_json) {
        if (id == 0) // no wings
            continue;
        const Fashion& row = me.need(rowOf<Fashion>(me.tables(), id));
        me.require(row.lord_id == figureOf(lord) && (row.suit_id == 0 || findFashion(lord, id)));
        // A piece without a suit comes with the figure and needn't be owned. Having no entry at
        // its site stands for wearing it, so the site is cleared.
        if (row.suit_id == 0)
            lord.dressOn.remove(row.site);
        else
            lord.dressOn.set(row.site, id);
    }
}

}
