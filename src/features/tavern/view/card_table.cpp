/*
 * Deals the prizes of a summon as cards and turns them in order. The table creates all cards at
 * once and gives each a delay for its flight, then starts a chain: turn opens one card, turned
 * decides whether a reveal comes in between, and either way leads to the next place. When the
 * place reaches the number of cards, the caller's callback ends the chain. The cards are children
 * of the table, and cards_ only points to them.
 */
#include "tavern/view/card_table.h"

#include "hero/model/reveal.h"
#include "hero/rules/attributes.h"
#include "hero/view/look.h"
#include "scene/effects.h"
#include "scene/figure.h"
#include "scene/particles.h"
#include "scene/sprite.h"
#include "ui/icons/icon.h"
#include "ui/widgets/label.h"

namespace vq
{

namespace
{

constexpr Size cardSize{140, 200};
constexpr Vec2 middle{cardSize.width / 2, cardSize.height / 2};
constexpr double flight = 0.5, halfTurn = 0.14, suspense = 0.8;

// One card lies in the middle, more in rows of five.
Vec2 placeOnTable(std::size_t place, std::size_t count)
{
    constexpr std::size_t columns = 5;
    if (count == 1)
        return {};
    // Counted from the middle of the table. Place 7 of ten has column 2 and row 1, so it lies at
    // (0, 115 - 216) = (0, -101). The division by columns must stay one of integers, or the rows
    // would slope.
    return {(float(place % columns) - 2) * 159, 115 - float(place / columns) * 216};
}

}

// One prize, with a back and a face.
class SummonCardItem final : public Node
{
public:
    // Its light falls on a node of its own, which lies under all cards.
    SummonCardItem(Game& game, Node& light, Prize its, bool top)
        : prize(std::move(its)), hero(heroIn(game.device.tables, prize)), game_(game), light_(light), top_(top),
          back_(add<Sprite>(top ? "specialBack" : "commonBack")), face_(add<Sprite>(top ? "specialFace" : "commonFace"))
    {
        // The card stays hidden until its delay in fly is over, or all would lie in a heap at the
        // source.
        size(cardSize).visible(false);
        back_.pos(middle);
        face_.pos(middle).setScale(0, 1).visible(false);
        // A prize can hold a hero and still have another id. Such a card shows the item on its
        // face, yet trembles and leads to a reveal like any hero's card.
        hero == prize.id ? showHero() : showItem();
        game.controls.registerControlID("btn_tavern_click", {.ctrl = &face_});
    }

    const Prize prize;
    const std::string hero; // empty for an item

    void fly(Vec2 from, Vec2 to, float scale, double delay)
    {
        // The start of -200 degrees and the turn by 200 in flight cancel out, so the card lands
        // upright.
        pos(from).setScale(0.15f).rotation(-200);
        run(sequence(wait(delay), show(), call([this] { game_.device.music.playEffect("Lottery_fly"); }),
                     ease(Ease::sineOut, together(bezierTo(flight, from + Vec2{0, 320}, to * 1.4f + Vec2{0, 120}, to),
                                                  scaleTo(flight, scale), rotateBy(flight, 200)))));
    }

    void turn(std::function<void()> done)
    {
        if (!hero.empty())
            tremble();
        // The back narrows to nothing and only then does the face, which starts with no width,
        // widen in its place: two half turns that look like one. A hero's card waits as long as
        // tremble lasts.
        back_.run(sequence(wait(hero.empty() ? 0 : suspense),
                           call([this] { game_.device.music.playEffect("Lottery_cards"); }), scaleTo(halfTurn, 0, 1.1f),
                           hide(), call([this, done] { showFace(done); })));
    }

private:
    // A new hero stands on his card in person.
    void showHero()
    {
        const HeroKind& kind = game_.device.tables.get<HeroKind>().at(hero);
        face_.picture(fmt::format("hero_face_{}", kind.quality));
        face_.add<Figure>(largeModelOf(hero)).size(116, 120).anchor(0.5f, 0).pos(middle.x, 51);
        addCaption("hero_name_" + hero, 25, 26);
        face_.add<QELabel>(TextOptions{.text = "pub_new", .color = "gold", .face = "bold", .outline = "red"})
            .pos(30, 182)
            .rotation(-18);
    }

    void showItem()
    {
        face_.add<QEIcons>(QEIcons::Options{.tips = true}).show({.id = prize.id, .num = prize.num}).pos(middle.x, 128);
        addCaption("item_name_" + prize.id, 45, 62);
    }

    void addCaption(const std::string& text, float y, float height)
    {
        auto& caption =
            face_.add<QELabel>(TextOptions{.text = text, .size = "qe_16", .color = "brown", .face = "bold"});
        // A text that is too high after wrapping shrinks to fit: one of 52 in a height of 26 gets
        // the scale 0.5. Short ones are never enlarged.
        caption.setScale(std::min(1.0f, height / caption.wrap(112).textSize().height));
        caption.pos(middle.x, y);
    }

    void tremble()
    {
        game_.device.music.playEffect("Lottery_omen");
        Sprite& rays = light_.add<Sprite>("rays_white").glowing(true);
        // The rays lie on another node, so they need the card's own place and scale; a single card
        // of scale 1.3 gets rays of 1.9 * 1.3 = 2.47.
        rays.color(lightOfQuality(game_.device.tables.get<HeroKind>().at(hero).quality)).pos(pos()).setScale(0.5f);
        rays.run(scaleTo(suspense, 1.9f * scale().x));
        rays.run(forever(rotateBy(8, 360)));
        back_.run(
            repeat(8, sequence(rotateTo(suspense / 32, 4), rotateTo(suspense / 16, -4), rotateTo(suspense / 32, 0))));
    }

    void showFace(const std::function<void()>& done)
    {
        if (top_ || !hero.empty())
            add<Particles>(hero.empty() ? "summon_card" : "reward").pos(middle);
        face_.visible(true).run(
            sequence(ease(Ease::backOut, scaleTo(halfTurn, 1)), wait(hero.empty() ? 0 : 0.4), call(done)));
    }

    Game& game_;
    Node& light_;
    bool top_;
    Sprite &back_, &face_;
};

CardTable::CardTable(Game& game, const std::vector<Prize>& prizes, bool top, Vec2 source, std::function<void()> done)
    : game_(game), done_(std::move(done))
{
    // The cards for gold come nearly all at once, those for diamonds one after the other.
    const double interval = top ? 0.22 : 0.03;
    const float scale = prizes.size() == 1 ? 1.3f : 1;
    // Added before the cards, so that it lies under them.
    Node& light = add<Node>();
    for (const Prize& prize : prizes) {
        auto& card = add<SummonCardItem>(game, light, prize, top);
        card.name(fmt::format("card_{}", cards_.size() + 1));
        card.fly(source, placeOnTable(cards_.size(), prizes.size()), scale, interval * double(cards_.size()));
        cards_.push_back(&card);
    }
    // Waits until the last card has landed. Ten cards for diamonds take 10 * 0.22 + 0.5 + 0.2 =
    // 2.9 seconds, while the last one lands at 9 * 0.22 + 0.5 = 2.48. Without prizes the chain
    // ends at its first step.
    performWithDelay([this] { turn(0); }, interval * double(cards_.size()) + flight + 0.2);
}

void CardTable::turn(std::size_t place)
{
    if (place == cards_.size())
        return done_();
    cards_[place]->turn([this, place] { turned(place); });
}

void CardTable::turned(std::size_t place)
{
    const SummonCardItem& card = *cards_[place];
    if (card.hero.empty())
        return turn(place + 1);
    // The reveal is a view of its own and may outlast the table, so its callback holds the table
    // weakly and does nothing if the table is gone.
    playHeroAction(game_, {card.hero, card.prize.hero ? card.prize.num : 0, [table = Weak<CardTable>(*this), place] {
                               if (table)
                                   table->turn(place + 1);
                           }});
}

}
