/*
 * The page on which four gems are made into one of the next level. A tap on a grade goes through
 * `tapped`, which either folds a level or hands the gem to `showTarget`; that fills the right side
 * and proposes a number through `setCount`. `compose` sends the order and then announces it on the
 * event bus, where this page listens too and so proposes anew. Target, folding and scrolling live
 * in a shared `choice_`, while `count_` belongs to the page.
 */
#include "bag/model/item_mgr.h"
#include "gem/view/workshop.h"
#include "ui/lists/piece_list.h"
#include "ui/look.h"
#include "ui/named.h"
#include "ui/widgets/rich_text.h"
#include "ui/widgets/text_input.h"

#include <charconv>

namespace vq
{

namespace
{

// Nothing for a text that is no whole number.
std::optional<std::int64_t> countIn(const std::string& text)
{
    std::int64_t count = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), count);
    // "12a" stops before the end of the text and a number too large for 64 bits gives an error, so
    // both count as nothing. "-5" passes, and `written` deals with it.
    return error == std::errc() && end == text.data() + text.size() ? std::optional(count) : std::nullopt;
}

// The cutter's table: gems by level and kind on the left; on the right the chosen one among the four that it is made
// of, what it gives more than one of them, and how many to make.
class GemComposeView final : public LordView
{
public:
    explicit GemComposeView(Game& its) : LordView(its, "gem_compose") {}

    void build() override
    {
        constexpr float degreesASecond = 30;
        picture("rays").run(forever(rotateBy(1, degreesASecond)));
        picture("counter_rays").run(forever(rotateBy(1, -degreesASecond)));
        for (int place = 1; place <= gemsPerComposition; ++place)
            button(fmt::format("more_{}", place)).onClicked([this] { showWayTo(game, "GEM_RANDOM", 1); });
        label("recipe").tr("GEM_tips5", gemsPerComposition, 1);
        button("fewer").onClicked([this] { setCount(count_ - 1); });
        button("further").onClicked([this] { setCount(count_ + 1); });
        button("compose").onClicked([this] { compose(); });
        part<QETextInput>("count").onEdit(*this, [this](QETextInput::Edit edit) { written(edit); });
        // The target stays the same, so `showTarget` keeps the number that the player has chosen
        // as far as the bag still allows it.
        game.get<UserItemMgr>().bag.item_list.bindUpdate(*this,
                                                         [this](const auto&...) { showTarget(choice_->target); });
        game.events.addTaskListener(*this, GemMgr::GEM_BUY_SUCCESS, [this](const TaskEvent&) {
            // A marked heading has kind 0, which has no gem or attribute to show, so it stands for
            // the first kind: heading 5 leads to kind 1 of level 5.
            showTarget({std::max(1, choice_->marked.kind), choice_->marked.level});
        });
    }

    void show(const ViewArgs& args) override
    {
        // Takes over the choice that the caller keeps, so what is changed here is changed for the
        // caller too.
        if (!args.empty())
            choice_ = args.as<KeptChoice>();
        listGrades();
        showTarget(choice_->target);
    }

private:
    // A grade without a kind heads those of its level.
    void listGrades()
    {
        std::vector<GemGrade> grades;
        // A folded level gives one row and an unfolded one five, its heading and the four kinds.
        // With just level 3 unfolded there are 7 + 5 = 12 rows.
        for (int level = 2; level <= topGemLevel; ++level)
            for (int kind = 0; kind <= (choice_->unfolded.contains(level) ? gemKinds : 0); ++kind)
                grades.push_back({kind, level});
        list("grades").show(std::move(grades), [this](ListRow& row, GemGrade grade) { fillGrade(row, grade); });
        // The list has been filled anew, so it is taken back to where the player had left it.
        list("grades").scrollTo(choice_->scrolled);
    }

    void fillGrade(ListRow& row, GemGrade grade)
    {
        const bool heads = grade.kind == 0;
        // For a heading this is the sum over all four kinds.
        const std::int64_t possible = getLvGemNum(game.books, grade);
        row.picture("back")
            .picture(heads                      ? "row_dark"
                     : grade == choice_->target ? "row_selected"
                                                : "row")
            .size(row.size());
        row.picture("mark").visible(heads && grade == choice_->marked);
        row.picture("fold").rotation(choice_->unfolded.contains(grade.level) ? 90 : 0).visible(heads);
        row.label("level").plain(heads ? tr("GEM_tips6", grade.level) : "");
        row.label("name").visible(!heads);
        // Sets the visibility and reads it back, so that headings skip the picture and name, which
        // they have no gem for.
        if (row.picture("gem").visible(!heads).visible()) {
            row.picture("gem").picture(grade.id() + "_80_80");
            showName(row.label("name"), grade);
        }
        row.label("possible")
            .plain(fmt::format("({})", possible))
            .color(
                colorOf(heads ? (possible > 0 ? "grassgreen" : "lightbrown") : (possible > 0 ? "darkgreen" : "gray")));
        row.onClicked([this, grade] { tapped(grade); });
    }

    void showName(QELabel& name, GemGrade gem)
    {
        name.setString("item_name_" + gem.id()).color(inkOfQuality(kindOf(game.books, gem.id()).quality));
    }

    void tapped(GemGrade grade)
    {
        choice_->marked = grade;
        // Must be noted before `listGrades` below, which scrolls to it.
        choice_->scrolled = list("grades").scrolled();
        if (grade.kind > 0)
            showTarget(grade);
        else if (choice_->unfolded.erase(grade.level) == 0)
            choice_->unfolded.insert(grade.level);
        listGrades();
    }

    // Another gem begins with the most that he can make. Whatever comes into the bag leaves him the number that he has
    // chosen.
    void showTarget(GemGrade gem)
    {
        // Puts in the new target and compares the old one with it in one step. From here on `most`
        // speaks of the new gem.
        const bool isSame = std::exchange(choice_->target, gem) == gem;
        // The text comes before `count_`, because a number still being typed hasn't reached
        // `count_` yet.
        const std::int64_t chosen = isSame ? countIn(part<QETextInput>("count").getText()).value_or(count_) : 0;
        const GemGrade source = gem.below();
        const std::int64_t held = game.books.count(source.id());
        part<QEIcons>("target").show({.id = gem.id()});
        // Each place shows either a gem or the button that leads to more: with two held, places 1
        // and 2 show gems, 3 and 4 the button.
        for (int place = 1; place <= gemsPerComposition; ++place) {
            part<QEIcons>(fmt::format("source_{}", place)).show({.id = source.id()}).visible(place <= held);
            button(fmt::format("more_{}", place)).visible(place > held);
        }
        part<Node>("light").visible(most() > 0);

        const std::string gives = named(std::string("boss_") + gem.attribute().name, source.value(tables));
        showName(label("source_name"), source);
        showName(label("target_name"), gem);
        part<QERichText>("source_gives").setString(gives);
        // The green figure is the gain over one source gem: 100 and 250 would show +150.
        part<QERichText>("target_gives")
            .setString(fmt::format("{} <color=darkgreen>+{}</color>", gives, gem.value(tables) - source.value(tables)));
        // If 3 were chosen and the bag now allows 2, it becomes 2. A count of 0 asks for the most.
        setCount(chosen > 0 ? std::min(chosen, most()) : most());
        list("grades").refresh();
    }

    std::int64_t most() const { return getLvGemNum(game.books, choice_->target); }

    void setCount(std::int64_t count)
    {
        // Takes the count as it is, so the callers keep it in range. The input gives way to a
        // plain figure when there is at most one to make, and a count of 0 shuts the compose
        // button.
        count_ = count;
        part<QETextInput>("count").setText(std::to_string(count));
        part<Node>("count").visible(most() > 1);
        part<Node>("fixed").visible(most() <= 1);
        label("fixed_count").plain(std::to_string(count));
        button("fewer").setIsEnabled(count > 1);
        button("further").setIsEnabled(count < most());
        button("compose").setIsEnabled(count > 0);
    }

    // What can't be a count gives way to the most that he can make.
    void written(QETextInput::Edit edit)
    {
        const std::string text = part<QETextInput>("count").getText();
        const bool typing = edit == QETextInput::Edit::changed;
        // An empty text is let pass while typing, since the player may have cleared it to write
        // another number.
        if (edit == QETextInput::Edit::began || (typing && text.empty()))
            return;
        const auto count = countIn(text);
        // A 0 is let pass while typing but not at the end. With 5 possible, typing 7 brings the
        // message and leaves the text; ending on 7 turns it into 5.
        const bool senseless = !count || (!typing && *count < 1), tooMany = count && *count > most();
        if (senseless || tooMany)
            game.prompts->showMsg(senseless ? "GEM_tips9" : "GEM_tips10");
        // A sensible number reaches `count_` when the typing ends, not with each key.
        if (senseless || !typing)
            setCount(senseless || tooMany ? most() : *count);
        // The touch that ended the writing may go on to the button, and he hasn't seen the new figure yet.
        if (!typing && (senseless || tooMany)) {
            button("compose").setIsEnabled(false);
            // Once the touch is over, `setCount` opens the button again by its usual rule.
            performWithDelay([this] { setCount(count_); }, 0);
        }
    }

    void compose()
    {
        // Comes first because a number still being typed enters `count_` when editing ends.
        part<QETextInput>("count").stopEditing();
        game.get<GemMgr>().composeGem(
            {choice_->target.below().id(), count_ * gemsPerComposition}, *this, [this](auto&) {
                flash(part<Node>("target"), "history_power_up", 1.6f);
                setCount(0); // so that `showTarget` proposes the most that he can still make
                game.events.dispatchEvent({GemMgr::GEM_BUY_SUCCESS, {{"view", gemComposePage}}});
            });
    }

    KeptChoice choice_ = std::make_shared<WorkshopChoice>();
    std::int64_t count_ = 0;
};

}

void registerGemComposing(Features& features)
{
    features.view<GemComposeView>(gemComposePage);
}

}
