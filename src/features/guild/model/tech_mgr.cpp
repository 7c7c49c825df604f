/*
 * Keeps the guild's studies and the player's rest in step with the server. A full reply goes
 * through take, which replaces studies, while smaller answers edit a copy through change.
 * Remaining seconds become end times on the server's clock, and studyUntil sets the alarm that
 * lets finish complete the level. The guild's rates in the ledger follow tech_list, so take and
 * finish both set them again.
 */
#include "guild/model/tech_mgr.h"

#include "game/call_at.h"
#include "guild/model/guild_mgr.h"

namespace vq
{

// clang-format off
GuildTechMgr::GuildTechMgr(Game& its)
    : MgrBase(its, "app.Mgr.GuildTechMgr"),
      getTechView(*this, {.done = [this](auto&, auto& told) { take(told); }}),
      donate(*this, {.rule = [this](Ledger& me, const Donate& it, const Donated& got) {
          // The price is looked up by technology, then by the way of giving. It has to be read
          // before .done puts the next prices in its place.
          const auto prices = studies->need_item.find(it.tech_id);
          const GuildTechnology* technology = me.table<GuildTechnology>().find(it.tech_id);
          if (got.need_item && technology && prices != studies->need_item.end())
              if (const auto price = prices->second.find(int(it.type)); price != prices->second.end())
                  payDonation(me, price->second, technology->type, it.type);
      }, .done = [this](const Donate& it, const Donated& got) {
          // Without need_item nothing was donated: the rule has paid nothing, and only the rest is
          // noted.
          if (!got.need_item)
              return change([](GuildStudies& now) { now.cool_cd = 1; });
          // Set before studies changes, because mustRest reads both.
          restEnds = game.serverTime.now() + double(got.cool_time);
          change([&](GuildStudies& now) {
              now.need_item[it.tech_id] = *got.need_item;
              TechProgress& progress = now.tech_list[it.tech_id];
              progress.exp = got.tech_exp.value_or(progress.exp);
              now.score = got.score.value_or(now.score), now.group_score = got.group_score.value_or(now.group_score);
              // A rest may build up without stopping him yet: with a limit of 3600, a cool_time of
              // 3599 gives 0 and 3600 gives 1.
              now.cool_cd = got.cool_time >= donationRules(game.device.tables).time_limit;
          });
          game.events.dispatchEvent({DONATED});
      }, .refused = [this](auto&, auto& reply) { cameTooLate(reply); }}),
      cancelDonateTime(*this, {.rule = [this](Ledger& me, auto&, auto&) {
          // Priced by the seconds still left, so restEnds must not be cleared before this.
          me.pay({{"D", restPrice(me, std::int64_t(restEnds.get()) - me.now())}});
      }, .done = [this](auto&, auto&) {
          restEnds = 0;
          change([](GuildStudies& now) { now.cool_cd = 0; });
      }}),
      techUpgrade(*this, {.done = [this](const OfTech& it, const StudyBegun& begun) {
          change([&](GuildStudies& now) {
              now.up_tech_id = begun.up_tech_id.empty() ? it.tech_id : begun.up_tech_id;
              if (!begun.need_item.empty())
                  now.need_item[now.up_tech_id] = begun.need_item;
          });
          studyUntil(game.books.now() + begun.up_cool_time);
      }, .refused = [this](auto&, auto& reply) { cameTooLate(reply); }}),
      shop(*this, guildShop, STORE),
      refresh_(*this, {.done = [this](auto&, auto& told) { take(told); }, .silent = true})
// clang-format on
{
    game.get<GuildMgr>().info.isMember.bindWrites(*this, [this](int isMember) {
        if (isMember)
            return refresh_();
        // An empty record takes the path of a reply, so the rates of the former guild go as well.
        take({});
        removeView(STORE);
    });
}

void GuildTechMgr::onLogin(const LoginBlocks& blocks, Hold ready)
{
    if (readWire<GuildAtLogin>(blocks.block(GuildAtLogin::block)).gid == 0)
        return;
    refresh_({}, *this, [ready](auto&) {}); // signing in waits for its answer, be it a refusal
}

// Other members donate and begin studies, too. No push tells of that, so the technologies are read again.
void GuildTechMgr::cameTooLate(const ServerReply& reply)
{
    showRefusal(game, reply.msg);
    refresh_();
}

bool GuildTechMgr::mustRest() const
{
    // cool_cd stays 1 when the time runs out, so the clock has to be asked too.
    return studies->cool_cd == 1 && restEnds > game.serverTime.now();
}

void GuildTechMgr::take(GuildStudies told)
{
    const std::int64_t now = game.books.now();
    restEnds = told.cool_time > 0 ? double(now + told.cool_time) : 0;
    // Worked out while told is still whole, since it is moved away below. At 1000 with 600 seconds
    // left, the study ends at 1600.
    const std::int64_t end = told.up_tech_id.empty() ? 0 : now + told.up_cool_time;
    game.books.change([&](Ledger& me) { setGuildRates(me, told.tech_list); });
    change([&](GuildStudies& known) { known = std::move(told); });
    studyUntil(end);
}

void GuildTechMgr::change(FunctionRef<void(GuildStudies&)> step)
{
    GuildStudies changed = studies.get();
    step(changed);
    studies = std::move(changed);
}

void GuildTechMgr::studyUntil(std::int64_t end)
{
    studyEnds = double(end);
    callAt(game, alarm_, double(end), [this] { finish(); });
}

// No push tells that a study is over. The server counts the new level from the same second.
void GuildTechMgr::finish()
{
    studyEnds = 0;
    // The exchange hands over the finished technology and clears up_tech_id in the same change.
    change([](GuildStudies& now) { finishStudy(now.tech_list, std::exchange(now.up_tech_id, {})); });
    game.books.change([&](Ledger& me) { setGuildRates(me, studies->tech_list); });
}

}
