#include "monkey.h"

#include "../bench/draw_frame.h"
#include "battle/model/battle_args.h"
#include "guide/model/guide_mgr.h"
#include "scene/clip.h"
#include "server/engine/dice.h"
#include "ui/maps/pan_map.h"
#include "ui/widgets/drag.h"
#include "ui/windows/idle_watch.h"
#include "ui/windows/mask.h"

namespace vq
{

namespace
{

constexpr std::size_t trailLength = 40;
constexpr double oneFrame = 1 / 30.0;
// What the game asks and notes by itself. No server refuses that, and nothing else would make up for it.
const std::set<std::string> ownBusiness{"FeedAction.ViewAccumulateReward", "FeedAction.viewWeekAccumulated",
                                        "FriendAction.giftView",           "ResourceIslandAction.dailyTaskView",
                                        "TaskAction.refreshInterior",      "UserAction.setClientData"};
// Who taps twice wants twice as much of these, and hears two lines of the story, each of which is noted.
const std::set<std::string> repeated{"BuildingAction.expPoolUse", "LordAction.lvUp",          "ClientAction.loadingLog",
                                     "HeroAction.lvUpSkill",      "LordAction.lordSkillLvUp", "RideAction.train",
                                     "FairyAction.fairyCall"};
constexpr const char* everywhere = "anywhere"; // on the screen, or on a sheet as large

bool isClippedAway(const Node& node, Vec2 at)
{
    if (dynamic_cast<const ClipRect*>(&node) && !node.containsWorld(at))
        return true;
    return node.parent() && isClippedAway(*node.parent(), at);
}

bool isCovered(Vec2 at, const std::vector<const Node*>& above)
{
    return std::ranges::any_of(above, [&](const Node* node) {
        if (!node->containsWorld(at) || isClippedAway(*node, at))
            return false;
        const auto* mask = dynamic_cast<const QEMask*>(node);
        return !mask || !mask->isOnClipArea(at);
    });
}

// Rows and slots that differ only by a number are much the same to him.
std::string kindOfNode(const Node& node)
{
    std::string name = node.name();
    std::erase_if(name, [](char letter) { return letter >= '0' && letter <= '9'; });
    return name;
}

bool soundsLikeWayOut(std::string_view name)
{
    const std::string_view last = name.substr(name.rfind('/') + 1);
    return last == "ok" || std::ranges::any_of(std::array{"close", "back", "exit", "leave", "skip", "quit", "mainCity"},
                                               [&](const char* word) { return last.find(word) != last.npos; });
}

// A battle lies behind several of these in a row, which chance alone seldom finds.
bool soundsLikeWayOn(std::string_view name)
{
    return name.starts_with("/buttons/") ||
           std::ranges::any_of(std::array{"/fight", "/duel", "/challenge", "/enter", "/ok"},
                               [&](const char* word) { return name.ends_with(word); });
}

}

Monkey::Monkey(Visit& visit, unsigned seed)
    : visit_(visit), views_(visit.features.views), targets_(visit.features.targets), dice_(seed), lineDice_(~seed)
{
    server::loadDice(seed);
    for (auto& [path, make] : visit.features.views)
        make = [this, &path, make](Game& game) {
            isNew_ |= seen_.insert(path).second;
            return make(game);
        };
    for (auto& [name, lead] : visit.features.targets)
        lead = [this, &name, lead](Game& game, const Value& params) {
            seen_.insert(name);
            lead(game, params);
        };
    UnsteadyLine::of(visit.device()).mishap = [this](const HttpRequest& request) { return mishapOf(request); };
}

Monkey::~Monkey()
{
    UnsteadyLine::of(visit_.device()).mishap = nullptr;
    visit_.features.views = std::move(views_);
    visit_.features.targets = std::move(targets_);
}

std::set<std::string> Monkey::world() const
{
    std::set<std::string> all;
    const auto add = [&](const auto& named) {
        std::ranges::copy(std::views::keys(named), std::inserter(all, all.end()));
    };
    add(views_), add(targets_), add(visit_.features.scenes);
    return all;
}

UnsteadyLine::Mishap Monkey::mishapOf(const HttpRequest& request)
{
    const std::string action = request.url.substr(request.url.rfind('=') + 1);
    asked_.insert(action);
    const auto luck = [this] { return std::uniform_real_distribution(0.0, 1.0)(lineDice_); };
    const std::string& version = request.form.at("act_unique_version");
    if (!troubled_ && !fates_.contains(version))
        return {};
    // The guide asks again about a task, though not for the hub's people. A lesson whose own deed is refused it gives
    // up, and reports that.
    const bool isLed = visit_.get<GuideMgr>().leads();
    const bool mayRefuse =
        (!isLed || (action.starts_with("TaskAction.") && scene() == User::cityScene)) && !ownBusiness.contains(action);
    // As the server does, he says the same to a repeat. One that is never answered ends the session, but for a report.
    const auto [known, isFirst] = fates_.try_emplace(version, Fate::heard);
    Fate& fate = known->second;
    if (isFirst && luck() < 0.08 && mayRefuse)
        fate = Fate::refused;
    else if (isFirst && luck() < 0.002 && !isLed && !cutOff_ && action != "ClientAction.setClientData") {
        // What goes out without a mask may only look. The game goes on without that, but not without its news.
        fate = luck() < 0.5 || !visit_.game().loading.held() ? Fate::lost : Fate::unanswered;
        cutOff_ = true;
        note(fate == Fate::lost ? "never arrives" : "is never answered", {action});
    }
    UnsteadyLine::Mishap mishap{.leavesLate = luck() < 0.1 ? luck() : 0,
                                .late = luck() < 0.2 ? 4 * luck() : 0,
                                .refused = fate == Fate::refused,
                                .lost = fate == Fate::lost || (isFirst && fate == Fate::heard && luck() < 0.03)};
    if (fate == Fate::unanswered || (isFirst && fate == Fate::heard && !mishap.lost && luck() < 0.05))
        mishap.retold = [](const std::string& reply) { return reply.substr(0, reply.size() / 2); };
    if (mishap.refused || mishap.lost || mishap.retold)
        note(mishap.refused ? "refused" : mishap.lost ? "lost" : "half of a reply", {action});
    if (mishap.late + mishap.leavesLate > 0)
        note(fmt::format("{:.1f} s late", mishap.late + mishap.leavesLate), {action});
    return mishap;
}

// Who waits for a request that gets no answer is told, and may try again or begins anew. A look for which he doesn't
// wait goes out again by itself.
void Monkey::signInAgain()
{
    troubled_ = false;
    const auto isOut = [this] { return visit_.game().over() || visit_.game().user.uid().empty(); };
    const auto isTold = [this] {
        return std::ranges::any_of(std::array{"err_code_2", "err_code_12", "request_kept"},
                                   [this](const char* word) { return visit_.findText(word) != nullptr; });
    };
    constexpr double longest = 60, longestPause = 240;
    for (double waited = 0; !isOut() && !isTold() && waited < longest; waited += Visit::moment)
        visit_.wait();
    if (!isOut() && !isTold()) {
        require(!visit_.game().loading.held(), "nobody tells him about the line");
        fates_.clear();
        cutOff_ = false;
        return visit_.waitFor(
            "what was only looked for", [this] { return visit_.game().network.waiting() == 0; }, longestPause);
    }
    const bool mayTry = visit_.findText("request_kept") != nullptr;
    fates_.clear();
    visit_.waitFor("a way to answer", [&] { return isOut() || !visit_.game().stage.touchLocked(); });
    if (!isOut())
        visit_.tap("btn_msgbox_confirm");
    if (!mayTry)
        visit_.comeBack();
    cutOff_ = false;
    tapped_ = nullptr;
}

const std::string& Monkey::scene()
{
    return visit_.game().scenes.getScene()->getSceneId();
}

std::string Monkey::place()
{
    const BaseView* top = visit_.views().top();
    return top && !top->path().empty() ? top->path() : scene();
}

Vec2 Monkey::anywhere()
{
    const Size& screen = visit_.game().stage.size();
    return {float(between(0, screen.width)), float(between(0, screen.height))};
}

void Monkey::offer(std::string name, Vec2 at, const std::vector<const Node*>& above, std::vector<Target>& found)
{
    const Size& screen = visit_.game().stage.size();
    if (Rect{0, 0, screen.width, screen.height}.contains(at))
        found.push_back({std::move(name), at, isCovered(at, above)});
}

// From the front to the back, as a touch is offered. `above` gathers all that takes touches.
void Monkey::collect(const Node& node, const std::string& within, std::vector<const Node*>& above,
                     std::vector<Target>& found)
{
    if (!node.visible() || dynamic_cast<const QEMaskForLongStandby*>(&node))
        return;
    if (node.name().starts_with("guide_"))
        guide_[node.name()] = node.worldPos();
    const bool listens = node.takesTouches();
    if (!listens && node.children().empty())
        return;
    const std::string name = node.name().empty() ? within : within + "/" + kindOfNode(node);
    for (auto child = node.children().rbegin(); child != node.children().rend(); ++child)
        collect(**child, name, above, found);
    if (!listens)
        return;
    if (const auto* sheet = dynamic_cast<const QEDrag*>(&node)) {
        for (const auto& item : sheet->getDragItems())
            if (const Node* box = item->getDragBox())
                offer(name + "/box " + box->name(), box->worldBounds().centre(), above, found);
        return;
    }
    if (dynamic_cast<const PanMap*>(&node))
        collectOnMap(node, name, above, found);
    const Size &size = node.size(), &screen = visit_.game().stage.size();
    const Vec2 at = node.worldOf({float(size.width * between(0.1, 0.9)), float(size.height * between(0.1, 0.9))});
    if (size.width >= screen.width && size.height >= screen.height)
        offer(everywhere, anywhere(), above, found);
    else if (node.containsWorld(at) && !isClippedAway(node, at))
        offer(node.name().empty() ? within + "/" + typeid(node).name() : name, at, above, found);
    above.push_back(&node);
}

// A map finds out by itself which of the things on it was meant.
void Monkey::collectOnMap(const Node& node, const std::string& within, const std::vector<const Node*>& above,
                          std::vector<Target>& found)
{
    for (const auto& child : node.children()) {
        if (!child->visible())
            continue;
        if (child->name().empty())
            collectOnMap(*child, within, above, found);
        else
            offer(within + "/" + child->name(), child->worldBounds().centre(), above, found);
    }
}

std::vector<Monkey::Target> Monkey::targets()
{
    std::vector<Target> found{{everywhere, anywhere()}};
    guide_.clear();
    std::vector<const Node*> above;
    collect(visit_.game().stage.root(), {}, above, found);
    return found;
}

double Monkey::Memory::lure() const
{
    return std::max(1.0 / (1 + tries), beyond);
}

// What has come within reach since his last tap is put down to that tap, so that he finds the way there again.
void Monkey::learn(const std::string& here, const std::vector<Target>& among)
{
    constexpr double perStep = 0.85, inVain = 0.6;
    std::set<Memory*> inReach;
    double best = 0;
    for (const Target& target : among) {
        if (target.covered)
            continue;
        Memory& known = memory_[here + target.name];
        inReach.insert(&known);
        if (!inReach_.contains(&known))
            best = std::max(best, known.lure());
    }
    inReach_ = std::move(inReach);
    if (Memory* last = std::exchange(tapped_, nullptr))
        last->beyond = best > 0 ? perStep * best : inVain * last->beyond;
}

Monkey::Target Monkey::choose(const std::string& here, const std::vector<Target>& among)
{
    constexpr double keenness = 4, vague = 0.05;
    const bool blindly = oneIn(12); // also at what is covered
    std::map<std::string_view, int> alike;
    for (const Target& target : among)
        alike[target.name] += !target.covered;
    const bool eagerly = oneIn(2);
    std::vector<double> weights;
    for (const Target& target : among) {
        if (eagerly && !target.covered && soundsLikeWayOn(target.name) && oneIn(2))
            return target;
        const double lure =
            std::pow(memory_[here + target.name].lure(), keenness) * (target.name == everywhere ? vague : 1);
        weights.push_back(blindly ? 1 : target.covered ? 0 : lure / alike[target.name]);
    }
    return among[std::discrete_distribution<std::size_t>(weights.begin(), weights.end())(dice_)];
}

void Monkey::tap(Vec2 at, double held)
{
    visit_.game().stage.touchBegan(0, at);
    visit_.wait(held);
    visit_.game().stage.touchEnded(0, at);
}

// What a tap has the game ask at once.
std::set<std::string> Monkey::askedAt(Vec2 at)
{
    std::set<std::string> actions;
    Owner hearing;
    visit_.game().events.addTaskListener(hearing, "SendRequestAction", [&](const TaskEvent& request) {
        if (request.event.get<int>("state") == 0)
            actions.insert(request.event.get<std::string>("action"));
    });
    tap(at, 0);
    return actions;
}

// The second half sends nothing, for nobody can have seen yet what the first has changed.
void Monkey::doubleTap(const Target& target)
{
    note("double tap", target);
    const std::set<std::string> first = askedAt(target.at);
    visit_.wait(between(0, 0.12));
    const std::set<std::string> second = askedAt(target.at);
    const bool isMeant = std::ranges::any_of(first, [](const auto& action) { return repeated.contains(action); });
    if (!first.empty() && !second.empty() && !isMeant)
        Visit::complain(fmt::format("the second half of a double tap asks for {}, after {}", fmt::join(second, ", "),
                                    fmt::join(first, ", ")));
}

// Now and then a second finger taps meanwhile, or the phone takes the touch away.
void Monkey::drag(Vec2 from, Vec2 to)
{
    constexpr int steps = 4;
    visit_.game().stage.touchBegan(0, from);
    visit_.wait(oneIn(4) ? 0.4 : 0);
    for (int step = 1; step <= steps; ++step) {
        visit_.game().stage.touchMoved(0, from + (to - from) * (float(step) / steps));
        visit_.wait(oneFrame);
        if (oneIn(30)) {
            const Target other = choose(place(), targets());
            note("second finger on", other);
            visit_.game().stage.touchBegan(1, other.at);
            visit_.game().stage.touchEnded(1, other.at);
        }
    }
    if (oneIn(20))
        visit_.game().stage.touchCancelled(0);
    else
        visit_.game().stage.touchEnded(0, to);
}

// The phone rings, or he forgets the game for some minutes. Only the clocks go on meanwhile.
void Monkey::leave()
{
    const double away = oneIn(2) ? between(1, 60) : between(60, Timers::restartTime - 1);
    note(fmt::format("away for {:.0f} s", away), {});
    Device& device = visit_.device();
    device.window->inFront.raise(false);
    device.clock.advance(away);
    device.window->inFront.raise(true);
}

void Monkey::note(std::string_view deed, const Target& target)
{
    trail_.push_back(fmt::format("{}: {} {} at {:.0f},{:.0f}", place(), deed, target.name, target.at.x, target.at.y));
    if (std::getenv("MONKEY_TALKS"))
        fmt::print(stderr, "{}\n", trail_.back());
    if (trail_.size() > trailLength)
        trail_.pop_front();
}

std::string Monkey::trail() const
{
    return fmt::to_string(fmt::join(trail_, "\n"));
}

// Drawing is what costs most, so he draws what is new to him and little else.
void Monkey::look()
{
    isNew_ |= seen_.insert(scene()).second;
    if (std::exchange(isNew_, false) || oneIn(40))
        drawFrame(*visit_.device().window, visit_.game().stage);
}

// Where the guide points, if it does.
bool Monkey::obeyGuide()
{
    if (guide_.contains("guide_from")) {
        const Vec2 from = guide_.at("guide_from");
        note("drag from", {"where the guide says", from});
        drag(from, guide_.at("guide_to"));
    } else if (guide_.contains("guide_spot")) {
        const Vec2 spot = guide_.at("guide_spot");
        note("tap", {"where the guide says", spot});
        for (int taps = oneIn(4) ? 2 : 1; taps > 0; --taps)
            tap(spot, 0);
    } else {
        return false;
    }
    return true;
}

void Monkey::touch()
{
    if (cutOff_)
        signInAgain();
    troubled_ = true;
    const std::string here = place();
    const std::vector<Target> among = targets();
    if (oneIn(2) && obeyGuide())
        return visit_.wait(between(0, 0.4));
    const bool isBusy = visit_.game().loading.held() || visit_.game().stage.touchLocked();
    if (!isBusy)
        learn(here, among);
    const Target target = choose(here, among);
    const double kind = between(0, 100);
    if (oneIn(200)) {
        leave();
    } else if (kind < 2) {
        note("back key", {});
        visit_.game().stage.key("back");
    } else if (kind < 14) {
        note("drag from", target);
        drag(target.at, oneIn(2) ? anywhere() : choose(here, among).at);
    } else if (kind < 26) {
        doubleTap(target);
    } else {
        note("tap", target);
        tap(target.at, oneIn(40) ? 1.2 : oneIn(4) ? oneFrame : 0);
    }
    // Mostly he is quicker than a window opens. Where there is little to touch he watches longer.
    const bool isDull = std::ranges::count(among, false, &Target::covered) <= 2;
    visit_.wait(oneIn(isDull ? 3 : 12) ? between(0.3, 1) : between(0, 0.2));
    if (scene() == battleScene && oneIn(8))
        visit_.wait(between(5, 40)); // he would like to know how it ends
    if (kind >= 14 && !target.covered && !isBusy) {
        tapped_ = &memory_[here + target.name];
        ++tapped_->tries;
    }
    look();
}

void Monkey::calmDown()
{
    if (cutOff_)
        signInAgain();
    troubled_ = false;
    visit_.wait(3); // harvests and the like are gathered before they are sent
    visit_.waitFor("the last reply", [this] { return visit_.game().network.waiting() == 0; });
}

// The city takes a touch, or its guide shows him where.
bool Monkey::isHome(const std::vector<Target>& open)
{
    Game& game = visit_.game();
    if (scene() != User::cityScene || game.stage.touchLocked() || game.loading.held())
        return false;
    if (guide_.contains("guide_spot") || guide_.contains("guide_dialog"))
        return true;
    return !visit_.views().top() && open.size() > 8;
}

bool Monkey::goHome()
{
    constexpr int patience = 600; // a whole battle fits in
    calmDown();
    tapped_ = nullptr;
    std::map<std::string, int> tried;
    for (int tries = 0; tries < patience; ++tries) {
        std::vector<Target> open = targets();
        std::erase_if(open, [](const Target& target) { return target.covered; });
        if (isHome(open))
            return true;
        // One thing after the other, and every second time what is likely.
        std::ranges::shuffle(open, dice_);
        const std::string here = place();
        const auto likely = std::ranges::find_if(open, soundsLikeWayOut, &Target::name);
        const Target& target =
            likely != open.end() && oneIn(2)
                ? *likely
                : *std::ranges::min_element(open, {}, [&](const Target& each) { return tried[here + each.name]; });
        if (!obeyGuide()) {
            ++tried[here + target.name];
            note("on the way home, tap", target);
            tap(target.at, 0);
        }
        visit_.wait(scene() == battleScene ? 3 : 0.5); // there are battles that nobody can leave
    }
    return false;
}

}
