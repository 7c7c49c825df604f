/*
 * Blows wait in a queue until step, run for each frame, takes the oldest and raises them as
 * numbers or adds them to one that has just risen. The numbers aren't nodes: draw paints them
 * digit by digit from their drop and age. The words above them are child nodes that remove
 * themselves.
 */
#include "battle/view/numbers.h"

#include "ui/widgets/label.h"

namespace vq
{

namespace
{

// `plus` is also the place of the plus sign in a row of digits_, right after the digits 0 to 9.
constexpr std::size_t mostInAFrame = 2, mostWaiting = 120, plus = 10;
constexpr float shownFor = 0.75f, rise = 46, numberHeight = 23;

// It overshoots and settles.
float scaleAt(float age, bool isHero)
{
    // A hero's number grows from 0.1 to 1.3 in 0.15 seconds and is back at 1 after 0.25. The min
    // holds it there, as lerp would otherwise run on past the end.
    const float top = isHero ? 1.3f : 0.8f, rest = isHero ? 1 : 0.6f;
    return age < 0.15f ? std::lerp(0.1f, top, age / 0.15f) : std::lerp(top, rest, std::min((age - 0.15f) / 0.1f, 1.0f));
}

}

BattleNumbers::BattleNumbers() : shadow_(Pictures::current().get("fx_glow"))
{
    // In the order of Kind, which draw uses as the index: own loss is red, enemy loss orange,
    // healing green.
    constexpr std::array colours{"red", "orange", "green"};
    for (std::size_t kind = 0; kind < colours.size(); ++kind)
        for (std::size_t sign = 0; sign <= plus; ++sign)
            digits_[kind][sign] = Pictures::current().get(
                fmt::format("battle_{}_{}", colours[kind], sign == plus ? "plus" : std::to_string(sign)));
    onFrame([this](float seconds) { step(seconds); });
}

void BattleNumbers::show(const Drop& drop)
{
    // When the queue is full, blows on others are dropped, but a hero's still get in.
    if (waiting_.size() < mostWaiting || drop.isHero)
        waiting_.push_back(drop);
}

void BattleNumbers::step(float seconds)
{
    for (Risen& each : risen_)
        each.age += seconds;
    std::erase_if(risen_, [](const Risen& each) { return each.age >= shownFor; });
    for (std::size_t i = 0; i < mostInAFrame && !waiting_.empty(); ++i) {
        raise(waiting_.front());
        waiting_.pop_front();
    }
}

// Blows that fall on one figure together become one number, which can be read. Beside another it takes the next line.
void BattleNumbers::raise(Drop drop)
{
    constexpr float together = 0.2f, oneFigure = 10, widest = 64;
    // The kind tells loss from healing, so the sign can go. Rounding up lets a blow of 0.2 show as
    // 1 rather than vanish.
    drop.num = std::ceil(std::abs(drop.num));
    if (!drop.tips.empty())
        say(drop.tips, drop.at + Vec2{0, 60});
    if (drop.num == 0)
        return;
    // Places are compared without the rise. A number of another kind at the same spot, y 100,
    // sends this one to 77, and the rest of the loop compares with 77.
    for (Risen& each : risen_) {
        const Vec2 apart = each.drop.at - drop.at;
        if (each.age > together || std::abs(apart.x) > widest || std::abs(apart.y) >= numberHeight)
            continue;
        if (each.drop.kind == drop.kind && apart.length() <= oneFigure) {
            // The older number keeps its age, size and tips, so further blows don't prolong it.
            each.drop.num += drop.num;
            return;
        }
        drop.at.y = each.drop.at.y - numberHeight;
    }
    risen_.push_back({drop});
}

void BattleNumbers::say(std::string_view tips, Vec2 at)
{
    constexpr float apart = 50;
    // A word still on show within 50 keeps a new one away, whatever either says.
    if (std::ranges::any_of(children(), [at](const auto& said) { return distance(said->pos(), at) < apart; }))
        return;
    Node& word = add<QELabel>(TextOptions{.text = fmt::format("battle_word_{}", tips),
                                          .size = "qe_18",
                                          .color = tips == "crit" ? "gold" : "white",
                                          .face = "bold",
                                          .outline = "darkbrown",
                                          .outlineWidth = 2});
    word.pos(at).setScale(0.1f);
    word.run(sequence(scaleTo(0.1, 1), moveBy(0.5, {0, 8}), fadeOut(0.1), removal()));
}

void BattleNumbers::draw(Canvas& canvas, const Matrix& at, Color shade)
{
    const Brush brush{canvas, at, shade};
    for (const auto& [drop, age] : risen_) {
        std::array<char, 24> text;
        // The cap leaves at most 16 digits and a plus, which fit in 24 characters. That matters
        // because `size` is the untruncated length, and the loop below reads that many.
        const auto length = fmt::format_to_n(text.data(), text.size(), "{}{}", drop.kind == Kind::healing ? "+" : "",
                                             static_cast<std::int64_t>(std::min(drop.num, 1e15)))
                                .size;
        const auto& digits = digits_[static_cast<std::size_t>(drop.kind)];
        // `part` runs from 0 to 1, since step removes a number at shownFor. The number stays
        // opaque until 0.75 and fades over the last quarter.
        const float scale = scaleAt(age, drop.isHero) * (drop.tips == "crit" ? 1.3f : 1), part = age / shownFor;
        const float advance = digits[0].size.width * 0.8f * scale;
        const Color colour = Color().withAlpha(static_cast<std::uint8_t>(255 * std::min(4 * (1 - part), 1.0f)));
        Vec2 place = drop.at + Vec2{-advance * static_cast<float>(length - 1) / 2, rise * part * (2 - part)};
        const Size around{advance * static_cast<float>(length + 2), 44 * scale};
        brush.fill(shadow_, {drop.at.x - around.width / 2, place.y - around.height / 2, around.width, around.height},
                   Color{10, 4, 0, static_cast<std::uint8_t>(colour.a / 2)});
        for (char sign : std::string_view(text.data(), length)) {
            brush.put(digits[sign == '+' ? plus : static_cast<std::size_t>(sign - '0')], place, scale, colour);
            place.x += advance;
        }
    }
}

}
