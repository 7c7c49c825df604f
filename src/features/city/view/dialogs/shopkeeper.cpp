#include "city/view/dialogs/shopkeeper.h"

#include "core/chance.h"
#include "game/game.h"
#include "overlay/model/ui_mgr.h"
#include "scene/figure.h"
#include "scene/sprite.h"
#include "ui/widgets/rich_text.h"

#include <random>

namespace vq
{

namespace
{

Node& addCry(Node& speech, int number)
{
    constexpr float widest = 280, margin = 14;
    constexpr float toLeft = 40; // away from the icons at the screen's edge
    Node& bubble = speech.add<Node>();
    Node& back = bubble.add<Sprite>("bubble").anchor(0.5f, 0).pos(-toLeft, 0);
    bubble.add<Sprite>("bubble_beak").anchor(0.5f, 1).pos(0, 3);
    auto& words =
        bubble.add<QERichText>(TextOptions{.text = fmt::format("Shop_Propaganda_tips{}", number), .color = "brown"});
    words.wrap(widest);
    back.size(words.textSize().width + 2 * margin, words.textSize().height + 2 * margin);
    words.pos(-toLeft, back.size().height / 2);
    return bubble;
}

}

Shopkeeper::Shopkeeper(Game& game) : game_(game)
{
    size(DEF_SIZE).anchor(0.5f, 0).name("shopkeeper").swallowTouch(false).touchMargin(16);
    add<Figure>("model_10004").pos(DEF_SIZE.width / 2, 0).setScale(0.7f);
    onClick([this](const Touch&) { openShop(); });
    // His cries are written once; a city that stands still makes nothing anew.
    Node& speech = add<Node>().name("speech").pos(DEF_SIZE.width / 2, DEF_SIZE.height + 28).opacity(0);
    const std::array cries{&addCry(speech, 1), &addCry(speech, 2), &addCry(speech, 3)};
    const auto choose = [this, cries, chance = std::minstd_rand(anySeed())]() mutable {
        const Node* chosen = whyClosed().empty() ? cries[chance() % cries.size()] : nullptr;
        for (Node* cry : cries)
            cry->visible(cry == chosen);
    };
    speech.run(forever(sequence(call(choose), scaleTo(0, 0.3f), fadeIn(0), ease(Ease::backOut, scaleTo(0.25, 1)),
                                wait(4.55), fadeOut(0.2), wait(10))));
    // The overlay is hidden where a window shows one building or plot of the city: there his cries would disturb.
    game.get<CommunicateUIMgr>().hidden.bind(speech, [&speech](bool hidden) { speech.visible(!hidden); });
}

// What the player is told as long as he can buy nothing.
std::string Shopkeeper::whyClosed() const
{
    constexpr int opensOnDay = 4;
    const int level = std::max(game_.unlocks.getConfigById("MESTERYSTORE").lord_lv, 1);
    if (!game_.unlocks.reaches(Fact::lordLevel, level))
        return tr("lord_lv_tips5", level);
    return game_.unlocks.reaches(Fact::serverDay, opensOnDay) ? "" : tr("unlock_day", opensOnDay);
}

void Shopkeeper::openShop()
{
    if (const std::string why = whyClosed(); !why.empty())
        game_.prompts->showMsg(why);
    else
        game_.routes.goTo("Shop");
}

}
