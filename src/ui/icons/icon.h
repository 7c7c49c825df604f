#pragma once

#include "core/enums.h"
#include "scene/sprite.h"
#include "ui/widgets/label.h"

namespace vq
{

// What an icon shows. A member that keeps its default isn't drawn.
struct IconData {
    std::string id;        // of the item, skill, hero or fairy; none is an empty slot
    std::int64_t num = -1; // how many
    bool grey = false;
    bool check = false; // ticked off
    bool select = false;

    // Of a hero
    int lv = -1;
    int star = 0; // also of a piece that the lord wears
    int military_lv = 0;
    std::string type;   // "DPS", "T", "SP" or "BALAN": what he is good at
    float hp_rate = -1; // this one and the next two are bars, from 0 to 1
    float anger_rate = -1;
    float exp_rate = -1;
    std::int64_t exp_obtain = -1; // experience that he has just gained
};

// The one icon of the game: an item in a slot of its quality, a resource with its amount beside it, a skill, a hero's
// head with his level, stars and rank. It is 80 units wide unless it is given another size.
//
//     icon.show({.id = "PW1", .num = 5});
class QEIcons : public Node
{
public:
    struct Options {
        IconType style = IconType::ITEM;
        bool tips = false;               // a tap tells about the item
        bool name = false;               // of the item, below it
        std::string before, after;       // around the number: "-" for a loss, "/H" for an hourly yield
        std::string color = "ricewhite"; // of the number

        static void fields(auto& f)
        {
            f("style", &Options::style);
            f("tips", &Options::tips);
            f("name", &Options::name);
            f("before", &Options::before);
            f("after", &Options::after);
            f("color", &Options::color);
        }
    };
    explicit QEIcons(const Options& options);
    QEIcons() : QEIcons(Options()) {}

    // Takes the place of all it showed before.
    QEIcons& show(IconData data);
    const IconData& data() const { return data_; }

    QEIcons& onClicked(Owner& owner, std::function<void()> handler);
    // For whoever made the icon: a new handler takes the place of the one before.
    QEIcons& onClicked(std::function<void()> handler)
    {
        maker_.endTies();
        return onClicked(maker_, std::move(handler));
    }

    // The picture falls into its slot; for rewards that are counted out one after the other.
    void showStampEft(double duration = 0.15, double delay = 0);
    // For a hero who has just risen by so many levels.
    void showLevelUp(int levels, double delay = 0.5);

protected:
    void onResize() override;

private:
    template <class Part, class... Args>
    Part* part(const char* name, bool shown, Args&&... args);
    void refresh();
    void drawPicture();
    void drawSlot();
    void drawWords();
    void drawMarks();
    void drawStars();
    void drawHero();
    void drawBar(const char* name, const char* picture, float rate, float y);

    Options options_;
    IconData data_;
    Node& body_; // all that is drawn for 80 units and grows with the icon
    Sprite& icon_;
    Signal<> clicked_;
    Owner maker_;
    bool clickable_ = false;
};

}
