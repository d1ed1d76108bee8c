#include "pellumo/app/entry_watch.h"

#include "pellumo/api/forms.h"
#include "pellumo/api/zrvk_automation.h"
#include "pellumo/app/form_fields.h"
#include "pellumo/core/tables.h"
#include "pellumo/view/undo.h"
#include "pellumo/view/view.h"

#include <string_view>
#include <utility>

#define PELU_TABLE_TYPE ZRVK_AutomationTable
#define PELU_ENTRIES "pellumo/api/entries/ZRVK_Automation.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo {
namespace {

constexpr FormsNotification fieldValueDidChange{1};

// How the notifications of fields begin.
struct FieldNotice {
    PDDoc document;
    CPDField* field;
};

}

EntryWatch::EntryWatch(std::string field)
    : field_{std::move(field)}
    , outer_{std::exchange(innermost_, this)}
    , listener_{Forms.addNotificationListener(fieldValueDidChange, noteValue, nullptr, this)}
{
}

EntryWatch::~EntryWatch()
{
    Forms.removeNotificationListener(fieldValueDidChange, listener_);
    innermost_ = outer_;
}

void EntryWatch::noteValue(FormsNotificationRecord* record, void* self)
{
    EntryWatch& watch = *static_cast<EntryWatch*>(self);
    CPDField* const field = reinterpret_cast<const FieldNotice*>(record)->field;
    watch.hasTaken |= field && fullNameOf(field) == watch.field_;
}

void EntryWatch::noteAction(std::int32_t, std::int32_t action, PDDoc document, const char* field)
{
    constexpr std::int32_t change = 2;
    constexpr std::string_view form = "xfa[0].form[0].";
    std::string_view name = field;
    if (name.starts_with(form))
        name.remove_prefix(form.size());
    // Of radio buttons, the one that was pressed tells it.
    if (action != change)
        return;
    view::noteLastingEntry(view::findViewDoc(document));
    if (innermost_)
        innermost_->hasTaken
            |= name == innermost_->field_ || name.starts_with(innermost_->field_ + '.');
}

void EntryWatch::recordLiveFields()
{
    TableBuilder<ZRVK_AutomationTable> table{0x90000};
    table.set(ZRVK_Automation.isRecording, [] { return true; });
    table.set(ZRVK_Automation.recordFormAction, noteAction);
}

}
