#pragma once

#include "scene/clip.h"
#include "scene/gpu/window.h"
#include "scene/sprite.h"
#include "ui/widgets/label.h"

namespace vq
{

// Where the player writes. A tap begins it, a tap elsewhere or the return key ends it.
class QETextInput : public Node, public TextTarget
{
public:
    struct Options {
        std::string text;
        std::string placeHolder; // a key, shown while it is empty
        std::string font = "qe_20";
        std::string color = "brown";
        std::string image = "input";
        int maxLength = 0; // in characters as the player counts them; 0 means no limit
        int maxBytes = 0;  // as the server counts them
        bool password = false;
        bool lines = false; // several of them, as in a letter

        static void fields(auto& f)
        {
            f("text", &Options::text);
            f("placeHolder", &Options::placeHolder);
            f("font", &Options::font);
            f("color", &Options::color);
            f("image", &Options::image);
            f("maxLength", &Options::maxLength);
            f("maxBytes", &Options::maxBytes);
            f("password", &Options::password);
            f("lines", &Options::lines);
        }
    };
    explicit QETextInput(const Options& options);

    const std::string& getText() const { return text_; }
    // Cut where it is too long. Nobody is told.
    void setText(std::string_view text);
    void setPlaceHolder(std::string_view keyOrText) { placeHolder_.setString(keyOrText); }

    enum class Edit { began, changed, ended, returned };
    QETextInput& onEdit(Owner& owner, std::function<void(Edit)> handler);

    void startEditing();
    void stopEditing();
    bool editing() const { return static_cast<bool>(outside_); }

    void typed(const std::string& utf8) override;
    void editKey(const std::string& key) override;

protected:
    void onResize() override;
    void onExit() override { stopEditing(); }

private:
    void insert(std::string_view text);
    void erase(std::size_t from, std::size_t to);
    void changed();
    void refresh();
    void placeCaret();
    std::size_t shownPlace(std::size_t byte) const;
    std::size_t textPlace(std::size_t shownByte) const;

    Options options_;
    Sprite& back_;
    ClipRect& room_;
    QELabel& label_;
    QELabel& placeHolder_;
    Sprite& caret_;
    std::string text_;
    std::size_t at_ = 0; // the caret stands before this byte
    Signal<Edit> edited_;
    Weak<Node> outside_; // feels touches beside the field while the player writes
};

}
