/*
 * Shows icons in many kinds, sizes and states on one view, and the cards that explain things
 * beside the corner icons of another. IconsView fills its lists from samples that carry their own
 * data, size and options. For each card a stop opens TipsView, makes the facts with the game at
 * hand and passes them to tell, which tries the four corners and demands that the card stays on
 * the screen. iconRooms registers both views under the paths by which the stops open them.
 */
#include "showcase.h"

#include "ui/icons/player_head.h"
#include "ui/tips/tips_heroes.h"
#include "ui/tips/tips_items.h"
#include "ui/tips/tips_lord.h"
#include "ui/view.h"

namespace vq
{

namespace
{

// Registering and opening use the same constants, as the casts below rely on a path leading to the
// class registered for it.
constexpr const char *path = "showcase.icons", *tipsPath = "showcase.tips";

// One icon of a row. Samples are written as plain braces, so the order of the fields matters:
// {{.id = "SPDB1"}, 28} sets data and size and leaves the options at their defaults.
struct Sample {
    IconData data;
    float size = 80;
    QEIcons::Options options = {};
};

class IconsView final : public View
{
public:
    explicit IconsView(Game& its) : View(its, "showcase_icons") {}

    void build() override
    {
        // Numbers from 1 to 1'250'000 show how they are shortened or fitted in, next to icons that
        // set none. The last sample is an icon without any data.
        line("items", {{{.id = "PW1", .num = 5}},
                       {{.id = "EXPH2", .num = 12'500}},
                       {{.id = "PARCEL3", .num = 1}},
                       {{.id = "GEM4_7"}},
                       {{.id = "EQ6_4"}},
                       {{.id = "D", .num = 1'250'000}},
                       {{.id = "H3S", .num = 60}},
                       {{}}});
        const QEIcons::Options named{.name = true};
        // First one state at a time on the same item, then one item at shrinking sizes, from 70
        // down to 20.
        line("states", {{{.id = "RES5", .num = 3, .grey = true}},
                        {{.id = "RES5", .num = 3, .check = true}},
                        {{.id = "RES5", .num = 3, .select = true}},
                        {{.id = "FS3", .num = 20}, 80, named},
                        {{.id = "SPDB1", .num = 8}, 70},
                        {{.id = "SPDB1", .num = 8}, 60},
                        {{.id = "SPDB1", .num = 8}, 40},
                        {{.id = "SPDB1"}, 28},
                        {{.id = "SPDB1"}, 20}});
        const QEIcons::Options hero{.style = IconType::HERO};
        // From a hero with nothing but an id to ones with level, stars, rank and bars. The rates
        // are parts of 1, so 0.7f is a bar at seventy percent. The last place has no hero.
        line("heroes",
             {{{.id = "H1"}, 80, hero},
              {{.id = "H2", .lv = 7, .star = 1, .military_lv = 3, .type = "T"}, 80, hero},
              {{.id = "H3", .select = true, .lv = 60, .star = 5, .military_lv = 11, .type = "SP"}, 80, hero},
              {{.id = "H5", .lv = 60, .star = 3, .military_lv = 12, .type = "DPS", .hp_rate = 0.7f, .anger_rate = 0.3f},
               80,
               hero},
              {{.id = "H6", .grey = true, .check = true, .lv = 20, .star = 2, .type = "BALAN", .hp_rate = 0}, 80, hero},
              {{.id = "H7", .lv = 31, .star = 4, .exp_rate = 0.4f, .exp_obtain = 1250}, 70, hero},
              {{}, 80, hero}});
        const QEIcons::Options skill{.style = IconType::SKILL};
        const QEIcons::Options fairy{.style = IconType::SPRITE};
        // Options belong to the sample and not to the list, which is why skills, fairies and a
        // fashion can share this row.
        line("skills", {{{.id = "SK501"}, 80, skill},
                        {{.id = "SK502", .grey = true}, 80, skill},
                        {{.id = "SK3"}, 60, skill},
                        {{}, 80, skill},
                        {{.id = "FAIRY3_4", .num = 4}, 80, fairy},
                        {{.id = "2001", .star = 3}, 80, {.style = IconType::FASHION}}});
        const std::vector<PlayerPicture> players{{.head = 3001}, {.head = 2001}};
        list("players").show(players, [this](ListRow& row, const PlayerPicture& player) {
            // Keys are texts, hence the comparison with "1": that one row gets the round head, and
            // the other keeps the plain one.
            row.widget<QEPlayerHead>(QEPlayerHead::Options{.round = row.key() == "1"}).show(game, player);
        });
        part<QEPower>("power").show(128'450);
        const QEIcons::Options bare{.style = IconType::ITEM_NO_FRAME};
        // The last two do not use bare, because each adds something of its own to the number: "/h"
        // after it, or "-" before it and a colour.
        line("bare",
             {{{.id = "G", .num = 125'000}, 28, bare},
              {{.id = "W", .num = 0}, 28, bare},
              {{.id = "R", .num = 3600}, 40, {.style = IconType::ITEM_NO_FRAME, .after = "/h"}},
              {{.id = "S", .num = 480}, 50, {.style = IconType::ITEM_NO_FRAME, .before = "-", .color = "lightred"}}});
    }

private:
    // Shows the samples in the list of that name. The function for the rows captures nothing and
    // takes what it needs from the sample, so it does not depend on this call still running.
    void line(const char* name, std::vector<Sample> samples)
    {
        list(name).show(std::move(samples), [](ListRow& row, const Sample& sample) {
            row.widget<QEIcons>(sample.options).show(sample.data).size(sample.size, sample.size);
        });
    }
};

// An icon in each corner, for the cards that tell about it.
class TipsView final : public View
{
public:
    explicit TipsView(Game& its) : View(its, "showcase_tips") {}

    // The names of the four icons in the view, going round clockwise. tell counts through them in
    // this order.
    static constexpr std::array corners{"left top", "right top", "right bottom", "left bottom"};

    void build() override
    {
        for (const char* corner : corners)
            part<QEIcons>(corner).show({.id = "PARCEL3", .num = 2});
    }

    // The card stands beside each of them in turn, and stays at the last one.
    template <class Facts>
    void tell(const Facts& facts, std::size_t last)
    {
        // Starts one corner after last and ends at last itself, since four steps lead all the way
        // round. last may be larger than the array: 5 gives the corners 2, 3, 0 and 1.
        for (std::size_t step = 1; step <= corners.size(); ++step) {
            const Rect card = showTips(part<QEIcons>(corners[(last + step) % corners.size()]), facts).place();
            // Checked at each corner, though only the last card stays to be seen. A card that just
            // touches the edge passes.
            require(card.x >= 0 && card.y >= 0 && card.right() <= size().width && card.top() <= size().height,
                    "a card leaves the screen");
        }
    }
};

void iconRooms(Visit& visit)
{
    visit.features.view<IconsView>(path);
    visit.features.view<TipsView>(tipsPath);
    visit.stop("icons", [](Game& game) { game.scenes.getScene()->views.open(path); });
    visit.stop("+icons-moving", [](Game& game) {
        auto& view = static_cast<IconsView&>(*game.scenes.getScene()->views.open(path));
        // The rows are found by key, so a sample put in ahead of them in build moves these effects
        // to another icon.
        view.list("heroes").getItem("5")->widget<QEIcons>().showLevelUp(2, 0);
        view.list("items").getItem("2")->widget<QEIcons>().showStampEft(0.5, 0.5);
    });

    // Numbers the cards as they are registered, so that neighbours end in different corners. Each
    // stop keeps its own copy of the number, and a card added in between shifts the corners of
    // those after it.
    std::size_t count = 0;
    // facts is a function and not a value: it is called when the stop runs, so times are read from
    // the server clock at that moment.
    auto tip = [&](const char* name, auto facts) {
        visit.stop(fmt::format("tips-{}", name), [corner = count++, facts](Game& game) {
            static_cast<TipsView&>(*game.scenes.getScene()->views.open(tipsPath)).tell(facts(game), corner);
        });
    };
    tip("item", [](Game&) { return ItemTips{"EXPH2"}; });
    tip("gem", [](Game&) { return ItemTips{"GEM3_5"}; });
    // A bare const char*, as in the next one: tell is a template and passes on whatever kind of
    // facts it gets.
    tip("word", [](Game&) { return "OK"; });
    tip("text", [](Game&) {
        return "Die Verteidigungsaufstellung der Burgmauern gilt, solange <color=orange>kein Held</color> unterwegs "
               "ist.<br/>ของขวัญจากกิลด์";
    });
    tip("reward", [](Game&) {
        return RewardTips{{{.id = "D", .num = 50},
                           {.id = "G", .num = 20'000},
                           {.id = "PW1", .num = 3},
                           {.id = "EXPH2", .num = 5},
                           {.id = "SPDB1", .num = 2},
                           {.id = "W", .num = 8'000},
                           {.id = "S", .num = 8'000},
                           {.id = "FS1", .num = 10},
                           {.id = "PARCEL5", .num = 1}},
                          "Finish all of today's tasks."};
    });
    tip("skill", [](Game&) { return SkillTips{"SK503_H1", 12}; });
    tip("skill-passive", [](Game&) { return SkillTips{"SK504_H1", 100}; });
    tip("skill-lord",
        [](Game&) { return SkillTips{"SK2", 1, SkillOwner::lord, "Opens at lord's level 12", [] {}, false}; });
    tip("skill-lord-heal", [](Game&) { return SkillTips{"SK14", 3, SkillOwner::lord}; });
    tip("hero", [](Game&) {
        // Static, so the hero is still there after this function has returned, whatever HeroTips
        // keeps of it. The inner function fills in the fields one by one and still lets the result
        // be const.
        static const Hero hero = [] {
            Hero made{.id = "H3", .type = "SP", .soldier_id = "S12"};
            made.lv = 57;
            made.star = 4;
            made.quality = 3;
            made.military_lv = 9;
            return made;
        }();
        return HeroTips{hero};
    });
    tip("hero-share", [](Game&) { return HeroShareTips{"H1"}; });
    tip("equipment", [](Game&) {
        // The four sockets differ: one with a gem, one empty, and two with an opensAt of 50 and
        // 60, both above the level of 40.
        return EquipTips{.id = "EQ5_2",
                         .lv = 40,
                         .attributes = {{"hp", 1200, 90}, {"attack", 340, 90}},
                         .streng = 3,
                         .mostStreng = 20,
                         .forging = 2,
                         .sockets = {{.gem = "GEM1_4", .value = 180, .added = 9}, {}, {.opensAt = 50}, {.opensAt = 60}},
                         .worn = true,
                         .change = [] {}};
    });
    tip("fashion", [](Game&) {
        return FashionTips{"2001",
                           3,
                           {{"attack", 50, 12}, {"wisdom", 50, 12}, {"def", 30, 8}, {"hp", 400, 60}},
                           {{"attack", 20}, {"wisdom", 20}, {"def", 10}, {"hp", 150}}};
    });
    tip("mount", [](Game&) {
        return MountTips{.id = "MT1_3",
                         .attributes = {{"attack", 80}, {"wisdom", 80}, {"def", 60}, {"hp", 900}},
                         .missing = "Train your mounts to grade 3."};
    });
    tip("fairy", [](Game&) { return FairyTips{"FAIRY1_3", 3, 100, 480, {{"atk_p", "120"}, {"def_p", "80"}}}; });
    tip("summon", [](Game&) {
        return SummonTips{"Call a fairy of the meadow", "FA", 30, "She stays until you let her go."};
    });
    tip("storage", [](Game& game) {
        // The first entry has more than its second number, 125'000 against 100'000, and the last
        // has 0, so both ends are seen.
        return StorageTips{{{"G", 125'000, 100'000},
                            {"R", 8'000, 100'000},
                            {"W", 61'000, 100'000},
                            {"S", 400, 100'000},
                            {"I", 0, 100'000}},
                           game.serverTime,
                           game.serverTime.now() + 8'000};
    });
    tip("until", [](Game& game) {
        return UntilTips{"Double harvest", "Every stage of the campaign gives twice as much.", game.serverTime,
                         game.serverTime.now() + 100'000};
    });
    tip("forging", [](Game&) {
        ForgingTips forging;
        // Integer division makes the steps uneven: 1 gives {0, 0}, 5 gives {2, 1} and 17 gives {8,
        // 4}.
        for (int svip = 1; svip <= 17; ++svip)
            forging.levels.push_back({svip / 2, svip / 4});
        return forging;
    });
    tip("soldiers", [](Game&) {
        return SoldierBoxTips{"PARCEL2", {{"S1", 20}, {"S2", 15}, {"S7", 12}, {"S13", 5}, {"S19", 1}, {"S20", 1}}};
    });
    tip("vip", [](Game&) { return ChargeVipTips{"VIPA1", itemDescription("VIPA1"), {"get_way_3", "get_way_4"}}; });
    tip("offer", [](Game&) { return RewardTips{{{.id = "PW1", .num = 3}, {.id = "FS3", .num = 5}}, "", true}; });
}

const Walk iconsWalk = showcase("icons", iconRooms);

}

}
