#pragma once

namespace vq
{

class Game;

// Writes which pictures and sounds were used so far into the writable folder, as "usedInfo_py.py".
void saveFileUsedInfo(Game& game);

// Writes the list of the files that were used, "folderInfo.txt". Where the build names a server for the developers'
// reports, the event "UploadFile" (file, url, field) asks whoever uploads files to send it there.
void printFolderLog(Game& game);

}
