/*
 * Turns each message or question into a printed line marked with its kind, such as "toast: "
 * before the text. The object keeps only a reference to the game, so the game has to outlive it.
 */
#include "ui/screen_prompts.h"

#include "ui/label.h"

namespace vq
{

namespace
{

class ScreenPrompts final : public Prompts
{
public:
    explicit ScreenPrompts(Game& game) : game_(game) {}
    void showMsg(const std::string& text) override { printInfo("toast: {}", text); }
    void tell(const std::string& text, std::function<void()>) override { printInfo("box: {}", text); }
    void ask(const std::string& text, std::function<void()>, std::function<void()>) override
    {
        printInfo("question: {}", text);
    }
    void showLoading(bool) override {}

private:
    [[maybe_unused]] Game& game_;
};

}

std::unique_ptr<Prompts> makeScreenPrompts(Game& game)
{
    return std::make_unique<ScreenPrompts>(game);
}

}
