#pragma once

#include "overlay/model/ui_mgr.h"
#include "ui/view.h"

namespace vq
{

// The rows and columns of icons around the screen. They follow the lord's level, the story and the features' offers by
// themselves. The bottom row folds away to the right, and has a second row above it that comes up on a tap.
class IconBars final : public View
{
public:
    IconBars(Game& its, std::string sceneId);

    void build() override;

    // Whether a bar has any icon.
    bool has(IconBar bar) const { return !standing_.at(bar).empty(); }
    // Where messages stand below the first line of icons, they keep between these.
    void keepMessagesBetween(float left, float right);
    // After icons have come or gone.
    Signal<> changed;

protected:
    void onResize() override;

private:
    void refreshSoon();
    void refresh();
    void arrange();
    void callForHidden();
    void keepRoomForMessages();
    float rowWidth();
    void fold(bool folded);
    void slideMore(bool open);
    bool isSliding();
    void unfoldAtOnce();

    std::string sceneId_;
    CommunicateUIMgr& ui_;
    std::map<IconBar, std::vector<std::string>> standing_;
    std::map<std::string, Node*> icons_;
    bool folded_ = false;
    float messagesBegin_ = std::numeric_limits<float>::max(), messagesEnd_ = messagesBegin_;
};

}
