#pragma once

#include "core/signal.h"
#include "scene/gpu/canvas.h"
#include "scene/screen_fit.h"
#include "scene/stage.h"

#include <filesystem>
#include <optional>
#include <string>

struct SDL_Window;

namespace vq
{

// Where typed text goes while a text field has the focus.
class TextTarget
{
public:
    virtual ~TextTarget() = default;
    virtual void typed(const std::string& utf8) = 0;
    // "backspace", "delete", "left", "right", "home", "end", "return".
    virtual void editKey(const std::string& key) = 0;
};

// The game's window with its canvas. Without a display it draws off screen, so that tests and tours see the same
// pictures.
class Window
{
public:
    struct Options {
        int width = 960;
        int height = 640;
        bool hidden = false; // off screen, whatever displays there are
        std::string title = "Vorquill";
    };

    explicit Window(const Options& options);
    Window(const Window&) = delete;
    ~Window();

    // Measures the screen, and lets the stage follow.
    void fit(Stage& stage);
    // Tells how many pixels at each edge the phone covers. None does on a desktop.
    std::function<Insets()> covered;

    const Size& size() const { return fit_.design; }
    int pixelWidth() const { return pixelWidth_; }
    int pixelHeight() const { return pixelHeight_; }
    Canvas& canvas() { return *canvas_; }

    // Brings what the player did since the last frame to the stage. False when he closed the window.
    bool handleInput(Stage& stage);
    // Draws one frame and shows it.
    void show(Stage& stage);

    // What the window shows now, as a PNG file. `show` comes first.
    bool capture(const std::filesystem::path& file) const;

    // The game was left or is in front again.
    Signal<bool> inFront;

    void startText(TextTarget& target, const Rect& area);
    void stopText(const TextTarget& target);

private:
    Vec2 unitsOf(int x, int y) const;

    SDL_Window* window_ = nullptr;
    void* context_ = nullptr;
    std::unique_ptr<Canvas> canvas_;
    GLsync drawn_ = nullptr; // told when the chip is through with the last frame
    ScreenFit fit_;
    int pixelWidth_ = 0;
    int pixelHeight_ = 0;
    TextTarget* text_ = nullptr;
};

}
