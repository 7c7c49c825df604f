#include "mail/rules/mail.h"

#include "server/features/features.h"

namespace vq::server
{

void addMail(Actions& actions)
{
    actions.block<Mailbox>();
}

}
