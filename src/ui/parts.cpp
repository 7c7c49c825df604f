#include "ui/parts.h"

#include "ui/lists/list.h"
#include "ui/windows/frame.h"

namespace vq
{

namespace
{

// Whether a node only holds what others put into it. A widget has parts of its own.
bool isHolder(const Node& node)
{
    const std::type_info& type = typeid(node);
    return type == typeid(Node) || type == typeid(Sprite) || type == typeid(Frame) || type == typeid(UIScrollView);
}

// Children first. Inside a widget only what a layout has put there is found, like the red dot of a button.
Node* search(const Node& node, std::string_view name, bool inWidget)
{
    for (const auto& child : node.children())
        if (child->name() == name && (!inWidget || child->isLaidOut()))
            return child.get();
    for (const auto& child : node.children()) {
        if (child->children().empty() || dynamic_cast<const Parts*>(child.get()))
            continue;
        if (Node* found = search(*child, name, !isHolder(*child) || (inWidget && !child->isLaidOut())))
            return found;
    }
    return nullptr;
}

}

Node* Parts::findPart(std::string_view name) const
{
    return search(root_, name, false);
}

QEScrollList& Parts::list(std::string_view name) const
{
    return part<QEScrollList>(name);
}

}
