/*
 * Shows one hero's state as a button. update is called with the battle's time and reads health,
 * anger and blocking from the team each time; the button stores just what it needs to animate and
 * to notice changes. flash turns the blaze on or off at such a change, and its sound goes back
 * through update to the caller.
 */
#include "battle/view/skill_button.h"

#include "scene/gpu/filters.h"
#include "ui/widgets/label.h"

namespace vq
{

namespace
{

constexpr Size buttonSize{80, 80};
constexpr Vec2 middle{40, 40};

// The size is set before scaling: 80 / 0.62 + 4 is about 133, which shrinks to some 82 on the
// screen, a little wider than the button.
QEProgressBar& addBar(Node& parent, const char* colour, float y)
{
    constexpr float scale = 0.62f;
    auto& bar = parent.add<QEProgressBar>(QEProgressBar::Options{.color = colour});
    bar.size(buttonSize.width / scale + 4, 20).setScale(scale).pos(middle.x, y);
    return bar;
}

}

std::string skillPicture(std::string_view skillId)
{
    // An id without an underscore is taken whole, since find then gives npos.
    return fmt::format("{}_80_80", skillId.substr(0, skillId.find('_')));
}

IconData heroIconOf(const sim::BattleTeam& team)
{
    return {.id = team.heroId, .military_lv = std::max(team.record ? team.record->militaryLv.value_or(1) : 1, 1)};
}

// The bars and the countdown belong to the button and not to body_, so they stay in place when
// flash lifts the body.
SkillButtonView::SkillButtonView(const sim::BattleTeam& shown, EffectKit& kit)
    : team(shown), kit_(kit), body_(add<Node>()), behind_(body_.add<EffectLayer>()),
      head_(body_.add<QEIcons>(QEIcons::Options{.style = IconType::HERO})), skill_(body_.add<Sprite>()),
      blood_(addBar(*this, "green", -7)), anger_(addBar(*this, "yellow", -19)), before_(body_.add<EffectLayer>()),
      countDown_(add<QELabel>(TextOptions{.size = "qe_35", .color = "gold", .face = "bold", .outline = "darkbrown"}))
{
    size(buttonSize);
    IconData icon = heroIconOf(team);
    icon.star = std::clamp(team.record->star.value_or(1), 1, 6);
    head_.show(icon).pos(middle);
    if (team.sk3 && team.sk3->row)
        skill_.picture(skillPicture(team.sk3->row->skid));
    skill_.pos(4, buttonSize.height - 4).setScale(0);
    countDown_.pos(middle);
    update(0, false);
}

void SkillButtonView::setDisabled(double seconds)
{
    // The longer time wins: 2 seconds on top of 3 that are left stay 3. This feeds the countdown
    // alone; whether he is blocked is the team's to say.
    blockedFor_ = seconds > 0 ? std::max(blockedFor_, static_cast<float>(seconds)) : 0;
}

std::string_view SkillButtonView::update(float seconds, bool tooLate)
{
    constexpr float angerPace = 4; // whole bars a second
    const auto anger = static_cast<float>(team.getAnger() / sim::fullAnger);
    const auto health = static_cast<float>(std::min(team.getHp() / team.hero.maxHp, 1.0));
    if (health != blood_.getScale())
        blood_.updateScale(health);
    // Anger falls at once but rises by at most 4 bars a second: in 0.05 seconds from 0.2 to 0.4.
    // The least step of 0.01 seconds lets the bar catch up even while the battle's time stands
    // still.
    if (const float shown = anger_.getScale(); anger != shown)
        anger_.updateScale(anger < shown ? anger : std::min(anger, shown + angerPace * std::max(seconds, 0.01f)));
    // The filter is set just when the state changes, not on each call.
    if (std::exchange(dark_, isBlocked()) != isBlocked())
        head_.filter(dark_ ? greyFilter({0.15f, 0.25f, 0.1f, 0}) : Filter());
    blockedFor_ -= seconds;
    countDown_.visible(blockedFor_ > 0 && team.hasHero());
    // Rounded up, so 2.1 shows as 3 and the last second as 1, never 0.
    if (countDown_.visible())
        countDown_.plain(std::to_string(static_cast<int>(std::ceil(blockedFor_))));
    // This goes by the true anger, so the button may blaze before its bar has filled.
    return flash(anger >= 1 && !isBlocked() && !tooLate);
}

std::string_view SkillButtonView::flash(bool on)
{
    constexpr int tag = 1;
    // Without a change nothing restarts, and the sound is told once for each time the skill
    // becomes ready.
    if (std::exchange(flashes_, on) == on)
        return {};
    body_.run(ease(Ease::backOut, moveTo(0.2, {0, on ? 8.0f : 0})), tag);
    skill_.name(on ? "skill_ready" : "").run(ease(Ease::backOut, scaleTo(0.2, on ? 0.42f : 0)), tag);
    // The cycle behind the head plays for ever, so it has to be cleared when the blaze ends.
    behind_.clear();
    if (!on)
        return {};
    // Used again after another get, and the layers keep pointers too, so the kit's effects must
    // stay where they are.
    const Effect& burst = kit_.get({"anger_appear", "holy"});
    behind_.play({.effect = &kit_.get({"anger_cycle", "holy"}), .at = middle, .lasts = Show::forEver});
    before_.play({.effect = &burst, .at = middle});
    return burst.sound;
}

void SkillButtonView::skillExplosion()
{
    before_.play({.effect = &kit_.get({"SkillEffectBoom", "holy"}), .at = middle});
}

void SkillButtonView::tips()
{
    // Repeated taps replace the bubble instead of piling up more, and its 3 seconds start afresh.
    if (bubble_)
        bubble_->removeNow();
    Node& bubble = add<Sprite>("bubble").size(150, 64).pos(middle.x - 24, buttonSize.height + 56).z(1);
    bubble.add<Sprite>("bubble_beak").pos(99, -4);
    fitInto(static_cast<QELabel&>(
                bubble.add<QELabel>(TextOptions{.text = "war_tips_6", .size = "qe_16", .color = "brown"}).pos(75, 33)),
            {132, 50});
    bubble.run(sequence(wait(3), removal()));
    bubble_ = bubble;
}

}
