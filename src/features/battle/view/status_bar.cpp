/*
 * Fills the strip along the top of a battle: spoils, server level, the opponent's card, the clock,
 * the frame rate and the banners of ultimate skills. buildStatusBar() shows or hides parts by the
 * kind of battle and starts the request for the level bonus, whose answer fills its plate later.
 * Drops of a team raise the counters gold_ and boxes_. Each camp has one place in banners_, where
 * a new banner ousts the old. Drops and banners carry their whole course as a chain of actions, so
 * no method here waits for them.
 */
#include "battle/model/battle_set_mgr.h"
#include "battle/view/main_view.h"
#include "battle/view/player_view.h"
#include "battle/view/skill_button.h"
#include "core/time_text.h"
#include "lord/model/lord_mgr.h"
#include "lord/rules/growth.h"
#include "scene/effects.h"
#include "ui/named.h"
#include "ui/tips/tips.h"

// What a battle tells along the top of the screen.

namespace vq
{

namespace
{

// A hero's head and the name of his ultimate skill, on a ribbon of his camp's colour. It stands by its inner end.
Node& addBanner(Node& parent, const sim::BattleTeam& team, const sim::SkillRow& skill, bool own)
{
    // The sign mirrors the layout. The skill's picture lies at -44 for the own camp and at 44 for
    // the enemy, and the ribbon, anchored by its right edge, is flipped by a scale of -1 so that
    // it reaches to the right.
    const float inwards = own ? 1 : -1;
    Node& banner = parent.add<Node>();
    banner.add<Sprite>(own ? "skill_banner_blue" : "skill_banner_red")
        .anchor(1, 0.5f)
        .setScale(inwards, 1)
        .pos(-20 * inwards, 0);
    banner.add<QEIcons>(QEIcons::Options{.style = IconType::HERO}).show(heroIconOf(team)).setScale(0.625f);
    banner.add<Sprite>(skillPicture(skill.skid)).setScale(0.4f).pos(-44 * inwards, 0);
    banner
        .add<QELabel>(TextOptions{
            .text = "name_" + skill.skid, .face = "bold", .outline = "darkbrown", .outlineWidth = 2, .shrink = 180})
        .anchor(own ? 1 : 0, 0.5f)
        .pos(-68 * inwards, 1);
    return banner;
}

}

void BattleMainView::buildStatusBar()
{
    part<Node>("spoils").visible(!kind_.pvp);
    part<Node>("server_level").visible(false);
    if (!kind_.pvp)
        addServerLevel();
    if (auto opponent = opponentOf(args_, kind_, ownCamp_)) {
        auto card = std::make_unique<BattlePlayerView>(game, std::move(*opponent), kind_.medal);
        card->prepare();
        // The card's right edge ends 8 short of this button's left edge; with "skip" hidden,
        // "speed" is the neighbour.
        const Node& last = button(button("skip").visible() ? "skip" : "speed");
        part<Node>("status")
            .addChild(std::move(card))
            .anchor(1, 1)
            .pos(last.bounds().x - 8, game.stage.safeArea().top() - 4);
        label("auto_title").pos(label("auto_title").pos() - Vec2{0, BattlePlayerView::card.height / 2});
    }
    showFrameRate();
}

// How much faster the lord learns in this world, once the server has said how far that has come.
void BattleMainView::addServerLevel()
{
    auto& lord = game.get<UserLordMgr>();
    if (lord.getLordLv() < game.device.tables.get<ServerLevelRule>().at("rule").unlock_player_lv)
        return;
    lord.serverLevelAddition({}, *this, [this, &lord](const ServerLevel& world) {
        const std::string bonus = "+" + lord.expBonusText(world.server_lv);
        const std::string told =
            fmt::format("{}\n{} {}", named("Pdegree_tips1", world.server_lv), tr("word_experienceofLord"), bonus);
        label("bonus").plain(bonus);
        // Hidden by buildStatusBar() until now, so a lord below the unlocking level, or one still
        // waiting for the answer, sees no plate.
        Node& plate = part<Node>("server_level").visible(true);
        // The text is copied into the handler, since a touch can come long after this answer has
        // been dealt with.
        plate.onClick([&plate, told](const Touch&) { showTips(plate, std::string_view(told)); });
    });
}

void BattleMainView::showTime()
{
    constexpr double lastSeconds = 20;
    const double left = run_.state().battleLeftTime;
    // The clock stops at 00:00 even if the time left falls below zero, and at exactly 20 seconds
    // the warning colour is already on.
    label("time").plain(left > 0 ? getTimeString(left, TimeForm::minuteSecond) : "00:00");
    label("time").color(left <= lastSeconds ? rgb(0xff8069) : Color());
}

void BattleMainView::showFrameRate()
{
    const bool shown = game.device.config.SHOW_MEMORY_DISPLAY_BTN && game.device.settings.debugShowView &&
                       set_.isOn(BattleSwitch::fps);
    QELabel& rate = label("fps");
    // Sets the visibility and reads it back; while the label is hidden, the platform isn't asked
    // for its numbers.
    if (!rate.visible(shown).visible())
        return;
    const auto [used, free, total] = game.device.platform->getAppProgressInfo();
    rate.plain(fmt::format("{:.1f}    {}    {}    {}", rate_.now, used, free, total));
}

// Gold and boxes fall where the team stood, lie there for a moment, and fly to their counters.
void BattleMainView::teamDropItem(const BattleTeamView& view)
{
    constexpr float height = 200;
    if (kind_.pvp || !view.team.record)
        return;
    float aside = 0;
    for (const auto& [item, amount] : view.team.record->item) {
        const bool isGold = item == "G";
        // A fraction is cut off here, so an amount below 1 gives neither a drop nor a change of
        // the counters.
        const auto count = static_cast<std::int64_t>(amount);
        if (count <= 0)
            continue;
        // Boxes are counted as they fall, gold when it reaches its counter.
        if (!isGold)
            label("boxes").setNum(boxes_ += count);
        Node& icon = part<Node>(isGold ? "gold_icon" : "box_icon");
        Node& drop = field_->add<Sprite>(isGold ? "drop_gold" : "drop_box");
        // The old value is used while the next one is stored: 0, 44, -44, 88, -88, which spreads
        // the drops to both sides. Items skipped above take no place in this row.
        drop.pos(view.middle() + Vec2{std::exchange(aside, aside > 0 ? -aside : 44 - aside), height});
        // These run after the loop has ended, so flag and count are copied; `drop` and `icon`
        // refer to nodes, not to the loop's variables.
        const auto fly = [this, &drop, &icon, isGold, count] {
            const auto arrive = [this, &icon, isGold, count] {
                bigEffect(icon);
                if (!isGold)
                    return;
                label("gold").setNum(gold_ += count);
                set_.sounds.playEffectLimited({BattleMusicMgr::Kind::dead, "G_ding"});
            };
            drop.changeParent(part<Node>("status"));
            drop.run(sequence(together(ease(Ease::sineIn, moveTo(0.5, icon.worldPos())), scaleTo(0.5, 0.5f)),
                              call(arrive), removal()));
        };
        drop.run(sequence(ease(Ease::powerIn, moveBy(0.35, {0, -height})), jumpBy(0.25, {}, 22),
                          repeat(4, sequence(rotateTo(0.05, -10), rotateTo(0.05, 10))), rotateTo(0.05, 0), wait(0.2),
                          call(fly)));
    }
}

void BattleMainView::skillTips(const BattleTeamView& view, const sim::SkillRow& skill)
{
    constexpr float slide = 290, below = 116;
    const bool own = view.isOwn();
    // A banner stays for 3.2 seconds in all, and another skill of the same camp within that time
    // would lie on top of it.
    if (banners_[own])
        banners_[own]->removeNow();
    Node& banner = addBanner(part<Node>("ui_con"), view.team, skill, own);
    const Rect safe = game.stage.safeArea();
    // With a safe area that begins at x = 40 the way is 330: the own banner stops at 330, the
    // enemy's 330 short of the right edge.
    const float way = safe.x + slide;
    banner.pos(own ? 0 : size().width, safe.top() - below);
    banner.run(sequence(ease(Ease::backOut, moveBy(0.2, {own ? way : -way, 0})), wait(2.8), fadeOut(0.2), removal()));
    banners_[own] = banner;
}

}
