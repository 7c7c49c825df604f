#pragma once

#include "scene/sprite.h"
#include "ui/widgets/label.h"

namespace vq
{

// Boxes to tick, each with its words; or buttons of which one is chosen.
class QECheckBoxGroup : public Node
{
public:
    struct Options {
        std::vector<std::string> texts = {""};
        bool radio = false;  // exactly one is chosen, the first to begin with
        bool column = false; // below each other
        float gap = 24;
        std::string font = "qe_20";
        std::string color = "brown";
        std::vector<std::string> colors; // or one for each

        static void fields(auto& f)
        {
            f("texts", &Options::texts);
            f("radio", &Options::radio);
            f("column", &Options::column);
            f("gap", &Options::gap);
            f("font", &Options::font);
            f("color", &Options::color);
            f("colors", &Options::colors);
        }
    };
    explicit QECheckBoxGroup(const Options& options);

    // Hears what the player does: which box, counted from 0, and how it stands now.
    QECheckBoxGroup& onSelectChanged(Owner& owner, std::function<void(int index, bool selected)> handler);

    // Shows data: the handlers aren't called.
    QECheckBoxGroup& setCheckedAt(int index, bool checked = true);
    bool isCheckedAt(int index) const { return boxAt(index).checked; }
    // The chosen ones in order.
    std::vector<int> getSelectedInfo() const;
    QECheckBoxGroup& setEnabledAt(int index, bool enabled);

protected:
    void onResize() override;

private:
    struct Box {
        Node* node;
        Sprite* mark;
        bool checked = false;
        bool enabled = true;
    };

    const Box& boxAt(int index) const { return boxes_.at(static_cast<std::size_t>(index)); }
    void press(int index);
    void refresh();

    bool radio_;
    Node& row_;
    std::vector<Box> boxes_;
    Signal<int, bool> changed_;
};

}
