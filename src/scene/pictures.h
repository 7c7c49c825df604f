#pragma once

#include "core/packs.h"
#include "core/resource_usage.h"
#include "core/workers.h"
#include "scene/gpu/image.h"

#include <map>
#include <mutex>
#include <set>
#include <span>

namespace vq
{

struct Puppet;

// A picture ready to be drawn. It keeps its atlas in memory for as long as somebody holds it.
struct Picture {
    std::shared_ptr<const Texture> texture;
    TextureArea area;
    Size size;    // the whole picture, in design units
    Rect frame;   // the part of it that has pixels, from its left bottom
    Insets slice; // the caps that keep their size when it is stretched
};

// All pictures of the packs, by bare names such as "btn_green". A folder in front of a name and an ending like ".png"
// don't matter. An atlas is loaded when a picture of its is first asked for, or ahead of time on other threads.
class Pictures
{
public:
    Pictures(const Packs& packs, Workers& workers);
    ~Pictures();

    // The pictures of the program, as long as its device lives.
    static Pictures& current();

    bool has(std::string_view name) const { return find(name) != nullptr; }
    // A missing or broken picture gives the picture "default" and one line in the log.
    Picture get(std::string_view name);

    // The pictures of an animation in their order; none and a line in the log when it isn't known.
    using Frames = std::shared_ptr<const std::vector<Picture>>;
    Frames frames(std::string_view name);
    bool hasFrames(std::string_view name) const { return findFrames(name) != nullptr; }

    // What a Figure shows; none and a line in the log when it isn't known or is broken.
    std::shared_ptr<const Puppet> puppet(std::string_view name);
    bool hasPuppet(std::string_view name) const;

    // Says which pictures will be asked for at once. Their atlases are unpacked side by side, which is much quicker
    // than one after the other. Names of anything else don't matter.
    void expect(std::span<const std::string> names);

    // Loads the atlases that hold these pictures or puppets, or that have these names; "home*" means all atlases whose
    // names begin like this. `progress` hears (done, total) after each one, good or bad, and always hears the end.
    using Progress = std::function<void(int done, int total)>;
    void preload(Owner& owner, const std::vector<std::string>& names, Progress progress);

    // The same for what the player may want to see soon: one after the other, and only as long as there is room. Until
    // the next call, these atlases are the last to go when memory gets short.
    void loadAhead(Owner& owner, const std::vector<std::string>& names);

    // These atlases stay for the whole run.
    void keep(std::vector<std::string> atlases) { kept_ = std::move(atlases); }
    // Lets go of what nobody shows any more: every atlas, or the one of that name.
    void releaseUnused(std::string_view atlas = {});
    // The same for all, between two scenes: their memory goes back to the system. That takes longer than a frame.
    void clearOut();

    // Reads the catalogue of other packs. Nobody may still be loading pictures.
    void reload();
    // Another pack has come under the same catalogue, so some of its pictures may be there now.
    void lookAgain();

    // Where the pictures come from, for what else belongs to the scene: particles, shaders.
    const Packs& packs() const { return packs_; }

    // From now on atlases are measured and not unpacked, which is half the work of a game that nobody looks at.
    void leaveUnseen() { unseen_ = true; }

    void countInto(ResourceUsage& usage) { usage_ = &usage; }
    std::size_t bytes() const;
    // The names that were asked for in vain.
    const std::set<std::string, std::less<>>& missing() const { return missing_; }

private:
    // An atlas on its way out of its file. Who needs it first unpacks it, and everybody else waits for him.
    struct Unpacking {
        const std::string file;
        const bool isShownLarge;
        std::once_flag once;
        std::optional<Image> image;
    };
    struct Atlas {
        std::string file;
        bool isShownLarge = false;
        std::size_t bytes = 0; // that its texture takes
        bool isHere = true;    // a pack that comes later may hold it
        std::shared_ptr<const Texture> texture;
        std::weak_ptr<Unpacking> unpacking;
        bool broken = false;
        bool awaited = false; // loaded for the next scene, and nobody has shown it yet
        bool isWantedSoon = false;
        std::uint64_t asked = 0; // when it was asked for last, counted in such questions
    };
    struct Preload;
    struct Entry {
        Atlas* atlas;
        std::array<float, 4> frame; // in pixels of the atlas, y downwards
        Picture picture;            // all but its texture and area
    };

    static std::string_view bare(std::string_view name);
    const Entry* find(std::string_view name) const;
    bool load(Atlas& atlas);
    void makeRoom(std::size_t more);
    std::vector<Atlas*> unused(std::string_view atlas = {});
    static std::shared_ptr<Unpacking> begin(Atlas& atlas);
    Image decode(const Unpacking& atlas) const;
    void unpack(Unpacking& unpacking) const;
    void finish(Atlas& atlas, Unpacking& unpacked);
    void keepMemoryWarm();
    std::vector<Atlas*> atlasesOf(const std::vector<std::string>& names);
    void unpackMore(Owner& owner, const std::shared_ptr<Preload>& preload);

    const Packs& packs_;
    Workers& workers_;
    ResourceUsage* usage_ = nullptr;
    bool unseen_ = false;
    std::map<std::string, Atlas, std::less<>> atlases_;
    std::vector<std::string> kept_;
    std::map<std::string, Entry, std::less<>> entries_;
    struct Animation {
        int count = 0;
        int hold = 1;             // frames that each picture stays
        std::vector<Entry> boxes; // its pictures, unless they stand among the others
        Frames frames;            // once it was asked for
    };
    const Animation* findFrames(std::string_view name) const;
    std::map<std::string, Animation, std::less<>> animations_;
    struct PuppetEntry {
        std::vector<std::string> atlases;
        std::shared_ptr<const Puppet> puppet; // once it was asked for
    };
    std::map<std::string, PuppetEntry, std::less<>> puppets_;
    std::uint64_t asked_ = 0;
    bool isWarming_ = false;
    Owner work_; // for work on other threads that no caller waits for
    std::set<std::string, std::less<>> missing_;
};

}
