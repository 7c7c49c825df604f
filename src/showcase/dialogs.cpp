/*
 * Puts message boxes, count boxes, cards, float messages and windows on show, each as a stop of
 * the walk "dialogs", many with texts that strain the layout. dialogRooms gives Visit a name and a
 * function for each stop, and that function opens the dialog in the game it is handed. The window
 * is opened by path, so dialogRooms registers ShowcaseWindow and, under the path that its tabs
 * name, ShowcasePage.
 */
#include "showcase.h"

#include "scene/text/plain_text.h"
#include "ui/notices/float_msg.h"
#include "ui/notices/notices.h"
#include "ui/tips/tips_island.h"
#include "ui/widgets/tab_bar.h"
#include "ui/windows/item_count_box.h"
#include "ui/windows/message_box.h"
#include "ui/windows/tabbed_window.h"
#include "ui/windows/verify_frame.h"

namespace vq
{

namespace
{

// Thai is written without spaces between words, so this line cannot be wrapped at blanks.
constexpr const char* thai = "คุณต้องการออกจากกิลด์และสละสิทธิ์ในคลังสมบัติทั้งหมดหรือไม่";
// Compounds such as Mannschaftstransportwagen, 25 letters long, need a wide line or a break within
// the word.
constexpr const char* german = "Möchtet Ihr die Verteidigungsaufstellung der Burgmauern wirklich auflösen? Sämtliche "
                               "Mannschaftstransportwagen kehren dann unverrichteter Dinge zurück.";

class ShowcasePage final : public View
{
public:
    explicit ShowcasePage(Game& its) : View(its, "showcase_page") {}
    void show(const ViewArgs& args) override { label("words").setString(args.as<std::string>()); }
};

class ShowcaseWindow final : public TabbedWindow
{
public:
    explicit ShowcaseWindow(Game& its) : TabbedWindow(its) {}

    void build() override
    {
        // words is a std::string and not a const char*, so that literals are converted before they
        // go into args, where ShowcasePage::show asks for that type.
        const auto page = [](std::string text, std::string icon, std::string words) {
            return WindowTab{
                .text = std::move(text), .icon = std::move(icon), .page = "showcase.page", .args = std::move(words)};
        };
        std::vector<WindowTab> tabs = {page("Members", "icon_friends", "Forty brave souls sit around the fire."),
                                       page("Siege", "icon_sword", ""), page("Verteidigung", "", german),
                                       page("ของขวัญ", "", thai)};
        // This has to come before setTabs, which takes the vector away.
        tabs[1].unlock = "SIEGE"; // a feature to come
        setTitleName("Guild Hall of the Evening Star");
        setTabs(std::move(tabs));
    }
    void show(const ViewArgs& args) override
    {
        TabbedWindow::show(args);
        // Counted from zero, 3 is the last of the four tabs. The button is dereferenced at once,
        // so build has to keep at least that many.
        bindRedDot(*part<QETabBar>("tabs").getBtnByIndex(3), {.offset = {-14, -14}}).setShow(true);
    }
};

void dialogRooms(Visit& visit)
{
    // The closure owns its options, so none of this function's locals are needed when the stop
    // runs. It is not mutable, which leaves the options unchanged for another run.
    auto box = [&](const char* name, MsgBoxOptions options) {
        visit.stop(fmt::format("box-{}", name),
                   [options = std::move(options)](Game& game) { createMsgBox(game, options); });
    };
    box("confirm", {.text = "The harvest has been brought in."});
    box("query", {.text = german, .type = MsgBoxType::eQuery});
    box("thai", {.text = thai, .moreText = "(มีคำเตือน)", .type = MsgBoxType::eQuery, .promptKey = "showcase"});
    box("price",
        {.text = "Let the builders work through the night? <color=orange>The Great Hall</color> is finished at once.",
         .type = MsgBoxType::eUseDiamond,
         .needItem = ItemCount{"D", 120},
         .promptKey = "showcase",
         .ticked = true});
    box("agree",
        {.text = "You leave the guild, with all that you have given to it.", .mustAgree = "I know what I am doing"});
    box("update", {.text = "A new chapter is ready for you.", .type = MsgBoxType::eUpdateNormal});
    box("forced",
        {.text = "The road ahead is closed until you have the new chapter.", .type = MsgBoxType::eUpdateForce});
    box("no-wifi", {.text = "The new chapter has 48 MB, and there is no Wi-Fi.", .type = MsgBoxType::eNonWifi});
    // {0} three times repeats the one argument, about 450 characters in a single box.
    box("long", {.text = fmt::format("{0} {0} {0}", german), .type = MsgBoxType::eQuery, .promptKey = "showcase"});
    box("input", {.text = "Which code did the herald give you?", .input = true});
    box("vip", {.text = plainText("ملكة الصحراء") + " asks you to join her in the golden hall.",
                .type = MsgBoxType::eLvUpVip});

    box("rewards", {.text = "The kingdom has grown. Thank you for your patience!",
                    .type = MsgBoxType::eUpdateFinish,
                    .reward_list = {{"D", 100}, {"G", 20000}, {"PW1", 3}}});
    // The answer goes to an empty function, here and in the count boxes: these stops show the
    // question and act on nothing.
    visit.stop("box-type", [](Game& game) { askForWord(game, {"guild_dissolutionT"}, game, [](bool) {}); });
    visit.stop("resource-point", [](Game& game) {
        showResourceTips(*game.scenes.getScene(), game.stage.centre(), {.flag = "W", .lv = 7, .product = "1200/h"});
    });
    auto count = [&](const char* name, ItemCountOptions options) {
        visit.stop(fmt::format("count-{}", name),
                   [options = std::move(options)](Game& game) { askItemCount(game, options, game, [](int) {}); });
    };
    count("use", {.id = "PW1", .most = 12, .num = 12});
    // The price follows the count: 7 pieces make 3150, and the most, 40, make 18000.
    count("sell", {.titleName = "word_sell",
                   .button = "word_sell",
                   .id = "EXPH2",
                   .most = 40,
                   .num = 7,
                   .coin = "G",
                   .price = [](int num) { return 450 * num; }});
    visit.stop("count-buy", [](Game& game) { game.routes.goTo("buyItem", {{"id", "FS2"}}); });

    // args is captured by copy, as it must be: the default is a temporary that ends with the call.
    // The name "mid" gives both the stop "dialog-mid" and the path "showcase.mid".
    auto dialog = [&](const std::string& name, const ViewArgs& args = {}) {
        visit.stop("dialog-" + name,
                   [path = "showcase." + name, args](Game& game) { game.scenes.getScene()->views.open(path, args); });
    };
    // These two have no class of their own. The constructor of View is given a name besides the
    // game, so a function makes them, while the two classes below are built from the game alone.
    visit.features.view("showcase.mid", [](Game& game) { return std::make_unique<View>(game, "showcase_mid"); });
    visit.features.view("showcase.tall", [](Game& game) { return std::make_unique<View>(game, "showcase_tall"); });
    visit.features.view<ShowcasePage>("showcase.page");
    visit.features.view<ShowcaseWindow>("showcase.window");
    dialog("mid");
    dialog("tall");
    dialog("window", AtTab{2});

    visit.stop("guild-banner", [](Game& game) { showGuildMsg(game, "Rowena Briar has helped with your barracks."); });
    visit.stop(
        "news",
        [](Game& game) {
            showFloatMsg(game,
                         {.id = "showcase",
                          .text1 = "Ein neues Reittier steht im Stall!",
                          .text2 = "Es scharrt mit den Hufen und wartet ungeduldig auf seinen Herrn.",
                          .btntext = "word_receive",
                          .item = "MT3"},
                         game);
        },
        1.6);
    visit.stop(
        "news-short",
        [](Game& game) {
            showFloatMsg(game, {.id = "showcase", .text1 = "The arena has opened its gates.", .item = "MT3"}, game);
        },
        1.6);
}

const Walk dialogsWalk = showcase("dialogs", dialogRooms);

}

}
