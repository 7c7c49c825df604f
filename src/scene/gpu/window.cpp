/*
 * Opens an SDL window with an OpenGL ES context, turns its events into touches, keys and text, and
 * shows a stage in it. A program's loop lets handleInput empty the event queue, then show draws a
 * frame and waits for the one before. Mouse, finger and text places are converted between SDL's
 * axis, which runs down from the top, and the stage's, which runs up from the bottom. While a text
 * target is set, typing goes to it and only "back" still reaches the stage as a key.
 */
#include "scene/gpu/window.h"

#include "core/log.h"
#include "scene/gpu/capture.h"

#include <SDL.h>

#include <utility>

namespace vq
{

namespace
{

// Drivers finish a shader when something is first drawn with it, and once more for each kind of picture, target and
// blend, which takes longer than a frame. No window shall wait for that: here is what most of them draw.
void warmUp(Canvas& canvas)
{
    constexpr Rect pixel{0, 0, 1, 1};
    constexpr int side = 3; // atlases and layers are no powers of two, which drivers tell apart; white and letters are
    const std::vector<std::uint8_t> clear(side * side * 4);
    // One texture has a smaller copy and one has none, since the two are filtered differently and
    // get different units.
    const Texture atlas(side, side, clear.data(), clear.data()), layer(side, side, clear.data());
    const bool mixes = canvas.mixesTextures();
    // Goes through three kinds of texture, one by one and then mixed. Where the canvas can't mix,
    // the second round repeats the first. The quads have no colour and no alpha, so nothing is to
    // be seen of them.
    const auto drawAll = [&] {
        for (const bool together : {false, mixes}) {
            canvas.mixTextures(together);
            for (const Texture* texture : {&canvas.white(), &atlas, &layer})
                canvas.quad(*texture, Matrix(), pixel, {}, Color(0, 0, 0, 0));
        }
    };
    const Texture target(side, side, nullptr);
    // Each drawAll() below meets another state: the plain window, a clip with soft edges, a
    // texture as target, and that target with another blend. The pops bring the canvas back before
    // finish().
    canvas.start({1, 1}, 1, 1);
    drawAll();
    canvas.pushClip(pixel, {1, 1, 1, 1}); // the soft edges of lists
    drawAll();
    canvas.popClip();
    canvas.pushTarget(target, {1, 1});
    drawAll();
    canvas.setBlend(Blend::keep); // letters with a filling
    drawAll();
    canvas.popTarget();
    canvas.finish();
}

// Empty for a key that doesn't edit, which handleInput takes as nothing to do.
std::string editKeyOf(SDL_Keycode code)
{
    switch (code) {
    case SDLK_BACKSPACE:
        return "backspace";
    case SDLK_DELETE:
        return "delete";
    case SDLK_LEFT:
        return "left";
    case SDLK_RIGHT:
        return "right";
    case SDLK_HOME:
        return "home";
    case SDLK_END:
        return "end";
    case SDLK_RETURN:
    case SDLK_KP_ENTER:
        return "return";
    default:
        return {};
    }
}

std::string keyOf(SDL_Keycode code)
{
    // Escape and the back button of Android are one key to the stage.
    if (code == SDLK_ESCAPE || code == SDLK_AC_BACK)
        return "back";
    if (code == SDLK_MENU)
        return "menu";
    return SDL_GetKeyName(code);
}

std::string clipboard()
{
    // SDL allocated the text, so SDL_free has to release it. Without a text the result is empty.
    const std::unique_ptr<char, decltype(&SDL_free)> text(SDL_GetClipboardText(), SDL_free);
    return text ? text.get() : "";
}

// Fingers count from 1, so the mouse is never taken for one of them.
constexpr int mouseFinger = 0;

}

Window::Window(const Options& options)
{
    // SDL reads this hint when video starts, so it has to be set before.
    if (options.hidden)
        SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
    // A failure of the second try isn't looked at here: without video no window can be created,
    // and the check after SDL_CreateWindow throws.
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0 && !options.hidden) {
        printInfo("no display ({}): drawing off screen", SDL_GetError());
        SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
        SDL_InitSubSystem(SDL_INIT_VIDEO);
    }
    // Otherwise SDL would also report each touch as a mouse event, and the stage would get it
    // twice.
    SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");
    // Makes the back button arrive as a key instead of leaving the app.
    SDL_SetHint(SDL_HINT_ANDROID_TRAP_BACK_BUTTON, "1");
    // SDL uses these attributes when it creates the window and the context, so they come before
    // both.
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
    SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
    window_ = SDL_CreateWindow(options.title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, options.width,
                               options.height, SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
    require(window_ != nullptr, SDL_GetError());
    context_ = SDL_GL_CreateContext(window_);
    require(context_ != nullptr, SDL_GetError());
    SDL_GL_SetSwapInterval(1);
    // The canvas needs the context, which SDL made current when creating it.
    canvas_ = std::make_unique<Canvas>();
    warmUp(*canvas_);
    // On a dense screen there are more pixels than the window has points, so the size asked for in
    // the options is no help here.
    SDL_GL_GetDrawableSize(window_, &pixelWidth_, &pixelHeight_);
    fit_ = fitScreen(pixelWidth_, pixelHeight_);
}

Window::~Window()
{
    // The canvas and the fence belong to the context and have to go while it exists; the context
    // goes before its window.
    canvas_.reset();
    if (drawn_)
        glDeleteSync(drawn_);
    if (context_)
        SDL_GL_DeleteContext(context_);
    if (window_)
        SDL_DestroyWindow(window_);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

// The constructor fits the screen without a stage, so this is how a stage learns its size.
// `covered` is asked again each time, and without it nothing counts as covered.
void Window::fit(Stage& stage)
{
    SDL_GL_GetDrawableSize(window_, &pixelWidth_, &pixelHeight_);
    fit_ = fitScreen(pixelWidth_, pixelHeight_, covered ? covered() : Insets());
    stage.resize(size(), fit_.covered);
}

// The mouse counts in the window's own points, from its left top.
Vec2 Window::unitsOf(int x, int y) const
{
    int width = 1, height = 1;
    SDL_GetWindowSize(window_, &width, &height);
    // In a window of 800 by 600 points that shows 400 by 300 units, the mouse at (200, 150) is at
    // (100, 300 - 75), that is (100, 225).
    return {static_cast<float>(x) * size().width / static_cast<float>(width),
            size().height - static_cast<float>(y) * size().height / static_cast<float>(height)};
}

bool Window::handleInput(Stage& stage)
{
    SDL_Event event;
    while (SDL_PollEvent(&event)) {
        // SDL gives fingers as fractions of the window: 0.25 from the top is 0.75 of the height
        // from the bottom. The value means something only in the finger cases below.
        const Vec2 finger{event.tfinger.x * size().width, (1 - event.tfinger.y) * size().height};
        // Some systems number fingers by addresses, of which the low bits differ.
        const int id = static_cast<int>(event.tfinger.fingerId & 0x3fffffff) + 1;
        switch (event.type) {
        // Leaves at once; events that came after it stay in the queue.
        case SDL_QUIT:
            return false;
        case SDL_WINDOWEVENT:
            if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED) {
                fit(stage);
            } else if (event.window.event == SDL_WINDOWEVENT_MINIMIZED) {
                inFront.raise(false);
            } else if (event.window.event == SDL_WINDOWEVENT_RESTORED) {
                inFront.raise(true);
            }
            break;
        // Phones send these two instead of minimizing and restoring a window.
        case SDL_APP_DIDENTERBACKGROUND:
            inFront.raise(false);
            break;
        case SDL_APP_WILLENTERFOREGROUND:
            inFront.raise(true);
            break;
        case SDL_MOUSEBUTTONDOWN:
            if (event.button.button == SDL_BUTTON_LEFT)
                stage.touchBegan(mouseFinger, unitsOf(event.button.x, event.button.y));
            break;
        case SDL_MOUSEBUTTONUP:
            if (event.button.button == SDL_BUTTON_LEFT)
                stage.touchEnded(mouseFinger, unitsOf(event.button.x, event.button.y));
            break;
        // Comes without a pressed button too, so the stage may hear of moves of a touch that never
        // began.
        case SDL_MOUSEMOTION:
            stage.touchMoved(mouseFinger, unitsOf(event.motion.x, event.motion.y));
            break;
        case SDL_MOUSEWHEEL:
            stage.wheel(unitsOf(event.wheel.mouseX, event.wheel.mouseY), event.wheel.preciseY);
            break;
        case SDL_FINGERDOWN:
            stage.touchBegan(id, finger);
            break;
        case SDL_FINGERMOTION:
            stage.touchMoved(id, finger);
            break;
        case SDL_FINGERUP:
            stage.touchEnded(id, finger);
            break;
        case SDL_TEXTINPUT:
            if (text_)
                guard("typed text", [&] { text_->typed(event.text.text); });
            break;
        case SDL_KEYDOWN:
            // Command does the same as Control, for Macs. "v" is no edit key, so pasting never
            // runs the edit below as well.
            if (text_ && event.key.keysym.sym == SDLK_v && (event.key.keysym.mod & (KMOD_CTRL | KMOD_GUI)))
                guard("pasted text", [&] { text_->typed(clipboard()); });
            // Edits happen on key down, which SDL repeats while a key is held, so a held backspace
            // goes on deleting.
            if (const std::string key = editKeyOf(event.key.keysym.sym); text_ && !key.empty())
                guard("edit key", [&] { text_->editKey(key); });
            break;
        case SDL_KEYUP:
            // Keys reach the stage on release, so once a press. During text input a typed letter
            // must not also act as a shortcut, but "back" still has to work.
            if (!text_ || keyOf(event.key.keysym.sym) == "back")
                stage.key(keyOf(event.key.keysym.sym));
            break;
        default:
            break;
        }
    }
    return true;
}

void Window::show(Stage& stage)
{
    canvas_->start(size(), pixelWidth_, pixelHeight_);
    guard("frame", [&] { stage.draw(*canvas_); });
    canvas_->finish();
    SDL_GL_SwapWindow(window_);
    // Frames that pile up in the driver take memory and show a touch late, so there is never more than one waiting.
    constexpr GLuint64 second = 1'000'000'000;
    // The new fence stands for this frame, and the wait is for the one before. In the first call
    // there is none, so nothing is waited for.
    if (const GLsync drawn = std::exchange(drawn_, glFenceSync(GL_SYNC_GPU_COMMANDS_COMPLETE, 0))) {
        // In nanoseconds. The limit keeps a driver that is stuck from holding the program for
        // good.
        glClientWaitSync(drawn, GL_SYNC_FLUSH_COMMANDS_BIT, second);
        glDeleteSync(drawn);
    }
}

bool Window::capture(const std::filesystem::path& file) const
{
    const auto row = static_cast<std::size_t>(pixelWidth_) * 4;
    std::vector<std::uint8_t> pixels(row * static_cast<std::size_t>(pixelHeight_));
    glBindFramebuffer(GL_FRAMEBUFFER, 0);
    glReadPixels(0, 0, pixelWidth_, pixelHeight_, GL_RGBA, GL_UNSIGNED_BYTE, pixels.data());
    // GL gives the bottom row first, a PNG file wants the top one. Of three rows, 0 and 2 change
    // places and 1 stays.
    for (std::size_t low = 0, high = static_cast<std::size_t>(pixelHeight_) - 1; low < high; ++low, --high)
        std::swap_ranges(pixels.begin() + static_cast<std::ptrdiff_t>(low * row),
                         pixels.begin() + static_cast<std::ptrdiff_t>((low + 1) * row),
                         pixels.begin() + static_cast<std::ptrdiff_t>(high * row));
    // What the window holds as alpha has no meaning on the screen but would make holes in the
    // file.
    for (std::size_t i = 3; i < pixels.size(); i += 4)
        pixels[i] = 255;
    return savePng(file, pixelWidth_, pixelHeight_, pixels);
}

void Window::startText(TextTarget& target, const Rect& area)
{
    // Only the address is kept, so the target has to call stopText before it goes. A second call
    // replaces the first target.
    text_ = &target;
    const float scale = fit_.scale;
    const Rect seen = area.cutBy({0, 0, size().width, size().height});
    // SDL measures from the top. With a height of 300 units, a scale of 2 and an area whose top is
    // at 100, y is (300 - 100) * 2 = 400.
    const SDL_Rect where{static_cast<int>(seen.x * scale), static_cast<int>((size().height - seen.top()) * scale),
                         static_cast<int>(seen.width * scale), static_cast<int>(seen.height * scale)};
    SDL_SetTextInputRect(&where);
    SDL_StartTextInput();
}

void Window::stopText(const TextTarget& target)
{
    // When another target has taken over in the meantime, the old one must not end its input.
    if (text_ != &target)
        return;
    text_ = nullptr;
    SDL_StopTextInput();
}

}
