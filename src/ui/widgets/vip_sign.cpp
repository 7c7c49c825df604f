/*
 * Draws a badge with the level's digits to its right, and lets the badge pulse every few seconds
 * unless it is grey.
 */
#include "ui/widgets/vip_sign.h"

#include "scene/gpu/filters.h"

namespace vq
{

namespace
{

constexpr int shineTag = 1;
constexpr float digitScale = 1.3f;

}

VipSign::VipSign(const Options& options) : badge_(add<Sprite>("vip_sign")), number_(add<Digits>("digits_vip"))
{
    setVip(options.vip).setGray(!options.active);
}

VipSign& VipSign::setVip(int level)
{
    number_.number(level);
    const Size& badge = badge_.size();
    size(badge.width + number_.size().width * digitScale, badge.height);
    badge_.pos(badge.width / 2, badge.height / 2);
    number_.anchor(0, 0.5f).setScale(digitScale).pos(badge.width, badge.height / 2);
    return *this;
}

VipSign& VipSign::setGray(bool gray)
{
    // Stopped and set back to full size first, so that a pulse cut short leaves no larger badge
    // and a second call doesn't start another beside it.
    badge_.filter(gray ? greyFilter() : Filter()).setScale(1).stop(shineTag);
    if (!gray)
        badge_.run(forever(sequence(wait(2), scaleTo(0.15, 1.15f), scaleTo(0.25, 1))), shineTag);
    return *this;
}

}
