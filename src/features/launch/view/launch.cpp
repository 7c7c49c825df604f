/*
 * Registers the managers, views and red dots of the launch feature, and defines two tabbed windows
 * that share one layout. The new realm's window sorts its tabs by the places that the server has
 * told, then rebuilds them when an activity comes or goes. The races' window takes its tabs from
 * the device's tables and stays as it was built. A tab's red dot is found by its name, so the
 * names given to `addDot` have to be the tab keys.
 */
#include "launch/view/launch.h"

#include "launch/model/invitation_mgr.h"
#include "launch/model/launch_mgr.h"
#include "launch/view/pages.h"
#include "ui/windows/tabbed_window.h"
#include "welfare/model/activity_mgr.h"

namespace vq
{

namespace
{

constexpr auto monthCardTab = "month_card", invitationTab = "Invitation_tips4", codeTab = "activation_code";

// The new realm's window: its month card, friends, each activity that the server offers, and codes.
class NewSvrActMainView final : public TabbedWindow
{
public:
    explicit NewSvrActMainView(Game& its) : TabbedWindow(its, "launch_window"), launch_(its.get<NewServerActivityMgr>())
    {
    }

    void build() override
    {
        setTitleName("word_newServer");
        // Their places are told by the server. What it doesn't speak of stands first.
        std::vector<std::string> keys{monthCardTab,        invitationTab, "lord_lv",      "B1_lv", "D_payment",
                                      "barrier_challenge", "isres_medal", "dungeon_rank", codeTab};
        // Keys with the same place keep the order in which they are written above, because the
        // sort is stable.
        std::ranges::stable_sort(keys, {}, [this](const std::string& key) { return launch_.launches.get(key).place; });
        std::vector<WindowTab> tabs;
        for (const std::string& key : keys)
            tabs.push_back(tabOf(key));
        setTabs(std::move(tabs));
        // Takes whatever a binding passes, so that one function serves both additions and
        // removals. The tabs are handed to a delayed call instead of being rebuilt inside the
        // notification.
        const auto changed = [this](auto&&...) { performWithDelay([this] { updateTabs(); }, 0); };
        launch_.launches.bindAdd(*this, changed);
        launch_.launches.bindRemove(*this, changed);
        // Comes after the bindings, so that activities which the answer adds or removes reach the
        // tabs.
        launch_.updateData();
    }

private:
    WindowTab tabOf(const std::string& key)
    {
        if (key == monthCardTab)
            return {.text = "word_card", .page = monthCardView, .redDots = {{RedDot::REWARD_NEWSERVER, monthCardTab}}};
        if (key == invitationTab)
            return {.text = key, .page = inviteFriendView, .unlock = "INVITE"};
        // The codes have a fixed page but, like the goals, are shown only while the server lists
        // them. The key is captured as a copy, since the list in `build` is gone when `shown` is
        // asked.
        return {.text = key,
                .page = key == codeTab ? codeView : goalPage(key),
                .shown = [this, key] { return launch_.launches.contains(key); },
                .redDots = {{RedDot::REWARD_NEWSERVER, key}}};
    }

    NewServerActivityMgr& launch_;
};

// The races for rewards of which there are only a few, one beside the other.
class OpenActivityView final : public TabbedWindow
{
public:
    explicit OpenActivityView(Game& its) : TabbedWindow(its, "launch_window") {}

    void build() override
    {
        const auto races = racesOf(game.device.tables);
        std::vector<WindowTab> tabs;
        // The dot goes by position and not by the race's id: `tabs.size() + 1` is read before the
        // push, so the first race gets `open_server_1` and the second `open_server_2`.
        for (const auto* race : races)
            tabs.push_back({.text = "news_activity_type_" + race->id,
                            .page = racePage(race->id),
                            .redDots = {{RedDot::REWARD_ACTIVITIES, fmt::format("open_server_{}", tabs.size() + 1)}}});
        setTabs(std::move(tabs));
    }
};

void addDot(Features& features, const char* name, std::function<Value(Game&)> condition,
            std::function<void(Game&, RedDotWatch&)> watch)
{
    features.redDots.push_back({RedDot::REWARD_NEWSERVER, name, std::move(condition), std::move(watch)});
}

}

void registerLaunch(Features& features)
{
    features.manager<NewServerActivityMgr>(true);
    features.manager<ServerStartMgr>(true);
    features.manager<InvitationMgr>();
    features.view<NewSvrActMainView>("app.newServerActivity.view.newSvrActMainView");
    features.view<OpenActivityView>("app.openServerActivity.view.openSvrActivityView");
    for (const auto add : {registerGoals, registerRaces, registerOpeningDays, registerMonthCards, registerInvitations})
        add(features);

    // What waits on these two tabs waits among the activities, too.
    addDot(
        features, "D_payment",
        [](Game& game) -> Value {
            // Once the activity is closed there is no dot, even if one of its steps still waits.
            const Launch paid = game.get<NewServerActivityMgr>().launches.get("D_payment");
            return !paid.isClosed(game.serverTime.now()) && std::ranges::any_of(paid.steps, &ActivityStep::waits);
        },
        [](Game& game, RedDotWatch& watch) { watch.on(game.get<NewServerActivityMgr>().launches); });
    addDot(
        features, monthCardTab,
        [](Game& game) -> Value { return game.get<ActivityMgr>().canGetMonthCardReward(CardKind::normal); },
        [](Game& game, RedDotWatch& watch) {
            // Only the normal card lights this dot. Its state hangs on what was collected and on
            // the card's end, so both are watched.
            const MonthCard& card = game.get<ActivityMgr>().welfare.month_card;
            watch.on(card.is_get).on(card.end_time);
        });
}

}
