#pragma once

#include "game/game.h"
#include "ui/button.h"
#include "ui/frame.h"
#include "ui/layout.h"

namespace vq
{

// A screen made from a layout. The file says what stands where; the class connects it in build() and fills it in
// show(). Opened by itself it gets the frame that its layout names; as a page of another view it gets none.
class View : public BaseView
{
public:
    View(Game& its, std::string layoutName) : BaseView(its), layoutName_(std::move(layoutName)) {}

    // Before it is prepared: it will stand inside another view.
    void asPage(Size room);
    void prepare() override;

    void setTitleName(std::string_view keyOrText);

protected:
    // A part of the layout by its name. An updated layout that lacks it gives way to the one that shipped.
    template <class Widget>
    Widget& part(std::string_view name)
    {
        auto* found = dynamic_cast<Widget*>(child(name));
        if (!found)
            throw DataError(fmt::format("the layout {} has no fitting {}", layoutName_, name));
        return *found;
    }
    QEButton& button(std::string_view name) { return part<QEButton>(name); }
    QELabel& label(std::string_view name) { return part<QELabel>(name); }
    Sprite& picture(std::string_view name) { return part<Sprite>(name); }

    // The room for the view's parts.
    Node& content() { return *content_; }

    void onEnter() override;
    void onResize() override;

private:
    void buildFrom(const std::string& text, const std::string& file);
    void addMask();
    void open();

    std::string layoutName_;
    std::unique_ptr<Layout> layout_;
    Frame* frame_ = nullptr;
    Node* content_ = this;
    Sprite* mask_ = nullptr;
    bool isPage_ = false;
};

}
