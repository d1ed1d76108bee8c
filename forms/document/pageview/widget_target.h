#pragma once

#include "pellumo/api/types.h"

class CPDField;
struct FieldEditHandler;

// What an annotation in a page view stands for. Scripts may delete and rebuild fields at any time:
// what is found here holds until something runs that may start one.
struct WidgetTarget {
    ViewDoc view = nullptr;
    PDDoc document = nullptr;
    CPDField* field = nullptr; // null when the annotation is no widget of a field
    Atom type = Atom::none; // by which the field is handled, whatever its own
    const FieldEditHandler* handler = nullptr; // may be null
};
WidgetTarget FindWidgetTarget(PageView pageView, PDAnnot annotation);

// The same, but without a field where the document's XFA form lays out its own pages: its client
// handles them, not their widgets.
WidgetTarget FindHandledWidgetTarget(PageView pageView, PDAnnot annotation);
