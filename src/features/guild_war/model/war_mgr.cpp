/*
 * Takes the player into the guild war, keeps the field in step with the server's messages and
 * sends his orders. enter asks for the war, loads the scene and opens the session; entered then
 * fills the field as a whole, and the handlers set up by listen change it piece by piece. Orders
 * go through ask, which queues a callback by message type, and hearAnswers takes them off in the
 * same order. A new connection starts with empty queues, and purchases cut off by a lost line are
 * settled at the next entry.
 */
#include "guild_war/model/war_mgr.h"

#include "guild/model/guild_mgr.h"
#include "lord/model/lord_mgr.h"
#include "vip/model/vip_mgr.h"
#include "walking/model/camelot_mgr.h"

namespace vq
{

namespace
{

constexpr double patience = 20;      // seconds that the loading picture waits for the war's server
constexpr int failuresInEarnest = 3; // in a row

std::string refusalOf(int langid)
{
    // Refusal 7 gives the text key group_war_7.
    return fmt::format("group_war_{}", langid);
}

std::set<std::string> idsOf(const std::vector<WarBuffStack>& stacks)
{
    // A set, so several stacks of one blessing count as one id.
    std::set<std::string> ids;
    for (const WarBuffStack& stack : stacks)
        ids.insert(stack.buffId);
    return ids;
}

}

// clang-format off
GuildWarMgr::GuildWarMgr(Game& its)
    : MgrBase(its, "app.Mgr.GuildWarMgr"),
      getCheckLogin(*this, {.refused = [this](auto&, const ServerReply& reply) {
          const int wait = readWire<WarWait>(reply.info).last_time;
          // Seconds are rounded up to whole minutes: 60 gives 1 and 61 gives 2, so a wait that is
          // still running isn't told as 0.
          game.prompts->showMsg(wait > 0 ? tr(reply.msg, (wait + 59) / 60) : reply.msg);
      }}),
      shop(*this, warShop, SHOP),
      ranking_(*this, {.done = [this](auto&, const WarRanking& told) {
          refusals_ = 0;
          // Taking isFinal_ back to false here lets the next standings count as ordinary ones
          // unless setRanking marks them again.
          openView(RANKING, Standings{told, std::exchange(isFinal_, false)});
      }, .refused = [this](auto&, auto& reply) { rankingRefused(reply.msg); }}),
      session_(its, "the guild war")
// clang-format on
{
    listen();
    game.get<GuildMgr>().info.isMember.bindWrites(*this, [this](int isMember) {
        if (!isMember)
            removeView(SHOP);
    });
}

// ---- The way in and out

void GuildWarMgr::enter()
{
    getMainViewInfo(
        {}, *this,
        [this](const WarView& told) {
            if (!told.isOn())
                return cameTooLate();
            // The start time tells one war from another. Coming back from a fight in the same war
            // keeps the message and the kill that are still to be shown.
            if (told.start_time != war_.start_time) { // another war
                finalsShown_ = false;
                pendingMessage.clear();
                pendingKill.reset();
            }
            war_ = told;
            finish_ = until(int(told.timer));
            game.scenes.enterNextScene(SCENE, {}, [this](Hold wait) {
                // The hold keeps the loading picture up until entered or giveUp releases it. The
                // timer covers a server that stays silent, and entered ends it.
                entering_ = std::move(wait);
                game.timers.performWithDelay(
                    patience_, [this] { giveUp("group_war_unreachable"); }, patience);
                login();
            });
        },
        [this] { game.user.enterCityScene(); });
}

void GuildWarMgr::login()
{
    // Closes the session of an earlier visit first, so that login can be called at any time,
    // connected or not.
    leave();
    session_.open(war_.host, war_.port, war::enter, [this] {
        // Callbacks still queued belong to the old connection. Left in place, the first of them
        // would be handed the answer to a later order, and every answer of that type after it
        // would be off by one.
        waiting_.clear();
        failures_ = 0;
        return MapEntry{game.user.actorInfo.app_id, game.user.uid()};
    });
}

void GuildWarMgr::leave()
{
    session_.close();
    waiting_.clear();
    failures_ = 0;
    state_ = STATE_UNLOGIN;
}

// The loading picture gives way to the city, where he is told why.
void GuildWarMgr::giveUp(const std::string& why)
{
    // The timer ends first, or it could call giveUp a second time when the reason was another one.
    // The message is set up before the change of scene, because it is tied to the next scene to
    // come.
    patience_.endTies();
    leave();
    game.scenes.openViewInNextScene(User::cityScene, [this, why] { game.prompts->tell(why, [] {}); });
    game.user.enterCityScene();
    entering_.release();
}

void GuildWarMgr::cameTooLate()
{
    const auto tell = [this] {
        game.prompts->showMsg("activity_alreadyEnd");
        // Without this a war whose final standings were already asked for would make setRanking
        // return at once.
        finalsShown_ = false;
        setRanking(true);
    };
    // When he is in the city already there is no change of scene for the message to wait for.
    if (game.scenes.getScene()->getSceneId() == User::cityScene)
        return tell();
    game.scenes.openViewInNextScene(User::cityScene, tell);
    game.user.enterCityScene();
}

void GuildWarMgr::setRanking(bool isOver)
{
    // The first call for the final standings sets the mark and goes on; later ones for the same
    // war stop here.
    if (isOver && std::exchange(finalsShown_, true))
        return;
    isFinal_ = isFinal_ || isOver; // also when others were asked for just before
    ranking_();
}

// The final standings lead off the field, so they are asked for again, and at last he goes home without them.
void GuildWarMgr::rankingRefused(const std::string& why)
{
    constexpr int most = 3;
    constexpr double aWhile = 5; // seconds
    // Only refusals of the final standings are counted. The first and second each lead to another
    // attempt after 5 seconds; the third makes the count 3 and falls through.
    if (isFinal_ && ++refusals_ < most)
        return game.timers.performWithDelay(
            again_, [this] { ranking_(); }, aWhile);
    refusals_ = 0;
    // Final standings that never came give up their mark, so that setRanking can ask for them
    // again. A refusal of ordinary standings leaves it as it was.
    finalsShown_ = finalsShown_ && !isFinal_;
    if (std::exchange(isFinal_, false) && game.scenes.getScene()->getSceneId() == SCENE)
        giveUp(why);
    else
        showRefusal(game, why);
}

bool GuildWarMgr::isSeizing(const std::string& uid) const
{
    return std::ranges::any_of(field.towers, [&](const auto& tower) { return tower.second.seized.contains(uid); });
}

int GuildWarMgr::groupOf(std::int64_t gid) const
{
    for (const auto& [group, guild] : war_.group_list)
        if (guild.gid == gid)
            return group;
    return 0;
}

double GuildWarMgr::until(int seconds) const
{
    // Turns a remaining time into an end on the server's clock: 30 seconds at 1000 give 1030. Zero
    // or less gives 0, which stands for no wait at all.
    return seconds > 0 ? game.serverTime.now() + seconds : 0;
}

// ---- What is asked on the map

template <class Said, class Answer>
void GuildWarMgr::ask(const LineFrame<war::line, Said, Answer>& frame, const std::type_identity_t<Said>& order,
                      std::type_identity_t<std::function<void(const Answer&)>> then)
{
    // Without a connection the order is dropped silently and its callback isn't run.
    if (!session_.connected())
        return;
    // An entry is queued even when there is no callback, since each answer takes one off. The
    // queue holds answers of different kinds as plain pointers; the cast is right because
    // hearAnswers fills the queue's calls from the same frame type.
    waiting_[frame.type].push_back([then = std::move(then)](const void* answer) {
        if (then)
            then(*static_cast<const Answer*>(answer));
    });
    session_.say(frame, order);
}

template <class Said, class Answer>
void GuildWarMgr::hearAnswers(const LineFrame<war::line, Said, Answer>& frame)
{
    session_.on(*this, frame, [this, type = frame.type](const Answer& answer) {
        auto& queue = waiting_[type];
        if (queue.empty())
            return;
        // The callback leaves the queue before it runs, so it may send another order of the same
        // type. A refused answer uses up its place as well, but its callback is skipped and the
        // player is told instead.
        const auto then = std::move(queue.front());
        queue.pop_front();
        if (answer.langid != 0)
            game.prompts->showMsg(refusalOf(answer.langid));
        else
            then(&answer);
    });
}

void GuildWarMgr::actorMove(const std::vector<Pixel>& path)
{
    ask(war::walk, Steps(path));
}

void GuildWarMgr::setBuff(int place)
{
    ask(war::takeBlessing, {place});
}

void GuildWarMgr::seizeTower(int tower)
{
    ask(war::seizeTower, {tower});
}

void GuildWarMgr::actorJump(Cell to, std::function<void()> then)
{
    // The callback runs only when the jump is granted; after a refusal the caller hears nothing.
    ask(war::jump, {to.x, to.y}, [then](auto&) { then(); });
}

void GuildWarMgr::attack(const std::string& uid)
{
    ask(war::strike, {uid}, [this, uid](auto& fight) { fought.raise(fight, uid, 1); });
}

void GuildWarMgr::attackNPC(int guard)
{
    // A guard has no uid, so listeners get an empty one. Camp 1 marks him as the one who attacks;
    // hearOfFights passes 2 when he is attacked.
    ask(war::strikeGuard, {guard}, [this](auto& fight) { fought.raise(fight, "", 1); });
}

void GuildWarMgr::buyBuff()
{
    // Notes the balance before the order goes out. If the answer is lost, payUnanswered compares
    // it with the balance at the next entry.
    paysFrom_ = game.user.getItem("D");
    ask(war::buyBlessing, {boughtBlessing}, [this](auto& bought) {
        takeDiamonds(bought.diamond);
        speedAgain = until(bought.buff_cd);
        // This answer is counted here one by one, while that to a revival brings the new total
        // itself.
        speedsBought = speedsBought + 1;
    });
}

void GuildWarMgr::revivePlayer()
{
    paysFrom_ = game.user.getItem("D");
    ask(war::buyRevival, {}, [this](auto& bought) {
        takeDiamonds(bought.diamond);
        revives = 0;
        revivalsBought = bought.buyReviveNum;
    });
}

void GuildWarMgr::takeDiamonds(std::optional<std::int64_t> left)
{
    paysFrom_.reset();
    game.books.change([left](Ledger& me) { me.setHeld("D", left); });
}

// Takes the price of a purchase whose answer was lost with the line. An entry doesn't tell his diamonds, but how often
// he has bought.
void GuildWarMgr::payUnanswered(const WarEntered& told)
{
    const std::int64_t held = game.user.getItem("D");
    // Also returns when no purchase is open, as an empty paysFrom_ differs from every balance.
    if (std::exchange(paysFrom_, std::nullopt) != held) // a balance that was told since then has the purchase in it
        return;
    const WarRules& rules = warRules(game.device.tables);
    std::int64_t paid = 0;
    // Each price depends on how many were bought before. With 2 known here and 4 told by the
    // server, the prices for 2 and 3 are added; with equal counts the purchase never went through
    // and nothing is taken.
    for (int bought = speedsBought; bought < told.buyBuffNum; ++bought)
        paid += rules.speedPrice(bought);
    for (int bought = revivalsBought; bought < told.buyReviveNum; ++bought)
        paid += rules.revivePrice(bought);
    takeDiamonds(held - paid);
}

// ---- What is told of the map

void GuildWarMgr::listen()
{
    session_.on(*this, war::enter, [this](auto& told) { entered(told); });
    // Each type that is sent through ask needs its line here; otherwise its queue would only grow
    // and no callback would run.
    hearAnswers(war::walk);
    hearAnswers(war::takeBlessing);
    hearAnswers(war::seizeTower);
    hearAnswers(war::jump);
    hearAnswers(war::strike);
    hearAnswers(war::strikeGuard);
    hearAnswers(war::buyBlessing);
    hearAnswers(war::buyRevival);
    session_.failed.bind(*this, [this] {
        state_ = STATE_UNLOGIN;
        if (++failures_ >= failuresInEarnest)
            game.events.dispatchEvent({CONNECT_FAILED, {{"count", failures_}}});
    });
    session_.lost.bind(*this, [this] {
        state_ = STATE_UNLOGIN;
        failures_ = 0;
    });
    hearOfLords();
    hearOfPlaces();
    hearOfFights();
}

// Who comes, walks, grows weak or strong, and goes.
void GuildWarMgr::hearOfLords()
{
    session_.on(*this, war::actorEnters, [this](auto& player) {
        // A lord who is already known keeps his entry, and one without a uid is left out.
        if (!player.u.empty() && !field.lords.contains(player.u))
            field.lords.set(player.u, lordOf(player));
    });
    session_.on(*this, war::actorMoves, [this](auto& push) {
        if (WarField::Lord* lord = field.lords.find(push.u); lord && !push.list.empty()) {
            // Only the place is overwritten, with the last point of the path, where he is going.
            // The path itself goes to listeners through moved.
            static_cast<MapPoint&>(*lord) = push.list.back();
            field.moved.raise(push);
        }
    });
    session_.on(*this, war::jumped, [this](auto& push) {
        if (WarField::Lord* lord = field.lords.find(push.uid)) {
            static_cast<MapPoint&>(*lord) = push.pos;
            field.jumped.raise(push.uid, push.pos);
        }
    });
    session_.on(*this, war::actorLeaves, [this](auto& push) {
        // His own leaving ends here and the field stays as it is.
        if (push.u == game.user.uid())
            return dismissed.raise();
        // Whoever leaves also gives up the towers he was taking, or isSeizing would go on finding
        // him.
        for (const auto& [id, tower] : field.towers)
            if (tower.seized.contains(push.u)) {
                WarField::Tower now = tower;
                now.seized.erase(push.u);
                field.towers.set(id, now);
            }
        field.lords.remove(push.u);
    });
    session_.on(*this, war::revived, [this](auto& uids) {
        for (const WarId& uid : uids) {
            // Only the dead are brought back to 100; a lord at 40 stays at 40.
            change(uid.id, [](WarField::Lord& lord) { lord.hp = lord.isDead() ? 100 : lord.hp; });
            if (uid.id == game.user.uid())
                revives = 0;
        }
    });
    session_.on(*this, war::attributes, [this](auto& push) { changeLord(push); });
}

// What lies and stands on the field, and what the guilds have from it.
void GuildWarMgr::hearOfPlaces()
{
    session_.on(*this, war::blessingTaken, [this](int place) { field.blessings.remove(place); });
    session_.on(*this, war::blessings, [this](auto& points) {
        for (const WarBuffPoint& point : points)
            field.blessings.set(point.id, point.buffId);
    });
    session_.on(*this, war::guards, [this](auto& guards) {
        for (const WarGuardEntry& guard : guards)
            field.guards.set(guard.id, guard.npcId);
    });
    session_.on(*this, war::guardDead, [this](int place) { field.guards.remove(place); });
    session_.on(*this, war::tower, [this](auto& push) { changeTower(push); });
    session_.on(*this, war::scores, [this](auto& guilds) {
        for (const WarGuildScore& guild : guilds)
            field.scores.set(guild.gid, guild.score);
    });
}

void GuildWarMgr::hearOfFights()
{
    session_.on(*this, war::attacked, [this](auto& push) {
        const WarFight fight{{}, push.win, push.residualHP, push.score, push.battleData};
        // Set before fought is raised, so that its listeners already find the time until he
        // revives.
        revives = until(push.revive_time);
        fought.raise(fight, push.attackUid, 2);
    });
    session_.on(*this, war::kill, [this](auto& push) {
        if (push.uid == game.user.uid())
            pendingKill = push; // he is about to watch his fight
        else
            killed.raise(push);
    });
    session_.on(*this, war::over, [this](auto&) {
        over.raise();
        setRanking(true);
    });
}

void GuildWarMgr::entered(const WarEntered& told)
{
    state_ = STATE_LOGIN;
    if (told.langid != 0) // refused: on the way in he goes home, after a lost line he enters anew
        return entering_ ? giveUp(refusalOf(told.langid)) : enter();

    // Has to come before the counts below are overwritten, because it works out lost purchases
    // from the difference between the old and the new ones.
    payUnanswered(told);
    speedsBought = told.buyBuffNum;
    speedAgain = until(told.buffCd);
    revivalsBought = told.buyReviveNum;
    revives = until(told.reviveTime);
    takeLords(told);
    takePlaces(told);
    for (const WarGuildScore& guildScore : told.gidScoreList)
        field.scores.set(guildScore.gid, guildScore.score);
    field.score = told.score;

    patience_.endTies();
    // The picture goes only once the field is filled, and reentered comes last so that its
    // listeners read the new state throughout.
    entering_.release();
    reentered.raise();
}

// Of the player's own lord the server tells only what the client doesn't know already.
void GuildWarMgr::takeLords(const WarEntered& told)
{
    const GuildInfo& guild = game.get<GuildMgr>().info;
    WarActor own;
    static_cast<MapPoint&>(own) = told.pos;
    own.u = game.user.uid(), own.n = game.get<UserLordMgr>().getLordName();
    own.g = guild.group.g_name, own.gf = guild.group.g_img, own.gid = int(guild.group.gid);
    own.hp = told.hp, own.asylumTime = told.asylumTime, own.buffList = told.myBuffList;
    std::map<std::string, WarField::Lord> lords;
    for (const WarActor& actor : told.actorList)
        lords.emplace(actor.u, lordOf(actor));
    // Overwrites any entry for himself in the server's list with the one put together here.
    lords[own.u] = lordOf(own);
    field.lords.updateTo(std::move(lords));
}

void GuildWarMgr::takePlaces(const WarEntered& told)
{
    std::map<int, WarField::Tower> towers;
    // An entry tells only who owns a tower. Nobody counts as taking it until a later push says so.
    for (const WarTowerEntry& tower : told.towerList)
        towers[tower.id].gid = tower.gid;
    std::map<int, std::string> blessings, guards;
    for (const WarBuffPoint& point : told.buffList)
        blessings[point.id] = point.buffId;
    for (const WarGuardEntry& guard : told.NPCList)
        guards[guard.id] = guard.npcId;
    field.towers.updateTo(std::move(towers));
    field.blessings.updateTo(std::move(blessings));
    field.guards.updateTo(std::move(guards));
}

WarField::Lord GuildWarMgr::lordOf(const WarActor& told) const
{
    // The protection comes as seconds left and is kept as an end, so it stays right however long
    // the entry is held.
    return {told, told.gf, told.hp, until(told.asylumTime), idsOf(told.buffList)};
}

void GuildWarMgr::change(const std::string& uid, FunctionRef<void(WarField::Lord&)> step)
{
    if (const WarField::Lord* lord = field.lords.find(uid)) {
        // Works on a copy and sets it as a whole, so the step's changes arrive together. An
        // unknown uid changes nothing.
        WarField::Lord now = *lord;
        step(now);
        field.lords.set(uid, std::move(now));
    }
}

void GuildWarMgr::changeLord(const WarAttributes& push)
{
    change(push.uid, [&](WarField::Lord& lord) {
        // An empty list means that the value hasn't changed, not that it is 0.
        if (!push.residualHP.empty())
            lord.hp = push.residualHP.front();
        if (!push.asylumTime.empty())
            lord.safeUntil = until(push.asylumTime.front());
        // Removals come before additions, so a blessing named in both lists is there afterwards.
        for (const WarId& gone : push.delBuff)
            lord.blessings.erase(gone.id);
        for (const WarBuffStack& come : push.addBuff)
            lord.blessings.insert(come.buffId);
    });
    // With health above 0 he is alive, so the wait for his revival is over.
    if (push.uid == game.user.uid() && !push.residualHP.empty() && push.residualHP.front() > 0)
        revives = 0;
}

void GuildWarMgr::changeTower(const WarTowerPush& push)
{
    if (const WarField::Tower* known = field.towers.find(push.tid)) {
        WarField::Tower now = *known;
        // Every push first takes the lord off the tower, and only a beginning puts him back with
        // the present time. A capture replaces the whole entry, which also ends the attempts of
        // all others.
        now.seized.erase(push.uid);
        if (push.type == WarTowerPush::begins)
            now.seized[push.uid] = game.serverTime.now();
        if (push.type == WarTowerPush::captured)
            now = {.gid = push.gid};
        field.towers.set(push.tid, now);
        // Raised after the tower is set, so that listeners find the new owner.
        if (push.type == WarTowerPush::captured)
            captured.raise(push.tid);
    }
    // Stands outside the check above, so his points count even for a tower that isn't known; a
    // push without a score adds 0.
    if (push.uid == game.user.uid())
        field.score = field.score + push.score.value_or(0);
}

}
