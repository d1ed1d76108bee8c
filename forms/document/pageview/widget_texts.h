#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

class CPDField;
class CWidget;

// What a widget has to say in words, to people at the screen and to those who can't see it.

CAS::Text BuildWidgetToolTip(CPDField* field, CWidget* widget); // empty when it has none

enum class WidgetInfo : std::int32_t {
    name = 0,
    value = 1,
    action = 2, // what pressing it does
};
// False when the annotation is no widget of a field. The text may be empty in any case.
bool GetWidgetInfoText(PDAnnot annotation, WidgetInfo kind, HostText text);

// When the pointer comes and goes.
void UpdateWidgetTooltip(PageView pageView, PDAnnot annotation, bool show);

// For assistive technology; nothing happens on a host without it.
void ReportWidgetAccessibleChange(CPDField* field, PDAnnot annotation); // it has got the focus
