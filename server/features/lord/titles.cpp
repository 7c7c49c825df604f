/*
 * Follows a player's achievements and titles, and gives him what they bring. How far he has come
 * is counted afresh from his deeds and belongings, while the level he was rewarded for is stored
 * and serves as a floor beneath that count. `grantEarned` and `rewardAchievements`, both
 * registered with `afterEach`, turn progress into titles and letters. Other features give titles
 * through `grantTitles`, and a title that lasts for a time is taken away by a delayed job.
 */
#include "lord/rules/actions.h"

#include "city/rules/town.h"
#include "hero/rules/hero.h"
#include "server/features/lord/lord.h"
#include "server/features/mail.h"
#include "server/features/sign_in.h"

namespace vq::server
{

namespace
{

// All titles he owns, by id. The one he wears stands in `Lord` as well, with a copy of its end
// time, so both places must be changed together.
struct Titles {
    static constexpr auto block = "titles";
    OwnedTitles owned;
    static void fields(auto& f) { f("owned", &Titles::owned); }
};

// `rewardAchievements` walks only the entries in here, so an achievement brings letters only once
// `beginAchievements` has made an entry for it.
struct AchievementRewards {
    static constexpr auto block = "achievementRewards";
    std::map<std::string, int> levels; // up to which he has had them
    static void fields(auto& f) { f("levels", &AchievementRewards::levels); }
};

// How many of something have come so far.
std::int64_t countOf(Call& call, const std::string& what, int value)
{
    const Lord& lord = call.mine<Lord>();
    // `value` is the least that counts: heroes with 5, 3 and 6 stars make 2 for a value of 5. Only
    // heroes and equipment look at it.
    const auto heroesWith = [&](int Hero::*figure) {
        return std::ranges::count_if(call.mine<Heroes>().had,
                                     [&](const auto& hero) { return hero.second.*figure >= value; });
    };
    const auto strong = [&](const auto& piece) { return piece.second.streng >= value; };
    if (what == "lord_lv")
        return lord.lv;
    if (what == "lord_eq")
        return std::ranges::count_if(lord.equip_on, strong) + std::ranges::count_if(lord.equip_bag, strong);
    if (what == "hero_star")
        return heroesWith(&Hero::star);
    if (what == "hero_rank")
        return heroesWith(&Hero::military_lv);
    if (what == BuildId::castle)
        return townOf(call).castleLv();
    // Names without a branch of their own are taken for noted deeds, so a new count worked out
    // from his belongings needs its branch above this line.
    if (what != "technology")
        return call.deeds(what, "");
    std::int64_t levels = 0;
    const Town town = townOf(call);
    for (const auto& [id, any] : town.research.tech)
        levels += town.techLv(id);
    return levels;
}

std::int64_t towards(Call& call, const LordAchievement& goal, std::size_t level)
{
    // There may be fewer values than levels; the last one then serves the higher levels. With
    // values 3 and 5, level 1 is counted with 3, and levels 2 and 4 with 5. `level` must be at
    // least 1, or the index would wrap around.
    return goal.value.empty() ? 0 : countOf(call, goal.counts, goal.value[std::min(level, goal.value.size()) - 1]);
}

bool reaches(Call& call, const LordAchievement& goal, std::size_t level)
{
    // The range is tested first, because the rest uses `level - 1` as an index. A level beyond the
    // last is never reached, which is what ends the loops that climb level by level.
    return level >= 1 && level <= goal.num.size() && towards(call, goal, level) >= goal.num[level - 1];
}

Achievements achievementsOf(Call& call)
{
    Achievements all;
    for (const auto& [id, goal] : call.table<LordAchievement>()) {
        const int level = achievementLevel(call, id);
        // Tells the progress towards the next level. After the last level the count simply goes
        // on, with the last value.
        all[id] = {level, towards(call, goal, static_cast<std::size_t>(level) + 1)};
    }
    return all;
}

// What an account begins with is not his own doing.
void beginAchievements(Call& call)
{
    for (const auto& [id, goal] : call.table<LordAchievement>())
        call.mine<AchievementRewards>().levels.try_emplace(id, achievementLevel(call, id));
}

// Whatever he does may bring a new star, and a letter with its reward.
void rewardAchievements(Call& call)
{
    for (auto& [id, done] : call.mine<AchievementRewards>().levels)
        if (const LordAchievement* goal = call.table<LordAchievement>().find(id))
            for (; reaches(call, *goal, static_cast<std::size_t>(done) + 1); ++done)
                sendLetter(call, call.uid(),
                           {.subject = "mail_achievement_subject",
                            .content = "mail_achievement_content",
                            .words = {fmt::format("achievement_name_{}_{}", id, done + 1)},
                            .things = goal->reward.at(static_cast<std::size_t>(done))});
}

void grant(Call& call, const std::string& id, const LordTitle& title)
{
    OwnedTitle& owned = call.mine<Titles>().owned[id];
    if (title.time > 0) {
        owned = {0, call.now() + title.time};
        // The job names no title, since `dropEnded` looks through all of them. When a title is
        // renewed, the job of the earlier grant still comes, but the title is judged by its new
        // end.
        call.later(title.time, "title.ends");
        if (Lord& lord = call.mine<Lord>(); lord.title.get() == id)
            lord.title_end_time = *owned.end_time;
    }
    call.push(call.uid(), push::title, {id, owned.end_time});
}

void grantEarned(Call& call)
{
    // One fulfilled condition is enough. Ownership is looked up anew for each condition, so a
    // title that meets two of them is still given once.
    for (const auto& [id, title] : call.table<LordTitle>())
        for (const auto& [deed, level] : title.params)
            if (const LordAchievement* goal = call.table<LordAchievement>().find(deed);
                goal && !call.mine<Titles>().owned.contains(id) &&
                reaches(call, *goal, static_cast<std::size_t>(level)))
                grant(call, id, title);
}

// He hears only of the one that he wears.
void dropEnded(Call& call)
{
    Lord& lord = call.mine<Lord>();
    OwnedTitles& owned = call.mine<Titles>().owned;
    std::erase_if(owned, [&](const auto& title) { return !title.second.holdsAt(static_cast<double>(call.now())); });
    if (lord.title->empty() || owned.contains(lord.title))
        return;
    // Told before the two fields are cleared, because the message carries their old values.
    call.push(call.uid(), push::title, {lord.title, lord.title_end_time});
    lord.title = "";
    lord.title_end_time = 0;
}

TitleNews wearTitle(Call& call, const WearTitle& order)
{
    // An order without a title leaves this as it is made, and so takes off what he wears. A title
    // without an end is noted as 0 in `Lord`.
    TitleNews worn;
    if (const auto& id = order.title) {
        const OwnedTitles& owned = call.mine<Titles>().owned;
        call.require(owned.contains(*id), "lord_title_ended");
        worn = {*id, owned.at(*id).end_time};
    }
    call.mine<Lord>().title = worn.title;
    call.mine<Lord>().title_end_time = worn.end_time.value_or(0);
    return worn;
}

}

void grantTitles(Call& call, const std::string& deed, int level)
{
    // A deed at level 3 also gives the titles that need 1 or 2. A lasting title that he owns is
    // passed over, so he isn't told of it twice.
    for (const auto& [id, title] : call.table<LordTitle>())
        if (const auto needs = title.params.find(deed); needs != title.params.end() && needs->second <= level)
            if (title.time > 0 || !call.mine<Titles>().owned.contains(id))
                grant(call, id, title);
}

int achievementLevel(Call& call, const std::string& id)
{
    // What he has earned stays his, even when he sells what earned it.
    const auto& earned = call.mine<AchievementRewards>().levels;
    const auto had = earned.find(id);
    // Climbs from the rewarded level for as long as the next one is reached. If he was rewarded
    // for 2 and his belongings now bear out only 1, the answer is still 2.
    auto level = static_cast<std::size_t>(had == earned.end() ? 0 : had->second);
    while (reaches(call, call.table<LordAchievement>().at(id), level + 1))
        ++level;
    return static_cast<int>(level);
}

void addTitles(Actions& actions)
{
    actions.afterEach(grantEarned);
    actions.on(action::viewAchievements, achievementsOf);
    actions.common<SignInSteps>()->push_back(beginAchievements);
    actions.afterEach(rewardAchievements);
    // The name must be the one that `grant` gives to `call.later`.
    actions.job("title.ends", dropEnded);
    actions.on(action::viewTitles, [](Call& call) { return call.mine<Titles>().owned; });
    actions.on(action::wearTitle, wearTitle);
}

}
