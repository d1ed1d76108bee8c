#pragma once

#include "pellumo/app/shown_list.h"

namespace pellumo {

// The lists of live fields, which are painted letter by letter on their pages.
class LiveList {
public:
    // Before a drop-down list opens: what is painted on the page by then is no row of it.
    LiveList(PageView pageView, const DeviceRect& field, bool dropsDown);

    // What it shows now; nothing when that is not among these texts, as in a field that is turned.
    std::optional<ShownList> read(const std::vector<std::string>& entries) const;

private:
    struct Line {
        std::string text; // without its blanks
        DeviceRect rect;
        friend bool operator==(const Line&, const Line&) = default;
    };
    std::vector<Line> readPieces() const; // of a letter or more
    std::vector<Line> readLines() const;

    PageView pageView_;
    DeviceRect field_;
    bool dropsDown_;
    std::vector<Line> before_;
};

}
