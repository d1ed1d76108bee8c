#pragma once

#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_calls.h"

// Loads what can be read of a form, for work that has nobody to tell of damage. Whoever looks at
// the form afterwards still hears of it.
class DamageHeldBack {
public:
    explicit DamageHeldBack(CPDFieldTree& tree)
        : tree_(tree)
        , damage_(tryHost([&] { tree.load(); }))
    {
    }
    ~DamageHeldBack()
    {
        if (!damage_)
            return;
        tree_.setPendingError(damage_);
        tree_.rearmErrorReport();
    }
    DamageHeldBack(const DamageHeldBack&) = delete;
    DamageHeldBack& operator=(const DamageHeldBack&) = delete;

private:
    CPDFieldTree& tree_;
    std::int32_t damage_;
};
