#include "guild/view/parts.h"
#include "mail/model/mail_mgr.h"
#include "ui/look.h"
#include "ui/widgets/text_input.h"

namespace vq
{

namespace
{

constexpr const char *freeTips = "app.View.Guild.GuildFreeCreateTipsView",
                     *joinGoods = "app.View.Guild.GuildJoinGoodsView";

// All guilds of the world, the strongest first, or those that a search has found. Who has none applies here or founds
// one; a member looks at the others, and writes to their leaders.
class GuildScrollView final : public View
{
public:
    explicit GuildScrollView(Game& its) : View(its, "guild_list"), guild_(its.get<GuildMgr>()) {}

    void build() override
    {
        list("guilds").onPage(*this, [this](QEScrollList::Page page) {
            if (page == QEScrollList::Page::PAGE_BOTTOM && found_.empty() && page_ < pages_)
                load(page_ + 1);
        });
        auto& text = part<QETextInput>("search");
        text.onEdit(*this, [this, &text](QETextInput::Edit edit) {
            button("clear").visible(!text.getText().empty());
            if (edit == QETextInput::Edit::returned)
                text.getText().empty() ? showAll() : search();
        });
        button("find").onClicked([this] { search(); });
        button("clear").onClicked([this] { showAll(); });
        button("clear").visible(false);
        button("upper").onClicked([this] { isToJoin() ? join() : writeToPresident(); });
        button("lower").onClicked([this] { isToJoin() ? found() : showMembers(); });
        guild_.info.isMember.bindWrites(*this, [this](int isMember) {
            if (isToJoin() != bool(isMember))
                return;
            if (isMember)
                guild_.openView(GuildMgr::HOME);
            closeView();
        });
    }

    void show(const ViewArgs& args) override
    {
        type_ = args.empty() ? GuildPage::toJoin : args.as<int>();
        button("lower").setLabelString(isToJoin() ? "word_establish" : "word_viewMember");
        showChosen();
        load(1);
    }

private:
    bool isToJoin() const { return type_ == GuildPage::toJoin; }

    void load(int page)
    {
        guild_.getGroupRanking({type_, page}, *this, [this](const GuildRanking& told) { add(told); });
    }

    void add(const GuildRanking& told)
    {
        const bool isFirst = all_.empty();
        page_ = told.page, pages_ = told.total_page;
        // A guild that has lost places since the last page was read comes again on this one.
        for (const GuildCard& card : told.rank)
            if (std::ranges::none_of(all_, [&](const auto& known) {
                    return known.second.gid == card.gid && known.second.s_id == card.s_id;
                }))
                all_.set(int(all_.size()) + 1, card);
        if (!isFirst)
            return;
        label("empty").visible(all_.empty());
        showAll();
        if (!isToJoin())
            return;
        if (told.free == 1)
            guild_.openView(freeTips);
        guild_.openView(joinGoods);
    }

    // ---- Which ones are listed

    void showAll()
    {
        part<QETextInput>("search").setText("");
        button("clear").visible(false);
        found_.updateTo({});
        list_ = &all_;
        chosen_ = 1;
        showList();
    }

    void search()
    {
        const std::string& text = part<QETextInput>("search").getText();
        if (text.empty())
            return;
        guild_.search({text}, *this, [this](const FoundGuilds& found) {
            if (found.group_arr.empty())
                return game.prompts->showMsg("guild_noSearch");
            std::map<int, GuildCard> cards;
            for (const auto& [key, card] : found.group_arr)
                cards[int(cards.size()) + 1] = card;
            found_.updateTo(std::move(cards));
            list_ = &found_;
            chosen_ = 1;
            showList();
        });
    }

    void showList()
    {
        list("guilds").show(*list_, [this](ListRow& row, const GuildCard& card) { fillCard(row, card); });
        showChosen();
    }

    void fillCard(ListRow& row, const GuildCard& card)
    {
        const int place = std::stoi(row.key());
        row.picture("back").picture(place == chosen_ ? "row_selected" : "row");
        row.picture("flag").picture(flagPicture(game, card.g_img));
        row.label("name").plain(card.g_name).color(colorOf(card.join == 1 ? "darkgreen" : "brown"));
        row.label("power").plain(std::to_string(card.g_sword));
        row.label("members").plain(fmt::format("{}/{}", card.member, card.maxmember));
        row.label("language").plain(languageOf(game, card.lang).name);
        row.picture("applied").visible(card.join == 1);
        row.onClicked([this, place, &row] {
            chosen_ = place;
            game.stage.keepToThis(row); // ends keepOff("upper"): that button means this guild now
            list("guilds").refresh();
            showChosen();
        });
    }

    // ---- The chosen one

    const GuildCard* chosen() const { return list_->find(chosen_); }

    void showChosen()
    {
        const GuildCard* card = chosen();
        part<Node>("about").visible(card != nullptr);
        button("upper").setIsEnabled(card && (!isToJoin() || card->join == 1 || !card->isFull()));
        const bool isOpen = card && card->wait == 0;
        button("upper").setLabelString(!isToJoin()               ? "word_ContactLeader"
                                       : card && card->join == 1 ? "word_withdraw"
                                       : isOpen                  ? "word_join"
                                                                 : "word_apply");
        if (!card)
            return;
        picture("flag").picture(flagPicture(game, card->g_img));
        label("name").plain(card->g_name);
        label("president").plain(card->cu_name);
        label("id").plain(std::to_string(card->gid));
        label("door").setString(card->isFull() ? "guild_full" : isOpen ? "guild_door_open" : "guild_door_asks");
    }

    // A guild has accepted his application meanwhile, and he only has to be told.
    bool isAdmitted()
    {
        if (guild_.info.isAgree == 1)
            game.prompts->showMsg("guild_hJoinedAss");
        return guild_.info.isAgree == 1;
    }

    void join()
    {
        const GuildCard card = *chosen();
        if (isAdmitted())
            return;
        const OfGuild which{card.gid, card.s_id};
        if (card.join == 1)
            return guild_.cancelJoin(which, *this, [this, card](auto&) { mark(card.gid, 0, card.wait); });
        // If he isn't in at once, this guild decides on applications, whatever the list said.
        guild_.joinGuild(which, *this, [this, gid = card.gid](const Joined& it) {
            if (it.pass != 1)
                mark(gid, 1, 1);
        });
    }

    // The same guild may stand in both lists.
    void mark(std::int64_t gid, int applied, int wait)
    {
        for (auto* cards : {&all_, &found_})
            for (const auto& [place, card] : std::map(cards->begin(), cards->end()))
                if (card.gid == gid) {
                    GuildCard changed = card;
                    changed.join = applied, changed.wait = wait;
                    cards->set(place, changed);
                }
        showChosen();
        game.stage.keepOff(button("upper")); // it would take back what he has just done
    }

    void found()
    {
        if (!isAdmitted())
            guild_.openView(GuildMgr::CREATE);
    }

    void writeToPresident()
    {
        const GuildCard& card = *chosen();
        Friend president{.id = card.cuid, .fname = card.cu_name};
        president.img = card.img, president.head = card.head;
        game.get<MailMgr>().writeTo(president);
    }

    void showMembers()
    {
        if (const GuildCard* card = chosen())
            guild_.openView(GuildMgr::MEMBERS, OfGuild{card->gid, card->s_id});
    }

    GuildMgr& guild_;
    int type_ = GuildPage::toJoin;
    int page_ = 1, pages_ = 1;
    BindableArray<GuildCard, int> all_, found_; // by place, from 1
    BindableArray<GuildCard, int>* list_ = &all_;
    int chosen_ = 1;
};

}

void registerGuildList(Features& features)
{
    features.view<GuildScrollView>(GuildMgr::LIST);
}

}
