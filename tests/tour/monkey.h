#pragma once

#include "tour/unsteady_line.h"
#include "tour/visit.h"

#include <deque>
#include <random>

namespace vq
{

// Plays without sense: taps, double taps, drags and the back key, by a seed, while some replies come late or are
// refused or get lost, and now and then he leaves the game for some minutes. He is curious: he goes for what takes
// touches, and among that for what he has seldom tried or what leads there.
class Monkey
{
public:
    Monkey(Visit& visit, unsigned seed);
    ~Monkey();

    void touch();
    // With the line sound again, until every reply is in.
    void calmDown();
    // By touches alone, until he stands in the city and can act there. False when he finds no way.
    bool goHome();

    // What he did last, a line for each touch.
    std::string trail() const;
    // The scenes and views that he has been in, pages of windows included, and the ways that he has been led.
    const std::set<std::string>& seen() const { return seen_; }
    // All that there is of these.
    std::set<std::string> world() const;
    // What the game has asked the server for him.
    const std::set<std::string>& asked() const { return asked_; }

private:
    struct Target {
        std::string name; // the same whenever he comes by
        Vec2 at;
        bool covered = false;
    };
    // What he remembers of a target.
    struct Memory {
        int tries = 0;
        double beyond = 0; // the lure of the targets that it leads to
        double lure() const;
    };

    const std::string& scene();
    std::string place();
    std::vector<Target> targets();
    void offer(std::string name, Vec2 at, const std::vector<const Node*>& above, std::vector<Target>& found);
    void collect(const Node& node, const std::string& within, std::vector<const Node*>& above,
                 std::vector<Target>& found);
    void collectOnMap(const Node& node, const std::string& within, const std::vector<const Node*>& above,
                      std::vector<Target>& found);
    void learn(const std::string& here, const std::vector<Target>& among);
    Target choose(const std::string& here, const std::vector<Target>& among);
    void tap(Vec2 at, double held);
    std::set<std::string> askedAt(Vec2 at);
    void doubleTap(const Target& target);
    void drag(Vec2 from, Vec2 to);
    void leave();
    void note(std::string_view deed, const Target& target);
    void look();
    bool obeyGuide();
    bool isHome(const std::vector<Target>& open);
    UnsteadyLine::Mishap mishapOf(const HttpRequest& request);
    void signInAgain();

    double between(double least, double most) { return std::uniform_real_distribution(least, most)(dice_); }
    bool oneIn(int many) { return between(0, many) < 1; }
    Vec2 anywhere();

    Visit& visit_;
    decltype(Features::views) views_; // as they were before he watched them being made
    decltype(Features::targets) targets_;
    std::mt19937 dice_, lineDice_;
    bool troubled_ = false;
    std::map<std::string, Memory> memory_;
    std::set<Memory*> inReach_;
    Memory* tapped_ = nullptr;
    std::map<std::string, Vec2> guide_; // the marks that the guide shows just now
    std::set<std::string> seen_, asked_;
    enum class Fate { heard, refused, lost, unanswered };
    std::map<std::string, Fate> fates_; // of requests, by the number that a repeat keeps
    bool cutOff_ = false;               // one of them will never be answered
    bool isNew_ = false;                // something that he hasn't seen drawn yet
    std::deque<std::string> trail_;
};

}
