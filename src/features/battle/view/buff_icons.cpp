/*
 * Counts the stacks of each buff for each team and shows one icon for every buff whose highest
 * count is above zero. A change of stacks or a team's leaving alters the counts first and then
 * refreshes the buffs concerned, which adds, relabels or removes icons and closes up the column.
 * An icon's node name is its buff id, so the children themselves are the list of what is shown.
 */
#include "battle/view/buff_icons.h"

#include "game/device.h"
#include "ui/tips/tips.h"

namespace vq
{

namespace
{

constexpr float iconStep = 42;

struct BuffWords {
    static constexpr auto table = "skill_buff";

    std::string name, describe;
    static void fields(auto& f)
    {
        f("name", &BuffWords::name);
        f("describe", &BuffWords::describe);
    }
};

void explain(QEIconTips& tips, const BuffWords& buff)
{
    tips.title(buff.name);
    tips.text(buff.describe);
}

}

int BuffIconColumn::getBuffMaxLevel(const std::string& buffId) const
{
    // Teams are compared, not added up: 2 stacks on one and 3 on another give 3. A buff that
    // nobody has gives 0.
    int most = 0;
    if (const auto teams = stacks_.find(buffId); teams != stacks_.end())
        for (const auto& [team, count] : teams->second)
            most = std::max(most, count);
    return most;
}

void BuffIconColumn::change(const sim::BattleTeam& team, const std::string& buffId, int stacks)
{
    int& count = stacks_[buffId][&team];
    // Taking more than there is leaves no debt: 1 and -3 make 0, and a later +1 makes 1.
    count = std::max(count + stacks, 0);
    refresh(buffId);
}

void BuffIconColumn::forget(const sim::BattleTeam& team)
{
    // Only entries of the inner maps go. The refresh looks buffs up without adding any, so this
    // loop stays valid.
    for (auto& [buffId, teams] : stacks_)
        if (teams.erase(&team))
            refresh(buffId);
}

void BuffIconColumn::refresh(const std::string& buffId)
{
    const int most = getBuffMaxLevel(buffId);
    Node* icon = child(buffId);
    if (most > 0)
        static_cast<QELabel&>(*(icon ? icon : &addIcon(buffId))->child("stacks"))
            .plain(std::to_string(most))
            .visible(most > 1);
    else if (icon)
        icon->removeNow();
    // With a room of 200, four icons stand 42 apart and five 40 apart. The 1 keeps the divisor
    // from zero once the last icon has gone.
    const float apart = std::min(iconStep, room_ / static_cast<float>(std::max<std::size_t>(children().size(), 1)));
    float y = 0;
    for (const auto& each : children())
        each->run(moveTo(0.15, {0, std::exchange(y, y - apart)}), 1);
}

Node& BuffIconColumn::addIcon(const std::string& buffId)
{
    const float y = -std::min(iconStep * static_cast<float>(children().size()), room_);
    Node& icon = add<Sprite>("buff_" + buffId).name(buffId).pos(0, y).setScale(0);
    icon.run(ease(Ease::backOut, scaleTo(0.2, 1)));
    icon.add<QELabel>(TextOptions{.size = "qe_16", .face = "bold", .outline = "darkbrown"}).name("stacks").pos(32, 6);
    icon.onTouch([this, &icon, buffId](Touch& touch) {
        // An unmoved finger first takes away the tip that is still up, so two are never open from
        // this column.
        if (!touch.moved() && tips_)
            tips_->removeSelf();
        if (const BuffWords* words = Device::current().tables.get<BuffWords>().find(buffId); words && touch.began())
            tips_ = showTips(icon, *words);
        return true;
    });
    return icon;
}

}
