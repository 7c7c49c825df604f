#pragma once

#include "game/game.h"
#include "ui/button.h"
#include "ui/frame.h"
#include "ui/label.h"
#include "ui/layout.h"
#include "ui/list.h"

namespace vq
{

// A screen made from a layout. The file says what stands where; the class connects it in build() and fills it in
// show(); an updated file that lacks a part which the class names gives way to the one that shipped. Opened by itself
// it gets the frame that its layout names; as a page of another view it gets none.
class View : public BaseView, protected Parts
{
public:
    View(Game& its, std::string layoutName) : BaseView(its), Parts(this), layoutName_(std::move(layoutName)) {}

    // Before it is prepared: it will stand inside another view.
    void asPage(Size room);
    void prepare() override;

    void setTitleName(std::string_view keyOrText);

protected:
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
