#pragma once

#include "forms/fields/textedit/control/edit_control.h"
#include "pellumo/api/pelu_view.h"

class CPDField;
class CWidget;

// What the handlers of fields that are edited in place share.

// In place of the selection's start, a change that is a choice from a list has one of these.
inline constexpr std::int32_t chosenByKey = 0x10000000;
inline constexpr std::int32_t chosenByPointer = 0x20000000;

// The edit of the widget that is under way; null when there is none.
PeluTextEditCtrl* FindInPlaceEdit(PageView pageView, PDAnnot annotation);

// Draws the edit instead of the widget. False when none is shown in the page view.
bool DrawInPlaceEdit(PageView pageView, PDAnnot annotation, const DeviceRect* update);

// The control counts characters, and listeners and scripts count UTF-16 units. What lies behind the
// text stays behind it.
std::uint32_t UnitIndexOf(std::u16string_view text, std::uint32_t characters);
std::uint32_t CharIndexOfUnit(std::u16string_view text, std::uint32_t units);

// Under the edited text: the widget without any; the null object when it has gone.
CosObj BuildEditBackground(PageView pageView, PDAnnot annotation);

// The context menu of the edit, at a right click.
void ShowInPlaceEditMenu(PDAnnot annotation, PageView pageView, std::int32_t x, std::int32_t y,
    std::int16_t modifiers, std::int16_t clickCount);

// In the direction in which the widget's text runs on the screen.
void SetTextCursor(PDAnnot annotation);

// A host error that stands for a missing language is offered to be mended, once a document. False
// for any other error.
bool OfferMissingLanguage(PageView pageView, std::int32_t error, std::int32_t messageId = 0);

// After an error the edit ends, and the error is raised again. Nothing happens for 0.
void EndEditAfterError(PageView pageView, std::int32_t error);

// For an edit that ends with what the field holds already. Another program may have written that,
// drawn something else, and calculated nothing.
void FollowSameEntry(CWidget& widget);

// Notifies of the text that stands in an edited field. Errors of listeners end with them.
void NotifyTextFieldValue(const PeluTextEditCtrl& edit);
void NotifyTextFieldSelection(
    const PeluTextEditCtrl& edit, std::uint32_t start, std::uint32_t end, HostText text);
