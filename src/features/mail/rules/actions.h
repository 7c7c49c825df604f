#pragma once

#include "mail/rules/mail.h"
#include "session/rules/agreed.h"

// What a player can do with his mailbox.

namespace vq::action
{

inline constexpr AgreedRecord<NoParams, Mailbox> viewMailbox{"MailAction.getAllMail"};
inline constexpr AgreedView<AskMail, SomeMail> viewSomeMail{"MailAction.getMailInfo"};
inline constexpr AgreedView<MailRef, MailContent> readMail{"MailAction.readMail", openMail};
inline constexpr Agreed<WriteMail, MailSent> writeMail{"MailAction.writeMail"};
inline constexpr Agreed<DeleteMail> deleteMail{"MailAction.delMail", vq::deleteMail};
inline constexpr Agreed<TakeThings, MailReward> takeMailedThings{"MailAction.getMailReward", takeThings};
inline constexpr AgreedView<AskFriends, Friends> viewFriends{"FriendAction.run"};

}

namespace vq::push
{

// The moment at which it was written stands beside it, as `time`.
inline constexpr AgreedPush<MailNews> newMail{SOCKET_STP::MAIL_RECV};

}
