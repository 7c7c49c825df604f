/*
 * Fills a new world with 240 lords of rising level. inventedLords gives their uids in a fixed
 * order, and invent matches them by index, so the position in that list decides level, name and
 * strength. The dice have a fixed seed, which makes each new world's lords the same.
 */
#include "server/features/players.h"

#include "server/features/features.h"

#include <random>

// The players whom nobody plays. They fill rankings, arenas and maps, so that a new world isn't an empty one.

namespace vq::server
{

namespace
{

constexpr int inventedPlayers = 240;
constexpr int highestLevel = 80;

constexpr std::array names{"Aldric", "Brenna", "Cedran",  "Dorothea", "Edwin",  "Fiora",   "Gawen",  "Hilda",
                           "Isolde", "Jorund", "Kestrel", "Leofric",  "Maelis", "Norbert", "Oriana", "Percival",
                           "Quenby", "Rowena", "Sigmar",  "Tamsin",   "Ulric",  "Vesna",   "Wilmot", "Ysolda"};
constexpr std::array houses{"Ashford",  "Briar",    "Crane",    "Dunmoor",  "Elmstead",
                            "Falconer", "Greyhill", "Hawthorn", "Ironwood", "Larkspur"};
static_assert(names.size() * houses.size() == inventedPlayers);

void invent(Call& call)
{
    std::mt19937 dice(1);
    const std::vector<std::string> uids = inventedLords();
    for (int i = 0; i < inventedPlayers; ++i) {
        const std::string& uid = uids[static_cast<std::size_t>(i)];
        Lord& lord = call.of<Lord>(uid);
        lord.uid = uid;
        // Neighbours in a ranking are of different houses.
        const auto name = static_cast<std::size_t>(i) % names.size(), turn = static_cast<std::size_t>(i) / names.size();
        // Within one first name the turn runs through all ten houses, so no full name comes twice.
        // The factor 3 sets neighbours apart: 0 is Aldric Ashford, 1 is Brenna Dunmoor, 24 is
        // Aldric Briar.
        lord.name = fmt::format("{} {}", names[name], houses[(turn + 3 * name) % houses.size()]);
        // Three lords share each level: 0 to 2 have level 1, 3 has level 2, and 239 reaches 80.
        lord.lv = 1 + i * highestLevel / inventedPlayers;
        // The dice are thrown for the sword first and the look second. Another order or an added
        // throw would change all the lords that follow.
        lord.sword = 150 + 40 * lord.lv * lord.lv + static_cast<int>(dice() % 300);
        lord.head = lord.fashion = 1001 + 1000 * static_cast<int>(dice() % 3);
    }
}

}

std::vector<std::string> inventedLords()
{
    std::vector<std::string> uids;
    for (int number = 1; number <= inventedPlayers; ++number)
        uids.push_back(fmt::format("{}_1", number));
    return uids;
}

void addPlayers(Actions& actions)
{
    actions.newWorld(invent);
}

}
