#pragma once

#include <span>
#include <vector>

namespace shaping {

class EditLog;
struct EditRecord;

// The elements from `start` to before `end`, which some edits only carry along.
struct Stretch {
    int start;
    int end;
    int shift;
};

// What edits do to all the elements that they neither change nor remove, sorted by `start`. The
// first and the last stretch reach beyond any text.
using Stretches = std::vector<Stretch>;

Stretches StretchesOf(const EditLog& log, std::span<const EditRecord> edits); // at least one
Stretches Chained(const Stretches& first, const Stretches& second);
Stretches Inverted(Stretches stretches);
// False for an element that is in none.
bool CarryAlong(const Stretches& stretches, int& index);

}
