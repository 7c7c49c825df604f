#include "scene/text/font.h"

#include "core/errors.h"
#include "core/log.h"
#include "scene/text/glyph_outline.h"
#include "scene/text/plain_text.h"

#include <fontconfig/fontconfig.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include <hb-ft.h>
#include <hb.h>
#include <unicode/ubidi.h>
#include <unicode/uscript.h>
#include <unicode/utf16.h>
#include <unicode/utf8.h>

#include <fstream>
#include <optional>
#include <unordered_map>

namespace vq
{

namespace
{

// Not owned: the constructor of Fonts sets it and the destructor clears it.
Fonts* currentFonts = nullptr;

// Our three typefaces.
struct FaceRow {
    const char* family;
    int weight;
};
// The value of a Face is the index into this table and into the chains, so the order here must be
// that of the enumeration.
constexpr std::array<FaceRow, 3> faces{{
    {"Vollkorn", FC_WEIGHT_MEDIUM},
    {"Vollkorn", FC_WEIGHT_BOLD},
    {"Vollkorn", FC_WEIGHT_BLACK},
}};
constexpr float ownScale = 1.08f; // they are small for their size; this makes them as large as the others

// Asked in this order for what a face lacks, before any other font of the device.
constexpr const char* fallbacks[] = {"Noto Sans", "Noto Sans Thai", "Noto Sans Arabic", "Noto Sans Hebrew",
                                     "Noto Sans CJK SC"};
constexpr const char* emojiFamily = "Noto Color Emoji";
constexpr std::string_view asEmoji = "\ufe0f"; // follows a sign that is wanted in colour

// Makes a C library's release function the deleter of a unique_ptr. The function is part of the
// type, so the pointer carries no extra data for it.
template <auto Free>
struct Freed {
    template <class T>
    void operator()(T* thing) const
    {
        Free(thing);
    }
};
using Pattern = std::unique_ptr<FcPattern, Freed<FcPatternDestroy>>;

// A font's file. A small one is read whole, since each letter asks for several of its parts; of a Chinese one with its
// twenty megabytes only what is asked for.
class FontFile
{
public:
    // Opened at its end, so that tellg() gives the length. A file that doesn't open gives -1,
    // which becomes 0, and is then treated as an empty one.
    explicit FontFile(const std::string& path) : file_(path, std::ios::binary | std::ios::ate)
    {
        const auto size = static_cast<std::streamoff>(file_.tellg());
        stream_.size = static_cast<unsigned long>(std::max<std::streamoff>(size, 0));
        if (stream_.size <= largestKept) {
            whole_.resize(stream_.size);
            // The size becomes what was really read, in case the file yielded less than its length
            // promised. Without a read function FreeType takes the bytes straight from base.
            stream_.size = read(0, whole_.data(), stream_.size);
            stream_.base = whole_.data();
            file_.close();
            return;
        }
        // FreeType keeps this address for as long as the face is open. Hence the object can't be
        // copied, and Font holds it by pointer, so that it stays put when the list of fonts grows.
        stream_.descriptor.pointer = this;
        stream_.read = [](FT_Stream stream, unsigned long at, unsigned char* bytes, unsigned long count) {
            return static_cast<FontFile*>(stream->descriptor.pointer)->read(at, bytes, count);
        };
    }
    FontFile(const FontFile&) = delete;

    FT_Stream stream() { return &stream_; }

private:
    // The number of bytes that were read. Asked for none, it says with 0 that the place is a good one.
    unsigned long read(unsigned long at, unsigned char* bytes, unsigned long count)
    {
        if (count == 0)
            return at > stream_.size;
        // A read that ran into the end leaves the stream in a failed state, in which the next seek
        // would do nothing.
        file_.clear();
        file_.seekg(static_cast<std::streamoff>(at));
        file_.read(reinterpret_cast<char*>(bytes), static_cast<std::streamsize>(count));
        return static_cast<unsigned long>(file_.gcount());
    }

    static constexpr unsigned long largestKept = 1 << 20;

    std::ifstream file_;
    std::vector<unsigned char> whole_;
    FT_StreamRec stream_{};
};

// The order of the members matters: they are destroyed from the last to the first, and the face
// reads from bytes until both shaping and painting have let go of it.
struct Font {
    std::string file;
    int index = 0;
    bool thin = false; // has to be thickened to pass as bold
    float scale = 1;   // how much larger than asked it is drawn
    float unit = 1;    // its own unit in parts of the font size
    std::unique_ptr<FontFile> bytes;
    std::unique_ptr<hb_font_t, Freed<hb_font_destroy>> shaping; // says which glyphs a text takes
    std::unique_ptr<FT_FaceRec, Freed<FT_Done_Face>> painting;  // says what they look like
    // The size the face is set to at present; 0 before the first glyph is painted.
    int paintedSize = 0;                                        // in 1/64 pixels

    bool has(UChar32 character) const
    {
        hb_codepoint_t glyph = 0;
        return hb_font_get_nominal_glyph(shaping.get(), static_cast<hb_codepoint_t>(character), &glyph) != 0;
    }
};

// How digits look in our typefaces: as high as capitals, and all of one width, so that countdowns don't tremble.
constexpr hb_feature_t features[] = {
    {HB_TAG('l', 'n', 'u', 'm'), 1, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END},
    {HB_TAG('t', 'n', 'u', 'm'), 1, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END},
};

hb_language_t languageOf(std::string_view code)
{
    return hb_language_from_string(code.data(), static_cast<int>(code.size()));
}

// The text belongs to the pattern and goes with it, so it has to be copied if it is to last. A
// missing entry gives an empty text, not null.
const char* textOf(FcPattern* pattern, const char* key)
{
    FcChar8* text = nullptr;
    return FcPatternGetString(pattern, key, 0, &text) == FcResultMatch ? reinterpret_cast<const char*>(text) : "";
}

}

struct Fonts::Parts {
    // What a face needs to know of its stand-ins.
    struct Chain {
        // The face's own font, as a place in fonts.
        std::uint16_t own = 0;
        std::unique_ptr<FcFontSet, Freed<FcFontSetDestroy>> others;
        // The font found for each character beyond ASCII, also where the search ended with the
        // face's own because no font has it.
        std::unordered_map<UChar32, std::uint16_t> known;
    };

    std::unique_ptr<FcConfig, Freed<FcConfigDestroy>> config;
    // Declared before fonts, so that it outlives them: closing a face needs the library.
    std::unique_ptr<FT_LibraryRec_, Freed<FT_Done_FreeType>> library;
    std::vector<Font> fonts;
    std::array<Chain, faces.size()> chains;
    std::optional<std::uint16_t> emojiFont; // found when the first one is written

    hb_language_t playersLanguage = nullptr;
    GlyphAtlas atlas;
    std::unordered_map<std::uint64_t, Image> images;

    // The paragraph that is being shaped, in UTF-16.
    struct Unit {
        // Where the character starts in the UTF-8 text. Both halves of a surrogate pair carry the
        // same entry.
        std::uint32_t byte;
        std::uint16_t font;
        std::uint16_t run;
        UScriptCode script;
    };
    hb_language_t language = nullptr;
    std::vector<UChar> units;
    // Has to stay as long as units, since HarfBuzz's clusters and the bidi runs are indices into
    // both.
    std::vector<Unit> about; // each of the units
    std::vector<std::pair<std::size_t, std::size_t>> items;
    std::unique_ptr<UBiDi, Freed<ubidi_close>> order{ubidi_open()};
    std::unique_ptr<hb_buffer_t, Freed<hb_buffer_destroy>> buffer{hb_buffer_create()};

    Parts();
    Pattern pattern(const FaceRow& face) const;
    std::uint16_t match(const FaceRow& face);
    std::uint16_t open(FcPattern* match, const FaceRow& face);
    std::uint16_t fontFor(UChar32 character, Face face, std::uint16_t before);
    std::uint16_t findFont(UChar32 character, const FaceRow& face, Chain& chain);
    std::uint16_t emojis();
    void shapeRun(std::size_t begin, std::size_t end, bool leftward, std::vector<Glyph>& glyphs);
    void shapeItem(std::size_t begin, std::size_t end, bool leftward, std::vector<Glyph>& glyphs);
    Image paint(const Glyph& glyph, int size, float outline, int shift);
    Image place(const FT_Bitmap& bitmap, int left, int top, float shrink);
};

// ---- Finding fonts

Fonts::Parts::Parts() : config(FcInitLoadConfigAndFonts())
{
    FT_Library made = nullptr;
    require(FT_Init_FreeType(&made) == 0, "the font library doesn't start");
    library.reset(made);
    for (std::size_t i = 0; i < faces.size(); ++i) {
        chains[i].own = match(faces[i]);
        fonts[chains[i].own].scale = ownScale;
    }
}

// What to ask fontconfig for: the face, then what stands in for it.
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
    // Fontconfig expects both substitutions before a pattern is matched: the first applies the
    // device's rules, the second fills in what is still unset.
    FcConfigSubstitute(config.get(), wish.get(), FcMatchPattern);
    FcDefaultSubstitute(wish.get());
    return wish;
}

std::uint16_t Fonts::Parts::match(const FaceRow& face)
{
    FcResult result = FcResultNoMatch;
    const Pattern found(FcFontMatch(config.get(), pattern(face).get(), &result));
    // Fontconfig gives the nearest font even if the family is missing, so nothing at all means
    // that there are no fonts. Another family is only reported, and used.
    require(found != nullptr, "the device has no font at all");
    if (std::string_view(textOf(found.get(), FC_FAMILY)) != face.family)
        printError("the font {} is missing: {} stands in", face.family, textOf(found.get(), FC_FAMILY));
    return open(found.get(), face);
}

// The place of a font in the list. One that can't be read gives way to the first.
std::uint16_t Fonts::Parts::open(FcPattern* match, const FaceRow& face)
{
    Font font;
    font.file = textOf(match, FC_FILE);
    int weight = face.weight;
    FcPatternGetInteger(match, FC_INDEX, 0, &font.index);
    FcPatternGetInteger(match, FC_WEIGHT, 0, &weight);
    // A regular font that stands in for the bold face is thin, but not when it stands in for the
    // medium one. The same file can therefore be in the list twice, once thickened and once as it
    // is. If the pattern gives no weight, the wanted one is assumed and nothing is thickened.
    font.thin = face.weight >= FC_WEIGHT_BOLD && weight < FC_WEIGHT_DEMIBOLD;
    for (std::size_t i = 0; i < fonts.size(); ++i)
        if (fonts[i].file == font.file && fonts[i].index == font.index && fonts[i].thin == font.thin)
            return static_cast<std::uint16_t>(i);

    font.bytes = std::make_unique<FontFile>(font.file);
    FT_Open_Args args{};
    args.flags = FT_OPEN_STREAM;
    args.stream = font.bytes->stream();
    FT_Face painting = nullptr;
    if (FT_Open_Face(library.get(), &args, font.index, &painting) != 0) {
        // The first font opened is that of the first face, and without it there is nothing to fall
        // back on. Later failures return its place, 0.
        require(!fonts.empty(), "the game's font can't be read: " + font.file);
        printError("the font {} can't be read", font.file);
        return 0;
    }
    font.painting.reset(painting);
    // A font made of bitmaps can't be set to a size freely. Its first size is chosen here once,
    // and paint() shrinks from that.
    if (!FT_IS_SCALABLE(painting))
        FT_Select_Size(painting, 0);
    // HarfBuzz takes its own reference to the FreeType face, and the font made from it keeps the
    // HarfBuzz face alive, so this pointer may go at the end of the function.
    const std::unique_ptr<hb_face_t, Freed<hb_face_destroy>> shaping(hb_ft_face_create_referenced(painting));
    font.shaping.reset(hb_font_create(shaping.get()));
    // Turns the font's units into parts of the font size: with 1000 units to the em, an advance of
    // 600 becomes 0.6.
    font.unit = 1.0f / static_cast<float>(hb_face_get_upem(shaping.get()));
    fonts.push_back(std::move(font));
    return static_cast<std::uint16_t>(fonts.size() - 1);
}

// Signs that belong to their neighbours, such as accents and joiners, stay in the neighbour's font if it has them.
std::uint16_t Fonts::Parts::fontFor(UChar32 character, Face face, std::uint16_t before)
{
    Chain& chain = chains[static_cast<std::size_t>(face)];
    if (character < 128)
        return chain.own;
    // A change of font would end the item and part the sign from the letter it modifies, as
    // HarfBuzz shapes each item by itself.
    if (u_hasBinaryProperty(character, UCHAR_DEFAULT_IGNORABLE_CODE_POINT) ||
        (u_hasBinaryProperty(character, UCHAR_GRAPHEME_EXTEND) && fonts[before].has(character)))
        return before;
    // The face's own font is entered first and replaced only if it lacks the character. The search
    // may lengthen the list of fonts but doesn't touch this map, so the iterator stays valid.
    const auto [known, isNew] = chain.known.try_emplace(character, chain.own);
    if (isNew && !fonts[chain.own].has(character))
        known->second = findFont(character, faces[static_cast<std::size_t>(face)], chain);
    return known->second;
}

std::uint16_t Fonts::Parts::findFont(UChar32 character, const FaceRow& face, Chain& chain)
{
    if (u_hasBinaryProperty(character, UCHAR_EMOJI_PRESENTATION) && fonts[emojis()].has(character))
        return emojis();
    FcResult result = FcResultNoMatch;
    // Sorting all fonts of the device is slow, so it is done once for each face. FcTrue leaves out
    // fonts that add no characters to those before them.
    if (!chain.others)
        chain.others.reset(FcFontSort(config.get(), pattern(face).get(), FcTrue, nullptr, &result));
    for (int i = 0; chain.others && i < chain.others->nfont; ++i) {
        FcCharSet* set = nullptr;
        FcPattern* const font = chain.others->fonts[i];
        if (FcPatternGetCharSet(font, FC_CHARSET, 0, &set) == FcResultMatch &&
            FcCharSetHasChar(set, static_cast<FcChar32>(character)))
            return open(font, face);
    }
    // No font has it: the face's own then shows its sign for a missing glyph.
    return chain.own;
}

std::uint16_t Fonts::Parts::emojis()
{
    if (!emojiFont)
        emojiFont = match({emojiFamily, FC_WEIGHT_REGULAR});
    return *emojiFont;
}

Fonts::Fonts(std::string_view language) : parts_(std::make_unique<Parts>())
{
    parts_->playersLanguage = languageOf(language);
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

// ---- Shaping

void Fonts::shape(std::string_view text, std::size_t begin, std::size_t end, const std::vector<FaceRun>& runs,
                  std::vector<Glyph>& glyphs)
{
    // Appends to glyphs without clearing it. There must be at least one run, and their ends must
    // ascend; what lies beyond the last end counts as part of the last run.
    Parts& p = *parts_;
    p.units.clear();
    p.about.clear();
    p.language = p.playersLanguage;
    std::size_t run = 0;
    bool turned = false;
    int leftward = 0; // letters that run to the left less those that run to the right
    for (std::size_t at = begin; at < end;) {
        while (at >= runs[run].end && run + 1 < runs.size())
            ++run;
        // Taken before the next step moves on to the following character. Broken UTF-8 comes out
        // as U+FFFD, so it takes up a place in the text as well.
        const auto byte = static_cast<std::uint32_t>(at);
        UChar32 character = 0;
        U8_NEXT_OR_FFFD(text.data(), at, end, character);
        const Face face = runs[run].face;
        // The font of the sign before, for accents and joiners to stay in. The first sign has none
        // before it and gets the face's own.
        std::uint16_t font = p.about.empty() ? p.chains[static_cast<std::size_t>(face)].own : p.about.back().font;
        font = p.fontFor(character, face, font);
        // By now at is behind the character, so this looks at what follows it. The selector itself
        // comes next and stays in the same font, so both are shaped together.
        if (text.substr(at).starts_with(asEmoji) && p.fonts[p.emojis()].has(character))
            font = p.emojis();
        UErrorCode error = U_ZERO_ERROR;
        const Parts::Unit about{byte, font, static_cast<std::uint16_t>(run), uscript_getScript(character, &error)};
        // Blanks, digits and punctuation are common to all scripts and have no say in the
        // direction.
        if (about.script > USCRIPT_INHERITED)
            leftward += uscript_isRightToLeft(about.script) ? 1 : -1;
        if (about.script == USCRIPT_HIRAGANA || about.script == USCRIPT_KATAKANA)
            p.language = languageOf("ja"); // whoever reads it: the Chinese signs between these are Japanese ones
        // The comparison comes first to spare Latin, Greek and Cyrillic text the call.
        turned = turned || (character > 0x590 && turnsText(static_cast<char32_t>(character)));
        // A character beyond U+FFFF takes two units, and its entry is added twice to keep both
        // lists in step.
        if (U16_LENGTH(character) == 2) {
            p.units.push_back(U16_LEAD(character));
            p.about.push_back(about);
            p.units.push_back(U16_TRAIL(character));
        } else {
            p.units.push_back(static_cast<UChar>(character));
        }
        p.about.push_back(about);
    }
    // Nothing here runs to the left, so the text is one run and needs no bidi algorithm.
    if (!turned)
        return p.shapeRun(0, p.units.size(), false, glyphs);

    // A text is read in the direction of most of its letters, so a foreign name at its start doesn't turn it around.
    UErrorCode error = U_ZERO_ERROR;
    // With 20 Hebrew letters and a Latin name of 5, leftward is 15 and the paragraph level 1, from
    // right to left. A draw gives 0, from left to right.
    ubidi_setPara(p.order.get(), p.units.data(), static_cast<std::int32_t>(p.units.size()), leftward > 0 ? 1 : 0,
                  nullptr, &error);
    const std::int32_t count = ubidi_countRuns(p.order.get(), &error);
    for (std::int32_t i = 0; U_SUCCESS(error) && i < count; ++i) {
        std::int32_t start = 0, length = 0;
        // Visual runs come from left to right as they appear on the line, so the glyphs are
        // appended in that order too, not in that of the text.
        const bool left = ubidi_getVisualRun(p.order.get(), i, &start, &length) == UBIDI_RTL;
        p.shapeRun(static_cast<std::size_t>(start), static_cast<std::size_t>(start + length), left, glyphs);
    }
}

// A stretch of one direction falls into items of one font, script and face run.
void Fonts::Parts::shapeRun(std::size_t begin, std::size_t end, bool leftward, std::vector<Glyph>& glyphs)
{
    items.clear();
    for (std::size_t from = begin, to = begin; from < end; from = to) {
        UScriptCode script = USCRIPT_COMMON;
        // Common signs join whatever script surrounds them. In "(a б" the bracket and the blank go
        // with the Latin letter, and the item ends before the Cyrillic one. The first unit always
        // fits, so no item is empty.
        for (; to < end && about[to].font == about[from].font && about[to].run == about[from].run; ++to) {
            const UScriptCode next = about[to].script;
            if (next > USCRIPT_INHERITED && script > USCRIPT_INHERITED && next != script)
                break;
            script = std::max(script, next);
        }
        items.emplace_back(from, to);
    }
    // The items were gathered in reading order; in a run to the left the last one read stands
    // leftmost.
    if (leftward)
        std::reverse(items.begin(), items.end());
    for (const auto& [from, to] : items)
        shapeItem(from, to, leftward, glyphs);
}

// Glyphs come out from left to right in either direction, as HarfBuzz returns those of a leftward
// item already reversed.
void Fonts::Parts::shapeItem(std::size_t begin, std::size_t end, bool leftward, std::vector<Glyph>& glyphs)
{
    const Font& font = fonts[about[begin].font];
    hb_buffer_clear_contents(buffer.get());
    static_assert(sizeof(UChar) == sizeof(std::uint16_t));
    // HarfBuzz gets the whole paragraph and the item's place in it, so that Arabic letters, for
    // one, take the right form next to a neighbour in another item. It also makes each cluster an
    // index into the paragraph, as the lookup in about needs.
    hb_buffer_add_utf16(buffer.get(), reinterpret_cast<const std::uint16_t*>(units.data()),
                        static_cast<int>(units.size()), static_cast<unsigned>(begin), static_cast<int>(end - begin));
    // Clearing the buffer has reset these. The guess afterwards fills in only what is still unset,
    // here the script, which works because an item has no more than one.
    hb_buffer_set_direction(buffer.get(), leftward ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
    hb_buffer_set_language(buffer.get(), language);
    hb_buffer_guess_segment_properties(buffer.get());
    hb_shape(font.shaping.get(), buffer.get(), features, std::size(features));
    unsigned count = 0;
    const hb_glyph_info_t* const infos = hb_buffer_get_glyph_infos(buffer.get(), &count);
    const hb_glyph_position_t* const positions = hb_buffer_get_glyph_positions(buffer.get(), &count);
    // Advances and offsets are in parts of the font size asked for, with the font's own
    // enlargement included: 0.6 becomes 0.648 at a scale of 1.08.
    const float unit = font.unit * font.scale;
    for (unsigned i = 0; i < count; ++i) {
        const hb_glyph_position_t& place = positions[i];
        glyphs.push_back({infos[i].codepoint, about[infos[i].cluster].byte, about[begin].font, about[begin].run,
                          leftward, static_cast<float>(place.x_advance) * unit,
                          Vec2{static_cast<float>(place.x_offset), static_cast<float>(place.y_offset)} * unit});
    }
}

// ---- Painting

const std::shared_ptr<const GlyphPages>& Fonts::pages() const
{
    return parts_->atlas.pages();
}

// The reference holds until a later call finds the atlas with new pages and empties the cache. An
// image that couldn't be painted is remembered too, as an empty one.
const Fonts::Image& Fonts::image(const Glyph& glyph, float pixels, float outline, int shift)
{
    // Sizes and outlines count in quarters of a pixel.
    const float scale = parts_->fonts[glyph.font].scale;
    // At 20 pixels and a scale of 1.08 this is 86, for 21.5 pixels. The upper limit keeps the
    // number within the 12 bits it has in the key.
    const auto size = static_cast<std::uint64_t>(std::clamp(pixels * scale * 4 + 0.5f, 4.0f, 4095.0f));
    const auto widening = static_cast<std::uint64_t>(std::clamp(outline * 4 + 0.5f, 0.0f, 255.0f));
    // From the lowest bit: 20 for the glyph, 12 for the font, 12 for the size, 8 for the outline,
    // then the shift, which must not be negative. Without these limits two glyphs could share a
    // key.
    const std::uint64_t key = std::uint64_t{glyph.index} | std::uint64_t{glyph.font} << 20 | size << 32 |
                              widening << 44 | static_cast<std::uint64_t>(shift) << 52;
    const auto known = parts_->images.find(key);
    if (known != parts_->images.end())
        return known->second;
    // A copy, which keeps the old pages alive during the painting, so new ones can't turn up at
    // the same address and pass for them.
    const auto before = pages();
    const Image painted = parts_->paint(glyph, static_cast<int>(size) * 16, static_cast<float>(widening) / 4, shift);
    // The images known so far point into the old pages. The one just painted is in the new ones
    // and is entered after the clearing.
    if (pages() != before)
        parts_->images.clear();
    return parts_->images[key] = painted;
}

// The size is in 1/64 pixels, the shift in quarters of a pixel to the right. Whatever can't be
// painted gives an empty image.
Fonts::Image Fonts::Parts::paint(const Glyph& glyph, int size, float outline, int shift)
{
    Font& font = fonts[glyph.font];
    FT_Face const face = font.painting.get();
    if (!FT_IS_SCALABLE(face)) { // painted already, in one size and in colour
        if (outline > 0 || FT_Load_Glyph(face, glyph.index, FT_LOAD_COLOR) != 0)
            return {};
        const FT_GlyphSlot slot = face->glyph;
        // From the size the bitmaps were made for to the one wanted: for 32 pixels size is 2048,
        // and bitmaps made for 128 shrink to 0.25.
        const float shrink = static_cast<float>(size) / 64 / static_cast<float>(face->size->metrics.y_ppem);
        return place(slot->bitmap, slot->bitmap_left, slot->bitmap_top, shrink);
    }
    // At 72 dots per inch a point is a pixel, so the size can be passed on as it is.
    if (font.paintedSize != size)
        FT_Set_Char_Size(face, 0, size, 72, 72);
    font.paintedSize = size;
    // Light hinting moves shapes only up or down, which leaves the shift in quarters of a pixel
    // its effect. Embedded bitmaps are refused because the next steps need an outline to work on.
    if (FT_Load_Glyph(face, glyph.index, FT_LOAD_TARGET_LIGHT | FT_LOAD_NO_BITMAP) != 0)
        return {};
    // Thicker by a 24th of the font size: one pixel at 24. Each load brings a fresh outline, so
    // this doesn't add up.
    if (font.thin)
        FT_Outline_Embolden(&face->glyph->outline, size / 24);
    // Has to come before rendering, which fixes the shape to whole pixels. A shift of 3 is 48/64,
    // or three quarters of a pixel.
    FT_Outline_Translate(&face->glyph->outline, shift * 16, 0);
    if (FT_Render_Glyph(face->glyph, FT_RENDER_MODE_NORMAL) != 0)
        return {};
    const FT_GlyphSlot slot = face->glyph;
    FT_Bitmap letter = slot->bitmap;
    if (outline <= 0 || letter.width == 0)
        return place(letter, slot->bitmap_left, slot->bitmap_top, 1);
    Coverage drawn{static_cast<int>(letter.width), static_cast<int>(letter.rows), {}};
    drawn.parts.reserve(std::size_t{letter.width} * letter.rows);
    // Copied row by row, since a row in FreeType's bitmap may be longer than the letter is wide.
    for (unsigned y = 0; y < letter.rows; ++y)
        drawn.parts.insert(drawn.parts.end(), letter.buffer + y * static_cast<unsigned>(letter.pitch),
                           letter.buffer + y * static_cast<unsigned>(letter.pitch) + letter.width);
    const int margin = marginOf(outline);
    Coverage grown = outlined(drawn, outline);
    // Only this copy of the bitmap's description is changed; FreeType's own keeps its buffer. The
    // grown pixels must live until place() has copied them.
    letter.width = static_cast<unsigned>(letter.pitch = grown.width);
    letter.rows = static_cast<unsigned>(grown.height);
    letter.buffer = grown.parts.data();
    // The outline adds its margin on every side, so the image starts that much further left and
    // higher, and the letter inside stays where it was.
    return place(letter, slot->bitmap_left - margin, slot->bitmap_top + margin, 1);
}

// Brings a bitmap into the atlas, white where it has no colours of its own. Each pixel is the mean of those it covers.
Fonts::Image Fonts::Parts::place(const FT_Bitmap& bitmap, int left, int top, float shrink)
{
    const bool coloured = bitmap.pixel_mode == FT_PIXEL_MODE_BGRA;
    const auto scaled = [shrink](unsigned length) {
        return static_cast<int>(std::ceil(static_cast<float>(length) * shrink));
    };
    // One empty texel on each side keeps the glyph apart from its neighbours in the atlas. The
    // loops below leave it at zero.
    const int width = scaled(bitmap.width) + 2, height = scaled(bitmap.rows) + 2;
    const Texels kind = coloured ? Texels::colour : Texels::coverage;
    if (bitmap.width == 0 || bitmap.rows == 0 || std::max(width, height) > GlyphAtlas::sideOf(kind))
        return {};
    const std::size_t parts = coloured ? 4 : 1;
    std::vector<std::uint8_t> texels(static_cast<std::size_t>(width * height) * parts);
    for (int y = 1; y < height - 1; ++y)
        for (int x = 1; x < width - 1; ++x) {
            std::uint8_t* const pixel = &texels[static_cast<std::size_t>(y * width + x) * parts];
            // Coverage is copied pixel by pixel without regard to shrink, so it has to come with a
            // shrink of 1.
            if (!coloured) {
                *pixel = bitmap.buffer[(y - 1) * bitmap.pitch + x - 1];
                continue;
            }
            // The first source pixel under a place in the image, less the border. At 0.25, column
            // 1 takes in the source columns 0 to 4. The 1 added to each end includes a pixel that
            // is only partly covered, and leaves at least one to read when a bitmap is enlarged.
            const auto from = [shrink](int place) { return static_cast<int>(static_cast<float>(place - 1) / shrink); };
            const int right = std::min(from(x + 1) + 1, static_cast<int>(bitmap.width));
            const int bottom = std::min(from(y + 1) + 1, static_cast<int>(bitmap.rows));
            int sum[4] = {}, count = 0;
            for (int v = from(y); v < bottom; ++v)
                for (int u = from(x); u < right; ++u, ++count)
                    for (int part = 0; part < 4; ++part)
                        sum[part] += bitmap.buffer[v * bitmap.pitch + u * 4 + part];
            // FreeType gives blue, green, red, alpha; the atlas gets red first. The colours are
            // already multiplied by alpha, so a plain mean is right at soft edges too.
            for (int part = 0; part < 4 && count > 0; ++part)
                pixel[part == 3 ? 3 : 2 - part] = static_cast<std::uint8_t>(sum[part] / count);
        }
    const auto [area, page] = atlas.add(width, height, kind, texels.data());
    // Measured upwards from the baseline, with the border included. A letter of 12 rows with its
    // top at 10 is 14 high here and reaches from -3 to 11.
    const float high = static_cast<float>(top) * shrink + 1;
    return {{static_cast<float>(left) * shrink - 1, high - static_cast<float>(height), static_cast<float>(width),
             static_cast<float>(height)},
            area,
            page,
            coloured};
}

}
