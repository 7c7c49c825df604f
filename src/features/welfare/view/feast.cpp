/*
 * Shows the feast page, where stamina is given at two meals a day, and registers it with its
 * manager and red dot. FeastMgr holds the hours and what was eaten; the page redraws when either
 * the meal being served or the set of meals had changes. A tap on the button goes through sitDown,
 * which may ask before the manager sends for the stamina.
 */
#include "core/chance.h"
#include "core/time_text.h"
#include "lord/model/lord_mgr.h"
#include "ui/icons/icon.h"
#include "ui/view.h"
#include "ui/widgets/countdown.h"
#include "ui/windows/message_box.h"
#include "welfare/model/feast_mgr.h"
#include "welfare/view/pages.h"

namespace vq
{

namespace
{

constexpr auto feature = "POWERGIVING";

// "12:00", as the player's own clock shows it then.
std::string hourText(std::int64_t moment)
{
    // Cuts "12:00:00" to "12:00".
    constexpr std::size_t withoutSeconds = 5;
    return getTimeString(static_cast<double>(moment), TimeForm::clock).substr(0, withoutSeconds);
}

// The cook, her table, the hours at which she serves, and how long it is until she does or until she clears the table.
class PowerView final : public View
{
public:
    explicit PowerView(Game& its) : View(its, "feast"), mgr_(its.get<FeastMgr>()) {}

    void build() override
    {
        fitInto(label("what").tr("POWERGIVING_tips3", feastStamina), {380, 50});
        part<QEIcons>("brings").show({.id = "P", .num = feastStamina});
        button("eat").onClicked([this] { sitDown(); });
        const std::vector<int> meals{1, 2};
        // The rows stand for the meals by number, 1 and 2, and showHour refreshes them, so
        // showMeal reads the manager anew at each drawing.
        list("meals").show(meals, [this](ListRow& row, const int& meal) { showMeal(row, meal); });
        mgr_.served.bind(*this, [this](int) { showHour(); });
        mgr_.had.bindUpdateTo(*this, [this] { showHour(); });
        speak(2);
    }

private:
    void showMeal(ListRow& row, int meal)
    {
        const FeastTimes& times = mgr_.times;
        const bool isServed = mgr_.served == meal;
        // Stands out only while it is served and not yet eaten; once eaten, it falls back to the
        // plain row and gets a tick.
        row.picture("back").picture(isServed && !mgr_.had.contains(meal) ? "row_selected" : "row");
        row.picture("sign").picture(mgr_.had.contains(meal) ? "tick" : "icon_clock").size(26, 26);
        row.label("hours").plain(
            tr("feast_hours", hourText(meal == 1 ? times.s1 : times.s2), hourText(meal == 1 ? times.e1 : times.e2)));
    }

    // Brings the button, both rows, the caption and the countdown into line with the manager.
    // While a meal waits, the time runs to its end, otherwise to the beginning of the next; with
    // no hour to count to, caption and countdown are hidden.
    void showHour()
    {
        const FeastHour hour = mgr_.hour();
        const bool waits = mgr_.dailyPowerRedDot();
        button("eat").setIsEnabled(waits);
        list("meals").refresh();
        label("caption").setString(waits ? "POWERGIVING_tips2" : "POWERGIVING_tips4").visible(hour.until > 0);
        part<Node>("left").visible(hour.until > 0);
        if (hour.until > 0)
            part<QECountdown>("left").until(game.serverTime, static_cast<double>(waits ? hour.until : hour.begins));
    }

    void sitDown()
    {
        // Reaching the limit exactly is asked about too: with a limit of 200 and 50 from the meal,
        // 149 goes straight through and 150 asks.
        const int power = game.get<UserLordMgr>().lord.power;
        if (power + feastStamina < staminaRule(game.device.tables).power_max)
            return mgr_.getDailyStamina();
        askToConfirm(game,
                     {.text = tr("feast_full", feastStamina),
                      .type = MsgBoxType::eQuery,
                      .promptKey = "get_stamina_activity_prompt"},
                     *this, [this] { mgr_.getDailyStamina(); });
    }

    // She says something, keeps silent for a while, and says something else.
    void speak(int notice)
    {
        constexpr double fade = 0.5, pause = 4;
        Node& speech = part<Node>("speech");
        fitInto(label("says").setString(fmt::format("POWERGIVING_Notice_tips{}", notice)), {300, 44});
        // Each round takes 0.5 + 4 + 0.5 + 4 = 9 seconds and ends by calling speak again. The text
        // is replaced while the speech is invisible, so nobody sees it jump.
        speech.opacity(0).run(
            sequence(fadeIn(fade), wait(pause), fadeOut(fade), wait(pause), call([this] { speak(anyFrom(1, 3)); })));
    }

    FeastMgr& mgr_;
};

}

void registerFeast(Features& features)
{
    features.manager<FeastMgr>(true);
    features.view<PowerView>("app.Activity.view.PowerView");
    features.redDots.push_back({RedDot::REWARD_COM, "rwd_com_daily_stamina",
                                [](Game& game) -> Value {
                                    // A locked feature gives no dot, even while a meal is being
                                    // served.
                                    return game.unlocks.whyLocked(feature).empty() &&
                                           game.get<FeastMgr>().dailyPowerRedDot();
                                },
                                [](Game& game, RedDotWatch& watch) {
                                    const FeastMgr& mgr = game.get<FeastMgr>();
                                    // Lists what the answer above rests on; a change in a meal or
                                    // in the lord's level has it worked out again.
                                    watch.on(mgr.served).on(mgr.had).on(UserLordMgr::LORD_LVUP);
                                }});
}

}
