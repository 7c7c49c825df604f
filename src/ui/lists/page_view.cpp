#include "ui/lists/page_view.h"

#include <utility>

namespace vq
{

namespace
{

constexpr float TOUCH_LENGTH_FOR_PAGE = 60;
constexpr double turnTime = 0.3;
constexpr float dotStep = 22;

}

QEPageView::QEPageView(const Options& options) : QEScrollList(options)
{
    showMore(false); // pages are whole
    // While a finger drags, the page stays the current one.
    onScroll(*this, [this] {
        if (!held() && !running(slideTag))
            standOnPage();
    });
}

// A last page that isn't full begins sooner.
float QEPageView::startOf(int page) const
{
    return std::min(static_cast<float>(page) * pageLength(), vertical() ? farthest().y : farthest().x);
}

void QEPageView::turnedTo(int page)
{
    if (page != std::exchange(page_, page))
        turned_.raise(page);
}

// Entries that come and go may leave the view between two pages, or on another one than before.
void QEPageView::standOnPage()
{
    const int last = std::max(0, getMaxPage() - 1);
    const auto off = [this](int page) { return std::abs(startOf(page) - place()); };
    int nearest = std::min(page_, last);
    for (int page = 0; page <= last; ++page)
        if (off(page) < off(nearest))
            nearest = page;
    turnedTo(nearest);
    if (off(nearest) > 1)
        setCurPage(nearest, stage() != nullptr);
}

// Pages grow and shrink with the view, and the player stays on his.
void QEPageView::onResize()
{
    const int page = page_;
    QEScrollList::onResize();
    setCurPage(page);
}

int QEPageView::getMaxPage()
{
    getCounts(); // brings the list up to date
    const Size& whole = content().size();
    const float length = vertical() ? whole.height : whole.width;
    return pageLength() > 0 ? static_cast<int>(std::ceil(length / pageLength() - 0.01f)) : 0;
}

void QEPageView::setCurPage(int page, bool animated)
{
    if (page < 0 || page >= getMaxPage())
        return;
    const float start = static_cast<float>(page) * pageLength();
    stop(slideTag); // a quick player turns on before the page has arrived
    scrollTo(vertical() ? Vec2{0, start} : Vec2{start, 0}, animated ? turnTime : 0);
    turnedTo(page);
}

void QEPageView::release(Vec2 speed)
{
    const int count = getMaxPage();
    if (count == 0)
        return settle();
    const float last = vertical() ? speed.y : speed.x;
    const float pulled = place() - startOf(page_);
    const float decides = std::abs(last) >= flickSpeed ? last : std::abs(pulled) >= TOUCH_LENGTH_FOR_PAGE ? pulled : 0;
    const int page = page_ + (decides > 0) - (decides < 0);
    setCurPage(std::clamp(page, 0, count - 1), true);
}

// A finger may have stopped the pages on their way, and some may have gone meanwhile.
void QEPageView::settle()
{
    turnedTo(std::clamp(page_, 0, std::max(0, getMaxPage() - 1)));
    if (std::abs(startOf(page_) - place()) > 1 && getMaxPage() > 0)
        setCurPage(page_, true);
    else
        QEScrollList::settle();
}

QEPageBar::QEPageBar(const Options& options)
{
    setMaxPage(options.pages);
}

void QEPageBar::setMaxPage(int pages)
{
    if (std::cmp_equal(pages, children().size()))
        return;
    removeAllChildren();
    for (int i = 0; i < pages; ++i)
        add<Sprite>("page").pos(dotStep * (static_cast<float>(i) + 0.5f), dotStep / 2);
    size(dotStep * static_cast<float>(pages), dotStep);
    setCurPage(page_);
}

void QEPageBar::setCurPage(int page)
{
    page_ = page;
    for (std::size_t i = 0; i < children().size(); ++i)
        static_cast<Sprite&>(*children()[i]).picture(static_cast<int>(i) == page ? "page_on" : "page");
}

void QEPageBar::follow(QEPageView& view)
{
    auto keepUp = [this, view = Weak(view)](float) {
        if (!view)
            return;
        setMaxPage(view->getMaxPage());
        if (view->getCurPage() != page_)
            setCurPage(view->getCurPage());
    };
    keepUp(0);
    onFrame(keepUp);
}

}
