/*
 * Celebrates a castle that has risen a level. celebrateCastle opens the registered view with the
 * old and the new level, and CastleMoment turns these into texts, a list of newly unlocked
 * buildings and a closure that plays the scene. The closure is called later by the base view, so
 * it holds the levels by value.
 */
#include "city/view/dialogs/dialog.h"
#include "city/view/map/building_look.h"
#include "scene/particles.h"
#include "ui/windows/moment_view.h"

namespace vq
{

namespace
{

constexpr const char* castleMoment = "app.city.view.CastleMoment";

struct CastleRise {
    int before = 0, now = 0;
};

std::string lineFor(int level)
{
    return fmt::format("moment_line_castle_{}", level);
}

// The castle comes out of the dust, first as the player has known it, and then as it looks now.
void showCastle(Game& game, Node& spot, const CastleRise& rise)
{
    static constexpr Size room{400, 400};
    constexpr double known = 0.7, growing = 0.35;
    Tables& tables = game.device.tables;
    const auto look = [&](int level) { return buildingPicture(tables, BuildId::castle, level); };
    Sprite& castle = spot.add<Sprite>();
    fitPicture(castle, look(rise.before), room);
    // The castle springs to 0.8 in 0.35 s, then rests until the delayed step below starts at 0.7
    // s.
    castle.setScale(0.5f).run(ease(Ease::backOut, scaleTo(growing, 0.8f)));
    // This runs long after showCastle has returned, so the new picture is looked up now and copied
    // in, as `look` and `rise` are gone by then.
    const auto stand = [&game, &spot, &castle, now = look(rise.now)] {
        game.device.music.playEffect("building_UP_public");
        fitPicture(castle, now, room);
        spot.add<Particles>("reward").setScale(1.6f);
        Sprite& flash = spot.add<Sprite>("rays_gold").glowing(true);
        flash.setScale(0.5f).run(sequence(together(scaleTo(0.7, 4), rotateBy(0.7, 40), fadeOut(0.7)), removal()));
    };
    castle.performWithDelay(
        [&castle, stand] {
            // The castle is squashed flat, and the pictures are swapped at that lowest point,
            // where the change shows least.
            castle.run(sequence(scaleTo(0.12, 0.84f, 0.68f), call(stand), ease(Ease::backOut, scaleTo(growing, 1))));
        },
        known);
}

// The castle has risen: what it has become, and what can be built around it from now on.
class CastleMoment final : public MomentView
{
public:
    using MomentView::MomentView;

    void show(const ViewArgs& args) override
    {
        const auto rise = args.as<CastleRise>();
        const Town town = game.get<CityMgr>().town();
        Moment moment{.occasion = "castle",
                      .name = buildingName(BuildId::castle),
                      .place = tr("city_level", rise.now),
                      .line = lineFor(rise.now),
                      .show = [this, rise](Node& spot) { showCastle(game, spot, rise); }};
        for (const std::string& kind : town.tables.building(BuildId::castle, rise.now)->effect.unlock_build)
            moment.opens.push_back({kind, buildingName(kind)});
        present(moment);
    }
};

}

void celebrateCastle(Game& game, int before, int now)
{
    // A castle that reaches level 7 needs the key "moment_line_castle_7". Without it no window
    // opens.
    if (game.device.language.hasKey(lineFor(now)))
        game.scenes.openSeq(castleMoment, CastleRise{before, now});
}

void registerCastleMoment(Features& features)
{
    features.view<CastleMoment>(castleMoment);
}

}
