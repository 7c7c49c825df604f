/*
 * Plays the game against a server whose replies are altered on their way, by a function hung into
 * the mishap hook of the line. The first test lies at random in replies other than the sign-in's,
 * opens some windows, then takes the hook away and demands that a restart leads back to the city.
 * The second only changes the wording, and so asks for more: no route may log a new fault or end
 * the game. Both restart the game after setting the hook, so that it loads its state through the
 * altered replies.
 */
#include "login/model/login_mgr.h"
#include "tour/another_hand.h"
#include "tour/unsteady_line.h"
#include "tour/visit.h"

#include <gtest/gtest.h>

#include <random>

namespace vq
{
namespace
{

// Retells what a server says with other types, numbers out of all range, nonsense and gaps.
class Liar
{
public:
    // One that keeps to the types is believed for longer, and so gets further.
    explicit Liar(unsigned seed) : dice_(seed), keepsTypes_(seed % 3 != 0) {}

    std::string retell(const std::string& body)
    {
        Value reply = Value::parse(body);
        // The dice are cast here only for a liar that breaks types; between includes both ends, so
        // one reply in 31 is cut in half.
        if (!keepsTypes_ && between(0, 30) == 0)
            return body.substr(0, body.size() / 2);
        // The pointers are gathered before the first lie, and one may be drawn twice. With 150
        // places there are 1 + 150 / 60 = 3 lies.
        std::vector<Value::json_pointer> places;
        collect(reply["info"], Value::json_pointer("/info"), places);
        for (std::size_t lies = 1 + places.size() / 60; lies > 0 && !places.empty(); --lies)
            lieAt(reply, places[between(0, places.size() - 1)]);
        // The old value isn't passed along, so even a liar that keeps types may put a list or a
        // text here.
        if (between(0, 8) == 0)
            reply["time"] = nonsense();
        return reply.dump();
    }

private:
    std::size_t between(std::size_t least, std::size_t most)
    {
        return std::uniform_int_distribution<std::size_t>(least, most)(dice_);
    }

    static void collect(const Value& value, const Value::json_pointer& at, std::vector<Value::json_pointer>& found)
    {
        // Keeps the root out of the choice, so that a lie changes something within the payload and
        // never replaces it whole.
        if (at.back() != "info")
            found.push_back(at);
        // Containers are listed as well as their contents, so one lie can take a whole branch
        // away.
        if (value.is_structured())
            for (const auto& [key, child] : value.items())
                collect(child, at / key, found);
    }

    // An earlier lie may have taken the place away.
    void lieAt(Value& reply, const Value::json_pointer& place)
    {
        if (!reply.contains(place))
            return;
        // Only members of an object are dropped, one time in five. An array element is replaced
        // where it stands, which keeps the indexes of its neighbours valid for later lies.
        Value& parent = reply[place.parent_pointer()];
        if (parent.is_object() && between(0, 4) == 0)
            parent.erase(place.back());
        else
            reply[place] = nonsense(keepsTypes_ ? &reply[place] : nullptr);
    }

    Value nonsense(const Value* inPlaceOf = nullptr)
    {
        static const Value all[] = {nullptr,
                                    true,
                                    0,
                                    -1,
                                    2147483647,
                                    std::numeric_limits<std::int64_t>::max(),
                                    std::numeric_limits<std::int64_t>::min(),
                                    1e300,
                                    0.5,
                                    "",
                                    "-7",
                                    "99999999999999999999",
                                    "<color=red>{1}</b>",
                                    "../../x",
                                    std::string(100000, 'W'),
                                    Value::array(),
                                    Value::object(),
                                    Value::parse("[[[[[[[[[[1]]]]]]]]]]"),
                                    Value::parse(R"({"": {"": [null]}, "-1": {"lv": -1}, "99999": 3})")};
        // Draws until the kind fits: a number becomes another number or null, a list or object
        // either of these two, anything else null, true or a text. So 12 may turn into -1 but not
        // into "-7". The table must hold a match for each kind, or this would never end.
        for (;;)
            if (const Value& one = all[between(0, std::size(all) - 1)];
                !inPlaceOf || one.is_null() || one.is_number() == inPlaceOf->is_number())
                if (!inPlaceOf || one.is_structured() == inPlaceOf->is_structured())
                    return one;
    }

    std::mt19937 dice_;
    // False for every third seed: of the usual 0 to 5, these are 0 and 3.
    bool keepsTypes_;
};

// A few of the windows, wherever he stands.
void lookAround(Visit& visit)
{
    for (const char* button : {"btn_menu_lord", "btn_bag", "btn_task", "btn_set"}) {
        if (const Node* found = visit.find(button))
            visit.tapAt(found->worldBounds().centre()); // whatever lies on it
        visit.wait(0.3);
        visit.views().closeAll();
    }
}

// ODD_SEEDS=300 is a longer run.
TEST(OddServer, breaksNothingThatASoundOneCannotMend)
{
    Visit visit;
    visit.enter();
    UnsteadyLine& line = UnsteadyLine::of(visit.device());
    const char* wish = std::getenv("ODD_SEEDS");
    // A longer run starts beyond the usual seeds: 300 gives 1000 to 1299.
    const unsigned first = wish ? 1000 : 0;
    for (unsigned seed = first; seed < first + (wish ? std::atoi(wish) : 6); ++seed) {
        SCOPED_TRACE(seed);
        Liar liar(seed);
        // Holds the liar by reference, so it must be taken off the line before the round ends.
        line.mishap = [&](const HttpRequest& request) {
            // Without these he wouldn't get far enough to hear more.
            const bool isSignIn = request.url.find("IndexAction.index") != request.url.npos;
            return isSignIn
                       ? UnsteadyLine::Mishap()
                       : UnsteadyLine::Mishap{.retold = [&](const std::string& body) { return liar.retell(body); }};
        };
        visit.game().restart();
        visit.wait(0.2);
        visit.get<LoginMgr>().login(Platform::LoginType::LOGIN_WITH_NONE);
        visit.wait(2);
        lookAround(visit);
        line.mishap = nullptr;
        visit.game().restart();
        visit.wait(0.1);
        visit.comeBack();
        // Faults logged during the lies don't count; what matters is that none of the damage
        // outlasts a restart.
        ASSERT_EQ(visit.game().scenes.getScene()->getSceneId(), User::cityScene);
    }
}

TEST(OddServer, mayUseOtherWordsForTheSame)
{
    for (const auto manner : {AnotherHand::Manner::wordy, AnotherHand::Manner::terse}) {
        SCOPED_TRACE(int(manner));
        Visit visit("lord60");
        const AnotherHand other(visit, manner);
        UnsteadyLine::of(visit.device()).mishap = [&](const HttpRequest& request) {
            return UnsteadyLine::Mishap{.retold = other.retelling(request)};
        };
        visit.game().restart();
        visit.wait(0.1);
        visit.comeBack();
        // Counted only now, so that what signing in has logged is left out.
        const int faults = visit.device().log.faults();
        for (const auto& [key, route] : visit.device().tables.get<Route>()) {
            const int before = visit.device().log.faults();
            visit.game().routes.goTo(key);
            visit.wait(0.5);
            visit.views().closeAll();
            // Brings him back before the next route, so that each starts from the city; faults on
            // the way back count for the route just taken.
            if (visit.game().scenes.getScene()->getSceneId() != User::cityScene) {
                visit.game().user.enterCityScene();
                visit.wait(2);
            }
            EXPECT_EQ(visit.device().log.faults(), before) << key;
            ASSERT_FALSE(visit.game().over()) << key;
        }
        EXPECT_EQ(visit.device().log.faults(), faults);
    }
}

}
}
