/*
 * Turns the names that data and markup use for colours, type sizes and places into values. Both
 * `colorOf` and `getColorByQuality` rely on `findColor`, which reads hex digits itself and looks
 * other names up in the current device's tables. An unknown name gives nothing in `findColor` and
 * an exception in `placeOf`; the others fall back to a default.
 */
#include "ui/look.h"

#include "game/device.h"

#include <optional>

namespace vq
{

namespace
{

struct ColorRow {
    static constexpr auto table = "color";
    std::string rgb;
    static void fields(auto& f) { f("rgb", &ColorRow::rgb, needed); }
};
struct QualityRow {
    static constexpr auto table = "quality";
    std::string color;
    static void fields(auto& f) { f("color", &QualityRow::color, needed); }
};
struct FontSizeRow {
    static constexpr auto table = "font_size";
    float size = 20;
    static void fields(auto& f) { f("size", &FontSizeRow::size, needed); }
};

}

std::optional<Color> findColor(std::string_view text)
{
    if (const auto hash = text.find('#'); hash != std::string_view::npos) {
        // Only the last six characters count: "#80f66b06" reads as f66b06. The `max` keeps the
        // subtraction from wrapping round for a shorter text, which the length check then refuses.
        const std::string_view digits = text.substr(std::max(text.size(), std::size_t(6)) - 6);
        std::uint32_t value = 0;
        const auto [end, fault] = std::from_chars(digits.data(), digits.data() + digits.size(), value, 16);
        if (digits.size() != 6 || fault != std::errc() || end != digits.data() + digits.size())
            return std::nullopt;
        return rgb(value);
    }
    constexpr std::string_view prefix = "QEColor.";
    if (text.starts_with(prefix))
        text.remove_prefix(prefix.size());
    const ColorRow* row = Device::current().tables.get<ColorRow>().find(text);
    // A row must hold digits, not another name, so the lookup goes one level deep and can't
    // circle.
    return row && row->rgb.starts_with('#') ? findColor(row->rgb) : std::nullopt;
}

Color colorOf(std::string_view name)
{
    const auto color = findColor(name);
    if (!color)
        printError("there is no colour {}", name);
    return color.value_or(Color());
}

Color getColorByQuality(int quality)
{
    const QualityRow* row = Device::current().tables.get<QualityRow>().find(std::to_string(quality));
    return row ? colorOf(row->color) : Color();
}

std::string convertColor2(Color color)
{
    return fmt::format("#{:02X}{:02X}{:02X}", color.r, color.g, color.b);
}

float fontSizeOf(std::string_view name)
{
    if (const FontSizeRow* row = Device::current().tables.get<FontSizeRow>().find(name))
        return row->size;
    float size = 0;
    // A failed parse leaves the 0, so words, zero and negative numbers all end at 20.
    std::from_chars(name.data(), name.data() + name.size(), size);
    if (size > 0)
        return size;
    printError("there is no font size {}", name);
    return 20;
}

Vec2 placeOf(std::string_view words)
{
    Vec2 place{0.5f, 0.5f};
    // With `<=` an empty last word is checked too, so "top-" throws.
    for (std::size_t from = 0; from <= words.size();) {
        const std::size_t to = std::min(words.find('-', from), words.size());
        const std::string_view word = words.substr(from, to - from);
        // A side sets one axis only: "left" is (0, 0.5), "top-right" (1, 1).
        if (word == "left" || word == "right")
            place.x = word == "right" ? 1 : 0;
        else if (word == "bottom" || word == "top")
            place.y = word == "top" ? 1 : 0;
        else if (word != "centre")
            throw DataError(fmt::format("\"{}\" is no place in a box", words));
        from = to + 1;
    }
    return place;
}

}
