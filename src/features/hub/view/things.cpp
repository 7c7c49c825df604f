/*
 * Draws the people, portals, gifts and the sword that stand in the hub. The constructors hand
 * MapObject a tap area, an event and the field that carries the id or key, which is what the scene
 * listens for; the sword has no event and is steered through its show methods. Values that change,
 * such as a gift's count or a person's task mark, arrive through bindings made once in the
 * constructor.
 */
#include "hub/view/things.h"

#include "core/chance.h"
#include "hub/model/hub_mgr.h"
#include "scene/figure.h"
#include "scene/particles.h"

namespace vq
{

namespace
{

constexpr Vec2 swordPlace{21, 112}; // from the point that the hub has for the stone

QELabel& addName(MapThing& thing, float height, const std::string& words, const char* colour)
{
    auto& label = thing.drawnWith(MapThing::Pass::signs).add<QELabel>(nameStyle(colour));
    label.plain(words).pos(0, height);
    return label;
}

ActionPtr bob(float height, double seconds)
{
    // Both halves cover the same way, so the node ends each round where it began and doesn't
    // drift.
    return forever(sequence(ease(Ease::sineInOut, moveBy(seconds, {0, height})),
                            ease(Ease::sineInOut, moveBy(seconds, {0, -height}))));
}

ActionPtr pulse(float least, float most, double seconds)
{
    return forever(sequence(fadeTo(seconds, least), fadeTo(seconds, most)));
}

std::string swordPicture(int weapon)
{
    const std::string own = fmt::format("lord_lost_sword_{}", weapon);
    // A weapon without a picture of its own borrows this one.
    return Pictures::current().has(own) ? own : "lord_lost_sword_1100";
}

}

CamelotNPC::CamelotNPC(Game& its, int npc, const NpcRow& person)
    : MapObject(its,
                {.picture = person.model,
                 .tapArea = {-60, 0, 120, 180},
                 .event = EVENT_ON_CLICK,
                 .field = "npc",
                 .outlined = true,
                 .spread = 3},
                npc)
{
    name(fmt::format("npc_{}", npc));
    drawnWith(Pass::shadows).add<Sprite>("common_actor_shadow");
    addSigns(npc, person);
    // The body may be a plain picture. Only a Figure has moves to play, and autoAction relies on
    // this check for its static_cast.
    if (auto* figure = dynamic_cast<Figure*>(&body())) {
        // Sets people off at different points of the same animation: id 10 gives 10 % 7 * 0.13 =
        // 0.39. Ids that are 7 apart move in step.
        figure->skip(npc % 7 * 0.13);
        autoAction();
    }
}

void CamelotNPC::turnTo(bool right)
{
    if (auto* figure = dynamic_cast<Figure*>(&body()))
        figure->face(Facing::front, right);
}

void CamelotNPC::autoAction()
{
    auto& figure = static_cast<Figure&>(body());
    figure.loop("stand");
    // The end of "fun" calls autoAction again, which loops "stand" and draws a new wait, so there
    // is one wait pending at a time.
    performWithDelay([this, &figure] { figure.play("fun", [this] { autoAction(); }); }, anyFrom(30, 60));
}

void CamelotNPC::addSigns(int npc, const NpcRow& person)
{
    addName(*this, 136, tr(fmt::format("npc_name_{}", npc)), "ricewhite");
    // Title 0 means that he has none, and no second label is made.
    if (person.title != 0)
        addName(*this, 160, "<" + tr(fmt::format("npc_title_{}", person.title)) + ">", "gold");

    auto& mark = drawnWith(Pass::signs).add<Sprite>();
    mark.name("mark").pos(0, 204).run(bob(8, 0.6));
    HubMgr& hub = game.get<HubMgr>();
    // Follows the whole set of tasks, since a change in it may alter his mark. An empty name hides
    // the mark and leaves its old picture alone.
    hub.tasks.bind(*this, [&hub, &mark, npc](auto&) {
        const std::string picture = hub.markOf(npc);
        if (mark.visible(!picture.empty()).visible())
            mark.picture(picture);
    });
}

void addPortalLight(Node& body, std::string_view ring, Color light)
{
    // The outer node flattens and the inner one turns. On a single node the flattened ring itself
    // would swing round and not seem to lie on the ground.
    body.add<Node>().setScale(1, 0.5f).add<Sprite>(ring).run(forever(rotateBy(9, 360)));
    Node& beam = body.add<Sprite>("hub_beam").glowing(true).anchor(0.5f, 0).pos(0, -50).size(200, 230);
    beam.color(light).run(pulse(130, 255, 1.1));
    body.add<Particles>("portal_motes").size(150, 60);
}

CamelotPortal::CamelotPortal(Game& its, const std::string& key)
    : MapObject(its, {.tapArea = {-110, -60, 220, 220}, .event = EVENT_ON_CLICK, .field = "portal", .stop = {0, 4}},
                key)
{
    const bool home = key == CITY;
    name("portal_" + key);
    addPortalLight(body(), home ? "chuansongzhen_2" : "chuansongzhen_1", rgb(home ? 0x4090e0 : 0x9048e0));
    addName(*this, 170, tr("hub_portal_" + key), "gold");
}

CamelotGif::CamelotGif(Game& its, int bid, const KingBox& box)
    : MapObject(
          its,
          {.onGround = true, .tapArea = {-75, -50, 150, 150}, .event = EVENT_ON_CLICK, .field = "gift", .spread = 2},
          bid)
{
    name(fmt::format("gift_{}", bid));
    // A type without a row in the table gets picture 1 and a limit of 0, so the gift can still be
    // drawn.
    const bool known = game.device.tables.get<GiftKind>().find(std::to_string(box.type)) != nullptr;
    body().add<Sprite>("glow").glowing(true).pos(0, 20).size(190, 150).color(rgb(0xffc040)).run(pulse(80, 200, 0.8));
    Node& parcel = body().add<Sprite>(fmt::format("camelot_gif_{}", known ? box.type : 1)).anchor(0.5f, 0.27f);
    // Waits, squashes to 1.12 wide and 0.86 high, then springs a little past its size and settles
    // at 1.
    parcel.run(forever(sequence(wait(1.2), scaleTo(0.12, 1.12f, 0.86f), ease(Ease::backOut, scaleTo(0.35, 1)))));
    body().add<Particles>("city_twinkle").pos(0, 30).size(70, 30);
    const int limit = known ? getLimitByType(game.device.tables, box.type) : 0;
    QELabel& count = addName(*this, 92, "", "ricewhite");
    box.num.bind(*this, [&count, limit](int num) { count.plain(fmt::format("{}/{}", num, limit)); });
}

CamelotLostSword::CamelotLostSword(Game& its, int weapon)
    : MapObject(its, {.stop = {2, -2}}, "SWORD_STONE"), sword_(add<Sprite>(swordPicture(weapon)))
{
    name("sword_stone");
    sword_.name("lost_sword").pos(swordPlace).setScale(0.8f).z(1);
    sword_.add<Sprite>("glow")
        .glowing(true)
        .pos(30, 60)
        .size(130, 170)
        .z(-1)
        .color(rgb(0xffe080))
        .run(pulse(60, 170, 0.9));
    sword_.add<Particles>("city_twinkle").pos(30, 40).size(30, 60);
}

void CamelotLostSword::showCharge(bool on)
{
    // Takes away an earlier charge first, so two calls with `on` don't lay one over the other.
    // charge_ is weak and may be empty by now.
    if (charge_)
        charge_->removeNow();
    if (!on)
        return;
    charge_ = add<Node>().pos(swordPlace);
    charge_->add<Sprite>("rays_gold").glowing(true).opacity(0).run(together(fadeIn(1.5), rotateBy(6, 300)));
    charge_->add<Particles>("stone_chips").pos(0, -44).size(50, 10);
}

void CamelotLostSword::showTakeEft()
{
    Node& flash = add<Sprite>("rays_white").glowing(true).pos(swordPlace).z(2);
    // The three effects last a second together; then the flash removes itself.
    flash.run(sequence(together(ease(Ease::exponentialOut, scaleTo(1, 3)), rotateBy(1, 40), fadeOut(1)), removal()));
    add<Particles>("summon_rise").pos(swordPlace).z(2);
}

}
