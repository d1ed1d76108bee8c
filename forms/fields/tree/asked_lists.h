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
        : outer_{std::exchange(latest_, this)}
    {
    }
    ~AskedLists() { latest_ = outer_; }
    AskedLists(const AskedLists&) = delete;
    AskedLists& operator=(const AskedLists&) = delete;

    static bool areWanted() { return latest_; }
    static void begin(std::u16string total) { total_ = std::move(total); }
    static void note(const std::u16string& list)
    {
        for (AskedLists* each = latest_; each; each = each->outer_)
            each->byTotal_[total_].insert(list);
    }
    Names getFor(const std::u16string& total) const
    {
        const auto lists = byTotal_.find(total);
        return lists == byTotal_.end() ? Names{} : lists->second;
    }

private:
    static inline AskedLists* latest_ = nullptr;
    static inline std::u16string total_; // that is being calculated
    AskedLists* const outer_;
    std::map<std::u16string, Names> byTotal_;
};
