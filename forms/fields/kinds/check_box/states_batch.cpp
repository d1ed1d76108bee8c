#include "forms/fields/kinds/check_box/states_batch.h"

#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_calls.h"

ButtonStatesBatch::ButtonStatesBatch()
{
    if (!outermost_)
        outermost_ = this;
}

ButtonStatesBatch::~ButtonStatesBatch()
{
    if (outermost_ == this)
        outermost_ = nullptr;
    for (const auto& entry : fields_)
        tryHost([&] {
            const auto& [tree, name] = entry.second;
            auto* field = dynamic_cast<CChkBxBasedField*>(FindFieldByName(tree, name));
            if (!field)
                return;
            const FieldGuard guard{*field};
            field->normalizeStates();
            if (guard)
                field->refreshAppearanceStates();
        });
}

bool ButtonStatesBatch::postpones(const CChkBxBasedField& field)
{
    if (outermost_)
        outermost_->fields_[&field] = {&field.getTree(), field.getFullName()};
    return outermost_ != nullptr;
}
