/*
 * Opens the rules window and fills its list with one row per paragraph. showRules packs the texts
 * into RulesArgs; when the view shows them, they are looked up, cut at line breaks and freed of
 * blank pieces.
 */
#include "ui/windows/rules_view.h"

#include "ui/widgets/rich_text.h"

#include <regex>

namespace vq
{

void showRules(Game& game, std::vector<std::string> paragraphs, std::string title)
{
    game.scenes.getScene()->views.open(RulesView::path, RulesArgs{std::move(paragraphs), std::move(title)});
}

namespace
{

// Each rule is a paragraph of its own, however the texts part them.
std::vector<std::string> paragraphsOf(const RulesArgs& rules)
{
    static const std::regex ends("<br ?/?>|\n");
    std::vector<std::string> paragraphs;
    for (const std::string& text : rules.data) {
        // It has a name because the token iterators point into it while it is cut.
        const std::string markup = LangManager::current().tryGet(text);
        // The -1 asks for the text between the breaks: "a\n\nb" gives "a", an empty piece and "b",
        // and the empty one is dropped.
        for (std::sregex_token_iterator part(markup.begin(), markup.end(), ends, -1), end; part != end; ++part)
            if (QERichText({.text = *part}).text().find_first_not_of(' ') != std::string::npos)
                paragraphs.push_back(*part);
    }
    return paragraphs;
}

}

void RulesView::show(const ViewArgs& args)
{
    const auto rules = args.as<RulesArgs>();
    setTitleName(rules.titleName);
    QEScrollList& paragraphs = list("paragraphs");
    paragraphs.show(paragraphsOf(rules), [width = paragraphs.size().width](ListRow& row, const std::string& text) {
        auto& words = row.widget<QERichText>(TextOptions{.color = "brown", .wrap = width, .align = "left"});
        words.setString(text);
    });
}

}
