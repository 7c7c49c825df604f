#include "ui/lists/list.h"

#include "game/device.h"

namespace vq
{

namespace
{

constexpr float pageTurn = 100;
constexpr int mostPages = 10; // asked for without a pull, since a server may always have another one
constexpr int arrangeTag = 4120;
constexpr int glideTag = 4122;
constexpr int fadeTag = 4123;
constexpr double rowMoveTime = 0.2;
constexpr int tapTag = 4131, pressTag = 4132;
constexpr Color tappedShade{205, 205, 205};
constexpr double doubleTapTime = 0.2;
constexpr Size firstGuess{80, 80};

}

// ---- A row

void ListRow::onClicked(std::function<void()> once, std::function<void()> twice)
{
    if (!clickable_)
        onClick([this](const Touch&) { tapped(); });
    clickable_ = true;
    clicked_ = std::move(once);
    clickedTwice_ = std::move(twice);
}

void ListRow::tapped()
{
    const auto once = clicked_, twice = clickedTwice_; // they may fill the row anew
    if (!once)
        return;
    Device::current().music.playEffect("click_button_public");
    colorReachesChildren(true).run(sequence(tintTo(0.04, tappedShade), tintTo(0.12, Color())), pressTag);
    if (!twice)
        return once();
    if (!running(tapTag))
        return performWithDelay(once, doubleTapTime, tapTag);
    stop(tapTag);
    twice();
}

void ListRow::onResize()
{
    if (layout_)
        layout_->arrange();
}

// ---- What the list shows

QEScrollList::QEScrollList(const Options& options)
    : UIScrollView({.direction = options.direction, .bounce = options.bounce, .bar = options.bar}),
      gap_{options.gap[0], options.gap[1]}, fit_(options.fit)
{
    // The first row shows whether the layout is good.
    auto tryLayout = [this](Layout layout) {
        rowLayout_ = std::move(layout);
        spare_.push_back(makeRow());
        return true;
    };
    if (options.row.is_string()) {
        const std::string file = "layouts/" + options.row.get<std::string>() + ".json";
        if (!Device::current().packs.load(file, [&](const std::string& text) { return tryLayout({text, file}); }))
            throw DataError(fmt::format("there is no good layout {}", file));
    } else if (!options.row.is_null()) {
        tryLayout(Layout::within(options.row));
    }
    setScrollEnabled(!fit_);
}

void QEScrollList::begin(Source source)
{
    require(!arranging_, "a list can't be filled anew by one of its own rows being filled");
    watching_.endTies();
    source_ = std::move(source);
    while (!rows_.empty())
        putAway(*rows_.back());
    keys_.clear();
    cells_.clear();
    guess_ = {};
    changed_ = true;
    scrollTo({}); // which arranges all
    asked_ = 0;
    if (!hasRoom_.empty())
        arrangeSoon();
}

void QEScrollList::changed(const std::string& key)
{
    for (ListRow* row : rows_)
        row->stale_ = row->stale_ || row->key_ == key;
    // Many writes may follow each other, and are shown together.
    if (!std::exchange(changed_, true))
        arrangeSoon();
}

void QEScrollList::refresh()
{
    for (ListRow* row : rows_)
        row->stale_ = true;
    if (!stage() || !running(arrangeTag)) // else arrangeSoon is about to do it
        arrange();
}

std::size_t QEScrollList::getCounts()
{
    arrange();
    return keys_.size();
}

std::string QEScrollList::getFirstKey()
{
    return getCounts() == 0 ? std::string() : keys_.front();
}

std::string QEScrollList::getNextKey(std::string_view gone)
{
    const auto place = static_cast<std::size_t>(std::ranges::find(keys_, gone) - keys_.begin()); // from before it went
    const std::size_t count = getCounts();
    return count == 0 ? std::string() : keys_[std::min(place, count - 1)];
}

std::size_t QEScrollList::placeOf(std::string_view key)
{
    arrange();
    return static_cast<std::size_t>(std::find(keys_.begin(), keys_.end(), key) - keys_.begin());
}

ListRow* QEScrollList::getItem(std::string_view key)
{
    arrange();
    const auto found = std::find_if(rows_.begin(), rows_.end(), [&](const ListRow* row) { return row->key_ == key; });
    return found == rows_.end() ? nullptr : *found;
}

void QEScrollList::scrollToItem(std::string_view key, At where)
{
    const std::size_t place = placeOf(key);
    const float room = turned(size().vec()).x;
    // Rows that come into sight on the way may be longer than thought.
    for (int round = 0; round < 3 && place < cells_.size(); ++round) {
        const Cell& cell = cells_[place];
        const float back = where == At::first ? 0 : where == At::middle ? room / 2 : room - turned(cell.size.vec()).x;
        scrollTo(turned({cell.start - back, 0}));
    }
}

void QEScrollList::toBottom()
{
    arrange();
    for (int round = 0; round < 3; ++round)
        scrollTo(farthest());
}

void QEScrollList::onPage(Owner& owner, std::function<void(Page)> step)
{
    onPulled(owner, [this, step](Vec2 past) {
        const float by = turned(past).x;
        if (std::abs(by) <= pageTurn)
            return;
        asked_ = 0;
        step(vertical() ? by < 0 ? Page::PAGE_TOP : Page::PAGE_BOTTOM : by < 0 ? Page::PAGE_LEFT : Page::PAGE_RIGHT);
    });
    hasRoom_.bind(owner, [this, step] { step(vertical() ? Page::PAGE_BOTTOM : Page::PAGE_RIGHT); });
    arrangeSoon();
}

void QEScrollList::onResize()
{
    if (arranging_)
        return;
    for (ListRow* row : rows_) {
        fitRow(*row);
        row->stale_ = true;
    }
    for (const auto& row : spare_)
        fitRow(*row);
    for (Cell& cell : cells_)
        cell.known = false;
    guess_ = {};
    changed_ = true;
    arrange();
}

// ---- Where rows stand

// Brings the rows in line with the entries, their order and the part of the list that is in sight.
void QEScrollList::arrange()
{
    if (std::exchange(arranging_, true))
        return;
    guard("list", [this] {
        if (changed_) {
            read();
            flow();
        }
        for (int round = 0; !fillSight() && round < 10; ++round)
            flow();
    });
    arranging_ = false;
}

// After a change of the entries: rows that stay in sight move to their new places, and others fade in.
void QEScrollList::arrangeSoftly()
{
    auto corner = [this](const ListRow& row) { return fromWorld(row.worldOf({0, row.size().height})); };
    std::map<std::string, Vec2> before;
    for (const ListRow* row : rows_)
        before.emplace(row->key_, corner(*row));
    arrange();
    for (ListRow* row : rows_) {
        const auto known = before.find(row->key_);
        const Vec2 place = row->pos();
        if (known == before.end()) {
            row->opacity(0).run(fadeIn(rowMoveTime), fadeTag);
        } else if (const Vec2 way = known->second - corner(*row); way.length() > 1) {
            row->pos(place + way).run(ease(Ease::sineOut, moveTo(rowMoveTime, place)), glideTag);
        }
    }
    // A page may be short, or few of its entries are shown: then the next one is wanted.
    if (turned(content().size().vec()).x < turned(size().vec()).x && asked_++ < mostPages)
        hasRoom_.raise();
}

void QEScrollList::arrangeSoon()
{
    performWithDelay([this] { arrangeSoftly(); }, 0, arrangeTag);
}

// Takes the entries as they are now. Rows stay with the entry that they stand for.
void QEScrollList::read()
{
    changed_ = false;
    std::vector<std::string> keys = source_.keys ? source_.keys() : std::vector<std::string>();
    std::vector<Cell> cells(keys.size());
    std::map<std::string_view, ListRow*> standing;
    for (ListRow* row : rows_)
        standing.emplace(row->key_, row);
    for (std::size_t i = 0; i < keys.size(); ++i) {
        if (i < keys_.size() && keys_[i] == keys[i])
            cells[i] = cells_[i];
        const auto row = standing.find(keys[i]);
        if (row == standing.end())
            continue;
        cells[i] = cells_[row->second->place_];
        row->second->place_ = i;
        standing.erase(row);
    }
    for (const auto& [key, row] : standing)
        putAway(*row);
    keys_ = std::move(keys);
    cells_ = std::move(cells);
}

// Puts the cells into lines as words on a page. What the player looks at keeps its place on the screen.
void QEScrollList::flow()
{
    if (guess_ == Size() && !cells_.empty()) {
        if (spare_.empty())
            spare_.push_back(makeRow());
        guess_ = spare_.back()->size() == Size() ? firstGuess : spare_.back()->size();
    }
    const float room = turned(size().vec()).y;
    const Vec2 gap = turned(gap_);
    // A line that isn't full begins where the full ones do, and these stand in the middle.
    const float common = turned(cells_.empty() || !cells_.front().known ? guess_.vec() : cells_.front().size.vec()).y;
    const float fits = std::max(1.0f, std::floor((room + gap.y) / (common + gap.y)));
    const float indent = std::max(0.0f, (room - fits * common - (fits - 1) * gap.y) / 2);

    float start = 0, across = indent, line = 0;
    for (Cell& cell : cells_) {
        if (!cell.known)
            cell.size = guess_;
        const Vec2 own = turned(cell.size.vec());
        if (across > indent && across + own.y > room + 0.5f) {
            start += line + gap.x;
            across = indent;
            line = 0;
        }
        cell.start = start;
        cell.across = std::clamp(room - own.y, 0.0f, across);
        across += own.y + gap.y;
        line = std::max(line, own.x);
    }

    // What the player looks at has moved as far as the row that has moved least: another may have got a new place in
    // the order.
    float moved = std::numeric_limits<float>::infinity();
    for (ListRow* row : rows_) {
        row->stop(glideTag);
        const float way = row->start_ ? cells_[row->place_].start - *row->start_ : moved;
        if (std::abs(way) < std::abs(moved))
            moved = way;
    }
    if (std::isfinite(moved) && turned(scrolled()).x > 0)
        shift(turned({moved, 0}));
    const Vec2 whole = turned({start + line, room});
    if (fit_)
        size(whole.x, whole.y);
    contentSize({whole.x, whole.y});
}

std::pair<std::size_t, std::size_t> QEScrollList::inSight() const
{
    if (fit_)
        return {0, cells_.size()};
    const float from = turned(scrolled()).x, room = turned(size().vec()).x;
    auto startsBefore = [](const Cell& cell, float start) { return cell.start < start; };
    auto begin = std::upper_bound(cells_.begin(), cells_.end(), from,
                                  [](float start, const Cell& cell) { return start < cell.start; });
    if (begin != cells_.begin())
        begin = std::lower_bound(cells_.begin(), begin, std::prev(begin)->start, startsBefore);
    const auto end = room > 0 ? std::lower_bound(begin, cells_.end(), from + room, startsBefore) : begin;
    return {begin - cells_.begin(), end - cells_.begin()};
}

// Gives every entry in sight its row. False when one turned out to be of another size than thought, so that all have to
// find their places again.
bool QEScrollList::fillSight()
{
    const auto [from, to] = inSight();
    for (std::size_t i = rows_.size(); i-- > 0;)
        if (rows_[i]->place_ < from || rows_[i]->place_ >= to)
            putAway(*rows_[i]);
    bool asThought = true;
    for (std::size_t place = from; place < to; ++place) {
        ListRow& row = rowAt(place);
        Cell& cell = cells_[place];
        if (row.stale_) {
            fill(row);
            asThought = asThought && row.size() == cell.size;
            cell.size = row.size();
            cell.known = true;
            if (!asThought && place == 0) {
                guess_ = cell.size;
                return false;
            }
        }
        const Vec2 corner = turned({cell.start, cell.across});
        row.pos(corner.x, content().size().height - corner.y - cell.size.height);
        if (asThought)
            row.start_ = cell.start;
    }
    return asThought;
}

// ---- Rows

std::unique_ptr<ListRow> QEScrollList::makeRow()
{
    auto row = std::make_unique<ListRow>();
    row->anchor(0, 0);
    if (rowLayout_) {
        row->layout_ = std::make_unique<Layout>(rowLayout_->again());
        fitRow(*row);
        row->layout_->addTo(*row);
    }
    return row;
}

void QEScrollList::fitRow(ListRow& row) const
{
    if (row.layout_)
        row.size(row.layout_->sizeIn(size()));
}

ListRow& QEScrollList::rowAt(std::size_t place)
{
    for (ListRow* row : rows_)
        if (row->place_ == place)
            return *row;
    if (spare_.empty())
        spare_.push_back(makeRow());
    ListRow& row = *spare_.back();
    row.place_ = place;
    row.key_ = keys_[place];
    row.stale_ = true;
    row.start_.reset();
    content().addChild(std::move(spare_.back()));
    spare_.pop_back();
    rows_.push_back(&row);
    return row;
}

void QEScrollList::fill(ListRow& row)
{
    row.stale_ = false;
    row.endTies();
    row.clicked_ = row.clickedTwice_ = {};
    guard("row of a list", [&] { source_.fill(row); });
    if (row.children().empty() || (row.layout_ && row.layout_->head().contains("children")))
        return;
    Node& widget = *row.children().front();
    const Rect box = widget.bounds();
    if (!row.layout_)
        row.size(box.width, box.height);
    widget.pos(widget.pos() + row.size().vec() * 0.5f - box.centre());
}

// Takes the row off the stage: a finger that still presses it must not press the entry that it shows next.
void QEScrollList::putAway(ListRow& row)
{
    std::erase(rows_, &row);
    row.endTies();
    row.stopAll();
    row.opacity(255).color(Color());
    spare_.emplace_back(static_cast<ListRow*>(row.detach().release()));
}

}
