#pragma once

#include "forms/host/files/path.h"

#include <vector>

// What somebody has entered or corrected on the screen counts before he saves it: as long as this
// lives, InputDocument reads such files as their windows show them, from copies.
class UnsavedInputs {
public:
    explicit UnsavedInputs(const std::vector<CAS::Path>& inputs);
    ~UnsavedInputs();
    UnsavedInputs(const UnsavedInputs&) = delete;
    UnsavedInputs& operator=(const UnsavedInputs&) = delete;

    // The input itself where it has no copy. Raises what keeps one from being written.
    static CAS::Path findCopy(const CAS::Path& input);
    static CAS::Path findInput(const CAS::Path& copy);
};
