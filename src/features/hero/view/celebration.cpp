/*
 * Stages what a hero has gained from one step. celebrate() picks one of three shows by comparing
 * the hero before and after: a rise in rank, a new star, or items put on. The first two lay a veil
 * over the window that holds off touches and tells the gains when its time is up, while items snap
 * in as the words already start. The words hang on one named node of the panel, so removing that
 * node stops those still to come.
 */
#include "hero/view/celebration.h"

#include "core/levels.h"
#include "hero/rules/ranks.h"
#include "hero/view/look.h"
#include "scene/particles.h"
#include "sim/tables.h"

namespace vq
{

namespace
{

constexpr int aboveAll = 20;
constexpr double wordStep = 0.5;

// The shares of a skill's effect on his own side that have grown with it.
void addSkillGains(std::vector<std::string>& words, Tables& tables, const std::string& skill, int from, int to)
{
    const auto& rows = tables.get<sim::SkillRow>("skill");
    // A skill without a row at either level, or without an effect on his own side, adds no words.
    const auto was = findRow(rows, skill, from), is = findRow(rows, skill, to);
    if (!was || !is || !was->effectSelf || !is->effectSelf)
        return;
    // Called once for each field of the effect. Fields that aren't a double are dropped at compile
    // time, and of the others only those that rose are told: from 0.10 to 0.15 gives a rise of
    // 0.05, written as a percentage.
    auto field = [&](const char* name, auto member, auto...) {
        if constexpr (std::same_as<std::remove_cvref_t<decltype(*is->effectSelf.*member)>, double>)
            if (const double rise = *is->effectSelf.*member - *was->effectSelf.*member; rise > 0)
                words.push_back(tr(std::string("word_") + name) + " +" + percentOf(rise));
    };
    sim::SkillEffect::fields(field);
}

std::vector<std::string> gainsOf(Tables& tables, const Growth& growth)
{
    // Adding with the factor -1 subtracts, which leaves the difference between the two heroes.
    // Values that fell or stayed the same are passed over below.
    const Attributes gain = allAttributes(tables, growth.after).add(allAttributes(tables, growth.before), -1);
    std::vector<std::string> words;
    for (const Attribute& attribute : attributeList)
        if (gain.*attribute.of > 0)
            words.push_back(tr(std::string("word_") + attribute.id) + " +" + textOf(gain.*attribute.of));
    // Goes by the skills he had before, so one that appears only afterwards isn't told.
    for (const auto& [skill, level] : growth.before.skills)
        addSkillGains(words, tables, skill, level, growth.after.skillLevel(skill));
    return words;
}

void floatWords(Node& panel, const std::vector<std::string>& words)
{
    silenceGains(panel);
    Node& gains = panel.add<Node>().name("gains").z(aboveAll);
    const float middle = panel.size().width / 2;
    // The delays run on the gains node itself, so its removal also cancels the words not yet
    // shown. The first comes after 0.5 seconds, the second after 1, and so on.
    for (std::size_t i = 0; i < words.size(); ++i)
        gains.performWithDelay(
            [&gains, middle, text = words[i]] {
                auto& word = gains.add<QELabel>(TextOptions{.text = text,
                                                            .size = "qe_24",
                                                            .color = "grassgreen",
                                                            .face = "bold",
                                                            .outline = "darkbrown",
                                                            .outlineWidth = 2.5f});
                word.pos(middle, 250).setScale(0);
                // The wait of 1.2 and the fade of 0.4 end together with the climb of 1.6 seconds.
                // A word rises 125 in that time, about 39 before the next one starts, which keeps
                // them apart.
                word.run(
                    sequence(together(scaleTo(0.15, 1), moveTo(1.6, {middle, 375}), sequence(wait(1.2), fadeOut(0.4))),
                             removal()));
            },
            wordStep * double(i + 1));
}

Vec2 placeOfPart(Node& panel, const Node& part)
{
    // Takes the middle of the part through world coordinates, so it works however deep the part
    // lies in the panel.
    return panel.fromWorld(part.worldOf(part.size().vec() * 0.5f));
}

void burst(Node& on, Vec2 place, const char* particles, float scale)
{
    on.add<Particles>(particles).pos(place).z(aboveAll + 1);
    Sprite& flash = on.add<Sprite>("rays_gold").glowing(true);
    flash.pos(place).setScale(0.2f).z(aboveAll + 1);
    flash.run(sequence(together(ease(Ease::exponentialOut, scaleTo(0.6, scale)), rotateBy(0.6, 50), fadeOut(0.6)),
                       removal()));
}

// Darkens the whole window and keeps the player's hands off it for as long as it is there. What is put on it stands
// where it would on the panel.
Node& addVeil(View& window, Node& panel, double seconds, std::function<void()> then)
{
    // The veil's origin lies on the panel's, so places worked out for the panel can be used on the
    // veil unchanged.
    Node& veil = window.add<Node>().z(aboveAll).pos(window.fromWorld(panel.worldOf({})));
    Sprite& dark = veil.add<Sprite>("plain");
    // Three times the stage's size, so that the dark still reaches the edges although the veil is
    // shifted to the panel.
    dark.color(rgb(0)).opacity(0).size(panel.stage()->size().width * 3, panel.stage()->size().height * 3);
    // The guide, too, waits until touches count again.
    dark.onTouch([still = window.game.stage.lockTouch()](Touch&) { return true; });
    // The two fades take 0.4 of the time, so the whole must last at least that long: 1.2 seconds
    // leave 0.8 of full dark.
    dark.run(sequence(fadeTo(0.2, 140), wait(seconds - 0.4), fadeOut(0.2)));
    veil.run(sequence(wait(seconds), call(std::move(then)), removal()));
    return veil;
}

void snapIn(Node& panel, const std::string& item, int position)
{
    const Vec2 slot = placeOfPart(panel, Parts(&panel).part<Node>(slotKey(position)));
    Node& picture = panel.add<Sprite>(item + "_80_80").pos(slot).setScale(1.6f).z(aboveAll);
    picture.run(sequence(ease(Ease::powerIn, scaleTo(0.3, 0.72f)),
                         call([&panel, slot] { burst(panel, slot, "spark", 0.8f); }), removal()));
}

void meltIntoEmblem(View& window, Node& panel, const Growth& growth, std::function<void()> then)
{
    // Seconds from the start at which the items meet in the middle, the emblem changes and it
    // reaches its home. The veil stays half a second longer for the last spark.
    constexpr double gathered = 1, forged = 2, landed = 3;
    const Parts parts(&panel);
    const Vec2 middle{panel.size().width / 2, panel.size().height / 2 + 50},
        home = placeOfPart(panel, parts.part<Node>("emblem"));
    Game& game = window.game;
    Node& veil = addVeil(window, panel, landed + 0.5, std::move(then));
    // The items are those of the rank he leaves, so they come from the hero before the step.
    for (int position = 1; position <= rankSlots; ++position)
        veil.add<Sprite>(rankOf(game.device.tables, growth.before).item(position) + "_80_80")
            .pos(placeOfPart(panel, parts.part<Node>(slotKey(position))))
            .setScale(0.72f)
            .run(sequence(scaleTo(gathered / 2, 1.1f), ease(Ease::backIn, moveTo(gathered / 2, middle)), removal()));

    Sprite& emblem = veil.add<Sprite>(rankEmblem(growth.before.military_lv));
    const auto kindle = [&veil, &game, middle] {
        game.device.music.playEffect("hero_rank_forge");
        veil.add<Particles>("hero_forge").size(90, 30).pos(middle - Vec2{0, 50});
    };
    // The new rank is copied, since the growth is only a reference and this runs two seconds
    // later.
    const auto change = [&veil, &emblem, middle, rank = growth.after.military_lv] {
        emblem.picture(rankEmblem(rank));
        burst(veil, middle, "reward", 2.4f);
    };
    emblem.pos(middle).setScale(0).z(1);
    // The emblem grows for 0.3 seconds and waits 0.7, so the change falls exactly at 2 seconds.
    emblem.run(sequence(wait(gathered), call(kindle), ease(Ease::backOut, scaleTo(0.3, 1.5f)),
                        wait(forged - gathered - 0.3), call(change),
                        together(ease(Ease::backIn, moveTo(landed - forged, home)), scaleTo(landed - forged, 0.85f)),
                        call([&veil, home] { burst(veil, home, "spark", 1.2f); }), removal()));
}

void burstStar(View& window, Node& panel, int star, std::function<void()> then)
{
    const auto& stars = Parts(&panel).part<Node>("stars").children();
    // Star 3 is at index 2, and a number beyond the stars on the panel lands on the last one. The
    // star must be at least 1, as 0 would wrap around.
    const Vec2 place = placeOfPart(panel, *stars.at(std::min(std::size_t(star), stars.size()) - 1));
    Node& veil = addVeil(window, panel, 1.2, std::move(then));
    veil.add<Sprite>("star")
        .pos(panel.size().vec() * 0.5f)
        .setScale(4)
        .run(sequence(together(ease(Ease::backIn, moveTo(0.5, place)), scaleTo(0.5, 0.8f), rotateBy(0.5, -360)),
                      call([&veil, place] { burst(veil, place, "reward", 1.6f); })));
}

}

void silenceGains(Node& panel)
{
    if (Node* gains = panel.child("gains"))
        gains->removeNow();
}

void celebrate(View& window, Node& panel, const Growth& growth)
{
    Game& game = window.game;
    Tables& tables = game.device.tables;
    // The words are made now and kept by value, because they may be shown only after the veil is
    // gone, when the growth may no longer exist.
    const auto tellGains = [&panel, words = gainsOf(tables, growth)] { floatWords(panel, words); };
    if (growth.roseInRank())
        return meltIntoEmblem(window, panel, growth, tellGains);
    if (growth.gainedStar())
        return burstStar(window, panel, growth.after.star, [&game, tellGains] {
            tellGains();
            game.prompts->showMsg("legion_tips3");
        });
    // Only slots that were empty before and are filled now get the animation, so putting on
    // several items at once makes them all snap in together.
    for (int position = 1; position <= rankSlots; ++position)
        if (growth.after.wears(position) && !growth.before.wears(position))
            snapIn(panel, rankOf(tables, growth.after).item(position), position);
    tellGains();
}

}
