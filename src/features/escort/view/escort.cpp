/*
 * Shows the road as a map wider than the screen, with the laden cart near its beginning and a
 * panel on the UI layer. The scene is built once, in its constructor; from then on the panel
 * follows the manager's view, and a new answer is written into the same labels and countdowns. The
 * registered target goes through the manager's enter(), so the server is asked before the scene is
 * entered.
 */
#include "escort/view/escort.h"

#include "campaign/view/campaign.h"
#include "campaign/view/scenery.h"
#include "chat/model/chat_mgr.h"
#include "escort/model/escort_mgr.h"
#include "game/game_scene.h"
#include "hub/rules/people.h"
#include "lord/model/lord_mgr.h"
#include "scene/figure.h"
#include "ui/maps/pan_map.h"
#include "ui/view.h"
#include "ui/widgets/countdown.h"
#include "vip/rules/vip.h"
#include "walking/model/camelot_mgr.h"
#include "walking/view/camelot_actor.h"

namespace vq
{

namespace
{

constexpr Size roadSize{7000, 768};
constexpr Vec2 cartPlace{500, 200}, chestPlace{-56, 96}; // the chest is strapped onto the roof
// The first number is the key in the NPC table and also makes up the text keys, such as
// npc_name_10010.
constexpr std::pair<int, Vec2> people[] = {{10010, {119, 309}}, {10013, {6682, 366}}};

// The road from one end of the land to the other, with the two who know about it, the player's laden cart, and a panel
// that tells how his escorts stand.
class EscortTreasureScene final : public GameScene
{
public:
    // The manager and the map have to be there before the body runs: the steps below put their
    // figures on map_, and the panel binds to escort_.
    explicit EscortTreasureScene(Game& its, const ViewArgs&)
        : GameScene(its, EscortTreasureMgr::scene), escort_(its.get<EscortTreasureMgr>()),
          map_(add<PanMap>(PanMap::Options{.size = roadSize}))
    {
        paint();
        for (const auto& [id, place] : people)
            addPerson(id, place);
        addCart();
        addPanel();
        addNetStateIcon(game.get<ChatMgr>().ping());
        map_.lookAt({cartPlace.x, roadSize.height / 2}); // the panel would hide who stands at the road's beginning
    }

private:
    void paint()
    {
        // The road passes through cartPlace, so the cart stands on it wherever that is moved. Its
        // ends lie 40 units beyond the map on both sides, so that it doesn't stop short of the
        // edge. The clearings are plain numbers around the cart and the two people: whoever moves
        // those has to move these as well.
        Scenery::Plan plan{.size = roadSize,
                           .horizon = 590,
                           .road = {{-40, 300}, cartPlace, {1900, 320}, {3400, 190}, {5200, 340}, {7040, 260}},
                           .clearings = {{330, 180, 420, 130}, {60, 290, 130, 150}, {6620, 350, 130, 150}},
                           .scale = 0.62f,
                           .seed = 22};
        // The lands are set at 500, 2000, 3500, 5000 and 6500, all within the road's 7000. A sixth
        // at this distance would be at 8000, off the map.
        float x = 500;
        for (const char* land : {"meadow", "forest", "hills", "desert", "orchard"}) {
            plan.regions.push_back({&game.device.tables.get<Land>().at(land), x});
            x += 1500;
        }
        map_.add<Scenery>(plan);
    }

    void addPerson(int id, Vec2 place)
    {
        const NpcRow& row = game.device.tables.get<NpcRow>().at(std::to_string(id));
        auto& person = map_.add<Figure>(row.model);
        person.loop("stand").pos(place).name(fmt::format("npc_{}", id));
        // Labels are placed from the figure's feet. With a figure 150 high at y 309, the name is
        // at 309 + 166 = 475 and the title, if the row has one, at 499.
        const float top = person.size().height + 16;
        map_.add<QELabel>(nameStyle("ricewhite")).tr(fmt::format("npc_name_{}", id)).pos(place + Vec2{0, top});
        if (row.title != 0)
            map_.add<QELabel>(nameStyle("gold"))
                .tr(fmt::format("npc_title_{}", row.title))
                .pos(place + Vec2{0, top + 24});
    }

    // The cart's wheels turn, but it stays where it is.
    void addCart()
    {
        const Lord& lord = game.get<UserLordMgr>().lord;
        AvatarLook look = game.get<CamelotMgr>().getLordInfo();
        look.m = std::max(look.m, 1);
        auto& rider = map_.add<CamelotActor>(game, ActorOptions{.look = look,
                                                                .name = lord.name,
                                                                .title = lord.title,
                                                                .vip = validVipLevel(game.books),
                                                                .isPlayer = true});
        rider.setDirection(DIR_EAST);
        rider.changeState(CamelotActor::STATE_RUN);
        // Both rider and chest are placed relative to cartPlace, so they move along with it: the
        // rider is at (690, 224), the chest at (444, 296).
        rider.pos(cartPlace + Vec2{190, 24});
        auto& cart = map_.add<Figure>("coach");
        cart.faceAlong({1, 0}).loop("run").pos(cartPlace).setScale(1.6f).name("cart");
        map_.add<Sprite>("reward_box_gold").size(54, 54).pos(cartPlace + chestPlace);
    }

    void addPanel()
    {
        Node& panel = getUILayer().add<Node>();
        panel.anchor(0, 0).size(game.stage.size());
        addLayout(game, panel, "escort_panel");
        const Parts parts(&panel);
        parts.button("back").onClicked([this] { game.routes.goTo("main_city"); });
        // The handler outlives this call, so it takes its own copy of parts. Until the server has
        // answered the view is empty, and the panel stays as the layout made it.
        escort_.view.bind(*this, [this, parts](const std::optional<EscortView>& told) {
            if (told)
                tell(parts, *told);
        });
    }

    // Runs again with each view, so whatever it shows in one state it must also hide in the
    // others.
    void tell(const Parts& parts, const EscortView& told)
    {
        parts.label("escorts").plain(fmt::format("{} {}", tr("escort_tips2"), told.escort_num));
        parts.label("robberies").plain(fmt::format("{} {}", tr("escort_tips24"), told.rob_num));
        const bool waits = told.rob_next_time > 0;
        parts.picture("clock").visible(waits);
        // The countdown needs a moment, not a length: a view that came at 1000 with 90 seconds
        // left runs until 1090. When clearTime sets rob_next_time to 0, the new view hides both
        // the clock and this.
        parts.part<QECountdown>("next").until(game.serverTime, escort_.momentIn(told.rob_next_time)).visible(waits);
        const bool underWay = told.fn == EscortView::underWay;
        parts.part<QECountdown>("left").until(game.serverTime, escort_.momentIn(told.last_time)).visible(underWay);
        parts.label("arrived")
            .plain(fmt::format("{} {}", tr("escort_tips26"), tr("escort_tips27")))
            .visible(told.fn == EscortView::arrived);
        // A new escort can be started when there is no cart and also when one has arrived. A state
        // the enum doesn't know counts as not under way, so the button shows then too.
        parts.button("escort").visible(!underWay);
    }

    void onResize() override { map_.checkBorder(); }
    void setBackgroundVisible(bool seen) override { map_.visible(seen); }

    EscortTreasureMgr& escort_;
    PanMap& map_;
};

// The chests that a cart could carry, and what each would bring.
class ChooseBoxView final : public View
{
public:
    explicit ChooseBoxView(Game& its) : View(its, "escort_boxes") {}
};

}

void registerEscort(Features& features)
{
    features.manager<EscortTreasureMgr>();
    features.scene<EscortTreasureScene>(EscortTreasureMgr::scene, {"campaign_land*", "hub_people*", "walking*"});
    features.view<ChooseBoxView>(EscortTreasureMgr::chooseBox);
    // Leads to the manager rather than straight to the scene, which would otherwise open without a
    // fresh view.
    features.target("func_escort", [](Game& game, const Value&) { game.get<EscortTreasureMgr>().enter(); });
}

}
