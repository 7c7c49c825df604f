#pragma once

#include "city/rules/town.h"
#include "game/module_base.h"

namespace vq
{

// Events of the city on the bus, besides those of PlotEvent.
namespace CityEvent
{
inline constexpr const char* BUILDING_BUILD = "BUILDING_BUILD";     // building: its kind, build_idu, lv
inline constexpr const char* BUILDING_LVUP = "BUILDING_LVUP";       // the same
inline constexpr const char* TECHNOLOGY_UNLOCK = "techologyUnlock"; // id
inline constexpr const char* TECHNOLOGY_LVUP = "techologyLvUp";     // id, lv
inline constexpr const char* SOLDIER_LV_UP = "soldierLvUp";         // id, lv
inline constexpr const char* START_CURE = "START_CURE";
inline constexpr const char* TRAIN_SOLDIER = "TRAIN_SOLDIER"; // id, num: they have joined the army
inline constexpr const char* COLLECT_RES = "COLLECT_RES";
inline constexpr const char* USE_ALTAR = "USE_ALTAR"; // experience was poured
}

// What "view.UseItemView" is opened with: the items of a type, for what is short or for a job.
struct UseItemArgs {
    enum class Mode { resource = 1, speedUp = 3, energy };

    Mode mode = Mode::resource;
    ItemType itemType{};
    std::string id; // the letter of the resource, and how much of it is needed in all
    std::int64_t num = 0;
    JobKind job = JobKind::build;
    int build_idu = 0;

    static void fields(auto& f)
    {
        f("mode", &UseItemArgs::mode), f("itemType", &UseItemArgs::itemType);
        f("id", &UseItemArgs::id), f("num", &UseItemArgs::num);
    }
};

// The player's city for as long as the game runs: what stands there, what is being done, and all that he can ask for.
// It tells the bus, the red dots and the phone by itself; what is seen and heard on the map is the map's business.
class CityMgr final : public MgrBase
{
public:
    static constexpr const char* key = "cityMgr";
    explicit CityMgr(Game& its);
    ~CityMgr() override;

    City city;
    SoldierList soldiers;
    Technologies research;
    CityBuffs buffs;

    // Ask it whatever there is to know: town().getBuildLvByIdu(slot), town().getStoreLimit("G").
    Town town() const;
    // As Town::workAt, but it also knows how long a cure takes in all, and the composition in the diamond factory.
    std::optional<Job> workAt(int slot) const;
    // As Town::productionAt, but empty from the tap of a harvest on.
    std::optional<Production> productionAt(int slot) const;

    // Once after anything of the above has changed, also by a job's or the second crew's time running out.
    mutable Signal<> changed;
    // A job that is bought whole has no jobStarted. Where the player fetches what it has made, jobCollected follows
    // jobEnded.
    mutable Signal<const Job&> jobStarted, jobEnded, jobCollected;
    mutable Signal<int, const std::string&, std::int64_t> harvested; // slot, letter, amount
    mutable Signal<> moved;                                          // a building stands on another slot

    // `then` follows a success unless its owner has gone. `atOnce` pays diamonds for the time and for what is short.
    using Then = std::function<void()>;
    void build(int slot, const std::string& kind, bool atOnce, Owner& owner, Then then = {});
    void upgrade(int slot, bool atOnce, Owner& owner, Then then = {});
    // Whatever stands on the other slot changes places with it.
    void move(int slot, int to, Owner& owner, Then then = {});
    void demolish(int slot, Owner& owner, Then then = {});
    void train(int slot, const std::string& soldier, int count, bool atOnce, Owner& owner, Then then = {});
    void cure(const Items& wounded, bool atOnce, Owner& owner, Then then = {});
    void upgradeSoldier(const std::string& soldier, bool atOnce, Owner& owner, Then then = {});
    void dismiss(const std::string& soldier, int count, bool wounded, Owner& owner, Then then = {});
    void study(const std::string& technology, bool atOnce, Owner& owner, Then then = {});
    void buySecondQueue();

    // For any job. askToFinish (view/dialogs/jobs.h) puts the question before finishNow.
    void finishFree(const Job& job);
    void finishNow(const Job& job, Owner& owner, Then then = {});
    void speedUp(const Job& job, const std::string& item, int count, Owner& owner, Then then = {});
    void collect(const Job& job);
    // The player can ask for help once for each job, even if the request fails. The guild answers the route "askHelp"
    // (build_idu, type). It calls hasAskedForHelp for what he has asked before, and decreaseColdTime when somebody has
    // helped.
    bool canGetHelp(const Job& job) const;
    void askForHelp(const Job& job);
    void hasAskedForHelp(const Job& job);
    void canAskAgain(); // for whatever runs, as he has a guild now
    void decreaseColdTime(const Job& job, std::int64_t seconds);

    // Shows in the purse at once; taps within a second go out together. Ask first when it would overflow the store.
    bool harvestOverflows(int slot) const;
    void harvest(int slot);

    // The next moment at which the stores lose what they can't hold.
    std::int64_t storesSpill() const;

    // Asks for the city and its soldiers anew: on a later visit, after a battle, back from the background.
    void refresh();
    void sendGetUserSoldierMsgToServer();
    void requestInstituteData();
    void requestSoldierAddition();
    // What research and the lord add to each kind of soldiers, by property.
    BindableArray<std::map<std::string, double>> additions;

    // The castle's two windows, which open when the server has answered.
    void openResProduct();
    void openBuffs(const std::string& firstIndex = {}); // the item to show first
    // Uses an item that gives a buff, or buys and uses it. With a count of 0 the request names no number, which means
    // one.
    void useBuff(const std::string& item, std::int64_t count, Owner& owner, Then then = {});
    // The experience pool: what the server has measured, and a pour into a hero. `over` follows whatever came of it.
    void viewExpPool();
    void pour(const std::string& hero, std::int64_t exp, Owner& owner, std::function<void(bool poured)> over);
    void sendEvaluateGameToServer(int answer);

    // Dialogs that many open.
    void openLackResView(const std::string& letter, std::int64_t amount = 0);
    void openSpeedUpView(const Job& job);

    // Has the map point at the best building or free slot for a kind ("B7"), or at a slot by its number.
    void openBuildSelectView(const Value& kindOrSlot);
    // The slot that the map shows beside its description; with 0 the camera goes back to where it was.
    Observable<int> inspected{0};

    // For the diamond factory to fill in: the end of its composition, 0 without one.
    Observable<std::int64_t> compositionTime{0};
    // The walls burn while this is set; the map clears it.
    Observable<bool> reslandIsAttacked{false};

private:
    void onLogin(const LoginBlocks& blocks, Hold ready) override;

    struct Inside;
    std::unique_ptr<Inside> inside_;
};

}
