/*
 * Puts off what a button field does with all its states until the outermost batch ends.
 * `postpones` notes the field and whether a widget had its value or default value. The destructor
 * finds the field again by name, clears what no widget has any longer, and then normalizes and
 * refreshes the states.
 */
#include "forms/fields/kinds/check_box/states_batch.h"

#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_calls.h"

#include <utility>

namespace {

bool hasAny(CChkBxBasedField& field, bool (*test)(CChkBxBasedWidget&))
{
    for (std::uint32_t i = 0; i < field.getWidgetCount(); ++i)
        if (CChkBxBasedWidget* widget = field.getButton(i); widget && test(*widget))
            return true;
    return false;
}

}

ButtonStatesBatch::ButtonStatesBatch()
{
    // An inner batch stays empty, as fields are noted with the outermost one.
    if (!outermost_)
        outermost_ = this;
}

ButtonStatesBatch::~ButtonStatesBatch()
{
    // Reset before the loop: the work below may ask `postpones` again, which must answer false now
    // instead of adding to the map that is being walked.
    if (outermost_ == this)
        outermost_ = nullptr;
    for (const auto& entry : fields_)
        tryHost([&] {
            const auto& [tree, name, hadChoice, hadDefault] = entry.second;
            auto* field = dynamic_cast<CChkBxBasedField*>(FindFieldByName(tree, name));
            if (!field)
                return;
            const FieldGuard guard{*field};
            // What was chosen goes with the last widget that has its state.
            if (hadDefault && !hasAny(*field, IsWidgetStateDefaultValue))
                field->CPDField::setDVKey(Cos.getNullObject());
            if (hadChoice && !hasAny(*field, IsWidgetStateCurrentValue))
                field->CPDField::setValue(Cos.getNullObject(), "V"_atom);
            if (!guard)
                return;
            field->normalizeStates();
            if (guard)
                field->refreshAppearanceStates();
        });
}

bool ButtonStatesBatch::postpones(CChkBxBasedField& field)
{
    if (!outermost_)
        return false;
    Waiting& waiting = outermost_->fields_[&field];
    waiting.name = field.getFullName();
    // Only the first call finds no tree and records the choice. Later ones may come when the
    // chosen widget is gone already, and would overwrite the answer with false.
    if (!std::exchange(waiting.tree, &field.getTree())) {
        waiting.hadChoice = hasAny(field, IsWidgetStateCurrentValue);
        waiting.hadDefault = hasAny(field, IsWidgetStateDefaultValue);
    }
    return true;
}
