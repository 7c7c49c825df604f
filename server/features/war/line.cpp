/*
 * Turns the frames of the war socket into deeds on a WarField and sends back the answers. A player
 * has to log in first: that joins the roster and puts him on the field, and the other frames are
 * let through only for a warrior who is here. Those frames pass one gate, which asks that the war
 * is on, lays a new WarField over it and calls requirePresent before the deed runs. A deed gives
 * back the number of its refusal, or 0, and wrappers make the answer of it. The handlers share one
 * WarHost, which the captured pointer keeps alive.
 */
#include "server/features/war/field.h"
#include "session/rules/session.h"

// The war's socket: each frame is something that a player does on the map.

namespace vq::server
{

namespace
{

struct OfPlace {
    int id = 0;
    static void fields(auto& f) { f("id", &OfPlace::id, needed); }
};
struct OfGuard {
    int npc_pos = 0;
    static void fields(auto& f) { f("npc_pos", &OfGuard::npc_pos, needed); }
};
struct OfLord {
    std::string fid_w;
    static void fields(auto& f) { f("fid_w", &OfLord::fid_w, needed); }
};
struct Steps {
    std::vector<std::array<int, 2>> pt;
    static void fields(auto& f) { f("pt", &Steps::pt, needed); }
};
struct OfBlessing {
    std::string buff_id;
    static void fields(auto& f) { f("buff_id", &OfBlessing::buff_id, needed); }
};

// A frame comes from somebody who has entered, and who isn't watching a fight any more.
void requirePresent(Call& call, WarField& field)
{
    // Looked up with find, so that a stranger's frame adds no warrior. The test against end() has
    // to stand first, since the rest reads through the iterator.
    const auto warrior = field.war.warriors.find(call.uid());
    call.require(warrior != field.war.warriors.end() && warrior->second.isHere && field.isHeard(warrior->second));
    warrior->second.watchesUntil = 0;
}

void enter(Call& call, WarHost& host)
{
    WarEntered told;
    War& war = ownWar(call, host);
    if (!war.isOn(call.now())) {
        told.langid = notOn;
    } else if (!joinRoster(call, war, host)) {
        told.langid = notChosen;
    } else {
        // He appears before toldTo is asked, so the answer is drawn from a field that already has
        // him in it.
        WarField field(call, war, host);
        field.appear(call.uid());
        told = field.toldTo(call.uid());
        keepGoing(call, war);
    }
    // Set only here, because toldTo replaces the whole answer and would wipe out an earlier value.
    told.stp = std::uint8_t(WarStp::LOGIN);
    call.send(call.uid(), SOCKET_STP::GUILD_WAR, writeBytes(told));
}

int walk(Call& call, WarField& field)
{
    // Only the end of the path counts: steps (1,1), (1,2), (3,2) ask for a walk to (3,2). An empty
    // path is refused first, as back() of an empty vector is undefined.
    const auto points = call.read<Steps>().pt;
    call.require(!points.empty());
    return field.walk(call.uid(), {points.back()[0], points.back()[1]});
}

void buyBlessing(Call& call, WarField& field)
{
    constexpr int wait = 30;
    Warrior& own = field.of(call.uid());
    const std::string id = call.read<OfBlessing>().buff_id;
    // The price goes by how many he has bought so far, so it is read before the count is raised.
    const int price = warRules(call.tables()).speedPrice(own.speeds);
    call.require(id == boughtBlessing);
    WarBuffBought answer;
    // The wait is checked before the purse. Bought at 1000, the next one is refused up to 1029 and
    // sold from 1030 on.
    if (own.speedAgain > call.now())
        answer.langid = tooSoon;
    else if (call.count("D") < price)
        answer.langid = tooPoor;
    if (answer.langid == 0) {
        // Paid before the answer is filled, so that it tells what is left.
        call.pay({{"D", price}});
        ++own.speeds;
        own.speedAgain = call.now() + wait;
        field.bless(call.uid(), id);
        answer.diamond = std::int32_t(call.count("D")), answer.buff_id = id, answer.buff_cd = wait;
    }
    field.tell(call.uid(), WarStp::BUY_BUFF, answer);
}

void buyRevival(Call& call, WarField& field)
{
    Warrior& own = field.of(call.uid());
    const int price = warRules(call.tables()).revivePrice(own.revivals);
    WarRevivalBought answer;
    if (!own.isDead())
        answer.langid = stillStands;
    else if (call.count("D") < price)
        answer.langid = tooPoor;
    // A refusal skips the payment and the count, but is still answered below. The count is raised
    // before it is told, so the first revival is told as 1.
    if (answer.langid == 0) {
        call.pay({{"D", price}});
        answer.diamond = std::int32_t(call.count("D")), answer.buyReviveNum = std::uint16_t(++own.revivals);
        field.revive(call.uid());
    }
    field.tell(call.uid(), WarStp::REVIVE_PLAYER, answer);
}

}

void addWarLine(Actions& actions, const std::shared_ptr<WarHost>& host)
{
    Actions::Channel line;
    // The stored handler holds the host and the deed by value: `line` and these helpers are gone
    // by the time a frame comes in.
    const auto on = [&](WarStp type, std::function<void(Call&, WarField&)> deed) {
        line.frames[SOCKET_STP(type)] = [host, deed = std::move(deed)](Call& call) {
            War& war = ownWar(call, *host);
            call.require(war.isOn(call.now()));
            WarField field(call, war, *host);
            requirePresent(call, field);
            deed(call, field);
        };
    };
    // Most are answered with the number of a refusal, or 0.
    const auto onDeed = [&](WarStp type, std::function<int(Call&, WarField&)> deed) {
        on(type, [type, deed = std::move(deed)](Call& call, WarField& field) {
            const int refused = deed(call, field);
            field.tell(call.uid(), type, WarAnswer{.langid = std::uint16_t(refused)});
        });
    };
    // A fight is answered with field.shown as the deed left it; the number of the refusal is put
    // in after the deed has run.
    const auto onFight = [&](WarStp type, std::function<int(Call&, WarField&)> deed) {
        on(type, [type, deed = std::move(deed)](Call& call, WarField& field) {
            field.shown.langid = std::uint16_t(deed(call, field));
            field.tell(call.uid(), type, field.shown);
        });
    };
    // Login goes around the gate, which would turn away anybody who hasn't entered yet. A war that
    // isn't on gets an answer here, not a failed call.
    line.frames[SOCKET_STP(WarStp::LOGIN)] = [host](Call& call) { enter(call, *host); };
    onDeed(WarStp::MOVE, walk);
    onDeed(WarStp::JUMP, [](Call& call, WarField& field) { return field.jump(call.uid()); });
    onDeed(WarStp::BUFF, [](Call& call, WarField& field) { return field.take(call.uid(), call.read<OfPlace>().id); });
    onDeed(WarStp::TOWER, [](Call& call, WarField& field) { return field.seize(call.uid(), call.read<OfPlace>().id); });
    onFight(WarStp::ATK2,
            [](Call& call, WarField& field) { return field.strike(call.uid(), call.read<OfLord>().fid_w); });
    onFight(WarStp::ATK_NPC,
            [](Call& call, WarField& field) { return field.strikeGuard(call.uid(), call.read<OfGuard>().npc_pos); });
    // These two send answers of their own, so they take the bare gate.
    on(WarStp::BUY_BUFF, buyBlessing);
    on(WarStp::REVIVE_PLAYER, buyRevival);
    line.hangUp = [host](Call& call) {
        // Hanging up also skips the gate, so it is noted even when the war is over. Only the time
        // is written; isHere stays as it was.
        if (!guildOf(call, call.uid()))
            return;
        War& war = ownWar(call, *host);
        if (const auto own = war.warriors.find(call.uid()); own != war.warriors.end() && own->second.isHere)
            own->second.goneSince = call.now();
    };
    actions.channel(SOCKET_STP::GUILD_WAR, std::move(line));
}

}
