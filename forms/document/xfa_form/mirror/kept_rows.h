#pragma once

#include <map>
#include <string>

class XFAFormModelImpl;

// Rows that were added or removed since somebody signed a form give those behind them other names.
class XFAKeptRows {
public:
    using Entries = std::map<std::string, std::string>; // as people know them, by full expressions

    // Rows are known again by the entries that they had.
    XFAKeptRows(const Entries& former, XFAFormModelImpl& form);

    // What a field is called now; empty for one that went with its row.
    std::string findName(const std::string& former) const;

private:
    std::map<std::string, std::string> places_; // of the rows that have another one, or none
};
