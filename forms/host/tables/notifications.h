#pragma once

#include "forms/util/strings/form_string.h"
#include "pellumo/api/types.h"

#include <cstddef>
#include <cstdint>

class CAgg;
class CPDField;
class CWidget;

// What the forms layer tells other code. Each is also sent to the whole host, by the name
// "Pform:Server Notification:" and its own.
enum class FormsNotification : std::int32_t {
    FieldValueWillChange = 0,
    FieldValueDidChange = 1,
    PeluFormWasCreated = 2,
    FieldWasAdded = 3,
    FieldWillBeRemoved = 4,
    FieldChangedType = 5,
    FieldValidateChange = 6,
    FieldWillGenerateDisplay = 7,
    FDFWillImport = 8,
    FDFWillImportHaveDoc = 9,
    FDFWillExport = 10,
    XFDFWillImport = 11,
    TextFieldSelectionDidChange = 12,
    FieldAttributeDidChange = 13,
    TextFieldValueDidChange = 14,
    DynamicDocWillRender = 15,
    DynamicDocDidRender = 16,
    ContextSelectionDidChange = 17,
};
inline constexpr std::int32_t formsNotificationCount = 18;

// What comes with every notification; other plug-ins read it too. The numbers in brackets name the
// notifications that use a field, where not all do. Its owner is whoever broadcasts.
struct FormsNotificationRecord {
    PDDoc document = nullptr;
    CPDField* field = nullptr; // null when the whole document is meant
    CWidget* widget = nullptr; // [3, 4, 13, and 12, 14 where it is known]
    // UTF-16; a listener may replace it. The proposed value [0], the new value [1], the value to
    // display [7], the text before the change [6].
    FormString value;
    FormString change; // UTF-16; what is put in place of the selection; replaceable [6]
    FormString fullChange; // the change before it was cut to fit into a full field [6]
    std::uint16_t fieldIsFull = 0; // [6]
    // [6, 12, 14]. For a choice from a list the start is 0x10000000 (by key) or 0x20000000 (by
    // mouse).
    std::int32_t selectionStart = 0;
    std::int32_t selectionEnd = 0;
    // Nonzero refuses the change [0, 6]. Starts at 1, and a listener may clear it [8, 9, 11].
    std::uint32_t result = 0;
    CosDoc dataDocument
        = nullptr; // what is imported or exported; listeners of 10 may set it [8 to 11]
    std::uint64_t atom = 0; // the changed entry [13], the type of the field [6, 12, 14]
    std::uint32_t exportFlags = 0; // [10]
    const char16_t* text = nullptr; // the field's text [12, 14]
    std::uint32_t textLength = 0; // in bytes
    std::int32_t caret = 0; // [12, 14]
    PageView pageView = nullptr; // [12, 14]
    CosObj annotation = nullptr; // the widget's dictionary [3, 4, 12, 13, 14]
    CAgg* richChange = nullptr; // [6]
    CAgg* fullRichChange = nullptr; // [6]
    CAgg* richValue = nullptr; // the spans of a rich text; a listener may edit them [0, 1, 6, 7]
    std::uint16_t changed = 0; // a listener says that it replaced or edited something [0, 6, 7]
};
static_assert(sizeof(FormsNotificationRecord) == 152);
static_assert(offsetof(FormsNotificationRecord, value) == 24);
static_assert(offsetof(FormsNotificationRecord, selectionStart) == 52);
static_assert(offsetof(FormsNotificationRecord, result) == 60);
static_assert(offsetof(FormsNotificationRecord, dataDocument) == 64);
static_assert(offsetof(FormsNotificationRecord, atom) == 72);
static_assert(offsetof(FormsNotificationRecord, text) == 88);
static_assert(offsetof(FormsNotificationRecord, caret) == 100);
static_assert(offsetof(FormsNotificationRecord, pageView) == 104);
static_assert(offsetof(FormsNotificationRecord, annotation) == 112);
static_assert(offsetof(FormsNotificationRecord, richChange) == 120);
static_assert(offsetof(FormsNotificationRecord, richValue) == 136);
static_assert(offsetof(FormsNotificationRecord, changed) == 144);

// Both are callbacks (makeCallback) and may be null. A listener that raises a host error ends the
// broadcast; it and those before it then get the error call.
using FormsNotifyRoutine = void (*)(FormsNotificationRecord* record, void* clientData);
using FormsErrorRoutine
    = void (*)(std::int32_t code, FormsNotificationRecord* record, void* clientData);

// Listeners are called in the order of their registration. They may come and go at any time, also
// during a broadcast: one that is gone is not called any more, a new one hears of the next.
// The id to remove the listener with; 0xFFFFFFFF when there is no such notification or the server
// does not run.
std::uint32_t AddFormsNotificationListener(FormsNotification notification,
    FormsNotifyRoutine notify, FormsErrorRoutine error = nullptr, void* clientData = nullptr);

// Raises a bad-parameter error when there is no such listener.
void RemoveFormsNotificationListener(FormsNotification notification, std::uint32_t listenerId);

// Raises the error that a listener raised.
void BroadcastFormsNotification(FormsNotification notification, FormsNotificationRecord& record);

// Tells the host only.
void SendFormsHostNotification(FormsNotification notification);

// The server runs from the export of the plug-in's tables until it is unloaded.
void CreateNotificationSlots();
void DestroyNotificationSlots();
