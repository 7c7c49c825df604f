#pragma once

#include "core/record.h"

#include <filesystem>
#include <string>
#include <vector>

// What the resource server says. Its version file names file lists, and each list the files of one pack. All of them
// are texts of the form `return { engineVersion = 1.08, ... }`, read as data, whose last line signs them.

namespace vq
{

// Behind the name of the version file and of each list.
inline constexpr const char* descriptorEnding = ".dat";
// The version file of what ships, in its pack.
inline constexpr const char* shippedVersion = "version.dat";
// The large pack's own files, beside its parts.
inline constexpr const char* mainPart = "big";

// A part of the large pack, which is downloaded while the player plays.
struct PackPart {
    std::string name, hash; // the list of its files is found under the hash
    std::uint64_t size = 0; // bytes of all of them
    bool needWifi = false;  // unless the player has asked for the large pack

    static void fields(auto& f)
    {
        f("name", &PackPart::name, needed);
        f("hash", &PackPart::hash, needed);
        f("size", &PackPart::size, needed);
        f("needWifi", &PackPart::needWifi);
    }
};

// A pack of its own that an update brings along, such as what one festival needs: a zip archive.
struct Package {
    std::string name; // below the folder of what ships: "packages/feast.zip"
    std::string md5;
    double size = 0; // kilobytes
    std::string type = "res";
    std::string act;                // "remove" takes it away
    std::string network;            // it is fetched over no other: "wifi" or "wwan"
    std::optional<double> priority; // the higher come first; those without one follow in their order
    bool skip = false;

    static void fields(auto& f)
    {
        f("name", &Package::name, needed);
        f("md5", &Package::md5);
        f("size", &Package::size);
        f("type", &Package::type);
        f("act", &Package::act);
        f("network", &Package::network);
        f("priority", &Package::priority);
        f("skip", &Package::skip);
    }
    friend bool operator==(const Package&, const Package&) = default;
};

struct VersionFile {
    double engineVersion = 0; // the program that all of this is made for
    std::string hashString;   // the list of what ships, as it is now
    std::string resVersion;   // its name for the player
    // Grows with each release: who has one takes none with a lower number, or without any.
    std::optional<std::int64_t> number;
    std::vector<PackPart> preDownload;
    std::string BigPackHash; // the large pack's own files
    std::uint64_t BigPackSize = 0;

    std::vector<Package> filelist;

    // What a server may say besides.
    std::optional<double> noWifiMaxSize; // kilobytes that come over a mobile network without a question
    bool mustUpdate() const { return forceUpdateType == 1; }
    int forceUpdateType = 0;                           // 1: a newer program has to be taken
    std::map<std::string, std::int64_t> bigVerRewards; // what waits for who takes it
    std::string normalTips;                            // a word on this release, once it is in force
    bool showTipsForever = false;                      // at every start

    static void fields(auto& f)
    {
        f("engineVersion", &VersionFile::engineVersion, needed);
        f("hashString", &VersionFile::hashString, needed);
        f("resVersion", &VersionFile::resVersion);
        f("number", &VersionFile::number);
        f("preDownload", &VersionFile::preDownload, needed);
        f("BigPackHash", &VersionFile::BigPackHash, needed);
        f("BigPackSize", &VersionFile::BigPackSize, needed);
        f("filelist", &VersionFile::filelist);
        f("noWifiMaxSize", &VersionFile::noWifiMaxSize);
        f("forceUpdateType", &VersionFile::forceUpdateType);
        f("bigVerRewards", &VersionFile::bigVerRewards);
        f("normalTips", &VersionFile::normalTips);
        f("showTipsForever", &VersionFile::showTipsForever);
    }

    // All parts of the large pack in the order in which they come, its own files last.
    std::vector<PackPart> largePack() const;
    // The packages that belong on this device, the lowest first. One that is there already stays over any network.
    std::vector<Package> packages(double program, bool isWifi, const std::vector<Package>& here) const;
    // The file list of a part of the large pack, or of what ships for "". Empty for a part that it hasn't.
    std::string listOf(const std::string& part) const;
    bool names(const std::string& list) const;
    // A short name for all that it offers, whatever of it a device has already.
    std::string offer() const;
};

struct ListedFile {
    std::string origin; // "res/tables/item.json", "res/BigPackage/camelot/atlas/hub.zst"
    std::string md5;    // of the content, as its size
    std::uint64_t size = 0;
    bool compressed = false; // on the server, with zlib

    static void fields(auto& f)
    {
        f("origin", &ListedFile::origin, needed);
        f("md5", &ListedFile::md5, needed);
        f("size", &ListedFile::size, needed);
        f("compressed", &ListedFile::compressed);
    }

    // Its name in the pack of its part; empty when it belongs to none of ours.
    std::string nameIn(const std::string& part) const;
};
using FileList = std::vector<ListedFile>;

ListedFile fileOf(const Package& package);

// Where files of a part begin: "res/BigPackage/camelot/", or "res/" for what ships.
std::string originOf(const std::string& part);

// These throw a DataError for a text that isn't signed, isn't of this form, names a place outside its pack, or claims
// sizes that no release has. A list has to be signed under its own name.
VersionFile readVersionFile(std::string_view text, std::string_view key);
FileList readFileList(std::string_view text, const std::string& name, std::string_view key);

// A text as the server hands it out.
std::string writeVersionFile(const VersionFile& version, std::string_view secret);
std::string writeFileList(const FileList& list, const std::string& name, std::string_view secret);
// The same in another form that a list of the large pack can have: each file by its path below that pack's folder.
std::string writeLargePackList(const FileList& list, const std::string& name, std::string_view secret);

}
