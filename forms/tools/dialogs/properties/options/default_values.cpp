/*
 * Decides whether a field's value may change along with its default, or is somebody's answer that
 * must stay. The value last given with a default is remembered for each field, and a field that
 * still has it follows the next default too. For other fields the present value decides, and then
 * a search through the form for answers.
 */
#include "forms/tools/dialogs/properties/options/default_values.h"

#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/formats/meant_values.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/util/pdf/pdf_objects.h"

#include <string>
#include <unordered_map>

namespace {

// Nothing for several items, which no tab gives.
std::optional<std::u16string> textOfValue(CPDField& field)
{
    const CosObj value = GetInheritedEntry(field.getDict(), "V"_atom);
    if (IsArray(value))
        return std::nullopt;
    return IsBlankValue(value) ? std::u16string{} : field.getValueKey(FormString::utf16).units();
}

// By the id of the field's first widget, whatever its name becomes.
std::unordered_map<std::uint32_t, std::u16string>& givenValues()
{
    // Never freed, so the table lasts as long as the process and can't be destroyed before its
    // last user.
    static auto& values = *new std::unordered_map<std::uint32_t, std::u16string>;
    return values;
}

// Somebody else than the form itself has given the value.
bool isAnswered(CPDField& field)
{
    return !IsChoiceWithoutDefault(field)
        && !IsBlankValue(GetInheritedEntry(field.getDict(), "V"_atom)) && !HasDefaultValue(field)
        && !(field.getFlags() & flagReadOnly) && !HasCalculation(field.getDict());
}

bool isFilled(CPDFieldTree& tree)
{
    for (std::uint32_t i = 0; i < tree.getTerminalFieldCount(); ++i)
        if (CPDField* field = tree.getTerminalField(i); field && isAnswered(*field))
            return true;
    return false;
}

}

bool DefaultTakers::hasFollowed(CPDField& field)
{
    const CWidget* widget = field.getWidget(0);
    const auto given = givenValues().find(widget ? widget->getWidgetId() : 0);
    // A value of several items gives no text, which equals no remembered one, so such a field
    // doesn't follow.
    return widget && given != givenValues().end() && given->second == textOfValue(field);
}

bool DefaultTakers::follows(CPDField& field)
{
    if (hasFollowed(field))
        return true;
    const CosObj value = GetInheritedEntry(field.getDict(), "V"_atom);
    // Nobody answers where he can't write.
    if (!field.getWidget(0)
        || (!IsBlankValue(value) && !(field.getFlags() & flagReadOnly) && !HasDefaultValue(field)))
        return false;
    // Searched at most once, and only if a field gets this far. The result then holds for the
    // object's life, even while the change goes on filling in values.
    if (!isFilled_)
        isFilled_ = isFilled(field.getTree());
    return !*isFilled_;
}

void DefaultTakers::given(CPDField& field)
{
    const CWidget* widget = field.getWidget(0);
    // With several items nothing is recorded, and an older entry stays.
    if (const auto value = textOfValue(field); widget && value)
        givenValues().insert_or_assign(widget->getWidgetId(), *value);
}
