/*
 * Tells the player of an attack on his island, asks what he thinks of the game, and announces new
 * research when the institute reaches a certain level. registerCityNotices makes both windows
 * known by name and adds listenInCity to the scenes. From there, entering the city leads to
 * judgeIsFirst, which decides whether the question is put. Its answers go to the server and into
 * local data, where judgeIsFirst looks before it opens the window again.
 */
#include "city/rules/attack_log.h"
#include "city/view/dialogs/dialog.h"
#include "core/time_text.h"
#include "game/game_scene.h"
#include "game/plot_event.h"
#include "game/scene_ids.h"
#include "ui/icons/icon.h"
#include "ui/icons/player_head.h"
#include "ui/named.h"
#include "ui/notices/float_msg.h"
#include "ui/widgets/rich_text.h"

namespace vq
{

namespace
{

constexpr const char* evaluateView = "app.city.view.EvaluateView";

// Who has attacked the player's island, and what he has carried off. Only the journal knows how it went, whether a mine
// is lost, and who else has come. It is opened with the attack.
class AttacedTipView final : public View
{
public:
    explicit AttacedTipView(Game& its) : View(its, "island_attacked") {}

    void show(const ViewArgs& args) override
    {
        const auto attack = args.as<IslandAttack>();
        const bool hasCost = attack.hasCost();
        // An attack without a known attacker is shown with the defaults of an empty Attacker.
        const Attacker who = attack.offensive.value_or(Attacker());
        const std::string name = tr("city_at_level", who.name, who.lv);
        part<QEPlayerHead>("head").show(game, who);
        label("name").plain(name);
        label("guild").plain(who.group_name.empty() ? "" : named("word_guild", who.group_name));
        part<QEPower>("power").show(who.sword);
        // The first case that holds wins: something taken outranks a mere cost, and a cost
        // outranks the plain news of an attack.
        part<QERichText>("report").tr(attack.taken().first > 0 ? "allianceBattle_tips65"
                                      : hasCost                ? "island_battle_lost"
                                                               : "island_was_attacked",
                                      name);
        label("lost").visible(hasCost);
        button("journal").onClicked([this] {
            game.routes.goTo("res_island_journal");
            closeView();
        });
        button("ok").onClicked([this] { closeView(); });
        part<Node>("protected").visible(attack.is_world_protect == 1);

        using Loss = std::pair<std::string, std::int64_t>;
        std::vector<Loss> losses(attack.res.begin(), attack.res.end());
        // Moves the medals to the end and keeps the order of the rest: a, medals, b becomes a, b,
        // medals.
        std::ranges::stable_partition(losses, [](const Loss& loss) { return loss.first != IslandAttack::medals; });
        list("losses").show(losses, [](ListRow& cell, const Loss& loss) {
            cell.picture("icon")
                .picture(loss.first == IslandAttack::medals ? "medal_logo" : loss.first + "_80_80")
                .size(40, 40);
            // The sign is put in front by hand, so a loss stored as 500 or as -500 reads the same.
            cell.label("amount").plain("-" + convertNumber(double(std::abs(loss.second))));
        });
    }
};

// An answer counts for this version of the program.
std::string answerKey(const Game& game)
{
    // A version of 7 would give "haveEvaluated7"; with the next version the key is unset, and the
    // question may come again.
    return "haveEvaluated" + textOf(game.device.config.PKG_VERSION);
}

// Asks whether the player likes the game, and who does for his stars. Four or five lead to the store.
class EvaluateView final : public View
{
public:
    explicit EvaluateView(Game& its) : View(its, "evaluate") {}

    void build() override
    {
        button("like").onClicked([this] { askForStars(); });
        button("other").onClicked([this] { leaveWith(Answer::dislikes); });
        for (int stars = 1; stars <= mostStars; ++stars)
            picture(fmt::format("star{}", stars)).onClick([this, stars](const Touch&) { rate(stars); });
    }

private:
    // Sent to the server as numbers, 1 to 4 in this order, so a new answer belongs at the end.
    enum class Answer { likes = 1, dislikes, rates, later };
    static constexpr int mostStars = 5, goodStars = 4;

    void send(Answer answer)
    {
        game.get<CityMgr>().sendEvaluateGameToServer(int(answer));
        // Any answer sets the mark, "later" included, so judgeIsFirst won't open the window again
        // for this version.
        game.device.local.writeDataByInt(answerKey(game), 1);
    }

    void leaveWith(Answer answer)
    {
        send(answer);
        closeView();
    }

    void askForStars()
    {
        // Sent before the stars are shown: the answer counts even if no star is ever tapped.
        send(Answer::likes);
        label("question").tr("evaluate_good");
        button("like").visible(false);
        part<Node>("stars").visible(true);
        // The button that meant "dislikes" now means "later"; both its text and its handler have
        // to change together.
        button("other").setLabelString("evaluate_later").onClicked([this] { leaveWith(Answer::later); });
    }

    void rate(int stars)
    {
        for (int star = 1; star <= stars; ++star)
            picture(fmt::format("star{}", star)).picture("star").size(52, 52);
        // The window stays for another 0.4 so that the stars can be seen; without this a second
        // tap could rate again meanwhile.
        part<Node>("stars").enableTouch(false);
        performWithDelay([this] { closeView(); }, 0.4);
        // Three stars end here with thanks, and the number of stars isn't sent; four go on to the
        // store.
        if (stars < goodStars)
            return game.prompts->showMsg("evaluate_thanks");
        send(Answer::rates);
        game.device.platform->goToGoogleMarket();
    }
};

// A seasoned lord whose build comes from a store is asked once a day at most, until he has answered.
void judgeIsFirst(Game& game)
{
    constexpr int seasonedFrom = 30;
    constexpr auto askedOn = "OPEN_DATE_EVALUATE";
    LocalData& local = game.device.local;
    const std::string channel = game.device.platform->channelType();
    const std::string today = getTimeString(game.device.clock.now(), TimeForm::date);
    // Each of these ends the matter before the date is written, so a lord who reaches level 30
    // today can still be asked today.
    if (channel == "QQ" || channel == "Russia" || game.get<CityMgr>().town().lordLv < seasonedFrom ||
        local.getData(askedOn) == today)
        return;
    // Written before the last check, so the day counts as used even when the window doesn't open.
    local.writeData(askedOn, today);
    local.writeData("OPEN_ACCOUNT_EVALUATE", "haveEvaluated");
    if (game.device.platform->hasStorePage() && local.getDataByInt(answerKey(game)) == 0)
        game.scenes.openSeq(evaluateView);
}

void listenInCity(GameScene& scene)
{
    constexpr int newResearchAt = 15;
    Game& game = scene.game;
    game.events.addTaskListener(scene, PlotEvent::EnterCity, [&game](const TaskEvent&) { judgeIsFirst(game); });
    game.events.addTaskListener(scene, CityEvent::BUILDING_LVUP, [&game, &scene](const TaskEvent& risen) {
        // This listener is added in scenes other than the city too, hence the check of the place.
        // The level must be exactly 15: a rise to 14 or 16 shows nothing.
        if (isTown(game.unlocks.placeOf(scene.getSceneId())) &&
            risen.event.get<std::string>("building") == BuildId::institute &&
            risen.event.get<int>("lv") == newResearchAt)
            showFloatMsg(game, {.text1 = "Interface_Unlock_tips1"}, game);
    });
}

}

void registerCityNotices(Features& features)
{
    features.view<AttacedTipView>("app.city.view.AttacedTipView");
    features.view<EvaluateView>(evaluateView);
    features.inEveryScene.push_back(listenInCity);
}

}
