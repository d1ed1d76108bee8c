#pragma once

#include "pellumo/api/types.h"

class CWidget;

// Performs the widget's action for a trigger; scripts are told of it by the event's name, and with
// `withValue` of the field's value. False when the widget is gone afterwards: whoever goes on with
// a field or a widget after a true answer finds it anew all the same. The widget may be null.
bool RunWidgetTriggerAction(
    ViewDoc view, CWidget* widget, Atom trigger, Atom eventName, bool withValue);

// The widget of the annotation after calls that may have deleted it or its document; null when it
// is gone.
CWidget* FindLiveWidget(ViewDoc view, PDAnnot annotation);

// Tells the person what the host has to say of an error.
void ShowHostErrorMessage(ViewDoc view, std::int32_t error);
