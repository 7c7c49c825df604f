#pragma once

#include "core/bindable_array.h"
#include "core/table.h"
#include "ui/layout.h"
#include "ui/lists/scroll_view.h"
#include "ui/parts.h"

namespace vq
{

// One row of a list. It stands for one entry as long as that is in sight, and then for another; what was bound to it
// ends each time. So a filling says everything anew.
class ListRow : public Node, public Parts
{
public:
    ListRow() : Parts(this) {}

    // Of the entry, as text.
    const std::string& key() const { return key_; }
    // A tap on the row. With a step for a double tap, that for a single one waits a moment.
    void onClicked(std::function<void()> once, std::function<void()> twice = {});
    // The one widget that a row without a layout consists of, made by the first filling. It gives the row its size,
    // unless the list says one.
    template <class Widget, class... Args>
    Widget& widget(Args&&... args)
    {
        return children().empty() ? add<Widget>(std::forward<Args>(args)...)
                                  : static_cast<Widget&>(*children().front());
    }

protected:
    void onResize() override;

private:
    friend class QEScrollList;

    void tapped();

    std::string key_;
    std::size_t place_ = 0;      // among the entries
    std::optional<float> start_; // where it begins along the list; none before it was first put there
    bool stale_ = true;
    std::unique_ptr<Layout> layout_;
    std::function<void()> clicked_, clickedTwice_;
    bool clickable_ = false;
};

// Shows the entries of a table, of an observable set or of a vector, and follows their changes:
//
//     list("mails").show(mail().letters, [this](ListRow& row, const Letter& letter) {
//         row.label("title").plain(letter.title);
//         row.onClicked([this, id = row.key()] { choose(id); });
//     });
//
// Rows stand side by side as far as the list is wide, then below each other. Only those in sight exist, so a list may
// have thousands of entries. An entry may change or go while its row is seen: what a handler needs of it is its key.
class QEScrollList : public UIScrollView
{
public:
    struct Options {
        ScrollDirection direction = ScrollDirection::vertical;
        Value row;                      // the layout of a row: its name, or the record itself
        std::array<float, 2> gap{0, 0}; // between rows, side by side and below each other
        bool fit = false;               // as long as its rows instead of scrolling them
        bool bounce = true;
        bool bar = false;

        static void fields(auto& f)
        {
            f("direction", &Options::direction);
            f("row", &Options::row);
            f("gap", &Options::gap);
            f("fit", &Options::fit);
            f("bounce", &Options::bounce);
            f("bar", &Options::bar);
        }
    };
    explicit QEScrollList(const Options& options);
    QEScrollList() : QEScrollList(Options()) {}

    template <class V>
    using Fill = std::type_identity_t<std::function<void(ListRow&, const V&)>>;
    // Whether the first entry comes before the second.
    template <class V>
    using Before = std::type_identity_t<std::function<bool(const V&, const V&)>>;
    // Whether an entry is shown at all.
    template <class V>
    using Only = std::type_identity_t<std::function<bool(const V&)>>;

    // Fills the list anew and shows its beginning. Without an order entries come in that of their holder.
    template <class V, class K>
    void show(const BindableArray<V, K>& entries, Fill<V> fill, Before<V> before = {}, Only<V> only = {});
    template <class V>
    void show(const Table<V>& entries, Fill<V> fill, Before<V> before = {}, Only<V> only = {});
    template <class V>
    void show(std::vector<V> entries, Fill<V> fill, Before<V> before = {}, Only<V> only = {});

    // For what rows show beside their entries, such as which one is chosen: fills those in sight again.
    void refresh();

    std::size_t getCounts();
    // Of the entry that stands first; empty when there is none.
    std::string getFirstKey();
    // Of the entry that takes the place of one that has just gone, or of the last one; empty when there is none.
    std::string getNextKey(std::string_view gone);
    // Null while the entry isn't in sight.
    ListRow* getItem(std::string_view key);

    enum class At { first, middle, bottom };
    // Brings an entry's beginning to the first or middle line of the view, or its end to the last.
    void scrollToItem(std::string_view key, At where = At::middle);
    void toBottom();

    // For lists that are loaded page by page. The next page is wanted when the player has pulled the list more than 100
    // units past an end, or when its entries don't fill it.
    enum class Page { PAGE_LEFT = 1, PAGE_RIGHT, PAGE_TOP, PAGE_BOTTOM };
    void onPage(Owner& owner, std::function<void(Page)> step);

protected:
    void contentMoved() override { arrange(); }
    void onResize() override;

private:
    // What the list knows of its entries, whatever holds them.
    struct Source {
        std::function<std::vector<std::string>()> keys; // in the order of their rows
        std::function<void(ListRow&)> fill;             // by the row's key
    };
    // Where a row stands: along the list and across it, in the list's own directions.
    struct Cell {
        float start = 0;
        float across = 0;
        Size size;
        bool known = false; // it was in sight once; until then its size is a guess
    };

    template <class V, class Holder>
    static Source source(Holder holder, Fill<V> fill, Before<V> before, Only<V> only);

    void begin(Source source);
    void changed(const std::string& key);
    void arrange();
    void arrangeSoftly();
    void arrangeSoon();
    void read();
    void flow();
    std::pair<std::size_t, std::size_t> inSight() const;
    bool fillSight();
    ListRow& rowAt(std::size_t place);
    void fill(ListRow& row);
    void putAway(ListRow& row);
    std::unique_ptr<ListRow> makeRow();
    void fitRow(ListRow& row) const;
    std::size_t placeOf(std::string_view key);

    // A size or way as (along, across) and back.
    Vec2 turned(Vec2 v) const { return vertical() ? Vec2{v.y, v.x} : v; }

    std::optional<Layout> rowLayout_;
    Vec2 gap_;
    bool fit_;
    Source source_;
    Owner watching_;
    std::vector<std::string> keys_;
    std::vector<Cell> cells_;
    Size guess_;                 // of a row that was never in sight
    std::vector<ListRow*> rows_; // in sight, in no order
    std::vector<std::unique_ptr<ListRow>> spare_;
    bool changed_ = false;
    bool arranging_ = false;
    Signal<> hasRoom_;
    int asked_ = 0; // pages wanted without a pull, since the list was shown or last pulled
};

// ---- How each holder gives its entries

namespace list
{
template <class V, class K>
void each(const BindableArray<V, K>& entries, auto&& step)
{
    for (const auto& [key, value] : entries)
        step(record::writeKey(key), value);
}
template <class V, class K>
const V* find(const BindableArray<V, K>& entries, const std::string& key)
{
    return entries.find(record::readKey<K>(key, {}));
}

template <class V>
void each(const Table<V>& entries, auto&& step)
{
    for (const auto& entry : entries)
        step(entry.id, entry.row);
}
template <class V>
const V* find(const Table<V>& entries, const std::string& id)
{
    return entries.find(id);
}

template <class V>
void each(const std::vector<V>& entries, auto&& step)
{
    for (std::size_t i = 0; i < entries.size(); ++i)
        step(std::to_string(i), entries[i]);
}
template <class V>
const V* find(const std::vector<V>& entries, const std::string& place)
{
    return &entries[record::readKey<std::size_t>(place, {})];
}
}

// `holder` gives the entries, or null once they have gone.
template <class V, class Holder>
QEScrollList::Source QEScrollList::source(Holder holder, Fill<V> fill, Before<V> before, Only<V> only)
{
    auto keys = [holder, before = std::move(before), only = std::move(only)] {
        std::vector<std::pair<std::string, const V*>> shown;
        if (const auto entries = holder())
            list::each(*entries, [&](const std::string& key, const V& value) {
                if (!only || only(value))
                    shown.emplace_back(key, &value);
            });
        if (before)
            std::stable_sort(shown.begin(), shown.end(),
                             [&](const auto& a, const auto& b) { return before(*a.second, *b.second); });
        std::vector<std::string> inOrder;
        inOrder.reserve(shown.size());
        for (auto& entry : shown)
            inOrder.push_back(std::move(entry.first));
        return inOrder;
    };
    auto fillRow = [holder, fill = std::move(fill)](ListRow& row) {
        if (const auto entries = holder())
            if (const V* value = list::find(*entries, row.key()))
                fill(row, *value);
    };
    return {std::move(keys), std::move(fillRow)};
}

template <class V, class K>
void QEScrollList::show(const BindableArray<V, K>& entries, Fill<V> fill, Before<V> before, Only<V> only)
{
    // The set keeps this handle in its list of listeners, so it ends with the set.
    const auto handle = std::make_shared<const BindableArray<V, K>*>(&entries);
    auto holder = [set = std::weak_ptr(handle)] {
        const auto alive = set.lock();
        return alive ? *alive : nullptr;
    };
    begin(source<V>(holder, std::move(fill), std::move(before), std::move(only)));
    entries.bindUpdate(watching_, [this, handle](const K& key, const V&) { changed(record::writeKey(key)); });
}

template <class V>
void QEScrollList::show(const Table<V>& entries, Fill<V> fill, Before<V> before, Only<V> only)
{
    begin(source<V>([&entries] { return &entries; }, std::move(fill), std::move(before), std::move(only)));
}

template <class V>
void QEScrollList::show(std::vector<V> entries, Fill<V> fill, Before<V> before, Only<V> only)
{
    const auto kept = std::make_shared<const std::vector<V>>(std::move(entries));
    begin(source<V>([kept] { return kept; }, std::move(fill), std::move(before), std::move(only)));
}

}
