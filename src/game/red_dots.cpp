/*
 * Keeps the red dots in step with the data that their rows watch. When the player enters the city,
 * begin() sets up the rows and asks for a first answer from each. Later changes only queue a row
 * in due_; update() then asks it and writes the answer to the dots.
 */
#include "game/red_dots.h"

#include "game/game.h"
#include "game/plot_event.h"

#include <algorithm>

namespace vq
{

namespace
{

// The ids that stand for one thing only.
constexpr bool isSingle(RedDot id)
{
    switch (id) {
    case RedDot::LORD_SKL_ATV:
    case RedDot::LORD_SKL_UP:
    case RedDot::REWARD_RES:
    case RedDot::ARENA_ADMIRED:
    case RedDot::CROSS_ARENA_ADMIRED:
        return true;
    default:
        return false;
    }
}

void requireKind(RedDot id, bool single)
{
    if (single != isSingle(id))
        throw Error(fmt::format("the red dot {} stands for {}", wordsOf(id)[static_cast<std::size_t>(id)],
                                isSingle(id) ? "one thing" : "several things, by name"));
}

bool isLit(const Value& state)
{
    return state == true || state == 1 || state == "1";
}

// Only a change is worth telling.
void light(Observable<bool>& dot, bool lit)
{
    if (dot != lit)
        dot = lit;
}

}

RedDotWatch& RedDotWatch::on(const std::string& event)
{
    game_.events.addTaskListener(owner_, event, [changed = changed_](const TaskEvent&) { changed(); });
    return *this;
}

RedDots::RedDots(Game& game) : game_(game)
{
    if (game.device.config.OPEN_RED_DOT)
        game.events.addTaskListener(*this, PlotEvent::EnterCity, [this](const TaskEvent& event) {
            event.removeMe();
            begin();
        });
}

const Observable<bool>& RedDots::state(RedDot id, const std::string& extId)
{
    if (extId.empty())
        return dot(id).lit;
    requireKind(id, false);
    // An unknown name gets a dark dot here, so one can bind to it before any row has answered.
    return dot(id).parts[extId];
}

void RedDots::begin()
{
    for (const RedDotRow& row : game_.device.features.redDots)
        rows_.push_back({row});
    // A loop of its own: due_ and the watches keep the addresses of rows, which would move while
    // rows_ still grows.
    for (Row& row : rows_) {
        auto changed = [this, &row] {
            if (!std::exchange(row.due, true))
                due_.push_back(&row);
        };
        changed();
        RedDotWatch watch(game_, *this, changed);
        guard("red dot", [&] { row.row.watch(game_, watch); });
    }
}

void RedDots::update()
{
    for (Row* row : std::exchange(due_, {})) {
        // Cleared before the question, so a change during it queues the row for the next update.
        row->due = false;
        guard("red dot", [&] { ask(*row); });
    }
}

void RedDots::ask(Row& row)
{
    const auto& [id, extId, condition, watch] = row.row;
    Dot& dot = this->dot(id);
    Value answer = condition(game_);
    // No answer counts as an empty map, which puts out all that this row lit before.
    if (answer.is_null() && extId.empty() && !isSingle(id))
        answer = Value::object();
    requireKind(id, extId.empty() && !answer.is_object());
    if (isSingle(id))
        return light(dot.lit, isLit(answer));

    if (!extId.empty())
        answer = {{extId, answer}};
    // After {a: 1, b: 1}, the answer {b: 1} darkens a. Names that only other rows answer for stay
    // as they are.
    for (const auto& [name, state] : row.answer.items())
        if (!answer.contains(name))
            light(dot.parts[name], false);
    for (const auto& [name, state] : answer.items())
        light(dot.parts[name], isLit(state));
    row.answer = std::move(answer);
    // Looks at the parts of all rows under this id, not just this one's.
    light(dot.lit, std::ranges::any_of(dot.parts, [](const auto& part) { return part.second.get(); }));
}

}
