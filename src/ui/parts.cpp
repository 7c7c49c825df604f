#include "ui/parts.h"

#include "ui/button.h"
#include "ui/list.h"

namespace vq
{

QEButton& Parts::button(std::string_view name) const
{
    return part<QEButton>(name);
}

QELabel& Parts::label(std::string_view name) const
{
    return part<QELabel>(name);
}

Sprite& Parts::picture(std::string_view name) const
{
    return part<Sprite>(name);
}

QEScrollList& Parts::list(std::string_view name) const
{
    return part<QEScrollList>(name);
}

}
