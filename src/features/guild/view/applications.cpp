/*
 * Lets officers admit or refuse those who want to join, and switch between open entry and entry on
 * application. load() fetches the applicants into applicants_, which the list shows, while ticked_
 * remembers the chosen ones by uid. Both load() and settle() change the two together, so that
 * nobody stays ticked who is no longer listed. The answers to admitting and refusing end in
 * settle(), which takes the settled rows away without fetching the list again.
 */
#include "guild/view/parts.h"
#include "ui/icons/player_head.h"
#include "ui/widgets/check_box.h"

#include <set>

namespace vq
{

namespace
{

// Who wants to join, the latest first. Those who are ticked are let in or refused together; or the door stands open to
// everybody.
class GuildCheckView final : public GuildView
{
public:
    explicit GuildCheckView(Game& its) : GuildView(its, "guild_applicants") {}

    void build() override
    {
        auto& open = part<QECheckBoxGroup>("open");
        // The box follows the guild's own setting: a wait of 0 means that the door is open.
        info.group.wait.bind(*this, [&open](int wait) { open.setCheckedAt(0, wait == 0); });
        // The tick moves only when the server has agreed.
        open.onSelectChanged(*this, [this, &open](int, bool isOpen) {
            // Ticking the box gives isOpen as true: the box goes back to unticked, false is sent
            // as the wait, and the binding above ticks it once the wait has become 0.
            open.setCheckedAt(0, !isOpen);
            guild.setWait({!isOpen});
        });
        part<QECheckBoxGroup>("all").onSelectChanged(*this, [this](int, bool all) {
            // Starting from nothing serves both ways: unticking leaves the set empty, ticking
            // fills it with everybody listed. The rows read ticked_ only when they are filled,
            // hence the refresh.
            ticked_.clear();
            for (const auto& [uid, applicant] : applicants_)
                if (all)
                    ticked_.insert(uid);
            list("applicants").refresh();
        });
        list("applicants")
            .show(
                applicants_, [this](ListRow& row, const GuildApplicant& it) { fill(row, it); },
                [](const GuildApplicant& a, const GuildApplicant& b) { return a.time > b.time; });
        button("admit").onClicked([this] {
            if (!ticked_.empty())
                guild.agreeJoin(
                    chosen(), *this,
                    [this](const Admitted& in) {
                        // Only those whom the answer names are taken away. If three were sent and
                        // two are named, the third is still ticked, and the list is fetched to see
                        // whether he is still there.
                        settle(in.uids);
                        if (!ticked_.empty())
                            load();
                    },
                    [this] { load(); });
        });
        button("refuse").onClicked([this] {
            // The uids are kept with the request, since the ticks may change before the answer
            // comes.
            if (!ticked_.empty())
                guild.refuseJoin(chosen(), *this, [this, sent = chosen().uids()](auto&) { settle(sent); });
        });
        button("back").onClicked([this] { closeView(); });
        showEmpty();
    }

    void show(const ViewArgs&) override { load(); }

private:
    // Also after an answer that hasn't let in all who were ticked: the guild may be full, or an applicant gone.
    void load()
    {
        guild.getJoinList({}, *this, [this](const GuildApplicants& all) {
            applicants_.updateTo(all.group_user);
            // This has to follow the update, as it drops the ticks of those whom the new list no
            // longer holds.
            std::erase_if(ticked_, [this](const std::string& uid) { return !applicants_.contains(uid); });
            showEmpty();
        });
    }

    void fill(ListRow& row, const GuildApplicant& it)
    {
        const bool isTicked = ticked_.contains(row.key());
        row.picture("back").picture(isTicked ? "row_selected" : "row");
        row.part<QEPlayerHead>("head").show(game, it);
        row.label("name").plain(it.name);
        row.part<QEPower>("power").show(it.sword);
        row.label("level").tr("lord_level", it.lv);
        row.picture("tick").visible(isTicked);
        row.onClicked([this, uid = row.key()] {
            // erase() returns 0 if the uid wasn't ticked, and only then is it put in, so each
            // click turns the tick over.
            if (!ticked_.erase(uid))
                ticked_.insert(uid);
            list("applicants").refresh();
        });
    }

    AnswerApplicants chosen() const { return AnswerApplicants::of({ticked_.begin(), ticked_.end()}); }

    void settle(const std::vector<std::string>& uids)
    {
        for (const std::string& uid : uids) {
            ticked_.erase(uid);
            applicants_.remove(uid);
        }
        showEmpty();
    }

    // "back" stands in for the other controls when there is nobody to judge. No binding calls
    // this, so whatever changes applicants_ has to call it afterwards.
    void showEmpty()
    {
        label("empty").visible(applicants_.empty());
        button("admit").visible(!applicants_.empty());
        button("refuse").visible(!applicants_.empty());
        button("back").visible(applicants_.empty());
        part<QECheckBoxGroup>("all").visible(!applicants_.empty());
    }

    BindableArray<GuildApplicant> applicants_; // by uid
    // Kept by uid and not by row, so the ticks outlast a refresh or a new order of the list.
    std::set<std::string> ticked_;
};

}

void registerGuildApplications(Features& features)
{
    features.view<GuildCheckView>("app.View.Guild.GuildCheckView");
}

}
