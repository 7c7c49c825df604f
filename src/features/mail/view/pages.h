#pragma once

#include "mail/model/mail_mgr.h"
#include "ui/view.h"

// What may stand in the sheet beside the mailbox.

namespace vq
{

// A letter: who wrote it, its words, the things in it, and the buttons that take them out or throw it away.
std::unique_ptr<View> letterPage(Game& game, const MailRef& letter);
// A talk with another player, the guild or the game masters, with a line to say more. `with` names somebody whom the
// player has chosen to write to, and with whom there may be no talk yet. That line is missing where somebody has told
// something to his whole guild, unless the player has chosen to write to him.
std::unique_ptr<View> talkPage(Game& game, const MailRef& talk, const std::string& with);
// To whom a new message shall go.
std::unique_ptr<View> friendsPage(Game& game, std::function<void(const Friend&)> choose);

inline constexpr double aMinute = 60; // so often lists tell anew how old a message is

}
