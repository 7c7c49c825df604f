#pragma once

#include "lord/rules/player_picture.h"
#include "ui/widgets/label.h"
#include "ui/widgets/server_image.h"

namespace vq
{

// The head of a lord of whom only the clothes are known: that of the first clothes of the same figure.
constexpr int headAbove(int clothes)
{
    constexpr int figure = 1000;
    return clothes < figure ? 0 : clothes / figure * figure + 1;
}

// A player's head in a frame, square or round: his own portrait, or that of the lord he plays.
class QEPlayerHead : public Node
{
public:
    struct Options {
        bool round = false;
        static void fields(auto& f) { f("round", &Options::round); }
    };
    explicit QEPlayerHead(const Options& options);
    QEPlayerHead() : QEPlayerHead(Options()) {}

    QEPlayerHead& show(Game& game, const PlayerPicture& player, bool grey = false);

protected:
    void onResize() override;

private:
    Node& body_;
    ServerImage* image_;
};

// How strong somebody is.
class QEPower : public Node
{
public:
    struct Options {
        std::string icon = "icon_power";
        std::string color = "goldwhite", outline = "darkbrown"; // on parchment "brown" without an outline reads better
        static void fields(auto& f)
        {
            f("icon", &Options::icon);
            f("color", &Options::color);
            f("outline", &Options::outline);
        }
    };
    explicit QEPower(const Options& options);
    QEPower() : QEPower(Options()) {}

    QEPower& show(std::int64_t power);

private:
    Sprite& icon_;
    QELabel& number_;
};

}
