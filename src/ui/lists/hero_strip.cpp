/*
 * Sorts the heroes into a list of ids and lets one be chosen between two arrow buttons. show()
 * builds the order, fills the list and then calls pick(), so the opening choice takes the same
 * path as a tap. pick() stores the choice, has the rows refilled to mark it and raises the signal.
 * Rows look their hero up by id whenever they are filled, so the set given to show() must outlive
 * them.
 */
#include "ui/lists/hero_strip.h"

#include "ui/icons/icon.h"

#include <tuple>

namespace vq
{

namespace
{

constexpr auto adding = "add"; // the last row's id, in place of a hero's: leads to more heroes
constexpr std::size_t mostForAdding = 31;
constexpr float heroStep = 94; // from hero to hero
constexpr float arrowRoom = 40;
constexpr double pageTime = 0.2;

// Heroes in the battle first, then by level and power.
bool better(const Hero& a, const Hero& b)
{
    auto rank = [](const Hero& hero) { return std::tuple(hero.battle_on, hero.lv, hero.sword); };
    return rank(a) > rank(b);
}

}

QECommonHeroScrollView::QECommonHeroScrollView(const Options& options)
    : add_(options.add), list_(Node::add<QEScrollList>(QEScrollList::Options{.row = {{"size", {"full", heroStep}}}})),
      up_(Node::add<QEButton>(QEButton::Options{.image = "next"})),
      down_(Node::add<QEButton>(QEButton::Options{.image = "next"}))
{
    up_.onClicked([this] { list_.scrollBy({0, -heroStep}, pageTime); }).rotation(-90).setScale(0.8f);
    down_.onClicked([this] { list_.scrollBy({0, heroStep}, pageTime); }).rotation(90).setScale(0.8f);
    list_.onScroll(*this, [this] { setBarButtonEnabled(); });
    size(100, 460);
}

void QECommonHeroScrollView::onResize()
{
    const auto [width, height] = size();
    up_.pos(width / 2, height - arrowRoom / 2);
    down_.pos(width / 2, arrowRoom / 2);
    list_.size(width, height - 2 * arrowRoom).pos(width / 2, height / 2);
}

void QECommonHeroScrollView::show(const BindableArray<Hero>& heroes, std::string chosen)
{
    std::vector<const Hero*> sorted;
    for (const auto& [id, hero] : heroes)
        sorted.push_back(&hero);
    std::stable_sort(sorted.begin(), sorted.end(), [](const Hero* a, const Hero* b) { return better(*a, *b); });
    std::vector<std::string> ids;
    for (const Hero* hero : sorted)
        ids.push_back(hero->id);
    if (!heroes.find(chosen))
        chosen = ids.empty() ? std::string() : ids.front();
    // Found before the adding row is appended, so it counts heroes only. That row comes with up to
    // 31 heroes, making 32 rows at most; from 32 heroes on it is left out.
    const auto place = std::find(ids.begin(), ids.end(), chosen) - ids.begin();
    if (add_ && ids.size() <= mostForAdding)
        ids.emplace_back(adding);

    // pick() ignores the hero that is already chosen. Clearing the choice lets show() raise the
    // signal even when the same hero is picked again.
    chosen_.clear();
    list_.show(ids, [this, &heroes](ListRow& row, const std::string& id) {
        auto& icon = row.widget<QEIcons>(QEIcons::Options{.style = IconType::HERO});
        const Hero* const hero = heroes.find(id);
        if (!hero) {
            icon.show({.id = id}).onClicked([this] { added_.raise(); });
            return;
        }
        icon.show({.id = id,
                   .select = id == chosen_,
                   .lv = hero->lv,
                   .star = hero->star,
                   .military_lv = hero->military_lv,
                   .type = hero->type});
        icon.onClicked([this, id] { pick(id); });
    });
    // A list filled from a vector has places as its keys, not hero ids: the fourth hero is "3".
    list_.scrollToItem(std::to_string(place));
    pick(chosen);
    setBarButtonEnabled();
}

void QECommonHeroScrollView::pick(const std::string& hero)
{
    if (hero.empty() || hero == chosen_)
        return;
    chosen_ = hero;
    list_.refresh();
    picked_.raise(hero);
}

void QECommonHeroScrollView::setBarButtonEnabled()
{
    up_.setIsEnabled(!list_.isSideTop());
    down_.setIsEnabled(list_.isSideBottom());
}

}
