/*
 * Lays the player's display over the field of a guild war: his state, the guilds' points, the
 * time, help for diamonds, a small map and the ways out. GuildWarMgr holds the observable lords,
 * towers and scores; the view and its map bind to them and redraw the part concerned. A purchase
 * goes to the manager too, and its result comes back through the same bindings. The manager also
 * keeps the size of the map and the folding of the board, so they don't depend on this view.
 * Leaving, whether the player wishes it or the server orders it, ends in onPlayerLeave.
 */
#include "formation/model/formation_mgr.h"
#include "guild_war/view/war_scene.h"
#include "hub/view/townscape.h"
#include "lord/model/lord_mgr.h"
#include "ui/icons/player_head.h"
#include "ui/tips/tips.h"
#include "ui/view.h"
#include "ui/widgets/atlas_num.h"
#include "ui/widgets/cost_row.h"
#include "ui/widgets/countdown.h"
#include "ui/widgets/progress_bar.h"
#include "ui/windows/message_box.h"
#include "ui/windows/spend_diamonds.h"
#include "vip/view/own_sign.h"
#include "walking/view/mini_map.h"

namespace vq
{

namespace
{

// The field in small: towers in the colours of their guilds, lords as dots, and the player's own as an arrow. Large it
// shows all of it, small what lies around him.
class Radar
{
public:
    // What is on the field already is marked by the loops, and what comes later by the bindings;
    // without the loops a player who enters late would see an empty map.
    Radar(GuildWarScene& scene, Node& room)
        : war_(scene.game.get<GuildWarMgr>()), map_(scene.map()),
          field_(room.add<MiniMap>(map_, ground(), Size{large, large}))
    {
        field_.anchor(1, 1).name("field");
        field_.tapped.bind(field_, [this](Vec2 point) { map_.playerRunTo(map_.pixel2Grid(point)); });
        const auto& towers = war_.field.towers;
        for (const auto& [id, tower] : towers)
            markTower(id, tower);
        towers.bindAdd(field_, [this](int id, auto& tower) { markTower(id, tower); });
        // A tower that changes hands comes through here and takes the colour of its new guild.
        towers.bindSet(field_, [this](int id, auto& tower) { markTower(id, tower); });
        const auto& lords = war_.field.lords;
        for (const auto& [uid, lord] : lords)
            markLord(uid, lord);
        lords.bindAdd(field_, [this](const std::string& uid, auto& lord) { markLord(uid, lord); });
        room.onFrame([this](float) { follow(); });
        show(war_.isMapLarge);
    }

    void show(bool all)
    {
        war_.isMapLarge = all;
        const float side = width();
        // The field is anchored at its top right and placed in that corner of its room, so a
        // change of size moves only its left and lower edges.
        field_.size(side, side).pos(field_.parent()->size().vec());
        field_.parent()->child("rim")->size(side + 6, side + 6);
        follow();
    }
    float width() const { return war_.isMapLarge ? large : small; }

private:
    static constexpr float large = 320, small = 158, pixels = 400, nearer = 5;

    const Picture& ground()
    {
        // The sketch is drawn once and kept in the manager, which also lets the map hold a
        // reference to it.
        if (!war_.smallGround)
            war_.smallGround = sketchTown(map_, pixels);
        return *war_.smallGround;
    }

    void follow()
    {
        const CamelotActor* lord = map_.getLordActor();
        // Large it shows everything at scale 1, small it shows five times as much detail around
        // the lord. Until he has an actor it looks at the origin.
        field_.look(war_.isMapLarge ? 1 : nearer, lord ? lord->pos() : Vec2());
        // The eight directions follow each other in steps of 45 degrees: DIR_NORTH leaves the
        // arrow as it is, and two steps further it is turned by 90.
        if (own_ && lord)
            own_->rotation(float(lord->getDirection() - DIR_NORTH) * 45);
    }

    void markTower(int id, const WarField::Tower& tower)
    {
        const std::string picture = fmt::format("war_mark_tower_{}", war_.groupOf(tower.gid));
        // A reference into the map, so that a mark made below is stored. If there is one already
        // only its picture changes, which keeps a second mark from piling up on the first. A tower
        // without a node in the actor layer gets none.
        if (Weak<Sprite>& mark = towers_[id]; mark)
            mark->picture(picture);
        else if (const Node* thing = map_.getActorLayer().child(fmt::format("tower_{}", id)))
            mark = field_.mark(*thing, picture);
    }

    void markLord(const std::string& uid, const WarField::Lord& lord)
    {
        const CamelotActor* actor = map_.crowd.find(uid);
        if (!actor)
            return;
        // Others get a dot in their group's colour. The player's arrow is made only if there is
        // none, and lies above the dots.
        if (!actor->isPlayer)
            field_.mark(*actor, fmt::format("war_mark_{}", war_.groupOf(lord.gid)));
        else if (!own_)
            own_ = field_.mark(*actor, "war_mark_me").z(1);
    }

    // The order matters: members are initialised as they are declared, and ground(), which gives
    // field_ its picture, already uses war_ and map_.
    GuildWarMgr& war_;
    WalkingMap& map_;
    MiniMap& field_;
    std::map<int, Weak<Sprite>> towers_;
    Weak<Node> own_;
};

// What the player sees over the field: who he is and how his army is, the guilds' points, the time, what he can buy,
// the small map, and the ways out.
class GuildWarMainView final : public View
{
public:
    explicit GuildWarMainView(GuildWarScene& scene)
        : View(scene.game, "guild_war_display"), scene_(scene), war_(game.get<GuildWarMgr>())
    {
    }

    // The radar has to be there before addSwitches, which places the switches by its width.
    void build() override
    {
        showLord();
        showBlessings();
        showTime();
        showGuilds();
        sellHelp();
        radar_.emplace(scene_, part<Node>("radar"));
        addSwitches();
        addWays();
        game.controls.registerControlID("messages", {.ctrl = &part<Node>("messages")});
        war_.dismissed.bind(*this, [this] { onPlayerLeave(); });
    }

private:
    // ---- Who he is

    void showLord()
    {
        const Lord& lord = game.get<UserLordMgr>().lord;
        lord.head.bind(*this,
                       [this, &lord](int id) { part<QEPlayerHead>("head").show(game, {.img = lord.img, .head = id}); });
        label("name").plain(lord.name.get());
        label("level").plain(std::to_string(lord.lv));
        part<QEAtlasNum>("sword").number(lord.sword);
        showOwnVip(game, part<VipSign>("vip"));
        // Gets null while the player has no lord on the field, and the bar is then empty. Health
        // is in percent, so 45 fills 0.45 of it.
        war_.field.lords.bind(*this, game.user.uid(), [this](const WarField::Lord* own) {
            auto& hp = part<QEProgressBar>("hp");
            hp.updateScale(own ? float(own->hp) / 100 : 0);
            hp.label().plain(inPercent(own ? own->hp : 0));
        });
        war_.field.score.bind(*this, [this](std::int64_t score) { label("score").plain(std::to_string(score)); });
        bindHeld(game, *this, "D", [this](std::int64_t held) { label("D").plain(std::to_string(held)); });
        // The moment of the server's time until which he rests; zero means that he doesn't.
        war_.revives.bind(*this, [this](double until) {
            part<Node>("resting").visible(until > 0);
            if (until > 0)
                part<QECountdown>("revives").setWords("guild_war_resting").until(game.serverTime, until);
        });
    }

    // His own, and what the towers of his guild give him.
    void showBlessings()
    {
        const auto refresh = [this] {
            const WarField::Lord* own = war_.field.lords.find(game.user.uid());
            std::map<int, std::string> ids; // by number
            // The number follows the three characters of "BF_", so "BF_252" is filed under 252.
            // Sorting by it keeps the icons in a steady order, and a blessing that comes from two
            // sides shows only once.
            const auto add = [&](const std::string& id) { ids[std::atoi(id.c_str() + 3)] = id; };
            for (const std::string& id : own ? own->blessings : std::set<std::string>())
                add(id);
            // A tower counts if it has a blessing of the tower type and his guild holds it. The
            // test for 0 keeps a lord without a guild from being given the towers that nobody
            // holds.
            for (const auto& [tower, held] : war_.field.towers)
                if (const WarBuff* buff = game.device.tables.get<WarBuff>().find(towerBlessing(tower));
                    buff && buff->isTowers() && own && own->gid != 0 && held.gid == own->gid)
                    add(towerBlessing(tower));
            // A lord's entry also changes for other reasons, such as his health. The icons are
            // rebuilt only if the set of blessings is a different one.
            if (std::exchange(blessings_, ids) == ids)
                return;
            constexpr float step = 38;
            Node& row = part<Node>("blessings");
            row.removeAllChildren();
            for (const auto& [number, id] : ids) {
                Node& icon = row.add<Sprite>(id);
                // The new icon is already among the children, hence the minus one: the first
                // stands at 18, the second at 56, the third at 94.
                icon.setScale(0.5f).pos(18 + step * float(row.children().size() - 1), row.size().height / 2);
                icon.onTouch([&icon, id = id](Touch& touch) {
                    if (touch.began())
                        showTips(icon, std::string_view("skill_desc_" + id));
                    return true;
                });
            }
        };
        war_.field.lords.bind(*this, game.user.uid(), [refresh](auto*) { refresh(); });
        war_.field.towers.bindUpdate(*this, [refresh](int, auto&) { refresh(); });
    }

    // ---- Time and points

    // The exits stay closed for the first minutes; then the time until the end is shown.
    void showTime()
    {
        const double opens = war_.startTime() + warCampTime;
        auto &before = part<QECountdown>("opens"), &after = part<QECountdown>("ends");
        // Used at once by those who come after the exits have opened, and by the first countdown
        // for those who were there before. Only the latter are told of the opening.
        const auto open = [this, &before, &after] {
            before.visible(false);
            after.visible(true);
            scene_.switchPortal(true);
            after.setWords("guild_war_time_left").until(game.serverTime, war_.finishTime(), [this] {
                war_.setRanking(true);
            });
        };
        after.visible(false);
        if (opens <= game.serverTime.now())
            return open();
        scene_.switchPortal(false);
        before.setWords("allianceBattle_tips8").until(game.serverTime, opens, [this, open] {
            open();
            game.prompts->showMsg("allianceBattle_tips44");
        });
    }

    void showGuilds()
    {
        Node& board = part<Node>("guilds");
        const std::int64_t mine = game.user.gid;
        // Noted before anything is shown, so that only later gains are announced: with 120 now and
        // 150 at the next change, the message says 30.
        ownScore_ = war_.field.scores.get(mine);
        for (const auto& [group, guild] : war_.war().group_list) {
            // The number of rows so far is the place of the new one, so at first they stand in the
            // order of the groups.
            Node& row =
                board.add<Node>().size(board.size().width, rowHeight).anchor(0, 1).pos(placeOf(int(rows_.size())));
            if (guild.gid == mine)
                row.add<Sprite>("plain").size(row.size()).pos(row.size().vec() * 0.5f).opacity(45);
            const auto write = [&](float x, const char* align) -> QELabel& {
                auto& label = row.add<QELabel>(TextOptions{
                    .size = "qe_18", .face = "bold", .outline = "darkbrown", .shrink = 150, .align = align});
                label.anchor(x > 100 ? 1 : 0, 0.5f).pos(x, rowHeight / 2).color(lightWarColour(group));
                return label;
            };
            write(8, "left").plain(guild.g_name);
            rows_[group] = {&row, &write(board.size().width - 8, "right")};
        }
        war_.field.scores.bindUpdate(*this, [this](std::int64_t gid, auto&) { showScores(gid); });
        // Sorts the rows right away. No guild that takes part has the number 0, so nothing is
        // announced.
        showScores(0);
    }

    static constexpr float rowHeight = 30;
    // Rows hang from the top by their upper edge: on a board 120 high, row 2 begins at 120 - 2 *
    // 30 = 60.
    Vec2 placeOf(int row) { return {0, part<Node>("guilds").size().height - rowHeight * float(row)}; }

    // Writes all the scores anew and slides each row to its place, since one guild's points can
    // move the others too. `changed` only decides whether a gain is announced.
    void showScores(std::int64_t changed)
    {
        constexpr int moving = 1;
        std::map<int, std::int64_t> scores;
        for (const auto& [group, row] : rows_)
            scores[group] = war_.field.scores.get(war_.war().group_list.at(group).gid);
        int place = 0;
        for (const int group : warOrder(scores)) {
            rows_.at(group).score->plain(std::to_string(scores.at(group)));
            rows_.at(group).node->run(ease(Ease::sineOut, moveTo(0.3, placeOf(place++))), moving);
        }
        const int own = war_.groupOf(game.user.gid);
        if (own == 0 || changed != game.user.gid)
            return;
        // The noted score follows every change of his guild's, but only a rise is put into words.
        const std::int64_t before = std::exchange(ownScore_, scores.at(own));
        if (scores.at(own) > before)
            game.prompts->showMsg(
                tr("allianceBattle_tips35", war_.war().group_list.at(own).g_name, scores.at(own) - before));
    }

    // ---- Help for diamonds

    void sellHelp()
    {
        const WarRules& rules = warRules(game.device.tables);
        const WarBuff& boots = game.device.tables.get<WarBuff>().at(boughtBlessing);
        // Effects are shares, so 0.3 is shown as 30. Rounding matters: 0.29 * 100 comes out just
        // below 29 and would be cut to 28. The table has to give this blessing at least one
        // effect.
        button("speed")
            .onLongPressedShowTips(
                tr("allianceBattle_tips62", std::lround(boots.effect.begin()->second * 100), boots.d_time))
            .onClicked([this, &rules] {
                // Rounded up, so that the message never says 0 seconds while he still has to wait.
                if (const double wait = war_.speedAgain - game.serverTime.now(); wait > 0)
                    return game.prompts->showMsg(tr("allianceBattle_tips64", int(std::ceil(wait))));
                // A function and not a fixed offer, because the price rises with each purchase:
                // with 10 for the first and 5 for each one more, the third costs 10 + 2 * 5 = 20.
                const auto offer = [this, &rules] {
                    return Spending{rules.speedPrice(war_.speedsBought), "guild_war_buy_speed", "guild_war_speed"};
                };
                spendDiamonds(game, offer, *this, [this] { war_.buyBuff(); });
            });
        button("revive").onLongPressedShowTips("allianceBattle_tips63").onClicked([this, &rules] {
            const auto offer = [this, &rules] {
                return Spending{.num = rules.revivePrice(war_.revivalsBought),
                                .tips = "guild_war_buy_revival",
                                .promptKey = "guild_war_revival",
                                .about = war_.revives > 0};
            };
            spendDiamonds(game, offer, *this, [this] { war_.revivePlayer(); });
        });
        war_.speedsBought.bind(*this, [this, &rules](int bought) {
            label("speed_price").plain(std::to_string(rules.speedPrice(bought)));
        });
        war_.revivalsBought.bind(*this, [this, &rules](int bought) {
            label("revive_price").plain(std::to_string(rules.revivePrice(bought)));
        });
        war_.revives.bind(*this, [this](double until) { button("revive").setIsEnabled(until > 0); });
        button("fold").onClicked([this] {
            war_.isBoardFolded = !war_.isBoardFolded;
            placeBoard(0.5);
        });
        // Puts the board where the manager remembers it, without sliding.
        placeBoard(0);
    }

    // Folded it is out of sight but for the button that brings it back.
    void placeBoard(double sliding)
    {
        constexpr float way = 225;
        constexpr int slide = 1000;
        Node& board = part<Node>("board");
        board.run(ease(Ease::sineOut, moveTo(sliding, {war_.isBoardFolded ? -way : 0, board.pos().y})), slide);
        // A negative scale mirrors the button, so that it points the other way while the board is
        // folded.
        button("fold").setScale(war_.isBoardFolded ? -0.8f : 0.8f, 0.8f);
    }

    // ---- Switches and ways

    void addSwitches()
    {
        button("size").onClicked([this] {
            radar_->show(!war_.isMapLarge);
            placeSwitches();
        });
        SystemSettingMgr& settings = game.device.settings;
        // The observable belongs to the settings and not to this view, so the click may hold a
        // reference to it. The sign is the mark for "off" and shows only then.
        const auto lead = [this, &settings](const char* name, const char* sign, Observable<bool>& on) {
            button(name).onClicked([&settings, &on] {
                on = !on;
                settings.saveSetting();
            });
            on.bind(*this, [this, sign](bool isOn) { part<Node>(sign).visible(!isOn); });
        };
        lead("music", "no_music", settings.bgMusic);
        lead("sound", "no_sound", settings.effectMusic);
        placeSwitches();
    }

    void placeSwitches()
    {
        Node& switches = part<Node>("switches");
        // They stand 6 to the left of the map. When it grows from 158 to 320 they move 162 further
        // left, so this has to follow each change of its size.
        switches.pos(part<Node>("radar").bounds().right() - radar_->width() - 6, switches.pos().y);
    }

    void onResize() override
    {
        // The view goes first, so that the parts have their new bounds. It can be resized before
        // build has made the radar, and then there is nothing to place by yet.
        View::onResize();
        if (radar_)
            placeSwitches();
    }

    void addWays()
    {
        button("chat").onClicked([this] { game.routes.goTo("chat"); });
        button("standings").onClicked([this] { war_.setRanking(false); });
        button("warriors").onClicked([this] {
            war_.checkWarriors({}, *this, [this](const WarRoster& told) { war_.openView(GuildWarMgr::ROSTER, told); });
        });
        button("formation").onClicked([this] {
            game.get<FormationMgr>().toOpenView(FormationPath::eFormationGuildWar,
                                                {.locked = scene_.canOpenFormation() ? "" : "allianceBattle_tips30"});
        });
        button("leave").onClicked([this] {
            askToConfirm(game, {.text = "guild_war_leave", .type = MsgBoxType::eQuery}, *this, [this] { leave(); });
        });
    }

    void leave()
    {
        // Set before the request goes out, because the manager may report the dismissal before the
        // answer arrives, and he should not be told that he was thrown out. If the request fails
        // it is taken back, so that a later dismissal is explained again.
        outBySelf_ = true;
        war_.setKickGame(
            {}, *this, [this](auto&) { onPlayerLeave(); }, [this] { outBySelf_ = false; });
    }

    // A player whom the server has taken out of the war is told so before he goes home.
    void onPlayerLeave()
    {
        // The answer to his own request and the manager's report can both end up here; only the
        // first of them counts.
        if (std::exchange(isOut_, true))
            return;
        const auto go = [this] {
            war_.leave();
            game.user.enterCityScene();
        };
        if (outBySelf_)
            return go();
        createMsgBox(game, {.text = "allianceBattle_tips67"}, *this, [go](const MsgBoxAnswer&) { go(); });
    }

    struct Row {
        Node* node = nullptr;
        QELabel* score = nullptr;
    };

    GuildWarScene& scene_;
    GuildWarMgr& war_;
    std::optional<Radar> radar_;
    std::map<int, std::string> blessings_;
    std::map<int, Row> rows_;   // by group
    // Moves on with each change of his guild's score, so that the next gain is counted from there.
    std::int64_t ownScore_ = 0; // as it was told last
    bool outBySelf_ = false, isOut_ = false;
};

}

// Prepares the view before handing it over to the UI layer, which owns it from then on. At -1 it
// lies below whatever that layer holds at 0 or higher.
void addWarDisplay(GuildWarScene& scene)
{
    auto display = std::make_unique<GuildWarMainView>(scene);
    display->prepare();
    scene.getUILayer().addChild(std::move(display), -1).pos(scene.game.stage.centre()).name("display");
}

}
