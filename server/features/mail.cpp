/*
 * Files letters and talks in the players' mailboxes, and handles what players ask of them. A
 * letter from the game is a record of its own under a running number, while a talk is one record
 * to which message after message is added. Written words reach `talk` directly when they go to the
 * game master or the whole guild, and through `sendMessage` when they go to one lord. Writing to
 * the game master or to an invented lord also sets off a delayed job, which looks at the talk
 * again before it answers.
 */
#include "server/features/mail.h"

#include "core/folded.h"
#include "core/keep_newest.h"
#include "core/player_text.h"
#include "server/engine/actions.h"
#include "server/engine/texts.h"
#include "server/features/guild/guild.h"
#include "server/features/invented_lords/lords.h"

namespace vq::server
{

namespace
{

constexpr std::size_t longestTalk = 100; // messages; older ones are forgotten
// Each name is used twice, where an answer is ordered and where `addMail` registers the job, and
// both must agree.
constexpr auto friendAnswers = "mail.friend", masterAnswers = "mail.master";

// Puts a message into a player's talk and tells him of it, unless it is his own.
void talk(Call& call, const std::string& uid, const std::string& key, Envelope envelope, MailMessage message)
{
    const bool own = message.sender == uid;
    // Date and preview come from the message, so callers leave them out of the envelope.
    envelope.date = message.date, envelope.preview = message.content;
    Mailbox& box = call.of<Mailbox>(uid);
    MailRecord& record = own ? box.fileOwn(key, envelope) : box.file(key, envelope);
    // Must come before the message is moved into the record, since it still needs the content.
    if (!own)
        call.push(uid, push::newMail, {key, record, message.content});
    record.con.push_back(std::move(message));
    // Trimmed after the new message is in, so that it is among those kept: with 100 held, the
    // 101st drives out the first.
    keepNewest(record.con, longestTalk);
}

// The heading of a talk shows the other side, so it is made from that lord's data, anew for each
// message. Without a picture of his own, one is made from his head.
Envelope talkWith(Call& call, const std::string& uid)
{
    const Lord& lord = call.of<Lord>(uid);
    return {.type = MSG_TYPE::MAIL,
            .fname = lord.name,
            .fimg = lord.img.empty() ? PlayerPicture{.head = lord.head}.drawn() : lord.img};
}

// ---- What a player asks for

MailRecord& find(Call& call, const MailRef& it)
{
    // Looks only into the box of the player who calls, and refuses when nothing is there. What
    // comes back is the stored record itself, so `takeReward` can change it.
    return call.need(call.mine<Mailbox>().of(it.type).find(it.mail), "mail_gone");
}

MailContent read(Call& call, const MailRef& asked)
{
    const MailRecord& it = find(call, asked);
    const MailContent held{.mail = asked.mail,
                           .type = it.type,
                           .date = it.date,
                           .reward_fn = it.reward_fn,
                           .preview = it.preview,
                           .arr_pre = it.arr_pre,
                           .content = it.content,
                           .arr_con = it.arr_con,
                           .reward = it.reward,
                           .con = it.con};
    // The rule comes after the record has been read out, and is given the same reply that the
    // player gets.
    openMail(call, asked, held);
    return held;
}

MailSent write(Call& call, const WriteMail& asked)
{
    call.require(isMessage(asked.content));
    const std::string &me = call.uid(), words = tidied(asked.content);
    if (asked.type == MSG_TYPE::GM) {
        // The key of the talk comes from the player here, so only the listed talks are let
        // through. It also becomes part of the text key of the answer.
        call.require(std::ranges::find(feedbackTalks, asked.fid) != feedbackTalks.end());
        talk(call, me, asked.fid, {.type = MSG_TYPE::GM}, {me, call.now(), words});
        // `roll(120)` gives 0 to 119, so the answer is due after 60 to 179.
        call.later(60 + Call::roll(120), masterAnswers, {{"talk", asked.fid}});
    } else if (asked.type == MSG_TYPE::GUILD_WIDE) {
        const Guild& guild = call.need(guildOf(call, me), "mail_no_guild");
        Envelope envelope = talkWith(call, me);
        envelope.sender = me;
        // Every copy is filed under the writer's uid, his own included, which is the one that the
        // reply looks up. Invented members have no use for one.
        for (const auto& [member, post] : guild.members)
            if (!isInvented(member))
                talk(call, member, me, envelope, {me, call.now(), words});
    } else {
        // A lord with an empty uid is nobody. Writing to oneself is refused too, as both sides of
        // the talk would fall into one record.
        call.require(asked.fid != me && !call.of<Lord>(asked.fid).uid.empty(), "mail_nobody");
        sendMessage(call, me, asked.fid, words);
    }
    // Must be the key under which the branches above have filed the writer's copy, or `find`
    // refuses although the message was sent.
    const std::string& key = asked.type == MSG_TYPE::GUILD_WIDE ? me : asked.fid;
    return {find(call, {key, asked.type}), key, words};
}

MailReward takeReward(Call& call, const TakeThings& asked)
{
    MailRecord& letter = find(call, asked);
    call.require(letter.holdsThings(), "mail_taken");
    // A copy, so that the things can be erased from the letter and still be handed on.
    Items taken = letter.reward;
    // With an item named, the whole amount of that one is taken. `contains` is asked first because
    // `[]` would put a missing item into the letter.
    if (asked.itemid)
        taken = {{*asked.itemid,
                  call.need(letter.reward.contains(*asked.itemid) ? &letter.reward[*asked.itemid] : nullptr)}};
    for (const auto& [id, any] : taken)
        letter.reward.erase(id);
    // Made after the erasing, since the state depends on what is left. From a letter with 50 D and
    // 2 MT1, taking D leaves it waiting, and taking MT1 then marks it as taken.
    const MailReward got{letter.reward.empty() ? Envelope::taken : Envelope::waits, taken};
    takeThings(call, asked, got);
    return got;
}

SomeMail listSome(Call& call, const AskMail& asked)
{
    const auto& list = call.mine<Mailbox>().of(asked.type);
    // The count is that of the whole list, not of the part that is sent.
    SomeMail some{.count = list.size()};
    std::size_t place = 0;
    for (const auto& [key, it] : list)
        if (place++ >= asked.start && some.mail.size() < asked.num)
            some.mail[key] = it;
    return some;
}

Friends listFriends(Call& call)
{
    Friends all;
    for (const std::string& uid : friendsOf(call)) {
        const Lord& lord = call.of<Lord>(uid);
        all.friends_game[uid] = {{.img = lord.img, .head = lord.head}, uid, lord.name};
    }
    return all;
}

// ---- Who answers

// What somebody whom nobody plays says to a letter, in the player's language. Each subject has the words by which it is
// known, letter_hears_1, and its answers, letter_says_1_1, letter_says_1_2, ...; the last one suits everything.
std::string answerTo(const std::string& letter, Call& player, Texts& texts)
{
    const auto isAbout = [&letter](const std::string& words) {
        return std::ranges::any_of(std::views::split(words, '|'), [&letter](const auto& word) {
            return speaksOf(letter, std::string_view(word.begin(), word.end()));
        });
    };
    int subject = 1;
    // The first subject that fits wins, so their order matters. If none does, the loop stops at
    // the number after the last one, with subjects 1 to 5 at 6, and the answers under that number
    // are those that suit everything.
    for (std::string words; !(words = texts.get(player, fmt::format("letter_hears_{}", subject))).empty(); ++subject)
        if (isAbout(words))
            break;
    std::vector<std::string> answers;
    // Stops at the first missing number, so a gap would hide the answers behind it.
    for (std::string line;
         !(line = texts.get(player, fmt::format("letter_says_{}_{}", subject, answers.size() + 1))).empty();)
        answers.push_back(std::move(line));
    return answers.empty() ? "" : answers[Call::roll(answers.size())];
}

// The player's last words in a talk, unless they have been answered already.
const MailMessage* unanswered(Call& call, const std::string& uid, const MailRef& it)
{
    // The pointer leads into the mailbox, so it must be used before the talk is written to again.
    // A talk that is no longer there counts as answered.
    const MailRecord* held = call.of<Mailbox>(uid).of(it.type).find(it.mail);
    return held && !held->con.empty() && held->con.back().sender == uid ? &held->con.back() : nullptr;
}

void answerAsMaster(Call& call)
{
    const std::string key = call.params().at("talk");
    // Several messages in a row order several answers. The first job makes the master the last
    // speaker, and the others then find nothing to do.
    if (unanswered(call, call.uid(), {key, MSG_TYPE::GM}))
        talk(call, call.uid(), key, {.type = MSG_TYPE::GM}, {gameMaster, call.now(), "mail_answer_" + key});
}

// The call stands for the friend.
void answerAsFriend(Call& call, Texts& texts)
{
    const std::string player = call.params().at("player"), self = call.uid();
    // The talk lies in the player's box, under the friend's uid, because an invented lord keeps no
    // copy.
    const MailMessage* asked = unanswered(call, player, {self, MSG_TYPE::MAIL});
    if (!asked)
        return;
    const std::string words = call.as(player, [&](Call& his) { return answerTo(asked->content, his, texts); });
    // Without words he stays silent. His message orders no further answer, since `sendMessage`
    // does that only for a sender who isn't invented.
    if (!words.empty())
        sendMessage(call, self, player, words);
}

}

std::vector<std::string> friendsOf(Call& call)
{
    constexpr std::size_t oneOf = 20;
    const std::vector<std::string> invented = inventedLords();
    std::vector<std::string> friends;
    // The hash of his uid chooses a start from 0 to 19, and from there every twentieth is taken: a
    // start of 7 gives places 7, 27, 47 and so on.
    for (std::size_t i = std::hash<std::string>()(call.uid()) % oneOf; i < invented.size(); i += oneOf)
        friends.push_back(invented[i]);
    for (const Lord& lord : call.lords())
        if (lord.uid != call.uid() && !isInvented(lord.uid))
            friends.push_back(lord.uid);
    return friends;
}

std::string asName(std::string name)
{
    constexpr const char* wordJoiner = "\u2060"; // which is never drawn
    // Only the first underscore gets the sign before it, which is enough to make the text differ
    // from any key. A name without one stays as it is.
    if (const std::size_t sign = name.find('_'); sign != std::string::npos)
        name.insert(sign, wordJoiner);
    return name;
}

void sendLetter(Call& call, const std::string& uid, const Letter& letter)
{
    if (isInvented(uid))
        return;
    Mailbox& box = call.of<Mailbox>(uid);
    // Raised with each letter instead of taken from the size of the box, which shrinks when
    // letters are deleted and would lead to a key already in use.
    const std::string key = std::to_string(++box.written);
    MailRecord& record = box.file(key, {.type = letter.type,
                                        .date = call.now(),
                                        .reward_fn = letter.things.empty() ? 0 : Envelope::waits,
                                        .preview = letter.subject});
    // The record is filled after it has been filed, so the push has to come last to carry the
    // whole letter.
    record.content = letter.content;
    record.arr_con = letter.words;
    record.reward = letter.things;
    call.push(uid, push::newMail, {key, record, letter.content});
}

void sendMessage(Call& call, const std::string& from, const std::string& to, const std::string& words)
{
    const MailMessage message{from, call.now(), words};
    // Each side that isn't invented gets a copy, filed under the uid of the other. From one
    // invented lord to another nothing happens at all.
    if (!isInvented(from))
        talk(call, from, to, talkWith(call, to), message);
    if (!isInvented(to))
        talk(call, to, from, talkWith(call, from), message);
    else if (!isInvented(from))
        answerSoon(call, to, friendAnswers, {{"player", from}});
}

void addMail(Actions& actions)
{
    const auto texts = actions.common<Texts>();
    actions.prepared("correspondent", [texts](Call& call) {
        call.begin("lord60");
        sendLetter(call, call.uid(),
                   {.subject = "mail_achievement_subject",
                    .content = "mail_achievement_content",
                    .words = {"achievement_name_ACH15_4"},
                    .things = {{"D", 150}, {"MT1", 150}}});
        sendLetter(call, call.uid(),
                   {.subject = "mail_achievement_subject",
                    .content = "mail_achievement_content",
                    .words = {"achievement_name_ACH20_1"},
                    .things = {{"D", 30}}});
        // Comes from invented lords, so only the player's box gets the talks and no answers are
        // ordered. The places used need at least 181 invented lords.
        for (const std::string& friendly : {inventedLords()[99], inventedLords()[180]})
            sendMessage(call, friendly, call.uid(), texts->get(call, "letter_says_6_1"));
    });
    actions.block<Mailbox>();
    actions.job(friendAnswers, [texts](Call& call) { answerAsFriend(call, *texts); });
    actions.job(masterAnswers, answerAsMaster);
    actions.on(action::viewMailbox);
    actions.on(action::viewSomeMail, listSome);
    actions.on(action::readMail, read);
    actions.on(action::writeMail, write);
    actions.on(action::deleteMail);
    actions.on(action::takeMailedThings, takeReward);
    actions.on(action::viewFriends, listFriends);
}

}
