#pragma once

#include "game/game.h"
#include "ui/layout.h"
#include "ui/lists/list.h"
#include "ui/widgets/button.h"
#include "ui/widgets/label.h"
#include "ui/windows/frame.h"

namespace vq
{

// A screen made from a layout. The file says what stands where; the class connects it in build() and fills it in
// show(); an updated file that lacks a part which the class names gives way to the one that shipped.
//
// The head of the layout says how it stands when it is opened by itself; as a page of another view it has none of this.
//     "frame": "MID", "title": "word_mail"     a dialog; see FrameOptions
//     "size": [400, 300]                       a popup without a frame
//     "full": true                             the whole screen, with nothing to be seen behind it
// Dialogs and popups darken what lies behind; a tap there closes them. The back key closes these and all that have a
// button "back".
class View : public BaseView, public Parts
{
public:
    View(Game& its, std::string layoutName, std::string name = {})
        : BaseView(its, std::move(name)), Parts(this), layoutName_(std::move(layoutName))
    {
    }

    void prepare() override;

    void setTitleName(std::string_view keyOrText);

    // For a question: it closes when nobody is left to hear the answer.
    template <class... Args>
    void closeWithout(const Signal<Args...>& listeners)
    {
        onFrame([this, &listeners](float) {
            if (listeners.empty())
                closeView();
        });
    }

    // Prepares a view as a page of this one, which fills `room`. To close the page is to close this view.
    View& addPage(Node& room, std::unique_ptr<View> page);
    template <class V>
    V& addPage(Node& room, std::unique_ptr<V> page)
    {
        return static_cast<V&>(addPage(room, std::unique_ptr<View>(std::move(page))));
    }
    // One that a feature has registered under this path.
    View& addPage(Node& room, const std::string& path);

protected:
    // The room for the view's parts.
    Node& content() { return *content_; }

    // The view has grown into sight, and the player can use it.
    virtual void onScaleOver() {}

    bool onCloseView() override;
    void onEnter() override;
    void onExit() override;
    void onResize() override;

private:
    void buildFrom(const std::string& text, const std::string& file);
    void addMask();
    bool goBack();
    bool isDarkBehind() const;
    void arrived();

    std::string layoutName_;
    std::unique_ptr<Layout> layout_;
    Node* panel_ = nullptr; // what comes into sight: the frame or the popup
    Frame* frame_ = nullptr;
    Node* content_ = this;
    Sprite* mask_ = nullptr;
    float maskAlpha_ = 0;
    Hold opening_;
    View* window_ = nullptr; // of which it is a page
};

// Opens a view above all that is open, even if one of its kind is open already: a question, a notice. With `onTop` it
// stands above everything, and stays when the scene changes.
void openAbove(std::unique_ptr<View> view, bool onTop = false);
template <class V>
V& openAbove(std::unique_ptr<V> view, bool onTop = false)
{
    V& opened = *view;
    openAbove(std::unique_ptr<View>(std::move(view)), onTop);
    return opened;
}

}
