/*
 * Holds the rules by which a mailbox changes: filing what comes or is sent, opening, deleting and
 * taking things out. Each type of mail leads to one list through `of`, and the changes go through
 * it. Filing replaces a record's envelope and keeps its contents, and makes room when a new key
 * meets a full mailbox.
 */
#include "mail/rules/mail.h"

#include "core/player_text.h"

namespace vq
{

bool isMessage(std::string_view words)
{
    // Blank words are refused after tidying, but the length is that of the untidied text: 1500
    // bytes pass, 1501 don't.
    return !tidied(words).empty() && words.size() <= longestMessage;
}

std::string addressOf(const std::string& key, const Envelope& talk)
{
    // A key "100" with world 1 gives "100_1"; without a world the key is the address.
    return talk.w ? fmt::format("{}_{}", key, *talk.w) : key;
}

BindableArray<MailRecord> Mailbox::Lists::emptyFeedback()
{
    std::map<std::string, MailRecord> talks;
    for (const char* key : feedbackTalks) {
        talks[key].type = MSG_TYPE::GM;
        // An envelope starts as unread, so an empty talk would otherwise raise a red dot.
        talks[key].fn = Envelope::read;
    }
    return BindableArray<MailRecord>(std::move(talks));
}

BindableArray<MailRecord>& Mailbox::of(MSG_TYPE type)
{
    switch (type) {
    case MSG_TYPE::MAIL:
    case MSG_TYPE::GUILD_WIDE:
        return mail.talks;
    case MSG_TYPE::GROUP:
        return mail.guild;
    case MSG_TYPE::ACTIVITY:
        return mail.activity;
    case MSG_TYPE::GM:
        return mail.feedback;
    default:
        return mail.system;
    }
}

std::size_t Mailbox::count() const
{
    return mail.system.size() + mail.talks.size() + mail.guild.size() + mail.activity.size() + mail.feedback.size();
}

MailRecord& Mailbox::file(const std::string& key, Envelope fresh)
{
    auto& list = of(fresh.type);
    // This is a copy, so it outlasts the changes to the list below.
    const MailRecord held = list.get(key);
    if (fresh.fname.empty())
        fresh.fname = held.fname;
    // Neither a push nor the answer to a message carries the head or the world, so those already
    // known stay.
    fresh.fhead = held.fhead, fresh.w = held.w;

    // Only a new key needs room: with 200 held, one goes and the new one makes 200 again. Talks
    // with the game masters count but are never chosen. If everything else is unread or holds
    // things, the loop ends and the mailbox grows past its limit.
    while (!list.contains(key) && count() >= mostMail) {
        BindableArray<MailRecord>* where = nullptr;
        std::string oldest;
        for (auto* some : {&mail.system, &mail.talks, &mail.guild, &mail.activity})
            for (const auto& [name, it] : *some)
                if (!it.calls() && (!where || it.date < where->find(oldest)->date))
                    where = some, oldest = name;
        if (!where)
            break;
        where->remove(oldest);
    }

    MailRecord record = held;
    // Only the envelope part is assigned, so the messages, words and reward of the old record
    // remain.
    static_cast<Envelope&>(record) = std::move(fresh);
    list.set(key, std::move(record));
    return *list.find(key);
}

MailRecord& Mailbox::fileOwn(const std::string& key, Envelope said)
{
    if (said.fn == Envelope::unread) {
        // An unread mark here takes the state of the talk as it stands, or read if the talk is
        // new.
        const MailRecord* held = of(said.type).find(key);
        said.fn = held ? held->fn : Envelope::read;
    }
    return file(key, std::move(said));
}

MailNews::MailNews(std::string key, const Envelope& it, std::string words)
    : type(it.type), uid(std::move(key)), preview(it.preview), content(std::move(words)), img(it.fimg), name(it.fname),
      fn(it.fn), reward_fn(it.reward_fn), sender(it.sender)
{
}

Envelope MailNews::envelope(std::int64_t date) const
{
    return {.type = type == MSG_TYPE::GUILD_WIDE ? MSG_TYPE::MAIL : type,
            .date = date,
            .fn = fn,
            .reward_fn = reward_fn,
            .preview = preview.empty() ? content : preview,
            .fname = name,
            .fimg = img,
            .sender = sender};
}

void openMail(Ledger& me, const MailRef& which, const MailContent& held)
{
    // A letter that the mailbox doesn't hold is passed over. An answer without `reward_fn` leaves
    // the old value.
    if (MailRecord* it = me.mine<Mailbox>().of(which.type).find(which.mail)) {
        it->fn = held.fn;
        it->reward_fn = held.reward_fn.value_or(it->reward_fn);
    }
}

void deleteMail(Ledger& me, const DeleteMail& order)
{
    Mailbox& box = me.mine<Mailbox>();
    for (const auto& [type, keys] : order.mail_json)
        for (const std::string& key : keys) {
            auto& list = box.of(MSG_TYPE(type));
            const MailRecord& held = me.need(list.find(key));
            me.require(!held.holdsThings(), "mail_tips3");
            // The four feedback talks must stay in their list, so a fresh empty record replaces
            // the old one.
            if (MSG_TYPE(type) == MSG_TYPE::GM)
                list.set(key, Mailbox::Lists::emptyFeedback().get(key));
            else
                list.remove(key);
        }
}

void takeThings(Ledger& me, const TakeThings& letter, const MailReward& got)
{
    if (MailRecord* held = me.mine<Mailbox>().of(letter.type).find(letter.mail))
        held->reward_fn = got.reward_fn;
    // The reward is granted even if the letter is no longer in the mailbox.
    me.grant(got.reward);
}

}
