// Makes a release: the package for the stores, and the folder that the resource server hands out.
#include "publisher.h"

#include "core/files.h"
#include "core/signature.h"
#include "places.h"

#include <fmt/format.h>

using namespace vq;

namespace
{

constexpr const char* usage =
    "publish --key FILE --out DIR [--pack DIR] [--label TEXT] [--config JSON] [--offer JSON]\n"
    "        [--package ZIP]...\n"
    "  DIR/server is for the resource server, DIR/small is the package for the stores.\n"
    "  The key signs all that players download; a new one is made when the file isn't there.\n"
    "  --config is what differs in the package's config.json: '{\"PKG_VERSION\": 1.09}'\n"
    "  --offer is what players are told of the release: '{\"noWifiMaxSize\": 500, \"normalTips\": \"Snow has "
    "fallen!\"}'\n";

// Gives the signing key in the file, making one first if there is none. Later releases need the
// same file, because the open key in the package's configuration is derived from it.
std::string keyFrom(const std::filesystem::path& file)
{
    if (!std::filesystem::exists(file))
        replaceFile(file, newSigningKeys().secret, FileRights::ownerOnly);
    std::string key = readFile(file);
    // Drops the line end that an editor may have added. If the file holds nothing but blanks,
    // find_last_not_of gives npos, npos + 1 is 0, and the whole key is erased; main then shows the
    // usage.
    key.erase(key.find_last_not_of(" \r\n") + 1);
    return key;
}

}

int main(int count, char** words)
{
    Release release{.pack = shippedPack()};
    std::filesystem::path out;
    try {
        // Options come in pairs of name and value. A last word without a partner isn't read here,
        // but the count gives it away below.
        for (int i = 1; i + 1 < count; i += 2) {
            const std::string name = words[i], value = words[i + 1];
            if (name == "--key")
                release.secret = keyFrom(value);
            else if (name == "--out")
                out = value;
            else if (name == "--pack")
                release.pack = value;
            else if (name == "--label")
                release.label = value;
            else if (name == "--package")
                release.packages.push_back(value);
            else if (name == "--offer")
                release.offer = Value::parse(value);
            else if (name == "--config")
                release.config = Value::parse(value);
        }
        // The program's own name and whole pairs make an odd count: "--key k --out o" gives 5.
        if (count % 2 == 0 || out.empty() || release.secret.empty()) {
            fmt::print(stderr, "{}", usage);
            return 2;
        }
        release.server = out / "server";
        release.small = out / "small";
        // The last argument lets the file hold comments; the one before makes broken JSON throw,
        // which ends in status 1.
        release.parts = Value::parse(readFile(inSource("tools/publish/large_pack.json")), nullptr, true, true);
        publish(release);
    } catch (const std::exception& error) {
        fmt::print(stderr, "publish: {}\n", error.what());
        return 1;
    }
    return 0;
}
