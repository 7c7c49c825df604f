#pragma once

#include "ui/widgets/button.h"

namespace vq
{

class QEScrollList;

// The parts of a layout by their names, for whoever stands on one: a view, a row of a list. A name that the layout
// lacks, or gives to another kind of widget, throws. What a widget has made itself isn't found, nor what stands in a
// row or a page.
class Parts
{
public:
    explicit Parts(Node* root) : root_(*root) {}

    // Null when there is none.
    Node* findPart(std::string_view name) const;

    template <class Widget>
    Widget& part(std::string_view name) const
    {
        auto* found = dynamic_cast<Widget*>(findPart(name));
        if (!found)
            throw DataError(fmt::format("the layout has no fitting part {}", name));
        return *found;
    }
    QEButton& button(std::string_view name) const { return part<QEButton>(name); }
    QELabel& label(std::string_view name) const { return part<QELabel>(name); }
    Sprite& picture(std::string_view name) const { return part<Sprite>(name); }
    QEScrollList& list(std::string_view name) const;

private:
    Node& root_;
};

}
