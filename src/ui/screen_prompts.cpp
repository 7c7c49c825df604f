#include "ui/screen_prompts.h"

#include "ui/loading.h"
#include "ui/toast.h"
#include "ui/view.h"

namespace vq
{

namespace
{

// A text with one button, or a question with two. However the player closes it, exactly one answer follows.
class PromptBox final : public View
{
public:
    using Answer = std::function<void()>;

    PromptBox(Game& its, std::string text, bool question, Answer yes, Answer no)
        : View(its, "prompt_box"), text_(std::move(text)), question_(question), yes_(std::move(yes)),
          answer_(std::move(no))
    {
    }

    void build() override
    {
        label("text").setString(text_);
        button("no").onClicked([this] { closeView(); }).visible(question_);
        QEButton& yes = button("yes");
        yes.onClicked([this] {
            answer_ = std::move(yes_);
            closeView();
        });
        if (!question_)
            yes.pos(yes.parent()->size().width / 2, yes.pos().y);
        onKey([this](const std::string& key) {
            if (key == "back")
                closeView();
            return true;
        });
    }

protected:
    bool onCloseView() override
    {
        if (const Answer answer = std::exchange(answer_, {}))
            answer();
        return false;
    }

private:
    std::string text_;
    bool question_;
    Answer yes_, answer_;
};

// What it shows stands above the scenes, so that it stays when one gives way to another.
class ScreenPrompts final : public Prompts
{
public:
    explicit ScreenPrompts(Game& game) : game_(game) {}

    void showMsg(const std::string& text) override
    {
        if (toast_)
            toast_->removeNow();
        toast_ = root().add<Toast>(text, game_.stage.size()).z(SceneManager::TOP_LEVEL_1);
    }
    void tell(const std::string& text, std::function<void()> closed) override
    {
        open(std::make_unique<PromptBox>(game_, text, false, closed, closed));
    }
    void ask(const std::string& text, std::function<void()> yes, std::function<void()> no) override
    {
        open(std::make_unique<PromptBox>(game_, text, true, std::move(yes), std::move(no)));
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
    void open(std::unique_ptr<PromptBox> box)
    {
        box->prepare();
        box->pos(game_.stage.centre());
        root().addChild(std::move(box), SceneManager::MAXIMUM_LEVEL);
    }

    Game& game_;
    Weak<Node> toast_, loading_;
};

}

std::unique_ptr<Prompts> makeScreenPrompts(Game& game)
{
    return std::make_unique<ScreenPrompts>(game);
}

}
