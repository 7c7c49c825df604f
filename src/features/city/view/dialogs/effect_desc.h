#pragma once

#include "city/rules/town.h"
#include "ui/lists/scroll_view.h"

namespace vq
{

struct EffectLine {
    enum class Style { entry, heading, farHeading };
    std::string markup;
    Style style = Style::entry;
    bool operator==(const EffectLine&) const = default;
};

// What a building's level gives, and what the next one will, or the next that brings something new.
std::vector<EffectLine> initEffectDesc(const Town& town, int slot);

// Those lines, one below the other. In a layout: "effects".
class EffectDescView : public UIScrollView
{
public:
    struct Options {
        static void fields(auto&) {}
    };
    explicit EffectDescView(const Options& = {}) : UIScrollView({.bounce = false, .bar = true}) {}

    void show(const Town& town, int slot);

private:
    std::vector<EffectLine> lines_;
};

}
