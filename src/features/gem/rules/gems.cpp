/*
 * The rules for gems: which piece can hold which gem, what four gems make, and how the sockets are
 * forged. An order that touches a piece goes through `rework`, which finds it by its key and puts
 * the changed copy back. The checks behind the hints to the player go over `socketedPieces` and
 * change nothing. What composing and forging yield isn't worked out here but comes in with the
 * reply.
 */
#include "gem/rules/gems.h"

#include "core/levels.h"
#include "vip/rules/vip.h"

namespace vq
{

namespace
{

// A socket, from "1".
struct SocketOpening {
    static constexpr auto table = "gem_unlock";
    int unlock_lv = 0;
    static void fields(auto& f) { f("unlock_lv", &SocketOpening::unlock_lv, needed); }
};

// From which level things are sold, by their item type.
struct SaleOpening {
    static constexpr auto table = "buy_unlock";
    int lv = 0;
    static void fields(auto& f) { f("lv", &SaleOpening::lv); }
};

bool holdsKind(const LordEquip& piece, int kind)
{
    return std::ranges::any_of(piece.gem, [kind](const auto& it) { return GemGrade::of(it.second).kind == kind; });
}

bool takesGems(Tables& tables, const LordEquip& piece)
{
    return equipKind(tables, piece.id).slot != relicSlot;
}

// Changes one of his pieces where it lies.
void rework(Ledger& me, const std::string& idu, FunctionRef<void(LordEquip&)> change)
{
    // The change is made on a copy, which is put back once `change` has returned: under its slot
    // if worn, otherwise under its key in the bag.
    Lord& lord = me.mine<Lord>();
    LordEquip piece = me.need(findEquipByIdu(lord, idu));
    me.require(takesGems(me.tables(), piece));
    change(piece);
    if (const int slot = slotWorn(lord, idu); slot > 0)
        lord.equip_on.set(slot, std::move(piece));
    else
        lord.equip_bag.set(idu, std::move(piece));
}

void putIn(Ledger& me, LordEquip& piece, int socket, const std::string& gem)
{
    // An unknown gem has kind 0, and an order without a position arrives as socket 0, so both fail
    // the first check.
    const int kind = GemGrade::of(gem).kind;
    me.require(kind > 0 && socket >= 1 && socket <= socketsPerPiece);
    me.require(!holdsKind(piece, kind), "gem_kind_is_set");
    // Comparing a socket's number with the count of open ones relies on the sockets opening in
    // order: with two open, 1 and 2 can be used.
    me.require(!piece.gem.contains(socket) && socket <= getCanSetGemNum(me), "gem_no_socket");
    me.pay({{gem, 1}});
    piece.gem[socket] = gem;
}

void takeOut(Ledger& me, LordEquip& piece, int socket)
{
    // Takes the entry out of the map whole, so that the gem's id is still at hand to go back into
    // the bag.
    const auto gem = piece.gem.extract(socket);
    me.require(!gem.empty());
    if (gem)
        me.grant({{gem.mapped(), 1}});
}

const SvipLevel::Effect& svipHelp(Ledger& me)
{
    return getConfigBySvipLv(me.tables(), me.mine<Vip>().svip_lv).effect;
}

}

GemGrade GemGrade::of(std::string_view id)
{
    // The length is checked first, so the places read below exist. "GEM1_3" gives kind 1 and level
    // 3, while "GEM5_1" is beyond the four kinds and gives the empty grade.
    if (id.size() != 6 || !id.starts_with("GEM") || id[4] != '_')
        return {};
    const GemGrade grade{id[3] - '0', id[5] - '0'};
    const bool known = grade.kind >= 1 && grade.kind <= gemKinds && grade.level >= 1 && grade.level <= topGemLevel;
    return known ? grade : GemGrade();
}

std::string GemGrade::id() const
{
    return fmt::format("GEM{}_{}", kind, level);
}

// Kinds and attributes are ordered differently: kind 1 takes place 3, and kind 4 place 0. The kind
// must be 1 to 4, since for 0 the index wraps round and `at` throws.
const LordAttributeKind& GemGrade::attribute() const
{
    constexpr std::array<std::size_t, gemKinds> places{3, 1, 2, 0};
    return lordAttributeKinds[places.at(static_cast<std::size_t>(kind - 1))];
}

std::int64_t GemGrade::value(Tables& tables) const
{
    const ItemKind* item = tables.get<ItemKind>().find(id());
    // A grade that isn't in the item table adds 0.
    return item ? item->gives(std::string("t_") + attribute().name) : 0;
}

bool mayBuyGems(Ledger& me)
{
    return me.mine<Lord>().lv >= me.table<SaleOpening>().at(std::to_string(static_cast<int>(ItemType::GEM))).lv;
}

int socketOpensAt(Tables& tables, int socket)
{
    return tables.get<SocketOpening>().at(std::to_string(socket)).unlock_lv;
}

int getCanSetGemNum(Ledger& me)
{
    int open = 0;
    for (int socket = 1; socket <= socketsPerPiece; ++socket)
        open += socketOpensAt(me.tables(), socket) <= me.mine<Lord>().lv;
    return open;
}

// The lord's level plays no part here, so the socket found may still be closed to him.
int firstFreeSocket(const LordEquip& piece)
{
    for (int socket = 1; socket <= socketsPerPiece; ++socket)
        if (!piece.gem.contains(socket))
            return socket;
    return 0;
}

// These are copies, so changing one doesn't change the lord's piece.
std::vector<LordEquip> socketedPieces(Ledger& me)
{
    std::vector<LordEquip> pieces;
    for (const auto& [slot, piece] : me.mine<Lord>().equip_on)
        pieces.push_back(piece);
    for (const auto& [idu, piece] : me.mine<Lord>().equip_bag)
        pieces.emplace_back(piece).eq_idu = idu;
    std::erase_if(pieces, [&](const LordEquip& piece) { return !takesGems(me.tables(), piece); });
    return pieces;
}

bool checkCanInsertGem(Ledger& me, const LordEquip& piece)
{
    constexpr int topLesserLevel = 4;
    if (!takesGems(me.tables(), piece) || std::ssize(piece.gem) >= getCanSetGemNum(me))
        return false;
    for (int kind = 1; kind <= gemKinds; ++kind)
        for (int level = 1; level <= topLesserLevel && !holdsKind(piece, kind); ++level)
            if (me.count(GemGrade{kind, level}.id()) > 0)
                return true;
    return false;
}

bool checkHaveEquipCanInsertGem(Ledger& me)
{
    return std::ranges::any_of(socketedPieces(me), [&](const LordEquip& it) { return checkCanInsertGem(me, it); });
}

void setGem(Ledger& me, const SetGem& order)
{
    rework(me, order.equip_idu, [&](LordEquip& piece) {
        if (order.type == SetGem::set)
            return putIn(me, piece, order.position.value_or(0), order.gem.value_or(""));
        if (order.type == SetGem::unset)
            return takeOut(me, piece, order.position.value_or(0));
        me.require(order.type == SetGem::removeAll);
        // Each pass removes the first entry, so `begin` has to be asked for anew.
        while (!piece.gem.empty())
            takeOut(me, piece, piece.gem.begin()->first);
    });
}

// Each kind is divided by itself, as four gems of one kind are needed: nine of one and three of
// another make 9 / 4 + 3 / 4 = 2, not 3.
std::int64_t getLvGemNum(Ledger& me, GemGrade wanted)
{
    std::int64_t sum = 0;
    for (int kind = 1; kind <= gemKinds; ++kind)
        if (wanted.kind == 0 || wanted.kind == kind)
            sum += me.count(GemGrade{kind, wanted.level - 1}.id()) / gemsPerComposition;
    return sum;
}

bool checkHaveCanComposeGem(Ledger& me)
{
    // Starts at 2 because nothing lies below level 1 to make it from.
    for (int level = 2; level <= topGemLevel; ++level)
        if (getLvGemNum(me, {.level = level}) > 0)
            return true;
    return false;
}

void composeGem(Ledger& me, const ComposeGem& order, const GemsComposed& made)
{
    me.pay({{order.gemBef, order.gemBefNum}});
    me.grant(made.gemAft);
}

double forgingShare(Tables& tables, int level)
{
    const SocketForging* reached = reachedRow(tables.get<SocketForging>(), level);
    return reached ? reached->addition : 0;
}

const SocketForging* nextForging(Tables& tables, int level)
{
    // The row is named after the level that is reached, so level 3 looks up "4".
    return tables.get<SocketForging>().find(std::to_string(level + 1));
}

double forgingChance(Ledger& me, int level)
{
    // Below the SVIP's `success_lv` the table isn't asked at all. From there on a next step must
    // exist.
    return level < svipHelp(me).success_lv ? 1 : me.need(nextForging(me.tables(), level)).probability;
}

int forgingFloor(Ledger& me)
{
    return svipHelp(me).Bottom_lv;
}

bool canForgeSockets(Ledger& me, const LordEquip& piece)
{
    return takesGems(me.tables(), piece) && piece.gem_s < topForgingLevel && me.count(forgingTool) > 0;
}

bool checkCanForge(Ledger& me)
{
    return std::ranges::any_of(socketedPieces(me), [&](const LordEquip& it) { return canForgeSockets(me, it); });
}

void forgeGem(Ledger& me, const ForgeGem& order, const GemForged& drawn)
{
    me.pay(drawn.consume);
    // Of the order just `idu` is used; the new level is the one in the reply.
    rework(me, order.idu, [&](LordEquip& piece) { piece.gem_s = drawn.final_lv; });
}

}
