/*
 * Shows a guild's members folded under their posts and lets the player carry one of his own guild
 * to another post. show() fetches the members into members_, arrange() turns them into keyed rows,
 * and the two fill() overloads draw a row as a post or as a member. Touches go through follow(),
 * which leads over pick() and carry() to drop(); these share finger_, carried_ and over_. A new
 * post or a removal is written to members_ in the callback of its request, after which arrange()
 * runs again.
 */
#include "guild/view/parts.h"
#include "mail/model/mail_mgr.h"
#include "scene/text/plain_text.h"
#include "ui/icons/player_head.h"
#include "ui/look.h"
#include "ui/tips/tips.h"
#include "ui/windows/message_box.h"
#include "ui/windows/rules_view.h"
#include "ui/windows/verify_frame.h"

namespace vq
{

namespace
{

// The members below their posts; a tap on a post folds them out. In his own guild the player sees who is there, and may
// carry somebody to another post: he holds a row for a second and drops it there.
class GuildMemberView : public GuildView
{
public:
    explicit GuildMemberView(Game& its) : GuildMemberView(its, false) {}

    void build() override
    {
        list("members").show(
            rows_, [this](ListRow& row, const Row& it) { it.member ? fill(row, *it.member) : fill(row, it.group); });
        // These rows are keyed by their index in postGroups, the same number that over_ holds, so
        // the comparison marks the post under the finger. At -1 no row matches.
        list("posts").show(std::vector(postGroups.begin(), postGroups.end()),
                           [this](ListRow& row, const PostGroup& it) {
                               row.picture("back").picture(row.key() == std::to_string(over_) ? "row_selected" : "row");
                               row.picture("post").picture(it.picture);
                               row.label("title").setString(it.name);
                               row.label("count").plain(std::to_string(membersOf(it.post).size()));
                           });
        // Touches are followed on the room and not on a row, since the list with the rows is
        // hidden while a member is carried.
        part<Node>("room").onTouchFirst([this](Touch& touch) { return follow(touch); });
        button("help").onClicked([this] {
            showRules(game, {"union_member_tips1", "union_member_tips2", "union_member_tips3"});
        });
        // Both stay hidden until show() knows whose guild this is. arrange() runs already, so the
        // posts stand there with no members before the answer comes.
        button("help").visible(false);
        label("hint").visible(false);
        arrange();
    }

    // With the guild to look at; without one it is the player's own.
    void show(const ViewArgs& args) override
    {
        const auto which = args.as<OfGuild>();
        // No gid means the player's own guild. Carrying, the online status, handing over and
        // removing all depend on this flag.
        isOwn_ = !which.gid;
        button("help").visible(isOwn_ && !postsOnly_);
        label("hint").visible(isOwn_ && guild.may(GuildRight::givePosts));
        guild.getMemberList(which, *this, [this](const GuildMembers& all) {
            members_ = all.member;
            arrange();
        });
    }

protected:
    GuildMemberView(Game& its, bool postsOnly) : GuildView(its, "guild_members"), postsOnly_(postsOnly) {}

private:
    // The group is set in both kinds of row, so a member's row knows its post too.
    struct Row {
        Post group = Post::member;
        std::optional<GuildMember> member; // none for the post itself
    };

    // Compares the group that a status belongs to, not the status itself. The higher online value
    // goes first, and sword decides among equals, or the name in the window for posts.
    std::vector<GuildMember> membersOf(Post post) const
    {
        std::vector<GuildMember> found;
        std::ranges::copy_if(members_, std::back_inserter(found),
                             [post](const GuildMember& it) { return groupOf(it.status).post == post; });
        std::ranges::stable_sort(found, [this](const GuildMember& a, const GuildMember& b) {
            if (a.online != b.online)
                return a.online > b.online;
            return postsOnly_ ? a.name > b.name : a.sword > b.sword;
        });
        return found;
    }

    void arrange()
    {
        // Spaces the keys so that a post keeps its key whatever is folded out: the posts get 0,
        // 1000, 2000, and the members of the second one 1001, 1002 and so on. This holds while a
        // post has fewer than a thousand members.
        constexpr int room = 1000; // for the members of a post
        std::map<int, Row> rows;
        int next = 0;
        for (const PostGroup& group : postGroups) {
            rows[next].group = group.post;
            // An empty open_ equals no post, so everything is folded then.
            if (int place = next; group.post == open_)
                for (const GuildMember& member : membersOf(group.post))
                    rows[++place] = {group.post, member};
            next += room;
        }
        rows_.updateTo(std::move(rows));
    }

    void fill(ListRow& row, Post post)
    {
        const PostGroup& group = groupOf(post);
        const auto count = membersOf(post).size();
        // Without a number of seats the count stands alone; with one it reads like 3/10.
        const auto seats = seatsOf(game.device.tables, post);
        row.size(row.size().width, 54);
        // A row carries the parts for both kinds, so each fill() sets the height, shows its own
        // part and hides the other.
        row.part<Node>("group").visible(true);
        row.part<Node>("member").visible(false);
        row.picture("post").picture(group.picture);
        row.label("title").setString(group.name);
        row.label("count").plain(seats ? fmt::format("{}/{}", count, *seats) : std::to_string(count));
        row.picture("arrow").rotation(post == open_ ? 90 : 0);
        // A second tap on the open post folds it again, and a tap on another replaces it, so one
        // post at most is open. arrange() comes before the scrolling, which has to work on the new
        // rows.
        row.onClicked([this, post, key = row.key()] {
            open_ = open_ == post ? std::nullopt : std::optional(post);
            arrange();
            if (open_)
                list("members").scrollToItem(key, QEScrollList::At::first);
        });
    }

    void fill(ListRow& row, const GuildMember& it)
    {
        const bool isHere = it.online == 1;
        row.size(row.size().width, 74);
        row.part<Node>("group").visible(false);
        row.part<Node>("member").visible(true);
        row.part<QEPlayerHead>("head").show(game, it);
        row.label("name").plain(it.name);
        row.label("level").tr("lord_level", it.lv);
        row.part<QEPower>("power").show(it.sword);
        row.label("status").visible(isOwn_ && !postsOnly_);
        row.label("status").color(colorOf(isHere ? "darkgreen" : "brown"));
        // The time since the last login is measured with the server's clock, so a wrong clock on
        // the device doesn't matter.
        row.label("status").plain(isHere ? tr("word_onLine") : ago(game.serverTime.now() - double(it.last_login_time)));
        QEButton& other = row.button("other");
        other.visible(!postsOnly_ && it.uid != game.user.uid());
        other.onClicked([this, &other, it] { offer(other, it); });
        // A member's row answers no tap. The empty handler takes the place of a folding handler,
        // should the row have one from the other fill().
        row.onClicked([] {});
    }

    // ---- What can be done with a member

    void offer(Node& beside, const GuildMember& it)
    {
        auto card = std::make_unique<QEIconTips>();
        card->setTipWidth(230);
        card->title(plainText(it.name));
        // The buttons are pressed after offer() has returned, so they hold copies and not the
        // reference.
        card->button("island_see", [this, uid = it.uid] { game.routes.goTo("check_lord", {{"fid_w", uid}}); });
        card->button("word_mail", [this, it] {
            Friend member{.id = it.uid, .fname = it.name};
            member.img = it.img, member.head = it.head;
            game.get<MailMgr>().writeTo(member);
        });
        // Posts are compared by their order, and an equal one doesn't count as below. Each action
        // needs its own right besides.
        const bool isBelow = isOwn_ && groupOf(it.status).post < info.status.get();
        if (isBelow && guild.may(GuildRight::transfer))
            card->button("word_transfer", [this, uid = it.uid] { handOver(uid); });
        if (isBelow && guild.may(GuildRight::remove))
            card->button("word_remove", [this, uid = it.uid] { remove(uid); });
        showTips(beside, std::move(card));
    }

    void handOver(const std::string& uid)
    {
        askForWord(game, {.prompt = "guild_downgradeYes"}, *this, [this, uid](bool isSure) {
            if (isSure)
                guild.doTransfer({.fid = uid}, *this, [this](auto&) { closeView(); });
        });
    }

    void remove(const std::string& uid)
    {
        askToConfirm(game, {.text = "guild_tips17"}, *this, [this, uid] {
            // The row goes once the request is answered, so a refused removal leaves the list as
            // it was.
            guild.doKick({uid}, *this, [this, uid](auto&) {
                std::erase_if(members_, [&](const GuildMember& it) { return it.uid == uid; });
                arrange();
            });
        });
    }

    // ---- Carrying one to another post

    bool follow(Touch& touch)
    {
        // A finger that strays further than this from where it began, before the second is over,
        // ends the wait. The distance counts from the start, so a slow drift adds up.
        constexpr float strays = 10;
        constexpr double untilPicked = 1;
        finger_ = touch.at();
        if (touch.began()) {
            if (const auto member = memberAt(finger_))
                performWithDelay([this, member] { pick(*member); }, untilPicked, holding);
        } else if (touch.moved() && !carried_) {
            if ((touch.at() - touch.finger.start).length() > strays)
                stop(holding);
        } else if (touch.moved()) {
            touch.takeOver();
            carry();
        } else {
            // The wait has to end here too, or pick() could still run with no finger left to drop
            // the member. A touch that didn't end properly reaches drop() as false and changes
            // nothing.
            stop(holding);
            if (carried_)
                drop(touch.ended());
        }
        return true;
    }

    std::optional<GuildMember> memberAt(Vec2 at)
    {
        // In another guild no row is looked up, so nobody can be picked there. The null check
        // covers rows for which the list has no item.
        for (const auto& [key, row] : rows_)
            if (const ListRow* shown = isOwn_ && row.member ? list("members").getItem(std::to_string(key)) : nullptr)
                if (shown->worldBounds().contains(at))
                    return row.member;
        return std::nullopt;
    }

    void pick(const GuildMember& member)
    {
        carried_ = member;
        list("members").visible(false);
        part<Node>("targets").visible(true);
        part<Node>("carried").visible(true);
        part<QEPlayerHead>("carried_head").show(game, member);
        // Places the head under the resting finger at once instead of at its next move.
        carry();
    }

    void carry()
    {
        part<Node>("carried").pos(content().fromWorld(finger_));
        int over = -1;
        for (int i = 0; i < int(postGroups.size()); ++i)
            if (const ListRow* post = list("posts").getItem(std::to_string(i));
                post && post->worldBounds().contains(finger_))
                over = i;
        // The old value comes back from the exchange, so the posts are redrawn when the target
        // changes and not with every move.
        if (std::exchange(over_, over) != over)
            list("posts").refresh();
    }

    void drop(bool isDropped)
    {
        // Needs a carried member, which follow() checks. Both fields are cleared before any
        // return, so the next touch starts afresh.
        const GuildMember member = *std::exchange(carried_, std::nullopt);
        const int over = std::exchange(over_, -1);
        list("members").visible(true);
        part<Node>("targets").visible(false);
        part<Node>("carried").visible(false);
        if (!isDropped || over < 0)
            return;
        const Post post = postGroups.at(std::size_t(over)).post;
        if (post == groupOf(member.status).post)
            return;
        // He is looked up again by uid in the callback, because members_ may have changed since;
        // if he is gone, nothing is written.
        guild.setGrade({member.uid, post}, *this, [this, uid = member.uid, post](auto&) {
            for (GuildMember& it : members_)
                if (it.uid == uid)
                    it.status = post;
            game.prompts->showMsg("guild_tips15");
            arrange();
        });
    }

    // The tag under which the wait for pick() is started and stopped.
    static constexpr int holding = 7;

    const bool postsOnly_;
    bool isOwn_ = true;
    std::vector<GuildMember> members_;
    BindableArray<Row, int> rows_;
    std::optional<Post> open_; // whose members are folded out
    Vec2 finger_;
    // Set from pick() to drop(); follow() reads it to tell carrying from waiting.
    std::optional<GuildMember> carried_;
    int over_ = -1; // the post under the finger
};

// The same list for nothing but posts: it doesn't say who is there, and has no other actions.
class GuildPostView final : public GuildMemberView
{
public:
    explicit GuildPostView(Game& its) : GuildMemberView(its, true) {}

    void build() override
    {
        GuildMemberView::build();
        setTitleName("word_position");
    }
};

}

void registerGuildMembers(Features& features)
{
    features.view<GuildMemberView>(GuildMgr::MEMBERS);
    features.view<GuildPostView>("app.View.Guild.GuildPostView");
}

}
