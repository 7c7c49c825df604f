#include "ui/windows/rules_view.h"

#include "ui/widgets/rich_text.h"

namespace vq
{

void showRules(Game& game, std::vector<std::string> paragraphs, std::string title)
{
    game.scenes.getScene()->views.open(RulesView::path, RulesArgs{std::move(paragraphs), std::move(title)});
}

void RulesView::show(const ViewArgs& args)
{
    const auto rules = args.as<RulesArgs>();
    setTitleName(rules.titleName);
    QEScrollList& paragraphs = list("paragraphs");
    paragraphs.show(rules.data, [width = paragraphs.size().width](ListRow& row, const std::string& text) {
        auto& words = row.widget<QERichText>(TextOptions{.color = "brown", .wrap = width, .align = "left"});
        words.setString(text);
    });
}

}
