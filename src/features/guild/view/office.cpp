/*
 * Offers the entries for running the guild and the choice of its flag. The first window rebuilds
 * its entries when the player's post is written, and each entry brings the method that a tap
 * calls. The flag window sorts the flags by price, learns in show() which are bought, and redraws
 * through choose(), whether a tap, the server's answer or a new guild flag calls for it. hoist()
 * then sends the choice, after payment if there is a price.
 */
#include "guild/view/parts.h"
#include "ui/windows/message_box.h"
#include "ui/windows/spend_diamonds.h"
#include "ui/windows/verify_frame.h"

namespace vq
{

namespace
{

// The flag window is opened and registered under the same constant, so the two can't drift apart.
constexpr const char *flagView = "app.View.Guild.GuildFlagManageView", *applicantView = "app.View.Guild.GuildCheckView";

// Everything that has to do with running the guild, as far as the player's post allows: other guilds, the flag, the
// applications, and the ways out.
class GuildManageView final : public GuildView
{
public:
    explicit GuildManageView(Game& its) : GuildView(its, "guild_manage") {}

    void build() override
    {
        info.group.g_img.bind(*this,
                              [this](const std::string& flag) { picture("flag").picture(flagPicture(game, flag)); });
        info.group.g_name.bind(*this, [this](const std::string& name) { label("name").plain(name); });
        // The rights hang on the post, so the entries are made anew with it. The first list comes
        // from here as well, as nothing else calls showEntries().
        info.status.bind(*this, [this](Post) { showEntries(); });
    }

private:
    struct Entry {
        const char *icon, *title;
        // The method that opens the entry, called on this window.
        void (GuildManageView::*step)();
    };

    void showEntries()
    {
        std::vector<Entry> entries{{"guild_other_img", "word_gOther", &GuildManageView::showOthers}};
        if (guild.may(GuildRight::chooseFlag))
            entries.push_back({"guild_flag_img", "word_gBanner", &GuildManageView::showFlags});
        if (guild.may(GuildRight::admit))
            entries.push_back({"guild_check_img", "word_examine", &GuildManageView::showApplicants});
        // One of the two ways out is offered, not both: whoever may dissolve the guild doesn't get
        // the entry for leaving it.
        if (guild.may(GuildRight::dissolve))
            entries.push_back({"guild_dissolve_img", "word_dissolution", &GuildManageView::dissolve});
        else
            entries.push_back({"guild_out_img", "word_out", &GuildManageView::quit});
        list("entries").show(entries, [this](ListRow& row, const Entry& entry) {
            row.picture("icon").picture(entry.icon);
            row.label("title").setString(entry.title);
            // Takes a copy of the step, since the vector of entries is gone when the tap comes.
            row.onClicked([this, step = entry.step] { (this->*step)(); });
        });
    }

    void showOthers() { guild.openView(GuildMgr::LIST, GuildPage::toLook); }
    void showFlags() { guild.openView(flagView); }
    void showApplicants() { guild.openView(applicantView); }

    void dissolve()
    {
        // Neither this nor quit() closes the window. GuildView does that when isMember becomes
        // zero.
        askForWord(game, {.prompt = "guild_dissolutionT"}, *this, [this](bool isSure) {
            if (isSure)
                guild.doDisMiss();
        });
    }

    void quit()
    {
        askToConfirm(game, {.text = "guild_tips22", .titleName = "word_RefundWill", .mustAgree = "word_konw"}, *this,
                     [this] { guild.doQuit(); });
    }
};

// All flags in a row, the chosen one large above them. One that the guild has bought stays its own.
class GuildFlagManageView final : public GuildView
{
public:
    explicit GuildFlagManageView(Game& its) : GuildView(its, "guild_flags") {}

    void build() override
    {
        for (const auto& [flag, price] : guildRules(game.device.tables).flag_price)
            flags_.emplace_back(price, flag);
        // The cheaper flag goes first; at the same price naturalLess() decides by the name.
        std::ranges::stable_sort(flags_, [](const auto& a, const auto& b) {
            return a.first != b.first ? a.first < b.first : naturalLess(a.second, b.second);
        });
        list("flags").show(flags_, [this](ListRow& row, const auto& flag) { fillFlag(row, flag.second); });
        list("flags").onScroll(*this, [this] { showArrows(); });
        // Moves by the width of one flag.
        button("back").onClicked([this] { list("flags").scrollBy({-cell, 0}, 0.2); });
        button("next").onClicked([this] { list("flags").scrollBy({cell, 0}, 0.2); });
        button("choose").onClicked([this] { hoist(); });
        // Chooses the flag in use at the start, and again when the guild gets another, which moves
        // the player's selection there.
        info.group.g_img.bind(*this, [this](const std::string& used) { choose(used); });
        // No scrolling has happened yet, so the arrows need this first call.
        showArrows();
    }

    void show(const ViewArgs&) override
    {
        // The answer comes after the window is built. Choosing the same flag again takes away the
        // price of one that turns out to be bought. Just the keys of the list matter.
        guild.showGroupImg({}, *this, [this](const GuildFlags& bought) {
            for (const auto& [flag, any] : bought.img_list.items())
                bought_.insert(flag);
            choose(chosen_);
        });
    }

private:
    static constexpr float cell = 99;

    void fillFlag(ListRow& row, const std::string& flag)
    {
        row.picture("flag").picture("flag_big_" + flag);
        row.picture("chosen").visible(flag == chosen_);
        row.picture("used").visible(flag == info.group.g_img.get());
        row.onClicked([this, flag] { choose(flag); });
    }

    void choose(const std::string& flag)
    {
        chosen_ = flag;
        picture("flag").picture(flagPicture(game, flag));
        list("flags").refresh();
        // The flag in use can't be chosen again and shows no price, whatever it costs.
        const bool isUsed = flag == info.group.g_img.get();
        const Items price = priceOf(flag);
        button("choose").setIsEnabled(!isUsed).setLabelString(isUsed ? "word_using" : "word_modify");
        picture("coin").visible(!isUsed && !price.empty());
        label("price").visible(!isUsed && !price.empty());
        // A price that isn't empty must have an entry "D", as at() throws without it.
        if (!price.empty())
            label("price").plain(std::to_string(price.at("D")));
    }

    // Empty means that there is nothing to pay, be it bought already or free.
    Items priceOf(const std::string& flag) const
    {
        return bought_.contains(flag) ? Items() : flagPrice(game.device.tables, flag);
    }

    void hoist()
    {
        // The flag is copied here, so a tap on another one during the payment doesn't change what
        // is sent. After the answer it counts as bought and costs nothing the next time.
        const auto agreed = [this, flag = chosen_] {
            guild.setGroupImg({flag}, *this, [this, flag](auto&) { bought_.insert(flag); });
        };
        // Called on the way through spendDiamonds() and not for a free flag, whose empty price has
        // no "D" to read.
        const auto offer = [price = priceOf(chosen_)] {
            return Spending{int(price.at("D")), "guild_buy_flag", "guild_flag"};
        };
        if (priceOf(chosen_).empty())
            agreed();
        else
            spendDiamonds(game, offer, *this, agreed);
    }

    void showArrows()
    {
        button("back").visible(!list("flags").isSideLeft());
        button("next").visible(!list("flags").isSideRight());
    }

    std::vector<std::pair<int, std::string>> flags_; // the cheap ones first
    std::set<std::string> bought_;
    // The flag shown large, which needn't be the one in use.
    std::string chosen_;
};

}

void registerGuildOffice(Features& features)
{
    features.view<GuildManageView>(GuildMgr::MANAGE);
    features.view<GuildFlagManageView>(flagView);
}

}
