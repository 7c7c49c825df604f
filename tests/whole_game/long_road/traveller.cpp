#include "traveller.h"

#include "battle/model/battle_args.h"
#include "battle/model/battle_run.h"
#include "battle/model/battle_set_mgr.h"
#include "campaign/rules/campaign.h"
#include "festival/model/theme_mgr.h"
#include "formation/rules/formation_use.h"
#include "game/plot_event.h"
#include "guild_war/model/war_mgr.h"
#include "lord/model/lord_mgr.h"
#include "server/engine/dice.h"
#include "shop/rules/shop.h"

namespace vq
{

namespace
{

// What it takes him to find the next button.
constexpr double secondsADeed = 3;
// In which the server answers. Were it longer, client and server would race for the next second.
constexpr double instant = 1.0 / (1 << 20);

// Messages and questions are only written down, and their callbacks are dropped, so a question is
// never answered. The list belongs to the Traveller, who must outlive this.
class Listener final : public Prompts
{
public:
    explicit Listener(std::vector<std::string>& told) : told_(told) {}

    void showMsg(const std::string& text) override { told_.push_back(text); }
    void tell(const std::string& text, std::function<void()>) override { told_.push_back(text); }
    void ask(const std::string& text, std::function<void()>, std::function<void()>) override { told_.push_back(text); }
    void showLoading(bool) override {}

private:
    std::vector<std::string>& told_;
};

class EmptyWindow final : public BaseView
{
public:
    using BaseView::BaseView;

    // Closing is put off with a delay of 0 and not done within show, so that whoever opened the
    // window can finish first.
    void show(const ViewArgs&) override
    {
        performWithDelay([this] { closeView(); }, 0);
    }
};

class BareCity final : public BaseScene
{
public:
    BareCity(Game& its, const ViewArgs&) : BaseScene(its, User::cityScene) {}

    void onEnter() override
    {
        BaseScene::onEnter();
        // Sent after the base has entered, for those who wait for the city to be entered.
        game.events.dispatchEvent({PlotEvent::EnterCity});
    }
};

class BareField final : public BaseScene
{
public:
    BareField(Game& its, const ViewArgs&) : BaseScene(its, GuildWarMgr::SCENE) {}
};

// Fought as by a player who has switched on the automatic skills.
class UnseenBattle final : public BaseScene
{
public:
    UnseenBattle(Game& its, const ViewArgs& args) : BaseScene(its, battleScene)
    {
        // The arguments are copied into the callback, since it runs after the constructor has
        // returned.
        performWithDelay([this, battle = args.as<BattleArgs>()] { fight(battle); }, 0);
    }

private:
    void fight(const BattleArgs& battle)
    {
        sim::BattleStartData start = sim::readStartData(battle.start);
        start.battleType = battle.type;
        BattleRun run(game.get<BattleSetMgr>().tables(), std::move(start), {});
        run.autoFight = true;
        // The whole battle is fought within this one call, step by step, so no time passes in the
        // world outside. The loop has no limit of its own and relies on the battle coming to an
        // end.
        while (!run.state().over)
            run.update(1);
        battle.ended({run.state().statistics});
    }
};

}

// The order matters. All views become empty windows first, and only then do the formation views
// get one that makes a formation, or they would be overwritten. The dice are loaded before
// entering, so that the draws made on entry follow the seed as well.
Traveller::Traveller(std::uint64_t seed)
{
    Features& features = visit.features;
    features.prompts = [this](Game&) { return std::make_unique<Listener>(told_); };
    for (auto& [path, make] : features.views)
        make = [](Game& game) { return std::make_unique<EmptyWindow>(game); };
    for (const auto& [path, use] : visit.device().tables.get<FormationUse>())
        features.views[path] = [this](Game& game) { return makeHastyFormation(*this, game); };
    for (const char* shown : {User::cityScene, GuildWarMgr::SCENE, battleScene})
        features.scenes.erase(shown);
    features.scene<BareCity>(User::cityScene);
    features.scene<BareField>(GuildWarMgr::SCENE);
    features.scene<UnseenBattle>(battleScene);
    visit.configure(Value::object());
    server::loadDice(seed);
    visit.enter();
    // Records what he starts with as the base for later comparison. The accounts are cleared
    // afterwards, or his first wealth would stand there as earned.
    reckon("");
    accounts.clear();
}

// Each part must be covered, and having exactly enough will do. An empty price can always be paid.
bool Traveller::canPay(const Items& price)
{
    return std::ranges::all_of(price, [this](const auto& part) { return me().count(part.first) >= part.second; });
}

// For requests that report back by a callback. Both asker and done live only as long as this call,
// so then must not be called after it has returned.
void Traveller::act(const std::string& what, FunctionRef<void(Owner&, Then)> start)
{
    Owner asker;
    bool done = false;
    act(
        what, [&] { start(asker, [&done] { done = true; }); }, [&] { return done; });
}

// Waits 3 seconds at least once before it asks, and up to ten times, which makes 30 seconds; then
// it throws.
void Traveller::await(const std::string& what, FunctionRef<bool()> holds)
{
    constexpr int mostFrames = 10;
    int frames = 0;
    do {
        if (++frames > mostFrames)
            throw std::runtime_error(fmt::format("nothing came of \"{}\"; he was told {}", what, Value(told_).dump()));
        visit.pass(secondsADeed);
    } while (!holds());
}

void Traveller::act(const std::string& what, FunctionRef<void()> start, FunctionRef<bool()> shows)
{
    // The first word names the account: "buy sword" is booked under "buy". A label without a space
    // is used whole.
    const std::string deed = what.substr(0, what.find(' '));
    // What changed since the last deed, such as income over time, is booked under "time", so that
    // it isn't credited to this one.
    reckon("time");
    told_.clear();
    start();
    visit.pass(instant);
    await(what, shows);
    ++deeds[deed], ++deedsInAll;
    reckon(deed);
}

// What has changed since the last time is put down to this deed.
void Traveller::reckon(const std::string& deed)
{
    // Gathers everything that is counted into one map. A coin found in several places is entered
    // under the same key and so counted once.
    const auto& purse = game().user.actorInfo.user_info.score;
    Items now(purse.begin(), purse.end());
    now["experience"] = get<UserLordMgr>().lord.exp;
    now[RAID_ID] = me().count(RAID_ID);
    for (const auto& [key, shop] : me().table<ShopRow>())
        for (const std::string& coin : shop.purses())
            now[coin] = me().count(coin);
    for (const auto& [coin, held] : get<ThemeActivityMgr>().festival.state.coins)
        now[coin] = held;
    // From 500 to 650 books 150 as earned by this deed; from 500 to 420 adds 80 to what was spent,
    // which isn't split by deed. An id not seen before starts from 0, so all of it counts as
    // earned.
    for (const auto& [id, held] : now)
        if (const std::int64_t more = held - wealth_[id]; more > 0)
            accounts[id].earned[deed] += more;
        else
            accounts[id].spent -= more;
    wealth_ = std::move(now);
}

}
