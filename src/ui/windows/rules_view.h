#pragma once

#include "ui/view.h"

namespace vq
{

// What the question marks open:
//
//     views.open(RulesView::path, RulesArgs{{"arena_rules1", "arena_rules2"}});
struct RulesArgs {
    std::vector<std::string> data; // a paragraph each: keys, or markup as it stands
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
    void build() override { registerViewType(ViewType::UNKOWN_TYPE_VIEW); } // what it explains stays in sight
    void show(const ViewArgs& args) override;
};

}
