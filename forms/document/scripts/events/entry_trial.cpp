#include "forms/document/scripts/events/entry_trial.h"

#include "forms/document/scripts/events/field_events.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/host/script_engine/brackets.h"
#include "forms/host/script_engine/clock_reads.h"
#include "forms/host/tables/notifications.h"

#include <algorithm>

EntryTrial::EntryTrial(CPDField& entry)
{
    const PDDoc document = entry.getDocument();
    const StScriptContext context{document};
    const std::int32_t clockReads = CountClockReads(context.get());
    FormsNotificationRecord record;
    record.document = document;
    record.field = &entry;
    auto* const list = dynamic_cast<CChoiceBasedField*>(&entry);
    const FormString entered
        = list ? list->getDisplayText(FormString::utf16) : entry.getValueKey(FormString::utf16);
    current_ = this;
    const AtEnd end{[] { current_ = nullptr; }};
    if (list) { // many scripts take the price when the item is picked
        record.value = FormString::plain("").as(FormString::utf16);
        record.change = entered;
        record.selectionStart = chosenByPointer;
        OnFieldValidateChange(&record, nullptr);
    }
    record.value = entered;
    record.selectionStart = 0;
    if (!record.result)
        OnFieldValueWillChange(&record, nullptr);
    if (record.result) // nobody could have entered it
        values.clear();
    isOfItsDay = CountClockReads(context.get()) != clockReads;
}

bool EntryTrial::allowsSetter(std::string_view name)
{
    return !current_ || name == "value";
}

bool EntryTrial::allowsMethod(std::string_view name)
{
    constexpr std::string_view readers[] = {"get", "is", "print", "scan"};
    return !current_ || std::ranges::any_of(readers, [&](std::string_view reader) {
        return name.starts_with(reader);
    });
}
