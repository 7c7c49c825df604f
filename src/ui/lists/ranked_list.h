#pragma once

#include "core/bindable_array.h"
#include "lord/rules/player_picture.h"
#include "session/rules/ledger.h"
#include "ui/lists/list.h"
#include "ui/widgets/red_dot.h"

namespace vq
{

class Game;

// What stands in a column of a ranking, behind place and name. All words are keys or finished texts.
struct RankedCell {
    std::string text;
    std::string icon; // in front of it: "icon_power"
    std::string note; // below it
    Items rewards;    // in place of a text

    std::string button; // above the note: "word_admire"
    std::function<void()> act;
    std::vector<RedDotId> redDots;
};

// Somebody who is ranked: a lord or a guild.
struct RankedRow {
    std::string uid;  // a lord's: his row leads to his profile, and is marked when it is the player's own
    std::string name; // as its owner wrote it
    std::string note; // below it: "Guild: Ravens"
    std::optional<PlayerPicture> head;
    std::string flag; // a guild's, in place of a head

    std::vector<RankedCell> cells; // one for each further column
    bool own = false;              // for what has no uid here: the player's own guild
    std::function<void()> look;    // where a tap on the row leads in place of a profile
    std::string place;             // in place of its number: "WB_tips4"
};

// One page of a ranking, whatever its reply calls things.
struct RankedPage {
    std::multimap<int, RankedRow> rows; // by rank. Those who share one stand one after the other
    int page = 1, pages = 1;
    std::optional<std::string> mine; // the player's own place: see ownPlace

    void add(int rank, RankedRow row) { rows.emplace(rank, std::move(row)); }
};

// The player's own place as the list's last line says it: "not ranked" for none.
std::string ownPlace(int place);

// A player's name with the number of his world: "Rowena(S17)". An id like "12_17" tells it, too.
std::string nameWithWorld(const std::string& name, const std::string& uid, std::optional<int> world = {});

// Who is best, page after page: medals for the first three, the player's own row marked, his own place below, and words
// for when nobody is ranked. A layout says the columns after the place and how wide each is, compared with the others:
//
//     { "ranking": "ranks", "at": ["centre", "centre"], "size": ["full-16", "full-16"],
//       "columns": [{ "title": "dungeons_lord", "part": 2.5 }, { "title": "word_grade" }], "empty": "arena_nobody" }
//
// The view says where the pages come from. The next one is asked for when it is wanted (see QEScrollList::onPage), and
// an answer that comes after the list shows something else is lost with its owner:
//
//     part<RankedList>("ranks").show(game, [this](int page, Owner& asking) {
//         arena().ranking({page}, asking, [this](const ArenaRanking& told) { ranks().addPage(pageOf(told)); });
//     });
class RankedList : public Node
{
public:
    struct Column {
        std::string title;
        float part = 1;

        static void fields(auto& f)
        {
            f("title", &Column::title, needed);
            f("part", &Column::part);
        }
    };
    struct Options {
        std::vector<Column> columns; // the first one is that of the names
        std::string empty = "rank_nobody";
        std::string hint; // a line below the own place
        bool own = true;  // whether there is an own place at all
        float rowHeight = 82;

        static void fields(auto& f)
        {
            f("columns", &Options::columns, needed);
            f("empty", &Options::empty);
            f("hint", &Options::hint);
            f("own", &Options::own);
            f("rowHeight", &Options::rowHeight);
        }
    };
    explicit RankedList(const Options& options);

    using Ask = std::function<void(int page, Owner& asking)>;
    // Begins anew and asks for the first page.
    void show(Game& game, Ask ask);
    // The same with a first page that is there already. Without `ask` it is all there is.
    void show(Game& game, const RankedPage& first, Ask ask = {});

    void addPage(const RankedPage& page);
    // Changes one row: somebody was admired.
    void change(int place, const std::function<void(RankedRow&)>& step);
    // For another ranking in the same place: its last column has another title.
    void setTitle(std::size_t column, std::string_view keyOrText);

protected:
    void onResize() override;

private:
    void begin(Game& game, Ask ask);
    void fill(ListRow& row, const RankedRow& it);
    void fillCell(Node& cell, const RankedCell& it);

    Options options_;
    Game* game_ = nullptr;
    Ask ask_;
    Owner asking_;
    BindableArray<RankedRow, int> rows_; // by place
    int page_ = 0, pages_ = 1;
    Node& head_;
    std::vector<QELabel*> titles_;
    QEScrollList* list_;
    Node& foot_;
    QELabel *own_, *hint_, *empty_;
};

}
