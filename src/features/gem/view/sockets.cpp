/*
 * Shows the workshop pages for setting gems and for forging sockets, and the window that asks how
 * far to forge. Both pages share a base that lists the socketed pieces, keeps one chosen and hands
 * it to the page's own showWork. Taps send requests through the gem manager, while changes to the
 * gear or the item list rebuild the list and redraw the chosen piece. The choice sits in a shared
 * object that comes with the page's arguments, so it can outlast the page.
 */
#include "bag/model/item_mgr.h"
#include "bag/rules/trades.h"
#include "gem/view/workshop.h"
#include "scene/animation.h"
#include "scene/particles.h"
#include "ui/lists/piece_list.h"
#include "ui/look.h"
#include "ui/tips/tips_items.h"
#include "ui/tips/tips_lord.h"
#include "vip/rules/vip.h"

namespace vq
{

namespace
{

constexpr const char* rapidForgeView = "app.View.Gem.RapidForgeView";

// A page with the pieces that have sockets at its left, and the chosen one beside them.
class SocketPage : public LordView
{
public:
    SocketPage(Game& its, std::string layout) : LordView(its, std::move(layout)), gems(its.get<GemMgr>()) {}

    // Final, so that a page adds its own handlers in connect(), which runs after the shared parts
    // are wired.
    void build() final
    {
        // The item list counts as well as the gear, because calls() judges a piece by the whole
        // books, not by the piece alone.
        const auto changed = [this](const auto&...) { offerPieces(); };
        lord.equip_on.bindUpdate(*this, changed);
        lord.equip_bag.bindUpdate(*this, changed);
        game.get<UserItemMgr>().bag.item_list.bindUpdate(*this, changed);
        part<PieceList>("pieces").onChosen([this](const std::string& idu) {
            // Remembered outside the list, so that offerPieces can find the piece again when the
            // page is built anew.
            choice_->piece = idu;
            showChosen();
        });
        part<QEIcons>("piece").onClicked([this] { showEquipTips(game, part<Node>("piece"), chosen(), false); });
        connect();
    }

    void show(const ViewArgs& args) final
    {
        // With arguments the page shares the choice of its tab; without them it goes on with the
        // one it has.
        if (!args.empty())
            choice_ = args.as<KeptChoice>();
        offerPieces();
    }

protected:
    virtual void connect() = 0;
    // The second line of its row, and whether its dot is lit.
    virtual std::string noteOn(const LordEquip& piece) const = 0;
    virtual bool calls(const LordEquip& piece) const = 0;
    // Runs again after each change of the data, so an override has to set everything that may
    // differ from piece to piece, including what must be hidden again.
    virtual void showWork(const LordEquip& piece) = 0;

    // The list says what is chosen now; choice_->piece is the memory to fall back on.
    const std::string& chosen() const { return part<PieceList>("pieces").chosen(); }
    // Needs a chosen piece that the lord still has. Handlers that may run without one should use
    // chosen() and look it up themselves.
    const LordEquip& chosenPiece() const { return game.books.need(findEquipByIdu(lord, chosen())); }

    GemMgr& gems;

private:
    void offerPieces()
    {
        std::vector<LordEquip> pieces = socketedPieces(game.books);
        std::ranges::stable_sort(pieces, {}, [this](const LordEquip& piece) {
            // False sorts before true, so worn pieces come first, then the order of their kind,
            // then the higher streng. A worn piece with streng 3 stands before an unworn one with
            // 9; among unworn pieces of equal sort, 9 stands before 3. Ties keep the order they
            // came in.
            return std::tuple(slotWorn(lord, piece.eq_idu) == 0, equipKind(tables, piece.id).sort, -piece.streng);
        });
        std::vector<ListedPiece> listed;
        for (const LordEquip& piece : pieces)
            listed.push_back({.key = piece.eq_idu,
                              .icon = {.id = piece.id},
                              .name = "item_name_" + piece.id,
                              .quality = equipKind(tables, piece.id).quality,
                              .note = noteOn(piece),
                              .ribbon = slotWorn(lord, piece.eq_idu) > 0 ? "forging_worn" : "",
                              .calls = calls(piece)});
        part<PieceList>("pieces").offer(std::move(listed));
        // Three cases in order: the list's own choice if the lord still has it, then the
        // remembered piece, then the first in the list. The first case redraws directly, since the
        // key stays the same while the piece behind it may have changed. With no pieces an empty
        // key is chosen.
        if (findEquipByIdu(lord, chosen()))
            showChosen();
        else if (findEquipByIdu(lord, choice_->piece))
            part<PieceList>("pieces").choose(choice_->piece);
        else
            part<PieceList>("pieces").choose(pieces.empty() ? "" : pieces.front().eq_idu);
    }

    void showChosen()
    {
        const LordEquip* piece = findEquipByIdu(lord, chosen());
        label("empty").visible(!piece);
        part<Node>("work").visible(piece != nullptr);
        // Leaving here means that showWork can count on a real piece.
        if (!piece)
            return;
        part<QEIcons>("piece").show({.id = piece->id});
        showWork(*piece);
    }

    KeptChoice choice_ = std::make_shared<WorkshopChoice>();
};

// The jeweller's bench: the piece with its four sockets, above the gems in the bag. A tap sets one of these, and a tap
// on one that is set takes it out.
class GemInsertView final : public SocketPage
{
public:
    explicit GemInsertView(Game& its) : SocketPage(its, "gem_insert") {}

private:
    void connect() override
    {
        constexpr float arrowStep = 80;
        const UserItemMgr& items = game.get<UserItemMgr>();
        // The strip is tied to all goods of the bag and narrows them itself: the last function
        // lets only gems through, the one before it orders them by their configured sort.
        list("strip").show(
            items.goods,
            [this](ListRow& row, const Goods& gem) {
                row.part<QEIcons>("gem").show({.id = gem.id, .num = gem.num});
                // The id is copied into the handler, so the tap doesn't depend on the goods entry
                // still being there.
                row.onClicked([this, id = gem.id] { set(id); });
            },
            [&items](const Goods& a, const Goods& b) {
                return items.getConfigById(a.id).sort < items.getConfigById(b.id).sort;
            },
            [&items](const Goods& it) { return items.getConfigById(it.id).type == ItemType::GEM; });
        connectArrows(list("strip"), button("earlier"), button("later"), arrowStep);
        button("buy").onClicked([this] { game.routes.goTo("gem_buy"); });
        button("remove_all").onClicked([this] { gems.gemInsertView({SetGem::removeAll, chosen()}); });
    }

    std::string noteOn(const LordEquip& piece) const override
    {
        // The lord level that the piece needs, followed by a small picture for each gem set in it,
        // all in one rich text.
        std::string note = tr("lord_level", equipKind(tables, piece.id).need_lordlv) + " ";
        for (const auto& [socket, id] : piece.gem)
            note += fmt::format("<a img={}_80_80 scale=0.3></a>", id);
        return note;
    }

    bool calls(const LordEquip& piece) const override { return checkCanInsertGem(game.books, piece); }

    void showWork(const LordEquip& piece) override
    {
        label("piece_name").setString("item_name_" + piece.id);
        button("remove_all").setIsEnabled(!piece.gem.empty());
        // The piece lists only filled sockets, numbered from 1, while the row list wants an entry
        // for every socket. A gem in socket 3 goes to index 2, and the rest stay empty to mean
        // free. The range check keeps an odd socket number from writing outside the vector.
        std::vector<std::string> sockets(socketsPerPiece);
        for (const auto& [socket, id] : piece.gem)
            if (socket >= 1 && socket <= socketsPerPiece)
                sockets[static_cast<std::size_t>(socket - 1)] = id;
        list("sockets").show(std::move(sockets), [this](ListRow& row, const std::string& id) { fillSocket(row, id); });

        // The strip hears of a change after this page does.
        constexpr int tag = 2310;
        performWithDelay([this] { showStripEnds(); }, 0, tag);
    }

    // Reads the count and the ends from the strip, so it has to run after the strip is refilled;
    // any earlier and the hint and arrows would follow the old bag.
    void showStripEnds()
    {
        label("no_gems").plain(tr("gem_none_in_bag") + wayToGems()).visible(list("strip").getCounts() == 0);
        button("earlier").setIsEnabled(!list("strip").isSideLeft());
        button("later").setIsEnabled(!list("strip").isSideRight());
    }

    // For a lord without gems: where he gets some.
    std::string wayToGems() const
    {
        // Caskets already in the bag come first, as they are the nearest source. Otherwise tasks
        // are named only while gems are not for sale, together with the reason for that.
        if (game.books.count("GEM_BOX1") > 0)
            return "\n" + tr("gem_in_caskets");
        const std::string notYet = game.unlocks.whyNotForSale(std::to_string(static_cast<int>(ItemType::GEM)));
        return notYet.empty() ? "" : "\n" + tr("gem_from_tasks") + "\n" + notYet;
    }

    void fillSocket(ListRow& row, const std::string& id)
    {
        // The row key is the zero-based place as text, so "0" is socket 1, the numbering that the
        // requests and the tables use.
        const int socket = std::stoi(row.key()) + 1, opensAt = socketOpensAt(tables, socket);
        // A gem outweighs the lock: a filled socket is shown as filled whatever the lord's level.
        // An empty one that opens at 20 is locked at 19 and free at 20.
        const bool holds = !id.empty(), locked = !holds && lord.lv < opensAt;
        row.picture("lock").visible(locked);
        row.picture("gem").visible(holds);
        row.label("bonus").visible(holds);
        constexpr float nameWidth = 196, nameHeight = 26, nameAlone = 52;
        // With a gem the name shares the row with the bonus, so it gets half the height and moves
        // 12 off the middle. Alone it may take two lines' height in the centre.
        row.label("name")
            .shrink(nameWidth, holds ? nameHeight : nameAlone)
            .pos(row.label("name").pos().x, row.size().height / 2 + (holds ? 12 : 0));
        Sprite& glow = row.picture("glow");
        // The fade below may have left the glow anywhere between 110 and 255, so it starts again
        // from full.
        glow.visible(holds).opacity(255);
        if (!holds) {
            row.label("name")
                .setString(locked ? tr("seven_task_3", opensAt) : "GEM_tips1")
                .color(colorOf(locked ? "lightbrown" : "grassgreen"));
            // Replaces the handler from an earlier filling of this row, which would still ask to
            // take out a gem that is gone.
            return row.onClicked([] {});
        }
        constexpr int glowTag = 1;
        const GemGrade gem = GemGrade::of(id);
        glow.run(forever(sequence(fadeTo(0.9, 110), fadeTo(0.9, 255))), glowTag);
        row.picture("gem").picture(id + "_80_80");
        row.label("name").setString("item_name_" + id).color(colorOf(colorOfItem(id)));
        // An id that isn't a gem grade has no attribute to look up, so the bonus text is left
        // alone.
        if (gem.kind > 0)
            row.label("bonus").plain(
                fmt::format("{} +{}", tr(std::string("boss_") + gem.attribute().name), gem.value(tables)));
        row.onClicked([this, id, socket] { gems.gemInsertView({SetGem::unset, chosen(), id, socket}); });
    }

    void set(const std::string& id)
    {
        // Sockets count from 1, which leaves 0 to mean that none is free. In that case nothing is
        // sent and the player gets a message. The light shines only once the request has been
        // answered.
        const int socket = firstFreeSocket(chosenPiece());
        if (socket == 0)
            return game.prompts->showMsg("gem_no_socket");
        gems.gemInsertView({SetGem::set, chosen(), id, socket}, *this, [this](auto&) { shine(); });
    }

    void shine()
    {
        constexpr double seconds = 3;
        Node& light = part<Node>("light").addChild(getPlayingAnimation("gemLight"));
        // Waits 2.5 seconds, fades for 0.5 and then removes itself; without the removal each gem
        // set would leave another node behind.
        light.run(sequence(wait(seconds - 0.5), fadeOut(0.5), removal()));
        flash(part<Node>("piece"), "history_power_up", 1.2f);
    }
};

// What the question for a level is opened with.
struct RapidForging {
    int lv = 0; // that the piece has
    // Called with the chosen level after the question has closed.
    std::function<void(int target)> confirmed;
};

// Asks up to which level the smith shall go on.
class RapidForgeView final : public View
{
public:
    explicit RapidForgeView(Game& its) : View(its, "gem_rapid_forge") {}

    void build() override
    {
        button("lower").onClicked([this] { aimAt(target_ - 1); });
        button("higher").onClicked([this] { aimAt(target_ + 1); });
        button("confirm").onClicked([this] {
            // Function and level are copied into a local first, because closing may take the view
            // and its members with it. Nothing after closeView() may touch this view.
            const auto confirmed = std::bind_front(asked_.confirmed, target_);
            closeView();
            confirmed();
        });
    }

    void show(const ViewArgs& args) override
    {
        asked_ = args.as<RapidForging>();
        // Starts at the lowest level that is a gain: for a piece at 4 that is 5.
        aimAt(asked_.lv + 1);
    }

private:
    void aimAt(int level)
    {
        // The level isn't clamped here; switching off the buttons at both ends keeps the steps in
        // range. For a piece at 4, "lower" is off at 5, and "higher" goes off at topForgingLevel.
        target_ = level;
        label("target").plain(fmt::format("{}/{}", level, topForgingLevel));
        button("lower").setIsEnabled(level > asked_.lv + 1);
        button("higher").setIsEnabled(level < topForgingLevel);
    }

    RapidForging asked_;
    int target_ = 0;
};

std::string asPercent(double share)
{
    // Shares are fractions, so 0.15 is handed on as 15.
    return inPercent(share * 100);
}

// The anvil: what the gems of a piece gain by its forging now and a level higher, and the price and the chance of a
// try.
class GemForgeView final : public SocketPage
{
public:
    explicit GemForgeView(Game& its) : SocketPage(its, "gem_forge") {}

private:
    void connect() override
    {
        part<Node>("embers").add<Particles>("forge_embers").size(60, 4);
        button("rules").onClicked([this] { showTips(button("rules"), std::string_view("forge_tips6")); });
        button("svip").onClicked([this] { showTips(button("svip"), svipTips()); });
        button("more").onClicked([this] { showWayTo(game, forgingTool, 1); });
        button("rapid").onClicked([this] { askForTarget(); });
    }

    std::string noteOn(const LordEquip& piece) const override { return tr("forge_tips12", piece.gem_s); }
    bool calls(const LordEquip& piece) const override { return canForgeSockets(game.books, piece); }

    void showWork(const LordEquip& piece) override
    {
        // Null means there is no further level. The panel then gets an empty price and the text
        // for the limit, and the part about the attempt is hidden.
        const SocketForging* step = nextForging(tables, piece.gem_s);
        label("piece_name")
            .plain(fmt::format("{} ({})", tr("item_name_" + piece.id), noteOn(piece)))
            .color(colorOf(colorOfItem(piece.id)));
        // The panel's button runs the page's own action: a forging without a target if a tool is
        // at hand, otherwise what checkPrice shows. The void() only gives both branches the same
        // type.
        part<UpgradePanel>("upgrade").show(
            game, {.now = fmt::format("{} ({}/{})", tr("castle_nowrRank"), piece.gem_s, topForgingLevel),
                   .next = fmt::format("{} ({}/{})", tr("castle_nextLevel"), piece.gem_s + 1, topForgingLevel),
                   .lines = gainsOf(piece),
                   .price = step ? step->demand : Items(),
                   .button = "forge_tips11",
                   .atLimit = step ? "" : "forge_tips9",
                   .instead = [this] { hasTools() ? forge({}) : void(); }});
        part<Node>("attempt").visible(step != nullptr);
        if (!step)
            return;
        button("more").visible(canPay(game.books, step->demand)); // what he is short of has a plus of its own
        label("chance").plain(tr("forge_tips8") + " " + asPercent(forgingChance(game.books, piece.gem_s)));
        // A floor of 0 means that nothing holds the level, so the text warns that it may fall.
        const int floor = forgingFloor(game.books);
        label("floor").plain(floor > 0 ? tr("forge_tips5") + " " + tr("lord_level", floor) : tr("forge_may_fall"));
    }

    // The share, and what that comes to for each gem.
    std::vector<Upgrade::Line> gainsOf(const LordEquip& piece) const
    {
        // Shares of 0.10 now and 0.15 next appear as 10 percent, and as 10 percent with 5 more
        // beside it. This runs without a further step too, so the level above the piece's own is
        // asked for even then.
        const double now = forgingShare(tables, piece.gem_s), next = forgingShare(tables, piece.gem_s + 1);
        std::vector<Upgrade::Line> lines{{"GEM_tips8", asPercent(now), asPercent(now) + " +" + asPercent(next - now)}};
        for (const auto& [socket, id] : piece.gem)
            if (const GemGrade gem = GemGrade::of(id); gem.kind > 0) {
                // The value of the gem itself plus what forging adds at that level: 100 with a
                // bonus of 12 is shown as 112.
                const auto at = [&](int level) {
                    return std::to_string(gem.value(tables) + forgedBonus(tables, gem.value(tables), level));
                };
                lines.push_back({std::string("boss_") + gem.attribute().name, at(piece.gem_s), at(piece.gem_s + 1)});
            }
        return lines;
    }

    ForgingTips svipTips() const
    {
        ForgingTips tips;
        // Levels are asked for by number from 1 up to the size of the table, so they have to run
        // without gaps. The entry at index 0 belongs to level 1.
        for (int level = 1; level <= static_cast<int>(tables.get<SvipLevel>().size()); ++level) {
            const SvipLevel::Effect& help = getConfigBySvipLv(tables, level).effect;
            tips.levels.push_back({help.success_lv, help.Bottom_lv});
        }
        return tips;
    }

    // Without any, the player is shown the way to them.
    bool hasTools() { return checkPrice(*this, game, {{forgingTool, 1}}); }

    void askForTarget()
    {
        if (!hasTools())
            return;
        // The question is a window of its own and may be answered when this page is gone, hence
        // the weak reference and the test before forging.
        gems.openView(rapidForgeView, RapidForging{chosenPiece().gem_s, [page = Weak(this)](int target) {
                                                       if (page)
                                                           page->forge(target);
                                                   }});
    }

    void forge(std::optional<int> target)
    {
        // Taken before the request, because the piece may already carry its new level when the
        // answer is handled. From 5 to 3 the gain is -2, which picks the text for a loss with the
        // number 2; a gain of 0 has a text without a number.
        const int before = chosenPiece().gem_s;
        gems.forgeGem(gems.orderFor(chosen(), target), *this, [this, before, target](const GemForged& drawn) {
            const int gain = drawn.final_lv - before;
            game.prompts->showMsg(gain == 0 ? "forge_tips16"
                                            : tr(gain > 0 ? "forge_tips14" : "forge_tips15", std::abs(gain)));
            strikeAnvil(picture("hammer"), part<Node>("piece"), target ? 3 : 1);
        });
    }
};

}

void registerSocketPages(Features& features)
{
    // The page constants are the ones the tabs open, so view and tab can't drift apart.
    features.view<GemInsertView>(gemInsertPage);
    features.view<GemForgeView>(gemForgePage);
    features.view<RapidForgeView>(rapidForgeView);
}

}
