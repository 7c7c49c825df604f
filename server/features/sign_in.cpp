#include "server/features/sign_in.h"

#include "server/engine/accounts.h"
#include "server/features/features.h"
#include "session/rules/session.h"

namespace vq::server
{

namespace
{

constexpr auto wrongAccount = "msg_code_5";
constexpr std::size_t longestName = 64; // bytes
constexpr std::size_t longestAccount = 256;

struct SignIn {
    std::string uid; // the account's name, not the player's id
    std::string name;
    std::string pw;
    int reg = 0; // 1: make the account if there is none

    static void fields(auto& f)
    {
        f("uid", &SignIn::uid, needed);
        f("name", &SignIn::name);
        f("pw", &SignIn::pw, needed);
        f("reg", &SignIn::reg);
    }
};

struct Enter {
    int lord = 1001;
    static void fields(auto& f) { f("lord", &Enter::lord); }
};

void signIn(Call& call)
{
    const auto who = call.read<SignIn>();
    Accounts& accounts = call.accounts();
    call.require(!who.uid.empty() && !who.pw.empty() && who.uid.size() <= longestAccount &&
                 who.pw.size() <= longestAccount && who.name.size() <= longestName);
    if (accounts.has(who.uid)) {
        const auto player = accounts.find(who.uid, who.pw);
        call.require(player.has_value(), wrongAccount);
        call.become(*player);
    } else {
        call.require(who.reg == 1, wrongAccount);
        makePlayer(call, who.uid, who.pw, who.name);
    }
    call.answer(writeRecord(LoginReply{.access_token = accounts.newToken(call.uid()),
                                       .have_lord = call.mine<Lord>().lv > 0,
                                       .uid_w = call.uid(),
                                       .appsid = 1}));
}

void enter(Call& call)
{
    if (call.mine<Lord>().lv == 0)
        giveLord(call, call.read<Enter>().lord);
    ActorInfo info = call.mine<ActorInfo>();
    info.app_id = info.zone = info.w = 1;
    call.answer(writeRecord(info));
    call.enter();
}

// There is one world. It stands alone in its zone.
void tellServers(Call& call)
{
    const Value here{{"front_id", 1}, {"back_id", 1}};
    Value mine = here, newest = here;
    mine["lv"] = call.mine<Lord>().lv.get();
    newest["zone"] = 1;
    call.answer({{"server", {{"1", {here}}}}, {"user_server", {{"1", mine}}}, {"new_server", newest}});
}

}

void makePlayer(Call& call, std::string_view account, std::string_view secret, const std::string& name)
{
    call.become(call.accounts().create(account, secret));
    Lord& lord = call.mine<Lord>();
    lord.uid = call.uid();
    lord.name = name.empty() ? "lord" + call.uid() : name;
    lord.lv = 0;
}

void giveLord(Call& call, int look)
{
    call.require(look == 1001 || look == 2001 || look == 3001);
    Lord& lord = call.mine<Lord>();
    lord.lv = 1;
    lord.fashion = look;
    lord.head = look;
    call.begin();
}

void addSignIn(Actions& actions)
{
    actions.share<ActorInfo>();
    actions.onAnybody("IndexAction.index", signIn);
    actions.on("IndexAction.run", enter);
    actions.on("UserAction.serverInfo", tellServers);
}

}
