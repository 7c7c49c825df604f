/*
 * Draws the mailbox as one list in which shelves and the letters of the open shelf are all rows. A
 * change in the mailbox sets a flag; the next frame numbers the rows anew, and `fill` draws each
 * by its key. Taps change the open shelf, the ticks or the page on the sheet, and then have the
 * list drawn again. What lies open is kept in the manager's `shown`, which `turnTo` and
 * `slideBack` keep in step with the sheet, and `followShown` moves on when that letter is deleted
 * or emptied.
 */
#include "mail/view/mail.h"

#include "lord/model/lord_mgr.h"
#include "mail/view/pages.h"
#include "ui/icons/player_head.h"
#include "ui/widgets/check_box.h"
#include "ui/widgets/red_dot.h"
#include "ui/windows/message_box.h"

namespace vq
{

namespace
{

// A shelf of the mailbox. One without a type leads to the sheet for a new message.
struct Shelf {
    const char *icon, *title;
    std::optional<MSG_TYPE> type;
    bool official = false; // the first one of those under the heading
};
// The position in this array is the shelf's number in "shelf0" to "shelf5" and in `open_`.
// `fillShelf` gets it from the last character of the key, so ten shelves are the most that work.
const std::array<Shelf, 6> shelves{{
    {"mail_msg", "word_information", MSG_TYPE::MAIL},
    {"mail_group", "word_guild", MSG_TYPE::GROUP},
    {"mail_write", "word_writeE", std::nullopt},
    {"mail_masters", "word_problemFeedback", MSG_TYPE::GM, true},
    {"mail_activity", "word_activity", MSG_TYPE::ACTIVITY},
    {"mail_system", "word_system", MSG_TYPE::SYSTEM},
}};

// Keys of the two rows that are neither shelf nor letter. They share one map with the letters'
// keys, so they must differ from those.
constexpr auto heading = "official", nothing = "nothing";
constexpr float shelfHeight = 55, headingHeight = 26, letterHeight = 84;
constexpr float mostTitle = 160, besideTitle = 6;
// The warning comes at 190, ten short of the 200 at which old letters start to go.
constexpr std::size_t nearlyFull = 190;

// The player's letters and talks on their shelves, of which one is open. Whatever he opens stands on a sheet that
// slides out beside the window.
class MailMainView final : public View
{
public:
    explicit MailMainView(Game& its) : View(its, "mail_main"), mail_(its.get<MailMgr>()) {}

    void build() override
    {
        list("letters").show(
            places_, [this](ListRow& row, int) { fill(row); }, std::less<>());
        const Mailbox::Lists& lists = mail_.box.mail;
        // One answer can change many records. The flag gathers these changes, so that the rows are
        // arranged once in the next frame and not once for each record.
        for (const auto* list : {&lists.system, &lists.talks, &lists.guild, &lists.activity, &lists.feedback})
            list->bindUpdate(*this, [this](auto&, auto&) { changed_ = true; });
        onFrame([this](float) {
            if (std::exchange(changed_, false))
                arrange();
        });
        schedule([this] { list("letters").refresh(); }, aMinute); // for the ages
        arrange();
    }

    void show(const ViewArgs& args) override
    {
        // With an addressee the talk opens at once, before the fresh mailbox has come.
        if (!args.empty())
            writeTo(args.as<Friend>());
        mail_.getFriend();
        mail_.getAllMail({}, *this, [this](auto&) {
            if (mail_.box.count() >= nearlyFull)
                createMsgBox(game, {.text = "email_tips1"});
        });
    }

    // Otherwise the letter last shown would go on counting as being read, and would raise no red
    // dot once the window is gone.
    ~MailMainView() override { mail_.shown = MailRef(); }

private:
    // ---- The shelves

    // The letters of the open shelf, the newest first; talks with the game masters in their own order.
    std::vector<std::string> lettersOf(MSG_TYPE type) const
    {
        std::vector<std::pair<std::int64_t, std::string>> dated;
        // The minus puts the newest first: dates 100 and 200 become -100 and -200, and -200 sorts
        // ahead. Equal dates fall back on the key, which is how the zeros leave GM1 to GM4 in
        // order.
        for (const auto& [key, it] : mail_.box.of(type))
            dated.emplace_back(type == MSG_TYPE::GM ? 0 : -it.date, key);
        std::ranges::sort(dated);
        std::vector<std::string> keys;
        for (auto& [date, key] : dated)
            keys.push_back(std::move(key));
        return keys;
    }

    // Rows are called "shelf0" and so on, or as their letter is.
    void arrange()
    {
        std::map<std::string, int> places;
        // The number of rows so far is the next place. With shelf 0 open and holding a and b,
        // shelf0 gets 0, a 1, b 2 and shelf1 3.
        const auto put = [&places](const std::string& key) { places.emplace(key, places.size()); };
        for (std::size_t i = 0; i < shelves.size(); ++i) {
            if (shelves[i].official)
                put(heading);
            put(fmt::format("shelf{}", i));
            if (open_ != int(i))
                continue;
            // The type can be read without a check because `tapShelf` never opens a shelf that has
            // none.
            const std::vector<std::string> letters = lettersOf(*shelves[i].type);
            std::ranges::for_each(letters, put);
            if (letters.empty())
                put(nothing);
        }
        // Ticks on letters that have gone are dropped, so a later delete doesn't name them.
        std::erase_if(ticked_, [&](const std::string& key) { return !places.contains(key); });
        places_.updateTo(std::move(places));
        // Rows are drawn again even if none has moved, since a letter may just have been read or
        // emptied.
        list("letters").refresh();
        followShown();
    }

    void fill(ListRow& row)
    {
        const bool isShelf = row.key().starts_with("shelf"), isHeading = row.key() == heading;
        const bool isNothing = row.key() == nothing, isLetter = !isShelf && !isHeading && !isNothing;
        row.part<Node>("official").visible(isHeading);
        row.part<Node>("section").visible(isShelf);
        row.part<Node>("letter").visible(isLetter);
        row.label("empty").visible(isNothing);
        row.size(row.size().width, isHeading ? headingHeight : isLetter ? letterHeight : shelfHeight);
        // Clears the tap of an earlier filling; the heading and the empty row set none of their
        // own.
        row.onClicked({});
        if (isShelf)
            fillShelf(row, row.key().back() - '0');
        else if (isLetter)
            fillLetter(row);
    }

    void fillShelf(ListRow& row, int index)
    {
        const Shelf& shelf = shelves.at(std::size_t(index));
        const bool isOpen = open_ == index, edits = isOpen && editing_;
        const std::size_t count = shelf.type ? mail_.box.of(*shelf.type).size() : 0;
        row.picture("sectionBack").picture(isOpen ? "row_selected" : "row");
        row.picture("icon").picture(shelf.icon);
        row.label("count").plain(std::to_string(count)).visible(shelf.type && !isOpen && count > 0);
        row.picture("arrow").visible(shelf.type.has_value()).rotation(isOpen ? 0 : -90);
        auto& dot = row.part<QERedDot>("sectionDot");
        dot.reSet();
        // This is the name under which the mail model's red dot reports this type.
        if (shelf.type)
            dot.bindRdId({RedDot::MAIL, fmt::format("mail_msg_{}", int(*shelf.type))});

        row.button("edit").setIsSelected(edits).onClicked([this] {
            editing_ = !editing_;
            ticked_.clear();
            list("letters").refresh();
        });
        row.button("edit").visible(isOpen && count > 0);
        row.button("delete").setIsEnabled(!ticked_.empty()).onClicked([this, type = shelf.type] {
            // The button shows only on an open shelf in editing, and such a shelf has a type.
            mail_.delMail(*type, {ticked_.begin(), ticked_.end()});
        });
        row.button("delete").visible(edits);
        auto& all = row.part<QECheckBoxGroup>("all");
        all.setCheckedAt(0, edits && ticked_.size() == count).visible(edits);
        QELabel& title = row.label("title").setString(shelf.title);
        // While editing, the title must end before the box that ticks all.
        title.shrink(edits ? all.bounds().x - title.bounds().x - besideTitle : mostTitle);
        // A row is filled many times. The former binding ends first, so that one tap isn't
        // answered by several handlers.
        choosing_[row.key()].end();
        all.onSelectChanged(choosing_[row.key()], [this, type = shelf.type](int, bool chosen) {
            const std::vector<std::string> letters = lettersOf(*type);
            ticked_ = chosen ? std::set<std::string>(letters.begin(), letters.end()) : std::set<std::string>();
            list("letters").refresh();
        });
        row.onClicked([this, index] { tapShelf(index); });
    }

    void tapShelf(int index)
    {
        if (!shelves.at(std::size_t(index)).type)
            return chooseFriend();
        // A tap on the open shelf closes it, and -1 means that none is open. Ticks belong to the
        // shelf that was open, so they go with it.
        open_ = open_ == index ? -1 : index;
        editing_ = false;
        ticked_.clear();
        arrange();
        list("letters").scrollToItem(fmt::format("shelf{}", index), QEScrollList::At::first);
    }

    void fillLetter(ListRow& row)
    {
        // Letter rows are placed only under an open shelf, so `open_` is a valid index here.
        const MSG_TYPE type = *shelves.at(std::size_t(open_)).type;
        const Envelope* it = std::as_const(mail_.box).of(type).find(row.key());
        if (!it)
            return; // on its way out
        row.picture("letterBack").picture(mail_.shown.get() == MailRef{row.key(), type} ? "row_selected" : "row");
        auto& tick = row.part<QECheckBoxGroup>("tick");
        tick.setCheckedAt(0, ticked_.contains(row.key())).visible(editing_);
        choosing_[row.key()].end();
        tick.onSelectChanged(choosing_[row.key()], [this, key = row.key()](int, bool chosen) {
            // `insert` and `erase` return different types, which the two branches can't mix; hence
            // the casts to void.
            chosen ? (void)ticked_.insert(key) : (void)ticked_.erase(key);
            // The whole list is drawn again because the shelf's delete button and its box for all
            // depend on the ticks.
            list("letters").refresh();
        });
        row.part<Node>("envelope").pos(editing_ ? 34 : 0, row.size().height / 2);
        row.part<QEPlayerHead>("head").show(game, pictureOn(*it));
        row.label("name").plain(nameOn(row.key(), *it, game.get<UserLordMgr>().lord.uid));
        row.label("preview").plain(previewOn(*it)).maxLines(2);
        // An emptied talk with the game masters has neither date nor preview, and so shows no age.
        row.label("age").plain(it->date > 0 && !it->preview.empty() ? ago(game.serverTime.now() - double(it->date))
                                                                    : "");
        row.picture("things").visible(it->holdsThings());
        row.part<QERedDot>("letterDot").setShow(mail_.calls(row.key(), *it));
        row.onClicked([this, letter = MailRef{row.key(), type}] { open(letter); });
    }

    // ---- The sheet beside them

    void open(const MailRef& letter)
    {
        if (mail_.shown.get() == letter)
            return;
        const bool isTalk = letter.type == MSG_TYPE::MAIL || letter.type == MSG_TYPE::GM;
        turnTo(isTalk ? talkPage(game, letter, {}) : letterPage(game, letter), letter);
    }

    void chooseFriend()
    {
        // An empty `shown` means either that the sheet is closed or that the friends page is
        // already on it. `page_` tells these apart, so a second tap doesn't build the page again.
        if (!page_ || mail_.shown.get() != MailRef())
            turnTo(friendsPage(game, [this](const Friend& it) { writeTo(it); }), {});
    }

    void writeTo(const Friend& addressee)
    {
        // There may be no talk with this person yet, so his name is handed on with the uid.
        turnTo(talkPage(game, {addressee.id, MSG_TYPE::MAIL}, addressee.fname), {addressee.id, MSG_TYPE::MAIL});
    }

    void turnTo(std::unique_ptr<View> page, const MailRef& shown)
    {
        // The sheet must exist before a page can be put on it; if it is out already, only the page
        // changes.
        slideOut();
        if (page_)
            page_->removeNow();
        mail_.shown = shown;
        const Envelope* it = std::as_const(mail_.box).of(shown.type).find(shown.mail);
        // These two remember the state at opening, against which `followShown` later notices a
        // loss. For a talk not yet in the mailbox both are false.
        isKept_ = it != nullptr;
        isFull_ = it && it->holdsThings();
        page_ = &addPage(sheet_->content(), std::move(page));
        list("letters").refresh();
    }

    // The window makes way, and nothing beside it closes it any more.
    void slideOut()
    {
        if (sheet_)
            return;
        Node& frame = *content().parent();
        sheet_ = &frame.add<Frame>(FrameOptions{.frame = FrameStyle::eMidEx1, .title = "word_MAIL"},
                                   [this] { slideBack(); });
        const Vec2 middle{frame.size().width / 2, frame.size().height / 2};
        // The sheet starts behind the window's middle and ends 470 to its right, while the window
        // goes 235 to the left. The pair thus stays centred.
        sheet_->z(-2).pos(middle).run(moveTo(slide, middle + Vec2{sheetAway, 0}), slideTag);
        sheet_->onKey([this](const std::string& key) {
            if (key == "back")
                slideBack();
            return key == "back";
        });
        frame.run(moveTo(slide, {size().width / 2 - sheetAway / 2, frame.pos().y}), slideTag);
        shield_ = &add<Node>().z(-1);
        // Three times the stage in each direction still covers it after the window has moved
        // aside.
        shield_->size(3 * game.stage.size().width, 3 * game.stage.size().height);
        shield_->pos(size().width / 2, size().height / 2).stopTouches();
    }

    void slideBack()
    {
        if (!sheet_)
            return; // the second half of a double tap
        Node& frame = *content().parent();
        frame.run(moveTo(slide, {size().width / 2, frame.pos().y}), slideTag);
        // Cleared before the list is drawn again, so that no row stays marked as open.
        mail_.shown = MailRef();
        page_ = nullptr;
        shield_->removeSelf();
        // The page lies on the sheet and goes with it, which is why `page_` is cleared above.
        // `sheet_` is emptied before the removal, so a repeated call returns at the top.
        std::exchange(sheet_, nullptr)->removeSelf();
        list("letters").refresh();
    }

    // When the letter that lies open has gone, the next one of its shelf takes its place. When its things have been
    // taken out, that is the next one with things in it.
    void followShown()
    {
        // A copy, because `open` below changes the manager's own value.
        const MailRef shown = mail_.shown.get();
        if (shown.mail.empty())
            return;
        const auto& letters = std::as_const(mail_.box).of(shown.type);
        const Envelope* it = letters.find(shown.mail);
        // Each exchange stores the new state as it reads the old, so a letter's loss or emptying
        // is acted on once.
        const bool wasFull = std::exchange(isFull_, it && it->holdsThings());
        const bool wasKept = std::exchange(isKept_, it != nullptr);
        const std::vector<std::string> all = lettersOf(shown.type);
        // A new talk that hasn't been filed yet is missing too, but `wasKept` is false for it and
        // its page stays. Otherwise the first letter of the shelf opens, or the sheet closes if
        // none is left.
        if (!it && wasKept)
            return all.empty() ? slideBack() : open({all.front(), shown.type});
        // The search starts from the top of the shelf, not from the emptied letter. If nothing
        // else holds things, the emptied letter stays open.
        if (it && wasFull && !isFull_)
            for (const std::string& key : all)
                if (letters.find(key)->holdsThings())
                    return open({key, shown.type});
    }

    static constexpr double slide = 0.5;
    static constexpr float sheetAway = 470;
    static constexpr int slideTag = 3110;

    MailMgr& mail_;
    BindableArray<int> places_; // of the rows
    bool changed_ = false;
    int open_ = -1; // the shelf
    bool editing_ = false;
    std::set<std::string> ticked_;
    // By row key; holds the tick box bindings, so that refilling a row can end its old one.
    std::map<std::string, Owner> choosing_;

    // These three point into the tree of nodes. They are set when the sheet slides out and cleared
    // or replaced when it goes back, so `sheet_` tells whether it is out.
    Frame* sheet_ = nullptr;
    Node* shield_ = nullptr;
    View* page_ = nullptr;
    bool isKept_ = false; // what lies open is in the mailbox: a new talk isn't yet
    bool isFull_ = false; // and has things in it
};

}

void registerMail(Features& features)
{
    // The window's constructor fetches `MailMgr`, so the model has to be registered along with the
    // view.
    registerMailModel(features);
    features.view<MailMainView>("app.mail.view.MailMainView");
}

}
