#pragma once

#include "core/owner.h"
#include "core/packs.h"
#include "scene/texture.h"

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <vector>

namespace vq {

// A picture ready to be drawn. It keeps its atlas in memory for as long as somebody holds it.
struct Picture {
    std::shared_ptr<const Texture> texture;
    TextureArea area;
    Size size;    // the whole picture, in design units
    Rect frame;   // the part of it that has pixels, from its left bottom
    Insets slice; // the caps that keep their size when it is stretched
};

// All pictures of the packs, by bare names such as "btn_green". A folder in front of a name and an ending like ".png"
// don't matter. Atlases are loaded when a picture of theirs is first asked for, or ahead of time in the background.
class Pictures
{
public:
    explicit Pictures(const Packs& packs);
    ~Pictures();

    bool has(std::string_view name) const;
    // A missing or broken picture gives the picture "default" and one line in the log.
    Picture get(std::string_view name);

    // Loads the atlases of these pictures or atlases, decoding them on other threads. `progress` hears (done, total)
    // after each and always hears the end.
    using Progress = std::function<void(int done, int total)>;
    void preload(const std::vector<std::string>& names, Owner& owner, Progress progress);
    // Takes what the other threads have finished; once a frame.
    void update();

    // Atlases that stay for the whole run.
    void keep(const std::vector<std::string>& atlases);
    // Lets go of what nobody shows any more: everything, or one atlas.
    void releaseUnused();
    void releaseUnused(std::string_view atlas);

    // Tells the catalogue of pictures that came with a new pack.
    void reload();

    std::size_t bytes() const;
    const std::set<std::string, std::less<>>& missing() const { return missing_; }

private:
    struct Atlas;
    struct Entry;
    struct Loading;
    struct Image {
        int width = 0, height = 0;
        std::vector<std::uint8_t> rgba;
    };

    static Image decode(const Packs& packs, const std::string& file);
    const Entry* find(std::string_view name) const;
    std::shared_ptr<const Texture> load(Atlas& atlas);

    const Packs& packs_;
    std::map<std::string, Atlas, std::less<>> atlases_;
    std::map<std::string, Entry, std::less<>> entries_;
    std::vector<std::unique_ptr<Loading>> loading_;
    std::set<std::string, std::less<>> missing_;
};

}
