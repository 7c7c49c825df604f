/*
 * Works a formula out while reading it, without building a tree first. `terms` joins operands by
 * the rank of their operators, `term` reads one operand and goes back to `terms` for brackets and
 * arguments, and `call` gets arguments that are already values. The parsing methods share `rest_`,
 * the text still unread, and each takes its part off the front. Hence everything written is
 * evaluated, even the branch that `if` drops or the right side of a decided `&&`, and a fault
 * there fails the whole formula.
 */
#include "core/formula.h"

#include "core/errors.h"
#include "core/parsing.h"

#include <cctype>
#include <span>

namespace vq
{

namespace
{

using Values = std::vector<Value>;

// Booleans count as 1 and 0, and a text counts when `numberIn` can read it. Anything else throws,
// null included.
double numberOf(const Value& value)
{
    if (value.is_boolean())
        return value.get<bool>();
    if (value.is_number())
        return value.get<double>();
    if (const auto number = value.is_string() ? numberIn(value.get_ref<const std::string&>()) : std::nullopt)
        return *number;
    throw DataError(fmt::format("{} is no number", value.dump()));
}

// A whole number stays one, so that it reads "3" in an id.
Value valueOf(double number)
{
    // Division by zero ends up here, as it yields infinity or NaN.
    if (!std::isfinite(number))
        throw DataError("that is no number");
    // Below 9e15 a double holds every whole number exactly, so the cast loses nothing: 4 / 2 gives
    // the integer 2.
    return number == std::floor(number) && std::abs(number) < 9e15 ? Value(std::int64_t(number)) : Value(number);
}

double nice(double number)
{
    // For 1234 the unit grows to 100, and 12.34 rounds to 12, which gives 1200. Below 100 the unit
    // stays 1, so 3.7 becomes 4.
    double unit = 1;
    while (std::abs(number) >= 100 * unit)
        unit *= 10;
    return std::round(number / unit) * unit;
}

Value along(const Values& args, bool byFactor)
{
    // One place and pairs of coordinates make an odd count, five at the least.
    if (args.size() < 5 || args.size() % 2 == 0)
        throw DataError("a place and at least two points are needed");
    const double x = numberOf(args[0]);
    // `at` is the index of the left point's x. With points at 10, 20 and 30, a place of 25 moves
    // it from 1 to 3, the stretch from 20 to 30. The points have to be in rising order.
    std::size_t at = 1;
    while (at + 4 < args.size() && x >= numberOf(args[at + 2]))
        at += 2;
    const double x1 = numberOf(args[at]), x2 = numberOf(args[at + 2]);
    const double y1 = numberOf(args[at + 1]), y2 = numberOf(args[at + 3]);
    if (x == x2)
        return args[at + 3];
    // With the points (0, 100) and (2, 400), the place 1 gives 200 on the curve and 250 on the
    // line.
    return valueOf(byFactor ? y1 * std::pow(y2 / y1, (x - x1) / (x2 - x1)) : y1 + (y2 - y1) * (x - x1) / (x2 - x1));
}

Value pick(const Values& args)
{
    const std::span<const Value> among = args.size() == 2 && args[1].is_array()
                                             ? std::span(args[1].get_ref<const Value::array_t&>())
                                             : std::span(args).subspan(1);
    if (among.empty())
        throw DataError("there is nothing to pick");
    const auto count = static_cast<double>(among.size());
    // The double fmod brings numbers below 1 back into range: of three entries, 0 gives index 2,
    // the last, and 4 gives index 0.
    return among[static_cast<std::size_t>(std::fmod(std::fmod(numberOf(args[0]) - 1, count) + count, count))];
}

Value call(std::string_view name, const Values& args)
{
    using Rounding = double (*)(double);
    constexpr std::pair<std::string_view, Rounding> roundings[] = {
        {"round", [](double x) { return std::round(x); }},
        {"floor", [](double x) { return std::floor(x); }},
        {"ceil", [](double x) { return std::ceil(x); }},
        {"nice", nice},
    };
    for (const auto& [known, rounding] : roundings)
        if (name == known && args.size() == 1)
            return valueOf(rounding(numberOf(args[0])));
    // There is at least one argument here, because `term` reads one before it looks for a comma,
    // so the iterators below point at an element.
    const auto less = [](const Value& a, const Value& b) { return numberOf(a) < numberOf(b); };
    if (name == "min")
        return *std::min_element(args.begin(), args.end(), less);
    if (name == "max")
        return *std::max_element(args.begin(), args.end(), less);
    if (name == "line" || name == "curve")
        return along(args, name == "curve");
    if (name == "pick")
        return pick(args);
    if (name == "if" && (args.size() == 2 || args.size() == 3))
        return numberOf(args[0]) != 0 ? args[1] : args.size() == 3 ? args[2] : Value();
    throw DataError(fmt::format("there is no {}() of {}", name, args.size()));
}

struct Operator {
    std::string_view sign;
    int rank; // the higher binds first
    Value (*apply)(const Value&, const Value&);
};

constexpr int powerRank = 6;
using V = const Value&;
// The first sign that fits is taken, so "<=" must stand before "<", or its "=" would be left over.
// The two equality signs compare the values themselves, without `numberOf`, so they work on texts
// too.
constexpr Operator operators[] = {
    {"||", 1, [](V a, V b) { return Value(numberOf(a) != 0 || numberOf(b) != 0); }},
    {"&&", 2, [](V a, V b) { return Value(numberOf(a) != 0 && numberOf(b) != 0); }},
    {"==", 3, [](V a, V b) { return Value(a == b); }},
    {"!=", 3, [](V a, V b) { return Value(a != b); }},
    {"<=", 3, [](V a, V b) { return Value(numberOf(a) <= numberOf(b)); }},
    {">=", 3, [](V a, V b) { return Value(numberOf(a) >= numberOf(b)); }},
    {"<", 3, [](V a, V b) { return Value(numberOf(a) < numberOf(b)); }},
    {">", 3, [](V a, V b) { return Value(numberOf(a) > numberOf(b)); }},
    {"+", 4, [](V a, V b) { return valueOf(numberOf(a) + numberOf(b)); }},
    {"-", 4, [](V a, V b) { return valueOf(numberOf(a) - numberOf(b)); }},
    {"*", 5, [](V a, V b) { return valueOf(numberOf(a) * numberOf(b)); }},
    {"/", 5, [](V a, V b) { return valueOf(numberOf(a) / numberOf(b)); }},
    {"%", 5, [](V a, V b) { return valueOf(std::fmod(numberOf(a), numberOf(b))); }},
    {"^", powerRank, [](V a, V b) { return valueOf(std::pow(numberOf(a), numberOf(b))); }},
};

class Formula
{
public:
    // Both arguments are only referred to and must outlive this object.
    Formula(std::string_view text, FunctionRef<Value(std::string_view)> lookUp) : rest_(text), lookUp_(lookUp) {}

    Value whole()
    {
        // `terms` has skipped trailing spaces by now, so what is left is a real leftover, such as
        // a stray ")".
        Value result = terms(1);
        need(rest_.empty());
        return result;
    }

private:
    static constexpr int deepest = 64;

    // As far as its operators have at least this rank.
    Value terms(int rank)
    {
        // Bounds the recursion, so that a deeply nested text throws instead of using up the stack.
        need(++depth_ < deepest);
        Value left = term();
        while (!sees(",") && !sees(")") && !rest_.empty()) {
            const Operator* next = std::find_if(std::begin(operators), std::end(operators),
                                                [this](const Operator& each) { return sees(each.sign); });
            // An operator of lower rank stays unread for the caller. In "2 * 3 + 4" the call that
            // reads 3 stops at "+", and the outer one adds 4 to 6.
            if (next == std::end(operators) || next->rank < rank)
                break;
            takes(next->sign);
            // Asking for one rank more groups to the left: 8 - 2 - 1 is 5. The cap at `powerRank`
            // makes powers group to the right: 2 ^ 3 ^ 2 is 512.
            left = next->apply(left, terms(std::min(next->rank + 1, powerRank)));
        }
        --depth_;
        return left;
    }

    Value term()
    {
        // The minus takes in powers but nothing weaker, so -2 ^ 2 is -4.
        if (takes("-"))
            return valueOf(-numberOf(terms(powerRank)));
        if (takes("(")) {
            Value inner = terms(1);
            need(takes(")"));
            return inner;
        }
        if (takes("'")) {
            const std::string_view text = takeWhile([](char c) { return c != '\''; });
            need(takes("'"));
            return text;
        }
        // The failed `takes` calls above have already skipped the spaces before the word.
        const std::string_view word =
            takeWhile([](char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_' || c == '.'; });
        need(!word.empty());
        if (std::isdigit(static_cast<unsigned char>(word[0])) || word[0] == '.')
            return valueOf(numberOf(word));
        if (!takes("("))
            return lookUp_(word);
        Values args;
        args.reserve(8);
        do
            args.push_back(terms(1));
        while (takes(","));
        need(takes(")"));
        return call(word, args);
    }

    std::string_view takeWhile(bool (*fits)(char))
    {
        const std::string_view taken(rest_.begin(), std::find_if_not(rest_.begin(), rest_.end(), fits));
        rest_.remove_prefix(taken.size());
        return taken;
    }
    bool sees(std::string_view sign)
    {
        while (rest_.starts_with(' '))
            rest_.remove_prefix(1);
        return rest_.starts_with(sign.front()) && rest_.starts_with(sign);
    }
    bool takes(std::string_view sign)
    {
        const bool there = sees(sign);
        rest_.remove_prefix(there ? sign.size() : 0);
        return there;
    }
    void need(bool holds) const
    {
        // The message shows the unread rest: "1 + * 2" is stuck before "* 2".
        if (!holds)
            throw DataError(fmt::format("stuck before \"{}\"", rest_));
    }

    std::string_view rest_;
    FunctionRef<Value(std::string_view)> lookUp_;
    int depth_ = 0;
};

}

Value workOutFormula(std::string_view text, FunctionRef<Value(std::string_view)> lookUp)
{
    try {
        return Formula(text, lookUp).whole();
    } catch (const DataError& error) {
        throw DataError(fmt::format("can't work out {{{}}}: {}", text, error.what()));
    }
}

}
