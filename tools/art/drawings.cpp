/*
 * Turns a small template language into one plain SVG document. documentOf resets the counters and
 * gives the text to expand, which fills in the plain stretches and passes each special tag on:
 * <draw> goes through copies to placed, which loads another drawing and calls expand again, while
 * <shape> and <cord> go to stroke. Parameters are copied on the way down, so what an inner drawing
 * is told doesn't leak back. Last, sharedDefinitions picks the elements of look.svg which the
 * finished text refers to. The counters and the loaded sources are shared without a lock, so one
 * object serves one thread at a time.
 */
#include "drawings.h"

#include "builder.h"
#include "core/files.h"
#include "core/formula.h"
#include "shapes.h"

#include <cctype>
#include <fmt/format.h>
#include <fstream>
#include <random>
#include <set>

namespace vq::art
{

using nlohmann::json;

namespace
{

// A drawing that names itself would go on until the stack is used up. The drawing asked for is
// level 1, and level 31 throws.
constexpr int deepest = 30; // drawings in drawings

// An expression of nothing but these is looked up as a name; one other sign, such as a blank or a
// minus, makes it a formula. The dot is among them for tones like {camp.light}.
bool isNameLetter(char c)
{
    // isalnum is undefined for negative values, which the bytes of UTF-8 text have where char is
    // signed.
    return std::isalnum(static_cast<unsigned char>(c)) || c == '_' || c == '.';
}

// A colour may be told as another one that is told: a sleeve is "camp", and the camp is "red".
std::string_view colourOf(std::string_view name, const Parameters& parameters)
{
    // Two steps at most, so names that point at each other can't go round for ever. A name that
    // isn't told stays and counts as the colour itself.
    for (int step = 0; step < 2; ++step)
        if (const auto told = parameters.find(name); told != parameters.end())
            name = told->second;
    return name;
}

// Where the next tag begins that isn't plain SVG.
size_t nextTag(std::string_view text, size_t from)
{
    // The blank in "<draw " keeps longer tag names apart. Only <shape> has an end tag here, as it
    // alone may enclose something.
    for (; (from = text.find('<', from)) != text.npos; ++from)
        for (std::string_view tag : {"<draw ", "<shape ", "</shape>", "<cord "})
            if (text.substr(from).starts_with(tag))
                return from;
    return text.npos;
}

// The attributes of the tag that begins at `from`; `from` moves behind its end.
Parameters readTag(std::string_view text, size_t& from)
{
    Parameters attributes;
    // Skips the tag's name. In "</shape>" this is already the closing sign, so the loop ends at
    // once without attributes.
    size_t at = text.find_first_of(" >", from);
    while (true) {
        while (at < text.size() && std::isspace(static_cast<unsigned char>(text[at])))
            ++at;
        if (text.substr(at, 2) == "/>" || text.substr(at, 1) == ">")
            break;
        // A value ends at the next double quote, so it may hold a > but no quote. At the end of
        // the text nothing is found, and the tag is reported.
        size_t equals = text.find("=\"", at);
        size_t end = equals == text.npos ? text.npos : text.find('"', equals + 2);
        if (end == text.npos)
            throw Error(fmt::format("a tag without its end: {}", text.substr(from, 60)));
        attributes[std::string(text.substr(at, equals - at))] = text.substr(equals + 2, end - equals - 2);
        at = end + 1;
    }
    from = text.find('>', at) + 1;
    return attributes;
}

// Gives the ids that a part declares a prefix of its own, so that two parts of one document don't mix them up.
std::string withOwnIds(const std::string& body, const std::string& prefix)
{
    std::set<std::string, std::less<>> ids;
    for (size_t at = 0; (at = body.find(" id=\"", at)) != body.npos;) {
        // Five characters are the length of the text just found, blank included, so `at` is now on
        // the id itself.
        at += 5;
        ids.insert(body.substr(at, body.find('"', at) - at));
    }
    if (ids.empty())
        return body;
    std::string result;
    size_t done = 0;
    for (size_t at = 0; (at = body.find_first_of("#\"", at)) != body.npos; ++at) {
        // A quote counts only right after " id=", a # wherever it stands. With the prefix p2-,
        // id="a" becomes id="p2-a" and url(#a) becomes url(#p2-a).
        bool declares = body[at] == '"' && at >= 4 && body.compare(at - 4, 4, " id=") == 0;
        if (body[at] == '"' && !declares)
            continue;
        size_t end = body.find_first_of("\")", at + 1);
        // Ids that this body doesn't declare stay as they are. Otherwise sharedDefinitions
        // wouldn't find the gradients of look.svg in the finished text.
        if (end != body.npos && ids.contains(std::string_view(body).substr(at + 1, end - at - 1))) {
            result.append(body, done, at + 1 - done).append(prefix);
            done = at + 1;
        }
    }
    return result.append(body, done);
}

// The text between <svg ...> and </svg>, and the tag's view box.
std::pair<std::string, std::string> unwrapped(const std::string& svg)
{
    size_t open = svg.find("<svg");
    size_t body = svg.find('>', open) + 1;
    size_t box = svg.find("viewBox=\"", open);
    // The last </svg> is the right one, as the body may hold whole <svg> elements of its own.
    size_t end = svg.rfind("</svg>");
    // A view box behind the end of the first tag belongs to an inner element and doesn't count.
    if (open == svg.npos || box == svg.npos || box > body || end == svg.npos)
        throw Error("not an <svg viewBox=...> drawing");
    box += 9;
    return {svg.substr(body, end - body), svg.substr(box, svg.find('"', box) - box)};
}

}

// puppets_ is made from the member, because the argument has been moved from by then. So recipes_
// must stay declared before puppets_.
Drawings::Drawings(std::filesystem::path recipes, std::filesystem::path iconSets, std::filesystem::path cache)
    : recipes_(std::move(recipes)), iconSets_(std::move(iconSets)), cache_(std::move(cache)), puppets_(recipes_)
{
    // The palette has to be complete before look.svg is filled in below, as that text has no
    // parameters and can only name tones.
    json palette = readRecipe(recipes_ / "palette.json");
    for (auto& [colour, tones] : palette.items())
        for (auto& [tone, code] : tones.items())
            palette_[colour][tone] = code;

    // Each definition begins on a line of its own, indented by two blanks.
    std::string look = unwrapped(fill(readFile(recipes_ / "look.svg"), {})).first;
    for (size_t at = look.find("\n  <"); at != look.npos;) {
        size_t next = look.find("\n  <", at + 1);
        // The pattern is four characters long, so this looks at the one behind the <. A slash
        // means the end tag of the definition at hand, which stays with it. Deeper indented lines
        // don't match at all.
        while (next != look.npos && look[next + 4] == '/')
            next = look.find("\n  <", next + 1);
        std::string element = look.substr(at, next - at);
        // The first id in the element is the one it goes by. An element without an id is dropped,
        // since nothing could refer to it.
        if (size_t id = element.find(" id=\""); id != element.npos)
            look_.emplace_back(element.substr(id + 5, element.find('"', id + 5) - id - 5), element);
        at = next;
    }
}

// Wrapping the name in a <draw> sends it the same way as any nested drawing, and tells it the size
// as {w} and {h}.
std::string Drawings::document(const std::string& name, const Parameters& parameters, Size size)
{
    return documentOf(fmt::format(R"(<draw name="{}" x="0" y="0" w="{}" h="{}"/>)", name, size.w, size.h), parameters,
                      size);
}

std::string Drawings::documentOf(std::string_view body, const Parameters& parameters, Size size)
{
    // Starting anew gives equal input equal ids and so equal text. It also puts depth_ right after
    // a document that threw halfway, as placed doesn't count back then.
    parts_ = depth_ = 0;
    std::string drawn = expand(body, parameters);
    return fmt::format(R"(<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink" )"
                       R"(viewBox="0 0 {} {}"><defs>{}</defs>{}</svg>)",
                       size.w, size.h, sharedDefinitions(drawn), drawn);
}

// Only the definitions that the body needs, and what those need: so a new gradient redraws only its users.
std::string Drawings::sharedDefinitions(const std::string& body) const
{
    std::set<std::string> wanted;
    // The id is sought with its bracket or quotes around it, so that "gold" isn't found in
    // "golden". The lambda gets itself as an argument because it can't name itself.
    auto collect = [&](const std::string& text, auto& self) -> void {
        for (auto& [id, element] : look_)
            if (!wanted.contains(id) &&
                (text.find("(#" + id + ")") != text.npos || text.find("\"#" + id + "\"") != text.npos)) {
                // Marked before going deeper, so that two definitions which refer to each other
                // don't call for ever.
                wanted.insert(id);
                self(element, self);
            }
    };
    collect(body, collect);
    std::string result;
    for (auto& [id, element] : look_)
        if (wanted.contains(id))
            result += element;
    return result;
}

// What is put in isn't searched again: a brace inside a parameter's value stays as it is. The
// first } ends an expression, so they can't be nested.
std::string Drawings::fill(std::string_view text, const Parameters& parameters) const
{
    std::string result;
    size_t done = 0;
    for (size_t open; (open = text.find('{', done)) != text.npos;) {
        size_t close = text.find('}', open);
        if (close == text.npos)
            throw Error("a { without its }");
        result.append(text, done, open - done).append(value(text.substr(open + 1, close - open - 1), parameters));
        done = close + 1;
    }
    return result.append(text, done);
}

// Tries three readings in turn: a default behind a bar, a formula, a plain name. With w = 20, {w /
// 2 - 4} becomes 6.
std::string Drawings::value(std::string_view expression, const Parameters& parameters) const
{
    auto lookUp = [&](std::string_view name) -> std::string {
        // A parameter of the full name wins, even one with a dot in it. Only then is the part
        // before the first dot a colour and the rest its tone.
        if (auto found = parameters.find(name); found != parameters.end())
            return found->second;
        if (size_t dot = name.find('.'); dot != name.npos) {
            auto tones = palette_.find(colourOf(name.substr(0, dot), parameters));
            if (tones != palette_.end())
                if (auto tone = tones->second.find(name.substr(dot + 1)); tone != tones->second.end())
                    return tone->second;
        }
        throw Error(fmt::format("nobody says what {{{}}} is", name));
    };
    // The bar comes first, so what follows it is taken literally: {fill|#fff} gives #fff when
    // there is no `fill`. A formula or a tone isn't worked out there.
    if (size_t bar = expression.find('|'); bar != expression.npos) {
        auto found = parameters.find(expression.substr(0, bar));
        return found == parameters.end() ? std::string(expression.substr(bar + 1)) : found->second;
    }
    for (char c : expression)
        if (!isNameLetter(c)) {
            const Value result = workOutFormula(expression, lookUp);
            // Six digits keep the text short: a third becomes 0.333333, and a whole number has no
            // decimal point.
            return result.is_number() ? fmt::format("{:.6g}", result.get<double>()) : result.get<std::string>();
        }
    return lookUp(expression);
}

std::string Drawings::expand(std::string_view body, const Parameters& parameters)
{
    std::string result;
    size_t done = 0;
    for (size_t tag; (tag = nextTag(body, done)) != body.npos;) {
        result += fill(body.substr(done, tag - done), parameters);
        // readTag moves `done` from the tag's start to behind its end, so the next line can cut
        // out the whole tag. The attributes are still unfilled, because copies needs them anew for
        // each {i}.
        const Parameters attributes = readTag(body, done = tag);
        const std::string_view text = body.substr(tag, done - tag);
        // The only end tag that gets here is </shape>. It closes the group that stroke left open,
        // so what stood between the two tags is inside that group.
        if (text.starts_with("<draw"))
            result += copies(attributes, parameters);
        else if (text.starts_with("</"))
            result += "</g>";
        else
            result += stroke(text, attributes, parameters);
    }
    return result += fill(body.substr(done), parameters);
}

// The tag is a copy, as its values are filled in place and [] may add an empty tone.
std::string Drawings::stroke(std::string_view text, Parameters tag, const Parameters& parameters)
{
    for (auto& [name, value] : tag)
        value = fill(value, parameters);
    const auto tones = palette_.find(colourOf(tag["tone"], parameters));
    if (tones == palette_.end())
        throw Error(fmt::format("there is no tone {}", tag["tone"]));
    if (text.starts_with("<cord"))
        return cord(tag, tones->second);
    // The letter s keeps these ids apart from the p ones of placed, which draw on the same
    // counter.
    return shape(tag, tones->second, fmt::format("s{}", ++parts_)) + (text.ends_with("/>") ? "</g>" : "");
}

std::string Drawings::copies(const Parameters& tag, const Parameters& parameters)
{
    // No times means once; 0 draws nothing, and a text that isn't a number throws.
    const int times = tag.contains("times") ? std::stoi(fill(tag.at("times"), parameters)) : 1;
    // A single drawing gets no i, p, q or r of its own, but still sees those of a repeated drawing
    // around it. One that may stand alone needs defaults such as {i|0}.
    if (times == 1)
        return placed(tag, parameters);
    // A wood has no two equal trees: each copy gets its number and three chances between 0 and 1.
    std::minstd_rand chance(static_cast<unsigned>(times));
    std::string result;
    Parameters copy = parameters;
    for (int i = 0; i < times; ++i) {
        copy["i"] = std::to_string(i);
        // Gives 0.000 to 0.999. The seed is the number of copies, so each build draws the same
        // wood.
        for (const char* name : {"p", "q", "r"})
            copy[name] = fmt::format("{:.3f}", static_cast<double>(chance() % 1000) / 1000);
        result += placed(tag, copy);
    }
    return result;
}

// Another drawing at its place. A <draw> that names nothing, or only a folder, draws nothing: so a part can be left out
// by a parameter.
std::string Drawings::placed(const Parameters& tag, const Parameters& parameters)
{
    const std::string name = fill(tag.contains("name") ? tag.at("name") : "", parameters);
    if (name.empty() || name.ends_with('/'))
        return "";
    // Later ones win: first what the outer drawing knows, then the costume, then the tag's own
    // attributes.
    Parameters inner = parameters;
    if (auto wears = tag.find("wears"); wears != tag.end())
        for (auto& [part, value] : puppets_.costume(fill(wears->second, parameters)))
            inner[part] = value;
    // Filled from the outer parameters, not from `inner`. So x="{x + 2}" means the outer x, and
    // the order of the attributes doesn't matter.
    for (auto& [attribute, text] : tag)
        inner[attribute] = fill(text, parameters);
    if (++depth_ > deepest)
        throw Error("it draws itself");
    try {
        auto [body, box] = name == "puppet" ? std::pair{puppets_.posed(inner, inner.at("view")), std::string("0 0 1 1")}
                                            : unwrapped(source(name));
        // The ids are changed before expanding. Afterwards the body would also hold the inner
        // drawings, which have their prefixes already.
        std::string drawn = expand(withOwnIds(body, fmt::format("p{}-", ++parts_)), inner);
        --depth_;
        if (box == "0 0 1 1" && inner.at("w") == "1" && inner.at("x") == "0" && inner.at("y") == "0")
            return drawn; // the parts of a figure, which all share their joint's origin
        // An inner <svg> cuts off at its edge by default; overflow="visible" lets a drawing reach
        // beyond its box.
        return fmt::format(R"(<svg x="{}" y="{}" width="{}" height="{}" viewBox="{}" overflow="visible">{}</svg>)",
                           inner.at("x"), inner.at("y"), inner.at("w"), inner.at("h"), fill(box, inner), drawn);
    } catch (const std::exception& e) {
        // Each level puts its name in front, so the message reads like a path: "castle: tower:
        // ...".
        throw Error(fmt::format("{}: {}", name, e.what()));
    }
}

// A map leaves its entries in place, so the reference holds while nested drawings add theirs.
const std::string& Drawings::source(const std::string& name)
{
    auto found = sources_.find(name);
    if (found == sources_.end()) {
        bool ofSet = name.starts_with("emoji/") || name.starts_with("glyph/");
        found = sources_.emplace(name, ofSet ? icon(name) : readFile(recipes_ / "drawings" / (name + ".svg"))).first;
    }
    return found->second;
}

// An icon of the two sets. They are a hundred megabytes of JSON, so what was used once is kept as a file.
std::string Drawings::icon(const std::string& name)
{
    std::filesystem::path kept = cache_ / "icons" / (name + ".svg");
    if (isKept(kept))
        return readFile(kept);
    std::string set = name.starts_with("emoji/") ? "fluent-emoji" : "game-icons";
    // The set is parsed at the first icon that isn't kept, then stays in memory.
    if (!sets_.contains(set)) {
        std::ifstream file(iconSets_ / set / "icons.json");
        if (!file)
            throw Error(fmt::format("{} isn't installed: npm install --prefix tools/art", set));
        sets_[set] = json::parse(file);
    }
    const json& all = sets_[set];
    // "emoji/" and "glyph/" are both six characters long.
    std::string key = name.substr(6);
    if (!all["icons"].contains(key))
        throw Error(fmt::format("{} has no icon {}", set, key));
    std::string body = all["icons"][key]["body"];
    // Makes the icon's colour a parameter that expand fills in later. The new text doesn't contain
    // the old one, so the loop ends.
    for (size_t at; (at = body.find("currentColor")) != body.npos;)
        body.replace(at, 12, "{fill|#fff}");
    std::string svg = fmt::format(R"(<svg viewBox="0 0 {0} {0}">{1}</svg>)", all["width"].get<int>(), body);
    keepFile(kept, svg);
    return svg;
}

}
