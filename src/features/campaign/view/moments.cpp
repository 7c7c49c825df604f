/*
 * Builds the celebration shown after a stage is won: what is said, what it opens and a small
 * animated scene. StageMoment gets the stage's id and hands momentOf()'s result to the base view.
 * momentOf() picks one of three scenes, a conquered landmark, a falling boss or a new shard of the
 * Bell, and stores it as a callback that fills a node later. Since the scene runs after momentOf()
 * has returned, its callbacks copy plain values and refer only to things that live longer, such as
 * table rows.
 */
#include "campaign/view/campaign.h"
#include "game/fighter_name.h"
#include "scene/animation.h"
#include "scene/figure.h"
#include "scene/particles.h"
#include "ui/widgets/reward_box.h"
#include "ui/windows/moment_view.h"

namespace vq
{

namespace
{

constexpr int shardsOfBell = 20;

// The Bell as far as it is whole. The new shard turns in the light, and then finds its place.
void showBell(Game& game, Node& spot, int shards)
{
    constexpr double turning = 1, homing = 0.4;
    constexpr float crown = 140; // the Bell swings from there
    constexpr float large = 3.4f;
    // The node's origin is the point the Bell swings from, and the pieces hang 140 below it. At
    // scale 1.12 that is 156.8, so they end up about 17 below the spot's own origin.
    Node& bell = spot.add<Node>().pos(0, crown).setScale(1.12f);
    const auto put = [&bell](std::string_view part) -> Sprite& {
        auto& sprite = bell.add<Sprite>(part);
        sprite.pos(0, -crown);
        return sprite;
    };
    put("bell_shadow");
    // Shards before the new one are simply there. With one shard the loop does nothing.
    for (int shard = 1; shard < shards; ++shard)
        put(fmt::format("bell_shard_{}", shard));

    // It turns around its own middle, not around the Bell's.
    Sprite& shard = put(fmt::format("bell_shard_{}", shards));
    const Size whole = shard.size();
    // All shards share the Bell's full picture size, so a shard's middle has to be worked out from
    // its frame. For a 400 by 400 picture with the frame's middle at (300, 250), home is (0, -140)
    // + (300, 250) - (200, 200) = (100, -90). The position is read here before the anchor and the
    // start position change.
    const Vec2 middle = shard.picture().frame.centre(), home = shard.pos() + middle - whole.vec() * 0.5f;
    shard.anchor(middle.x / whole.width, middle.y / whole.height).pos(0, -crown).setScale(0).rotation(-200);
    // Called once the shard is in place, 0.4 + 1 + 0.4 = 1.8 seconds after the start. The sparks
    // and the flash are children of the Bell, so they swing along with it.
    const auto land = [&game, &bell, home] {
        game.device.music.playEffect("G_ding");
        bell.add<Particles>("reward").pos(home);
        Sprite& flash = bell.add<Sprite>("rays_gold").glowing(true);
        flash.pos(home).setScale(0.3f).run(sequence(together(scaleTo(0.6, 2.4f), fadeOut(0.6)), removal()));
        bell.run(sequence(ease(Ease::sineOut, rotateTo(0.3, 5)), ease(Ease::sineInOut, rotateTo(0.6, -4)),
                          ease(Ease::sineInOut, rotateTo(0.6, 2)), ease(Ease::sineInOut, rotateTo(0.6, 0))));
    };
    shard.run(sequence(ease(Ease::backOut, together(scaleTo(0.4, large), rotateTo(0.4, -12))), rotateTo(turning, 12),
                       ease(Ease::powerIn, together(moveTo(homing, home), scaleTo(homing, 1), rotateTo(homing, 0))),
                       call(land)));
}

// He sways, drops, and is asleep at last.
void showFall(Node& spot, const std::string& boss)
{
    constexpr Size room{330, 330};
    constexpr Vec2 feet{0, -140};
    spot.add<Sprite>("hero_dais").pos(feet - Vec2{0, 10}).setScale(1.1f);
    auto& figure = spot.add<Figure>("large_M" + boss);
    figure.size(room).pos(feet);
    // Each step starts from the callback of the one before, so the sleep effect can't appear until
    // the figure has played "dead".
    figure.play("hurt2", [&spot, &figure, feet] {
        figure.play("dead", [&spot, feet] { spot.add<Particles>("city_sleep").pos(feet + Vec2{30, 110}).setScale(2); });
    });
}

// A chapter of the mode just played is shown by its landmark and name. One of another mode is
// shown by that mode's picture and title, as news that the mode goes on. The note names the level
// still missing, or stays empty.
Moment::Opening openingOf(Game& game, const Chapter& chapter, DungeonType from)
{
    const ChapterLock lock = lockOf(game.books, chapter);
    const std::string note = lock.lv_reached ? "" : tr("word_unlockL", chapter.lord_lv);
    if (chapter.type == from)
        return {fmt::format("dungeon_map_tile_cp_{}", chapter.index), chapter.name(), note};
    return {fmt::format("campaign_mode_{}", int(chapter.type)), namesOf(chapter.type).title, note};
}

// Lists the next stage first, then the chapters, and the chest last, so the list is never empty.
std::vector<Moment::Opening> openingsOf(Game& game, const StageRow& won)
{
    std::vector<Moment::Opening> opens;
    if (const StageRow* next = stageAfter(game.device.tables, won))
        opens.push_back({"dungeon_stage_" + next->iconName, next->name()});
    for (const Chapter* chapter : openedBy(game.books, won))
        if (chapter->type == won.mode() || game.get<CampaignDungeonMgr>().isFinishNoviceGuide())
            opens.push_back(openingOf(game, *chapter, won.mode()));
    opens.push_back({RewardBox(RewardBox::Options{"boss"}).picture(true), "moment_chest"});
    return opens;
}

Moment momentOf(Game& game, const StageRow& won)
{
    const Chapter& chapter = chapterOf(game.device.tables, won);
    Moment moment{.place = won.name(), .line = "moment_line_" + won.id, .opens = openingsOf(game, won)};
    if (won.mode() != DungeonType::NOR) {
        constexpr int lines = 3;
        moment.occasion = "chapter";
        moment.name = chapter.name(), moment.place = namesOf(won.mode()).title;
        moment.line = fmt::format("moment_line_{}_{}", won.mode() == DungeonType::ELITE ? "elite" : "hero",
                                  (chapter.index - 1) % lines + 1);
        moment.show = [&game, &chapter](Node& spot) {
            showConquest(game, spot, fmt::format("dungeon_map_tile_cp_{}", chapter.index), 1.8f, {96, -122});
        };
    } else if (stageAfter(game.device.tables, won)) {
        moment.occasion = "boss";
        moment.name = fighterNameKey(won.boss_id);
        moment.show = [boss = won.boss_id](Node& spot) { showFall(spot, boss); };
    } else {
        // A NOR stage with none after it earns the shard that bears the chapter's number, so
        // chapter 7 shows shards 1 to 6 in place and the seventh arriving.
        moment.occasion = "shard";
        moment.name = tr("moment_shard", chapter.index, shardsOfBell);
        moment.show = [&game, shards = chapter.index](Node& spot) { showBell(game, spot, shards); };
    }
    return moment;
}

// A boss has fallen for the first time, a shard of the Bell is won, a chapter has come to its end.
class StageMoment final : public MomentView
{
public:
    using MomentView::MomentView;

    void show(const ViewArgs& args) override
    {
        // The argument must be the id of an existing stage, as the result is dereferenced at once.
        present(momentOf(game, *findStage(game.device.tables, args.as<std::string>())));
    }
};

}

// The picture grows from a third of its scale in 0.4 seconds, while the flag waits 420 above its
// pitch. The flag then falls for 0.25, so the strike comes at 0.65 seconds.
void showConquest(Game& game, Node& spot, std::string_view picture, float scale, Vec2 pitch)
{
    constexpr double arriving = 0.4, falling = 0.25;
    auto& land = spot.add<Sprite>(picture);
    land.setScale(scale / 3).run(ease(Ease::backOut, scaleTo(arriving, scale)));
    Node& flag = spot.addChild(getPlayingAnimation("city_flag_yellow"));
    flag.anchor(0.095f, 0).pos(pitch + Vec2{0, 420}).setScale(2.7f);
    const auto strike = [&game, &spot, &land, scale, pitch] {
        game.device.music.playEffect("click_B2");
        // The blow squashes the land wider and flatter before it springs back: scale 1.8 becomes
        // 1.854 by 1.692 for a moment.
        land.run(sequence(scaleTo(0.08, scale * 1.03f, scale * 0.94f), ease(Ease::backOut, scaleTo(0.3, scale))));
        spot.add<Particles>("city_rebuild").size(120, 20).pos(pitch);
        spot.add<Particles>("reward").setScale(1.6f);
    };
    flag.run(sequence(wait(arriving), ease(Ease::powerIn, moveTo(falling, pitch)), call(strike)));
}

void registerMoments(Features& features)
{
    features.view<StageMoment>(CampaignDungeonMgr::MOMENT_VIEW);
}

}
