#pragma once

#include "game/server_action.h"
#include "mail/rules/actions.h"

namespace vq
{

// The player's letters, and his talks with other players and the game masters.
class MailMgr final : public MgrBase
{
public:
    static constexpr const char* key = "mailMgr";
    explicit MailMgr(Game& its);

    static constexpr auto view = "view.MailMainView"; // may be opened with a Friend, to whom the player then writes

    Mailbox box;
    BindableArray<Friend> friends; // by uid

    // What the letters and talks hold that he has opened, under placeOf.
    BindableArray<MailContent> opened;
    static std::string placeOf(const MailRef& it) { return fmt::format("{}:{}", int(it.type), it.mail); }

    // The letter or talk that he has before him. `calls` leaves it out.
    Observable<MailRef> shown;
    bool calls(const std::string& key, const Envelope& it) const;

    void onLogin(const LoginBlocks& blocks, Hold hold) override;

    const Request<action::viewMailbox> getAllMail{*this, {.silent = true}};
    const Request<action::viewSomeMail> getMailInfo;
    const Request<action::readMail> readMail;
    // The same without keeping him waiting: more has come into what he has before him.
    const Request<action::readMail> readOn;
    const Request<action::writeMail> writeMail;
    const Request<action::takeMailedThings> getMailReward;
    const Request<action::viewFriends> getFriend;

    // Asks him first. A letter that still has things in it can't be deleted.
    void delMail(MSG_TYPE type, const std::vector<std::string>& keys);

    // Opens the window to write to somebody: from a profile, a list of members, a thank-you.
    void writeTo(const Friend& addressee) { openView(view, addressee); }

private:
    void hear(const MailNews& news, std::int64_t date);
    void read(const MailRef& which, const MailContent& held);

    const Request<action::deleteMail> delete_;
};

// The mailbox's envelopes as they are drawn.
std::string nameOn(const std::string& key, const Envelope& it, const std::string& ownUid);
PlayerPicture pictureOn(const Envelope& it);
std::string previewOn(const Envelope& it);

// The first bytes of a text and "...", with no character cut in two. A shorter one stays whole.
std::string shortened(const std::string& text, std::size_t bytes);

void registerMailModel(Features& features);

}
