/*
 * Reads and writes the signed texts that describe a release, and answers which lists, parts and
 * packages it holds. Reading checks the signature in readSealed before anything is parsed, fills
 * the records, and then throws a DataError for names, digests or sizes out of bounds. Writing
 * turns records into table text and seals it. The name is signed along with the text, so writer
 * and reader have to use the same one.
 */
#include "update/rules/release.h"

#include "core/digest.h"
#include "core/files.h"
#include "core/signature.h"
#include "core/table_dumps.h"

#include <algorithm>
#include <set>

namespace vq
{

namespace
{

constexpr std::string_view seal = "\n-- signed ";
constexpr const char* shippedRoot = "res/";
constexpr const char* largeRoot = "res/BigPackage/";
constexpr const char* versionName = "version";
constexpr std::size_t mostFiles = 20'000;
constexpr std::size_t mostParts = 100;
// 2 GiB. The cast comes before the shift, which would overflow an int.
constexpr std::uint64_t mostBytes = std::uint64_t(2) << 30; // of a whole pack
constexpr std::size_t longestName = 200;

// A signature holds for one name only, so that no list can stand in for another.
std::string named(std::string_view name, std::string_view text)
{
    return fmt::format("{}\n{}", name, text);
}

// "return {}" under the name "version" becomes "return {}", then a line with the seal and the
// signature. What is signed is "version", a line break and "return {}", without the seal.
std::string sealed(const std::string& text, std::string_view name, std::string_view secret)
{
    return fmt::format("{}{}{}\n", text, seal, signatureOf(named(name, text), secret));
}

Value readSealed(std::string_view text, std::string_view name, std::string_view key)
{
    // The last seal counts, so the same words within the text do no harm. Without a seal, end is
    // npos and the signature stays empty, which fails at the missing line break.
    const std::size_t end = text.rfind(seal);
    const std::string_view signature = end < text.size() ? text.substr(end + seal.size()) : "";
    if (!signature.ends_with('\n') ||
        !isSignedBy(named(name, text.substr(0, end)), signature.substr(0, signature.size() - 1), key))
        throw DataError(fmt::format("{} isn't signed", name));
    return readTableData(text.substr(0, end));
}

// Calls itself for what lies within. An object such as {"name": "a", "size": 3} becomes {name =
// "a", size = 3}, and an array gets a line for each item. The opening brace is the first sign of
// an object's text, so a size above 1 means that a comma is due.
std::string written(const Value& value)
{
    if (value.is_array()) {
        std::string text = "{\n";
        for (const Value& item : value)
            text += written(item) + ",\n";
        return text + "}";
    }
    if (!value.is_object())
        return value.dump();
    std::string text = "{";
    for (const auto& [name, item] : value.items())
        text += fmt::format("{}{} = {}", text.size() > 1 ? ", " : "", name, written(item));
    return text + "}";
}

void must(bool holds, std::string_view what)
{
    if (!holds)
        throw DataError(std::string(what));
}

// For a folder and for the name of a list, which stand in paths and addresses.
bool isPlainWord(std::string_view word)
{
    // The sign is taken as unsigned because std::isalnum is undefined for negative values.
    const auto isPlain = [](unsigned char sign) { return std::isalnum(sign) || sign == '_' || sign == '-'; };
    return !word.empty() && word.size() <= longestName && std::ranges::all_of(word, isPlain);
}

// Leads to a place below, written in the one way that there is for it.
bool isPlainPath(std::string_view path)
{
    // "atlas/hub.zst" passes; "/atlas", "../atlas", "./atlas" and "atlas/" don't. Walking a path
    // skips doubled slashes, so "atlas//hub.zst" needs the search of its own. A single way of
    // writing matters because readFileList finds duplicates by comparing the texts.
    const std::filesystem::path parts(path);
    const auto isStep = [](const std::filesystem::path& part) { return part != ".." && part != "." && !part.empty(); };
    const auto isPlain = [](unsigned char sign) { return sign >= ' ' && sign != '\\' && sign != ':' && sign != 127; };
    return !path.empty() && path.size() <= longestName && parts.is_relative() && std::ranges::all_of(parts, isStep) &&
           std::ranges::all_of(path, isPlain) && parts.generic_string() == path && path.find("//") == path.npos;
}

bool isDigest(std::string_view text)
{
    // Digests are compared as text, so capital letters are turned down.
    return text.size() == 32 && text.find_first_not_of("0123456789abcdef") == text.npos;
}

}

std::vector<PackPart> VersionFile::largePack() const
{
    std::vector<PackPart> parts = preDownload;
    // needWifi keeps its default here, so the main part doesn't ask for Wi-Fi.
    parts.push_back({.name = mainPart, .hash = BigPackHash, .size = BigPackSize});
    return parts;
}

std::string VersionFile::listOf(const std::string& part) const
{
    if (part.empty())
        return hashString;
    const auto parts = largePack();
    const auto found = std::ranges::find(parts, part, &PackPart::name);
    return found == parts.end() ? "" : found->hash;
}

bool VersionFile::names(const std::string& list) const
{
    return list == hashString || std::ranges::count(largePack(), list, &PackPart::hash) > 0;
}

// The digest covers the names and hashes of lists, parts and packages in their order. Sizes, tips
// and resVersion don't count, so a release that differs just in those has the same offer.
// Installed keeps refused releases by this value: if the text built here changes, the ones noted
// before are no longer recognised.
std::string VersionFile::offer() const
{
    std::string all = hashString;
    for (const PackPart& part : largePack())
        all += fmt::format("\n{} {}", part.name, part.hash);
    for (const Package& package : filelist)
        all += fmt::format("\n{} {}", package.name, package.md5);
    return md5(all);
}

namespace
{

// "preload_package1.08.zip" is for that program alone.
bool isForProgram(const Package& package, double program)
{
    // stem() takes off ".zip", and the number is read from right behind the word: 1.08 in the
    // example. A name without the word suits every program; one with the word but no number gives
    // 0.
    constexpr std::string_view preload = "preload_package";
    const std::string name = std::filesystem::path(package.name).stem();
    const std::size_t at = name.find(preload);
    double its = 0;
    if (at != name.npos)
        std::from_chars(name.data() + at + preload.size(), name.data() + name.size(), its);
    return at == name.npos || its == program;
}

}

std::vector<Package> VersionFile::packages(double program, bool isWifi, const std::vector<Package>& here) const
{
    // Points into filelist, which stays unchanged while this runs.
    std::vector<std::pair<double, const Package*>> order;
    for (const Package& package : filelist) {
        // Any network other than "wifi" counts as mobile: "wwan" comes when isWifi is false. For a
        // package that is here already the name decides, even if its digest has changed since.
        const bool comesHere = package.network.empty() || (package.network == "wifi") == isWifi ||
                               std::ranges::count(here, package.name, &Package::name);
        if (!package.skip && package.act != "remove" && package.type != "cmd" && package.name.ends_with(".zip") &&
            comesHere && isForProgram(package, program))
            order.emplace_back(package.priority.value_or(-1.0 - double(order.size())), &package);
    }
    // Highest number first. Packages without a priority got -1 less the count of those accepted
    // before them: with none, 5 and none the numbers are -1, 5 and -3, so the second leads and the
    // other two keep their order.
    std::ranges::stable_sort(order, std::greater(), [](const auto& entry) { return entry.first; });
    std::vector<Package> taken;
    for (const auto& [priority, package] : order)
        taken.push_back(*package);
    return taken;
}

std::string originOf(const std::string& part)
{
    return part.empty() ? shippedRoot : fmt::format("{}{}/", largeRoot, part);
}

ListedFile fileOf(const Package& package)
{
    // Kilobytes with a fraction seldom give whole bytes: 12.2998 * 1024 is 12594.9952, which has
    // to become 12595, as isRight wants the exact size. A negative size mustn't get here, since
    // the result is unsigned; readVersionFile turns it down.
    return {.origin = originOf("") + package.name,
            .md5 = package.md5,
            .size = static_cast<std::uint64_t>(std::llround(package.size * 1024))};
}

std::string ListedFile::nameIn(const std::string& part) const
{
    // "res/BigPackage/camelot/atlas/hub.zst" is "atlas/hub.zst" in "camelot" and empty for "",
    // though it begins with "res/" as well. The slash at the end of the root keeps a part "camel"
    // from matching it.
    const std::string root = originOf(part);
    return origin.starts_with(root) && (!part.empty() || !origin.starts_with(largeRoot)) ? origin.substr(root.size())
                                                                                         : "";
}

VersionFile readVersionFile(std::string_view text, std::string_view key)
{
    auto version = readBooked<VersionFile>(readSealed(text, versionName, key), versionName);
    must(isPlainWord(version.hashString) && isPlainWord(version.BigPackHash), "the version file names no good lists");
    must(version.preDownload.size() <= mostParts, "the version file has too many parts");
    must(version.filelist.size() <= mostParts, "the version file has too many packages");
    // size is a floating number; NaN fails the comparison with 0 and is turned down too.
    for (const Package& package : version.filelist)
        must(isPlainPath(package.name) && isDigest(package.md5) && package.size >= 0 &&
                 package.size * 1024 <= largestFile,
             fmt::format("the version file has a bad package {}", package.name));
    // largePack() includes the main part, so its size is checked here as well, and a preDownload
    // part that is also called "big" is refused as a duplicate.
    std::set<std::string> names;
    for (const PackPart& part : version.largePack())
        must(isPlainWord(part.name) && isPlainWord(part.hash) && part.size <= mostBytes &&
                 names.insert(part.name).second,
             fmt::format("the version file has a bad part {}", part.name));
    return version;
}

FileList readFileList(std::string_view text, const std::string& name, std::string_view key)
{
    const Value entries = readSealed(text, name, key);
    must(entries.size() <= mostFiles, fmt::format("the list {} is too long", name));
    FileList list;
    std::set<std::string_view> origins;
    std::uint64_t size = 0;
    // origins holds views into the strings of list. Without this room the list would move its
    // records as it grows, and views of short strings would dangle.
    list.reserve(entries.size());
    for (Value entry : entries) {
        // Some lists speak only of the large pack, and from its folder on.
        if (const auto within = entry.find("splitPath"); entry.is_object() && within != entry.end())
            entry["origin"] = largeRoot + within->get<std::string>();
        const ListedFile& file = list.emplace_back(readBooked<ListedFile>(entry, name));
        // Each size is capped before it is added, so the sum can't wrap around and slip below the
        // limit.
        size += std::min<std::uint64_t>(file.size, mostBytes);
        must(isPlainPath(file.origin) && isDigest(file.md5) && file.size <= largestFile && size <= mostBytes &&
                 origins.insert(file.origin).second,
             fmt::format("the list {} has a bad file {}", name, file.origin));
    }
    return list;
}

std::string writeVersionFile(const VersionFile& version, std::string_view secret)
{
    return sealed("return " + written(writeRecord(version)), versionName, secret);
}

std::string writeFileList(const FileList& list, const std::string& name, std::string_view secret)
{
    Value entries = Value::array();
    for (const ListedFile& file : list)
        entries.push_back(writeRecord(file));
    return sealed("return " + written(entries), name, secret);
}

std::string writeLargePackList(const FileList& list, const std::string& name, std::string_view secret)
{
    // Every origin has to begin with "res/BigPackage/", since its length is cut off unchecked:
    // "res/BigPackage/camelot/atlas/hub.zst" gets the splitPath "camelot/atlas/hub.zst". The
    // compressed flag isn't written in this form.
    Value entries = Value::array();
    for (const ListedFile& file : list)
        entries.push_back({{"file", std::filesystem::path(file.origin).filename().string()},
                           {"splitPath", file.origin.substr(std::string_view(largeRoot).size())},
                           {"size", file.size},
                           {"md5", file.md5}});
    return sealed(tableDataText(name, entries), name, secret);
}

}
