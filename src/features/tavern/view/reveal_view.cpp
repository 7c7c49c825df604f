/*
 * Plays the arrival of a hero as a chain of steps. show fills in the texts and bursts the light,
 * drop lets the dark figure fall and calls land, shine and announce in turn, and from then on a
 * tap counts. goOn passes that tap to stepAside, and finish brings the stars and the button that
 * closes the view. The caller's callback waits in reveal_ until the view closes. If the reveal
 * carries a number above 0, a second window above this one tells of the stones.
 */
#include "city/model/city_signs.h"
#include "hero/model/reveal.h"
#include "hero/rules/attributes.h"
#include "hero/view/look.h"
#include "scene/effects.h"
#include "scene/figure.h"
#include "scene/particles.h"
#include "tavern/view/tavern.h"
#include "ui/icons/icon.h"
#include "ui/view.h"
#include "ui/windows/parchment.h"

namespace vq
{

namespace
{

constexpr int withScreenshot = 1; // a kind of share

// Tells what a hero who was there already has brought instead.
class SummonHeroTransStone final : public View
{
public:
    // The stones come with the constructor and not through show, since the reveal makes this view
    // itself and opens it above.
    SummonHeroTransStone(Game& its, IconData stones)
        : View(its, "summon_stones", "app.city.view.summon.SummonHeroTransStone"), stones_(std::move(stones))
    {
    }

    void build() override
    {
        part<QEIcons>("stones").show(stones_);
        button("taken").onClicked([this] { closeView(); });
    }

private:
    IconData stones_;
};

// A hero arrives: light bursts in the colour of his quality, his shadow drops into it and takes on colour, and a banner
// names him. At a tap he steps aside, and a scroll tells who he is.
class SummonCardHero final : public View
{
public:
    explicit SummonCardHero(Game& its) : View(its, "summon_reveal") {}

    void build() override
    {
        onClick([this](const Touch&) { goOn(); });
        button("ok").onClicked([this] { closeView(); });
        // The back key follows the stage of the show: once "ok" is there it closes the view,
        // before that it counts as a tap, which does nothing until announce has run.
        onKey([this](const std::string& key) {
            if (key == "back")
                button("ok").visible() ? closeView() : goOn();
            return key == "back";
        });
        connectShare();
    }

    void show(const ViewArgs& args) override
    {
        reveal_ = args.as<HeroReveal>();
        // Points into the tables and is null until here, so describe, burst and all later steps
        // need show to have run.
        kind_ = &game.device.tables.get<HeroKind>().at(reveal_.id);
        describe();
        burst();
        // Nearly black at first, the shadow that drop tints to white and so to its full colours.
        part<Figure>("figure").costume(largeModelOf(reveal_.id)).color(rgb(0x140a1e));
        performWithDelay([this] { drop(); }, 0.6);
    }

protected:
    // While the guide leads, the tavern closes with this view: the next step is in the city.
    bool onCloseView() override
    {
        if (BaseView* tavern = game.scenes.getScene()->views.get(summonView); tavern && game.get<CitySigns>().guided)
            tavern->closeView();
        // Taking the callback out of reveal_ lets it run only once. The game's timer carries it
        // and not this view, which is closing. A card table uses it to turn its next card.
        if (reveal_.done)
            game.timers.performWithDelay(game, std::exchange(reveal_.done, {}), 0.2);
        return false;
    }

private:
    void connectShare()
    {
        const std::string channel = game.device.platform->channelType();
        const auto share = [this] {
            game.device.platform->share({{"shareType", withScreenshot},
                                         {"word", tr("mobile_share_tips_1")},
                                         {"url", game.device.config.PACKAGE_DOWNLOAD_URL}});
        };
        const bool guided = game.get<CitySigns>().guided; // then a tap anywhere goes on
        button("share_facebook")
            .onClicked(share)
            .visible(!guided && (channel == "GooglePlay" || channel == "Orvandel"));
        button("share_vk").onClicked(share).visible(!guided && channel == "Russia");
    }

    void describe()
    {
        // The banner and the scroll have the same three labels, told apart by the start of their
        // names, such as "banner_title" and "scroll_title".
        for (const std::string place : {"banner_", "scroll_"}) {
            label(place + "name").tr("hero_name_" + reveal_.id);
            label(place + "title").tr("hero_title_" + reveal_.id);
            showQuality(label(place + "quality"), kind_->quality);
        }
        picture("band").picture(fmt::format("summon_banner_{}", kind_->quality));
        label("role").tr("word_" + kind_->type);
        picture("role_sign").picture("hero_type_" + kind_->type);
        fitInto(label("story").tr("hero_hDescribe_" + reveal_.id), {310, 180});
    }

    void burst()
    {
        const Color light = lightOfQuality(kind_->quality);
        game.device.music.playEffect("Lottery_reveal");
        picture("night").color(light);
        picture("pillar").glowing(true).color(light);
        picture("wave").glowing(true).color(light);
        for (const auto& [name, turn] : {std::pair("halo", -360.0f), std::pair("inner_halo", 360.0f)}) {
            Node& halo = picture(name).glowing(true).color(light);
            // The target is the scale from the layout, read before the next line sets it to 0.
            // With the two lines swapped the halo would grow to 0 and stay unseen.
            halo.run(ease(Ease::sineOut, scaleTo(0.9, halo.scale().x)));
            halo.setScale(0).run(forever(rotateBy(20, turn)));
        }
        // This takes 0.3 + 0.1 + 0.4 = 0.8 seconds. shine uses the same picture again at about 0.6
        // + 0.2 + 0.35 = 1.15, after it has ended; longer times here would make the two overlap.
        picture("aperture").glowing(true).run(sequence(scaleTo(0.3, 15), wait(0.1), fadeTo(0.4, 0)));
    }

    void drop()
    {
        Node& figure = part<Figure>("figure").visible(true);
        // The place from the layout is where he lands, so it is kept before he is lifted by the
        // height of the view.
        const Vec2 feet = figure.pos();
        figure.pos(feet + Vec2{0, size().height})
            .run(sequence(ease(Ease::powerIn, moveTo(0.2, feet)), call([this] { land(); }), wait(0.35),
                          call([this] { shine(); }), tintTo(0.3, rgb(0xffffff)), call([this] { announce(); })));
    }

    void land()
    {
        Node& spot = part<Node>("spot");
        // Down by 12 and up by 12, so the spot ends where it began and stepAside can move it on
        // from there by a relative step.
        spot.run(sequence(moveBy(0.05, {0, -12}), ease(Ease::backOut, moveBy(0.2, {0, 12}))));
        spot.add<Particles>("summon_card").pos(part<Figure>("figure").pos());
        picture("wave").opacity(255).setScale(0.6f).run(ease(Ease::powerOut, together(scaleTo(0.7, 4), fadeOut(0.7))));
    }

    void shine()
    {
        Node& spot = part<Node>("spot");
        // The burst has left this picture large and transparent, so both values are set anew.
        picture("aperture").opacity(255).setScale(3).run(together(scaleTo(0.5, 12), fadeOut(0.5)));
        picture("pillar").run(sequence(fadeTo(0.15, 255), fadeTo(0.8, 110)));
        // The better the hero, the denser the sparks: quality 3 adds three bursts on top of each
        // other.
        for (int burst = 0; burst < kind_->quality; ++burst)
            spot.add<Particles>("reward").setScale(1.6f);
        spot.add<Particles>("hero_glory").pos(0, -140).size(420, 40);
        cheer();
    }

    void cheer()
    {
        Figure& figure = part<Figure>("figure");
        // The cheer plays once and hands over to the standing loop, both at the arrival and when
        // he steps aside.
        figure.play("cheer", [&figure] { figure.loop("stand"); });
    }

    void announce()
    {
        Node& banner = part<Node>("banner").visible(true);
        // The banner comes in from the right, one view width away, and stops at its place in the
        // layout.
        const Vec2 home = banner.pos();
        banner.pos(home + Vec2{size().width, 0}).run(ease(Ease::exponentialOut, moveTo(0.3, home)));
        fadeForever(label("tip").visible(true), 1, 90);
        game.controls.registerControlID("btn_tavern_click_continue", {.ctrl = &label("tip")});
        // Set last, so that taps during the arrival are ignored and cannot cut it short.
        awaitsTap_ = true;
    }

    void goOn()
    {
        // The flag is cleared as it is read. A second tap would otherwise shift the hero by
        // another -215 and unroll the scroll again.
        if (std::exchange(awaitsTap_, false))
            stepAside();
    }

    void stepAside()
    {
        label("tip").visible(false);
        part<Node>("banner").run(sequence(fadeOut(0.15), hide()));
        part<Node>("spot").run(ease(Ease::sineInOut, moveBy(0.3, {-215, -30})));
        game.device.music.playEffect(reveal_.id);
        cheer();
        unroll(part<Node>("scroll"), [this, &stars = part<Node>("stars")] { finish(stars); });
    }

    void finish(Node& stars)
    {
        // A hero whose kind has no star still shows one.
        showStars(stars, std::max(1, kind_->star));
        double delay = 0;
        for (const auto& star : stars.children()) {
            // The stars fall into place one by one: the third starts after 0.3 seconds and lies
            // still at 0.45. The button below doesn't wait for them.
            star->setScale(5).opacity(0).run(sequence(wait(delay), together(scaleTo(0.15, 1), fadeIn(0.15))));
            delay += 0.15;
        }
        button("ok").visible(true);
        game.controls.registerControlID("btn_tavern_confirm", {.ctrl = &button("ok")});
        if (reveal_.num > 0)
            openAbove(std::make_unique<SummonHeroTransStone>(game, IconData{kind_->soulstone, reveal_.num}));
    }

    HeroReveal reveal_;
    const HeroKind* kind_ = nullptr;
    bool awaitsTap_ = false;
};

}

void registerReveal(Features& features)
{
    features.view<SummonCardHero>(revealView);
}

}
