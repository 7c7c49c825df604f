/*
 * Shows the lords whom the player can challenge, the ranks his merit leads to and the reward of
 * each rank. The season in the manager is the one source: whenever it changes, the main window
 * redraws its numbers, list, ranks and countdowns from it. Buttons send requests through the
 * manager and leave the redrawing to the season that comes back. Two things wait for a fresh
 * answer: the automatic renewal of the challengers and the animation of newly won merit, which
 * also waits until the window has opened.
 */
#include "island/model/challenge_mgr.h"
#include "island/model/island_mgr.h"
#include "island/view/pages.h"
#include "island/view/windows.h"
#include "seven_day/model/seven_day_mgr.h"
#include "ui/icons/icon.h"
#include "ui/icons/player_head.h"
#include "ui/lists/list.h"
#include "ui/lists/ranked_list.h"
#include "ui/look.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/rich_text.h"
#include "ui/windows/rules_view.h"
#include "ui/windows/spend_diamonds.h"

namespace vq
{

namespace
{

// What the season brings to one rank. It is opened with the rank's number.
class IslandWcgRewardView final : public View
{
public:
    explicit IslandWcgRewardView(Game& its) : View(its, "island_rank_reward") {}

    void build() override
    {
        button("ok").onClicked([this] { closeView(); });
    }

    void show(const ViewArgs& args) override
    {
        // The number comes as text because it serves both as the key of the table and as the end
        // of the name's text key, "TC_Section_" and the rank.
        const auto rank = args.as<std::string>();
        const Items& reward = game.device.tables.get<MeritRank>().at(rank).reward;
        part<QERichText>("about").tr("territory_tips5", tr("TC_Section_" + rank));
        list("rewards").show(std::vector(reward.begin(), reward.end()), [](ListRow& cell, const Items::value_type& it) {
            cell.widget<QEIcons>(QEIcons::Options{.tips = true}).show({.id = it.first, .num = it.second}).size(78, 78);
        });
    }
};

// The lords whom the player can challenge, by sections, the strongest first; beside them the ranks that his merit
// leads to.
class IslandWorldChallengeView final : public View
{
public:
    explicit IslandWorldChallengeView(Game& its)
        : View(its, "island_challenge"), challenge_(its.get<WorldChallengeMgr>())
    {
    }

    void build() override
    {
        button("help").onClicked([this] { showRules(game, {"territory_tips7"}); });
        button("more_tries").onClicked([this] { buyTry(); });
        button("refresh").onClicked([this] { sendForOthers(); });
        // The season can still be empty; the window then keeps what it shows until there is one.
        challenge_.season.bind(*this, [this](const std::optional<WorldChallenge>& season) {
            if (season)
                showSeason(*season);
        });
        // The answer and the end of the opening can come in either order. Each sets its own mark
        // and looks at the other's, so the later of the two starts the animation.
        challenge_.look(*this, [this] {
            isFresh_ = true;
            renewInTime();
            if (hasArrived_)
                showObtainMerit();
        });
    }

protected:
    void onScaleOver() override
    {
        hasArrived_ = true;
        if (isFresh_)
            showObtainMerit();
    }

private:
    // A line of the list: a section, or somebody in it.
    struct Line {
        int section = 0;
        // Empty for the heading of a section, which is how showLine tells the two kinds apart.
        std::optional<Challenger> foe;
        // Taken before the sorting, because challenge() gets the place in the season's own list.
        // With medals 5 and 9 the second lord is shown first but keeps index 1.
        int index = 0; // in his section
    };

    const ChallengeRules& rules() const { return challengeRules(game.device.tables); }

    void showSeason(const WorldChallenge& season)
    {
        label("tries").plain(std::to_string(season.can_challenge_num));
        // While a rise in merit waits to be shown, the old number stays, so that it does not jump
        // ahead of the coin.
        label("merit").setNum(challenge_.meritBefore.value_or(season.merit));
        std::vector<Line> lines;
        const auto sections = season.challenge_list.value_or(std::map<int, std::vector<Challenger>>());
        // The map is ordered by section number, so going backwards puts the highest section on
        // top.
        for (auto section = sections.rbegin(); section != sections.rend(); ++section) {
            lines.push_back({section->first});
            // Marks the place after the heading. The sort must begin here: a heading has no foe,
            // and its medals could not be read. Lords with equal medals keep their order.
            const std::size_t first = lines.size();
            for (std::size_t i = 0; i < section->second.size(); ++i)
                lines.push_back({section->first, section->second[i], int(i)});
            std::ranges::stable_sort(lines.begin() + std::ptrdiff_t(first), lines.end(), std::greater(),
                                     [](const Line& line) { return line.foe->medal; });
        }
        list("foes").show(lines, [this](ListRow& row, const Line& line) { showLine(row, line); });
        // Used up at once, so later changes of the same list do not turn the cards again. It comes
        // after the list is filled because the turning works on its rows.
        if (std::exchange(turns_, false))
            turnCards();
        showRanks(season.section_now);

        const std::int64_t price = rules().refresh_price;
        button("refresh")
            .setLabelString(tr("island_other_foes", price))
            .setIsEnabled(season.refresh_num < rules().refresh_num_limit);
        // Kept at 0 if more refreshes are counted than the limit allows.
        label("refreshes").plain(std::to_string(std::max(0, rules().refresh_num_limit - season.refresh_num)));
        part<QECountdown>("renewal").until(game.serverTime, double(season.next_refresh_time),
                                           [this] { renewInTime(); });
        part<QECountdown>("season").format(getAtvTimerStr).until(game.serverTime, double(season.end_time));
    }

    void showLine(ListRow& row, const Line& line)
    {
        const bool isFoe = line.foe.has_value();
        row.size(row.size().width, isFoe ? 78 : 40);
        row.picture("back").picture(isFoe ? "row" : "row_dark");
        row.part<Node>("section").visible(!isFoe);
        row.part<Node>("foe").visible(isFoe);
        if (isFoe)
            return showFoe(row, line);
        // A section that the table does not know leaves both texts as they are.
        if (const auto* section = game.device.tables.get<ChallengeSection>().find(std::to_string(line.section))) {
            row.part<QERichText>("range").tr("territory_tips1", section->num_min, section->num_max);
            row.part<QERichText>("worth").tr("territory_tips2", section->reward);
        }
    }

    void showFoe(ListRow& row, const Line& line)
    {
        const Challenger& foe = *line.foe;
        row.part<QEPlayerHead>("head").show(game, foe, foe.win == 1);
        row.label("name").plain(nameWithWorld(foe.name, foe.uid_w));
        row.label("power").plain(std::to_string(foe.sword));
        row.label("medals").plain(std::to_string(foe.medal));
        row.label("beaten").visible(foe.win == 1);
        row.button("attack").visible(foe.win == 0);
        // Section and index are copied into the closure, since the click comes long after this
        // call and its reference to the line.
        row.button("attack").onClicked(
            [this, section = line.section, index = line.index] { challenge_.challenge(section, index); });
    }

    void showRanks(int now)
    {
        std::vector<std::string> ranks;
        const auto& rows = game.device.tables.get<MeritRank>();
        for (const auto& [rank, row] : rows)
            ranks.push_back(rank);
        // The keys are text, where "10" would come before "9", so they are compared as numbers,
        // the highest first.
        std::ranges::sort(ranks, std::greater(), [](const std::string& rank) { return std::stoi(rank); });
        // The table is held by reference and the current rank by value, as the latter is only a
        // parameter of this call.
        list("ranks").show(ranks, [this, now, &rows](ListRow& row, const std::string& rank) {
            const int number = std::stoi(rank);
            row.picture("back").picture(number == now ? "row_selected" : "row");
            row.label("name").setString("TC_Section_" + rank);
            QELabel& state = row.label("state");
            // With 3 as the current rank, row 3 is marked as his, row 2 as reached, and row 4
            // shows the merit it begins at, such as "500+".
            if (number == now)
                state.setString("castle_nowrRank").color(colorOf("darkorange"));
            else if (number < now)
                state.setString("TC_tips5").color(colorOf("darkgreen"));
            else
                state.plain(fmt::format("{}+", rows.at(rank).num_min)).color(colorOf("brown"));
            row.onClicked([this, rank] { challenge_.openView(WorldChallengeMgr::rewardView, rank); });
        });
    }

    // New challengers turn over one after the other.
    void turnCards()
    {
        // Each row starts 0.1 after the one before and takes 0.2, so the third runs from 0.2 to
        // 0.4. Headings take a turn in this count as well, though their card is hidden.
        constexpr double each = 0.1, half = 0.2;
        double delay = 0;
        for (std::size_t i = 0; i < list("foes").getCounts(); ++i)
            if (ListRow* row = list("foes").getItem(std::to_string(i))) {
                Node& card = row->part<Node>("foe");
                // Flat from the start, so a card stays unseen until its own delay is over.
                card.setScale(1, 0).run(sequence(wait(delay), scaleTo(half, 1, 1)));
                delay += each;
            }
    }

    void buyTry()
    {
        const std::optional<WorldChallenge>& season = challenge_.season.get();
        if (!season)
            return;
        // With no tries left to buy, the player is shown the VIP offer instead of a price.
        if (season->can_buy_num == 0)
            return offerVip(game, *this, "island_tries_vip");
        // A function rather than a finished offer, so that price and remaining tries are read from
        // the season when it is called. It relies on a season being there, which the check above
        // has made sure of.
        const auto offer = [this] {
            const WorldChallenge& now = challenge_.season->value();
            return Spending{.num = int(rules().tryPrice(now.challenge_buy_num)),
                            .tips = tr("TC_tips7", now.can_buy_num),
                            .promptKey = "IslandWorldChallengeViewBuyTimes",
                            .about = now.can_challenge_num};
        };
        spendDiamonds(game, offer, *this, [this] { challenge_.buyTry(); });
    }

    void sendForOthers()
    {
        if (!challenge_.season.get())
            return;
        const auto offer = [this] {
            return Spending{.num = int(rules().refresh_price), // at the most: the server knows whether they are due
                            .tips = "island_ask_foes",
                            .promptKey = "IslandWorldChallengeViewRefresh",
                            .about = challenge_.season->value().next_refresh_time};
        };
        spendDiamonds(game, offer, *this, [this] { renew(); });
    }

    // When the time is up, new challengers are asked for without a question. But only after a fresh answer has said
    // that they are due: before their time they would cost diamonds.
    void renewInTime()
    {
        // The order of the tests matters: the mark is set only when the first two hold, so an
        // early call does not use it up. After that the window renews by itself no second time,
        // while the button still works.
        if (isFresh_ && challenge_.othersAreDue() && !std::exchange(renewed_, true))
            renew();
    }

    void renew()
    {
        // Set before the request goes out, because the season that answers it is drawn by
        // showSeason, which reads the mark. The last callback takes it back, so that some later
        // season does not turn the cards.
        turns_ = true;
        challenge_.renew({ViewChallenge::renew}, *this, {}, [this] { turns_ = false; });
    }

    // What the last victory has brought flies to the rest.
    void showObtainMerit()
    {
        const std::int64_t merit = challenge_.season->value().merit;
        // Taking the old merit out leaves the manager's field empty, so the animation plays once.
        // If none was stored, both numbers are equal and the method ends below. With 120 before
        // and 150 now, the label starts at 120 and the coin flies.
        const std::int64_t before = std::exchange(challenge_.meritBefore, {}).value_or(merit);
        label("merit").setNum(before);
        if (merit <= before)
            return;
        const Sprite& home = picture("merit_icon");
        Sprite& coin = content().add<Sprite>("icon_merit");
        coin.pos(content().size().width / 2, content().size().height / 2).z(10).setScale(1.5f);
        // The number changes when the coin lands, 1.5 after the start: 0.5 of waiting and 1 of
        // flight. The coin then fades and removes itself, so nobody has to keep track of it.
        coin.run(sequence(wait(0.5), together(moveTo(1, home.pos()), scaleTo(1, 0.5f)), call([this, merit] {
                              label("merit").setNum(merit);
                              glitter();
                          }),
                          fadeOut(0.3), removal()));
    }

    // Behind the merit that has just risen.
    void glitter()
    {
        Sprite& icon = picture("merit_icon");
        Node& rays = icon.add<Sprite>("rays_gold").size(110, 110).pos(icon.size().width / 2, icon.size().height / 2);
        // The rays are a child of the icon, and the negative z puts them behind it.
        rays.color(colorOf("orange")).z(-1).setScale(0.2f);
        // Growing takes 0.5, turning 0.8, and the fading ends at 0.4 + 0.4 = 0.8, so the rays are
        // gone from sight just when they are removed.
        rays.run(sequence(together(scaleTo(0.5, 1), rotateBy(0.8, 60), sequence(wait(0.4), fadeOut(0.4))), removal()));
    }

    WorldChallengeMgr& challenge_;
    // Both must be true before the merit is animated; the second also holds back the automatic
    // renewal.
    bool hasArrived_ = false, isFresh_ = false;
    bool turns_ = false;   // the next list comes with a turn of its cards
    bool renewed_ = false; // the time was up while the window was open
};

}

void registerWorldChallenge(Features& features)
{
    features.manager<WorldChallengeMgr>();
    features.view<IslandWorldChallengeView>(WorldChallengeMgr::mainView);
    features.view<IslandWcgRewardView>(WorldChallengeMgr::rewardView);
    // The dot is worked out from the season and watches that same season, so it follows each
    // change. It shows while tries are left, and stays off as long as there is no season.
    features.redDots.push_back(
        {RedDot::OTHER, "rwd_other_isl_wcg_battle",
         [](Game& game) {
             const auto& season = game.get<WorldChallengeMgr>().season.get();
             return Value(season && season->can_challenge_num > 0);
         },
         [](Game& game, RedDotWatch& watch) { watch.on(game.get<WorldChallengeMgr>().season); }});
}

}
