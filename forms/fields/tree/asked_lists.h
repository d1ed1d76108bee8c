#pragma once

#include <map>
#include <set>
#include <string>
#include <utility>

// While one lives, it notes in which lists and buttons calculations look up what was chosen:
// another item there may mean another price.
class AskedLists {
public:
    using Names = std::set<std::u16string>;

    AskedLists()
        : outer_{std::exchange(current, this)}
    {
    }
    ~AskedLists() { current = outer_; }
    AskedLists(const AskedLists&) = delete;
    AskedLists& operator=(const AskedLists&) = delete;

    void begin(std::u16string total) { total_ = std::move(total); }
    void note(std::u16string list) { byTotal_[total_].insert(std::move(list)); }
    Names getFor(const std::u16string& total) const
    {
        const auto lists = byTotal_.find(total);
        return lists == byTotal_.end() ? Names{} : lists->second;
    }

    static inline AskedLists* current = nullptr;

private:
    AskedLists* const outer_;
    std::map<std::u16string, Names> byTotal_;
    std::u16string total_; // that is being calculated
};
