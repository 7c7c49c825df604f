/*
 * Opens a dialog that lists missing materials with their counts, the diamonds they cost and the
 * gold the step needs. A press on its button goes through spendDiamonds first and then the gold
 * check. After both it raises a signal to which the caller's function is bound, and closes.
 */
#include "ui/windows/buy_missing.h"

#include "ui/icons/icon.h"
#include "ui/look.h"
#include "ui/widgets/cost_row.h"
#include "ui/windows/spend_diamonds.h"

namespace vq
{

namespace
{

// The materials that are missing, and one button with the diamonds for them and the gold for the step.
class SVIPGetItem final : public View
{
public:
    SVIPGetItem(Game& its, MissingItems missing)
        : View(its, "buy_missing", "app.lord.view.SVIPGetItem"), missing_(std::move(missing))
    {
    }

    Signal<> agreed;

    void build() override
    {
        showMissing();
        showPrice("D", missing_.needDiamond);
        showPrice("G", missing_.needGold);
        button("buy").onClicked([this] {
            const auto offer = [this] {
                return Spending{static_cast<int>(missing_.needDiamond), "castle_upgradeImm", missing_.promptKey};
            };
            spendDiamonds(game, offer, *this, [this] { send(); });
        });
        closeWithout(agreed);
    }

private:
    void showMissing()
    {
        constexpr float step = 115;
        Node& row = part<Node>("missing");
        // Centres the row on 0: three items stand at -115, 0 and 115.
        float x = -step * static_cast<float>(missing_.itemData.size() - 1) / 2;
        for (const auto& [id, count] : missing_.itemData) {
            row.add<QEIcons>(QEIcons::Options{.tips = true}).show({.id = id}).pos(x, 0);
            row.add<QELabel>(TextOptions{.color = "red", .face = "bold"}).plain(std::to_string(count)).pos(x, -54);
            x += step;
        }
    }

    void showPrice(const std::string& coin, std::int64_t price)
    {
        QELabel& amount = label(coin).plain(convertNumber(static_cast<double>(price)));
        bindHeld(game, amount, coin,
                 [&amount, price](std::int64_t held) { amount.color(colorOf(held < price ? "lightred" : "white")); });
    }

    void send()
    {
        // Too little gold leads to showWayTo and returns, so the caller's function isn't run.
        if (game.user.getItem("G") < missing_.needGold)
            return showWayTo(game, "G", missing_.needGold);
        agreed.raise();
        closeView();
    }

    MissingItems missing_;
};

}

void buyMissing(Game& game, const MissingItems& missing, Owner& owner, std::function<void()> send)
{
    auto dialog = std::make_unique<SVIPGetItem>(game, missing);
    // Bound before the dialog is moved away, as the pointer is empty after that.
    dialog->agreed.bind(owner, std::move(send));
    openAbove(std::move(dialog));
}

}
