#include "forms/fields/support/accessibility.h"

#include "forms/fields/base/field.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/values/cab.h"
#include "forms/host/values/text.h"
#include "forms/util/strings/form_string.h"
#include "pellumo/api/access.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>

CAS::Text HidePassword(CPDField& field, CAS::Text text)
{
    if (!(field.getFlags() & flagPassword))
        return text;
    CAS::Text hidden;
    hidden.setFromUnicode(std::u16string(text.utf16Length(), u'*'));
    return hidden;
}

void ReportFieldValueToAccessibility(CPDField* field, const FormString& value)
{
    if (value)
        ReportTypedTextToAccessibility(field, value.toText());
}

void ReportTypedTextToAccessibility(CPDField* field, const CAS::Text& text)
{
    constexpr std::int32_t valueEvent = 32774;
    const AccessibleObject object = field ? field->getAccessibleObject() : nullptr;
    if (!object)
        return;
    const std::string bytes = HidePassword(*field, text).utf8();
    AccessibleObjectDesc description;
    description.mask = AccessibleObjectDesc::valueField;
    description.value = bytes.c_str();
    Access.setObjectProperties(object, &description);
    Access.raiseAccessibilityEvent(valueEvent, object);
}

namespace {

struct TextSelection {
    std::int32_t start = 0, end = 0;
    CAS::Cab procedures; // null while no text is edited
};
TextSelection selection; // there is one edit at a time

std::int32_t caretOffset(void*)
{
    return selection.end;
}

std::int32_t numSelections(void*)
{
    return selection.start != selection.end;
}

bool nthSelectionRange(std::int32_t, std::int32_t* range, void*)
{
    std::tie(range[0], range[1]) = std::minmax(selection.start, selection.end);
    return selection.start != selection.end;
}

}

void ReportTextSelectionToAccessibility(std::uint32_t start, std::uint32_t end)
{
    selection.start = static_cast<std::int32_t>(start);
    selection.end = static_cast<std::int32_t>(end);
    if (selection.procedures.handle() || !PeluSupport.isTableAvailable(AccessTable::routines))
        return;
    selection.procedures = CAS::Cab::create();
    const auto add = [&](const char* name, const char* type, HostCallback<void()> procedure) {
        ASExtra.putCabPointer(selection.procedures.handle(), name, type,
            reinterpret_cast<void*>(TableRoutine{procedure}), nullptr);
    };
    add("GetCaretOffsetProc", "AAAGetCaretOffsetProc", hostCallback<caretOffset>());
    add("GetNumSelectionsProc", "AAAGetNumSelectionsProc", hostCallback<numSelections>());
    add("GetNthSelectionRangeProc", "AAAGetNthSelectionRangeProc",
        hostCallback<nthSelectionRange>());
    Access.setTextProcedures(selection.procedures.handle());
}

void ReportTextLeftToAccessibility()
{
    if (!selection.procedures.handle())
        return;
    Access.setTextProcedures(nullptr);
    selection = {};
}
