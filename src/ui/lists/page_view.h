#pragma once

#include "ui/lists/list.h"

namespace vq
{

// A list that stands still only at whole pages, each as long as the view: a swipe or a call turns one. With rows as
// large as the view, every entry is a page of its own. Pages count from 0.
class QEPageView : public QEScrollList
{
public:
    explicit QEPageView(const Options& options);

    int getMaxPage();
    int getCurPage() const { return page_; }
    // A page that doesn't exist changes nothing.
    void setCurPage(int page, bool animated = false);
    void turnPage(int pages, bool animated = true) { setCurPage(page_ + pages, animated); }

    // Follows each change of the page.
    void onPageChange(Owner& owner, std::function<void(int page)> step) { turned_.bind(owner, std::move(step)); }

protected:
    void release(Vec2 speed) override;
    void roll(float notches) override { turnPage(notches > 0 ? 1 : -1); }
    void settle() override;
    void onResize() override;

private:
    float pageLength() const { return vertical() ? size().height : size().width; }
    float place() const { return vertical() ? scrolled().y : scrolled().x; }
    float startOf(int page) const;
    void turnedTo(int page);
    void standOnPage();

    int page_ = 0;
    Signal<int> turned_;
};

// A dot for each page, the current one lit.
class QEPageBar : public Node
{
public:
    struct Options {
        int pages = 1;
        static void fields(auto& f) { f("pages", &Options::pages); }
    };
    explicit QEPageBar(const Options& options);

    void setMaxPage(int pages);
    void setCurPage(int page);
    // Keeps in step with a view, also when its pages come and go.
    void follow(QEPageView& view);

private:
    int page_ = 0;
};

}
