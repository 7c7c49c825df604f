#pragma once

#include "core/function_ref.h"
#include "core/packs.h"
#include "core/value.h"

// How a table is written. The table "item" is the file item.json together with all files in the folder item/, so each
// feature has its rows in a file of its own. An id stands in one of them only.
//
// Rows that follow a curve are written once, with `for`. What stands in braces is worked out (core/formula.h), in ids,
// keys and texts alike; a text that is nothing else becomes the number, or whatever else the name stands for.
//
//     "{kind}_{lv}": {
//       "for": { "kind good": [["B7", "W"], ["B8", "S"]], "lv": { "from": 1, "to": 30 } },
//       "let": { "gold": "{nice(curve(lv, 1, 50, 10, 4000, 30, 900000))}" },
//       "name": "build_name_{kind}", "price": { "G": "{gold}", "{good}": "{if(lv > 4, gold / 2)}" } },
//     "B7_1": { "price": { "G": 0 } }
//
// `for` combines each with each: a list, a range (also with `step`), or several names for a list of lists. `let` names
// what is needed more than once. A member or an item that comes to nothing is left out. A row that is written out in
// the same file is the exception: it is laid over the curve's, and null takes a member or the whole row away.

namespace vq
{

// The rows of one file, with its curves worked out. Throws DataError.
Value workOutCurves(Value written);

// All rows of the table at a place such as "tables/item"; null when it has no file, or one without a good copy.
// A copy at whose rows `check` throws gives way to the one in the pack below.
Value readTable(const Packs& packs, const std::string& place, FunctionRef<void(const Value& rows)> check);

// For tools and tests: gives the tables of one folder by their names.
std::function<Value(std::string_view name)> tablesIn(const std::filesystem::path& folder);

}
