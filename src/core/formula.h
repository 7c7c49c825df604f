#pragma once

#include "core/function_ref.h"
#include "core/value.h"

namespace vq
{

// Works out "w / 2 - 4" for tables and drawings, asking `lookUp` for what each name stands for. Throws DataError.
//
//     + - * / % ^     < <= > >= == !=     && ||     'a text'
//     round(x)  floor(x)  ceil(x)  min(a, b, ...)  max(a, b, ...)
//     nice(x)                       rounded to two leading digits: 1234 is 1200
//     line(x, x1, y1, x2, y2, ...)  on straight lines through the points, and on beyond the outer ones
//     curve(x, x1, y1, x2, y2, ...) the same, but growing by a constant factor from point to point
//     if(holds, then, otherwise)    without `otherwise`, nothing
//     pick(n, a, b, ...)            the n-th, from 1 and round again; also of one list: pick(n, list)
Value workOutFormula(std::string_view text, FunctionRef<Value(std::string_view name)> lookUp);

}
