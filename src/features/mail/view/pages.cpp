/*
 * Builds the three pages that can stand beside the mailbox: one letter, one talk, and the friends
 * to choose from. The letter and the talk each join two sources of MailMgr, the record in `box`
 * and the text in `opened`, and either may still be missing when the other is drawn. Clicks only
 * send orders to the manager; what changes comes back through the bindings. The classes stay
 * hidden in this file, so other code reaches them through the factories at the end.
 */
#include "mail/view/pages.h"

#include "core/folded.h"
#include "core/player_text.h"
#include "core/time_text.h"
#include "lord/model/lord_mgr.h"
#include "ui/icons/player_head.h"
#include "ui/lists/claimable_row.h"
#include "ui/widgets/rich_text.h"
#include "ui/widgets/text_input.h"

namespace vq
{

namespace
{

// The envelope and the content are drawn by separate methods, because each has its own binding.
// Neither method may count on the other having run.
class LetterPage final : public View
{
public:
    LetterPage(Game& its, const MailRef& letter) : View(its, "mail_letter"), mail_(its.get<MailMgr>()), letter_(letter)
    {
    }

    void build() override
    {
        button("delete").onClicked([this] { mail_.delMail(letter_.type, {letter_.mail}); });
        button("take").onClicked([this] { mail_.getMailReward({letter_}); });
        // Without a record nothing is redrawn, so the envelope keeps what it last showed.
        mail_.box.of(letter_.type).bind(*this, letter_.mail, [this](const MailRecord* it) {
            if (it)
                showEnvelope(*it);
        });
        // The tray is hidden both while there is no content and when the content brings no reward.
        mail_.opened.bind(*this, MailMgr::placeOf(letter_), [this](const MailContent* it) {
            part<Node>("tray").visible(it && !it->reward.empty());
            if (it)
                showContent(*it);
        });
        // Asked for after both bindings stand, so that they are there to hear what the reading
        // changes.
        mail_.readMail(letter_);
    }

private:
    void showEnvelope(const Envelope& it)
    {
        part<QEPlayerHead>("head").show(game, pictureOn(it));
        label("from").plain(nameOn(letter_.mail, it, {}));
        label("date").plain(getTimeString(double(it.date), TimeForm::dateClock));
        part<QERichText>("subject").setString(
            LangManager::current().tryGet(it.preview, TextArgs(it.arr_pre.begin(), it.arr_pre.end())));
        // Two separate questions: a letter whose `reward_fn` is 0 shows no button at all, while
        // one that has a reward but no longer holds it shows the button disabled, with the other
        // word on it.
        button("take").setIsEnabled(it.holdsThings()).visible(it.reward_fn != 0);
        button("take").setLabelString(it.holdsThings() ? "word_obtain" : "word_aReceive");
        part<Node>("things").opacity(it.holdsThings() ? 255 : 120);
    }

    void showContent(const MailContent& it)
    {
        TextArgs words;
        // Each argument is looked up as a text of its own before it goes into the body. The
        // arguments of the preview go in as they are.
        for (const std::string& word : it.arr_con)
            words.emplace_back(LangManager::current().tryGet(word));
        part<QERichText>("body").setString(LangManager::current().tryGet(it.content, words));
        part<UIScrollView>("room").stack();
        showRewardIcons(part<Node>("things"), it.reward);
    }

    MailMgr& mail_;
    MailRef letter_;
};

// The talk may not exist yet. Then there is no record, and `with_` and the id in `talk_` must
// serve for the name and the address.
class TalkPage final : public View
{
public:
    TalkPage(Game& its, const MailRef& talk, const std::string& with)
        : View(its, "mail_talk"), mail_(its.get<MailMgr>()), talk_(talk), with_(with)
    {
    }

    void build() override
    {
        button("delete").onClicked([this] { mail_.delMail(talk_.type, {talk_.mail}); });
        button("send").onClicked([this] { send(); });
        mail_.box.of(talk_.type).bind(*this, talk_.mail, [this](const MailRecord* it) {
            label("with").plain(it ? nameOn(talk_.mail, *it, ownUid()) : with_);
            // A record without a preview counts as having nothing to delete.
            button("delete").setIsEnabled(it && !it->preview.empty());
            // Hidden in one case only: the record is GUILD_WIDE and `with_` is empty. With no
            // record yet, the line must show, or a first message could not be written.
            part<Node>("writing").visible(!it || it->type != MSG_TYPE::GUILD_WIDE || !with_.empty());
        });
        mail_.opened.bind(*this, MailMgr::placeOf(talk_), [this](const MailContent* it) {
            const std::vector<MailMessage> said = it ? it->con : std::vector<MailMessage>();
            label("empty").visible(said.empty());
            list("said").show(said, [this](ListRow& row, const MailMessage& message) { fill(row, message); });
            list("said").toBottom();
        });
        schedule([this] { list("said").refresh(); }, aMinute); // for the ages
        // A talk that is only about to begin has no record, hence nothing to read.
        if (mail_.box.of(talk_.type).contains(talk_.mail))
            mail_.readMail(talk_);
    }

private:
    const std::string& ownUid() const { return game.get<UserLordMgr>().lord.uid; }

    // The input line keeps the words until the server has them.
    void send()
    {
        auto& input = part<QETextInput>("words_input");
        // Tidied before the test, so that what is judged is just what would be sent. Words that
        // fail stay in the input.
        const std::string words = tidied(input.getText());
        if (!isMessage(words))
            return;
        const Envelope* it = mail_.box.of(talk_.type).find(talk_.mail);
        // A MAIL talk filed under the player's own uid is the one he holds with his guild, so what
        // he writes there goes out as GUILD_WIDE.
        const bool toGuild = talk_.type == MSG_TYPE::MAIL && talk_.mail == ownUid();
        mail_.writeMail({.content = words,
                         .type = toGuild ? MSG_TYPE::GUILD_WIDE : talk_.type,
                         .fid = it ? addressOf(talk_.mail, *it) : talk_.mail,
                         .fname = with_},
                        *this, [&input](auto&) { input.setText(""); });
    }

    // His own words stand at the right.
    void fill(ListRow& row, const MailMessage& message)
    {
        // With 66 kept free at both sides, a row 600 wide wraps its words at 468. Text of 100 by
        // 40 gets a bubble of 124 by 64 and a row of 64 + 24 = 88; text 20 high would need only
        // 68, and the row stays at 84.
        constexpr float headRoom = 66, edge = 12, above = 24;
        const Lord& lord = game.get<UserLordMgr>().lord;
        const bool own = message.sender == lord.uid, master = message.sender == gameMaster;
        const Envelope* talk = mail_.box.of(talk_.type).find(talk_.mail);

        auto& words = row.label("words");
        // The words must be set and wrapped before they are measured, as all that follows is built
        // on their size. Only a game master's message goes through `tr`.
        words.plain(master ? tr(message.content) : message.content).wrap(row.size().width - 2 * headRoom);
        const Size text = words.textSize(), bubble{text.width + 2 * edge, text.height + 2 * edge};
        const float height = std::max(84.0f, bubble.height + above), width = row.size().width;
        row.size(width, height);

        // In that row of 600, his own bubble of 124 begins at 600 - 66 - 124 = 410, anybody else's
        // at 66.
        const float side = own ? 1 : 0, left = own ? width - headRoom - bubble.width : headRoom;
        const float bottom = height - above - bubble.height;
        row.picture("bubble").picture(own ? "row_selected" : "row").size(bubble).anchor(0, 0).pos(left, bottom);
        words.anchor(0, 0).pos(left + edge, bottom + edge);
        auto& head = row.part<QEPlayerHead>("head");
        head.pos(own ? width - headRoom / 2 : headRoom / 2, height - 32);
        head.show(game, own    ? PlayerPicture{.img = lord.img, .head = lord.head}
                        : talk ? pictureOn(*talk)
                               : PlayerPicture{});
        const float lineX = own ? width - headRoom : headRoom, y = height - above / 2;
        QELabel& who = row.label("who");
        who.plain(own ? lord.name.get() : master ? "GM" : talk ? talk->fname : with_).anchor(side, 0.5f).pos(lineX, y);
        // Measured after the name is set: the age stands 10 beyond it, toward the middle of the
        // row.
        const float beside = who.textSize().width + 10;
        row.label("age")
            .plain(ago(game.serverTime.now() - double(message.date)))
            .anchor(side, 0.5f)
            .pos(own ? lineX - beside : lineX + beside, y);
    }

    MailMgr& mail_;
    MailRef talk_;
    std::string with_; // to whom he has come to write; empty when he only opened the talk
};

class FriendsPage final : public View
{
public:
    FriendsPage(Game& its, std::function<void(const Friend&)> choose)
        : View(its, "mail_friends"), mail_(its.get<MailMgr>()), choose_(std::move(choose))
    {
    }

    void build() override
    {
        auto& search = part<QETextInput>("search");
        search.onEdit(*this, [this](auto) { showFound(); });
        mail_.friends.bindUpdateTo(*this, [this] { showFound(); });
        showFound();
        // Friends already held are shown without asking again.
        if (mail_.friends.empty())
            mail_.getFriend();
    }

private:
    void showFound()
    {
        const std::string& wanted = part<QETextInput>("search").getText();
        std::vector<Friend> found;
        for (const auto& [uid, it] : mail_.friends)
            if (speaksOf(it.fname, wanted))
                found.push_back(it);
        std::ranges::stable_sort(found, {}, &Friend::fname);
        // Tells having no friends from finding none by that name. It must come before the next
        // statement, which moves `found` away.
        label("empty").setString(mail_.friends.empty() ? "mail_no_friends" : "search_tips3").visible(found.empty());
        list("friends").show(std::move(found), [this](ListRow& row, const Friend& it) {
            row.part<QEPlayerHead>("head").show(game, it);
            row.label("name").plain(it.fname);
            // The handler keeps copies, since `it` is a reference lent for this call.
            row.onClicked([choose = choose_, it] { choose(it); });
        });
    }

    MailMgr& mail_;
    std::function<void(const Friend&)> choose_;
};

}

std::unique_ptr<View> letterPage(Game& game, const MailRef& letter)
{
    return std::make_unique<LetterPage>(game, letter);
}

std::unique_ptr<View> talkPage(Game& game, const MailRef& talk, const std::string& with)
{
    return std::make_unique<TalkPage>(game, talk, with);
}

std::unique_ptr<View> friendsPage(Game& game, std::function<void(const Friend&)> choose)
{
    return std::make_unique<FriendsPage>(game, std::move(choose));
}

}
