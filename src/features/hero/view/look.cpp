/*
 * Turns a hero's figures into what the windows draw: icon data, coloured labels, bar fills,
 * before-and-after lines and marks for the guide. The functions keep no state of their own; those
 * that need a table read it from the current device. Qualities are clamped to the known range, and
 * a rank's emblem stops at the highest rank, before they choose a colour or a picture.
 */
#include "hero/view/look.h"

#include "core/levels.h"
#include "game/game.h"
#include "hero/rules/growth.h"
#include "hero/rules/ranks.h"
#include "hero/rules/skills.h"
#include "ui/look.h"
#include "ui/tips/tips_items.h"
#include "ui/widgets/progress_bar.h"

namespace vq
{

namespace
{

Tables& tables()
{
    return Device::current().tables;
}

}

IconData portraitOf(const Hero& hero)
{
    return {.id = hero.id, .lv = hero.lv, .military_lv = hero.military_lv};
}

std::string largeModelOf(const std::string& id)
{
    return "large_M" + id;
}

void showQuality(QELabel& label, int quality)
{
    quality = std::clamp(quality, 1, Hero::topQuality);
    label.tr(fmt::format("hero_quality_{}", quality)).color(colorOf(colorOfHeroQuality(quality)));
}

void showRank(QELabel& label, int rank)
{
    // When no row is reached, the label takes the colour of quality 1.
    const MilitaryQuality* step = reachedRow(tables().get<MilitaryQuality>(), rank);
    label.tr("rank_name_" + rankEmblem(rank)).color(colorOf(colorOfQuality(step ? step->quality : 1)));
}

std::string rankEmblem(int rank)
{
    return fmt::format("RK{}", std::min(rank, highestRank(tables())));
}

Color lightOfQuality(int quality)
{
    // Quality 1 takes the first light. The clamp comes before the subtraction, as quality 0 would
    // otherwise wrap to a huge index.
    constexpr std::array<std::uint32_t, Hero::topQuality> lights{0x7fc4ff, 0xc77dff, 0xffab3d, 0xff5a4a};
    return rgb(lights[std::size_t(std::clamp(quality, 1, Hero::topQuality)) - 1]);
}

void showExp(QEProgressBar& bar, const Hero& hero, int levelsGained)
{
    constexpr int refillTag = 1202;
    constexpr double refillDelay = 1;
    const LevelProgress progress = progressOf(hero, tables().get<HeroLevel>());
    bar.setRate(double(progress.learned), double(progress.span), progress.span == 0);
    // While a refill is still waiting, a call without gained levels also takes the path of the
    // full bar, so that a mere refresh doesn't drop the bar to its new rate too early.
    if (levelsGained <= 0 && !bar.running(refillTag))
        return bar.updateScale(progress.rate());
    bar.updateScale(1);
    // The rate is copied, since progress is gone by the time the delay ends.
    bar.performWithDelay([&bar, rate = progress.rate()] { bar.restart(rate); }, refillDelay, refillTag);
}

void showGathered(QEProgressBar& bar, const SoulStones& stones)
{
    bar.setRate(double(stones.held), double(stones.needed));
    // 30 of 80 stones fill 0.375 of the bar; the floor of 1 keeps a need of zero from dividing.
    bar.updateScale(stones.suffice() ? 1 : float(stones.held) / float(std::max<std::int64_t>(1, stones.needed)));
}

std::string percentOf(double share)
{
    // Keeps two decimals: 0.12346 becomes 1234.6, is rounded to 1235 and shown as 12.35.
    return inPercent(std::round(std::abs(share) * 1e4) / 100);
}

std::string teamSkillEffect(const std::string& skill, std::string_view color)
{
    const TeamSkill* row = tables().get<TeamSkill>().find(skill);
    if (!row || row->effect.empty())
        return {};
    // The figure is that of the row's first effect; further ones aren't shown.
    return tr("new_legion_desc_" + skill,
              Markup{fmt::format("<color={}>{}</color>", color, percentOf(row->effect.begin()->second))});
}

std::vector<Upgrade::Line> growthLines(const Hero& before, const Hero& after)
{
    const HeroKind& kind = tables().get<HeroKind>().at(before.id);
    // Both sides use the kind of the first hero, so the two must be the same hero at different
    // stars or qualities.
    const Attributes now = kind.growth(before.star, before.quality), next = kind.growth(after.star, after.quality);
    std::vector<Upgrade::Line> lines;
    for (const Attribute& point : attributeList)
        if (point.growthName)
            lines.push_back({point.growthName, textOf(now.*point.of), textOf(next.*point.of)});
    return lines;
}

std::vector<Upgrade::Line> risenLines(const Attributes& before, const Attributes& after)
{
    std::vector<Upgrade::Line> lines;
    // Equal or lower values give no line, so the list may be empty.
    for (const auto& [id, of, growthName] : attributeList)
        if (after.*of > before.*of)
            lines.push_back({std::string("word_") + id, textOf(before.*of), textOf(after.*of)});
    return lines;
}

void markInRow(Game& game, Node& part, const std::vector<std::string>& controlIds)
{
    constexpr const char* name = "guide_mark";
    // Rows are filled again and again, so the old mark goes first, even when no new one follows.
    if (Node* before = part.child(name))
        before->removeNow();
    if (controlIds.empty())
        return;
    Node& mark = part.add<Node>().name(name).size(part.size()).pos(part.size().vec() * 0.5f);
    for (const std::string& id : controlIds)
        game.controls.registerControlID(id, {&mark});
}

}
