#include "ui/windows/verify_frame.h"

#include "core/player_text.h"
#include "ui/widgets/rich_text.h"
#include "ui/widgets/text_input.h"

namespace vq
{

namespace
{

constexpr Size promptRoom{470, 92};

// What can't be undone: the player writes a word that he is shown before the button lets him go on.
class QECommonVertifyFrame final : public View
{
public:
    QECommonVertifyFrame(Game& its, VerifyOptions options)
        : View(its, "verify", "app.ui.QECommonVertifyFrame"), options_(std::move(options))
    {
    }

    void build() override
    {
        registerViewType(ViewType::UNKNOWN_TYPE_VIEW); // what it is about stays in sight
        fitInto(
            part<QERichText>("label_prompt").setString(game.device.language.tryGet(options_.prompt, {options_.word})),
            promptRoom);
        button("btn_OK").onClicked([this] { confirm(); });
        addOutside();
        closeWithout(answered);
    }

    Signal<bool> answered;

protected:
    bool onCloseView() override
    {
        answer(false);
        return false;
    }

private:
    // Takes the touches beside the frame, which close it without an answer.
    void addOutside()
    {
        Node& outside = add<Node>().size(game.stage.size()).pos(size().width / 2, size().height / 2).z(-1);
        outside.onTouch([this](Touch& touch) {
            if (!touch.byWheel())
                answered.clear();
            return true;
        });
    }

    void confirm()
    {
        const std::string typed = part<QETextInput>("input").getText();
        const bool matches = options_.caseInsensitive ? isTyped(typed, options_.word) : typed == options_.word;
        if (matches || !options_.keepOpenUntilMatch)
            answer(matches);
    }

    // There is one answer, and whoever hears it finds the frame closed.
    void answer(bool matches)
    {
        if (std::exchange(heard_, true))
            return;
        closeView();
        answered.raise(matches);
    }

    VerifyOptions options_;
    bool heard_ = false;
};

}

View& askForWord(Game& game, VerifyOptions options, Owner& owner, std::function<void(bool matches)> answered)
{
    auto frame = std::make_unique<QECommonVertifyFrame>(game, std::move(options));
    frame->answered.bind(owner, std::move(answered));
    return openAbove(std::move(frame));
}

}
