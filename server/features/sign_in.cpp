/*
 * Brings a player from his account name to a running game. signIn finds or makes the account,
 * turns the call into that player's, and answers with a token; the steps that other features have
 * added follow. A new player has level 0 until enter gives him a lord, and that level is what the
 * code here goes by to tell whether he has one. The other actions tell him of the world and thank
 * him for a newer program.
 */
#include "server/features/sign_in.h"

#include "core/player_text.h"
#include "login/rules/actions.h"
#include "lord/rules/growth.h"
#include "server/engine/accounts.h"
#include "server/engine/actions.h"
#include "server/engine/day.h"
#include "server/engine/texts.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/lord/lord.h"
#include "session/rules/actions.h"

namespace vq::server
{

namespace
{

constexpr auto wrongAccount = "msg_code_5";
constexpr std::size_t longestAccount = 256;
constexpr int firstLook = 1001;
// Separates the network from the id in names of social accounts. plainAccount refuses it, so a
// typed name can't equal one of those.
constexpr char networkSign = '\n';

struct SignIn {
    std::string uid; // the account's name, not the player's id
    std::string name;
    std::string pw;
    std::string mb_device_code; // stands for the secret when the player comes from QQ
    int reg = 0;                // 1: make the account if there is none
    int session = 0;            // the account is one of a social network, and made in any case
    int need = 0;               // only VK asks for something
    std::string pf_access_token;
    double mb_version = 0;
    std::string act_unique_version;
    std::string lang;

    static void fields(auto& f)
    {
        f("uid", &SignIn::uid, needed);
        f("name", &SignIn::name);
        f("pw", &SignIn::pw);
        f("mb_device_code", &SignIn::mb_device_code);
        f("reg", &SignIn::reg);
        f("session", &SignIn::session);
        f("need", &SignIn::need);
        f("pf_access_token", &SignIn::pf_access_token);
        f("mb_version", &SignIn::mb_version);
        f("act_unique_version", &SignIn::act_unique_version);
        f("lang", &SignIn::lang);
    }
};

// The newest version of the program that a player came with, and the thanks for taking it.
struct Update {
    static constexpr auto block = "update";
    double version = 0;
    int reward = 0; // 1 can be claimed, 2 was

    static void fields(auto& f)
    {
        f("version", &Update::version);
        f("reward", &Update::reward);
    }
};

LoginReply signIn(Call& call)
{
    auto who = call.read<SignIn>();
    // An account of a social network gets its token as the secret and is made without being asked
    // for. From here on both kinds take the same way.
    if (who.session != 0) {
        who.uid = vouchedAccount(call, who.need != 0, who.uid, who.pf_access_token);
        who.pw = who.pf_access_token;
        who.reg = 1;
    } else {
        who.uid = plainAccount(call, who.uid);
    }
    const std::string& secret = who.pw.empty() ? who.mb_device_code : who.pw;
    Accounts& accounts = call.accounts();
    call.require(!secret.empty() && secret.size() <= longestAccount);
    // The order matters: a linked name leads to its player before any password is looked up, and
    // only a name that is neither linked nor taken can become a new account.
    if (const auto linked = accounts.linked(who.uid)) {
        // An account of Google has its id for a password.
        call.require(who.session != 0 || secret == who.uid, wrongAccount);
        call.become(*linked);
    } else if (accounts.playerNamed(who.uid)) {
        const auto player = accounts.find(who.uid, secret);
        call.require(player.has_value(), wrongAccount);
        call.become(*player);
    } else {
        // An unknown name gets the same message as a wrong secret, unless the client asked for a
        // new account.
        call.require(who.reg == 1, wrongAccount);
        makePlayer(call, who.uid, secret, who.name);
    }
    // From here on the call belongs to the player found or made above, so language and update are
    // kept with him.
    setLanguage(call, who.lang);
    Update& update = call.mine<Update>();
    // The first version seen earns nothing, as there was none before it: 0 to 1.2 leaves a reward
    // of 0, and 1.2 to 1.3 makes it 1. A later version sets it to 1 again, even after a claim.
    if (who.mb_version > update.version)
        update = {.version = who.mb_version, .reward = update.version > 0};
    return {.access_token = accounts.newToken(call.uid(), who.act_unique_version),
            .have_lord = call.mine<Lord>().lv > 0,
            .up_reward_type = update.reward,
            .uid_w = call.uid(),
            .appsid = 1};
}

Value enter(Call& call, const Enter& as)
{
    if (call.mine<Lord>().lv == 0)
        giveLord(call, as.lord.value_or(firstLook));
    call.enter();
    // A copy, so the three numbers set below go into the answer but not into the record.
    ActorInfo info = call.mine<ActorInfo>();
    info.app_id = info.zone = info.w = 1;
    return writeRecord(info);
}

UpdateReward thankForUpdate(Call& call)
{
    const Items reward{{"D", 100}};
    // The 2 is written in the same step that reads the old value, so a second claim finds 2 and is
    // refused.
    call.require(std::exchange(call.mine<Update>().reward, 2) == 1);
    call.grant(reward);
    return {reward};
}

// There is one world. It stands alone in its zone.
Worlds tellServers(Call& call)
{
    const vq::World here{.front_id = 1, .back_id = 1, .lv = call.mine<Lord>().lv, .zone = 1};
    return {.server = {{here.zone, {here}}}, .user_server = {{1, here}}, .new_server = here};
}

// A guest's device calls him "lord" and a number.
bool isNumbered(std::string_view name)
{
    constexpr std::string_view title = "lord";
    // "lord12" and a bare "lord" both count, while "lord12a" and "Lord12" don't.
    return name.starts_with(title) && name.find_first_not_of("0123456789", title.size()) == std::string_view::npos;
}

// Many keep the name that they find in the field, or that they have at a social network, and everybody else will read
// it.
std::string firstName(Call& call, const std::string& wanted)
{
    // Tidied again after the cut, because cutting gives the name a new end.
    const std::string own = tidied(cutName(tidied(wanted)));
    if (!isNumbered(own) && whyNoName(call, own).empty())
        return own;
    constexpr std::array names{"Alder", "Ash",   "Aspen", "Briar", "Finch",  "Hazel",
                               "Merle", "Robin", "Rowan", "Sage",  "Sorrel", "Tansy"};
    // Holds each lord's name both as written and in small letters, so that a name differing only
    // in case counts as taken.
    std::set<std::string> taken;
    for (const Lord& lord : call.lords()) {
        const Likeness likeness = likenessOf(lord.name.get());
        taken.insert({likeness.asWritten, likeness.inSmall});
    }
    const std::string& uid = call.uid();
    // The start depends on the uid, which spreads new players over the names. The characters of
    // "7_1" add up to 199, and 199 % 12 is 7, so the search begins at Robin. After Tansy it goes
    // on with "Alder 2", then "Ash 2". Each round brings twelve new names, so a free one turns up
    // in the end.
    for (std::size_t n = std::accumulate(uid.begin(), uid.end(), std::size_t(0)) % names.size();; ++n) {
        const std::size_t round = n / names.size();
        std::string name = names[n % names.size()];
        if (round > 0)
            name += fmt::format(" {}", round + 1);
        if (const Likeness likeness = likenessOf(name);
            !taken.contains(likeness.asWritten) && !taken.contains(likeness.inSmall))
            return name;
    }
}

}

std::string plainAccount(Call& call, const std::string& id)
{
    call.require(!id.empty() && id.size() <= longestAccount && id.find(networkSign) == std::string::npos);
    return id;
}

std::string vouchedAccount(Call& call, bool ofVk, const std::string& id, const std::string& token)
{
    call.require(token == standInToken(plainAccount(call, id)), wrongAccount);
    // The network is part of the name, so the same id at VK and at Facebook makes two accounts.
    return fmt::format("{}{}{}", ofVk ? "vk" : "facebook", networkSign, id);
}

std::vector<std::int64_t> uncountedDays(Call& call, std::int64_t& counted)
{
    // The record is set to today whatever is returned, so the caller has to count all the days it
    // gets, as they won't be told again.
    const std::int64_t today = dayOf(call), last = std::exchange(counted, today);
    const std::int64_t seen = dayOf(double(lastSeen(call, call.uid())));
    if (last == today)
        return {};
    // Say day 10 was counted last and today is 13. If he was last seen on day 11, both 11 and 13
    // are returned; if on day 10, only 13.
    return last < seen && seen < today ? std::vector{seen, today} : std::vector{today};
}

void makePlayer(Call& call, std::string_view account, std::string_view secret, const std::string& name)
{
    // This has to come first: mine, uid and firstName below all refer to the player whom the call
    // has become.
    call.become(call.accounts().create(account, secret));
    Lord& lord = call.mine<Lord>();
    lord.uid = call.uid();
    lord.name = firstName(call, name);
    lord.lv = 0;
}

void giveLord(Call& call, int look)
{
    // Checked before anything is written, since the look comes from the client.
    call.require(look == 1001 || look == 2001 || look == 3001);
    Lord& lord = call.mine<Lord>();
    // Level 1 is what marks him as having a lord, so enter won't come here a second time.
    lord.lv = 1;
    lord.fashion = look;
    lord.head = look;
    call.begin();
}

void addSignIn(Actions& actions)
{
    actions.keep<ActorInfo>();
    // The handler holds the shared list itself and runs through it at each sign-in, so steps added
    // after this function are run too. The reply is made before them, and what they change doesn't
    // show in it.
    actions.onAnybody(action::signIn, [steps = actions.common<SignInSteps>()](Call& call) {
        const LoginReply reply = signIn(call);
        for (const auto& step : *steps)
            step(call);
        return reply;
    });
    actions.on(action::enter, enter);
    actions.on(action::thankForUpdate, thankForUpdate);
    actions.on(action::viewWorlds, tellServers);
}

}
