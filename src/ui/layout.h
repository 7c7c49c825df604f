#pragma once

#include "core/record.h"
#include "game/features.h"
#include "scene/node.h"

#include <map>
#include <set>

// Screens as data. A layout file lists parts; each names its kind and itself, and says where it stands:
//
//     { "frame": "MID", "title": "word_mail",
//       "children": [
//         { "list": "mails", "anchor": "top-left", "at": ["left+16", "top-16"], "size": [440, 360] },
//         { "button": "take", "at": ["right-110", "bottom+36"], "style": "green", "text": "word_receive" } ] }
//
// `at` is the place of the part's anchor (its centre, unless told), measured from an edge or the centre of its parent.
// A size may follow the parent too: ["full-32", 40]. What else a part may say are the fields of its widget's Options.

namespace vq
{

// A length that may depend on the parent: 40, "left+16", "centre", "top-16", "full-32".
struct Measure {
    float part = 0;   // of the parent's length
    float offset = 0; // added to it

    float in(float parentLength) const { return part * parentLength + offset; }
    // A length that is no shorter than the parent's.
    bool fills() const { return part >= 1 && offset >= 0; }
};

// What every part may say, whatever its kind.
struct PartOptions {
    Value at;
    Value size;
    Value anchor;
    float scale = 1;
    float rotation = 0;
    float opacity = 255;
    bool cover = false; // grows in its own shape until it covers its parent
    int z = 0;
    bool visible = true;

    static void fields(auto& f)
    {
        f("at", &PartOptions::at);
        f("size", &PartOptions::size);
        f("anchor", &PartOptions::anchor);
        f("scale", &PartOptions::scale);
        f("rotation", &PartOptions::rotation);
        f("opacity", &PartOptions::opacity);
        f("cover", &PartOptions::cover);
        f("z", &PartOptions::z);
        f("visible", &PartOptions::visible);
    }
};

// How a kind of widget is made from its part of a layout.
struct WidgetKind {
    std::function<std::unique_ptr<Node>(const Value& options)> make;
    std::set<std::string, std::less<>> fields; // the names of its options
    std::function<Node&(Node&)> room = {};     // where its children go, when it isn't the widget itself
};

namespace layout
{
template <record::Record Options>
std::set<std::string, std::less<>> fieldNames()
{
    std::set<std::string, std::less<>> names;
    auto field = [&](const char* name, auto...) { names.emplace(name); };
    Options::fields(field);
    return names;
}
}

// A widget class has a record `Options` and is made from one. Children go into its `content()` if it has one.
template <class Widget>
WidgetKind widgetKind()
{
    using Options = typename Widget::Options;
    WidgetKind kind{[](const Value& options) { return std::make_unique<Widget>(readRecord<Options>(options)); },
                    layout::fieldNames<Options>()};
    if constexpr (requires(Widget & widget) { widget.content(); })
        kind.room = [](Node& node) -> Node& { return static_cast<Widget&>(node).content(); };
    return kind;
}

// A feature's own widget, for any layout: registerWidget<CostRow>(features, "cost_row").
template <class Widget>
void registerWidget(Features& features, const std::string& kind)
{
    features.widgets[kind] = std::make_shared<const WidgetKind>(widgetKind<Widget>());
}

// By the name that layouts use: one of the common ones in widget_kinds.cpp, or a feature's. Null when there is none.
const WidgetKind* findWidgetKind(std::string_view name);

// The parts of one layout, which follow when the room they stand in changes.
class Layout
{
public:
    // Reads the text of a layout file. A wrong one throws DataError with the file, the line and the reason.
    Layout(std::string_view text, std::string file);
    // A layout that stands inside another layout's file: the row of a list.
    static Layout within(const Value& head) { return Layout(std::make_shared<const Sheet>("row", head)); }

    // The same parts for another room, without reading the file again.
    Layout again() const { return Layout(sheet_); }

    // What the file says beside its parts: the frame, the title.
    const Value& head() const { return sheet_->head; }

    // Every text in the file, among them the names of its pictures.
    std::vector<std::string> words() const;

    // The size that the file asks for the whole, which may follow the room it gets; nothing when it says none.
    Size sizeIn(Size room) const;

    // Makes the parts and puts them into a node. `covered` is what the phone covers at its edges (Stage::coveredIn). A
    // part that fills the node reaches under that; all others, also those inside such a part, stand beside it.
    void addTo(Node& parent, const Insets& covered = {});
    // Puts every part back into its place, after a size has changed.
    void arrange(const Insets& covered = {});

private:
    struct Sheet {
        std::string file;
        Value head;
        std::string text = {}; // none for a part of another file
    };
    static constexpr int whole = -1, roomOfItsOwn = -2; // for `within`: the layout's node, or a widget's content

    struct Placed {
        Weak<Node> node;
        int within = whole;  // the part that it stands in
        Insets covered = {}; // of its own room
        Measure x, y, width, height;
        bool sized = false;
        Size cover; // its own size, when it covers its parent
    };

    explicit Layout(std::shared_ptr<const Sheet> sheet) : sheet_(std::move(sheet)) { checkHead(); }
    void checkHead() const;
    void addAll(Node& parent, const Value& parts, const std::string& path, int within);
    void add(Node& parent, const Value& part, const std::string& path, int within);
    [[noreturn]] void refuse(const std::string& path, std::string_view why) const;

    std::shared_ptr<const Sheet> sheet_;
    std::vector<Placed> placed_;
};

}
