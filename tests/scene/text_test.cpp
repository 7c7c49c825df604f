/*
 * Checks text from its bytes to its pixels: where lines may break, how labels wrap and shrink, how
 * bytes and markup are cleaned and read, and how nodes, links and digits behave on a stage. The
 * tests mostly compare measurements with each other, such as a label's width with that of a
 * shorter one, so they don't depend on the exact width of a letter. Labels aren't handed any
 * fonts; a Fonts object has to be alive while they are used, which the fixtures see to. The sheets
 * at the end check no looks: they draw samples into PNG files for somebody to view.
 */
#include "core/log.h"
#include "places.h"
#include "scene/gpu/capture.h"
#include "scene/gpu/window.h"
#include "scene/sprite.h"
#include "scene/text/digits.h"
#include "scene/text/label.h"
#include "scene/text/plain_text.h"
#include "scene/text/rich_text.h"
#include "temp_folder.h"

#include <gmock/gmock.h>

namespace vq
{

namespace
{

// Makes a picture one pixel wide from rows of four bytes each. The texture gets a bare pointer, so
// rgba must hold 4 × height bytes.
Picture plain(std::vector<std::uint8_t> rgba, int height = 1)
{
    return {std::make_shared<Texture>(1, height, rgba.data()), {}, {1, 1}, {0, 0, 1, 1}, {}};
}

// The colours that markup may name in these tests: gold under two names, or # and hex digits.
// Nothing is returned for another name, and the text then keeps its colour. A # must be followed
// by a hex digit, as std::stoul throws otherwise.
std::optional<Color> colorOf(std::string_view name)
{
    if (name == "gold" || name == "QEColor.gold")
        return rgb(0xffe400);
    if (name.starts_with('#'))
        return rgb(static_cast<std::uint32_t>(std::stoul(std::string(name.substr(1)), nullptr, 16)));
    return {};
}

constexpr float lineOf16 = lineHeight * 16;

}

class TextTest : public testing::Test
{
protected:
    Log log{{.quiet = true}};
    Fonts fonts;
};

TEST_F(TextTest, noLineBeginsInsideAName)
{
    const std::string_view text = "พวกเราจะไปเมืองไร้ตะเกียงกับเอ็มเบอร์ลิน";
    const auto parts = [&](std::string_view name) {
        const std::size_t at = text.find(name);
        // A break at the first byte of the name or right behind its last one is fine; only those
        // strictly between part it.
        return std::ranges::any_of(lineBreaks(text),
                                   [&](auto place) { return place > at && place < at + name.size(); });
    };
    // Thai puts no spaces between words, so breaks are found inside these names until keepWhole()
    // is told of them.
    EXPECT_TRUE(parts("เมืองไร้ตะเกียง") && parts("เอ็มเบอร์ลิน"));
    keepWhole({"เมืองไร้ตะเกียง", "เอ็มเบอร์ลิน"});
    EXPECT_FALSE(parts("เมืองไร้ตะเกียง") || parts("เอ็มเบอร์ลิน"));
    // The rest of the sentence must still break, or the check above would pass for a text without
    // any breaks.
    EXPECT_GT(lineBreaks(text).size(), 3);
    // The names are kept outside this test's objects, so they are cleared for the tests that
    // follow.
    keepWhole({});
}

TEST_F(TextTest, noLineEndsWithAWordOfOneLetter)
{
    // A single letter clings to the next word, also after a bracket and twice in a row, as in "i z
    // nią". A digit such as 5 doesn't, and a letter at the very end has nothing to cling to.
    const std::pair<const char*, std::vector<std::string>> cases[] = {
        {"Idź z nami i z nią", {"Idź ", "z nami ", "i z nią"}},
        {"Půjdeme (k Bráně) V noci", {"Půjdeme ", "(k Bráně) ", "V noci"}},
        {"Идём в лес", {"Идём ", "в лес"}},
        {"Wave 5 of 12 isn't a word", {"Wave ", "5 ", "of ", "12 ", "isn't ", "a word"}},
        {"Ende a", {"Ende ", "a"}},
    };
    for (const auto& [text, pieces] : cases) {
        std::vector<std::string> found;
        std::size_t begin = 0;
        // The places are byte offsets in rising order, and the last is the end of the text.
        // Without that one the final piece would be lacking here.
        for (const std::size_t next : lineBreaks(text)) {
            found.emplace_back(text + begin, text + next);
            begin = next;
        }
        EXPECT_EQ(found, pieces) << text;
    }
}

TEST_F(TextTest, wrapsEveryLanguageInsideItsWidth)
{
    struct Case {
        const char* text;
        float width;
        int lines;
    };
    // A width of 0 means no wrapping, an empty text is still one line high, and an empty line
    // between two breaks counts.
    const Case cases[] = {
        {"", 100, 1},
        {"One line", 0, 1},
        {"One line", 200, 1},
        {"One\n\nthree", 200, 3},
        {"The king counts his sheep before he goes to bed", 120, 4},
        {"Donaudampfschifffahrtsgesellschaft", 120, 3},
        {"กษัตริย์ผู้กล้าหาญปกป้องอาณาจักรจากมังกร", 120, 3},
        {"勇敢的国王保护王国免受巨龙侵袭", 80, 3},
        {"wwww", 1, 4},
    };
    for (const Case& each : cases) {
        Label label(each.text, 16);
        label.wrap(each.width);
        EXPECT_FLOAT_EQ(label.size().height, static_cast<float>(each.lines) * lineOf16) << each.text;
        // At a width of 1 not even one letter fits. A line still takes one, so "wwww" makes four
        // lines that are wider than asked.
        if (each.width > 1) {
            EXPECT_LE(label.textSize().width, each.width + 0.1f) << each.text;
            // Once wrapped, a label is as wide as its room, while textSize() tells what the
            // letters take up.
            EXPECT_EQ(label.size().width, each.width) << each.text;
        }
    }
    Label chinese("国王保护王国，", 16);
    // One unit too narrow for the comma, which must take the sign before it along to the second
    // line. The caret in front of the comma is then not at the left edge.
    chinese.wrap(chinese.size().width - 1);
    EXPECT_GT(chinese.caret(std::string("国王保护王国").size()).x, 0) << "no line begins with a comma";
}

TEST_F(TextTest, choosesLinesThatLookWell)
{
    struct Case {
        const char* text;
        const char* room; // its lines are as wide as this
        float align;
        const char* lines;
    };
    // In the first three cases the room would hold more words on the first line than it gets.
    // Centred text is evened out or broken between sentences, and text on the left doesn't leave
    // "lord." alone. In the last one the full first line already leaves enough for the second.
    const Case cases[] = {
        {"It has served many recruits, and it shows.", "It has served many recruits, and it", 0.5f,
         "It has served many |recruits, and it shows."},
        {"Take all of this apart? It can't be put together.", "Take all of this apart? It can't be", 0.5f,
         "Take all of this apart? |It can't be put together."},
        {"Hold a hero. None rises above his lord.", "Hold a hero. None rises above his", 0,
         "Hold a hero. None rises above |his lord."},
        {"Hold a hero. None rises far above his good lord.", "Hold a hero. None rises far", 0,
         "Hold a hero. None rises far |above his good lord."},
    };
    const auto linesOf = [](const Label& label) {
        std::string lines = label.text();
        // Marks each start of a line with a bar, found where the caret drops, as y grows upwards.
        // Going backwards keeps the offsets still to come valid after an insertion. The text must
        // not be empty, as size() - 1 would wrap around.
        for (std::size_t i = lines.size() - 1; i > 0; --i)
            if (label.caret(i).y < label.caret(i - 1).y)
                lines.insert(i, "|");
        return lines;
    };
    for (const Case& each : cases) {
        Label label(each.text, 20);
        // The room is measured with the same size of letters, plus one unit against rounding.
        label.align(each.align, 0.5f).wrap(Label(each.room, 20).size().width + 1);
        EXPECT_EQ(linesOf(label), each.lines);
    }
    Label letter(cases[2].text, 20);
    // The same words as in the third case, but filled as far as they go: "his" stays above.
    letter.align(0, 1).typed().wrap(Label(cases[2].room, 20).size().width + 1);
    EXPECT_EQ(linesOf(letter), "Hold a hero. None rises above his |lord.") << "no word moves while somebody writes";
}

TEST_F(TextTest, partsALongWordWhereItMayBeParted)
{
    const float whole = Label("Verteidigungsaufstellung", 20).size().width;
    const float first = Label("Verteidigungs-", 20).size().width;
    // U+00AD, the soft hyphen, allows a break here and shows as a hyphen only when the line does
    // break.
    Label label("Verteidigungs\u00adaufstellung", 20);
    EXPECT_NEAR(label.size().width, whole, 0.5) << "nothing is seen of it inside a line";
    label.wrap(first + 1);
    EXPECT_NEAR(label.textSize().width, first, 0.5);
    EXPECT_FLOAT_EQ(label.size().height, 2 * lineHeight * 20);
    // Now "Verteidigungs" would fit, but not with its hyphen, so the word has to be parted
    // elsewhere.
    label.wrap(first - 1);
    EXPECT_LE(label.textSize().width, first - 1) << "the hyphen needs its room";
    label.wrap(first + 1).maxLines(1);
    EXPECT_FLOAT_EQ(label.size().height, lineHeight * 20);
    EXPECT_LE(label.textSize().width, first + 1);
}

TEST_F(TextTest, keepsAWordWholeThatIsALittleTooLong)
{
    const float whole = Label("Perlendame", 20).size().width;
    Label label("Die Perlendame", 20);
    // The long word needs 25% more than the room, which smaller letters make up for.
    label.wrap(0.8f * whole);
    EXPECT_LT(label.size().height, 2 * lineHeight * 20) << "two lines of smaller letters";
    EXPECT_LE(label.textSize().width, 0.8f * whole);
    // At half the width the letters keep their size, and the word takes two lines below "Die".
    label.wrap(0.5f * whole);
    EXPECT_GE(label.size().height, 3 * lineHeight * 20) << "a word that is much too long is parted";
}

TEST_F(TextTest, fitsItsRoomByAnEllipsisOrSmallerLetters)
{
    const std::string_view words = "Ausrüstungsverbesserung für alle Bogenschützen";
    Label label(words, 20);
    const float whole = label.size().width;
    label.wrap(150).maxLines(1);
    EXPECT_FLOAT_EQ(label.size().height, lineHeight * 20);
    EXPECT_LE(label.textSize().width, 150);
    EXPECT_GT(label.textSize().width, 120) << "it uses the room it has";
    EXPECT_EQ(label.text(), words) << "the text itself stays whole";
    label.wrap(0);
    EXPECT_EQ(label.size().width, whole);
    // One line at 0.8 of its width means letters of 16 instead of 20.
    label.shrink(whole * 0.8f);
    EXPECT_NEAR(label.size().width, whole * 0.8f, 0.1);
    EXPECT_NEAR(label.size().height, lineHeight * 16, 0.1);
    // One line would need letters of 10. Two lines of 12 to 14 fit the same width, hence the
    // bounds of 24 and 28.
    label.shrink(whole / 2);
    EXPECT_GT(label.size().height, lineHeight * 24) << "nobody reads one line of tiny letters";
    EXPECT_LE(label.size().height, lineHeight * 28);
    // The second number is the height allowed: two lines of 20 take 40, so nothing has to shrink.
    label.shrink(whole * 0.6f, lineHeight * 40);
    EXPECT_NEAR(label.size().height, lineHeight * 40, 0.1) << "there is room for two lines";
    label.shrink(whole / 2, lineHeight * 30);
    EXPECT_GT(label.size().height, lineHeight * 24) << "two smaller lines are larger than one";
    EXPECT_LE(label.size().height, lineHeight * 30);
    EXPECT_LE(label.size().width, whole / 2);
    // Shrinking starts from the label's own size of 20, not from the last result, so the letters
    // are back at full size.
    label.shrink(whole + 10);
    EXPECT_EQ(label.size().width, whole) << "letters never grow";
    // A given size fixes the box, which then no longer follows the text.
    label.size(300, 100);
    EXPECT_EQ(label.size(), (Size{300, 100})) << "a box stays as it is";
    label.text("short");
    EXPECT_EQ(label.size(), (Size{300, 100}));
}

TEST_F(TextTest, keepsTheOrderOfASentenceAroundAForeignName)
{
    const std::string name = "محمد";
    const std::string rest = " has joined";
    const Label label(name + rest, 20);
    // By the usual rule the first strong letter sets the direction, and an Arabic name in front
    // would turn the whole sentence. The name has 8 bytes, so these carets stand in its last
    // letter and behind the space.
    EXPECT_LT(label.caret(name.size() - 1).x, label.caret(name.size() + 1).x) << "an English sentence runs rightwards";
    EXPECT_GT(label.caret(0).x, label.caret(2).x) << "the name leftwards";
    const Label arabic("مرحبا بكم OK", 20);
    EXPECT_GT(arabic.caret(0).x, arabic.size().width / 2) << "an Arabic one begins on the right";

    // What a name holds to turn the text around ends with it.
    for (const char* name : {"\u202eolleh", "\u2069\u202eolleh", "\u2067olleh", "\u2029\u202eolleh", "\u05d0\u2066"}) {
        const Label turned("a " + plainText(name) + " b c", 20);
        // If the turn went on past the name, " b c" would run leftwards and the end of the text
        // wouldn't be at the right edge.
        EXPECT_GT(turned.caret(turned.text().size()).x, turned.size().width * 0.9f) << name;
    }
}

TEST_F(TextTest, findsCaretsAndWholeCharacters)
{
    // Three emoji joined by U+200D are one character of 18 bytes, and an e with a combining accent
    // is one of 3. Carets may therefore stand at 20 and 23, but not in between.
    const std::string family = "👨‍👩‍👧", accented = "e\u0301", text = "fi" + family + accented + "ผู้ محمد";
    Label label(text, 20);
    label.size(400, 60).anchor(0, 0);
    std::vector<std::size_t> places{0};
    // Ends only because characterAfter() moves on by at least one byte until the text is over.
    while (places.back() < text.size())
        places.push_back(characterAfter(text, places.back()));
    EXPECT_THAT(places, testing::Contains(2 + family.size()));
    EXPECT_THAT(places, testing::Contains(2 + family.size() + accented.size()));
    for (std::size_t i = 1; i < places.size(); ++i) {
        EXPECT_EQ(characterBefore(text, places[i]), places[i - 1]);
        const Rect caret = label.caret(places[i - 1]);
        // The point is lifted by one to lie inside the line. Asking for the byte there must give
        // back the place the caret came from, in the Arabic part too.
        EXPECT_EQ(label.byteAt({caret.x, caret.y + 1}), places[i - 1]) << i;
    }
    EXPECT_EQ(characterAfter(text, text.size()), text.size());
    EXPECT_EQ(characterBefore(text, 0), 0u);

    Label lines("one two", 20);
    lines.wrap(lines.size().width - 1);
    EXPECT_GT(lines.caret(2).y, lines.caret(5).y);
    // Far below and to the left is the start of the last line, behind the 4 bytes of "one ".
    EXPECT_EQ(lines.byteAt({-100, -100}), 4u);
    EXPECT_EQ(Label().byteAt({5, 5}), 0u);
}

TEST_F(TextTest, showsBrokenBytesAsReplacementSigns)
{
    // The literal is split because \xff would otherwise take the b as another hex digit. A cut
    // sequence gives one sign and leaves the bracket alone, E0 80 gives two as 80 can't follow E0,
    // \r and \x01 vanish, and a tab becomes a space.
    EXPECT_EQ(shownText("a\xff"
                        "b\xc3(\xe0\x80\r\x01\tc\n"),
              "a\ufffdb\ufffd(\ufffd\ufffd c\n");
    // What plainText() does to a text must not show.
    EXPECT_EQ(shownText(plainText("<b> 1 > 2_")), "<b> 1 > 2_");
    EXPECT_GT(Label("\xff\xfe", 20).size().width, 10);
    EXPECT_EQ(shownText(std::string(longestText + 1, 'W')).size(), longestText);
}

TEST_F(TextTest, noAccentsReachOtherLines)
{
    std::string accents;
    for (int i = 0; i < 60; ++i)
        accents += "\u0301";
    // Four accents stay on a letter. The joiner U+200D doesn't start the count again, so the 60
    // behind it are dropped, while b may carry its own.
    EXPECT_EQ(shownText("a" + accents + "\u200d" + accents + "b\u0301"), "a\u0301\u0301\u0301\u0301\u200db\u0301");
    EXPECT_EQ(shownText("a" + accents + "\x7f" + accents + "\u0085" + accents), "a\u0301\u0301\u0301\u0301")
        << "what isn't drawn carries none";
    // Three marks on one letter are within the limit, as are Thai vowels with tones and joined
    // emoji, so nothing is taken away.
    const std::string ordinary = "Tha\u0323\u0302\u0301t ผู้ \U0001f469\u200d\u2764\ufe0f\u200d\U0001f468";
    EXPECT_EQ(shownText(ordinary), ordinary);
}

TEST_F(TextTest, readsMarkupAndShowsWhatIsNone)
{
    // A part is written as its text and what is special about it.
    auto read = [](std::string_view markup) {
        std::string all;
        // An empty style has letters of 20 in the default colour, so whatever differs from that
        // was set by the markup.
        for (const TextPart& part : readMarkup(markup, {}, colorOf)) {
            all += "[" + (part.picture.empty() ? shownText(part.text) : "picture " + part.picture);
            if (part.style.color != Color())
                all += fmt::format(" #{:02x}{:02x}{:02x}", part.style.color.r, part.style.color.g, part.style.color.b);
            if (part.style.size != 20)
                all += fmt::format(" {}", part.style.size);
            if (part.style.face == Face::bold)
                all += " bold";
            if (part.scale != 1)
                all += fmt::format(" x{}", part.scale);
            if (!part.link.empty())
                all += " ->" + part.link;
            if (part.centred)
                all += " centred";
            all += "]";
        }
        return all;
    };
    const std::string player = plainText("<color=gold>rich</color>");
    // Tags that are unknown or not closed are shown as written, and values that make no sense,
    // such as size -3, are ignored. A div gets lines of its own, and an inner tag gives way to the
    // outer one at its end: 30, 10, 30. What has passed through plainText() isn't read as markup.
    const std::pair<std::string, const char*> cases[] = {
        {"", ""},
        {"plain", "[plain]"},
        {"<color=QEColor.gold>[Ann]</color><color=#ffe5c4>hi</color>", "[[Ann] #ffe400][hi #ffe5c4]"},
        {"Pay <font color='#01a6c9' size=\"18\">5</font>!", "[Pay ][5 #01a6c9 18][!]"},
        {"<a bold=true link=ann>Ann</a>", "[Ann bold ->ann]"},
        {"<a img=icon scale=0.5>x</a>", "[picture icon x0.5]"},
        {"a<br/>b<br />c<br>", "[a][\n][b][\n][c][\n]"},
        {"a<div align='center'>b<font color=gold>c</font></div>d", "[a][\n][b centred][c #ffe400 centred][\n][d]"},
        {"<font size=30>a<font size=10>b</font>c</font>", "[a 30][b 10][c 30]"},
        {"<font color=nocolor size=-3>a</font>", "[a]"},
        {"1 < 2 <i>b</i> <font color=gold>c", "[1 < 2 <i>b</i> <font color=gold>c]"},
        {"</font><font", "[</font><font]"},
        {"<color=#ffe5c4>" + player + "</color>", "[<color=gold>rich</color> #ffe5c4]"},
    };
    for (const auto& [markup, parts] : cases)
        EXPECT_EQ(read(markup), parts) << markup;

    // Ten thousand tags, nested 5000 deep, must not use up the stack. What comes out doesn't
    // matter here.
    std::string deep;
    for (int i = 0; i < 5000; ++i)
        deep += "<a b=c>";
    for (int i = 0; i < 5000; ++i)
        deep += "</a>";
    EXPECT_FALSE(readMarkup(deep, {}, colorOf).empty());
}

TEST_F(TextTest, putsNodesBetweenWordsAndHearsLinks)
{
    Stage stage({960, 640});
    // The parts are filled in one by one and moved, since a part owns its node through a
    // unique_ptr and can't be copied.
    std::vector<TextPart> parts(4);
    parts[0].text = "Ask ";
    parts[1].text = "Ann";
    parts[1].link = "player 7";
    parts[2].node = std::make_unique<Node>();
    parts[2].node->size(50, 80).name("guest");
    parts[3].text = " now";
    auto& text = stage.root().add<RichText>(std::move(parts));
    text.anchor(0, 0).pos(100, 100);
    // Wrapping and shrinking move this same node about, so the reference holds until show({})
    // replaces the parts.
    const Node& guest = *text.child("guest");
    const float before = Label("Ask Ann", 20).size().width;
    EXPECT_NEAR(guest.worldBounds().x, 100 + before, 0.1);
    EXPECT_NEAR(guest.pos().y, 40, 0.1);
    EXPECT_NEAR(text.size().width, before + 50 + Label(" now", 20).size().width, 0.1);
    EXPECT_EQ(text.size().height, 80);

    std::string heard;
    text.onLink([&](const std::string& link) { heard += link + ";"; });
    // Five units into "Ann". The other tap, five into "Ask ", hits a part without a link and must
    // add nothing.
    const float ann = 100 + Label("Ask ", 20).size().width + 5;
    stage.tap({ann, 140});
    stage.tap({105, 140});
    EXPECT_EQ(heard, "player 7;");

    // Ten units are left behind "Ann", too few for a node of 50.
    text.wrap(before + 10);
    EXPECT_NEAR(guest.worldBounds().x, 100, 0.1) << "it went to the second line";
    text.wrap(0);
    const float whole = text.size().width;
    text.shrink(whole * 0.8f);
    // The node shrinks by the same factor as the letters, from 50 to 40, and gets its 50 back when
    // there is room again.
    EXPECT_NEAR(text.size().width, whole * 0.8f, 0.1);
    EXPECT_NEAR(guest.worldBounds().width, 40, 0.1) << "what stands between the words gets smaller with them";
    text.shrink(whole * 2);
    EXPECT_NEAR(text.size().width, whole, 0.1);
    EXPECT_NEAR(guest.worldBounds().width, 50, 0.1);
    text.show({});
    // The old parts are gone once the stage has made a step, even one of no length.
    stage.step(0);
    EXPECT_TRUE(text.children().empty());
}

TEST_F(TextTest, countsInTenSteps)
{
    Stage stage({960, 640});
    std::vector<std::int64_t> shown;
    stage.root().run(countNumber(5, 105, [&](std::int64_t now) { shown.push_back(now); }));
    for (int i = 0; i < 30; ++i)
        stage.step(0.01);
    // The difference of 100 is shown in tens. The starting 5 isn't told, and nothing follows the
    // 105.
    EXPECT_THAT(shown, testing::ElementsAre(15, 25, 35, 45, 55, 65, 75, 85, 95, 105));
}

TEST(DigitsTest, writesWithPicturesAndRolls)
{
    Window window({.hidden = true});
    const TempFolder folder;
    savePng(folder / "n.png", 22, 8, std::vector<std::uint8_t>(22 * 8 * 4, 255));
    std::string rows;
    // Each digit is a strip 2 pixels wide in the sheet and measures 1 × 4 on the stage; the colon
    // behind them is half as wide. Doubled braces are fmt's way of writing one, and the comma
    // ending a row leads on to the colon's entry.
    for (int i = 0; i < 10; ++i)
        rows += fmt::format(R"("n_{}": {{"atlas": "n", "frame": [{}, 0, 2, 8], "size": [1, 4]}},)", i, i * 2);
    folder.write("pictures.json", R"({"atlases": {"n": {"file": "n.png"}}, "pictures": {)" + rows +
                                      R"("n_colon": {"atlas": "n", "frame": [20, 0, 2, 8], "size": [0.5, 4]}}})");
    Packs packs;
    packs.open(folder.path());
    Workers workers;
    const Pictures pictures(packs, workers);
    Stage stage(window.size());
    auto& digits = stage.root().add<Digits>("n", 95);
    EXPECT_EQ(digits.size(), (Size{2, 4}));
    digits.roll(105);
    // The number is the new one at once, while the pictures count up behind it.
    EXPECT_EQ(digits.number(), 105);
    stage.step(0.01);
    EXPECT_EQ(digits.size(), (Size{2, 4})) << "96 is on its way";
    for (int i = 0; i < 30; ++i)
        stage.step(0.01);
    EXPECT_EQ(digits.size(), (Size{3, 4}));
    digits.text("12:30 1");
    // Five digits and a space of 1 each and the colon's 0.5. The space has no picture and isn't
    // reported as missing.
    EXPECT_EQ(digits.size(), (Size{6.5f, 4}));
    EXPECT_TRUE(pictures.missing().empty());
}

TEST(Fonts, writeASignAsItsCountryDoes)
{
    // Gives the glyph chosen for the first sign. One run in the plain face covers the whole text.
    const auto first = [](std::string_view language, std::string_view text) {
        std::vector<Glyph> glyphs;
        Fonts(language).shape(text, 0, text.size(), {{text.size(), Face::plain}}, glyphs);
        return glyphs.at(0).index;
    };
    // Unicode gives such signs one code for several countries, so the language decides the shape.
    // In the last case the kana after the sign marks it as Japanese, even in a Chinese game.
    EXPECT_EQ(first("en", "骨"), first("zh", "骨"));
    EXPECT_NE(first("zh_tw", "骨"), first("zh", "骨"));
    EXPECT_NE(first("ja", "直"), first("zh", "直"));
    EXPECT_EQ(first("zh", "直す"), first("ja", "直"));
}

TEST(Fonts, standInForAMissingOne)
{
    const TempFolder folder;
    // The system's own configuration with one family taken out, so that a font the text would use
    // can't be found.
    const auto config = folder.write("fonts.conf", R"(<?xml version="1.0"?><fontconfig>
        <include>/etc/fonts/fonts.conf</include>
        <selectfont><rejectfont><pattern><patelt name="family"><string>Vollkorn</string></patelt></pattern></rejectfont>
        </selectfont></fontconfig>)");
    Log log{{.quiet = true}};
    // Set before the fonts are made, and they are gone again by the end of the block, before the
    // variable is removed.
    setenv("FONTCONFIG_FILE", config.c_str(), 1);
    {
        const Fonts fonts;
        EXPECT_GT(Label("word", 20).size().width, 20);
    }
    unsetenv("FONTCONFIG_FILE");
}

TEST(LabelDrawing, takesOneCallForManyLabels)
{
    Window window({.hidden = true});
    const Fonts fonts;
    Stage stage(window.size());
    for (int i = 0; i < 40; ++i)
        stage.root().add<Label>("Archer", TextStyle{.size = 16, .outline = 2, .shadow = {1, -1}});
    window.show(stage);
    window.show(stage);
    EXPECT_EQ(window.canvas().count().calls, 1);
    // Six letters in three layers, the shadow, the outline and the letter itself, for 40 labels:
    // 720 quads. Two shows don't add up.
    EXPECT_EQ(window.canvas().count().quads, 40 * 3 * 6);
}

// Sheets to look at: build/sheets/text_1.png as a common screen shows them, text_2.png as a fine one does.
class TextSheet : public testing::TestWithParam<int>
{
protected:
    Label& put(std::string_view text, const TextStyle& style, float x, float y)
    {
        auto& label = stage.root().add<Label>(text, style);
        // The position is the upper left corner, so lines are laid out downwards from it.
        label.anchor(0, 1).pos(x, y);
        return label;
    }
    // Tints the area a label takes up. It copies size, anchor and position as they are now, so it
    // comes after wrapping, aligning and shrinking.
    void box(const Label& label)
    {
        auto& frame = stage.root().add<Sprite>(white);
        frame.color(rgb(0x804020)).opacity(50).size(label.size()).anchor(label.anchor()).pos(label.pos()).z(-1);
    }

    // The stage takes its size from the window, so the window has to be declared before it.
    Window window{{.width = 960 * GetParam(), .height = 640 * GetParam(), .hidden = true}};
    Fonts fonts;
    Stage stage{window.size()};
    Picture white = plain({255, 255, 255, 255});
};

TEST_P(TextSheet, isWorthALook)
{
    Node& root = stage.root();
    // A light half and a dark half, at z -2 to lie behind the boxes at -1 and the text.
    root.add<Sprite>(white).color(rgb(0xe9d3a4)).size(480, 640).anchor(0, 0).z(-2);
    root.add<Sprite>(white).color(rgb(0x3b2415)).size(480, 640).anchor(0, 0).pos(480, 0).z(-2);
    const std::string_view words[] = {
        "The old king counts 0123456789 sheep",
        "Zwölf Boxkämpfer jagen Viktor über den Deich",
        "กษัตริย์ผู้กล้าหาญปกป้องอาณาจักรจากมังกร",
        "勇敢的国王保护王国免受巨龙侵袭",
        "勇敢な王は竜から王国を守る",
        "용감한 왕은 용으로부터 왕국을 지킨다",
        "Отважный король защищает королевство",
        "Ο γενναίος βασιλιάς, Vị vua dũng cảm",
        "محمد العربي has joined your guild (12) ❤️🐉",
    };
    // The height is counted down as the rows are placed: nine rows of 27 lead from 632 to 389.
    float y = 632;
    for (const auto& each : words) {
        put(each, {.size = 16, .color = rgb(0x3a2212)}, 10, y);
        put(each, {.size = 20, .face = Face::bold, .color = rgb(0xffe5c4), .outline = 1.5f}, 490, y);
        y -= 27;
    }

    const TextStyle brown{.size = 18, .color = rgb(0x4c2f16)};
    y -= 4;
    box(put("Donaudampfschifffahrtsgesellschaftskapitän zu sein verlangt Übung.", brown, 10, y).wrap(210));
    box(put("กษัตริย์ผู้กล้าหาญปกป้องอาณาจักรจากมังกรไฟที่ดุร้าย", brown, 240, y).wrap(210).align(0.5f, 0.5f));
    y -= 110;
    box(put("Three lines are all that this letter may take, and the rest of what it has to say stays untold.", brown,
            10, y)
            .wrap(150)
            .maxLines(3));
    box(put("勇敢的国王保护王国免受巨龙侵袭，直到黎明。", brown, 170, y).wrap(130).align(1, 0.5f));
    auto& fixed = put("Right top in its box", brown, 320, y);
    fixed.align(1, 1).size(130, 80);
    box(fixed);
    y -= 90;
    box(put("Ausrüstungsverbesserung", brown, 10, y).shrink(120));
    box(put("Ausrüstung", brown, 140, y).shrink(120));
    put("🏰👨‍👩‍👧 \xff broken \xc3( text", brown, 270, y);

    const TextStyle title{.size = 34,
                          .face = Face::title,
                          .color = rgb(0xfff3b0),
                          .foot = rgb(0xe08a1e),
                          .outline = 2.5f,
                          .outlineColor = rgb(0x2a1206),
                          .shadow = {0, -2.5f},
                          .shadowColor = Color{0, 0, 0, 130}};
    // The right half goes on below its own nine rows, whatever the left half has used.
    y = 380;
    put("Royal Guild Hall", title, 490, y);
    put("Königliche Größe", {.size = 26, .face = Face::title, .outline = 2}, 490, y - 50)
        .fill(plain({255, 240, 200, 255, 255, 160, 60, 255, 190, 40, 20, 255, 255, 220, 120, 255}, 4));
    // The four rows of this picture are four colours that fill the letters in place of a single
    // one.
    put("皇家公会大厅 왕국", title, 490, y - 90);
    put("Plain 12, as small as it gets: 1,250 / 3,000", {.size = 12, .color = rgb(0xffe5c4)}, 490, y - 140);
    put("Shadow", {.size = 22, .color = rgb(0xffffff), .shadow = {1, -1}}, 490, y - 165);
    put("Turned", {.size = 22, .color = rgb(0x75e55e)}, 620, y - 165).rotation(12);
    put("Scaled", {.size = 11, .color = rgb(0x75e55e)}, 720, y - 165).setScale(2);

    auto& rich = root.add<RichText>(
        readMarkup("<div align='center'><font size='24' bold=true>The Royal Mail</font></div>"
                   "Dear <font color='#bb0303'>" +
                       plainText("<b>محمد</b>") +
                       "</font>, your castle has <font color='#09ac01' size=24>12</font> new guests. "
                       "<a link=visit color='#0070c0'>Visit them</a> before the sun goes down!<br/>กษัตริย์ 国王",
                   {.size = 16, .color = rgb(0x3a2212)}, colorOf));
    rich.wrap(300).anchor(0, 1).pos(10, 150);

    // The folder has to exist before the picture is written into it.
    std::filesystem::create_directories(inBuild("sheets"));
    window.show(stage);
    window.show(stage);
    EXPECT_TRUE(window.capture(inBuild(fmt::format("sheets/text_{}.png", GetParam()))));
}

// The number is the scale of the window, 960 × 640 or 1920 × 1280, and part of the file's name, so
// the two sheets don't overwrite each other.
INSTANTIATE_TEST_SUITE_P(Screens, TextSheet, testing::Values(1, 2));

}
