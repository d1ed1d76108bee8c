#pragma once

#include "pellumo/api/pelu_view.h"

#include <optional>
#include <vector>

class CPDField;

// How the widgets of one type of field react to drawing, pointer, keys and focus. The widget
// annotation handler calls what is there, `getType` always is; points are in device units of the
// page view. Any of these may run scripts, which may delete the field, its widget or the document.
struct FieldEditHandler {
    bool tracksPress = false; // shows a pressed look while the button is held
    Atom (*getType)() = nullptr;
    // Whether the widget was drawn; its normal appearance is due otherwise.
    bool (*draw)(PDAnnot, PageView, bool focused, const DeviceRect* update) = nullptr;
    bool (*keyDown)(PDAnnot, PageView, std::uint16_t key, std::int16_t modifiers) = nullptr;
    bool (*focusChanged)(PDAnnot, PageView, bool gained) = nullptr;
    void (*mouseDown)(PDAnnot, PageView, std::int32_t x, std::int32_t y, std::int16_t modifiers,
        std::int16_t clickCount)
        = nullptr;
    void (*rightClick)(PDAnnot, PageView, std::int32_t x, std::int32_t y, std::int16_t modifiers,
        std::int16_t clickCount)
        = nullptr;
    bool (*adjustCursor)(PDAnnot, PageView, std::int32_t x, std::int32_t y) = nullptr;
    bool (*isFocused)(PDAnnot, PageView) = nullptr; // null: as the page view says
    void (*activate)(PDAnnot, PageView) = nullptr; // from the keyboard
    void (*beginEdit)(PDAnnot, PageView, const FocusRecord*) = nullptr;
    void (*reactivate)(PDAnnot, PageView, const FocusRecord*)
        = nullptr; // its window is active again
};

// The handler must live on. It replaces an earlier one of its type.
void RegisterFieldEditHandler(const FieldEditHandler& handler);
const FieldEditHandler* FindFieldEditHandler(Atom fieldType); // null when no field has that type

// The handler may be null in both.
bool IsWidgetFocused(const FieldEditHandler* handler, PDAnnot annotation, PageView pageView);
void InvokeBeginEdit(const FieldEditHandler* handler, PDAnnot annotation, PageView pageView,
    const FocusRecord* focus);

// Registers the handlers of all types, at the plug-in's start.
void RegisterFieldEditHandlers();

// Whether an XFA form shows the field as an edit of a date or time. Whatever its type, such a field
// is handled as a "ComboBox".
bool IsDateTimeField(CPDField* field);

// Whether a press on the list box that is being edited there would select anything else than now.
// True when none is.
bool ListBoxClickWouldChangeSelection(PageView pageView, std::int32_t x, std::int32_t y);

// The rows that are selected in the list box while it is being edited; nothing when it isn't.
std::optional<std::vector<std::uint32_t>> FindListBoxEditSelection(PDAnnot annotation);

// What is selected in the list box that is being edited becomes its value, and the edit goes on.
void CommitListBoxEdit(ViewDoc view);

// Lets go of the list box that is being edited in a document, if any, and of what is selected
// there.
void EndListBoxEdit(ViewDoc view);

// Gives a combo box the focus and edits it, unless both are so already or the document is closing.
void BeginComboEditing(ViewDoc view, PDAnnot annotation);

// Whether the widget of a text field shows its value as a barcode, which nobody types.
bool IsPaperBarcodeTextField(CPDField* field, PDAnnot annotation);
