#pragma once

#include "ui/lists/list.h"
#include "ui/widgets/label.h"

namespace vq
{

// A row that shows the choice made, and opens the list of all choices when it is tapped. Choices count from 0.
class QEDropDownList : public Node
{
public:
    struct Options {
        std::vector<std::string> texts; // keys or finished texts
        std::string text = "word_all";  // until something is chosen
        int rows = 6;                   // more of them scroll

        static void fields(auto& f)
        {
            f("texts", &Options::texts);
            f("text", &Options::text);
            f("rows", &Options::rows);
        }
    };
    explicit QEDropDownList(const Options& options);

    void setTexts(std::vector<std::string> texts);

    // Follows a choice that differs from the last one.
    void onSelect(Owner& owner, std::function<void(int index)> step) { selected_.bind(owner, std::move(step)); }
    void onItemSelect(int index);
    // The same without telling anybody.
    void setCurSelectIndex(int index);
    int getCurSelectIndex() const { return index_; }

    void showDropDownList(bool open);

protected:
    void onResize() override;

private:
    Options options_;
    Sprite& face_;
    QELabel& label_;
    Sprite& arrow_;
    Weak<Node> list_; // while it is open
    Signal<int> selected_;
    int index_ = -1;
};

}
