#pragma once

#include <string>
#include <vector>

// The tracker's pages are written by a script of the viewer's, which asks plug-ins for what they
// know. It stands in resources/tracker/.

namespace pellumo::tracker {

enum class Page { summary, group, feed, folder, items, server };

// What a page is about.
struct Subject {
    Page kind = Page::summary;
    std::string feed; // its address
    std::string folder;
    std::vector<std::string> ids; // of items, or of a server's forms
    std::string server; // on whose list they stand

    bool operator==(const Subject&) const = default;
};

// The first cell tells what a row is:
//   text TEXT
//   link LABEL ADDRESS
//   ask LABEL QUESTION CALL    a button; the call is made once the question is answered with yes
//   folder NAME                where the items are filed, to be changed
//   table COLUMN... and below it: row KEY CELL...
//   pick LABEL ADDRESS         a button; the key of the chosen row goes behind the address
using PageRow = std::vector<std::string>;
std::vector<PageRow> writePage(const Subject& subject);

void callPageScript(const std::string& call);
void fileItems(const Subject& subject, const std::string& folder);
void removeItems(const std::vector<std::string>& ids);

}
