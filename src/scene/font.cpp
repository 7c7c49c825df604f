/*
 * Turns paragraphs into glyphs whose lengths are free of any size, and paints those glyphs when
 * asked into pictures packed on shared texture pages. Shaping picks a font for every character,
 * and raqm then orders and places the glyphs. Painting keeps its results by glyph, size, outline
 * and shift. Both work on the same FreeType faces, so painting has to put the shaping size back
 * each time. Fonts are known by their place in a list that only grows, so a glyph's font number
 * stays good. When the last page is full, all pages and kept pictures are given up together.
 */
#include "scene/font.h"

#include "core/errors.h"
#include "core/log.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_GLYPH_H
#include FT_OUTLINE_H
#include FT_SIZES_H
#include FT_STROKER_H
#include <raqm.h>
#include <unicode/uchar.h>
#include <unicode/utf8.h>

#include <unordered_map>

namespace vq
{

namespace
{

// Set and cleared by the constructor and destructor of Fonts; it owns nothing.
Fonts* currentFonts = nullptr;

// Our three hands, each a family of Debian's fonts-vollkorn.
struct FaceRow {
    const char* family;
    int weight;
};
// The order is that of the enum Face, whose value is the index here and in the chains.
constexpr std::array<FaceRow, 3> faces{{
    {"Vollkorn", FC_WEIGHT_MEDIUM},
    {"Vollkorn", FC_WEIGHT_BOLD},
    {"Vollkorn", FC_WEIGHT_BLACK},
}};

// Asked in this order for what a face lacks, before any other font of the device.
constexpr const char* fallbacks[] = {"Noto Sans", "Noto Sans Thai", "Noto Naskh Arabic", "Noto Sans Hebrew",
                                     "Droid Sans Fallback"};

constexpr float capitals = 0.676f; // their height, in all three
constexpr float lineHeight = 1.25f;

// Shaping happens once at this many pixels, and FreeType counts in 1/64 pixel. An advance of 32000
// is thus 32000 / 64000 = 0.5 of the font size.
constexpr int shapingSize = 1000;
constexpr float shapedUnit = 1.0f / (64 * shapingSize);

constexpr int pageSize = 1024;
constexpr std::size_t mostPages = 8;

// Makes a C library's freeing function the deleter of a unique_ptr, at no cost in size.
template <auto Free>
struct Freed {
    template <class T>
    void operator()(T* thing) const
    {
        Free(thing);
    }
};
using Pattern = std::unique_ptr<FcPattern, Freed<FcPatternDestroy>>;

struct Font {
    std::string file;
    int index = 0;
    bool thin = false; // has to be thickened to pass as bold
    std::unique_ptr<FT_FaceRec, Freed<FT_Done_Face>> face;
    // Belongs to the face and is freed with it.
    FT_Size painting = nullptr; // its size for pictures; shaping has its own
    int paintedSize = 0;        // in 1/64 pixels
};

// The text belongs to the pattern and must not outlive it. A key that is missing gives an empty
// text.
const char* textOf(FcPattern* pattern, const char* key)
{
    FcChar8* text = nullptr;
    return FcPatternGetString(pattern, key, 0, &text) == FcResultMatch ? reinterpret_cast<const char*>(text) : "";
}

}

// The same for every face: what the capitals leave of the line is halved, (1.25 - 0.676) / 2 =
// 0.287, so the baseline stands that far above the lower edge and as much stays free above the
// capitals.
LineMetrics lineMetrics(Face)
{
    return {lineHeight, (lineHeight - capitals) / 2};
}

struct Fonts::Parts {
    // What a face needs to know of its stand-ins.
    struct Chain {
        std::uint16_t own = 0;
        // Sorted by fitness, and made only when the face first lacks a character.
        std::unique_ptr<FcFontSet, Freed<FcFontSetDestroy>> others;
        std::unordered_map<char32_t, std::uint16_t> known;
    };
    // A strip across a whole page, filled from the left; `used` is where the next picture begins.
    struct Shelf {
        std::uint8_t page;
        int y, height, used;
    };

    std::unique_ptr<FcConfig, Freed<FcConfigDestroy>> config;
    // Must stand before the stroker and the fonts: members die in reverse order, and both have to
    // be gone before the library is.
    std::unique_ptr<FT_LibraryRec_, Freed<FT_Done_FreeType>> library;
    std::unique_ptr<FT_StrokerRec_, Freed<FT_Stroker_Done>> stroker;
    std::vector<Font> fonts;
    std::array<Chain, faces.size()> chains;

    std::shared_ptr<GlyphPages> pages = std::make_shared<GlyphPages>();
    // The same set as `pages`, to be read only. Both have to be changed together.
    std::shared_ptr<const GlyphPages> shownPages = pages;
    std::vector<Shelf> shelves;
    std::unordered_map<std::uint64_t, Image> images;

    std::vector<char32_t> characters; // of the paragraph that is being shaped
    std::vector<std::uint32_t> bytes; // where each begins
    // The font of each character, as a place in `fonts`. The three lists run in step, so one index
    // serves them all.
    std::vector<std::uint16_t> wanted;

    Parts();
    Pattern pattern(const FaceRow& face) const;
    std::uint16_t open(FcPattern* match, int weight);
    std::uint16_t fontFor(char32_t character, Face face, std::uint16_t before);
    std::uint16_t findFont(char32_t character, const FaceRow& face, Chain& chain);
    Image paint(const Glyph& glyph, int size, float outline, int shift);
    Image place(const FT_Bitmap& bitmap, int left, int top);
};

Fonts::Parts::Parts() : config(FcInitLoadConfigAndFonts())
{
    FT_Library made = nullptr;
    require(FT_Init_FreeType(&made) == 0, "the font library doesn't start");
    library.reset(made);
    FT_Stroker pen = nullptr;
    require(FT_Stroker_New(made, &pen) == 0, "the font library gives no pen");
    stroker.reset(pen);
    // The plain face is opened first and so becomes font 0, the one that `open` falls back on
    // later.
    for (std::size_t i = 0; i < faces.size(); ++i) {
        FcResult result = FcResultNoMatch;
        const Pattern match(FcFontMatch(config.get(), pattern(faces[i]).get(), &result));
        require(match != nullptr, "the device has no font at all");
        // Fontconfig gives the nearest font rather than none, so only the name tells that another
        // one stands in.
        if (std::string_view(textOf(match.get(), FC_FAMILY)) != faces[i].family)
            printError("the font {} is missing: {} stands in", faces[i].family, textOf(match.get(), FC_FAMILY));
        chains[i].own = open(match.get(), faces[i].weight);
    }
}

// The wish that both matching and sorting start from. Families added earlier are preferred, so the
// face's own has to come first. Fontconfig needs both substitutions done before it compares fonts.
Pattern Fonts::Parts::pattern(const FaceRow& face) const
{
    Pattern wish(FcPatternCreate());
    auto add = [&](const char* family) {
        FcPatternAddString(wish.get(), FC_FAMILY, reinterpret_cast<const FcChar8*>(family));
    };
    add(face.family);
    for (const char* family : fallbacks)
        add(family);
    FcPatternAddInteger(wish.get(), FC_WEIGHT, face.weight);
    FcConfigSubstitute(config.get(), wish.get(), FcMatchPattern);
    FcDefaultSubstitute(wish.get());
    return wish;
}

// The place of a font in the list; one that can't be read gives way to the first.
std::uint16_t Fonts::Parts::open(FcPattern* match, int weight)
{
    Font font;
    font.file = textOf(match, FC_FILE);
    FcPatternGetInteger(match, FC_INDEX, 0, &font.index);
    // A font that doesn't tell its weight counts as having the one wished for, and isn't
    // thickened.
    int itsWeight = weight;
    FcPatternGetInteger(match, FC_WEIGHT, 0, &itsWeight);
    font.thin = weight >= FC_WEIGHT_BOLD && itsWeight < FC_WEIGHT_DEMIBOLD;
    // A file is opened once for each value of `thin`, since thickening goes by the entry: one
    // regular font can serve the plain face as it is and the bold one thickened.
    for (std::size_t i = 0; i < fonts.size(); ++i)
        if (fonts[i].file == font.file && fonts[i].index == font.index && fonts[i].thin == font.thin)
            return static_cast<std::uint16_t>(i);

    FT_Face face = nullptr;
    const bool good = FT_New_Face(library.get(), font.file.c_str(), font.index, &face) == 0;
    font.face.reset(face);
    if (!good || FT_New_Size(face, &font.painting) != 0) {
        require(!fonts.empty(), "the game's font can't be read: " + font.file);
        printError("the font {} can't be read", font.file);
        return 0;
    }
    // Bitmap fonts can't be scaled, so they are shaped at the first size they bring; `shape`
    // divides by that size instead.
    if (FT_HAS_FIXED_SIZES(face))
        FT_Select_Size(face, 0);
    else
        FT_Set_Pixel_Sizes(face, 0, shapingSize);
    fonts.push_back(std::move(font));
    return static_cast<std::uint16_t>(fonts.size() - 1);
}

// Signs that belong to their neighbours, such as accents and joiners, stay in the neighbour's font where it has them.
std::uint16_t Fonts::Parts::fontFor(char32_t character, Face face, std::uint16_t before)
{
    Chain& chain = chains[static_cast<std::size_t>(face)];
    // ASCII never leaves the face's own font, which spares the searches below for most western
    // text.
    if (character < 128)
        return chain.own;
    auto has = [&](std::uint16_t font) { return FT_Get_Char_Index(fonts[font].face.get(), character) != 0; };
    // Invisible signs follow their neighbour even where its font lacks them, because another font
    // would cut the stretch in two and break joined letters.
    if (u_hasBinaryProperty(static_cast<UChar32>(character), UCHAR_DEFAULT_IGNORABLE_CODE_POINT) ||
        (u_hasBinaryProperty(static_cast<UChar32>(character), UCHAR_GRAPHEME_EXTEND) && has(before)))
        return before;
    if (has(chain.own))
        return chain.own;
    // A character that no font has is remembered too, with the face's own font, so the long search
    // runs once for each character and face.
    const auto [known, isNew] = chain.known.try_emplace(character, chain.own);
    if (isNew)
        known->second = findFont(character, faces[static_cast<std::size_t>(face)], chain);
    return known->second;
}

std::uint16_t Fonts::Parts::findFont(char32_t character, const FaceRow& face, Chain& chain)
{
    FcResult result = FcResultNoMatch;
    // Sorting all fonts of the device is slow, so the list is kept. FcTrue leaves out fonts that
    // add no characters to those before them.
    if (!chain.others)
        chain.others.reset(FcFontSort(config.get(), pattern(face).get(), FcTrue, nullptr, &result));
    for (int i = 0; chain.others && i < chain.others->nfont; ++i) {
        FcCharSet* set = nullptr;
        FcPattern* const font = chain.others->fonts[i];
        if (FcPatternGetCharSet(font, FC_CHARSET, 0, &set) == FcResultMatch && FcCharSetHasChar(set, character))
            return open(font, face.weight);
    }
    return chain.own;
}

Fonts::Fonts() : parts_(std::make_unique<Parts>())
{
    currentFonts = this;
}

Fonts::~Fonts()
{
    currentFonts = nullptr;
}

Fonts& Fonts::current()
{
    require(currentFonts != nullptr, "there are no fonts without a device");
    return *currentFonts;
}

// Picks a font and counts the direction for each character, then hands stretches of one font to
// raqm. `runs` must not be empty for a text that isn't, and its ends must rise and count from the
// same zero as `start`. Characters past the last end keep the last face.
void Fonts::shape(std::string_view paragraph, std::size_t start, const std::vector<FaceRun>& runs,
                  std::vector<Glyph>& glyphs)
{
    Parts& p = *parts_;
    p.characters.clear();
    p.bytes.clear();
    p.wanted.clear();
    auto run = runs.begin();
    int direction = 0; // letters that run to the left less those that run to the right
    for (std::size_t at = 0; at < paragraph.size();) {
        // An end is the first byte outside: with ends 12 and 20, byte 11 is in the first run and
        // byte 12 in the second.
        while (start + at >= run->end && run + 1 != runs.end())
            ++run;
        // Has to be noted before the next step, which moves `at` past the character. Broken UTF-8
        // becomes U+FFFD, so the loop always gets on.
        p.bytes.push_back(static_cast<std::uint32_t>(start + at));
        UChar32 character = 0;
        U8_NEXT_OR_FFFD(paragraph.data(), at, paragraph.size(), character);
        p.characters.push_back(static_cast<char32_t>(character));
        const auto chain = static_cast<std::size_t>(run->face);
        p.wanted.push_back(
            p.fontFor(p.characters.back(), run->face, p.wanted.empty() ? p.chains[chain].own : p.wanted.back()));
        // Hebrew begins at 0x590, and no letter below it runs to the left, so the cheaper test
        // will do there.
        if (character >= 0x590) {
            const UCharDirection way = u_charDirection(character);
            direction += way == U_RIGHT_TO_LEFT || way == U_RIGHT_TO_LEFT_ARABIC ? 1 : way == U_LEFT_TO_RIGHT ? -1 : 0;
        } else {
            direction -= u_isalpha(character) ? 1 : 0;
        }
    }
    if (p.characters.empty())
        return;

    const std::unique_ptr<raqm_t, Freed<raqm_destroy>> shaper(raqm_create());
    static_assert(sizeof(char32_t) == sizeof(std::uint32_t));
    raqm_set_text(shaper.get(), reinterpret_cast<const std::uint32_t*>(p.characters.data()), p.characters.size());
    // The majority decides: three Latin letters and five Hebrew ones give 2, a paragraph from the
    // right. A tie, or digits alone, goes from the left.
    raqm_set_par_direction(shaper.get(), direction > 0 ? RAQM_DIRECTION_RTL : RAQM_DIRECTION_LTR);
    // Lining figures of equal width, where the font has them.
    raqm_add_font_feature(shaper.get(), "lnum", 4);
    raqm_add_font_feature(shaper.get(), "tnum", 4);
    // Fonts 0 0 3 3 0 give three ranges: two characters from 0, two from 2 and one from 4.
    for (std::size_t from = 0, to = 0; from < p.wanted.size(); from = to) {
        while (to < p.wanted.size() && p.wanted[to] == p.wanted[from])
            ++to;
        raqm_set_freetype_face_range(shaper.get(), p.fonts[p.wanted[from]].face.get(), from, to - from);
    }
    require(raqm_layout(shaper.get()), "a text can't be laid out");
    std::size_t count = 0;
    const raqm_glyph_t* const shaped = raqm_get_glyphs(shaper.get(), &count);
    glyphs.reserve(glyphs.size() + count);
    for (std::size_t i = 0; i < count; ++i) {
        const raqm_glyph_t& g = shaped[i];
        // The text went in as whole characters, so a cluster is an index into our lists. Glyphs
        // that share a cluster get the same byte.
        const std::uint16_t font = p.wanted[g.cluster];
        const float unit = FT_HAS_FIXED_SIZES(g.ftface) ? 1.0f / (64 * g.ftface->size->metrics.y_ppem) : shapedUnit;
        glyphs.push_back({g.index, p.bytes[g.cluster], font, static_cast<float>(g.x_advance) * unit,
                          Vec2{static_cast<float>(g.x_offset), static_cast<float>(g.y_offset)} * unit});
    }
}

// The reference holds until a later call starts a new set of pages. Ask for `pages` after this
// call, since it may have changed them.
const Fonts::Image& Fonts::image(const Glyph& glyph, float pixels, float outline, int shift)
{
    // Sizes and outlines count in quarters of a pixel.
    const auto size = static_cast<std::uint64_t>(std::clamp(pixels * 4 + 0.5f, 4.0f, 4095.0f));
    const auto widening = static_cast<std::uint64_t>(std::clamp(outline * 4 + 0.5f, 0.0f, 255.0f));
    // Index in bits 0 to 19, font 20 to 31, size 32 to 43, outline 44 to 51, then the shift. The
    // limits above keep size and outline within their bits; the shift has to be 0 to 3.
    const std::uint64_t key = std::uint64_t{glyph.index} | std::uint64_t{glyph.font} << 20 | size << 32 |
                              widening << 44 | static_cast<std::uint64_t>(shift) << 52;
    const auto known = parts_->images.find(key);
    if (known != parts_->images.end())
        return known->second;
    // From quarters to 1/64 pixel: 17.3 pixels become 69 quarters, then 1104, which is 17.25
    // pixels. The rounded values are painted, so all that share a key look alike.
    const Image painted = parts_->paint(glyph, static_cast<int>(size) * 16, static_cast<float>(widening) / 4, shift);
    return parts_->images[key] = painted; // painting may have emptied the list
}

const std::shared_ptr<const GlyphPages>& Fonts::pages() const
{
    return parts_->shownPages;
}

Fonts::Image Fonts::Parts::paint(const Glyph& glyph, int size, float outline, int shift)
{
    Font& font = fonts[glyph.font];
    FT_Face face = font.face.get();
    // raqm reads whatever size is active in the face, so this one must be back before any way out.
    const FT_Size shaping = face->size;
    FT_Activate_Size(font.painting);
    // At 72 dots per inch a point is a pixel, so the size can be given as it is. It changes the
    // active size, hence only after the switch.
    if (font.paintedSize != size)
        FT_Set_Char_Size(face, 0, size, 72, 72);
    font.paintedSize = size;
    Image image;
    FT_Glyph drawn = nullptr;
    if (FT_Load_Glyph(face, glyph.index, FT_LOAD_TARGET_LIGHT | FT_LOAD_NO_BITMAP) == 0 &&
        face->glyph->format == FT_GLYPH_FORMAT_OUTLINE) {
        // A 24th of the size: at 24 pixels, 1536 / 24 = 64, one pixel more.
        if (font.thin)
            FT_Outline_Embolden(&face->glyph->outline, size / 24);
        FT_Outline_Translate(&face->glyph->outline, shift * 16, 0);
        // A copy, which outlives the face's next glyph. Thickening and shifting have to be done
        // before it.
        FT_Get_Glyph(face->glyph, &drawn);
    }
    FT_Activate_Size(shaping);
    if (!drawn)
        return image;
    if (outline > 0) {
        FT_Stroker_Set(stroker.get(), static_cast<FT_Fixed>(outline * 64), FT_STROKER_LINECAP_ROUND,
                       FT_STROKER_LINEJOIN_ROUND, 0);
        // Takes the outer border only, so the result is the whole letter made wider, not a ring.
        // The old outline is freed and `drawn` points to the new one.
        FT_Glyph_StrokeBorder(&drawn, stroker.get(), false, true);
    }
    if (FT_Glyph_To_Bitmap(&drawn, FT_RENDER_MODE_NORMAL, nullptr, true) == 0) {
        const auto* const bitmap = reinterpret_cast<FT_BitmapGlyph>(drawn);
        image = place(bitmap->bitmap, bitmap->left, bitmap->top);
    }
    // Frees the bitmap, or the outline if rendering failed. `place` has copied the pixels by then.
    FT_Done_Glyph(drawn);
    return image;
}

// Finds room on a shelf of about the right height, opening shelves and pages as they are needed. An empty edge keeps
// neighbours from shining through.
Fonts::Image Fonts::Parts::place(const FT_Bitmap& bitmap, int left, int top)
{
    const int width = static_cast<int>(bitmap.width) + 2, height = static_cast<int>(bitmap.rows) + 2;
    // A space has no pixels and gets an empty picture, which is remembered like any other.
    if (bitmap.width == 0 || bitmap.rows == 0 || width > pageSize || height > pageSize)
        return {};
    // Rounded up to a multiple of 4, so that similar heights share shelves: a picture 21 high
    // opens a shelf of 24 and also accepts one of up to 28.
    const int tall = (height + 3) & ~3;
    auto shelf = std::find_if(shelves.begin(), shelves.end(), [&](const Shelf& each) {
        return each.height >= height && each.height <= tall + 4 && each.used + width <= pageSize;
    });
    if (shelf == shelves.end()) {
        // New shelves go to the end of the list, so the last one is the topmost of the newest
        // page. Without any, the full height forces a new page.
        int y = shelves.empty() ? pageSize : shelves.back().y + shelves.back().height;
        if (y + tall > pageSize) {
            if (pages->size() == mostPages) {
                // The old textures live on as long as someone holds their set. Pictures and
                // shelves name pages by number, so they must go along with it.
                pages = std::make_shared<GlyphPages>();
                shownPages = pages;
                images.clear();
                shelves.clear();
            }
            const std::vector<std::uint8_t> clear(std::size_t{pageSize} * pageSize * 4);
            pages->push_back(std::make_unique<Texture>(pageSize, pageSize, clear.data()));
            y = 0;
        }
        shelf = shelves.insert(shelves.end(), {static_cast<std::uint8_t>(pages->size() - 1), y, tall, 0});
    }
    std::vector<std::uint8_t> rgba(static_cast<std::size_t>(width * height) * 4);
    for (unsigned row = 0; row < bitmap.rows; ++row)
        for (unsigned column = 0; column < bitmap.width; ++column) {
            // A row may take more bytes than the glyph is wide, so rows are stepped by the pitch.
            const std::uint8_t cover = bitmap.buffer[static_cast<int>(row) * bitmap.pitch + static_cast<int>(column)];
            // The same value in all four channels is white with premultiplied alpha. The + 1 steps
            // over the empty edge: in a picture 12 wide, the first pixel goes to byte (12 + 1) * 4
            // = 52.
            std::fill_n(&rgba[((row + 1) * static_cast<unsigned>(width) + column + 1) * 4], 4, cover);
        }
    Texture& texture = *(*pages)[shelf->page];
    texture.write(shelf->used, shelf->y, width, height, rgba.data());
    const auto x = static_cast<float>(shelf->used), y = static_cast<float>(shelf->y);
    const auto w = static_cast<float>(width), h = static_cast<float>(height);
    shelf->used += width;
    // `top` counts up from the baseline, so the lower edge is top + 1 - h. A glyph 12 high that
    // stands on the baseline has h = 14 and begins at -1, with just the empty edge below.
    return {{static_cast<float>(left - 1), static_cast<float>(top + 1) - h, w, h},
            TextureArea::of(texture, x, y, x + w, y + h),
            shelf->page};
}

}
