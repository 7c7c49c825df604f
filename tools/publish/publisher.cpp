/*
 * Sorts the files of a pack into parts, writes them to the server's folder and, where asked for,
 * the small package, and describes them in signed lists and one signed version file. Atlases get
 * their new names while the Publisher is built, so run can rely on them. The lists are named by
 * their content, and the version file names the lists. The last release in the server's folder is
 * also input: it gives the next number and the files that have gone, so it must be read before its
 * version file is replaced.
 */
#include "publisher.h"

#include "core/config.h"
#include "core/digest.h"
#include "core/files.h"
#include "core/packs.h"
#include "core/signature.h"
#include "update/rules/release.h"

#include <fmt/format.h>
#include <fnmatch.h>
#include <zlib.h>

namespace vq
{

namespace fs = std::filesystem;

namespace
{

constexpr const char *catalogue = "pictures.json", *configuration = "config.json";

// A part of the large pack, and which files it takes. What comes first counts; "" keeps them in the small package.
struct PartRule {
    std::string name;
    bool needWifi = false;
    std::vector<std::string> files; // patterns such as "atlas/hub_*"

    static void fields(auto& f)
    {
        f("name", &PartRule::name, needed);
        f("needWifi", &PartRule::needWifi);
        f("files", &PartRule::files, needed);
    }
};

std::string compressed(std::string_view content)
{
    // The bound is the most that zlib can need for this size, so the buffer can't be too short;
    // afterwards it is cut to what was used.
    uLongf size = compressBound(content.size());
    std::string bytes(size, '\0');
    require(compress2(reinterpret_cast<Bytef*>(bytes.data()), &size, reinterpret_cast<const Bytef*>(content.data()),
                      content.size(), Z_BEST_COMPRESSION) == Z_OK,
            "a file can't be compressed");
    bytes.resize(size);
    return bytes;
}

void write(const fs::path& file, std::string_view content)
{
    fs::create_directories(file.parent_path());
    // A file that already has this content isn't touched, so a repeated release rewrites only what
    // differs.
    if (std::error_code none; !fs::exists(file, none) || readFile(file) != content)
        replaceFile(file, content);
}

class Publisher
{
public:
    explicit Publisher(const Release& release)
        : release_(release), rules_(readRecord<std::vector<PartRule>>(release.parts, "parts"))
    {
        require(pack_.open(release.pack), "there is no pack to publish");
        renameAtlases();
    }

    void run()
    {
        // These two lists exist even if no rule names them, and each rule adds its own. The steps
        // below use at(), which throws for a part without a list.
        std::map<std::string, FileList> lists{{"", {}}, {mainPart, {}}};
        for (const PartRule& rule : rules_)
            lists[rule.name];
        // The configuration is left out because config() merges it and it goes into the small
        // package alone. Rules are matched against the old name, so their patterns needn't allow
        // for an atlas's digest.
        for (const std::string& name : pack_.list())
            if (name != configuration)
                add(lists, partOf(name), newName(name), contentOf(name));
        // The names are collected before the first is added, so the list may grow inside the loop.
        for (const std::string& gone : goneSince(lists.at("")))
            add(lists, "", gone, "{}");
        if (!release_.small.empty())
            write(release_.small / configuration, config().dump(2));

        VersionFile version;
        // The offer comes first, so that the version, label and number set below win over whatever
        // it says of them.
        patchRecord(version, release_.offer);
        version.engineVersion = build().PKG_VERSION;
        version.resVersion = release_.label;
        version.number = nextNumber();
        version.hashString = writeList(lists.at(""));
        // The main part has fields of its own below, and the files under "" are covered by
        // hashString, so neither belongs among the separate downloads.
        for (const PartRule& rule : rules_)
            if (rule.name != mainPart && !rule.name.empty())
                version.preDownload.push_back(
                    {rule.name, writeList(lists.at(rule.name)), sizeOf(lists.at(rule.name)), rule.needWifi});
        version.BigPackHash = writeList(lists.at(mainPart));
        version.BigPackSize = sizeOf(lists.at(mainPart));
        for (const fs::path& package : release_.packages)
            addPackage(version, package);
        writeForOlderPrograms(version, lists);
        const std::string text = writeVersionFile(version, release_.secret);
        if (!release_.small.empty())
            write(release_.small / shippedVersion, text);
        // Written last, so that it never names a file that isn't there yet.
        write(release_.server / shippedVersion, text);
    }

private:
    // An atlas carries its digest in its name. So no catalogue ever shows pictures of another one's atlas, whatever
    // lies on a device.
    void renameAtlases()
    {
        if (!pack_.has(catalogue))
            return;
        Value all = Value::parse(*pack_.read(catalogue));
        for (auto& [name, atlas] : all["atlases"].items()) {
            const fs::path file = atlas["file"].get<std::string>();
            const std::string digest = md5(*pack_.read(file.string())).substr(0, 8);
            // With a digest that begins with 1a2b3c4d, atlas/hub.png becomes
            // atlas/hub.1a2b3c4d.png.
            atlas["file"] =
                (file.parent_path() / fmt::format("{}.{}{}", file.stem().string(), digest, file.extension().string()))
                    .string();
            renamed_[file.string()] = atlas["file"];
        }
        // Taken once all atlases have their new names, so the catalogue's own digest changes with
        // any of them.
        catalogue_ = all.dump();
    }

    std::string newName(const std::string& name) const
    {
        const auto found = renamed_.find(name);
        return found == renamed_.end() ? name : found->second;
    }

    std::string contentOf(const std::string& name) const
    {
        // The pack still holds the catalogue with the old atlas names, so the rewritten one is
        // given instead.
        return name == catalogue ? catalogue_ : pack_.read(name).value();
    }

    std::string partOf(const std::string& name) const
    {
        for (const PartRule& rule : rules_)
            for (const std::string& pattern : rule.files)
                if (fnmatch(pattern.c_str(), name.c_str(), FNM_EXTMATCH) == 0)
                    return rule.name;
        return "";
    }

    void add(std::map<std::string, FileList>& lists, const std::string& part, const std::string& name,
             const std::string& content)
    {
        require(content.size() <= largestFile, fmt::format("{} is too large", name));
        // Digest and size are those of the plain content, also where the file lies compressed on
        // the server.
        ListedFile file{.origin = originOf(part) + name, .md5 = md5(content), .size = content.size()};
        const std::string packed = compressed(content);
        // Older programs take the files of the large pack as they lie there; its pictures and music are small already.
        file.compressed = part.empty() && packed.size() < content.size() / 100 * 95;
        write(release_.server / file.origin, file.compressed ? packed : content);
        lists.at(part).push_back(file);
        if (part.empty() && !release_.small.empty())
            write(release_.small / name, content);
    }

    // None before the first.
    std::optional<VersionFile> lastRelease() const
    {
        const fs::path last = release_.server / shippedVersion;
        if (!fs::exists(last))
            return {};
        return readVersionFile(readFile(last), openKeyOf(release_.secret));
    }

    // Seconds, so that a release from an empty folder has a higher number than all before it, too.
    std::int64_t nextNumber() const
    {
        const auto last = lastRelease();
        // If the clock says 1000 and the last number was 1000 too, the next is 1001; a last number
        // of 2000 gives 2001. So it rises even within one second or with a clock that lags.
        return std::max(static_cast<std::int64_t>(std::time(nullptr)), last ? last->number.value_or(0) + 1 : 0);
    }

    // Rows and texts come from all files of a folder. One that is gone would still speak from the package that players
    // have, so an empty one takes its place for good.
    std::vector<std::string> goneSince(const FileList& now) const
    {
        const auto last = lastRelease();
        if (!last)
            return {};
        const std::string key = openKeyOf(release_.secret), list = last->hashString;
        std::vector<std::string> gone;
        // An empty file put in for a lost one is listed like the rest, so the next release finds
        // it here again and carries it on.
        for (const ListedFile& file : readFileList(unpacked(release_.server / (list + descriptorEnding)), list, key)) {
            const std::string name = file.nameIn("");
            const bool isThere = std::ranges::any_of(now, [&](const auto& its) { return its.origin == file.origin; });
            if (!isThere && name.ends_with(".json"))
                gone.push_back(name);
        }
        return gone;
    }

    static std::string unpacked(const fs::path& file)
    {
        const std::string packed = readFile(file);
        // The packed bytes don't tell the size of their content, so the buffer has a fixed size; a
        // longer list fails the check below.
        std::string content(largestFile / 4, '\0');
        uLongf size = content.size();
        require(uncompress(reinterpret_cast<Bytef*>(content.data()), &size,
                           reinterpret_cast<const Bytef*>(packed.data()), packed.size()) == Z_OK,
                "the last release can't be read");
        content.resize(size);
        return content;
    }

    // The offer may say more of it under its name: {"filelist": [{"name": "packages/feast.zip", "network": "wifi"}]}.
    void addPackage(VersionFile& version, const fs::path& archive) const
    {
        const std::string content = readFile(archive), name = "packages/" + archive.filename().string();
        // An entry that the offer has already made under this name is completed, keeping its other
        // fields; otherwise a new one is added. The size is in units of 1024 bytes: 1536 bytes
        // give 1.5.
        const auto known = std::ranges::find(version.filelist, name, &Package::name);
        Package& package = known != version.filelist.end() ? *known : version.filelist.emplace_back();
        package.name = name;
        package.md5 = md5(content);
        package.size = double(content.size()) / 1024;
        write(release_.server / originOf("") / name, content);
    }

    // They ask for one list of the whole large pack, and whether there is a newer program.
    void writeForOlderPrograms(const VersionFile& version, const std::map<std::string, FileList>& lists) const
    {
        FileList all;
        for (const auto& [part, list] : lists)
            if (!part.empty())
                all.insert(all.end(), list.begin(), list.end());
        write(release_.server / "res" / fmt::format("md5{}", descriptorEnding),
              compressed(writeLargePackList(all, "md5", release_.secret)));

        const fs::path manifest = release_.server / "update/version.manifest";
        Value releases = fs::exists(manifest) ? Value::parse(readFile(manifest)).at("verlist") : Value::array();
        const std::string now = fmt::format("{}|{}", release_.label, sizeOf(lists.at("")));
        // Publishing the same label and size again adds nothing, so the list grows only when one
        // of them differs from its last entry.
        if (releases.empty() || releases.back() != now)
            releases.push_back(now);
        write(manifest, Value{{"engineVersion", fmt::to_string(version.engineVersion)}, {"verlist", releases}}.dump(2));
    }

    // Under the digest of what it says.
    std::string writeList(const FileList& list) const
    {
        std::string all;
        for (const ListedFile& file : list)
            all += fmt::format("{} {}\n", file.origin, file.md5);
        // Other content gives another name, so the lists that the last version file points to stay
        // in place while the new ones are written.
        const std::string name = md5(all).substr(0, 16);
        write(release_.server / (name + descriptorEnding), compressed(writeFileList(list, name, release_.secret)));
        return name;
    }

    static std::uint64_t sizeOf(const FileList& list)
    {
        std::uint64_t size = 0;
        for (const ListedFile& file : list)
            size += file.size;
        return size;
    }

    Value config() const
    {
        Value all = pack_.has(configuration) ? Value::parse(*pack_.read(configuration)) : Value::object();
        // Later values win: the pack's own, then these three, then those of the release. With
        // PKG_VERSION 1.08 in the pack and 1.09 in the release, 1.09 goes into the package and,
        // through build(), into the version file.
        all.update({{"IS_SMALL_PKG", true}, {"UPDATE_FROMSERVER", true}, {"UPDATE_KEY", openKeyOf(release_.secret)}});
        all.update(release_.config);
        return all;
    }
    BuildConfig build() const { return readRecord<BuildConfig>(config()); }

    // Only a reference, so the Release has to outlive the Publisher.
    const Release& release_;
    std::vector<PartRule> rules_;
    Packs pack_;
    std::map<std::string, std::string> renamed_;
    std::string catalogue_;
};

}

void publish(const Release& release)
{
    Publisher(release).run();
}

}
