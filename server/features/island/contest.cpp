#include "core/days.h"
#include "hero/rules/growth.h"
#include "server/engine/day.h"
#include "server/features/battle/formations.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/island/islands.h"
#include "server/features/mail.h"
#include "vip/rules/vip.h"

// The world challenge: who can be challenged, and what a season brings in the end.

namespace vq::server
{

namespace
{

constexpr std::int64_t seasonLasts = 30; // days
constexpr auto seasonOver = "island.season";

struct Foe {
    std::string uid;
    bool beaten = false;

    static void fields(auto& f)
    {
        f("uid", &Foe::uid);
        f("beaten", &Foe::beaten);
    }
};

struct Contest {
    static constexpr auto block = "islandContest";

    std::int64_t season = 0, merit = 0;
    std::int64_t day = 0; // for which the next three count
    int tries = 0, bought = 0, refreshes = 0;
    std::int64_t renewal = 0; // of the foes
    std::map<int, std::vector<Foe>> foes;

    static void fields(auto& f)
    {
        f("season", &Contest::season), f("merit", &Contest::merit), f("day", &Contest::day);
        f("tries", &Contest::tries), f("bought", &Contest::bought), f("refreshes", &Contest::refreshes);
        f("renewal", &Contest::renewal), f("foes", &Contest::foes);
    }
};

// Seasons are the world's: all of them begin on the same day for everybody.
std::int64_t seasonNow(Call& call)
{
    return 1 + (dayOf(call) - dayOf(double(worldOpening(call)))) / seasonLasts;
}

std::int64_t seasonEnd(Call& call)
{
    return dayStart(double(worldOpening(call))) + seasonNow(call) * seasonLasts * secondsADay;
}

// A letter brings the reward of the rank that he has reached.
void endSeason(Call& call, Contest& contest)
{
    const int rank = meritRank(call.tables(), contest.merit);
    if (rank > 0)
        sendLetter(call, call.uid(),
                   {.subject = "island_season_subject",
                    .content = "island_season_content",
                    .words = {std::to_string(contest.merit), fmt::format("TC_Section_{}", rank)},
                    .things = call.table<MeritRank>().at(std::to_string(rank)).reward});
    contest.merit = 0;
}

Contest& contestOf(Call& call)
{
    Contest& contest = call.mine<Contest>();
    if (const std::int64_t season = seasonNow(call); std::exchange(contest.season, season) != season) {
        endSeason(call, contest);
        call.later(seasonEnd(call) - call.now(), seasonOver);
    }
    if (isNewDay(call, contest.day))
        contest.tries = contest.bought = contest.refreshes = 0;
    return contest;
}

int sectionOf(Call& call, std::int64_t medals)
{
    int section = 1;
    for (const auto& [number, row] : call.table<ChallengeSection>())
        if (medals >= row.num_min)
            section = std::max(section, std::stoi(number));
    return section;
}

// Lords of whom he can beat the weaker half, a few from each of the three highest sections in which there are any.
void chooseFoes(Call& call, Contest& contest)
{
    constexpr std::size_t asked = 60, inSection = 3, sections = 3;
    constexpr std::int64_t renewed = 43200;
    const std::int64_t own = heroesStrength(call);
    std::vector<Match> lords = lordsAbout(call, own * 6 / 10, asked, Among::everybody);
    std::erase_if(lords, [own](const Match& it) { return it.heroes > own || it.heroes < own * 4 / 10; });
    if (lords.empty())
        lords = lordsAbout(call, own, inSection);
    contest.foes.clear();
    while (!lords.empty()) {
        const auto next = lords.begin() + std::ptrdiff_t(Call::roll(lords.size()));
        if (auto& foes = contest.foes[sectionOf(call, medalsOf(call, next->uid))]; foes.size() < inSection)
            foes.push_back({next->uid});
        lords.erase(next);
    }
    while (contest.foes.size() > sections)
        contest.foes.erase(contest.foes.begin());
    contest.renewal = call.now() + renewed;
}

int triesLeft(Call& call, const Contest& contest)
{
    return std::max(0, challengeRules(call.tables()).free_time + contest.bought - contest.tries);
}

int triesToBuy(Call& call, const Contest& contest)
{
    return std::max(0, getStaticEffects(call).isres_challenge_buy_time - contest.bought);
}

WorldChallenge toldOf(Call& call, const Contest& contest)
{
    WorldChallenge told{.can_challenge_num = triesLeft(call, contest),
                        .can_buy_num = triesToBuy(call, contest),
                        .challenge_buy_num = contest.bought,
                        .merit = contest.merit,
                        .medal = medalsOf(call, call.uid()),
                        .section_now = meritRank(call.tables(), contest.merit),
                        .challenge_list = {{}},
                        .next_refresh_time = contest.renewal,
                        .end_time = seasonEnd(call),
                        .refresh_num = contest.refreshes};
    for (const auto& [section, foes] : contest.foes)
        for (const Foe& foe : foes) {
            const Lord& lord = call.of<Lord>(foe.uid);
            (*told.challenge_list)[section].push_back({{.img = lord.img, .head = lord.head},
                                                       lord.uid,
                                                       lord.name,
                                                       powerAtHome(call, foe.uid),
                                                       medalsOf(call, foe.uid),
                                                       foe.beaten ? 1 : 0});
        }
    return told;
}

WorldChallenge viewContest(Call& call, const ViewChallenge& asked)
{
    Contest& contest = contestOf(call);
    const ChallengeRules& rules = challengeRules(call.tables());
    if (asked.type == ViewChallenge::renew) {
        if (const std::int64_t price = toldOf(call, contest).refreshPrice(rules, call.now()); price > 0) {
            call.require(contest.refreshes < rules.refresh_num_limit, "island_no_refresh");
            call.pay({{"D", price}});
            ++contest.refreshes;
        }
        chooseFoes(call, contest);
    } else if (contest.foes.empty() || contest.renewal <= call.now()) {
        chooseFoes(call, contest);
    }
    return toldOf(call, contest);
}

TryBought buyTry(Call& call)
{
    Contest& contest = contestOf(call);
    call.require(triesToBuy(call, contest) > 0, "msg_code_804");
    call.pay({{"D", challengeRules(call.tables()).tryPrice(contest.bought)}});
    ++contest.bought;
    return {triesToBuy(call, contest), triesLeft(call, contest)};
}

Foe& foeOf(Call& call, Contest& contest, const BattleOrder& order)
{
    const auto foes = contest.foes.find(order.section.value_or(0));
    const auto index = std::size_t(order.index.value_or(-1));
    call.require(foes != contest.foes.end() && index < foes->second.size(), "island_foes_changed");
    return foes->second[index];
}

BattleSide meetFoe(Call& call, const BattleOrder& order)
{
    Contest& contest = contestOf(call);
    const Foe& foe = foeOf(call, contest, order);
    call.require(!foe.beaten, "island_foes_changed");
    call.require(triesLeft(call, contest) > 0, "island_no_tries");
    BattleSide side = call.as(foe.uid, [](Call& his) { return armyOf(his, FormationProxyType::DEFENCE); });
    showAs(side, call.of<Lord>(foe.uid));
    return side;
}

void settleChallenge(Call& call, const Fight& fight, BattleServerResult&)
{
    Contest& contest = contestOf(call);
    ++contest.tries;
    if (!fight.won())
        return;
    Foe& foe = foeOf(call, contest, fight.order);
    if (!std::exchange(foe.beaten, true))
        contest.merit += call.table<ChallengeSection>().at(std::to_string(*fight.order.section)).reward;
}

}

void addIslandContest(Actions& actions)
{
    actions.keep<Contest>();
    actions.on(action::viewChallenge, viewContest);
    actions.on(action::buyChallengeTry, buyTry);
    actions.job(seasonOver, [](Call& call) { contestOf(call); });
    addBattleKind(actions, BattleType::pvpWorldChallenge, {.opponent = meetFoe, .settle = settleChallenge});
}

}
