/*
 * Plays the game against a server in the same process, on a clock that moves when the script says
 * so. Waits, taps and drags come down to step(), which takes the server to the new time, lets the
 * player draw a frame, and goes on until the game has no more questions open. Nodes are looked up
 * by name or text from the front to the back and touched through the stage, as a finger would. At
 * pictures, sign-ins and the end, the client's books are compared with what the server says.
 */
#include "tour/visit.h"

#include "app/features.h"
#include "core/chance.h"
#include "game/plot_event.h"
#include "game/price_check.h"
#include "login/model/login_mgr.h"
#include "net/curl_http.h"
#include "places.h"
#include "server/engine/dice.h"
#include "server/engine/server.h"
#include "session/rules/actions.h"
#include "tour/generous_pack.h"
#include "tour/rewording.h"
#include "tour/unsteady_line.h"
#include "ui/widgets/rich_text.h"

#include <ctime>
#include <fstream>

namespace vq
{

namespace
{

constexpr const char* buildPack = "build"; // holds nothing but the configuration
constexpr double frame = 1 / 30.0;
constexpr double stride = 30;     // the player counts as away after a longer frame
constexpr int mostAnswers = 1000; // in one frame

// Ten in the morning in Greenwich, far from midnight wherever the server's day begins.
constexpr double beginning = 1'800'007'200;

// Of two children with the same z the later one comes first, which is why they are reversed before
// the stable sort. Children a, b and c with z 0, 1 and 0 give b, c, a.
std::vector<Node*> visibleFrontToBack(const Node& node)
{
    std::vector<Node*> children;
    for (const auto& child : node.children() | std::views::reverse)
        if (child->visible())
            children.push_back(child.get());
    std::ranges::stable_sort(children, std::greater(), [](const Node* child) { return child->z(); });
    return children;
}

using Fits = FunctionRef<Node*(Node&)>;

// What `fits` makes of the foremost visible node that it makes anything of.
Node* foremost(Node& node, Fits fits)
{
    // A child is tried before what it holds, and all that it holds before the next child. The node
    // that the search starts from isn't tried itself.
    for (Node* child : visibleFrontToBack(node)) {
        if (Node* found = fits(*child))
            return found;
        if (Node* found = foremost(*child, fits))
            return found;
    }
    return nullptr;
}

bool isInSight(const Node& node)
{
    return node.visible() && (node.parent() ? isInSight(*node.parent()) : node.stage() != nullptr);
}

// The names on the way to a node, from the outermost.
std::string whereabouts(const Node& node)
{
    const std::string within = node.parent() ? whereabouts(*node.parent()) : "";
    const auto* view = dynamic_cast<const BaseView*>(&node);
    const std::string& name = view && !view->path().empty() ? view->path() : node.name();
    return name.empty() ? within : within + "/" + name;
}

// Children are asked even if the point lies outside their parent, since they may stick out of it.
const Node* foremostListener(const Node& node, Vec2 at)
{
    for (const Node* child : visibleFrontToBack(node))
        if (const Node* found = foremostListener(*child, at))
            return found;
    return node.takesTouches() && node.containsWorld(at) ? &node : nullptr;
}

std::string whatKeepsTouches(const Node& node, Stage& stage, Vec2 at)
{
    if (stage.touchLocked())
        return "the screen is locked";
    const Node* cover = foremostListener(stage.root(), at);
    return cover && cover != &node ? fmt::format("{} {} lies on it", typeid(*cover).name(), whereabouts(*cover))
                                   : "it is out of sight";
}

// Scrolls if the row isn't there or its middle is outside the list, and then asks for it anew.
// Null means that there is no such row, and find() tries other ways.
ListRow* rowInSight(QEScrollList& list, std::string_view key)
{
    const ListRow* row = list.getItem(key);
    if (!row || !list.containsWorld(row->worldBounds().centre()))
        list.scrollToItem(key);
    return list.getItem(key);
}

}

// Has to be set before a visit is made: the constructor goes by it when it chooses the server's
// amends and whether pictures are left unseen. While it is null, complaints are just reported.
void (*Visit::failTest)(const std::string& why) = nullptr;

Visit::Manner Visit::wishedManner()
{
    const char* wish = std::getenv("TOUR_SERVER");
    if (!wish)
        return Manner::own;
    static const std::map<std::string_view, Manner> manners{
        {"wordy", Manner::wordy}, {"terse", Manner::terse}, {"strict", Manner::strict}};
    require(manners.contains(wish), "TOUR_SERVER is wordy, terse or strict");
    return manners.at(wish);
}

void Visit::complain(const std::string& fault)
{
    report(fault);
    if (failTest)
        failTest(fault);
}

Visit::Visit(Options options)
    : features(allFeatures()), options_(std::move(options)), rewording_(std::make_unique<Rewording>(options_.manner)),
      now_(beginning)
{
    server::loadDice(1);
    loadChance(1);
    server_ = std::make_unique<server::Server>(server::Server::Options{.content = shippedPack(),
                                                                       .updates = releases(),
                                                                       .amends = failTest ? generousPack() : "",
                                                                       .test = true,
                                                                       .time = [this] { return now_.load(); },
                                                                       .accent = rewording_->ofPushes()});
    configure(Value::object());
    device_ = std::make_unique<Device>(Device::Options{.folder = folder_.path(),
                                                       .packs = {shippedPack(), folder_.path() / buildPack},
                                                       .server = fmt::format("http://127.0.0.1:{}/", server_->port()),
                                                       .window = options_.window},
                                       features, std::make_unique<UnsteadyLine>(std::make_unique<CurlHttp>(12)));
    UnsteadyLine::of(*device_).accent = rewording_->ofReplies(*server_);
    onOtherPrice = &complain;
    if (failTest && !options_.onPicture)
        device_->pictures->leaveUnseen();
    device_->clock.set(now_);
    dynamic_cast<DesktopPlatform&>(*device_->platform).covered = options_.covered;
    player_ = std::make_unique<Player>(*device_);
    wait(0.1);
    atEntry_ = onScreen();
}

Visit::Visit(const std::string& account) : Visit(Options())
{
    enter(account);
}

Visit::~Visit()
{
    // An exception must not leave a destructor, so a check that breaks down becomes a complaint.
    if (!guard("check of the books", [this] { checkBooks(); }))
        complain("the books can't be checked");
    // The server's threads write to the device's log.
    player_.reset();
    server_.reset();
}

void Visit::configure(const Value& settings)
{
    // Starts from the shipped file at each call, so what an earlier call has set doesn't last
    // unless it is given again. The later update wins: `settings` can overrule what the options
    // say.
    std::ifstream shipped(shippedPack() / "config.json");
    Value all = Value::parse(shipped);
    all.update({{"SKIP_GUIDE", !options_.firstHour},
                {"MICRO_GUIDE", options_.firstHour},
                {"UPDATE_FROMSERVER", false}}); // a walk that wants an update says so
    all.update(settings);
    folder_.write(fmt::format("{}/config.json", buildPack), all.dump());
    // The constructor calls this before there is a device, which then finds the file in its pack;
    // there is nothing to restart yet.
    if (!player_)
        return;
    game().restart();
    wait(0.1);
}

Views& Visit::views()
{
    return game().scenes.getScene()->views;
}

void Visit::enter(const std::string& account)
{
    if (!game().user.uid().empty()) {
        checkBooks();
        game().restart();
        step(frame);
    }
    account_.reset();
    // Without a name account_ stays empty, and signIn() goes through the login manager instead.
    if (!account.empty()) {
        const Value made = ask("TestAction.prepare", {{"name", account}}).at("info");
        require(made.contains("uid"), fmt::format("the server couldn't prepare the account {}", account));
        account_ = {.uid = made.at("uid"), .pw = made.at("pw"), .reg = 0};
    }
    signIn();
}

Value Visit::ask(const Game& as, const std::string& action, const Value& params)
{
    // UnsteadyLine::ask() goes straight to the real line, past mishaps, accent and queue, and the
    // visit's time stands still meanwhile.
    HttpRequest request{.url = as.network.serverUrl() + "proxy.php?method=" + action,
                        .form = {{"access_token", as.network.token()}}};
    // dump() would put quotes around a text, so texts go as they are. Everything else goes as
    // JSON: the number 5 as 5, a list as [1,2].
    for (const auto& [name, value] : params.items())
        request.form[name] = value.is_string() ? value.get<std::string>() : value.dump();
    const HttpReply reply = UnsteadyLine::of(*device_).ask(request);
    require(reply.ok(), fmt::format("the server doesn't answer {}", action));
    return Value::parse(reply.body);
}

void Visit::checkBooks(Game& of)
{
    if (of.user.uid().empty() || of.over())
        return;
    Value news = Value::object(); // of tasks: the next answer brings them, whoever has asked, and only that one
    const auto load = [&](const Books::Loader& from) {
        Value reply = ask(of, from.action, from.params);
        require(reply.at("msg") == "success", fmt::format("{} is refused: {}", from.action, reply.at("msg").dump()));
        // ask() has gone past the accent, so it is put on here. The made-up request has just the
        // end of a real address, the equals sign and the action.
        if (const auto& accent = UnsteadyLine::of(*device_).accent) // as the game was told it
            reply = Value::parse(accent({.url = "=" + from.action})(reply.dump()));
        Value& info = reply.at("info");
        if (info.is_object() && info.contains("task"))
            news["task"] = info.at("task");
        // For these coins the game's own number takes the place of the server's, or the entry goes
        // if the game has none. So the audit finds no difference in what a strict server hasn't
        // told yet.
        if (from.action == action::enter.name)
            for (const std::string& coin : rewording_->untold(of.network.token())) { // the game can't know better
                Value& purse = info["user_info"]["score"];
                purse.erase(coin);
                if (const std::int64_t* held = of.user.actorInfo.user_info.score.find(coin))
                    purse[coin] = *held;
            }
        return info;
    };
    std::vector<std::string> found;
    // A request or a push may still be on its way. After a late answer the client's clock is some seconds behind, and
    // so is what falls due on both sides.
    for (int round = 0; round < 5; ++round) {
        found = of.books.audit(load);
        // The exchange empties `news`, so that tasks which a round has handed to the game aren't
        // applied again in the next.
        of.network.applyBlocks({.info = std::exchange(news, Value::object())});
        std::erase_if(found, [this](const std::string& line) { return differences_.contains(line); });
        if (found.empty())
            return;
        // The rounds pause for 20, 40, 80, 160 and 320 ms of real time. The first two leave the
        // visit's clock alone, the other three move it by a second each, so a check can take up to
        // three seconds of the visit.
        std::this_thread::sleep_for(std::chrono::milliseconds(20 << round));
        step(round < 2 ? 0 : 1);
    }
    for (const std::string& line : found) {
        // Remembered so that a lasting difference is complained of once and not at each later
        // check.
        differences_.insert(line);
        complain("the books differ in " + line);
    }
}

void Visit::watchMemory()
{
    constexpr std::size_t most = 150 << 20;
    // Once false, hasRoom_ stays false, so the complaint can come in one step at most, the one in
    // which the limit is first passed.
    const bool wasGood = std::exchange(hasRoom_, hasRoom_ && device_->pictures->bytes() <= most);
    // A companion's game has a scene of its own in the same memory.
    if (wasGood && !hasRoom_ && passed.empty())
        complain(fmt::format("the pictures take {} MB", device_->pictures->bytes() >> 20));
}

void Visit::signIn()
{
    Owner choosing;
    game().events.addTaskListener(choosing, PlotEvent::PrePlayStory, [this](const TaskEvent&) {
        if (!options_.firstHour && !game().user.hasSelectLord())
            game().user.initData({{"lord", firstLord}});
    });
    // A device that has been in before may be on its way by itself.
    if (game().user.uid().empty() && account_)
        game().user.login(*account_);
    else if (game().user.uid().empty())
        get<LoginMgr>().login(Platform::LoginType::LOGIN_WITH_NONE);
    // Where no lord has been chosen the wait ends whatever the scene, since in a first hour the
    // script has to make that choice.
    waitFor("the way in", [this] {
        const std::string& scene = game().scenes.getScene()->getSceneId();
        return !game().user.hasSelectLord() || (scene != "LoginScene" && scene != "TransitionScene");
    });
    wait();
    atEntry_ = onScreen();
}

void Visit::comeBack(double secondsAway)
{
    checkBooks();
    game().restart();
    now_ = now_ + secondsAway;
    // step() works out now_ from the device's clock. If that weren't moved as well, the next step
    // would undo the time away.
    device_->clock.set(now_);
    step(frame);
    signIn();
}

void Visit::step(double seconds)
{
    // Patience is in minutes of std::clock(), which counts for the whole process, so earlier
    // visits in the same run use it up too. Zero means no limit.
    require(options_.patience == 0 || std::clock() / CLOCKS_PER_SEC < 60 * options_.patience,
            "the script gets nowhere");
    const double before = now_;
    now_ = device_->clock.now() + seconds;
    // The server catches up when a new whole second begins, with frames of 1/30 about once in
    // thirty steps, and does so before the player's frame.
    if (std::floor(now_) != std::floor(before))
        server_->catchUp();
    player_->step(seconds);
    device_->workers.finish();
    // An answer may lead to the next question. These rounds take no time of the visit, so a whole
    // chain of them ends within one step; a chain longer than mostAnswers rounds is taken for an
    // endless one.
    for (int answers = 0; UnsteadyLine::of(*device_).isAsked(); ++answers) {
        require(answers < mostAnswers, "the game asks again and again");
        player_->step(0);
        device_->workers.finish();
    }
    // heard_ keeps what sent() gave at the last step, so the server has to listen only if that has
    // changed since.
    if (std::exchange(heard_, SocketBase::sent()) != SocketBase::sent())
        server_->hearOut();
    watchMemory();
    passed.raise(seconds);
}

void Visit::wait(double seconds)
{
    // Rounds to whole frames: 0.1 seconds are three of them, and 0.01 seconds none at all.
    for (long frames = std::lround(seconds / frame); frames > 0; --frames)
        step(frame);
}

// Asks before the first frame, so what holds already costs no time. The real pause after a frame
// is in proportion to the time gone: 30 seconds into a wait of 60 it is 0.5 / 100 seconds, or 5
// ms.
void Visit::waitFor(std::string_view what, FunctionRef<bool()> holds, double seconds)
{
    for (double passed = 0; !holds(); passed += frame) {
        require(passed < seconds, fmt::format("waited in vain for {}", what));
        step(frame);
        // Downloads take real time, which grows with the wait so that a busy machine gets there too.
        std::this_thread::sleep_for(std::chrono::duration<double>(std::min(passed / seconds / 100, 0.01)));
    }
}

void Visit::pass(double seconds)
{
    // 100 seconds become steps of 30, 30, 30 and 10.
    for (; seconds > 0; seconds -= stride)
        step(std::min(seconds, stride));
}

Node* Visit::find(std::string_view path)
{
    Node* within = &game().stage.root();
    // Goes down the path name by name. The first name may also be the id of a control; within a
    // list a name is tried as the key of a row before it is looked for among the nodes. An empty
    // path gives the root, and the first name that isn't found ends the search with null.
    for (std::size_t from = 0; within && from < path.size();) {
        const std::string_view name = path.substr(from, path.find('/', from) - from);
        const Controls::Control* control = from == 0 ? game().controls.getControlById(name) : nullptr;
        auto* list = dynamic_cast<QEScrollList*>(within);
        if (Node* row = list ? rowInSight(*list, name) : nullptr)
            within = row;
        else if (control && control->ctrl && isInSight(*control->ctrl))
            within = control->ctrl.get();
        else
            within = foremost(*within, [&](Node& node) { return node.name() == name ? &node : nullptr; });
        from += name.size() + 1;
    }
    return within;
}

Node& Visit::part(std::string_view path)
{
    Node* found = find(path);
    require(found != nullptr, fmt::format("there is no {} in sight", path));
    return *found;
}

Node* Visit::findText(std::string_view keyOrText, std::string_view within)
{
    const std::string text = device_->language.tryGet(keyOrText, {});
    // What a rich text shows may differ from its source, so the wanted words are put through one
    // as well before they are compared. A match has to be the whole text.
    const std::string words = QERichText({.text = std::string(keyOrText)}).text();
    return foremost(part(within), [&](Node& node) {
        const auto* label = dynamic_cast<const Label*>(&node);
        const auto* rich = dynamic_cast<const RichText*>(&node);
        return (label && label->text() == text) || (rich && rich->text() == words) ? &node : nullptr;
    });
}

void Visit::tap(const Node& node, double thenWait)
{
    const Size& size = node.size();
    const Vec2 at = size.width > 0 ? node.worldOf({size.width / 2, size.height / 2}) : node.worldBounds().centre();
    // The window with what he has just been given may lie there: he closes it first.
    while (const Node* cover = foremostListener(game().stage.root(), at)) {
        if (whereabouts(*cover).find("GainRewardView/") == std::string::npos)
            break;
        back();
    }
    // Something in front of the node's children that feels the finger and lets it through. It leaves no trace.
    bool reached = false;
    const Weak<Node> feeler(
        &const_cast<Node&>(node).addChild(std::make_unique<Node>(), std::numeric_limits<int>::max()));
    // The handler notes the touch and returns false, so that the finger goes on to the node as if
    // nothing lay before it.
    feeler->size(2, 2).pos(node.fromWorld(at)).onTouch([&](Touch&) { return !(reached = true); });
    game().stage.touchBegan(0, at);
    if (!feeler || !feeler->stage())
        reached = true; // it went as soon as the finger touched it
    else
        feeler->removeNow();
    // Cancelled, not ended, so that whatever the finger has met instead isn't pressed, and no
    // finger stays down after the failure.
    if (!reached)
        game().stage.touchCancelled(0);
    require(reached,
            fmt::format("{} can't be tapped: {}", whereabouts(node), whatKeepsTouches(node, game().stage, at)));
    game().stage.touchEnded(0, at);
    wait(thenWait);
}

// Unlike tap(), this doesn't check what the finger meets.
void Visit::tapAt(Vec2 world, double thenWait)
{
    game().stage.touchBegan(0, world);
    game().stage.touchEnded(0, world);
    wait(thenWait);
}

void Visit::tapText(std::string_view keyOrText, double thenWait)
{
    const Node* label = findText(keyOrText);
    require(label != nullptr, fmt::format("nothing in sight says {}", keyOrText));
    tap(*label, thenWait);
}

void Visit::tapTab(std::string_view keyOrText, std::string_view bar)
{
    const Node* label = findText(keyOrText, bar);
    require(label != nullptr, fmt::format("there is no tab {}", keyOrText));
    // Scrolls every scroll view around the label, since a tab outside its strip couldn't be
    // reached by the finger.
    for (Node* strip = label->parent(); strip; strip = strip->parent())
        if (auto* scrolls = dynamic_cast<UIScrollView*>(strip))
            scrolls->scrollToNode(*label);
    tap(*label);
}

void Visit::drag(Vec2 from, Vec2 to, double seconds)
{
    constexpr int finger = 0;
    const long frames = std::max(1L, std::lround(seconds / frame));
    game().stage.touchBegan(finger, from);
    // A drag of 0.1 seconds moves to one third, two thirds and the whole of the way, a frame
    // apart. If both ends are the same, the finger rests for that time without a move, as in a
    // long press.
    for (long done = 1; done <= frames; ++done) {
        step(frame);
        if (from != to)
            game().stage.touchMoved(finger,
                                    from + (to - from) * (static_cast<float>(done) / static_cast<float>(frames)));
    }
    game().stage.touchEnded(finger, to);
    wait();
}

void Visit::back()
{
    game().stage.key("back");
    wait();
}

BaseView& Visit::open(const std::string& path, const ViewArgs& args)
{
    // Held weakly, because the view may close while the frames pass; the script then fails here
    // and gets no dead reference.
    const Weak<BaseView> view = views().open(path, args);
    wait();
    require(bool(view), fmt::format("the view {} isn't open", path));
    return *view;
}

// However it came there: views, boxes, toasts, cards.
std::vector<Weak<Node>> Visit::onScreen()
{
    std::vector<Weak<Node>> nodes;
    BaseScene& scene = *game().scenes.getScene();
    for (const Node* parent : std::array<Node*, 3>{&game().stage.root(), &scene, &scene.getUILayer()})
        for (const auto& child : parent->children())
            nodes.emplace_back(child.get());
    return nodes;
}

void Visit::tidy()
{
    const auto wasThere = [this](const Node* node) {
        return std::ranges::any_of(atEntry_, [&](const Weak<Node>& old) { return old == node; });
    };
    // In another scene atEntry_ would know none of the nodes, and the scene itself would be
    // cleared away as a leftover.
    require(wasThere(game().scenes.getScene()), "only the scene that the player came into can be tidied");
    for (const Weak<Node>& node : onScreen()) {
        // Closing one node may have taken others of the list with it, so each is looked at again.
        if (!node || wasThere(node.get()))
            continue;
        auto* view = dynamic_cast<BaseView*>(node.get());
        // A view that is registered under its path is closed by those who keep the register;
        // boxes, toasts and the like are just taken off the stage.
        if (view && views().get(view->path()) == view)
            views().close(*view);
        else
            node->removeNow();
    }
    wait(0.1);
}

void Visit::picture(const std::string& name)
{
    if (options_.onPicture)
        options_.onPicture(*this, name);
    checkBooks();
}

void Visit::stop(const std::string& name, FunctionRef<void(Game&)> show, double seconds)
{
    // A plus sign means that the stop builds on what the last one left on the screen. It is cut
    // from the picture's name, as `goesOn` counts as 1 in substr(): "+shop" becomes "shop".
    const bool goesOn = name.starts_with('+');
    if (!goesOn)
        tidy();
    show(game());
    wait(seconds);
    picture(name.substr(goesOn));
}

}
