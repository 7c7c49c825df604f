#include "city/view/map/building_look.h"
#include "hero/rules/attributes.h"
#include "hero/rules/skills.h"
#include "lord/rules/power.h"
#include "lord/view/parts.h"
#include "ui/look.h"
#include "ui/tips/tips_heroes.h"
#include "ui/tips/tips_items.h"
#include "ui/widgets/atlas_num.h"
#include "ui/windows/tabbed_window.h"

namespace vq
{

namespace
{

constexpr const char* profileView = "app.checkLord.view.checkLordView";
// Each page is shown with the whole Profile.
constexpr const char *lordPage = "app.checkLord.view.lordView", *heroPage = "app.checkLord.view.heroView",
                     *mountPage = "app.checkLord.view.mountView", *fashionPage = "app.checkLord.view.fashionView",
                     *cityPage = "app.checkLord.view.cityView";

// Spread evenly over a node. One that its owner hasn't learnt is grey.
void showSkills(Node& row, const std::vector<std::pair<std::string, int>>& skills, SkillOwner owner)
{
    row.removeAllChildren();
    const float step = row.size().width / static_cast<float>(std::max<std::size_t>(skills.size(), 1));
    const float side = std::min(row.size().height, step - 6);
    float x = step / 2;
    for (const auto& [id, level] : skills) {
        auto& icon = row.add<QEIcons>(QEIcons::Options{.style = IconType::SKILL});
        icon.show({.id = id, .grey = level == 0}).size(side, side).pos(x, row.size().height / 2).name(id);
        icon.onClicked([&icon, tips = SkillTips{id, level, owner}] { showTips(icon, tips); });
        x += step;
    }
}

// Another lord in his hall, with his attributes, skills and title.
class ProfileLordPage final : public LordView
{
public:
    explicit ProfileLordPage(Game& its) : LordView(its, "profile_lord") {}

    void show(const ViewArgs& args) override
    {
        const ProfileLord other = args.as<Profile>().lord_data;
        label("name").tr("castle_tips14", other.name, other.lv);
        part<QEAtlasNum>("sword").number(other.sword);
        showLord(part<Node>("figure"), lookOf(other));
        const LordAttributes base = baseAttributes(tables, other.lv);
        showSheet(list("attributes"), attributeRows(base, other.propertys - base));
        part<Node>("skill_part").visible(!other.skills.empty());
        showSkills(part<Node>("skills"), {other.skills.begin(), other.skills.end()}, SkillOwner::lord);
        if (part<Node>("title_part").visible(other.title.has_value()).visible())
            showTitle(part<Node>("title"), *other.title);
    }
};

// What a profile tells of a hero's kind.
struct HeroReach {
    static constexpr auto table = "hero";
    double ran_h = 0, ran_v = 0;
    static void fields(auto& f) { f("ran_h", &HeroReach::ran_h), f("ran_v", &HeroReach::ran_v); }
};

// His heroes, the best on top, and the chosen one with his attributes and skills.
class ProfileHeroPage final : public LordView
{
public:
    explicit ProfileHeroPage(Game& its) : LordView(its, "profile_heroes") {}

    void show(const ViewArgs& args) override
    {
        heroes_.updateTo(args.as<Profile>().hero_data);
        list("heroes").show(
            heroes_, [this](ListRow& row, const ProfileHero& hero) { showHead(row, hero); },
            [](const ProfileHero& a, const ProfileHero& b) {
                return std::tie(a.lv, a.sword, a.quality) > std::tie(b.lv, b.sword, b.quality);
            });
        label("empty").visible(heroes_.empty());
        if (part<Node>("about").visible(!heroes_.empty()).visible())
            choose(list("heroes").getFirstKey());
    }

private:
    void showHead(ListRow& row, const ProfileHero& hero)
    {
        const HeroKind* kind = tables.get<HeroKind>().find(row.key());
        row.widget<QEIcons>(QEIcons::Options{.style = IconType::HERO})
            .show({.id = row.key(),
                   .select = row.key() == chosen_,
                   .lv = hero.lv,
                   .star = hero.star,
                   .military_lv = hero.mi_lv,
                   .type = kind ? kind->type : ""});
        row.onClicked([this, id = row.key()] {
            if (id != chosen_)
                choose(id);
        });
    }

    void choose(const std::string& id)
    {
        const ProfileHero hero = heroes_.get(chosen_ = id);
        list("heroes").refresh();
        showBust(id);
        label("name").plain(
            fmt::format("{} ({})", tr("hero_name_" + id), tr(fmt::format("hero_quality_{}", hero.quality))));
        label("name").color(colorOf(colorOfHeroQuality(hero.quality)));
        label("level").tr("lord_level", hero.lv);
        label("rank").setString(fmt::format("rank_name_RK{}", hero.mi_lv));
        part<QEAtlasNum>("sword").number(0).roll(hero.sword);
        showStars(part<Node>("stars"), hero.star, 5);
        showSheet(list("attributes"), rowsOf(id, hero));

        std::vector<std::pair<std::string, int>> skills;
        for (const HeroSkill& skill : ownSkills(tables, id))
            skills.emplace_back(skill.id, hero.skills.contains(skill.id) ? hero.skills.at(skill.id) : 0);
        std::ranges::stable_partition(skills, [](const auto& skill) { return skill.second > 0; });
        showSkills(part<Node>("skills"), skills, SkillOwner::hero);
    }

    void showBust(const std::string& id) { picture("bust").picture("hero_bust_" + id).size(400, 300); }

    std::vector<SheetRow> rowsOf(const std::string& id, const ProfileHero& hero) const
    {
        Figures figures = hero.propertys;
        if (const HeroReach* reach = tables.get<HeroReach>().find(id))
            figures["ran_h"] = reach->ran_h, figures["ran_v"] = reach->ran_v;
        std::vector<SheetRow> rows{{"word_attribute"}};
        for (const std::string name : {"ran_h", "ran_v", "atk_p", "def_p", "atk_m", "def_m", "hp", "hp_max", "crit",
                                       "crit_r", "aegis", "aegis_r", "hit_r", "hit"})
            if (figures.contains(name))
                rows.push_back({"word_" + name, fmt::format("{}", std::floor(figures[name]))});
        if (!hero.skill_m.empty())
            rows.push_back({"boss_legionSkills"});
        for (const auto& [skill, any] : hero.skill_m)
            rows.push_back({"new_legion_name_" + skill, " "});
        return rows;
    }

    BindableArray<ProfileHero> heroes_;
    std::string chosen_;
};

// His buildings in two columns, the highest first.
class ProfileCityPage final : public LordView
{
public:
    explicit ProfileCityPage(Game& its) : LordView(its, "profile_city") {}

    void show(const ViewArgs& args) override
    {
        const ProfileCity city = args.as<Profile>().city_data;
        showSheet(list("function"), rowsOf("function_building", city.function));
        showSheet(list("resources"), rowsOf("word_ResourceB", city.resources));
    }

private:
    std::vector<SheetRow> rowsOf(const char* heading, const Levels& levels)
    {
        std::vector<std::pair<std::string, int>> buildings(levels.begin(), levels.end());
        std::ranges::stable_sort(buildings, std::greater(), &std::pair<std::string, int>::second);
        std::vector<SheetRow> rows{{heading}};
        for (const auto& [id, level] : buildings)
            rows.push_back(
                {"build_name_" + id, tr("lord_level", level), "", buildingIcon(game.device.tables, id, level)});
        return rows;
    }
};

// What others may see of a player. Mount and fashion have a page where he has them.
class checkLordView final : public TabbedWindow
{
public:
    using TabbedWindow::TabbedWindow;

    void show(const ViewArgs& args) override
    {
        const auto profile = args.as<Profile>();
        const bool rides = profile.ride_data.size() >= 4;
        const bool isDressed = profile.lord_data.lv >= game.unlocks.getConfigById("FASHION").lord_lv &&
                               profile.dress_data.contains("dressOn") && !profile.dress_data["dressOn"].empty();
        setTitleName("word_see");
        setTabs(
            {{.text = "word_LORD", .page = lordPage, .args = args},
             {.text = "word_HERO", .page = heroPage, .args = args},
             {.text = "word_MOUNT", .page = mountPage, .args = args, .shown = [rides] { return rides; }},
             {.text = "word_FASHION", .page = fashionPage, .args = args, .shown = [isDressed] { return isDressed; }},
             {.text = "word_architecture", .page = cityPage, .args = args}});
        TabbedWindow::show({});
    }
};

}

void registerProfile(Features& features)
{
    features.view<checkLordView>(profileView);
    features.view<ProfileLordPage>(lordPage);
    features.view<ProfileHeroPage>(heroPage);
    features.view<ProfileCityPage>(cityPage);
    features.target("view_check_lord", [](Game& game, const Value& params) {
        UserLordMgr& mgr = game.get<UserLordMgr>();
        mgr.getProfile(readRecord<OfPlayer>(params), mgr,
                       [&mgr](const Profile& profile) { mgr.openView(profileView, profile); });
    });
}

}
