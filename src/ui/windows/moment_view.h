#pragma once

#include "ui/view.h"

namespace vq
{

// What a great moment tells. All texts are keys or finished ones.
struct Moment {
    // One kind of them.
    struct Occasion {
        static constexpr auto table = "moment";
        std::string light, sound;
        double enjoyed = 1; // seconds until a tap closes the view

        static void fields(auto& f)
        {
            f("light", &Occasion::light, needed);
            f("sound", &Occasion::sound, needed);
            f("enjoyed", &Occasion::enjoyed);
        }
    };
    struct Opening {
        std::string picture, name;
        std::string note = {}; // what it still waits for
    };

    std::string occasion;
    std::string name, place;
    std::string line;                     // of the story
    std::function<void(Node& spot)> show; // puts the thing itself into the light, around the spot's origin
    std::vector<Opening> opens;           // from now on; more than three get smaller
};

// Something has been won for good. It stands in light, and a scroll beside it has a line of the story and what is open
// from now on. Popups that come after it wait, and so does the guide, until the player taps.
class MomentView : public View
{
public:
    explicit MomentView(Game& its) : View(its, "moment") {}

protected:
    void present(const Moment& moment);
    bool onCloseView() override { return !enjoyed_; }

private:
    void shine(Color light);
    void write(const Moment& moment);
    void showOpenings(const std::vector<Moment::Opening>& opens);

    bool enjoyed_ = false;
};

}
