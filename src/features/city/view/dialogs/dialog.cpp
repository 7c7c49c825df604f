/*
 * Gives the city's windows their common behaviour and turns ids and numbers into text and
 * pictures. Once prepared, a window hears of changes to the city and the score, and both lead
 * through redrawSoon to the redraw that the derived class supplies. The free functions keep no
 * state, so other views can call them too.
 */
#include "city/view/dialogs/dialog.h"

namespace vq
{

CityDialog::CityDialog(Game& its, std::string layoutName) : View(its, std::move(layoutName)), city(its.get<CityMgr>())
{
}

void CityDialog::prepare()
{
    View::prepare();
    city.changed.bind(*this, [this] { redrawSoon(); });
    game.user.score().bindUpdate(*this, [this](const auto&...) { redrawSoon(); });
}

void CityDialog::redrawSoon()
{
    constexpr int redrawTag = 9101;
    // The fixed tag lets several changes within one frame end in a single redraw.
    performWithDelay([this] { redraw(); }, 0, redrawTag);
}

CityMgr::Then CityDialog::closing()
{
    return [this] { closeView(); };
}

void CityDialog::addArrows(UIScrollView& list)
{
    constexpr double seconds = 0.2;
    button("left").onClicked([&list] { list.scrollBy({-list.size().width, 0}, seconds); });
    button("right").onClicked([&list] { list.scrollBy({list.size().width, 0}, seconds); });
    list.onScroll(*this, [this, &list] { showArrows(list); });
}

void CityDialog::showArrows(const UIScrollView& list)
{
    button("left").visible(!list.isSideLeft());
    button("right").visible(!list.isSideRight());
}

std::string buildingName(std::string_view kind)
{
    return tr(fmt::format("build_name_{}", kind));
}

std::string soldierName(std::string_view id)
{
    return tr(fmt::format("arms_name_{}", id));
}

std::string technologyName(std::string_view id)
{
    return tr(fmt::format("Research_name_{}", id));
}

std::string resourceName(std::string_view letter)
{
    return tr(fmt::format("word_{}", letter));
}

std::string percent(double share)
{
    // Rounds to two decimals: 0.12344 becomes 1234 and then 12.34.
    return inPercent(std::round(share * 1e4) / 100);
}

std::string coloured(std::string_view colour, std::string_view text)
{
    return fmt::format("<color={}>{}</color>", colour, text);
}

void fitPicture(Sprite& sprite, std::string_view name, Size room)
{
    // The size is measured on a fresh sprite, since the one passed in may still carry the scaled
    // size of an earlier call.
    const Size own = Sprite(name).size();
    // The smaller ratio keeps the proportions and lets both sides fit: 200x100 in a room of
    // 400x400 gives 2 and becomes 400x200.
    const float scale = std::min(room.width / own.width, room.height / own.height);
    sprite.picture(name).size(own.width * scale, own.height * scale);
}

std::string pictureOf(const TechRow& technology)
{
    return (technology.icon.empty() ? technology.id : technology.icon) + "_80_80";
}

}
