#pragma once

#include "bag/rules/items.h"
#include "scene/node.h"

namespace vq
{

class Game;

// Hears how much the player has of an item or a currency, now and after every change.
void bindHeld(Game& game, Owner& owner, const std::string& id, std::function<void(std::int64_t held)> handler);

// Shows the player where he gets more of something that he needs so much of. `access` goes along to the window of the
// ways to get an item, which brings him back afterwards.
void showWayTo(Game& game, const std::string& id, std::int64_t need, const Value& access = Value::object());

// For a tap: whether the player can pay. If not, he is told what is short, and a moment later shown the way to more.
bool checkPrice(Node& asker, Game& game, const Items& price, const Value& access = Value::object());

// What something costs: an icon for each thing, with what the player holds and what he needs below it. What is short
// is red, and a tap on it leads to more; a tap on anything else tells about it.
class CostRow : public Node
{
public:
    struct Options {
        float icon = 60;
        bool dark = false; // the ground that it stands on

        static void fields(auto& f)
        {
            f("icon", &Options::icon);
            f("dark", &Options::dark);
        }
    };
    explicit CostRow(const Options& options) : options_(options) {}

    // Currencies stand last. Each icon is named by its id.
    void show(Game& game, const Items& price, const Value& access = Value::object());

protected:
    void onResize() override;

private:
    void addCell(Game& game, const std::string& id, std::int64_t need, const Value& access);

    Options options_;
};

}
