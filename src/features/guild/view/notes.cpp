/*
 * Holds the windows for the guild's language, its notice, its advert and its log. The first three
 * start from what info holds, keep the player's choice or text in the window, and hand it to guild
 * when he confirms. The notice and the advert close in the callback of their request, while the
 * language window closes at once. The log works the other way: show() fetches the events, and
 * showLog() turns them into lines with headings.
 */
#include "core/player_text.h"
#include "core/time_text.h"
#include "guild/view/parts.h"
#include "ui/named.h"
#include "ui/widgets/text_input.h"

namespace vq
{

namespace
{

// Which language is spoken in the guild; whoever looks for one sees it in the list.
class GuildSelectLangView final : public GuildView
{
public:
    // Starts with the guild's present language, so its row is marked from the beginning.
    explicit GuildSelectLangView(Game& its) : GuildView(its, "guild_languages"), chosen_(info.group.lang) {}

    void build() override
    {
        // The row's key serves as the language code, which is why the entry itself goes unused.
        // Its sort number gives the order.
        list("languages")
            .show(
                game.device.tables.get<GuildLanguage>(),
                [this](ListRow& row, const GuildLanguage&) { fillLanguage(row); },
                [](const GuildLanguage& a, const GuildLanguage& b) { return a.sort < b.sort; });
        button("choose").onClicked([this] {
            // An unchanged choice sends no request.
            if (chosen_ != info.group.lang.get())
                guild.setLang({chosen_});
            closeView();
        });
    }

private:
    void fillLanguage(ListRow& row)
    {
        // A code that isn't known is drawn as English, but the row keeps its own key, and that is
        // what a tap chooses.
        const Language& language = languageOf(game, row.key());
        row.picture("back").picture(row.key() == chosen_ ? "row_selected" : "row");
        row.picture("flag").picture(language.flag);
        row.picture("chosen").visible(row.key() == chosen_);
        row.label("name").plain(language.name);
        // The whole list is refreshed, because the mark must also leave the row that had it.
        row.onClicked([this, code = row.key()] { chosen_ = code, list("languages").refresh(); });
    }

    std::string chosen_;
};

// What the leader has to say to everybody.
class GuildNoticeView final : public GuildView
{
public:
    explicit GuildNoticeView(Game& its) : GuildView(its, "guild_notice") {}

    void build() override
    {
        auto& text = part<QETextInput>("text");
        text.setText(info.message.get());
        button("save").onClicked([this, &text] {
            // Tidied first, so a text of which nothing remains counts as empty. The window then
            // stays open for another try.
            const std::string notice = tidied(text.getText());
            if (notice.empty())
                return game.prompts->showMsg("guild_input2");
            guild.setMessage({notice}, *this, [this](auto&) { closeView(); });
        });
    }
};

// Calls for new members in the chat of the whole world.
class GuildRecruitView final : public GuildView
{
public:
    explicit GuildRecruitView(Game& its) : GuildView(its, "guild_advert") {}

    void build() override
    {
        auto& text = part<QETextInput>("text");
        text.setText(tr("guild_tips18", info.group.g_name.get(), info.group.gid.get()));
        // Bound and not read once, so the number on the label follows when a call is used up.
        info.group.recruit_num.bind(*this, [this](int left) { label("left").plain(named("copy_frequency", left)); });
        button("send").onClicked([this, &text] { send(tidied(text.getText())); });
    }

private:
    void send(const std::string& advert)
    {
        // The calls left are looked at before the text: with none left the player hears that, even
        // if he has written nothing.
        if (info.group.recruit_num <= 0)
            return game.prompts->showMsg("union_activity_tips8");
        if (advert.empty())
            return game.prompts->showMsg("guild_enter");
        guild.sendRecruitAdv({advert}, *this, [this](auto&) {
            game.prompts->showMsg("guild_advert_sent");
            closeView();
        });
    }
};

// Who came and who went, day by day with the latest on top.
class GuildLogView final : public GuildView
{
public:
    explicit GuildLogView(Game& its) : GuildView(its, "guild_log") {}

    void build() override
    {
        button("back").onClicked([this] { closeView(); });
    }

    void show(const ViewArgs&) override
    {
        guild.getLog({}, *this, [this](const GuildLog& log) { showLog(log.group_log); });
    }

private:
    // A heading carries a day and a default event, an event's line an empty day. fill() tells them
    // apart by the day, so it must not trust the event of a heading.
    struct Line {
        std::string day; // a heading, if there is one
        GuildEvent event;
    };

    void showLog(std::vector<GuildEvent> events)
    {
        // Headings arise where the date changes from one event to the next, so the events must be
        // sorted first. Events of the same second keep the order they came in.
        std::ranges::stable_sort(events, std::greater(), &GuildEvent::time);
        std::vector<Line> lines;
        std::string day;
        for (const GuildEvent& event : events) {
            const std::string date = getTimeString(double(event.time), TimeForm::date, "-");
            // The exchange stores the new date and gives back the one before, which is empty at
            // first, so the first event gets a heading too. Events dated 3, 3 and 2 become five
            // lines: heading, two events, heading, event.
            if (std::exchange(day, date) != date)
                lines.push_back({.day = date});
            lines.push_back({.event = event});
        }
        // Has to be asked before the lines are moved into the list.
        label("empty").visible(lines.empty());
        // The time is taken once, so all rows count from the same moment.
        list("log").show(std::move(lines),
                         [now = game.serverTime.now()](ListRow& row, const Line& line) { fill(row, line, now); });
    }

    static void fill(ListRow& row, const Line& line, double now)
    {
        const bool isDay = !line.day.empty();
        const GuildEvent& event = line.event;
        // An event of another type has no text. Its row then shows the time alone, without icon or
        // words, so the picture chosen for it below isn't seen.
        const char* text = event.type == GuildEvent::Type::joined         ? "guild_log_joined"
                           : event.type == GuildEvent::Type::left         ? "guild_tips14"
                           : event.type == GuildEvent::Type::newPresident ? "guild_cToC"
                                                                          : "";
        row.size(row.size().width, isDay ? 32 : 54);
        row.picture("back").picture(isDay ? "row_dark" : "row");
        row.label("day").plain(line.day);
        row.picture("icon").visible(!isDay && *text);
        row.picture("icon").picture(event.type == GuildEvent::Type::joined ? "guild_join_img"
                                    : event.type == GuildEvent::Type::left ? "guild_leave_img"
                                                                           : "guild_president_img");
        row.label("text").plain(isDay || !*text ? "" : tr(text, event.info.name));
        row.label("time").plain(isDay ? "" : ago(now - double(event.time)));
    }
};

}

void registerGuildNotes(Features& features)
{
    features.view<GuildSelectLangView>("app.View.Guild.GuildSelectLangView");
    features.view<GuildNoticeView>("app.View.Guild.GuildNoticeView");
    features.view<GuildRecruitView>("app.View.Guild.GuildRecruitView");
    features.view<GuildLogView>("app.View.Guild.GuildLogView");
}

}
