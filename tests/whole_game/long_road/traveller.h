#pragma once

#include "battle/model/battle_mgr.h"
#include "campaign/rules/stages.h"
#include "game/server_action.h"
#include "tour/visit.h"

namespace vq
{

// A new guest who plays through the managers alone. His game has bare scenes and empty windows, and fights its battles
// unseen. He asks only for what the client's books allow, so whatever is refused fails the test.
class Traveller
{
public:
    explicit Traveller(std::uint64_t seed);

    Visit visit{Visit::Options{}};
    Game& game() { return visit.game(); }
    Ledger& me() { return game().books; }
    Tables& tables() { return me().tables(); }
    template <class M>
    M& get()
    {
        return visit.get<M>();
    }
    bool has(std::string_view feature) { return game().unlocks.whyLocked(feature).empty(); }
    bool canPay(const Items& price);

    // Does one thing and waits for the answer. `start` is given what is to follow a success.
    using Then = std::function<void()>;
    void act(const std::string& what, FunctionRef<void(Owner&, Then)> start);
    template <class Asked, class Answer>
    void act(const std::string& what, const ServerAction<Asked, Answer>& action,
             const std::type_identity_t<Asked>& asked = {})
    {
        act(what, [&](Owner& owner, Then then) { action(asked, owner, [then](const Answer&) { then(); }); });
    }
    // For a deed that tells nobody of its success: `shows` finds out whether it has worked.
    void act(const std::string& what, FunctionRef<void()> start, FunctionRef<bool()> shows);
    // Lets time pass until this holds, and at least as long as a deed takes.
    void await(const std::string& what, FunctionRef<bool()> holds);

    std::map<std::string, int> deeds; // how often he has done each thing today, by its first word
    int deedsInAll = 0;
    std::map<std::string, int> defeats, defeatsInAll; // by place; the first in this sitting

    int sittings = 0;
    void sitDown() { ++sittings, defeats.clear(), thoughts_.clear(); }
    // True when he thinks of it for the first time in this sitting.
    bool occurs(const std::string& thought) { return thoughts_.insert(thought).second; }

    // What each currency, and the lord's experience, has gained by which kind of deed, and what was paid.
    struct Account {
        std::map<std::string, std::int64_t> earned;
        std::int64_t spent = 0;
    };
    std::map<std::string, Account> accounts;
    const Items& wealth() const { return wealth_; }

private:
    void reckon(const std::string& deed);

    std::vector<std::string> told_;
    std::set<std::string> thoughts_;
    Items wealth_;
};

// ---- His habits. Each does what there is to do now.

void claimRewards(Traveller& lord);
void emptyBag(Traveller& lord);
void visitTavern(Traveller& lord);
void tendCity(Traveller& lord);
void growHeroes(Traveller& lord);
void growLord(Traveller& lord);
// One battle or sweep.
void goToWar(Traveller& lord);
// One floor. It takes no stamina.
void climbTowers(Traveller& lord);
// One battle of all those that cost nothing: towers, arenas, islands, expeditions, the guild's boss.
void goOut(Traveller& lord);
void serveGuild(Traveller& lord);
void callFairies(Traveller& lord);
void goShopping(Traveller& lord);
void joinFestival(Traveller& lord);
// The king's gifts, and one giant a day.
void meetOthers(Traveller& lord);
// The war that is on, or the next one if it begins soon enough: he comes back for it. It takes up to half an hour.
void joinWar(Traveller& lord, double latest);

// Follows a challenge into its battle and comes back. Tells whether he has won. The deed is what the diary calls it.
bool duel(Traveller& lord, const std::string& deed, const std::string& place, FunctionRef<void()> challenge);
// The same for a battle that needs no screen before it; he lines up as his defeats there have taught him.
bool fight(Traveller& lord, const std::string& deed, const std::string& place, BattleRequest request);
// A formation screen that lines his heroes up by itself and begins the battle at once.
std::unique_ptr<BaseView> makeHastyFormation(Traveller& lord, Game& game);

// The heroes whom he takes into battle, the strongest first, and so many more.
std::vector<std::string> favourites(Traveller& lord, int more = 0);
std::vector<std::string> stonesOfFavourites(Traveller& lord);

}
