/*
 * Keeps the player's side of the mailbox in step with the server. Answers to requests and pushes
 * of new mail go through the ledger into the lists of envelopes, while the contents of what he
 * opens are held apart in `opened`. What is `shown` links the two: it raises no red dot, and news
 * for it has its contents fetched again. The functions at the end turn an envelope into the name,
 * picture and preview that are drawn, and register the manager with its red dots.
 */
#include "mail/model/mail_mgr.h"

#include "bag/model/gained.h"
#include "game/pushes.h"
#include "lord/model/lord_mgr.h"

namespace vq
{

namespace
{

constexpr std::size_t previewBytes = 86;

// A type that the mailbox keeps: what went to a whole guild is one of the talks.
MSG_TYPE keptAs(MSG_TYPE type)
{
    return type == MSG_TYPE::GUILD_WIDE ? MSG_TYPE::MAIL : type;
}

// The talk that somebody's words go into.
MailRef talkFor(Ledger& me, const WriteMail& said)
{
    // A guild-wide message is kept under its writer's uid, so the player's own goes under his.
    if (said.type == MSG_TYPE::GUILD_WIDE)
        return {me.mine<Lord>().uid, MSG_TYPE::MAIL};
    // The key of a talk can differ from the address that answers go to. A talk under "100" with
    // world 1 is answered at "100_1", and a search for that fid must find "100", or a second talk
    // with the same person would begin. Without a match the fid itself becomes the key.
    for (const auto& [key, talk] : me.mine<Mailbox>().of(said.type))
        if (addressOf(key, talk) == said.fid)
            return {key, said.type};
    return {said.fid, said.type};
}

void sent(Ledger& me, const WriteMail& said, const MailSent& told)
{
    Envelope talk = told;
    talk.type = keptAs(said.type);
    // Gaps in the answer are filled from what was sent: the name, the present time and the words
    // themselves. An answer that brings these wins.
    if (talk.fname.empty())
        talk.fname = said.fname;
    if (talk.date == 0)
        talk.date = me.now();
    if (talk.preview.empty())
        talk.preview = said.content;
    me.mine<Mailbox>().fileOwn(talkFor(me, said).mail, talk);
}
}

// clang-format off
MailMgr::MailMgr(Game& its)
    : MgrBase(its, "app.mail.MailMgr"),
      getMailInfo(*this, {.rule = [](Ledger& me, auto& asked, auto& some) {
          for (const auto& [key, it] : some.mail)
              me.mine<Mailbox>().of(asked.type).set(key, it);
      }}),
      readMail(*this, {.done = [this](auto& which, auto& held) { read(which, held); }}),
      readOn(*this, {.done = [this](auto& which, auto& held) { read(which, held); }, .silent = true}),
      writeMail(*this, {.rule = sent, .done = [this](auto& said, auto&) {
          // This gives the same key whether or not `sent` has already filed the talk: a new one is
          // filed under the fid without a world, so its address equals its key.
          const MailRef talk = talkFor(game.books, said);
          MailContent held = opened.get(placeOf(talk));
          held.mail = talk.mail, held.type = talk.type;
          // Messages stand oldest first, so the new one goes to the end.
          held.con.push_back({game.get<UserLordMgr>().lord.uid, game.books.now(), said.content});
          opened.set(placeOf(talk), std::move(held));
      }}),
      getMailReward(*this, {.done = [this](auto&, auto& got) { showRewards(game, {got.reward}); }}),
      getFriend(*this, {.done = [this](auto&, auto& all) { friends.updateTo(all.friends_game); }, .silent = true}),
      delete_(*this, {.done = [this](auto& order, auto&) {
          // The contents go too, or a deleted talk's messages would still stand under its place in
          // `opened`.
          for (const auto& [type, keys] : order.mail_json)
              for (const std::string& key : keys)
                  opened.remove(placeOf({key, MSG_TYPE(type)}));
      }})
// clang-format on
{
    keep(box);
    onDatedPush(*this, push::newMail, [this](const MailNews& news, double time) {
        hear(news, time > 0 ? std::int64_t(time) : game.books.now());
    });
    // What was written while the line was broken hasn't been heard.
    game.broadcast.onConnected(*this, [this, isBack = false]() mutable {
        if (std::exchange(isBack, true))
            getAllMail();
    });
}

void MailMgr::onLogin(const LoginBlocks& blocks, Hold)
{
    // The mailbox is asked for just when the login answer didn't bring it.
    if (!blocks.info.contains(Mailbox::block))
        getAllMail();
}

bool MailMgr::calls(const std::string& key, const Envelope& it) const
{
    return it.calls() && !(shown->mail == key && shown->type == it.type);
}

void MailMgr::hear(const MailNews& news, std::int64_t date)
{
    game.books.change([&](Ledger& me) { me.mine<Mailbox>().file(news.uid, news.envelope(date)); });
    // The news may say GUILD_WIDE while `shown` has MAIL, so the type is converted before
    // comparing. Otherwise a guild message from the person whose talk lies open wouldn't be
    // fetched.
    if (const MailRef talk{news.uid, keptAs(news.type)}; shown.get() == talk)
        readOn(talk);
}

void MailMgr::read(const MailRef& which, const MailContent& held)
{
    MailContent content = held;
    // Key and type come from the request and not from the answer, so the contents agree with the
    // place they are stored under.
    content.mail = which.mail, content.type = which.type;
    opened.set(placeOf(which), std::move(content));
}

void MailMgr::delMail(MSG_TYPE type, const std::vector<std::string>& keys)
{
    const auto& list = box.of(type);
    // One letter that still holds things stops the whole order before the player is asked. A key
    // that is no longer in the list doesn't.
    if (std::ranges::any_of(keys, [&](auto& key) { return list.find(key) && list.find(key)->holdsThings(); }))
        return game.prompts->tell("mail_tips3", [] {});
    game.prompts->ask(tr("word_deleteE", keys.size()), [this, type, keys] { delete_({{{int(keptAs(type)), keys}}}); });
}

std::string nameOn(const std::string& key, const Envelope& it, const std::string& ownUid)
{
    static const std::map<std::string_view, const char*> matters{
        {"GM1", "mail_bug"}, {"GM2", "word_complaint"}, {"GM3", "word_proposal"}, {"GM4", "word_other"}};
    switch (it.type) {
    case MSG_TYPE::SYSTEM:
        return tr("word_system");
    case MSG_TYPE::GROUP:
        return tr("word_UNION");
    case MSG_TYPE::ACTIVITY:
        return tr("word_activity");
    case MSG_TYPE::GM:
        return matters.contains(key) ? tr(matters.at(key)) : key;
    default:
        // Only guild-wide messages carry a sender, so this marks the ones that the player wrote
        // himself.
        return !it.sender.empty() && it.sender == ownUid ? tr("mail_tips7") : it.fname;
    }
}

PlayerPicture pictureOn(const Envelope& it)
{
    switch (it.type) {
    case MSG_TYPE::SYSTEM:
        return {.def_img = "mailYellow"};
    case MSG_TYPE::GROUP:
    case MSG_TYPE::ACTIVITY:
        return {.def_img = "mailGreen"};
    case MSG_TYPE::GM:
        return {.def_img = "GM_img"};
    default:
        break;
    }
    return {.img = it.fimg, .head = it.fhead};
}

std::string previewOn(const Envelope& it)
{
    // Words that a player wrote are shown as they stand; the preview of a letter is looked up as a
    // text, with `arr_pre` filling its places.
    const bool isTalk = it.type == MSG_TYPE::MAIL || it.type == MSG_TYPE::GUILD_WIDE;
    std::string text = it.preview;
    if (it.type == MSG_TYPE::GM && text.empty())
        text = tr("search_tips4");
    else if (!isTalk)
        text = LangManager::current().tryGet(text, TextArgs(it.arr_pre.begin(), it.arr_pre.end()));
    return shortened(it.sender.empty() ? text : _TB("word_all2") + text, previewBytes);
}

std::string shortened(const std::string& text, std::size_t bytes)
{
    if (text.size() <= bytes)
        return text;
    // In UTF-8 the bytes after a character's first have the form 10xxxxxx. If the cut would fall
    // before one of these, it moves back to the character's start: "aé" is 3 bytes, and cut at 2
    // it becomes "a...". The early return above keeps `text[bytes]` within the text. The three
    // dots come on top of the limit.
    while (bytes > 0 && (static_cast<unsigned char>(text[bytes]) & 0xC0) == 0x80)
        --bytes;
    return text.substr(0, bytes) + "...";
}

void registerMailModel(Features& features)
{
    features.manager<MailMgr>(true);
    features.redDots.push_back(
        {RedDot::MAIL, "",
         [](Game& game) {
             const auto& mail = game.get<MailMgr>();
             Value lit = Value::object();
             // GUILD_WIDE is left out because it shares the list of MAIL. The names end in the
             // type's number, such as "mail_msg_5" for GM, and the shelves of the mail window bind
             // to the same names.
             for (const MSG_TYPE type :
                  {MSG_TYPE::SYSTEM, MSG_TYPE::MAIL, MSG_TYPE::GROUP, MSG_TYPE::ACTIVITY, MSG_TYPE::GM})
                 lit[fmt::format("mail_msg_{}", int(type))] =
                     std::ranges::any_of(mail.box.of(type), [&](auto& it) { return mail.calls(it.first, it.second); });
             return lit;
         },
         [](Game& game, RedDotWatch& watch) {
             const auto& mail = game.get<MailMgr>();
             const Mailbox::Lists& lists = mail.box.mail;
             for (const auto* list : {&lists.system, &lists.talks, &lists.guild, &lists.activity, &lists.feedback})
                 watch.on(*list);
             // `calls` depends on what is shown as well as on the lists, so opening or closing a
             // letter must also renew the dots.
             watch.on(mail.shown);
         }});
}

}
