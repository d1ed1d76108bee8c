#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>

class XFAFormInstanceManagerImpl;

// Fields of the document stay where they are when rows of the form come, go or change places, and
// show other rows since. What is known of such a field is then true of another row.
class XFAMovedRows {
public:
    // Those from that one on.
    void note(XFAFormInstanceManagerImpl& manager, std::size_t from);
    void noteAll() { lastOfAll_ = ++count_; }
    // Another number once the field may show another row; it is called by its full name.
    std::uint64_t findLast(std::string_view field) const;
    static std::uint64_t countAll() { return count_; } // of any form, since the program started

private:
    static inline std::uint64_t count_ = 0;

    std::uint64_t lastOfAll_ = 0;
    std::map<std::string, std::map<std::size_t, std::uint64_t>, std::less<>> last_;
};
