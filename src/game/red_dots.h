#pragma once

#include "core/bindable_array.h"
#include "core/enums.h"
#include "core/observable.h"
#include "core/value.h"

#include <array>
#include <functional>
#include <map>
#include <string>
#include <vector>

namespace vq
{

class Game;

// What a red dot follows. Any change there makes its condition worth asking again.
class RedDotWatch
{
public:
    RedDotWatch(Game& game, Owner& owner, std::function<void()> changed)
        : game_(game), owner_(owner), changed_(std::move(changed))
    {
    }

    template <class T>
    RedDotWatch& on(const Observable<T>& value)
    {
        value.bindWrites(owner_, [changed = changed_](const auto&) { changed(); });
        return *this;
    }
    template <class V, class K>
    RedDotWatch& on(const BindableArray<V, K>& set)
    {
        set.bindUpdate(owner_, [changed = changed_](const K&, const V&) { changed(); });
        return *this;
    }
    // An event of the game, by name.
    RedDotWatch& on(const std::string& event);

private:
    Game& game_;
    Owner& owner_;
    std::function<void()> changed_;
};

// Something that may wait for the player. A feature adds its rows when it registers, and needs nothing else:
//
//     features.redDots.push_back({RedDot::MAIL, "", [](Game& game) { return game.get<MailMgr>().unread(); },
//                                 [](Game& game, RedDotWatch& watch) { watch.on(game.get<MailMgr>().letters); }});
//
// Most ids stand for several things, each under a name of its own (`extId`). A row answers for one of them, or, without
// a name, for any number: then its condition returns a map from name to state.
struct RedDotRow {
    RedDot id;
    std::string extId;
    std::function<Value(Game&)> condition; // true, 1 and "1" light the dot, as the server's data has it
    std::function<void(Game&, RedDotWatch&)> watch;
};

// Where something waits for the player. Every dot is dark until he first enters the city; from then on it
// follows what its row watches.
class RedDots : public Owner
{
public:
    explicit RedDots(Game& game);

    // To look at or to bind to: one thing under an id, or the whole id, which is lit while any of its things is.
    const Observable<bool>& state(RedDot id, const std::string& extId = {});

    // Asks the rows whose data has changed since the last frame, each once.
    void update();

private:
    struct Row {
        const RedDotRow& row;
        bool due = false;
        Value answer; // the last one
    };
    struct Dot {
        Observable<bool> lit{false};
        std::map<std::string, Observable<bool>> parts;
    };

    void begin();
    void ask(Row& row);
    Dot& dot(RedDot id) { return dots_[static_cast<std::size_t>(id)]; }

    Game& game_;
    std::vector<Row> rows_;
    std::vector<Row*> due_;
    std::array<Dot, wordsOf(RedDot()).size()> dots_;
};

}
