#include "core/player_text.h"
#include "game/plot_event.h"
#include "lord/view/parts.h"
#include "scene/text/plain_text.h"
#include "ui/widgets/text_input.h"

namespace vq
{

namespace
{

// The guide names its step; then the name is his first, and costs nothing.
struct Naming {
    std::optional<std::string> gId;
    static void fields(auto& f) { f("gId", &Naming::gId); }
};

// A field with the lord's name, and a button with what a new one costs.
class LordCreateName final : public LordView
{
public:
    static constexpr auto EVENT_ON_CREATE_NAME_FINISH = "EVENT_ON_CREATE_NAME_FINISH";

    explicit LordCreateName(Game& its) : LordView(its, "lord_name") {}

    void build() override
    {
        input().setText(lord.name.get());
        input().setPlaceHolder(plainText(lord.name.get()));
        input().onEdit(*this, [this](QETextInput::Edit edit) { makeRoom(edit); });
        for (const char* name : {"ok", "card", "diamonds"})
            button(name).onClicked([this] { send(); });
    }

    void show(const ViewArgs& args) override
    {
        step_ = args.as<Naming>().gId;
        const Items price = renamePrice(game.books);
        setTitleName(step_ ? "word_prompt" : "item_name_CN1");
        button("ok").visible(step_.has_value());
        button("card").visible(!step_ && price.contains(renameCard));
        button("diamonds").setLabelString(std::to_string(price.begin()->second)).visible(!step_ && price.contains("D"));
    }

private:
    QETextInput& input() const { return part<QETextInput>("input"); }

    // The name that a new lord came with goes as soon as he wants to write his own, and comes back if he doesn't.
    void makeRoom(QETextInput::Edit edit)
    {
        const std::string& given = lord.name.get();
        if (step_ && edit == QETextInput::Edit::began && input().getText() == given)
            input().setText("");
        else if (step_ && edit == QETextInput::Edit::ended && input().getText().empty())
            input().setText(given);
    }

    void send()
    {
        const std::string name = tidied(input().getText());
        if (!step_ && !missingOf(game.books, renamePrice(game.books)).empty())
            return game.prompts->showMsg("msg_code_2");
        if (name.empty())
            return game.prompts->showMsg("lord_name_empty");
        if (!step_ && name == lord.name.get())
            return game.prompts->showMsg("lord_name_same");
        if (name.size() > NAME_MAX_LENGTH) {
            input().setText(cutName(name));
            return game.prompts->showMsg("RoleName_tips1");
        }
        game.events.dispatchEvent({PlotEvent::PreChangeName});
        mgr.changeName({name, step_}, *this, [this](const NoAnswer&) {
            game.prompts->showMsg("RoleName_tips6");
            game.events.dispatchEvent({EVENT_ON_CREATE_NAME_FINISH});
            closeView();
        });
    }

    std::optional<std::string> step_;
};

}

void registerLordName(Features& features)
{
    features.view<LordCreateName>("app.lord.view.LordCreateName");
}

}
