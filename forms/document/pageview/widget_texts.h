#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

class CPDField;
class CWidget;

// What a widget has to say in words, to people at the screen and to those who can't see it.

// Empty when it has none. The pointer shows which group a radio button is in; who can't see has to
// hear the group's question and the button's answer.
CAS::Text BuildWidgetToolTip(CPDField* field, CWidget* widget, bool withGroup = false);

enum class WidgetInfo : std::int32_t {
    name = 0,
    value = 1,
    action = 2, // what pressing it does
};
// False when the annotation is no widget of a field. The text may be empty in any case. With its
// value, the field's accessible object gets the widget's states.
bool GetWidgetInfoText(PDAnnot annotation, WidgetInfo kind, HostText text);

// When the pointer comes and goes.
void UpdateWidgetTooltip(PageView pageView, PDAnnot annotation, bool show);

// For assistive technology; nothing happens on a host without it.
void ReportWidgetAccessibleChange(CPDField* field, PDAnnot annotation); // it has got the focus
