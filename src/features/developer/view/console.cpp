/*
 * Runs commands typed into a single line. Return hands the text to onCmd, which splits it at
 * spaces, looks up the first word in the table and calls the function found there with all the
 * words; an unknown word is only printed. The functions open windows, follow routes, flip build
 * settings or ask the server. registerConsole also sets the function that opens the window, or
 * closes it if it is open.
 */
#include "core/log.h"
#include "developer/rules/actions.h"
#include "developer/view/developer.h"
#include "game/usage_report.h"
#include "guide/model/guide_mgr.h"
#include "hub/model/hub_ways.h"
#include "task/model/task_mgr.h"
#include "test_battle/model/debug_mgr.h"
#include "ui/view.h"
#include "ui/widgets/text_input.h"

namespace vq
{

namespace
{

using Words = std::vector<std::string>; // the command itself is the first

// What was typed behind the command.
std::string argument(const Words& words)
{
    // Later words are ignored: "领取任务 12 13" gives "12". Without a second word the result is empty,
    // which callers take as nothing to do or pass on.
    return words.size() > 1 ? words[1] : "";
}

// Begins with one empty word, so front() is valid even for an empty line. Two spaces in a row
// leave an empty word between them: "a", "" and "b".
Words split(const std::string& line)
{
    Words words{""};
    for (const char letter : line)
        letter == ' ' ? words.emplace_back() : words.back() += letter;
    return words;
}

// Sends what no button sends, and shows the answer.
template <class Asked>
void ask(Game& game, const Agreed<Asked>& action, const Asked& asked)
{
    // Only the action's name is used here, so a change to the ledger attached to an action would
    // not be carried out. The answer comes later, which is why the callback holds the game and
    // none of the locals.
    game.network.sendMsgToServer(game, action.name, writeRecord(asked), [&game](const ServerReply& reply) {
        game.prompts->showMsg(reply.success() ? "gm_done" : reply.msg);
    });
}

auto goTo(const char* route)
{
    // Keeps the pointer and not the text, so the route must live as long as the table, as a
    // literal does. The same holds for openIt.
    return [route](Game& game, const Words&) { game.routes.goTo(route); };
}

auto openIt(const char* path)
{
    return [path](Game& game, const Words&) { game.scenes.getScene()->openView(path); };
}

// The pointer to a member lets one function serve both the music and the effects setting.
auto allow(bool BuildConfig::*sound, bool on)
{
    return [sound, on](Game& game, const Words&) {
        game.device.config.*sound = on;
        // Looks at the music setting whichever of the two was changed. Switching music on only
        // sets the flag; nothing is started here.
        if (!game.device.config.MUSIC_BGM)
            game.device.music.stopMusic();
    };
}

void showArtText(Game& game, const Words&)
{
    constexpr int aboveAll = 999999;
    QELabel& sample = game.scenes.getScene()->add<QELabel>(TextOptions{
        .text = "dev_art_text", .color = "white", .outline = "black", .outlineWidth = 1, .paint = "paint_gold"});
    sample.pos(game.stage.centre()).z(aboveAll);
}

void drawSword(Game& game, const Words&)
{
    // The cast gives null in any scene that is no HubPlace, and the command then does nothing.
    if (auto* hub = dynamic_cast<HubPlace*>(game.scenes.getScene()))
        hub->doLordTakeSword({});
}

void acceptTask(Game& game, const Words& words)
{
    if (const std::string id = argument(words); !id.empty())
        game.get<TaskMgr>().acceptTaskRequest(id, game);
}

void skipTask(Game& game, const Words& words)
{
    if (const std::string id = argument(words); !id.empty())
        ask(game, action::skipTask, {id, getTaskAtt(id)});
}

void testStage(Game& game, const Words& words)
{
    // Without a second word the id is left unset, which is not the same as an empty id.
    ask(game, action::tryStage, {words.size() > 1 ? std::optional(words[1]) : std::nullopt});
}

void tellMemory(Game& game, const Words&)
{
    // The shift divides by 1048576 and drops the rest: 3000000 bytes are told as 2 MB.
    printInfo("pictures take {} MB; the program takes {} MB", game.device.pictures->bytes() >> 20,
              fmt::join(game.device.platform->getAppProgressInfo(), ", "));
}

// The words are typed as they stand.
const std::map<std::string, std::function<void(Game&, const Words&)>> commands = {
    {"GM", [](Game& game, const Words&) { openGm(game); }},
    {"测试艺术字", showArtText},
    {"领取任务", acceptTask},
    {"拔剑", drawSword},
    {"跳过任务", skipTask},
    {"副本", testStage},
    {"领取奖励", [](Game&, const Words&) {}},
    {"主城", goTo("main_city")},
    {"地下城", goTo("dungeon_entry")},
    {"竞技场", goTo("arena_npc")},
    {"迷你卡美洛", goTo("camelot")},
    {"卡美洛", goTo("camelot")},
    {"护送", goTo("escort")},
    {"公会战", goTo("UNIONWAR")},
    {"世界Boss", openIt("app.WorldBoss.view.BossSelectView")},
    {"资源岛", goTo("res_island")},
    {"跳到引导", [](Game& game, const Words& words) { game.get<GuideMgr>().gotoStep(argument(words)); }},
    {"关闭音乐", allow(&BuildConfig::MUSIC_BGM, false)},
    {"开启音乐", allow(&BuildConfig::MUSIC_BGM, true)},
    {"关闭音效", allow(&BuildConfig::MUSIC_EFFECT, false)},
    {"开启音效", allow(&BuildConfig::MUSIC_EFFECT, true)},
    {"接任务", acceptTask},
    {"纹理个数", tellMemory},
    {"内存", tellMemory},
    {"消息信息", [](Game& game, const Words&) { game.events.getEventInfo(); }},
    {"重启", [](Game& game, const Words&) { game.restart(); }},
    {"SERVER", openIt(languageSwitch)},
    {"resinfo", [](Game& game, const Words&) { saveFileUsedInfo(game); }},
    {"folderinfo", [](Game& game, const Words&) { printFolderLog(game); }},
    {"战斗", openIt(DebugMgr::panel)},
};

// One line for a command. It goes when the writing ends.
class ConsoleView final : public BaseView
{
public:
    static constexpr const char* consolePath = "app.View.Console.ConsoleView";
    explicit ConsoleView(Game& its) : BaseView(its) {}

    void build() override
    {
        constexpr int longest = 300;
        auto& line = add<QETextInput>(QETextInput::Options{.maxLength = longest});
        line.size(game.stage.size().width / 2, 40).name("command");
        // Return runs the command and leaves the closing to the end of the editing, which closes
        // the window even if nothing was entered.
        line.onEdit(*this, [this, &line](QETextInput::Edit edit) {
            if (edit == QETextInput::Edit::returned)
                onCmd(line.getText());
            else if (edit == QETextInput::Edit::ended)
                closeView();
        });
        // Put off, so that the editing starts after build and not in the middle of it.
        performWithDelay([&line] { line.startEditing(); }, 0);
    }

private:
    void onCmd(const std::string& line)
    {
        const Words words = split(line);
        // The word must match exactly: "GM" is found, "gm" is not.
        const auto command = commands.find(words.front());
        if (command == commands.end())
            return printInfo("无法识别的命令 {}", words.front());
        guard("console", [&] { command->second(game, words); });
    }
};

}

void registerConsole(Features& features)
{
    features.view<ConsoleView>(ConsoleView::consolePath);
    features.console = [](Game& game) {
        Views& views = game.scenes.getScene()->views;
        if (views.get(ConsoleView::consolePath))
            views.close(ConsoleView::consolePath);
        else
            views.open(ConsoleView::consolePath);
    };
}

}
