#pragma once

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
    // For what tells nobody of its success: it has to show.
    void act(const std::string& what, FunctionRef<void()> start, FunctionRef<bool()> shows);
    // Lets time pass, a deed's worth at least.
    void await(const std::string& what, FunctionRef<bool()> holds);

    std::map<std::string, int> deeds; // how often he has done each thing today, by its first word
    int deedsInAll = 0;
    std::map<std::string, int> defeats, defeatsInAll; // by stage; the first in this sitting

private:
    std::vector<std::string> told_;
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

// The heroes whom he takes into battle, the strongest first, and so many more.
std::vector<std::string> favourites(Traveller& lord, int more = 0);

}
