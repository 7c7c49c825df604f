#pragma once

#include "ui/view.h"

namespace vq
{

// What the question marks open: a paragraph each, keys or markup as it stands.
//
//     showRules(game, {"arena_rules1", "arena_rules2"});
void showRules(Game& game, std::vector<std::string> paragraphs, std::string title = "word_explain");

struct RulesArgs {
    std::vector<std::string> data;
    std::string titleName = "word_explain";

    static void fields(auto& f)
    {
        f("data", &RulesArgs::data);
        f("titleName", &RulesArgs::titleName);
    }
};

class RulesView final : public View
{
public:
    static constexpr const char* path = "app.commonView.RulesView";

    explicit RulesView(Game& its) : View(its, "rules") {}
    void build() override { registerViewType(ViewType::UNKNOWN_TYPE_VIEW); } // what it explains stays in sight
    void show(const ViewArgs& args) override;
};

}
