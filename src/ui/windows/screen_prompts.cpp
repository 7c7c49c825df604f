#include "ui/windows/screen_prompts.h"

#include "ui/notices/toast.h"
#include "ui/windows/loading.h"
#include "ui/windows/message_box.h"

namespace vq
{

namespace
{

// What it shows stands above the scenes, so that it stays when one gives way to another.
class ScreenPrompts final : public Prompts
{
public:
    explicit ScreenPrompts(Game& game) : game_(game) {}

    void showMsg(const std::string& text) override
    {
        game_.device.music.playEffect("message");
        if (toast_ && toast_->said() == text)
            return toast_->repeat();
        if (toast_)
            toast_->removeNow();
        toast_ = root().add<Toast>(text, roomForMessages());
        toast_->z(SceneManager::TOP_LEVEL_1);
    }
    void tell(const std::string& text, std::function<void()> closed) override
    {
        createMsgBox(game_, {.text = text, .onTop = true}, game_, [closed = std::move(closed)](const MsgBoxAnswer&) {
            if (closed)
                closed();
        });
    }
    void ask(const std::string& text, std::function<void()> yes, std::function<void()> no) override
    {
        createMsgBox(game_, {.text = text, .type = MsgBoxType::eQuery, .onTop = true}, game_,
                     [yes = std::move(yes), no = std::move(no)](const MsgBoxAnswer& answer) {
                         if (const auto& next = answer.confirmed ? yes : no)
                             next();
                     });
    }
    void showLoading(bool shown) override
    {
        if (loading_)
            loading_->removeNow();
        if (shown)
            loading_ = root().add<QELoading>(game_.stage.size()).z(SceneManager::LOADING_LEVEL);
    }

private:
    Node& root() { return game_.stage.root(); }

    // Over a window, messages hide no more than its title. A scene without windows has a place for them, its control
    // "messages", where they hide nothing.
    Rect roomForMessages() const
    {
        constexpr float widest = 800; // between the corner and the close button of a large window
        const BaseScene* scene = game_.scenes.getScene();
        const Controls::Control* kept = game_.controls.getControlById("messages");
        if (kept && kept->ctrl && scene && !scene->views.top())
            return kept->ctrl->worldBounds();
        const Rect safe = game_.stage.safeArea();
        const float width = std::min(widest, safe.width);
        return {safe.centre().x - width / 2, safe.y, width, safe.height};
    }

    Game& game_;
    Weak<Toast> toast_;
    Weak<Node> loading_;
};

}

std::unique_ptr<Prompts> makeScreenPrompts(Game& game)
{
    return std::make_unique<ScreenPrompts>(game);
}

}
