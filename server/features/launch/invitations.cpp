/*
 * Lets a lord bring friends by a code, pays him for their number, their levels and a share of what
 * they spend, and takes gift codes as well. An Invitation block looks both ways, at the host whose
 * code he entered and at the guests who entered his, so entering a code writes the blocks of two
 * lords. Nothing here runs on a timer: invitationOf lets in the invented lords who are due, and
 * earnedRebate settles finished weeks, when somebody asks. The views and the claims start from
 * invitationOf and then work out the steps afresh from the guests' present state.
 */
#include "launch/rules/actions.h"

#include "core/days.h"
#include "server/engine/actions.h"
#include "server/engine/day.h"
#include "server/features/activities.h"
#include "server/features/invented_lords/lords.h"
#include "server/features/launch/launch.h"
#include "server/features/mail.h"

// Friends who come with a player's code. A few invented lords do so too, so that nobody waits for them in vain.

namespace vq::server
{

namespace
{

constexpr std::int64_t aWeek = 7 * secondsADay;

struct Invitation {
    static constexpr auto block = "invitation";

    std::string host;                            // whose code he has entered
    std::map<std::string, std::int64_t> guests;  // who have entered his, and when
    std::int64_t nextComer = 0;                  // when the next invented lord comes with it
    std::map<std::string, std::int64_t> cheered; // on which day he last wrote to them

    std::int64_t week = 0;                // a Monday; the weeks before it are settled
    std::int64_t earned = 0, claimed = 0; // of the rebate: in the weeks before, and in all

    static void fields(auto& f)
    {
        f("host", &Invitation::host), f("guests", &Invitation::guests), f("nextComer", &Invitation::nextComer);
        f("cheered", &Invitation::cheered), f("week", &Invitation::week), f("earned", &Invitation::earned);
        f("claimed", &Invitation::claimed);
    }
};

// ---- Codes. One is the player's number, written so that neighbours' codes don't look alike.

constexpr std::string_view codeLetters = "ABCDEFGHJKLMNPQRSTUVWXYZ23456789"; // none looks like another one
// The 32 letters to the power of 6 make 2^30, which is codeRange, so codes and the numbers below
// it match one to one.
constexpr std::size_t codeLength = 6;
// The factor has to be odd: only then can a multiplication modulo a power of two be undone.
constexpr std::uint32_t codeRange = 1u << 30, scramble = 0x1b873593;

constexpr std::uint32_t inverseOf(std::uint32_t odd)
{
    // An odd number times itself is 1 modulo 8, so it is its own inverse in the lowest 3 bits. The
    // four rounds bring that to 6, 12, 24 and 48 bits, and 32 are needed.
    std::uint32_t inverse = odd;
    for (int round = 0; round < 4; ++round)
        inverse *= 2 - odd * inverse; // each round doubles the bits that are right
    return inverse;
}
static_assert(scramble * inverseOf(scramble) == 1);

std::string inviteCodeOf(const std::string& uid)
{
    // stoul stops at the underscore, so the world in the uid is left out. Number 1 gives VNPQ2P
    // and number 2 gives G346S5. The wrap at 2^32 does no harm, since codeRange divides 2^32.
    std::uint32_t rest = std::uint32_t(std::stoul(uid)) * scramble % codeRange;
    std::string code;
    // The lowest digit comes first, which is why uidOf reads from the end.
    for (std::size_t i = 0; i < codeLength; ++i, rest /= codeLetters.size())
        code += codeLetters[rest % codeLetters.size()];
    return code;
}

// Empty for what can be no code.
std::string uidOf(std::string_view code)
{
    std::uint32_t number = 0;
    for (auto letter = code.rbegin(); letter != code.rend(); ++letter) {
        const std::size_t value = codeLetters.find(*letter);
        if (value == codeLetters.npos || code.size() != codeLength)
            return {};
        number = number * std::uint32_t(codeLetters.size()) + std::uint32_t(value);
    }
    // An empty code has skipped the loop and its checks. A well-formed one yields a uid even if
    // nobody has it, so the caller must still ask isPlayer.
    return code.empty() ? std::string() : fmt::format("{}_{}", number * inverseOf(scramble) % codeRange, homeWorld);
}

// ---- Friends

int players(const Invitation& own)
{
    // Invented lords don't count, so they use up none of the places that code_use_num allows.
    return int(std::ranges::count_if(own.guests, [](const auto& guest) { return !isInvented(guest.first); }));
}

// The keenest of those who are newcomers still, or in an old world the youngest.
std::string nextNewcomer(Call& call)
{
    const int newest = inviteRules(call.tables()).lord_lv_limit;
    std::string found;
    // The first lord without a host is kept as a fallback, and later ones within the limit replace
    // him. With levels 5, 12 and 40 in that order and a limit of 20, the one at 12 is found; with
    // 30 and 40, the one at 30. The list must therefore run from low levels to high.
    for (const std::string& uid : inventedLords())
        if (call.of<Invitation>(uid).host.empty() && (found.empty() || call.of<Lord>(uid).lv <= newest))
            found = uid;
    return found;
}

// The first invented lord comes an hour after the player has first looked at his code, the others some days later.
Invitation& invitationOf(Call& call)
{
    constexpr std::int64_t first = 3600, next = 2 * secondsADay;
    Invitation& own = call.mine<Invitation>();
    if (own.nextComer == 0)
        own.nextComer = call.now() + first;
    const std::size_t wanted = inviteTiers(call.tables(), InviteReward::number).size();
    // Makes up for the time he was away: five days after his first look, three are due, at 1, 49
    // and 97 hours. Real friends count towards the number wanted, so with enough of them nobody is
    // invented.
    for (; own.guests.size() < wanted && own.nextComer <= call.now(); own.nextComer += next) {
        const std::string uid = nextNewcomer(call);
        // The due time stays as it is, so the next call tries again.
        if (uid.empty())
            break;
        // Marks him as taken, or nextNewcomer would give him to another player too.
        call.of<Invitation>(uid).host = call.uid();
        own.guests[uid] = own.nextComer;
    }
    return own;
}

bool isPlayer(Call& call, const std::string& uid)
{
    const Lord& lord = call.of<Lord>(uid);
    // The uid in the block must match, since a code can spell a number that belongs to nobody.
    return lord.uid == uid && lord.lv > 0 && !isInvented(uid);
}

void enterFriendsCode(Call& call, const std::string& code)
{
    const std::string host = uidOf(code);
    // All checks come before the first write, and they share one message, so a refusal leaves both
    // lords unchanged.
    call.require(!host.empty() && host != call.uid() && isPlayer(call, host), "code_error");
    Invitation& own = call.mine<Invitation>();
    const InviteRules& rules = inviteRules(call.tables());
    call.require(own.host.empty() && call.mine<Lord>().lv <= rules.lord_lv_limit, "code_error");
    Invitation& his = call.of<Invitation>(host);
    call.require(players(his) < rules.code_use_num, "code_error");
    // A host once set is never replaced here, so a lord can enter a friend's code one time.
    own.host = host;
    his.guests[call.uid()] = call.now();
    sendLetter(call, call.uid(),
               {.subject = "invited_subject",
                .content = "invited_content",
                .words = {asName(call.of<Lord>(host).name)},
                .things = rules.be_invited_reward});
}

// ---- The rebate

// What friends have paid for, from one moment to another.
std::int64_t paidByFriends(Call& call, const Invitation& own, std::int64_t from, std::int64_t to)
{
    std::int64_t paid = 0;
    // A friend's payments count from the moment he entered the code, even if that was in the
    // middle of the span. What was paid from begin on, less what was paid from its end on, leaves
    // the span itself.
    for (const auto& [uid, since] : own.guests)
        if (const std::int64_t begin = std::max(from, since); begin < to && !isInvented(uid))
            paid +=
                call.as(uid, [&](Call& his) { return his.deeds("payment", "", begin) - his.deeds("payment", "", to); });
    return paid;
}

// All that he has ever earned. Weeks that are over are counted once.
std::int64_t earnedRebate(Call& call, Invitation& own)
{
    const InviteRules& rules = inviteRules(call.tables());
    const std::int64_t thisWeek = weekStart(double(call.now()));
    const auto earnedIn = [&](std::int64_t week) {
        // The share is cut to a whole number and then capped week by week. At a rate of 0.1 and a
        // limit of 500, payments of 1234 earn 123 and payments of 9000 earn 500.
        const double share = rules.feedback_rate * double(paidByFriends(call, own, week, week + aWeek));
        return std::min(std::int64_t(share), rules.week_limit);
    };
    if (own.week == 0)
        own.week = thisWeek;
    // Moving week on together with earned keeps a finished week from being added twice.
    for (; own.week < thisWeek; own.week += aWeek)
        own.earned += earnedIn(own.week);
    // The running week is counted anew on each call and not stored, because it can still grow. The
    // overall limit applies to the result, while the stored sum stays uncapped.
    return std::min(own.earned + earnedIn(thisWeek), rules.feedback_limit);
}

// ---- What he is told, and claims

std::vector<ActivityStep> inviteStepsOf(Call& call, InviteReward kind)
{
    const Invitation& own = invitationOf(call);
    const ActivityCourse& course = courseOf(call, fmt::format("invite {}", int(kind)));
    std::vector<ActivityStep> steps;
    for (const InviteTiers::Tier& tier : inviteTiers(call.tables(), kind)) {
        // Levels are read now, so a tier can be reached long after the guest came. Invented lords
        // count as well.
        const auto came = std::ranges::count_if(
            own.guests, [&](const auto& guest) { return call.of<Lord>(guest.first).lv >= tier.condition; });
        steps.push_back(stepOf(
            course, {.index = int(steps.size()) + 1, .target = tier.num, .reached = came, .rewards = tier.reward}));
    }
    return steps;
}

std::map<int, int> statesOf(Call& call, InviteReward kind)
{
    std::map<int, int> states;
    // 2 is taken, 1 is ready, and 0 is everything else.
    for (const ActivityStep& step : inviteStepsOf(call, kind))
        states[step.index] = step.state == StepState::taken ? 2 : step.state == StepState::ready;
    return states;
}

InvitationInfo tellInvitations(Call& call)
{
    Invitation& own = invitationOf(call);
    // Invented guests can push the number of guests above what the code allows, so code_num is cut
    // to this.
    const int most = inviteRules(call.tables()).code_use_num;
    return {.invite_num = int(own.guests.size()),
            .invite_num_state = statesOf(call, InviteReward::number),
            .friend_lv_state = statesOf(call, InviteReward::level),
            .can_get = earnedRebate(call, own) - own.claimed,
            .already_got = own.claimed,
            .last_time = weekStart(double(call.now())) + aWeek - call.now(),
            .code_num = std::min(int(own.guests.size()), most),
            .invite_code = inviteCodeOf(call.uid())};
}

void claimInvitation(Call& call, const ClaimInvite& asked)
{
    if (asked.type == InviteReward::rebate) {
        Invitation& own = invitationOf(call);
        const std::int64_t waiting = earnedRebate(call, own) - own.claimed;
        call.require(waiting > 0, "claim_locked");
        // claimed grows by just what is granted, so a second claim finds nothing waiting until
        // friends pay more.
        own.claimed += waiting;
        call.grant({{"D", waiting}});
    } else {
        call.require(asked.type == InviteReward::number || asked.type == InviteReward::level);
        // The course has to carry the same name as in inviteStepsOf. Steps count from 1, so a
        // missing index becomes 0, which no step has.
        claimStep(call, courseOf(call, fmt::format("invite {}", int(asked.type))), inviteStepsOf(call, asked.type),
                  asked.index.value_or(0));
    }
}

InvitedFriends listInvited(Call& call)
{
    const Invitation& own = invitationOf(call);
    const std::int64_t today = dayOf(call);
    InvitedFriends told;
    for (const auto& [uid, since] : own.guests) {
        const Lord& lord = call.of<Lord>(uid);
        const auto cheered = own.cheered.find(uid);
        // The last value tells whether he may be cheered today: never yet, or last on another day.
        told.f_arr[uid] = {lord.name, lord.lv, homeWorld, cheered == own.cheered.end() || cheered->second != today};
    }
    return told;
}

void cheer(Call& call, const CheerFriend& whom)
{
    const std::string& uid = whom.fid_w;
    Invitation& own = call.mine<Invitation>();
    call.require(own.guests.contains(uid));
    const std::int64_t today = dayOf(call);
    // The day is written before the check, but a refusal happens only when the same day stood
    // there already.
    call.require(std::exchange(own.cheered[uid], today) != today, "Invitation_tips2");
    sendLetter(call, uid,
               {.subject = "invite_cheer_subject",
                .content = "invite_cheer_content",
                .words = {asName(call.mine<Lord>().name)}});
}

// ---- Codes of gifts

struct GiftCode {
    static constexpr auto table = "gift_code";
    Items reward;
    static void fields(auto& f) { f("reward", &GiftCode::reward, needed); }
};

struct UsedCodes {
    static constexpr auto block = "usedCodes";
    std::map<std::string, std::int64_t> codes; // and when
    static void fields(auto& f) { f("codes", &UsedCodes::codes); }
};

LaunchWon enterGiftCode(Call& call, const std::string& code)
{
    const GiftCode& gift = call.need(call.table<GiftCode>().find(code), "code_error");
    // emplace fails if he has used this code before. The lookup above comes first, so unknown
    // codes are not remembered.
    call.require(call.mine<UsedCodes>().codes.emplace(code, call.now()).second, "code_error");
    call.grant(gift.reward);
    return {gift.reward};
}

// As people type it: with blanks around it, in small letters.
std::string tidyCode(std::string_view typed)
{
    std::string code;
    // Blanks inside go too, so " ab c1 " becomes "ABC1". The casts matter, as these functions may
    // not be given a negative char.
    for (const char letter : typed)
        if (std::isgraph(std::uint8_t(letter)))
            code += char(std::toupper(std::uint8_t(letter)));
    return code;
}

LaunchWon enterCode(Call& call, const EnterCode& asked)
{
    const std::string code = tidyCode(asked.code);
    if (asked.type != EnterCode::ofFriend)
        return enterGiftCode(call, code);
    enterFriendsCode(call, code);
    // Empty, because the reward for a friend's code comes with the letter.
    return {};
}

}

void addInvitations(Actions& actions)
{
    actions.on(action::viewInvitations, tellInvitations);
    actions.on(action::claimInvitation, claimInvitation);
    actions.on(action::viewInvited, listInvited);
    actions.on(action::cheerFriend, cheer);
    actions.on(action::enterCode, enterCode);
}

}
