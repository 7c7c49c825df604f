/*
 * Shows the loading screen: a swaying picture in one of three looks, a progress bar, and a tip
 * that changes every five seconds. build adds the overlay "life", which setLook later shows or
 * hides, so it has to run before show.
 */
#include "ui/windows/transition_view.h"

#include "core/chance.h"
#include "ui/named.h"
#include "ui/windows/transition_back.h"

#include <random>

namespace vq
{

namespace
{

constexpr int tips = 15, noTip = 11; // there is none of this number
constexpr double tipTime = 5;
constexpr double swayTime = 6; // the eye comes nearer to the picture, and goes back
constexpr float nearest = 1.06f;
constexpr const char* warScene = "GuildWarScene";
constexpr std::array lessonTasks{"MQ_40", "MQ_80"};

}

void TransitionView::build()
{
    Sprite& back = picture("back");
    Node& life = back.add<TransitionSpineBg>().name("life").anchor(0, 0);
    // As a child of the picture the overlay sways with it, and this scale fits its own width to
    // the picture's.
    life.setScale(back.size().width / life.size().width);
    back.run(forever(sequence(ease(Ease::sineOut, scaleTo(swayTime, nearest)), scaleTo(swayTime, 1))));
    updatePercent(0);
    tip_ = anyFrom(0, tips - 1);
    showTip();
    schedule([this] { showTip(); }, tipTime);
}

void TransitionView::show(const ViewArgs& args)
{
    // The war comes first, so a new player gets its picture there and not the lesson.
    setLook(args.as<std::string>() == warScene ? Look::siege : needsLesson() ? Look::lesson : Look::field);
}

bool TransitionView::needsLesson() const
{
    const auto& facts = game.device.features.facts;
    const auto isMainTask = facts.find(Fact::mainTask);
    // Without the fact there is no lesson; with it, one of the tasks above 0 is enough.
    return isMainTask != facts.end() &&
           std::ranges::any_of(lessonTasks, [&](const char* task) { return isMainTask->second(game, task) > 0; });
}

void TransitionView::setLook(Look look)
{
    // These stand in the order of Look, whose value is the index, so both have to change together.
    static constexpr std::array pictures{"loading_back", "loading_siege", "loading_lesson"};
    Sprite& back = picture("back");
    // The size is kept and set again, so that each picture covers the same area whatever its own
    // size.
    const Size covering = back.size();
    back.picture(pictures[static_cast<std::size_t>(look)]).size(covering);
    part<Node>("life").visible(look == Look::field);
    part<Node>("lesson").visible(look == Look::lesson);
}

void TransitionView::updatePercent(float part)
{
    Node& fill = picture("fill");
    // The margin is the same on both sides: in a parent 600 wide with the fill at 10, whole is
    // 580. Half of that is 290, which puts the knob and the runner at 300.
    const float whole = fill.parent()->size().width - 2 * fill.pos().x;
    fill.size(whole * std::clamp(part, 0.0f, 1.0f), fill.size().height);
    for (const char* follower : {"knob", "runner"})
        Parts::part<Node>(follower).pos(fill.pos().x + fill.size().width, Parts::part<Node>(follower).pos().y);
}

// Another one each time, so that a long wait has something to read.
void TransitionView::showTip()
{
    // Counts from 1 to 15 and then begins at 1 again. After 10 comes 11, which is passed over, so
    // 12 is shown.
    do
        tip_ = tip_ % tips + 1;
    while (tip_ == noTip);
    label("tip").plain(named("word_tips", tr(fmt::format("loding_tips{}", tip_))));
}

}
