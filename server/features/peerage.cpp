#include "peerage/rules/actions.h"

#include "arena/rules/arena.h"
#include "city/rules/town.h"
#include "server/engine/actions.h"
#include "server/features/lord/lord.h"
#include "task/rules/measures.h"

namespace vq::server
{

namespace
{

struct Peer {
    static constexpr auto block = "peer";

    std::int64_t prestige = 0;
    int show = 1;
    std::map<std::string, std::int64_t> honoured; // how far he had come with each feat when it was last looked at

    static void fields(auto& f)
    {
        f("prestige", &Peer::prestige);
        f("show", &Peer::show);
        f("honoured", &Peer::honoured);
    }
};

// What a feat brings: once at the level that its key names, or again after every `condition` deeds.
struct PrestigeBand {
    std::int64_t PRES = 0;
    std::int64_t condition = 0;

    static void fields(auto& f)
    {
        f("PRES", &PrestigeBand::PRES, needed);
        f("condition", &PrestigeBand::condition);
    }
};
struct PrestigeSource : std::map<int, PrestigeBand> {
    static constexpr auto table = "lord_prestige_gain";
};

// A row of that table, and how far the player has come with it.
struct Feat {
    const char* source;
    std::int64_t (*measure)(Call&);
    bool byPlace = false; // the smaller the better
};
// Turns his place in the arena into a height, so that more is better, as with the other feats.
constexpr std::int64_t noPlace = 1'000'000;
std::int64_t heightInArena(Call& call)
{
    const int place = call.mine<ArenaPlace>().rank;
    return place > 0 ? noPlace - place : 0;
}
constexpr Feat feats[] = {
    {"B1_lv", [](Call& call) -> std::int64_t { return townOf(call).castleLv(); }},
    {"eq_intensify_lv", [](Call& call) -> std::int64_t { return bestOf(call, GrowthType::equipStrength); }},
    {"barrier_challenge", [](Call& call) { return call.deeds("stage", ""); }},
    {"arena_challenge", [](Call& call) { return call.deeds("arena", ""); }},
    {"arena_ranking", heightInArena, true},
};

std::int64_t prestigeFor(const PrestigeSource& source, std::int64_t measure, bool byPlace)
{
    std::int64_t sum = 0;
    for (const auto& [level, band] : source)
        sum += band.PRES *
               (band.condition > 0 ? measure / band.condition : measure >= (byPlace ? noPlace - level : level));
    return sum;
}

Nobility nobilityOf(Call& call)
{
    const Peer& peer = call.mine<Peer>();
    return {peerageAt(call.tables(), peer.prestige), peer.prestige, peer.show};
}

// Raises prestige for new feats. Those that an account begins with don't count.
void honourFeats(Call& call)
{
    if (call.mine<Lord>().lv == 0)
        return;
    Peer& peer = call.mine<Peer>();
    const bool known = !peer.honoured.empty();
    std::int64_t gain = 0;
    for (const Feat& feat : feats) {
        const PrestigeSource& source = call.table<PrestigeSource>().at(feat.source);
        std::int64_t& best = peer.honoured[feat.source];
        const std::int64_t before = std::exchange(best, std::max(best, feat.measure(call)));
        gain += prestigeFor(source, best, feat.byPlace) - prestigeFor(source, before, feat.byPlace);
    }
    peer.prestige += gain;
    if (gain > 0 && known)
        call.push(call.uid(), push::commonRefresh,
                  writeRecord(PrestigeGained{nobilityOf(call), COM_REFRESH_TYPE::PEERAGE_ADD, gain}));
}

PeerageGoods shop(Call& call, const NobilityShopping& order)
{
    const PeerageOffer& offer = call.need(call.table<PeerageOffer>().find(std::to_string(order.id)));
    call.require(nobilityOf(call).lv >= offer.prestige_title_lv, "peerage_too_low");
    const PeerageGoods bought{{{offer.item, offer.num}}};
    buyAsPeer(call, order, bought);
    return bought;
}

void addPreparedPeers(Actions& actions)
{
    // A few hundred battles short of his fourth title, with the means for the store.
    actions.prepared("peer", [](Call& call) {
        setLordLevel(call, 30);
        call.mine<Peer>().prestige = prestigeNeed(call.tables(), 4) - 50;
        call.grant({{"D", 1000}});
    });
    actions.prepared("highestPeer", [](Call& call) {
        setLordLevel(call, 100);
        call.mine<Peer>().prestige = prestigeNeed(call.tables(), topPeerage(call.tables()));
    });
}

}

void addPeerage(Actions& actions)
{
    actions.afterEach(honourFeats);
    actions.on(action::viewNobility, [](Call& call) { return NobilityView{nobilityOf(call)}; });
    actions.on(action::showNobility,
               [](Call& call, const ShowNobility& order) { call.mine<Peer>().show = order.show == 1; });
    actions.on(action::buyAsPeer, shop);
    addPreparedPeers(actions);
}

}
