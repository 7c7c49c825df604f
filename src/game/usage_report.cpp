/*
 * Writes what the device recorded about used files into the game's folder, and can offer the
 * folder report for upload through an event.
 */
#include "game/usage_report.h"

#include "core/files.h"
#include "core/table_dumps.h"
#include "game/game.h"

namespace vq
{

void saveFileUsedInfo(Game& game)
{
    saveTableDataToJsonFile(game.device.folder, "usedInfo.py", game.device.usage.getFileUsedInfo());
}

void printFolderLog(Game& game)
{
    const auto file = game.device.folder / "folderInfo.txt";
    replaceFile(file, game.device.usage.folderReport());
    // The report is written by now, which matters because the event carries only its path.
    if (const std::string& server = game.device.config.DEVELOPER_REPORT_URL; !server.empty())
        game.events.dispatchEvent(
            {"UploadFile", {{"file", file.string()}, {"url", server + "/res/"}, {"field", "file"}}});
}

}
