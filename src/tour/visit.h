#pragma once

#include "app/player.h"
#include "temp_folder.h"

#include <atomic>

namespace vq
{

namespace server
{
class Server;
}
class Rewording;

// A whole game against a real server in this process, played by a script: for the tour, for tests and for measurements.
//
//     Visit visit("lord60");
//     visit.tap("btn_bag");
//     visit.tapTab("word_other");
//     visit.tap("goods/PW1");
//     visit.picture("packs");
//
// Whatever he does, the books must agree and the pictures find room in a phone's memory. Time is the script's. Both
// sides share one clock, which stands still while the server answers or a picture loads, so a visit goes the same way
// on every machine. A step that can't be done throws.
class Visit
{
public:
    // How the server puts what it says: as ours does, or in other words (Rewording). TOUR_SERVER=wordy, terse or strict
    // makes all visits so.
    enum class Manner { own, wordy, terse, strict };
    static Manner wishedManner();

    struct Options {
        Window::Options window{.hidden = true};
        Insets covered; // pixels at the edges of the screen, by notches and round corners
        std::function<void(Visit&, const std::string& name)> onPicture; // none: nobody wants them
        bool firstHour = false; // with the opening, the siege and both guides; otherwise the game leaves him alone
        Manner manner = wishedManner();
        int patience = 0; // minutes of processor time after which a script that gets nowhere is given up; 0: never
    };

    static constexpr int firstLord = 1001; // whom a newcomer is given

    // How a test program fails the running test; elsewhere none. Its visits unpack no pictures, unless they take some.
    static void (*failTest)(const std::string& why);
    // Writes a fault to the log, and fails the test.
    static void complain(const std::string& fault);

    // Stands at the sign-in.
    explicit Visit(Options options);
    // Comes in as an account that the server prepares under this name; without a name as a new guest.
    explicit Visit(const std::string& account = {});
    ~Visit();

    Features features; // a script may add views of its own
    Device& device() { return *device_; }
    Game& game() { return player_->game(); }
    template <class M>
    M& get()
    {
        return game().get<M>();
    }
    Views& views();
    server::Server& server() { return *server_; }
    // What lies here is handed out by the resource server.
    std::filesystem::path releases() const { return folder_ / "releases"; }

    // ---- Coming and going

    // Each time as a new account of that kind. A new guest is given the first lord, and comes straight to his city.
    void enter(const std::string& account = {});
    // Starts anew, at the sign-in of a build with these settings: {{"DEBUG", 1}}.
    void configure(const Value& settings);
    // Ends the game, starts a new one so many seconds later, and comes in as the same player.
    void comeBack(double secondsAway = 0);

    // ---- Time

    // What windows take to open and answers to show.
    static constexpr double moment = 0.8;
    void wait(double seconds = moment);
    // Throws when it hasn't come about in so many seconds.
    void waitFor(std::string_view what, FunctionRef<bool()> holds, double seconds = 30);
    // Hours or days, in long strides; the player stays.
    void pass(double seconds);
    // So many seconds have just passed: for whoever plays beside him.
    Signal<double> passed;

    // ---- Touches. Each is real and is followed by a wait. A tap on something that can't be reached throws; tapAt
    // takes whatever lies there.

    // What is in sight under this name, the foremost first: a part of a layout, a control id, or the key of a list's
    // row, which is scrolled into sight. "goods/PW1/sell" looks for each within the one before.
    Node* find(std::string_view path);
    Node& part(std::string_view path);
    template <class Widget>
    Widget& part(std::string_view path)
    {
        return dynamic_cast<Widget&>(part(path));
    }
    // The label, rich text or toast in sight that says this text, or the text of this key.
    Node* findText(std::string_view keyOrText, std::string_view within = {});

    void tap(std::string_view path, double thenWait = moment) { tap(part(path), thenWait); }
    void tap(const Node& node, double thenWait = moment);
    void tapAt(Vec2 world, double thenWait = moment);
    void tapText(std::string_view keyOrText, double thenWait = moment);
    void tapTab(std::string_view keyOrText, std::string_view bar = "tabs");
    // Down at one place, over to another in so many seconds, and up. A long press stays where it is.
    void drag(Vec2 from, Vec2 to, double seconds = 0.4);
    // The phone's back key.
    void back();

    // ---- Short cuts, for what no tap leads to

    BaseView& open(const std::string& path, const ViewArgs& args = {});
    // Takes away all that has come on the screen since the player entered.
    void tidy();

    // ---- The books

    // Loads the account again, and reports every field in which the client's records differ from it. Each picture does
    // this, and so does the end of a visit.
    void checkBooks() { checkBooks(game()); }
    void checkBooks(Game& of);
    // Asks the server past the client, as the player who is in. Gives the whole reply.
    Value ask(const std::string& action, const Value& params = Value::object()) { return ask(game(), action, params); }
    Value ask(const Game& as, const std::string& action, const Value& params);

    // ---- The tour

    void picture(const std::string& name);
    // One thing by itself: tidies up, shows it, waits and takes the picture. A name that begins with "+" goes on where
    // the last one was.
    void stop(const std::string& name, FunctionRef<void(Game&)> show, double seconds = moment);

private:
    void signIn();
    void step(double seconds);
    void watchMemory();
    std::vector<Weak<Node>> onScreen();

    Options options_;
    TempFolder folder_;
    const std::unique_ptr<Rewording> rewording_;
    std::atomic<double> now_;
    std::unique_ptr<server::Server> server_;
    std::unique_ptr<Device> device_;
    std::unique_ptr<Player> player_;
    std::optional<LoginData> account_; // none for the device's own guest
    std::vector<Weak<Node>> atEntry_;
    int heard_ = 0;                     // so many messages by sockets
    std::set<std::string> differences_; // each is reported once
    bool hasRoom_ = true;               // no scene has held more pictures yet than a phone has memory for
};

}
