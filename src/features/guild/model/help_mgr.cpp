#include "guild/model/help_mgr.h"

#include "city/model/city_mgr.h"
#include "city/model/city_signs.h"
#include "game/call_at.h"
#include "game/pushes.h"
#include "guild/model/guild_mgr.h"
#include "session/rules/session.h"

namespace vq
{

namespace
{

// For the main screen.
constexpr const char *askedForHelp = "GuildAskHelp", *nobodyWaits = "haveHelpAll";

// The texts by the type of a job: its kind, and what somebody is told whom a member has helped with it.
struct HelpWords {
    const char *name, *helped;
};
const HelpWords& wordsFor(int type)
{
    static constexpr HelpWords words[] = {{"build_name_", "goddess_helpYouBuild2"},
                                          {"Research_name_", "goddess_helpYouStudy"},
                                          {"arms_name_", "goddess_helpYouUpgrade"}};
    return words[std::clamp(type, 1, 3) - 1];
}

std::optional<Job> runningJob(Game& game, const HelpedJob& it)
{
    const auto kind = kindOfHelp(it.type);
    return kind ? game.get<CityMgr>().town().job(*kind, it.idu) : std::nullopt;
}

}

std::string nameOf(const HelpedJob& job)
{
    return tr("city_at_level", tr(wordsFor(job.type).name + job.subject()),
              std::max(1, job.level())); // some servers leave out the first level
}

// clang-format off
GuildHelpMgr::GuildHelpMgr(Game& its)
    : MgrBase(its, "app.Mgr.GuildHelpMgr"),
      helpOne(*this, {.done = [this](const HelpOne& it, auto&) {
          change([&](GuildHelp& now) {
              std::erase_if(now.help_list[it.fid], [&](auto& one) { return one.type == it.type && one.idu == it.build_idu; });
          });
          news.raise("word_helpSucceed");
          game.events.dispatchEvent({HELP_ALLY, {{"num", 1}}});
      }, .refused = [this](auto&, auto& reply) { cameTooLate(reply); }}),
      helpAll(*this, {.done = [this](auto&, auto&) {
          const int count = othersWaiting();
          change([&](GuildHelp& now) {
              std::erase_if(now.help_list, [&](auto& entry) { return entry.first != game.user.uid(); });
          });
          news.raise("goddess_helpAllmembers");
          game.events.dispatchEvent({HELP_ALLY, {{"num", count}}});
      }, .refused = [this](auto&, auto& reply) { cameTooLate(reply); }}),
      lvUpGoddess(*this, {.done = [this](auto&, const GoddessRaised& it) {
          change([&](GuildHelp& now) {
              now.god_lv = it.god_lv.value_or(now.god_lv), now.god_exp = it.god_exp.value_or(now.god_exp);
          });
          goddessRests = game.serverTime.now() + it.cd_time;
      }}),
      refresh_(*this, {.done = [this](auto&, auto& told) { take(told); }, .silent = true}),
      look_(*this, {.done = [this](auto&, auto& told) { take(told); }}),
      ask_(*this, {.done = [this](auto&, auto&) {
          news.raise("goddess_allMembersIsRe");
          refresh_();
      }})
// clang-format on
{
    followPushes();
    game.get<GuildMgr>().info.isMember.bindWrites(*this, [this](int isMember) {
        if (!isMember) {
            seen_ = 0;
            return take({});
        }
        // Requests from his former guild may still stand. The goddess hasn't helped with them in between.
        if (seen_ == 0)
            seen_ = game.books.now();
        game.get<CityMgr>().canAskAgain();
        refresh_();
    });
    game.get<CityMgr>().moved.bind(*this, [this] {
        if (!own().empty())
            refresh_();
    });
    // A request ends with its job: the next job in that building needs one of its own.
    game.get<CityMgr>().jobEnded.bind(*this, [this](const Job& job) {
        const auto isOver = [&](const HelpRequest& it) {
            return it.type == rowOf(job.kind).help && it.idu == job.slot && it.subject() == job.subject;
        };
        if (std::ranges::any_of(own(), isOver))
            change([&](GuildHelp& now) { std::erase_if(now.help_list[game.user.uid()], isOver); });
    });
}

void GuildHelpMgr::onLogin(const LoginBlocks& blocks, Hold ready)
{
    if (readWire<GuildAtLogin>(blocks.block(GuildAtLogin::block)).gid == 0)
        return;
    seen_ = std::int64_t(blocks.time);
    refresh_({}, *this, [ready](auto&) {}); // signing in waits for its answer, be it a refusal
}

const std::vector<HelpRequest>& GuildHelpMgr::own() const
{
    static const std::vector<HelpRequest> none;
    const auto found = help->help_list.find(game.user.uid());
    return found == help->help_list.end() ? none : found->second;
}

int GuildHelpMgr::othersWaiting() const
{
    int count = 0;
    for (const auto& [uid, requests] : help->help_list)
        if (uid != game.user.uid())
            count += int(requests.size());
    return count;
}

void GuildHelpMgr::openHelp()
{
    look_({}, *this, [this](auto&) { openView(HELP); });
}

void GuildHelpMgr::askFor(const AskHelp& job)
{
    if (game.get<GuildMgr>().isMember())
        ask_(job);
    else
        game.routes.goTo("guild");
}

// The member who asked may have left, or has had all the help that he can get. No push tells of that, so the list is
// read again.
void GuildHelpMgr::cameTooLate(const ServerReply& reply)
{
    showRefusal(game, reply.msg);
    refresh_();
}

void GuildHelpMgr::take(GuildHelp told)
{
    goddessRests = told.cd_time > 0 ? game.serverTime.now() + told.cd_time : 0;
    change([&](GuildHelp& now) { now = std::move(told); });
    for (const HelpRequest& it : own())
        if (const auto job = runningJob(game, it))
            game.get<CityMgr>().hasAskedForHelp(*job);
}

void GuildHelpMgr::change(FunctionRef<void(GuildHelp&)> step)
{
    const int before = othersWaiting();
    GuildHelp changed = help.get();
    step(changed);
    // Leaves out the requests of others that have had all the help that they can get.
    for (auto& [uid, requests] : changed.help_list)
        if (uid != game.user.uid())
            std::erase_if(requests, [](const HelpRequest& one) { return one.current >= one.max; });
    help = std::move(changed);
    game.get<CitySigns>().helpWanted = othersWaiting() > 0;
    if (before > 0 && othersWaiting() == 0)
        game.events.dispatchEvent({nobodyWaits});
    awaitGoddess();
}

void GuildHelpMgr::followPushes()
{
    onDatedPush(*this, push::memberHelped, [this](const HelpNews& told, double time) { helped(told, time); });
    onPush(*this, push::memberAsksForHelp, [this](auto& asks) {
        refresh_({}, *this, [this, info = writeRecord(asks)](auto&) {
            game.events.dispatchEvent({askedForHelp, {{"info", info}}});
        });
    });
}

void GuildHelpMgr::helped(const HelpNews& it, double time)
{
    const auto isMeant = [&](const HelpRequest& one) { return one.type == it.type && one.idu == it.idu; };
    const auto list = help->help_list.find(it.fid);
    if (list != help->help_list.end() && std::ranges::any_of(list->second, isMeant)) {
        if (mayBeKnown(time))
            refresh_();
        else
            change([&](GuildHelp& now) { ++std::ranges::find_if(now.help_list[it.fid], isMeant)->current; });
    }
    if (it.fid != game.user.uid())
        return;
    HelpedJob job;
    job.type = it.type, job.idu = it.idu;
    job.build_id = it.b_id, job.lv = it.b_lv;
    job.tech_id = it.t_id, job.tech_lv = it.t_lv;
    job.soldier_id = it.soldier_id, job.soldier_lv = it.soldier_lv;
    if (const auto running = runningJob(game, job)) {
        shorten(*running, it.save_time, time);
        news.raise(tr(wordsFor(job.type).helped, it.name, nameOf(job)));
    } else {
        game.get<CityMgr>().refresh(); // the job is over; with this help it ended a little earlier than the city shows
    }
}

// Whether an answer may have told of this help already, so that it mustn't be counted again.
bool GuildHelpMgr::mayBeKnown(double time) const
{
    return time <= game.network.toldUpTo();
}

void GuildHelpMgr::shorten(const Job& job, std::int64_t seconds, double time)
{
    if (!mayBeKnown(time))
        return game.get<CityMgr>().decreaseColdTime(job, seconds);
    // A reply about the city that is under way may be older than the help. Since the city counts as changed, that reply
    // is dropped and the city is asked for again.
    game.books.change([](Ledger& me) { me.mine<City>(); });
    game.get<CityMgr>().refresh();
}

// ---- The goddess. She comes to each request by its age, also while nobody looks.

void GuildHelpMgr::awaitGoddess()
{
    const GoddessLevel& goddess = goddessLevel(game.device.tables, help->god_lv);
    std::int64_t soonest = 0;
    for (const HelpRequest& it : own())
        if (const auto age = nextGoddessHelp(goddess, seen_ - it.start_time))
            soonest = soonest == 0 ? it.start_time + *age : std::min(soonest, it.start_time + *age);
    callAt(game, alarm_, double(soonest), [this, soonest] { goddessComes(soonest); });
}

void GuildHelpMgr::goddessComes(std::int64_t moment)
{
    seen_ = std::max(seen_, moment);
    const GoddessLevel& goddess = goddessLevel(game.device.tables, help->god_lv);
    for (const HelpRequest& it : std::vector(own())) {
        const std::int64_t age = moment - it.start_time;
        const auto job = runningJob(game, it);
        if (!job || goddessHelps(goddess, age) == goddessHelps(goddess, age - 1))
            continue;
        shorten(*job, std::min<std::int64_t>(goddess.time_reduce, job->left(moment)), double(moment));
        news.raise(tr("goddess_tips7", nameOf(it)));
    }
    help = GuildHelp(help.get()); // the windows count her helps too
    awaitGoddess();
}

}
