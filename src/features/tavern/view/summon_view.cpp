/*
 * Lets the player choose a summon, asks before diamonds are spent, and plays the cards that the
 * answer brings. ask checks the phase, the obstacles and the price, send makes the request, and
 * changeViewToShow runs the show, at whose end the card table's callback leads to the result.
 * enter arranges panels, arrows and shades for a phase and reads lastType_ for the buttons that
 * summon again, so lastType_ has to be set before it. refreshView is bound to the allowance and
 * keeps prices, waiting times and the number of draws up to date.
 */
#include "city/model/city_mgr.h"
#include "city/model/city_signs.h"
#include "city/view/map/city_view.h"
#include "hero/view/look.h"
#include "overlay/model/ui_mgr.h"
#include "scene/effects.h"
#include "scene/particles.h"
#include "tavern/model/summon_mgr.h"
#include "tavern/view/card_table.h"
#include "tavern/view/tavern.h"
#include "ui/named.h"
#include "ui/view.h"
#include "ui/widgets/cost_row.h"
#include "ui/widgets/countdown.h"
#include "ui/windows/spend_diamonds.h"

namespace vq
{

namespace
{

using enum SummonType;

struct Offer {
    SummonType type;
    std::string button;
    // Null for an offer that registers no control.
    const char* controlId = nullptr;
};
const Offer offers[] = {{ONE, "gold_one", "btn_tavern_gold_one"},
                        {TEN, "gold_ten"},
                        {ONE_TOP, "top_one", "btn_tavern_diamond_one"},
                        {TEN_TOP, "top_ten"}};

constexpr int slideTag = 1;
constexpr double slideTime = 0.5;
constexpr Vec2 tavernInShow{0.5f, 0.3f}; // in parts of the screen

// The tavern between its two offers, for gold and for diamonds. A summon clears the stage: night falls, the tavern
// blazes, and the cards fly out of it. Then the player summons again, or returns to the offers.
class SummonView final : public View
{
public:
    explicit SummonView(Game& its) : View(its, "summon"), summons_(its.get<SummonMgr>()) {}

    void build() override
    {
        stopTouches();
        connectPurses();
        for (const Offer& offer : offers) {
            // The handler keeps a reference to the entry, which is fine because offers lives as
            // long as the program.
            button(offer.button).onClicked([this, &offer] { ask(offer.type, false); });
            if (offer.controlId)
                game.controls.registerControlID(offer.controlId, {.ctrl = &button(offer.button)});
        }
        button("gold_prizes").onClicked([this] { summons_.openView(prizeListView, false); });
        button("top_prizes").onClicked([this] { summons_.openView(prizeListView, true); });
        button("close").onClicked([this] { closeView(); });
        button("return").onClicked([this] { changeViewBack(); });
        onKey([this](const std::string& key) { return key == "back" && leave(); });
        // Both repeat the last summon; enter shows just the one for its currency.
        for (const char* again : {"gold_again", "top_again"})
            button(again).onClicked([this] { ask(lastType_, true); });
        for (const char* rays : {"gold_rays", "top_rays"})
            picture(rays).glowing(true).run(forever(rotateBy(24, 360)));
        summons_.allowance.bind(*this, [this](const auto&) { refreshView(); });
    }

protected:
    void onEnter() override
    {
        View::onEnter();
        overlayHidden_ = game.get<CommunicateUIMgr>().hide();
        summons_.requestSummonView();
        lookAtTavern(false);
        // The panels start outside the screen, so that enter has a way to slide them in.
        part<Node>("gold").pos(awayOf("gold"));
        part<Node>("top").pos(awayOf("top"));
        enter(Phase::offers);
    }

    void onExit() override
    {
        // Gives up the hold taken in onEnter, so the overlay is hidden only while this view is on
        // stage.
        overlayHidden_ = {};
        View::onExit();
    }

    bool onCloseView() override
    {
        // The view can close in the middle of the show, before the step that lowers this sign has
        // run.
        game.get<CitySigns>().topSummon.raise(false);
        if (CityView* map = CityView::current(game))
            map->lookAt(map->getLookAt(), {.seconds = 0.3, .scale = CityView::DEF_SCALE});
        return false;
    }

    void onResize() override
    {
        View::onResize();
        // All places follow from the size, so the current phase is entered again. As the phase
        // stays the same, the cards on the table survive.
        if (stage())
            enter(phase_);
    }

private:
    // The normal way is from offers to show to result, and from there back to offers or into the
    // next show.
    enum class Phase { offers, show, result };

    void connectPurses()
    {
        bindHeld(game, *this, "G", [this](std::int64_t held) { label("gold_held").plain(convertNumber(held)); });
        bindHeld(game, *this, "D", [this](std::int64_t held) { label("diamonds_held").plain(std::to_string(held)); });
        button("more_gold").onClicked([this] { game.get<CityMgr>().openLackResView("G"); });
        button("more_diamonds").onClicked([this] { game.routes.goTo("payDiamond"); });
    }

    void refreshView()
    {
        const std::optional<SummonAllowance>& left = summons_.allowance;
        for (const Offer& offer : offers)
            button(offer.button).setIsEnabled(left.has_value()).setLabelString(priceText(offer.type));
        // Only the button that matches the last summon is visible, so only that one needs its
        // price.
        button(bolTopSummon(lastType_) ? "top_again" : "gold_again").setLabelString(priceText(lastType_));
        if (!left)
            return;
        label("gold_left").plain(named("pub_tips4", summons_.getCurSummonNum()));
        for (const auto& [type, name] : {std::pair(ONE, "gold_wait"), std::pair(ONE_TOP, "top_wait")}) {
            const auto at = left->freeAt(type);
            // The countdown runs only while a free summon is still to come. Once it is free, the
            // other part takes its place; with no time known, the countdown stays hidden.
            part<QECountdown>(name).until(game.serverTime, at.value_or(0)).visible(at && !summons_.isFree(type));
            part<Node>(std::string(name) + "_over").visible(summons_.isFree(type));
        }
    }

    std::string priceText(SummonType type) const
    {
        if (!summons_.isFree(type))
            return std::to_string(priceOf(game.device.tables, type).cost_num);
        const std::string free = tr("word_freeofcharge");
        // One summon for gold can be free several times, so the number left is added, as in "free
        // (3)". The allowance is read only after isFree has agreed, since refreshView also asks
        // for prices before there is one.
        return type == ONE ? fmt::format("{} ({})", free, summons_.allowance.get()->goldFree) : free;
    }

    void ask(SummonType type, bool again)
    {
        // The panels remain in the view while they slide, so a late tap can still reach a button.
        // Offers count only in their own phase, "again" only at the result; during the show
        // neither does.
        if (phase_ != (again ? Phase::result : Phase::offers))
            return;
        if (const char* obstacle = summons_.obstacleTo(type))
            return game.prompts->showMsg(obstacle);
        if (again && type == ONE && !summons_.isFree(type) && summons_.getCurSummonNum() == 0)
            return game.prompts->showMsg("msg_code_233"); // the server would only say so, too
        // Gold and free summons go out at once; what is left costs diamonds and needs a question
        // first.
        if (!bolTopSummon(type) || summons_.isFree(type))
            return send(type);
        // The question for one hero has separate keys for the first summon and for another one,
        // while ten share a single key in both cases.
        const char* singleKey = again ? "resummon_one_handler" : "summonOne_diamond_prompt_key";
        // Passed on as a function and not as a value, so that price and allowance are read when it
        // is called.
        const auto offer = [this, type, singleKey] {
            return Spending{.num = priceOf(game.device.tables, type).cost_num,
                            .tips = type == TEN_TOP ? "pub_ask_ten" : "pub_ask_one",
                            .promptKey = type == TEN_TOP ? "summonTen_diamond_prompt_key" : singleKey,
                            .about = summons_.isFree(type)};
        };
        spendDiamonds(game, offer, *this, [this, type] { send(type); });
    }

    // Nothing moves before the answer, so a refusal leaves all as it was.
    void send(SummonType type)
    {
        // A second tap while the answer is on its way sends nothing, or the player would pay
        // twice.
        if (!summons_.requestSummon.waiting())
            summons_.requestSummon({type}, *this, [this, type](const Drawn& drawn) { changeViewToShow(type, drawn); });
    }

    void changeViewToShow(SummonType type, const Drawn& drawn)
    {
        // Comes first: refreshView, enter, gatherLight and addSummonResult all read it to tell
        // gold from diamonds.
        lastType_ = type;
        refreshView();
        // Clears the cards of the summon before, so it has to come before anything new is put on
        // the table.
        enter(Phase::show);
        loadHeroes(drawn.prizes());
        game.device.music.playEffect("Lottery_Start");
        lookAtTavern(true);
        Node& table = part<Node>("table");
        // The camera needs 0.6 seconds to come close, and the light starts at 0.7. The cards
        // follow at 0.7 + 1.6 = 2.3, when the glow has swelled for 1.5 seconds and is just
        // bursting.
        table.run(sequence(wait(0.7), call([this] { game.get<CitySigns>().topSummon.raise(true); }),
                           call([this] { gatherLight(); }), wait(1.6), call([this, prizes = drawn.prizes()] {
                               game.get<CitySigns>().topSummon.raise(false);
                               addSummonResult(prizes);
                           })));
    }

    // The show gives those who are coming the time to dress.
    void loadHeroes(const std::vector<Prize>& prizes)
    {
        std::vector<std::string> figures;
        // Items have no figure to load, so a summon that brings only items loads nothing.
        for (const Prize& prize : prizes)
            if (const std::string hero = heroIn(game.device.tables, prize); !hero.empty())
                figures.push_back(largeModelOf(hero));
        if (!figures.empty())
            Pictures::current().preload(*this, figures, [](int, int) {});
    }

    // Counted from the middle of the screen, where the table stands: a height of 640 gives (0.3 -
    // 0.5) * 640 + 40 = -88. It shares tavernInShow with lookAtTavern, so that light and cards
    // come out of the building and not from beside it.
    Vec2 tavernSpot() const { return {0, (tavernInShow.y - 0.5f) * size().height + 40}; }

    // A glow swells in the tavern until it bursts.
    void gatherLight()
    {
        Node& table = part<Node>("table");
        // The glow removes itself after the burst and leaves only the cards on the table.
        table.add<Sprite>("glow")
            .glowing(true)
            .color(rgb(bolTopSummon(lastType_) ? 0xd8a0ff : 0xffd070))
            .pos(tavernSpot())
            .setScale(0)
            .run(sequence(ease(Ease::powerIn, scaleTo(1.5, 4)), together(scaleTo(0.4, 24), fadeOut(0.4)), removal()));
        table.add<Particles>("summon_rise").pos(tavernSpot()).size(220, 60);
    }

    void addSummonResult(const std::vector<Prize>& prizes)
    {
        picture("shade").run(fadeTo(0.6, 170), slideTag);
        part<Node>("table").add<CardTable>(game, prizes, bolTopSummon(lastType_), tavernSpot(), [this] {
            // Runs after the last card and its reveal, and only now can the player return or
            // summon again.
            enter(Phase::result);
            game.stage.keepToThis(part<Node>("again")); // who taps on to hurry the cards doesn't mean to pay for more
            game.controls.registerControlID("btn_tavern_close", {.ctrl = &button("return")});
        });
    }

    // What the phone's back key does: the same as the arrow that is there. The show goes on to its end.
    bool leave()
    {
        if (phase_ == Phase::offers)
            closeView();
        else if (phase_ == Phase::result)
            changeViewBack();
        return true;
    }

    void changeViewBack()
    {
        // Changing the phase also takes the cards off the table.
        enter(Phase::offers);
        lookAtTavern(false);
        game.controls.registerControlID("btn_summon_close", {.ctrl = &button("close")});
    }

    // Puts every part where a phase has it.
    void enter(Phase phase)
    {
        const bool choosing = phase == Phase::offers, over = phase == Phase::result;
        // The cards go when a new show starts or the offers return. They stay for the result,
        // which still shows them, and when a resize enters the same phase again.
        if (std::exchange(phase_, phase) != phase && !over)
            part<Node>("table").removeAllChildren();
        for (const char* panel : {"gold", "top"})
            slide(panel, choosing ? homeOf(panel) : awayOf(panel));
        // The bar hangs at the upper edge and moves 80 above it, out of sight, for the show.
        slide("bar", {size().width / 2, size().height + (phase == Phase::show ? 80 : 0)});
        picture("dusk").run(fadeTo(choosing ? 0.3 : 1.2, choosing ? 130 : 255), slideTag);
        // addSummonResult has darkened the shade behind the cards, so it stays for the result and
        // fades in the other phases.
        if (!over)
            picture("shade").run(fadeOut(0.3), slideTag);
        button("close").visible(choosing);
        button("return").visible(over);
        part<Node>("again").visible(over);
        button("gold_again").visible(!bolTopSummon(lastType_));
        button("top_again").visible(bolTopSummon(lastType_));
        // The caption follows the number of draws and not the currency, unlike the two buttons
        // above.
        label("again_caption").tr(drawsOf(lastType_) == 1 ? "pub_again" : "pub_tenTimes");
    }

    Vec2 homeOf(std::string_view panel) const
    {
        // With a screen of 960 by 640 the panel for gold stands at (177.6, 282) and the one for
        // diamonds at (782.4, 282). awayOf keeps the height, so the panels slide level.
        return {size().width * (panel == "gold" ? 0.185f : 0.815f), size().height / 2 - 38};
    }
    Vec2 awayOf(std::string_view panel) const { return {panel == "gold" ? -200 : size().width + 200, homeOf(panel).y}; }
    void slide(std::string_view name, Vec2 to)
    {
        part<Node>(name).run(ease(Ease::sineOut, moveTo(slideTime, to)), slideTag);
    }

    void lookAtTavern(bool close)
    {
        CityView* map = CityView::current(game);
        // Without a city on the scene, or a tavern in the town, the camera stays where it is and
        // the window works all the same.
        if (const int slot = game.get<CityMgr>().town().slotOf(BuildId::tavern); map && slot != 0)
            map->lookAt(map->middleOf(slot), {.seconds = close ? 0.6 : 0.3,
                                              .scale = close ? 1.5f : 1,
                                              .screen = close ? tavernInShow : Vec2{0.5f, 0.42f},
                                              .force = true});
    }

    SummonMgr& summons_;
    Phase phase_ = Phase::offers;
    SummonType lastType_ = ONE;
    Hold overlayHidden_;
};

}

void registerTavern(Features& features)
{
    features.manager<SummonMgr>(true);
    features.view<SummonView>(summonView);
    registerPrizeList(features);
    registerReveal(features);
}

}
