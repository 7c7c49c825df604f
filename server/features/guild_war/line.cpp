/*
 * Answers the frames of one connection by turning each into a single deed on the war of the
 * sender's guild. Apart from entering and hanging up, every frame goes through one wrapper: it
 * fetches the war through ownWar, which first brings it up to date, checks that it is on and the
 * sender present, and builds a WarField for this call alone. The deeds return a refusal number,
 * which goes back as langid.
 */
#include "server/features/guild_war/field.h"
#include "session/rules/session.h"

// The war's socket: each frame is something that a player does on the map.

namespace vq::server
{

namespace
{

// A frame comes from somebody who has entered, and who isn't watching a fight any more.
void requirePresent(Call& call, WarField& field)
{
    const auto warrior = field.war.warriors.find(call.uid());
    call.require(warrior != field.war.warriors.end() && warrior->second.isHere && field.isHeard(warrior->second));
    // Cleared with his first deed, so that a later appear doesn't take a fallen warrior for one
    // still watching and set his revival anew.
    warrior->second.watchesUntil = 0;
}

WarEntered enter(Call& call, WarHost& host)
{
    War& war = ownWar(call, host);
    if (!war.isOn(call.now()))
        return {{notOn}};
    if (!joinRoster(call, war, host))
        return {{notChosen}};
    WarField field(call, war, host);
    field.appear(call.uid());
    WarEntered told = field.toldTo(call.uid());
    // Has to follow appear: keepGoing counts warriors who are here and connected, and would
    // otherwise plan the next tick only for the war's end.
    keepGoing(call, war);
    return told;
}

WarAnswer answer(int refusal)
{
    return {std::uint16_t(refusal)};
}

// The fight that he has just begun, unless he was refused.
WarFight shownBy(WarField& field, int refusal)
{
    // The deed has already run as the caller's argument, so field.shown holds its fight by now.
    field.shown.langid = std::uint16_t(refusal);
    return field.shown;
}

WarBuffBought buyBlessing(Call& call, WarField& field, const OfBlessing& order)
{
    constexpr int wait = 30;
    Warrior& own = field.of(call.uid());
    // The price follows from the blessings bought before this one, so it is read before the count
    // goes up.
    const int price = warRules(call.tables()).speedPrice(own.speeds);
    call.require(order.buff_id == boughtBlessing);
    WarBuffBought answer;
    // Bought at second 1000, the next is refused up to 1029 and sold from 1030.
    if (own.speedAgain > call.now())
        answer.langid = tooSoon;
    else if (call.count("D") < price)
        answer.langid = tooPoor;
    if (answer.langid == 0) {
        call.pay({{"D", price}});
        ++own.speeds;
        own.speedAgain = call.now() + wait;
        field.bless(call.uid(), order.buff_id);
        answer.diamond = std::int32_t(call.count("D")), answer.buff_id = order.buff_id, answer.buff_cd = wait;
    }
    return answer;
}

WarRevivalBought buyRevival(Call& call, WarField& field)
{
    Warrior& own = field.of(call.uid());
    const int price = warRules(call.tables()).revivePrice(own.revivals);
    WarRevivalBought answer;
    if (!own.isDead())
        answer.langid = stillStands;
    else if (call.count("D") < price)
        answer.langid = tooPoor;
    if (answer.langid == 0) {
        call.pay({{"D", price}});
        // The count is raised within the answer, so the player is told the number including this
        // revival.
        answer.diamond = std::int32_t(call.count("D")), answer.buyReviveNum = std::uint16_t(++own.revivals);
        field.revive(call.uid());
    }
    return answer;
}

}

void addWarLine(Actions& actions, const std::shared_ptr<WarHost>& host)
{
    const auto on = [&]<class Said, class Answer>(const LineFrame<war::line, Said, Answer>& frame, auto deed) {
        actions.on(frame, [host, deed](Call& call, const Said& order) -> Answer {
            War& war = ownWar(call, *host);
            call.require(war.isOn(call.now()));
            WarField field(call, war, *host);
            requirePresent(call, field);
            return deed(call, field, order);
        });
    };
    // Registered without the wrapper, since requirePresent would turn away everybody who has yet
    // to enter.
    actions.on(war::enter, [host](Call& call) { return enter(call, *host); });
    on(war::walk, [](Call& call, WarField& field, const Steps& way) {
        // Only the last point is used, as the target; an empty list has none.
        call.require(!way.pt.empty());
        return answer(field.walk(call.uid(), {way.pt.back()[0], way.pt.back()[1]}));
    });
    on(war::jump, [](Call& call, WarField& field, auto&) { return answer(field.jump(call.uid())); });
    on(war::takeBlessing,
       [](Call& call, WarField& field, auto& place) { return answer(field.take(call.uid(), place.id)); });
    on(war::seizeTower,
       [](Call& call, WarField& field, auto& place) { return answer(field.seize(call.uid(), place.id)); });
    on(war::strike,
       [](Call& call, WarField& field, auto& foe) { return shownBy(field, field.strike(call.uid(), foe.fid_w)); });
    on(war::strikeGuard, [](Call& call, WarField& field, auto& guard) {
        return shownBy(field, field.strikeGuard(call.uid(), guard.npc_pos));
    });
    on(war::buyBlessing, buyBlessing);
    on(war::buyRevival, [](Call& call, WarField& field, auto&) { return buyRevival(call, field); });
    actions.onHangUp(war::line, [host](Call& call) {
        if (!guildOf(call, call.uid()))
            return;
        War& war = ownWar(call, *host);
        // A lost connection leaves him standing on the field. Only goneSince is noted, which
        // keepGoing reads as nobody watching and appear clears on his return.
        if (const auto own = war.warriors.find(call.uid()); own != war.warriors.end() && own->second.isHere)
            own->second.goneSince = call.now();
    });
}

}
