/*
 * Shows a hero's team skills, each closed, open or active, together with the soldiers he leads.
 * introduce() builds a row for each skill, and the row's key is its place in skills_. refresh()
 * renews skills_ before the rows, because fill() gets its skill from there and not from the row's
 * own value. Activating only sends the request; the row changes when it is filled again from the
 * hero's data.
 */
#include "hero/rules/skills.h"
#include "hero/view/look.h"
#include "hero/view/pages.h"
#include "ui/named.h"
#include "ui/widgets/rich_text.h"

namespace vq
{

namespace
{

// Dark enough for parchment.
const char* inkOfQuality(int quality)
{
    // Qualities other than 1 and 2 share the last colour.
    return quality == 1 ? "darkbrown" : quality == 2 ? "violet" : "darkorange";
}

// A team skill for each of his stars, to be activated once it is open, and the soldiers that he leads.
class HeroMainTSkl final : public HeroWindow
{
public:
    explicit HeroMainTSkl(Game& its) : HeroWindow(its, "hero_team_skills") {}

private:
    void introduce() override
    {
        skills_ = teamSkills(tables(), hero);
        // The numbers in the vector mean nothing; only their count matters, as it sets the number
        // of rows.
        list("skills").show(std::vector<int>(skills_.size()), [this](ListRow& row, int) {
            // The check covers rows built for a longer list than skills_ holds after a refresh.
            if (const std::size_t place = std::stoul(row.key()); place < skills_.size())
                fill(row, skills_[place]);
        });
    }

    void refresh() override
    {
        skills_ = teamSkills(tables(), hero);
        list("skills").refresh();
        showSoldiers();
    }

    void fill(ListRow& row, const HeroSkill& skill)
    {
        constexpr float height = 62, previewHeight = 22;
        // Open says that he may have the skill, active that he has it. Only an open skill that
        // isn't active gets the button.
        const bool open = owned && skill.isOpenTo(hero), active = hero.skill_m.contains(skill.id);
        // A closed skill takes the other set of names: "hero_qualityH_2" instead of
        // "hero_quality_2".
        const std::string quality = tr(fmt::format("hero_quality{}_{}", open ? "" : "H", skill.need_quality));
        const std::string preview = active ? previewOf(skill) : "";
        // 62 high, or 84 with a preview.
        row.size(row.size().width, height + (preview.empty() ? 0 : previewHeight));
        row.picture("sign").picture(fmt::format("team_skill_{}", active ? skill.need_quality : 0));
        row.label("star").plain(std::to_string(skill.need_star));
        row.part<QERichText>("name").setString(
            fmt::format("<color={}>{}</color> {}", active ? inkOfQuality(skill.need_quality) : "gray",
                        tr("new_legion_name_" + skill.id),
                        tr(open ? "new_legion_stars" : "panelLe_activation", quality, skill.need_star)));
        row.part<QERichText>("effect").setString(fmt::format("<color={}>{}</color>", active ? "brown" : "gray",
                                                             teamSkillEffect(skill.id, active ? "darkgreen" : "gray")));
        row.part<QERichText>("preview").setString(preview);
        QEButton& activate = row.button("activate").onClicked([this, id = skill.id] {
            heroes.activateSkill({hero.id, id});
        });
        activate.visible(open && !active);
        // Read after the button's visibility is set: the words may run up to the button, or to the
        // row's edge without it.
        const float end = activate.visible() ? activate.bounds().x : row.size().width;
        for (const char* name : {"name", "effect", "preview"}) {
            Node& words = row.part<Node>(name);
            // Shrinks words that are too long and never enlarges short ones. With the end at 300
            // and the words at 60 there is room for 236, so a text 295 wide is scaled to 0.8. The
            // inner floor of 1 keeps an empty text from dividing by zero.
            words.setScale(std::min(1.0f, (end - words.pos().x - 4) / std::max(1.0f, words.size().width)));
        }
        // Only the row of the first star is marked; the empty list clears a mark that the row may
        // still carry.
        markInRow(game, activate,
                  skill.need_star == 1 ? std::vector<std::string>{"btn_hero_team_skl_lv_up"}
                                       : std::vector<std::string>());
    }

    // The team skill that takes this one's place when he has the same star at his present quality.
    std::string previewOf(const HeroSkill& skill) const
    {
        // A skill already of his quality has nothing to take its place. One of quality 2 on a hero
        // of quality 3 gets a preview.
        if (skill.need_quality >= hero.quality)
            return {};
        const HeroSkill next = teamSkillAt(tables(), hero.id, hero.quality, skill.need_star);
        return tr("new_legion_tips2", tr(fmt::format("hero_quality_{}", hero.quality)), skill.need_star,
                  Markup{teamSkillEffect(next.id, "darkgreen")});
    }

    void showSoldiers()
    {
        const HeroKind& kind = tables().get<HeroKind>().at(hero.id);
        // While he leads no soldiers, those of his kind are shown instead.
        const std::string soldiers = hero.leadsSoldiers() ? hero.soldier_id : kind.soldiers();
        std::vector<std::string> liked;
        for (const int type : kind.soldier_type)
            liked.push_back(tr(fmt::format("soldier_type_{}", type)));
        part<QEIcons>("soldier").show({.id = soldiers});
        label("arms").plain(named("panelLe_arms", tr(soldiers.empty() ? "word_notHaveing" : "arms_name_" + soldiers)));
        label("number").plain(named("word_number", fmt::format("{}/{}", hero.soldier_num, hero.soldier_max_num)));
        label("advice").tr("hero_advice", listed(liked));
    }

    std::vector<HeroSkill> skills_;
};

}

std::unique_ptr<HeroWindow> makeTeamSkillsPage(Game& game)
{
    return std::make_unique<HeroMainTSkl>(game);
}

}
