/*
 * Fills the page of a hero's attributes and the help window that belongs to it. The page lays out
 * its rows once in introduce(), and refresh() computes three sets of numbers that fill() then
 * reads for each row. The help window only shows fixed shares and texts, and the page's help
 * button opens it for the same hero.
 */
#include "hero/rules/growth.h"
#include "hero/view/look.h"
#include "hero/view/pages.h"
#include "ui/look.h"
#include "ui/widgets/rich_text.h"

namespace vq
{

namespace
{

// His story, what each level adds to him, and all his attributes with what lord, items and fairies add in green.
class HeroMainArb final : public HeroWindow
{
public:
    explicit HeroMainArb(Game& its) : HeroWindow(its, "hero_attributes") {}

    void build() override
    {
        button("help").onClicked([this] { heroes.openView(attributeHelpView, hero.id); });
    }

private:
    // A row of the list: an attribute, shown either as growth per level or as its present value.
    struct Line {
        const Attribute* attribute;
        bool growth;
    };

    void introduce() override
    {
        QELabel& story = label("story").setString("hero_hDescribe_" + hero.id);
        fitInto(story, story.parent()->size());
        std::vector<Line> lines;
        // Growth rows come first, then the values. An attribute without a growth name gets no
        // growth row, but still has its row among the values.
        for (const bool growth : {true, false})
            for (const Attribute& attribute : attributeList)
                if (!growth || attribute.growthName)
                    lines.push_back({&attribute, growth});
        list("attributes").show(lines, [this](ListRow& row, const Line& line) { fill(row, line); });
    }

    void refresh() override
    {
        // All three sets must be up to date before the list refreshes, because fill() reads them
        // and not the hero.
        growth_ = tables().get<HeroKind>().at(hero.id).growth(hero.star, hero.quality);
        own_ = ownAttributes(tables(), hero);
        added_ = wornAttributes(tables(), hero).add(lordsShare(game.books, hero.id));
        list("attributes").refresh();
    }

    void fill(ListRow& row, const Line& line)
    {
        const auto& [id, of, growthName] = *line.attribute;
        // The row's key is read as a number, so that every second row gets a stripe.
        row.picture("stripe").visible(std::stoi(row.key()) % 2 == 0);
        row.label("name").setString(line.growth ? growthName : std::string("word_") + id);
        row.label("name").color(colorOf(line.growth ? "darkorange" : "brown"));
        std::string value =
            line.growth ? fmt::format("<color=darkgreen>{}</color>", textOf(growth_.*of)) : textOf(own_.*of);
        // The green addition appears only where something is added: an own value of 120 with 30
        // added reads 120 +30, and with nothing added just 120.
        if (!line.growth && added_.*of > 0)
            value += fmt::format("  <color=darkgreen>+{}</color>", textOf(added_.*of));
        row.part<QERichText>("value").setString(value);
    }

    Attributes growth_, own_, added_;
};

// How much of the lord's strength a hero takes over, and what the attributes mean.
class HeroArbDesc final : public HeroWindow
{
public:
    explicit HeroArbDesc(Game& its) : HeroWindow(its, "hero_attribute_help") {}

private:
    void introduce() override
    {
        // The layout decides which shares are seen: one whose name has no label there is skipped.
        for (const auto& [name, share] : tables().get<HeroKind>().at(hero.id).hero_coe)
            if (auto* value = dynamic_cast<QELabel*>(findPart(name)))
                value->plain(percentOf(share));
        part<QERichText>("words").setString(fmt::format("{}<br/><br/>{}<br/><br/>{}", tr("GrowthAttribute_tips"),
                                                        tr("BasicProperties_tips"), tr("SpecialAttributes_tips")));
        part<UIScrollView>("page").stack(8);
    }
};

}

std::unique_ptr<HeroWindow> makeAttributesPage(Game& game)
{
    return std::make_unique<HeroMainArb>(game);
}

void registerAttributeHelp(Features& features)
{
    features.view<HeroArbDesc>(attributeHelpView);
}

}
