/*
 * Builds the configuration from the shipped config.json, or from the struct's defaults when the
 * load yields nothing, then fills in the version and download folders, which fields() doesn't
 * read.
 */
#include "core/config.h"

#include "core/log.h"
#include "core/record.h"

namespace vq
{

BuildConfig loadBuildConfig(const Packs& shipped, const std::filesystem::path& writable)
{
    auto config =
        shipped.load("config.json", [](const std::string& text) { return readRecord<BuildConfig>(Value::parse(text)); })
            .value_or(BuildConfig());
    config.VERSION.bigVersion = config.PKG_VERSION;
    config.VERSION.protocol_version = config.PROTOCOL_VERSION;
    // A file that the developers' choice of servers puts there.
    std::error_code fault;
    // With the error code, a check that fails counts as no file instead of throwing.
    if (std::filesystem::exists(writable / "__useLocalResURL", fault))
        config.RES_SERVER_URL = config.LOCAL_RES_SERVER_URL;

    const auto updates = writable / "update";
    // For PKG_VERSION 1.08 this is update/1.08, so each package version keeps its own updates,
    // while the other two folders are shared.
    config.UPDATE_STORAGE_PATH = updates / fmt::to_string(config.PKG_VERSION);
    config.BIGPACK_STORAGE_PATH = updates / "BigPackage";
    config.ICON_RES_PATH = updates / "_sprite";
    for (const auto& folder : {config.UPDATE_STORAGE_PATH, config.BIGPACK_STORAGE_PATH, config.ICON_RES_PATH}) {
        // A folder that exists already is no fault. After a real one the path stays set and
        // loading goes on.
        std::filesystem::create_directories(folder, fault);
        if (fault)
            printError("can't make the folder {}: {}", folder.string(), fault.message());
    }
    printInfo("updates in {}, the large pack in {}", config.UPDATE_STORAGE_PATH.string(),
              config.BIGPACK_STORAGE_PATH.string());
    return config;
}

}
