#pragma once

#include "pellumo/api/types.h"

#include <cstdint>

// Puts a document's flags back at the end of its scope, so that repairs nobody asked for don't make
// the document look changed.
class DocFlagsGuard {
public:
    explicit DocFlagsGuard(PDDoc document); // null guards nothing
    explicit DocFlagsGuard(ViewDoc view);
    ~DocFlagsGuard();
    DocFlagsGuard(const DocFlagsGuard&) = delete;
    DocFlagsGuard& operator=(const DocFlagsGuard&) = delete;

    void dismiss() { document_ = nullptr; } // it has closed

private:
    PDDoc document_;
    std::uint32_t flags_ = 0;
};
