#pragma once

#include <filesystem>

namespace vq
{

// A pack for the server of a test. Wherever an answer tells what the player is given, that server gives something more
// than our tables say: a client that books by its own table, and not by the answer, is found out when the books are
// checked. The pack amends the tables as a channel's does.
const std::filesystem::path& generousPack();

}
