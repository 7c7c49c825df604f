/*
 * Guards the way to the administrators' window and offers a window that switches the language.
 * openGm ends at once for accounts that are not administrators'. For the others it opens the
 * window directly if GM_OPEN is set, or else hands the opening as a function to the code window,
 * which calls it once the typed code matches. The language window has a button that leads to
 * openGm too.
 */
#include "developer/model/gm_mgr.h"
#include "developer/view/developer.h"
#include "login/model/login_mgr.h"
#include "setting/view/setting.h"
#include "ui/view.h"
#include "ui/widgets/text_input.h"

namespace vq
{

namespace
{

constexpr const char* accessView = "app.View.GM.GMControlView";

// What the access code opens.
struct Access {
    bool anyCase = false;
    // May be empty; confirm then only closes the window.
    std::function<void()> granted;
};

std::string inCapitals(std::string text)
{
    // toupper is undefined for negative values other than EOF, and a plain char may be negative
    // for bytes beyond ASCII, hence the cast through unsigned char.
    for (char& letter : text)
        letter = static_cast<char>(std::toupper(static_cast<unsigned char>(letter)));
    return text;
}

// Asks for the access code. A build without one lets nobody through.
class GMControlView final : public View
{
public:
    explicit GMControlView(Game& its) : View(its, "gm_access") {}

    void build() override
    {
        button("confirm").onClicked([this] { confirm(); });
        button("cancel").onClicked([this] { closeView(); });
    }
    void show(const ViewArgs& args) override { access_ = args.as<Access>(); }

private:
    bool verify() const
    {
        const std::string &typed = part<QETextInput>("code").getText(), &code = game.device.config.GM_ACCESS_CODE;
        return access_.anyCase ? inCapitals(typed) == inCapitals(code) : typed == code;
    }

    void confirm()
    {
        // This is also what keeps a build without a code shut: verify would find two empty texts
        // equal.
        if (part<QETextInput>("code").getText().empty())
            return game.prompts->showMsg("gm_code_missing");
        if (!verify())
            return game.prompts->showMsg("gm_code_wrong");
        // Taken out of the member first, so that the function outlives this view if closing
        // destroys it.
        const auto granted = std::move(access_.granted);
        closeView();
        if (granted)
            granted();
    }

    Access access_;
};

// A language at a touch, without a question.
class GMChangeLanguage final : public View
{
public:
    explicit GMChangeLanguage(Game& its) : View(its, "gm_language") {}

    void build() override
    {
        constexpr const char* codes[] = {"zh_tw", "zh", "en", "fr", "de", "it", "es", "pt", "tr", "id"};
        constexpr std::size_t aColumn = 4;
        constexpr Vec2 first{92, -66}, step{172, -50};
        label("heading").plain(_TC("word_Languages"));
        const std::string now = game.device.language.getNowLang();
        for (std::size_t i = 0; i < std::size(codes); ++i) {
            // Fills columns of four from the top. For i = 5, "it", the column is 1 and the row 1,
            // so the button stands at 92 + 172 = 264 and -66 - 50 = -116.
            const Vec2 place{float(i / aColumn) * step.x, float(i % aColumn) * step.y};
            auto& language = part<Node>("languages")
                                 .add<QEButton>(QEButton::Options{
                                     .style = "blue", .text = fmt::format("language_{}", codes[i]), .margin = 2});
            language.size(160, 44).pos(first + place).name(codes[i]);
            // The language in use cannot be chosen again. If none is known, the first, zh_tw,
            // counts as the one in use.
            language.setIsEnabled(now.empty() ? i > 0 : now != codes[i]);
            language.onClicked([this, code = codes[i]] { restartIn(game, code); });
        }
        const std::string store = game.device.platform->channelType();
        button("gm").onClicked([this] { openGm(game); }).visible(store != "GooglePlay" && store != "QQ");
        button("server").onClicked([this] { game.get<LoginMgr>().getServerInfo(); });
    }
};

}

void openGm(Game& game)
{
    if (!game.get<GmMgr>().isAdministrator())
        return;
    const auto open = [&game] { game.scenes.getScene()->openView(gmView); };
    if (game.device.config.GM_OPEN)
        open();
    else
        game.scenes.getScene()->openView(accessView, Access{true, open});
}

void registerAccess(Features& features)
{
    features.view<GMControlView>(accessView);
    features.view<GMChangeLanguage>(languageSwitch);
}

}
