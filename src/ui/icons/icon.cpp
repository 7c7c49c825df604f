/*
 * Draws the icon of an item, a hero, a skill and the like from one IconData. show() stores the
 * data and refresh() has each draw method bring its own parts up to date, so the same icon can be
 * shown again with other data. Parts are placed in a body of 80 by 80 units, which onResize()
 * scales to the real size. Parts that only some icons need come from part(), which makes them once
 * and afterwards hides or shows them.
 */
#include "ui/icons/icon.h"

#include "bag/rules/items.h"
#include "core/levels.h"
#include "game/device.h"
#include "hero/rules/hero.h"
#include "scene/animation.h"
#include "scene/gpu/filters.h"
#include "scene/progress.h"
#include "ui/tips/tips_items.h"

namespace vq
{

namespace
{

constexpr float side = 80;
constexpr Vec2 middle{side / 2, side / 2};
constexpr float numberSize = 18, leastNumberSize = 16; // on the screen, however small the icon is
constexpr int stampTag = 7101, pressTag = 7102, lightTag = 7103;
constexpr float starStep = 13;
// Both lists hold pieces of picture names, indexed by quality - 1. They aren't interchangeable:
// one says violet where the other says purple, and only this one has red.
constexpr std::array qualityNames{"white", "green", "blue", "violet", "orange", "red"};
constexpr std::array rankBadges{"white", "green", "blue", "purple", "orange"};

const ItemKind* kindOf(const std::string& id)
{
    return Device::current().tables.get<ItemKind>().find(id);
}

// Pieces of rank equipment and of a mount have the picture of the whole.
bool isFragment(ItemType type)
{
    return type == ItemType::MRIT || type == ItemType::MTIT2;
}

// The name of a picture, as far as it depends on what is shown.
std::string pictureOf(IconType style, const std::string& id)
{
    // An empty name makes drawPicture() hide the picture.
    if (id.empty())
        return {};
    if (style == IconType::HERO)
        return "avatar_" + id;
    // With a '2' in second place, an "x" replaces the first character: "12005" gives "x2005".
    if (style == IconType::FASHION) // all lords wear the same wings
        return "lord_fashion_icon_" + (id.size() > 1 && id[1] == '2' ? "x" + id.substr(1) : id);
    if (style == IconType::SKILL)
        return id.substr(0, id.find('_')) + "_80_80"; // "SK501_H1": the hero's id isn't in the name
    // An id that isn't in the table, or whose row names no icon, serves as the name itself: "PW1"
    // gives "PW1_80_80".
    const ItemKind* kind = kindOf(id);
    return (kind && !kind->iconName.empty() ? kind->iconName : id) + "_80_80";
}

TextOptions words(float size, std::string color = "ricewhite")
{
    return {.size = fmt::format("{}", size), .color = std::move(color), .outline = "black", .outlineWidth = size / 9};
}

}

QEIcons::QEIcons(const Options& options) : options_(options), body_(add<Node>()), icon_(body_.add<Sprite>())
{
    body_.size(side, side);
    icon_.pos(middle).name("icon");
    size(side, side);
    if (options.tips)
        onClicked(*this, [this] {
            // Looks at the data at the time of the tap, so the tips follow whatever was shown
            // last.
            if (!data_.id.empty())
                showTips(*this, ItemTips{data_.id});
        });
}

QEIcons& QEIcons::show(IconData data)
{
    data_ = std::move(data);
    refresh();
    return *this;
}

void QEIcons::onResize()
{
    // An icon 40 wide gets a scale of 0.5. The refresh after it is needed because drawWords()
    // works out the size of the number from this scale.
    body_.setScale(size().width / side, size().height / side).pos(size().width / 2, size().height / 2);
    refresh();
}

// What only some icons have is made when it is first shown.
template <class Part, class... Args>
Part* QEIcons::part(const char* name, bool shown, Args&&... args)
{
    // The cast is unchecked: a name must go with the same Part in every call. The arguments count
    // only when the part is made, so whatever changes with the data has to be set again on the
    // part returned. A hidden part comes back as null, which lets callers skip the rest.
    auto* found = static_cast<Part*>(body_.child(name));
    if (!found && shown) {
        found = &body_.add<Part>(std::forward<Args>(args)...);
        found->name(name);
    }
    if (found)
        found->visible(shown);
    return shown ? found : nullptr;
}

void QEIcons::refresh()
{
    drawPicture();
    drawSlot();
    drawWords();
    drawMarks();
    drawStars();
    if (options_.style == IconType::HERO)
        drawHero();
}

void QEIcons::drawPicture()
{
    const std::string name = pictureOf(options_.style, data_.id);
    icon_.visible(!name.empty()).filter(data_.grey ? greyFilter() : Filter());
    if (!name.empty())
        icon_.picture(name);
    // The better a fairy is, the more it glitters around her. A sleepy one, from whom nobody can learn, has no light.
    const ItemKind* fairy = options_.style == IconType::SPRITE ? kindOf(data_.id) : nullptr;
    // The names of the animations count from 0: a fairy of quality 3 gets "fairy_eff_2".
    if (Sprite* light = part<Sprite>("light", fairy && fairy->add_fairy_exp > 0))
        light->pos(middle).z(1).run(forever(getAnimation(fmt::format("fairy_eff_{}", fairy->quality - 1))), lightTag);
}

void QEIcons::drawSlot()
{
    const bool item = options_.style == IconType::ITEM;
    const bool bare = options_.style == IconType::ITEM_NO_FRAME || options_.style == IconType::SPRITE;
    // An item has its slot even when empty, the two bare styles never have one, and the others
    // only while there is no id.
    if (Sprite* slot = part<Sprite>("slot", item || (!bare && data_.id.empty()))) {
        const ItemKind* kind = item ? kindOf(data_.id) : nullptr;
        // A grey item takes the white slot whatever its quality. An unknown or missing one gets 0,
        // falls outside the names and ends with the neutral "icon80_80"; quality 4 gives
        // "violet_80_80".
        const int quality = !kind ? 0 : data_.grey ? 1 : kind->quality;
        const bool known = quality >= 1 && quality <= int(qualityNames.size());
        slot->picture(known ? fmt::format("{}_80_80", qualityNames[std::size_t(quality) - 1]) : "icon80_80");
        slot->pos(middle).z(-1);
    }
}

void QEIcons::drawWords()
{
    const bool bare = options_.style == IconType::ITEM_NO_FRAME;
    const float scale = body_.scale().x;
    // Beside a bare icon a 0 is shown as well; elsewhere the number starts at 1.
    if (auto* number = part<QELabel>("numLabel", data_.num > 0 || (bare && data_.num == 0), words(numberSize))) {
        // This is the size on the screen; dividing by the scale below turns it into units of the
        // body. At a scale of 0.5, 18 would come out as 9, so it is raised to 16 and set as 32. A
        // bare icon's number stays at 18 on the screen.
        const float size = bare ? numberSize : std::max(numberSize * scale, leastNumberSize);
        number->style(textStyle(words(size / scale, options_.color)));
        if (options_.style == IconType::SKILL)
            number->tr("lord_level", data_.num);
        else
            number->plain(options_.before + convertNumber(double(data_.num)) + options_.after);
        // A bare icon's number stands to the right of the picture, where the icon's width doesn't
        // bind it.
        if (!bare)
            number->shrink(side - 8);
        number->anchor(bare ? Vec2{0, 0.5f} : Vec2{1, 0})
            .pos(bare ? Vec2{side + 5 / scale, side / 2} : Vec2{side - 6, 3});
        number->z(3);
    }
    if (auto* name = part<QELabel>("name", options_.name && !data_.id.empty(), words(numberSize))) {
        name->style(textStyle(words(numberSize, colorOfItem(data_.id))));
        name->tr("item_name_" + data_.id).shrink(side + 20);
        name->anchor(0.5f, 1).pos(side / 2, -2).z(2);
    }
}

void QEIcons::drawMarks()
{
    const ItemKind* kind = options_.style == IconType::ITEM ? kindOf(data_.id) : nullptr;
    if (Sprite* badge = part<Sprite>("fragment", kind && isFragment(kind->type), "rank_stone_icon"))
        badge->filter(data_.grey ? greyFilter() : Filter()).pos(15, side - 15).z(1);
    const bool hero = options_.style == IconType::HERO; // his corners are taken
    if (Sprite* check = part<Sprite>("check", data_.check, "tick"))
        check->pos(hero ? middle : Vec2{13, side - 13}).z(5);
    if (Sprite* select = part<Sprite>("select", data_.select, "select"))
        select->pos(middle).size(side + 6, side + 6).z(2); // inside, where no list cuts it off
}

void QEIcons::drawStars()
{
    Node* stars = part<Node>("stars", data_.star > 0);
    if (!stars)
        return;
    stars->z(3);
    // Only the difference is removed or added; stars that are already there stay and are just
    // moved.
    while (int(stars->children().size()) > data_.star)
        stars->children().back()->removeNow();
    while (int(stars->children().size()) < data_.star)
        stars->add<Sprite>("star").setScale(0.4f);
    // Centres the row: three stars stand at 27, 40 and 53.
    float x = side / 2 - float(data_.star - 1) / 2 * starStep;
    for (const auto& star : stars->children())
        star->pos(std::exchange(x, x + starStep), 11);
}

void QEIcons::drawHero()
{
    const auto& ranks = Device::current().tables.get<MilitaryQuality>();
    const MilitaryQuality* rank = reachedRow(ranks, data_.military_lv);
    // Without a row the hero counts as quality 1, step 1. The clamp keeps the index into
    // rankBadges within its five names.
    const int quality = rank ? std::clamp(rank->quality, 1, int(rankBadges.size())) : 1;
    part<Sprite>("frame", true)->picture(fmt::format("hero_frame_color{}", quality)).pos(middle).z(1);
    const int step = rank ? rank->quality_lv : 1;
    // The badge appears from step 2 on, with the step written over it.
    Sprite* badge = part<Sprite>("rank", step > 1);
    if (badge) {
        badge->picture(fmt::format("badge_{}", rankBadges[std::size_t(quality) - 1]));
        badge->setScale(0.8f).pos(side - 10, side - 11).z(3);
        part<QELabel>("step", true, words(16))->plain(std::to_string(step)).pos(side - 10, side - 10).z(4);
    } else {
        // The step is a part of its own, not a child of the badge, so it has to be hidden
        // separately.
        part<QELabel>("step", false);
    }

    constexpr float levelStart = 6, besideBadge = 53;
    // Level 0 is shown; a negative one hides the label. Beside a badge it gets 53 units, otherwise
    // 80 - 12 = 68.
    if (auto* level = part<QELabel>("level", data_.lv >= 0, words(18)))
        level->tr("lord_level", data_.lv)
            .shrink(badge ? besideBadge : side - 2 * levelStart)
            .anchor(0, 1)
            .pos(levelStart, side - 3)
            .z(3);
    if (Sprite* type = part<Sprite>("type", !data_.type.empty()))
        type->picture("hero_type_" + data_.type).setScale(0.8f).pos(9, side - 32).z(3);

    // A rate below zero hides its bar. hp and exp lie at the same height, so one covers the other
    // if both are given.
    drawBar("hp", "bar_red", data_.hp_rate, -7);
    drawBar("anger", "bar_yellow", data_.anger_rate, -18);
    drawBar("exp", "bar_blue", data_.exp_rate, -7);
    if (auto* learned = part<QELabel>("learned", data_.exp_obtain >= 0, words(18, "grassgreen")))
        learned->plain("+" + convertNumber(double(data_.exp_obtain))).pos(side / 2, -24).z(3);
}

void QEIcons::drawBar(const char* name, const char* picture, float rate, float y)
{
    constexpr float scale = 0.6f, edge = 3;
    Sprite* back = part<Sprite>(name, rate >= 0, "bar_back");
    if (!back)
        return;
    // Widened by as much as the scale takes away, so the bar comes out exactly as wide as the icon
    // while its height shrinks to 0.6 of the picture's.
    back->size(side / scale, back->picture().size.height).setScale(scale).pos(side / 2, y).z(3);
    // The progress is the only child the back ever gets here; the cast below relies on it.
    if (back->children().empty())
        back->add<Progress>(picture, Progress::Fill::right);
    auto& bar = static_cast<Progress&>(*back->children().front());
    bar.percent(rate * 100).size(back->size().width - 2 * edge, bar.picture().size.height);
    bar.pos(back->size().width / 2, back->size().height / 2);
}

QEIcons& QEIcons::onClicked(Owner& owner, std::function<void()> handler)
{
    // The tap is hooked up at the first call only; later calls just bind their handler to
    // clicked_.
    if (!clickable_)
        onClick([this](const Touch&) {
            Device::current().music.playEffect("click_button_public");
            const float scale = size().width / side;
            // The body already carries the scale of the icon's size, so the dip is relative to it:
            // an icon 40 wide goes to 0.465 and back to 0.5.
            body_.run(sequence(scaleTo(0.05, 0.93f * scale), scaleTo(0.08, scale)), pressTag);
            clicked_.raise();
        });
    clickable_ = true;
    clicked_.bind(owner, std::move(handler));
    return *this;
}

void QEIcons::showStampEft(double duration, double delay)
{
    // The picture waits unseen, large and above its place. fadeIn(0) shows it at once when the
    // delay is over; it then drops to the middle, shrinks slightly too far and springs back to
    // full size.
    icon_.pos(middle + Vec2{-10, 60}).setScale(2.5f).opacity(0);
    icon_.run(
        sequence(wait(delay), fadeIn(0), together(scaleTo(duration, 0.85f), moveTo(duration, middle)), scaleTo(0.1, 1)),
        stampTag);
}

void QEIcons::showLevelUp(int levels, double delay)
{
    // Rays and text are made anew for each call and remove themselves at the end, unlike what
    // comes from part(). The rays lie below the slot, which has z -1.
    auto& rays = body_.add<Sprite>("rays_gold");
    rays.pos(middle).z(-2).setScale(0.3f).opacity(0);
    rays.run(sequence(wait(delay), together(fadeIn(0.2), scaleTo(0.3, 1), rotateBy(2.2, 40)), fadeOut(0.3), removal()));
    auto& text = body_.add<QELabel>(words(numberSize, "grassgreen"));
    text.tr("lord_level", fmt::format("+{}", levels)).pos(middle).z(6).opacity(0);
    // First "+3" or the like rises and fades, then the same label shows the words for a new level.
    // The fade has left it at opacity 0, hence the 255. Holding the label by reference works
    // because the action runs on the label itself and removes it last.
    text.run(sequence(wait(delay), fadeIn(0), moveTo(1, {side / 2, side + 15}), fadeOut(0.25),
                      call([&text] { text.plain(tr("lord_level_up")).shrink(side + 15).opacity(255); }), wait(1.2),
                      removal()));
}

}
