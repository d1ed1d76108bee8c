#pragma once

#include <set>
#include <string>
#include <utility>

// While one lives, it notes which calculations look up what was chosen in lists and buttons:
// another item there may mean another price.
class AskedLists {
public:
    AskedLists()
        : outer_{std::exchange(latest_, this)}
    {
    }
    ~AskedLists() { latest_ = outer_; }
    AskedLists(const AskedLists&) = delete;
    AskedLists& operator=(const AskedLists&) = delete;

    static bool areWanted() { return latest_; }
    static void begin(std::u16string total) { total_ = std::move(total); }
    static void note()
    {
        for (AskedLists* each = latest_; each; each = each->outer_)
            each->totals_.insert(total_);
    }
    bool haveAnyFor(const std::u16string& total) const { return totals_.contains(total); }

private:
    static inline AskedLists* latest_ = nullptr;
    static inline std::u16string total_; // that is being calculated
    AskedLists* const outer_;
    std::set<std::u16string> totals_;
};
