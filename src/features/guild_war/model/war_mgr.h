#pragma once

#include "game/server_action.h"
#include "guild_war/rules/actions.h"
#include "guild_war/rules/messages.h"
#include "scene/pictures.h"
#include "shop/model/shop.h"
#include "walking/model/map_session.h"

#include <deque>

namespace vq
{

// The field of the war as the player knows it. All ends are on the server's clock.
struct WarField {
    struct Lord : MapActor { // with the place where he stands, or to which he is on his way
        std::string flag;
        int hp = 100;
        double safeUntil = 0; // nobody can attack him before
        std::set<std::string> blessings;

        bool isDead() const { return hp == 0; }
    };
    struct Tower {
        std::int64_t gid = 0;
        std::map<std::string, double> seized; // since when, by the uid of who is taking it
    };

    BindableArray<Lord> lords; // the player's own too
    BindableArray<Tower, int> towers;
    BindableArray<std::string, int> blessings, guards; // what lies or stands at a place
    BindableArray<std::int64_t, std::int64_t> scores;  // by guild
    Observable<std::int64_t> score{0};                 // the player's own

    Signal<const ActorMove&> moved;
    Signal<const std::string&, MapPoint> jumped;
};

// The guild war: everything that is asked about it, the way onto its map and off it, and what happens there.
//
// Each visit to the map is an entry of its own. A fight leads off it, and back by `enter`:
//
//     enter -> view -> loading picture -> socket -> LOGIN -> scene -> a fight -> battle -> enter ...
class GuildWarMgr final : public MgrBase
{
public:
    static constexpr const char* key = "guildWarMgr";
    explicit GuildWarMgr(Game& its);

    static constexpr const char *SCENE = "GuildWarScene", *ENROLL = "app.View.GuildBattle.GuildWarEnrollView",
                                *ROSTER = "app.View.GuildBattle.GuildWarChooseMemberView",
                                *GUILDS = "app.View.GuildBattle.JoinWarGuildView",
                                *RANKING = "app.View.GuildBattle.GuildWarRankList",
                                *SHOP = "app.View.GuildBattle.GuildWarShopView";
    // On the game's event bus, at the third attempt to connect in a row that fails, and at each further one.
    static constexpr const char* CONNECT_FAILED = "GUILD_WAR_SOCKET_CONNECT_FAILED";

    // ---- Before and after

    const Request<action::viewWar> getMainViewInfo{*this};
    const Request<action::mayEnterWar> getCheckLogin;
    const Request<action::voteForWarHour> setVoteToServer{*this};
    const Request<action::viewWarriors> checkWarriors{*this};
    const Request<action::chooseWarriors> setWarriors{*this}; // no window offers it
    const Request<action::removeWarrior> setKickGame{*this};
    // Opens the standings. Those of a war that is over come once, in place of any that are open.
    void setRanking(bool isOver);
    struct Standings {
        WarRanking ranking;
        bool isOver = false;
    };
    ExchangeShop shop;

    // ---- The way in and out

    // Leads onto the map, or says why not and goes home.
    void enter();
    // Ends the connection, and begins it anew after a time in the background.
    void leave();
    void login();
    enum State { STATE_UNLOGIN, STATE_LOGIN };
    State getState() const { return state_; }
    // The guilds and times of the war that was entered last.
    const WarView& war() const { return war_; }
    double startTime() const { return double(war_.start_time); }
    double finishTime() const { return finish_; }
    // The group of a guild, which gives it its colour; 0 if it has no part in the war.
    int groupOf(std::int64_t gid) const;

    // ---- On the map

    WarField field;
    // How everything stands has been told anew.
    Signal<> reentered;
    // He has been taken out of the war; it is over.
    Signal<> dismissed, over;
    Signal<const WarKill&> killed;
    Signal<int> captured; // a tower
    bool isSeizing(const std::string& uid) const;
    // A fight of his, as he sees it: the other lord's uid, and his own camp.
    Signal<const WarFight&, const std::string&, int> fought;

    // What he has bought in this war, and how long he has to wait.
    Observable<int> speedsBought{0}, revivalsBought{0};
    Observable<double> speedAgain{0}, revives{0}; // ends on the server's clock

    // What he does there. He is told when it is refused.
    void actorMove(const std::vector<Pixel>& path);
    void setBuff(int place);
    void seizeTower(int tower);
    void actorJump(Cell to, std::function<void()> then);
    void attack(const std::string& uid);
    void attackNPC(int guard);
    void buyBuff();
    void revivePlayer();

    // What he is told when he is back from a fight.
    std::string pendingMessage;
    std::optional<WarKill> pendingKill;
    // How he has set the display, and the picture of its small map. They are kept here because the display goes with
    // each fight.
    bool isMapLarge = true, isBoardFolded = false;
    std::optional<Picture> smallGround;

private:
    void entered(const WarEntered& told);
    void takeLords(const WarEntered& told);
    void takePlaces(const WarEntered& told);
    void giveUp(const std::string& why);
    void rankingRefused(const std::string& why);
    void cameTooLate();
    void listen();
    void hearOfLords();
    void hearOfPlaces();
    void hearOfFights();
    void changeTower(const WarTowerPush& push);
    void changeLord(const WarAttributes& push);
    void change(const std::string& uid, FunctionRef<void(WarField::Lord&)> step);
    void takeDiamonds(std::optional<std::int64_t> left);
    void payUnanswered(const WarEntered& told);
    WarField::Lord lordOf(const WarActor& told) const;
    double until(int seconds) const;

    // Answers of a type come in the order of their requests.
    template <class Said, class Answer>
    void ask(const LineFrame<war::line, Said, Answer>& frame, const std::type_identity_t<Said>& order,
             std::type_identity_t<std::function<void(const Answer&)>> then = {});
    template <class Said, class Answer>
    void hearAnswers(const LineFrame<war::line, Said, Answer>& frame);

    const Request<action::rankWar> ranking_;
    MapSession<war::line> session_;
    std::map<int, std::deque<std::function<void(const void*)>>> waiting_; // by type
    WarView war_;
    double finish_ = 0;
    std::optional<std::int64_t> paysFrom_;       // his diamonds when he sent a purchase that hasn't been answered yet
    bool isFinal_ = false, finalsShown_ = false; // final standings: asked for now; asked for in this war
    int refusals_ = 0;                           // of the final ones, in a row
    State state_ = STATE_UNLOGIN;
    int failures_ = 0;
    Hold entering_; // the loading picture stays
    Owner patience_, again_;
};

}
