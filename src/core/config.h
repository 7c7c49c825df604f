#pragma once

#include "core/packs.h"

namespace vq
{

// How this build was made and what is switched on in it. A build that differs from the values here says so in the file
// config.json of the shipped pack, under the same names.
struct BuildConfig {
    // The store it is sold in, and the hosts it talks to.
    std::string GAME_CHANNEL = "Orvandel";
    double PKG_VERSION = 1.08;
    std::string PROTOCOL_VERSION = "protocol_01";
    bool IS_SMALL_PKG = true; // the large pack is downloaded later
    std::string RES_SERVER_URL = "http://127.0.0.1:8790/res/";
    std::string LOCAL_RES_SERVER_URL = RES_SERVER_URL; // for developers
    std::string HTTP_SERVER_URL = "http://127.0.0.1:8790/";
    std::string PACKAGE_DOWNLOAD_URL = "http://127.0.0.1:8790/package/";
    std::string TEST_PACKAGE_URL; // where LOCAL_TEST leads to in its stead
    bool UPDATE_FROMSERVER = true;
    std::string UPDATE_KEY;              // the open half of the key that the resource server's lists are signed with
    std::string UPDATE_FILE = "version"; // what it is asked for first
    std::string APP_LINK_URL;            // the game's page at a social network, for invitations
    std::string GROUP_PAGE_URL;          // where players meet and report bugs; a build may have none
    std::string QQ_SPACE_HOST = "127.0.0.1";
    std::string DEFAULT_PF_TOKEN = "100"; // stands for a social network's token where there is none
    int PLATFORM_SESSION = 1000;          // tells the server that a social network vouches for the player
    std::string VOICE_APP_KEY;            // the voice service issues both
    std::string VOICE_APP_SECRET;

    // For developers.
    bool isDeveloperBuild() const { return DEBUG > 0; }
    std::string DEVELOPER_REPORT_URL;                       // takes their reports; a build may have none
    std::string DEVELOPER_CODE = "314";                     // opens their panel at the sign-in
    std::string DEVELOPER_NET_PREFIX = "http://127.0.0.1:"; // stands before what they type as a server
    std::string DEFAULT_SERVER_TEXT;
    std::string DEFAULT_PASSWORD = "123456"; // of the accounts that they make by chance
    std::string UNLIMITED_ENERGY_FLAG = "spark";
    std::string VOICE_TEST_ROOM = "test";
    bool OPEN_DEBUG_DOT_ALLGSCENE = false; // their button in every scene; only its own menu switches this on
    int DEBUG = 0;                         // above 0: places in the log, dumps of values, faults on the screen
    bool LOCAL_TEST = false;               // a forced update leads to a test package
    bool GM_OPEN = false;                  // administrators need no access code
    std::string GM_ACCESS_CODE;            // theirs; while it is empty, none is right
    bool ENABLE_LOG = true;                // a file a day
    bool ENABLE_NET_LOG = false;
    bool IS_REPORT_BUG = true;
    bool OPEN_BATTLE_TEST_LOG = false; // may change while the game runs
    bool SHOW_MEMORY_DISPLAY_BTN = false;
    bool BATTLE_TEMPORARY_ENTRY = false;

    // Sound that no setting of the player brings back. May change while the game runs.
    bool MUSIC_BGM = true;
    bool MUSIC_EFFECT = true;

    // Features. A switch with CLOSE in its name hides one.
    bool SKIP_GUIDE = false;
    bool ENABLE_SKIP_PLOT = true;
    bool MICRO_GUIDE = true;
    bool OPEN_RED_DOT = true;
    bool OPEN_WORLD_SERVER_LV = true;
    bool PEERAGE = false;
    bool OPEN_EXPEDITION = true;
    bool OPEN_ANCIENT_EXPEDITION = true;
    bool OPEN_SPRITE = false;
    bool OPEN_TARGET_GIFT = true;
    bool CLOSE_GEM_Entrance = false;
    bool OPEN_LOCAL_PUSH_NOTICE = false;
    bool OPEN_LORD_SUIT = true;
    bool OPEN_CROSS_ARENA = true;
    bool OPEN_RANDOM_BOX = true;
    bool OPEN_THEME_ACTIVITY = false;
    bool IS_CLOSE_UNION_BOSS = true;
    bool IS_CLOSE_UNIONWAR = true;

    // Where this installation keeps what it downloads.
    std::filesystem::path UPDATE_STORAGE_PATH;
    std::filesystem::path BIGPACK_STORAGE_PATH;
    std::filesystem::path ICON_RES_PATH;

    // What the server and the player are told about it. An update writes its own numbers here.
    struct Version {
        std::string tstVersion = "0";
        std::string updVersion = "0";
        double bigVersion = 0;
        std::string protocol_version;
    } VERSION;

    static void fields(auto& f)
    {
        f("GAME_CHANNEL", &BuildConfig::GAME_CHANNEL);
        f("PKG_VERSION", &BuildConfig::PKG_VERSION);
        f("PROTOCOL_VERSION", &BuildConfig::PROTOCOL_VERSION);
        f("IS_SMALL_PKG", &BuildConfig::IS_SMALL_PKG);
        f("RES_SERVER_URL", &BuildConfig::RES_SERVER_URL);
        f("LOCAL_RES_SERVER_URL", &BuildConfig::LOCAL_RES_SERVER_URL);
        f("HTTP_SERVER_URL", &BuildConfig::HTTP_SERVER_URL);
        f("PACKAGE_DOWNLOAD_URL", &BuildConfig::PACKAGE_DOWNLOAD_URL);
        f("TEST_PACKAGE_URL", &BuildConfig::TEST_PACKAGE_URL);
        f("UPDATE_FROMSERVER", &BuildConfig::UPDATE_FROMSERVER);
        f("UPDATE_KEY", &BuildConfig::UPDATE_KEY);
        f("UPDATE_FILE", &BuildConfig::UPDATE_FILE);
        f("APP_LINK_URL", &BuildConfig::APP_LINK_URL);
        f("GROUP_PAGE_URL", &BuildConfig::GROUP_PAGE_URL);
        f("QQ_SPACE_HOST", &BuildConfig::QQ_SPACE_HOST);
        f("DEFAULT_PF_TOKEN", &BuildConfig::DEFAULT_PF_TOKEN);
        f("PLATFORM_SESSION", &BuildConfig::PLATFORM_SESSION);
        f("VOICE_APP_KEY", &BuildConfig::VOICE_APP_KEY);
        f("VOICE_APP_SECRET", &BuildConfig::VOICE_APP_SECRET);
        f("DEVELOPER_REPORT_URL", &BuildConfig::DEVELOPER_REPORT_URL);
        f("DEVELOPER_CODE", &BuildConfig::DEVELOPER_CODE);
        f("DEVELOPER_NET_PREFIX", &BuildConfig::DEVELOPER_NET_PREFIX);
        f("DEFAULT_SERVER_TEXT", &BuildConfig::DEFAULT_SERVER_TEXT);
        f("DEFAULT_PASSWORD", &BuildConfig::DEFAULT_PASSWORD);
        f("UNLIMITED_ENERGY_FLAG", &BuildConfig::UNLIMITED_ENERGY_FLAG);
        f("VOICE_TEST_ROOM", &BuildConfig::VOICE_TEST_ROOM);
        f("DEBUG", &BuildConfig::DEBUG);
        f("LOCAL_TEST", &BuildConfig::LOCAL_TEST);
        f("GM_OPEN", &BuildConfig::GM_OPEN);
        f("GM_ACCESS_CODE", &BuildConfig::GM_ACCESS_CODE);
        f("ENABLE_LOG", &BuildConfig::ENABLE_LOG);
        f("ENABLE_NET_LOG", &BuildConfig::ENABLE_NET_LOG);
        f("IS_REPORT_BUG", &BuildConfig::IS_REPORT_BUG);
        f("OPEN_BATTLE_TEST_LOG", &BuildConfig::OPEN_BATTLE_TEST_LOG);
        f("SHOW_MEMORY_DISPLAY_BTN", &BuildConfig::SHOW_MEMORY_DISPLAY_BTN);
        f("BATTLE_TEMPORARY_ENTRY", &BuildConfig::BATTLE_TEMPORARY_ENTRY);
        f("MUSIC_BGM", &BuildConfig::MUSIC_BGM);
        f("MUSIC_EFFECT", &BuildConfig::MUSIC_EFFECT);
        f("SKIP_GUIDE", &BuildConfig::SKIP_GUIDE);
        f("ENABLE_SKIP_PLOT", &BuildConfig::ENABLE_SKIP_PLOT);
        f("MICRO_GUIDE", &BuildConfig::MICRO_GUIDE);
        f("OPEN_RED_DOT", &BuildConfig::OPEN_RED_DOT);
        f("OPEN_WORLD_SERVER_LV", &BuildConfig::OPEN_WORLD_SERVER_LV);
        f("PEERAGE", &BuildConfig::PEERAGE);
        f("OPEN_EXPEDITION", &BuildConfig::OPEN_EXPEDITION);
        f("OPEN_ANCIENT_EXPEDITION", &BuildConfig::OPEN_ANCIENT_EXPEDITION);
        f("OPEN_SPRITE", &BuildConfig::OPEN_SPRITE);
        f("OPEN_TARGET_GIFT", &BuildConfig::OPEN_TARGET_GIFT);
        f("CLOSE_GEM_Entrance", &BuildConfig::CLOSE_GEM_Entrance);
        f("OPEN_LOCAL_PUSH_NOTICE", &BuildConfig::OPEN_LOCAL_PUSH_NOTICE);
        f("OPEN_LORD_SUIT", &BuildConfig::OPEN_LORD_SUIT);
        f("OPEN_CROSS_ARENA", &BuildConfig::OPEN_CROSS_ARENA);
        f("OPEN_RANDOM_BOX", &BuildConfig::OPEN_RANDOM_BOX);
        f("OPEN_THEME_ACTIVITY", &BuildConfig::OPEN_THEME_ACTIVITY);
        f("IS_CLOSE_UNION_BOSS", &BuildConfig::IS_CLOSE_UNION_BOSS);
        f("IS_CLOSE_UNIONWAR", &BuildConfig::IS_CLOSE_UNIONWAR);
    }
};

// Reads the configuration and makes the folders. To be asked before other packs are opened: an update doesn't move the
// game to another server.
BuildConfig loadBuildConfig(const Packs& shipped, const std::filesystem::path& writable);

}
