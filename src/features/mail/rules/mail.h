#pragma once

#include "core/record.h"

namespace vq
{

struct Mailbox {
    static constexpr auto block = "getAllMail";

    std::map<std::string, std::map<std::string, Value>> mail; // letters by kind and key

    static void fields(auto& f) { f("mail", &Mailbox::mail); }
};

}
