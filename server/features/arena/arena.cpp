/*
 * Answers what players ask of an arena, pays them for their places, and hooks each arena into
 * actions, battles and jobs. addHall makes one Hall per arena, which its handlers share; a
 * player's tries, offers and flags lie in his Fortune, the places in the ladder. Methods that show
 * the ladder go through ladder(), which first lets the other lords catch up. view also starts two
 * jobs for the player, which plant themselves again as long as he keeps coming: settle pays him,
 * goOn keeps the ladder moving.
 */
#include "core/days.h"
#include "server/engine/actions.h"
#include "server/engine/day.h"
#include "server/engine/page.h"
#include "server/features/arena/hall.h"
#include "server/features/chat/notices.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/lord/lord.h"
#include "server/features/mail.h"
#include "server/features/shops.h"
#include "session/rules/session.h"
#include "task/rules/measures.h"

// The arenas. A try is taken when the battle begins, so leaving it dodges no defeat. Only who was offered to a player
// and still stands there can be attacked.

namespace vq::server
{

namespace
{

// The job that pays a player for his place.
std::string settlement(const ArenaKind& arena)
{
    return fmt::format("{} settles", arena.feature);
}

// The job that lets the others climb while a player is there.
std::string movement(const ArenaKind& arena)
{
    return fmt::format("{} moves", arena.feature);
}

// Today's hour of settlement, or tomorrow's once it has struck: with settles at 21, 20:00 leads to
// 21:00 today, but 21:00 sharp to tomorrow. settle relies on that, or its next job would be due at
// once.
std::int64_t nextSettlement(Call& call, const ArenaKind& arena)
{
    const std::int64_t today = dayStart(double(call.now())) + arenaRules(call.tables(), arena).settles * 3600;
    return call.now() < today ? today : today + secondsADay;
}

// So many places, evenly spread over a stretch of the ladder.
void offerFrom(std::vector<int>& places, int first, int last, int count)
{
    const int room = last - first + 1;
    count = std::min(count, room);
    for (int i = 0; i < count; ++i) {
        // Cuts the stretch into count slices and draws one place from each, so no place comes
        // twice. Places 10 to 19 with count 3 give 10 to 12, 13 to 15 and 16 to 19. Since count is
        // at most room, no slice is empty.
        const int from = first + room * i / count, to = first + room * (i + 1) / count;
        places.push_back(from + int(Call::roll(std::size_t(to - from))));
    }
}

}

// Requests read his tries through here, since on a new day used and bought must go back to 0
// before anything counts with them.
Fortune& Hall::fortune(Call& call)
{
    Fortune& his = call.mine<Fortunes>().byArena[arena.feature];
    if (isNewDay(call, his.day)) {
        his.used = his.bought = 0;
        beginArenaDay(call, arena);
    }
    return his;
}

// Catching up can move holders, so whoever needs a place asks for it after this call. The steps of
// a battle use standingLadder instead, without catching up.
ArenaLadder& Hall::ladder(Call& call)
{
    standingLadder(call, arena);
    catchUp(call, climbing_);
    return standingLadder(call, arena);
}

// ---- Who can be met

// Half of them stand above him and half below, as far away as his stretch of the ladder says. The first three stand on
// the podium anyway.
void Hall::offer(Call& call, Fortune& his)
{
    const int last = lastPlace(call, arena), place = standingLadder(call, arena).placeOf(call.uid());
    // Who has no place yet counts as standing just below the last. first is 4 at home, because the
    // podium isn't offered there, and 1 abroad.
    const int own = place > 0 ? place : last + 1, first = arena.abroad ? 1 : 4;
    const int number = std::max(1, getSectionByRank(call.tables(), own));
    const ArenaSection& section = call.table<ArenaSection>().at(std::to_string(number));
    const int highest = std::max(first, own - section.higher_section);
    const int lowest = std::min(last, own + section.lower_section);
    // How many places there are to offer on either side. For a home player on place 2 there are
    // none above, and below begins after place 3.
    const int above = std::max(0, own - highest), below = std::max(0, lowest - std::max(own, first - 1));
    // Of 5 opponents, 3 come from above and 2 from below if there is room. With just 1 below, 4
    // are asked from above; with just 2 above, 3 come from below. For a player without a place,
    // below is 0, so all 5 come from above as far as the places reach.
    const int all = rules(call).opponents, up = std::min(above, std::max(all - all / 2, all - below));
    std::vector<int> places;
    offerFrom(places, highest, own - 1, up);
    offerFrom(places, std::max(own, first - 1) + 1, lowest, std::min(below, all - up));
    his.offered.clear();
    for (const int each : places)
        his.offered[each] = standingLadder(call, arena).holderOf(each);
    his.offeredAt = place;
}

// They stay until he asks for others, or somebody has changed places.
const std::map<int, std::string>& Hall::offered(Call& call, Fortune& his)
{
    const ArenaLadder& now = standingLadder(call, arena);
    const bool stands =
        std::ranges::all_of(his.offered, [&](const auto& it) { return now.holderOf(it.first) == it.second; });
    // offeredAt is compared, too, because his own move shifts the stretch even if all the offered
    // stay where they were.
    if (his.offered.empty() || !stands || his.offeredAt != now.placeOf(call.uid()))
        offer(call, his);
    return his.offered;
}

ArenaFighter Hall::fighterAt(Call& call, int place)
{
    const std::string uid = standingLadder(call, arena).holderOf(place);
    ArenaFighter fighter{.uid = uid, .rank = place, .sword = powerAt(call, arena, place)};
    AvatarLook look;
    // An empty holder means a place that no lord has taken: it gets the look and number of an npc,
    // and no name.
    if (uid.empty()) {
        fighter.npc_id = std::to_string(place);
        look = npcLook(call, place);
    } else {
        const Lord& lord = call.of<Lord>(uid);
        fighter.name = lord.name;
        look = avatarLookOf(lord, true);
        if (arena.abroad)
            fighter.lv = lord.lv, fighter.head = lord.head, fighter.img = lord.img;
    }
    fighter.fashion_id = look.c, fighter.wing_id = look.w, fighter.weapon_id = look.wp;
    fighter.mounts_id = look.m > 0 ? fmt::format("MT_{}", look.m) : "";
    return fighter;
}

// The holders in places aren't looked at: fighterAt takes who stands there now. Callers therefore
// pass what was just offered or checked.
ArenaFighters Hall::fighters(Call& call, const std::map<int, std::string>& places)
{
    ArenaFighters all;
    for (const auto& [place, holder] : places)
        all[place] = fighterAt(call, place);
    return all;
}

// ---- What the player is told

ArenaInfo Hall::view(Call& call)
{
    requireOpen(call, arena.feature);
    // While he is marked as looking, attackPlayer doesn't push him the loss of his place; the
    // reply below shows it anyway.
    looking_ = call.uid();
    const ArenaLadder& standing = ladder(call);
    looking_.clear();
    Fortune& his = fortune(call);
    // From now on the lords whom nobody plays may attack him again.
    his.beaten = 0;
    const int place = standing.placeOf(call.uid());
    awaitSettlement(call, his);
    watch(call, his);

    const Lord& lord = call.mine<Lord>();
    ArenaSelf me;
    if (arena.abroad) {
        const AvatarLook look = avatarLookOf(lord, true);
        me.fashion_id = look.c, me.wing_id = look.w, me.weapon_id = look.wp;
        me.mounts_id = look.m > 0 ? lord.mount.get() : "";
        me.scores = call.count("KASC");
    } else {
        me.scores = call.count("ASC"), me.scores2 = call.count("ASH");
    }
    me.uid = call.uid(), me.name = lord.name, me.rank = place, me.sword = arenaPower(call, call.uid());
    me.attack_num = triesLeft(call, his), me.buy_num = his.bought;

    ArenaInfo info{.my_info = me,
                   .rank_time = nextSettlement(call, arena) - call.now(),
                   .pk_time = secondsTo(call, his.rested),
                   .can_buy = his.bought < rules(call).buy_limit_num,
                   .need_diamond = getPriceByNum(call.tables(), his.bought)};
    (arena.abroad ? info.pk_list : info.list_rank) = fighters(call, offered(call, his));
    if (!arena.abroad) {
        info.refresh_time = secondsTo(call, his.renewed);
        info.top3.emplace();
        for (int first = 1; first <= 3; ++first)
            info.top3->push_back(fighterAt(call, first));
    }
    return info;
}

OtherOpponents Hall::refresh(Call& call)
{
    requireOpen(call, arena.feature);
    ladder(call);
    Fortune& his = fortune(call);
    call.require(his.renewed <= call.now(), "msg_code_4");
    his.renewed = call.now() + rules(call).refresh_cool_time;
    offer(call, his);
    return {fighters(call, his.offered), rules(call).refresh_cool_time};
}

ArenaRanking Hall::ranking(Call& call, const ArenaRankPage& asked)
{
    const ArenaLadder& standing = ladder(call);
    const Page page = rankedPage(call, asked.page.value_or(1), std::size_t(lastPlace(call, arena)));
    ArenaRanking told{.page = page.number, .total_page = page.pages, .myRank = standing.placeOf(call.uid())};
    for (int place = page.first; place <= page.last; ++place) {
        const std::string uid = standing.holderOf(place);
        const Lord& lord = call.of<Lord>(uid);
        ArenaRanked row{{.img = lord.img, .head = lord.head}, uid, lord.name, place, lord.lv,
                        powerAt(call, arena, place)};
        if (place <= 3) {
            const auto admired = standing.admired.find(uid);
            row.gain_admired = admired == standing.admired.end() ? 0 : admired->second;
        }
        told.rank[place] = std::move(row);
    }
    return told;
}

Admired Hall::admire(Call& call, const OfArenaPlace& asked)
{
    const int place = asked.rank;
    // Begins his new day if there is one, before canAdmire judges whether he has admired today.
    fortune(call);
    call.require(place >= 1 && place <= 3);
    call.require(canAdmire(call, arena), "arena_admired_today");
    ArenaLadder& standing = standingLadder(call, arena);
    // Counted by uid and not by place, so the admiration moves along with the holder. The number
    // told includes this one.
    const Admired admired{rules(call).admired_reward, place, ++standing.admired[standing.holderOf(place)]};
    // Needs the namespace, since the method of the same name hides the function.
    vq::admire(call, arena, admired);
    return admired;
}

ArenaLog Hall::log(Call& call)
{
    ArenaLadder& standing = ladder(call);
    ArenaLog all;
    for (const auto& [bouts, list] : {std::pair(&fortune(call).log, &all.arenaLog),
                                      {&standing.top, &all.top3_log},
                                      {&standing.latest, &all.new10_log}})
        for (const ArenaBout& bout : *bouts)
            list->push_back(told(call, bout));
    return all;
}

ArenaTries Hall::buyTry(Call& call)
{
    Fortune& his = fortune(call);
    call.require(his.bought < rules(call).buy_limit_num, "msg_code_804");
    // Passes the number bought before this one: the first is paid as number 0, by which view names
    // its price. The reply then names the price of the next.
    payForTry(call, his.bought++);
    return {triesLeft(call, his), getPriceByNum(call.tables(), his.bought), his.bought < rules(call).buy_limit_num};
}

void Hall::rest(Call& call)
{
    endRest(call, std::exchange(fortune(call).rested, 0));
}

// ---- While he is there

void Hall::watch(Call& call, Fortune& his)
{
    constexpr std::int64_t beat = 60; // seconds
    // The flag holds while a movement job waits, so looking again and again doesn't pile up jobs.
    if (!std::exchange(his.watches, true))
        call.later(beat, movement(arena));
}

// Lets the other lords climb while he watches, so that he hears soon if one takes his place.
void Hall::goOn(Call& call)
{
    ladder(call);
    Fortune& his = fortune(call);
    // The job that has just run no longer waits; without this, watch would plant no other.
    his.watches = false;
    // The chain ends when he hasn't been seen for stillThere; view starts it anew.
    if (call.now() - lastSeen(call, call.uid()) < stillThere)
        watch(call, his);
}

// ---- Settlements

void Hall::awaitSettlement(Call& call, Fortune& his)
{
    // The place is checked first: for a player without one, awaits must stay false, or no job
    // would be planted once he gets a place.
    if (standingLadder(call, arena).placeOf(call.uid()) > 0 && !std::exchange(his.awaits, true))
        call.later(nextSettlement(call, arena) - call.now(), settlement(arena));
}

// Who hasn't been here for a week is left alone until he comes again.
void Hall::settle(Call& call)
{
    constexpr std::int64_t forgotten = 7 * secondsADay;
    const int place = standingLadder(call, arena).placeOf(call.uid());
    Fortune& his = fortune(call);
    his.awaits = false;
    for (const auto& [id, reward] : arenaRewards(call.tables(), arena))
        if (reward.holds(place)) {
            sendLetter(call, call.uid(),
                       {.subject = "mail_arena_subject",
                        .content = "mail_arena_content",
                        .words = {std::to_string(place), fmt::format("word_{}", arena.feature)},
                        .things = reward.all()});
            if (const auto points = reward.reward.find("ASC"); points != reward.reward.end())
                call.note("arena_score", "", points->second);
        }
    if (place == 1 && !arena.abroad)
        grantTitles(call, "arena_rank", 1);
    // If he stays away, awaits is left false, so that his next view plants the job again.
    if (call.now() - lastSeen(call, call.uid()) < forgotten)
        awaitSettlement(call, his);
}

namespace
{

void addHall(Actions& actions, const ArenaKind& arena)
{
    // Shared by the handlers below and alive as long as one of them. What belongs to a player
    // mustn't be kept in it from call to call.
    const auto hall = std::make_shared<Hall>(arena, autoFightOf(actions));
    const auto on = [&](const auto& action, auto step) { actions.on(action, std::bind_front(step, hall)); };
    on(arena.view, &Hall::view);
    on(arena.ranking, &Hall::ranking);
    on(arena.admire, &Hall::admire);
    on(arena.log, &Hall::log);
    on(arena.buyTimes, &Hall::buyTry);
    on(arena.cancelTime, &Hall::rest);
    if (*arena.refresh.name)
        on(arena.refresh, &Hall::refresh);
    actions.onEnter([hall](Call& call) { hall->fortune(call); });
    addBattleKind(actions, arena.battle,
                  {.opponent = [hall](Call& call, const BattleOrder& order) { return hall->meet(call, order); },
                   .settle = [hall](Call& call, const Fight& fight,
                                    BattleServerResult& result) { hall->fought(call, fight, result); },
                   .army = [hall](Call& call, const BattleOrder& order) { return hall->army(call, order); },
                   .scout = [hall](Call& call) { return hall->scout(call); },
                   .storedKey = [hall](Call& call) { return hall->film(call); }});
    actions.job(settlement(arena), [hall](Call& call) { hall->settle(call); });
    actions.job(movement(arena), [hall](Call& call) { hall->goOn(call); });
}

}

void addArenas(Actions& actions)
{
    actions.keep<ArenaPlace>();
    // The chat says five minutes before that the places are about to be paid for.
    actions.onEnter([](Call& call) {
        call.answer({{ArenaTime::block, writeRecord(ArenaTime{.fn = ArenaTime::OPEN,
                                                              .last_time = nextSettlement(call, homeArena) - call.now(),
                                                              .msg = {.priority = 2}})}});
    });
    addHall(actions, homeArena);
    addHall(actions, crossArena);
    addShop(actions, {heroArenaShop, hallowArenaShop});
    addShop(actions, {itemCrossArenaShop});

    // Stands where he belongs, and has coins for the shops.
    actions.prepared("gladiator", [](Call& call) {
        call.begin("lord60");
        for (const ArenaKind& arena : {homeArena, crossArena}) {
            int place = 1;
            // Goes down from the top to the first place whose power is at most 85% of his: with
            // 1000 he passes 900 and stops at 850.
            while (double(powerAt(call, arena, place)) > 0.85 * double(arenaPower(call, call.uid())))
                ++place;
            takePlace(call, arena, call.uid(), place);
        }
        call.grant({{"ASC", 3000}, {"ASH", 9000}, {"KASC", 600}, {"D", 500}});
    });
    // Stands higher than he can hold.
    actions.prepared("champion", [](Call& call) {
        call.begin("gladiator");
        takePlace(call, homeArena, call.uid(), 2);
    });
}

}
