/*
 * Offers three ways to another world: a button for the newest, a list of the player's last worlds,
 * and a tab for each zone. The worlds come as the argument of show and stay in worlds_, which the
 * tab handler reads again later. Each tap on a world ends in choose, which hands its back_id to
 * the login manager; front_id is only shown and sorted by.
 */
#include "login/view/change_server.h"

#include "login/model/login_mgr.h"
#include "login/rules/servers.h"
#include "ui/lists/list.h"
#include "ui/view.h"
#include "ui/widgets/tab_bar.h"

namespace vq
{

namespace
{

std::string nameOf(const World& world)
{
    return "S" + std::to_string(world.front_id);
}

// Leads the player to another world: the newest, one of his last, or any of the war zones.
class ChangeServerView final : public View
{
public:
    explicit ChangeServerView(Game& its) : View(its, "change_server") {}

    void build() override
    {
        // The tabs are made by walking worlds_.server, so a tab's index is also the position of
        // its zone there.
        part<QETabBar>("zones").onTabClicked(
            *this, [this](int index) { showZone(std::next(worlds_.server.begin(), index)->second); });
    }

    void show(const ViewArgs& args) override
    {
        worlds_ = args.as<Worlds>();
        const World& newest = worlds_.new_server;
        button("newest").setLabelString(nameOf(newest) + " (" + tr("serverlist_select_tips1", newest.zone) + ")");
        button("newest").onClicked([this] { choose(worlds_.new_server); });
        std::vector<World> last;
        for (const auto& [place, world] : worlds_.user_server)
            last.push_back(world);
        list("last").show(last, [this](ListRow& row, const World& world) {
            row.button("world").setLabelString(tr("serverlist_select_tips6", nameOf(world), world.lv));
            // The world is captured by copy, because the list it comes from ends with this call.
            row.button("world").onClicked([this, world] { choose(world); });
        });

        std::vector<std::string> zones;
        for (const auto& [zone, worlds] : worlds_.server)
            zones.push_back(tr("serverlist_select_tips1", zone));
        auto& tabs = part<QETabBar>("zones");
        tabs.setTabs(zones);
        tabs.reInitParams();
        // For a player whose world lies in the third zone this gives 2; if no zone is found, the
        // first tab is chosen.
        const auto mine = worlds_.getZoneByServerId(here());
        const auto place = mine ? std::distance(worlds_.server.begin(), worlds_.server.find(*mine)) : 0;
        if (!zones.empty())
            tabs.setSelectIndex(static_cast<int>(place));
    }

private:
    // The world that the player is in.
    int here() const
    {
        const auto first = worlds_.user_server.find(1);
        return first == worlds_.user_server.end() ? 0 : first->second.back_id;
    }

    // The newest worlds of a zone come first; players of QQ are used to the oldest.
    void showZone(std::vector<World> worlds)
    {
        // The vector came by value, so neither order disturbs worlds_.
        if (game.device.platform->channelType() == "QQ")
            std::ranges::sort(worlds, {}, &World::front_id);
        else
            std::ranges::reverse(worlds);
        list("worlds").show(worlds, [this](ListRow& row, const World& world) {
            row.button("world").setLabelString(nameOf(world)).setIsSelected(world.back_id == here());
            row.button("world").onClicked([this, world] { choose(world); });
        });
    }

    void choose(const World& world) { game.get<LoginMgr>().enterWorld(world.back_id); }

    Worlds worlds_;
};

}

void registerChangeServer(Features& features)
{
    features.view<ChangeServerView>(LoginMgr::changeServerView);
    // Only asks for the worlds, since the window can't be shown without them as its argument.
    features.target("view_change_server", [](Game& game, const Value&) { game.get<LoginMgr>().getServerInfo(); });
}

}
