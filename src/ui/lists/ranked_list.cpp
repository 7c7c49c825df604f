/*
 * Shows a ranking that arrives in pages, between a line of column titles and a foot with the
 * player's own place. Both forms of show go through begin, which drops the old rows; addPage then
 * files each row under a place of its own, and reaching the bottom asks for the next page. The
 * place serves as the row's key, so fill reads the number and the medal back from it. Titles and
 * cells get their columns from the same division of the width.
 */
#include "ui/lists/ranked_list.h"

#include "game/game.h"
#include "lord/model/lord_mgr.h"
#include "ui/icons/player_head.h"
#include "ui/lists/claimable_row.h"
#include "ui/named.h"

namespace vq
{

namespace
{

constexpr float titlesHeight = 37, columnGap = 6;
constexpr float placeWidth = 96, nameMargin = 12;
constexpr float twoLines = 46; // of a long name, or of a long note below one
constexpr float footLine = 25;
constexpr std::array medals{"Arena1st", "Arena2nd", "Arena3rd"};

// Where each column begins, and at last where they end.
std::vector<float> columnsWithin(float width, const std::vector<RankedList::Column>& columns)
{
    // The places take a fixed 96 and the columns share the rest by their parts: a width of 696
    // with parts 2 and 1 gives the edges 96, 496 and 696. There is one edge more than columns, so
    // column i lies between edges i and i + 1.
    float parts = 0;
    for (const auto& column : columns)
        parts += column.part;
    std::vector<float> edges{placeWidth};
    for (const auto& column : columns)
        edges.push_back(edges.back() + (width - placeWidth) * column.part / parts);
    return edges;
}

TextOptions words(const char* size, const char* color, const char* face = "")
{
    return {.size = size, .color = color, .face = face};
}

}

std::string ownPlace(int place)
{
    return place > 0 ? std::to_string(place) : tr("island_tips3");
}

std::string nameWithWorld(const std::string& name, const std::string& uid, std::optional<int> world)
{
    // Without a given world the number is what stands between the first underscore and the next,
    // or the end: "12_17" and "12_17_3" both give 17. An id without an underscore leaves the name
    // bare.
    const std::size_t cut = uid.find('_');
    const std::string number = world                      ? std::to_string(*world)
                               : cut == std::string::npos ? ""
                                                          : uid.substr(cut + 1, uid.find('_', cut + 1) - cut - 1);
    return number.empty() ? name : fmt::format("{}(S{})", name, number);
}

RankedList::RankedList(const Options& options)
    : options_(options), head_(add<Sprite>("row_dark")), foot_(add<Sprite>("row_dark"))
{
    head_.add<QELabel>(TextOptions{.text = "word_ranking", .size = "qe_18", .shrink = placeWidth - columnGap})
        .pos(placeWidth / 2, titlesHeight / 2);
    for (const Column& column : options.columns)
        titles_.push_back(&head_.add<QELabel>(TextOptions{.text = column.title, .size = "qe_18"}));
    list_ = &add<QEScrollList>(QEScrollList::Options{.row = "ranked_row", .gap = {0, 4}, .bar = true});
    own_ = &foot_.add<QELabel>(words("qe_20", "goldwhite", "bold"));
    hint_ = &foot_.add<QELabel>(TextOptions{.text = options.hint, .size = "qe_16"});
    empty_ = &add<QELabel>(words("qe_20", "brown"));
    foot_.visible(options.own);
    list_->name("rows");
    own_->name("own");
    empty_->name("empty");
    list_->onPage(*this, [this](QEScrollList::Page end) {
        // Nothing is asked for while page_ is 0, when no page has come yet, nor after the last
        // page, nor when the rows were given without an ask.
        if (end == QEScrollList::Page::PAGE_BOTTOM && ask_ && page_ > 0 && page_ < pages_)
            ask_(page_ + 1, asking_);
    });
}

void RankedList::begin(Game& game, Ask ask)
{
    // Ended before anything is reset, so that an answer to the former ranking can't add its rows
    // to the new one.
    asking_.end();
    game_ = &game, ask_ = std::move(ask);
    page_ = 0, pages_ = 1;
    empty_->visible(false);
    rows_.updateTo({});
    list_->show(rows_, [this](ListRow& row, const RankedRow& it) { fill(row, it); });
}

void RankedList::show(Game& game, Ask ask)
{
    begin(game, std::move(ask));
    // Calls ask_, as begin has taken over what was in the parameter.
    ask_(1, asking_);
}

void RankedList::show(Game& game, const RankedPage& first, Ask ask)
{
    begin(game, std::move(ask));
    addPage(first);
}

void RankedList::addPage(const RankedPage& page)
{
    // A first page, or the same page once more, counts its places from the start and overwrites
    // the rows there; a later page goes on behind the last place.
    const bool isFurther = page_ > 0 && page.page > page_;
    page_ = page.page, pages_ = page.pages;
    const int before = isFurther && !rows_.empty() ? std::prev(rows_.end())->first : 0;
    int place = before;
    for (const auto& [rank, row] : page.rows) {
        // Those who share a rank still need a key each, so a place is at least one more than the
        // one before: the ranks 5, 5, 6 become 5, 6, 7. It also keeps a page that begins with a
        // rank already used from overwriting the page before.
        place = std::max(rank, place + 1);
        rows_.set(place, row);
    }
    if (page.mine)
        own_->plain(named("island_myRank", *page.mine));
    empty_->setString(options_.empty).visible(rows_.empty());
    if (isFurther && !page.rows.empty() && !list_->isSideTop()) // the player has pulled for this page
        list_->scrollToItem(std::to_string(std::max(page.rows.begin()->first, before + 1)));
}

void RankedList::change(int place, const std::function<void(RankedRow&)>& step)
{
    // A changed copy goes back through set, in place of touching the held row. The place is the
    // key from addPage, which can be higher than the rank where ranks are shared; one without a
    // row changes nothing.
    if (const RankedRow* held = std::as_const(rows_).find(place)) {
        RankedRow row = *held;
        step(row);
        rows_.set(place, std::move(row));
    }
}

void RankedList::setTitle(std::size_t column, std::string_view keyOrText)
{
    titles_.at(column)->setString(keyOrText);
}

void RankedList::onResize()
{
    const Size room = size();
    // The foot is 0 high without an own place, 38 with it alone and 62 with a hint below it. In
    // the last case the own place stands at 43.5 and the hint at 18.5.
    const float foot = !options_.own ? 0 : options_.hint.empty() ? footLine + 13 : 2 * footLine + 12;
    head_.size(room.width, titlesHeight).anchor(0, 1).pos(0, room.height);
    foot_.size(room.width, foot).anchor(0, 0).pos(0, 0);
    own_->pos(room.width / 2, foot - (options_.hint.empty() ? foot / 2 : footLine / 2 + 6));
    hint_->pos(room.width / 2, footLine / 2 + 6);
    const float bottom = foot > 0 ? foot + columnGap : 0, top = room.height - titlesHeight - columnGap;
    list_->anchor(0, 0).pos(0, bottom).size(room.width, top - bottom);
    empty_->wrap(room.width - 2 * nameMargin).pos(room.width / 2, (top + bottom) / 2);

    const std::vector<float> edges = columnsWithin(room.width, options_.columns);
    for (std::size_t i = 0; i < titles_.size(); ++i) {
        titles_[i]->shrink(edges[i + 1] - edges[i] - columnGap).pos((edges[i] + edges[i + 1]) / 2, titlesHeight / 2);
    }
}

void RankedList::fill(ListRow& row, const RankedRow& it)
{
    // Set first, since the middle and the heights of the cells are taken from it.
    row.size(row.size().width, options_.rowHeight);
    const std::vector<float> edges = columnsWithin(row.size().width, options_.columns);
    const float middle = row.size().height / 2;

    const bool isOwn = it.own || (!it.uid.empty() && it.uid == game_->get<UserLordMgr>().lord.uid);
    row.picture("back").picture(isOwn ? "row_selected" : "row");
    const int rank = std::stoi(row.key());
    const bool hasMedal = rank >= 1 && rank <= std::ssize(medals);
    // Without a medal the index falls back to 0 to stay within the array, and the picture is
    // hidden.
    row.picture("medal").picture(medals[hasMedal ? std::size_t(rank - 1) : 0]).visible(hasMedal);
    const std::string place = it.place.empty() ? row.key() : tr(it.place);
    row.label("rank").plain(hasMedal ? "" : place).shrink(78, options_.rowHeight - 12);

    std::function<void()> look = it.look;
    if (!look && !it.uid.empty())
        look = [game = game_, uid = it.uid] { game->routes.goTo("check_lord", {{"fid_w", uid}}); };
    row.picture("look").visible(bool(look)).pos(edges[1] - 24, middle);
    row.onClicked(look);

    auto& head = row.part<QEPlayerHead>("head");
    head.visible(it.head.has_value());
    if (it.head)
        head.show(*game_, *it.head);
    row.picture("flag").visible(!it.flag.empty());
    if (!it.flag.empty())
        row.picture("flag").picture(it.flag);

    const bool pictured = it.head || !it.flag.empty();
    const float left = edges[0] + (pictured ? 78 : nameMargin), width = edges[1] - left - (look ? 44 : nameMargin);
    QELabel &name = row.label("name"), &note = row.label("note");
    name.plain(it.name).shrink(width, it.note.empty() ? twoLines : 0);
    note.plain(it.note).shrink(width, twoLines);
    // Read after the note has been fitted. Name and note are centred as one block: with heights of
    // 24 and 20 the name's foot is 2 below the middle, so the block reaches 22 above it and 22
    // below.
    const float below = it.note.empty() ? 0 : note.size().height;
    name.anchor(0, 0).pos(left, middle + (below - name.size().height) / 2);
    note.anchor(0, 1).pos(left, name.pos().y);

    Node& cells = row.part<Node>("cells");
    // The first column is the name's, so cell i belongs to column i + 1 and lies between edges i +
    // 1 and i + 2. The cells are made once for a row; their contents are made anew at each
    // filling.
    while (std::ssize(cells.children()) < std::ssize(options_.columns) - 1)
        cells.add().name(fmt::format("cell{}", cells.children().size() + 1));
    for (std::size_t i = 0; i < cells.children().size(); ++i) {
        Node& cell = *cells.children()[i];
        cell.anchor(0, 0).size(edges[i + 2] - edges[i + 1], row.size().height).pos(edges[i + 1], 0);
        cell.removeAllChildren();
        if (i < it.cells.size())
            fillCell(cell, it.cells[i]);
    }
}

void RankedList::fillCell(Node& cell, const RankedCell& it)
{
    const float width = cell.size().width - columnGap, x = cell.size().width / 2;
    // In a cell 82 high a text with a note stands at 54 and its note at 28; a button goes to 52
    // and its note to 16.
    const float y = cell.size().height / 2 + (it.note.empty() ? 0 : it.button.empty() ? 13 : 11);
    if (!it.note.empty())
        cell.add<QELabel>(TextOptions{.text = it.note, .size = "qe_18", .color = "brown", .shrink = width})
            .pos(x, it.button.empty() ? y - 26 : 16);
    // Rewards go before a button, and a button before a text; only one of them is shown.
    if (!it.rewards.empty()) {
        Node& icons = cell.add();
        icons.size(0, 60).anchor(0, 0.5f);
        // The returned length is halved to centre the icons on the column.
        icons.pos(x - showRewardIcons(icons, it.rewards) / 2, y);
    } else if (!it.button.empty()) {
        auto& button = cell.add<QEButton>(QEButton::Options{.text = it.button, .font = "qe_18"});
        button.onClicked(it.act).size(std::min(128.0f, width), 44).pos(x, y).name("act");
        if (!it.redDots.empty())
            bindRedDot(button, {.ids = it.redDots});
    } else {
        auto& text = cell.add<QELabel>(TextOptions{.text = it.text,
                                                   .color = it.note.empty() ? "brown" : "darkorange",
                                                   .shrink = width - (it.icon.empty() ? 0 : 30)});
        // An icon takes 30 from the text's width and moves it 15 to the right. With the middle at
        // 100 and a text 60 wide, the text is centred on 115 and the icon on 69.
        text.pos(x + (it.icon.empty() ? 0 : 15), y);
        if (!it.icon.empty())
            cell.add<Sprite>(it.icon).setScale(0.6f).pos(text.pos().x - text.textSize().width / 2 - 16, y);
    }
}

}
