#pragma once

#include "pellumo/api/types.h"

class CPDField;
class CWidget;

// How a widget looks to people who work on the form: its name on a label, a frame, and its place in
// the order of Tab when that is shown. Field and widget are null for an annotation that is no
// field.
void DrawAuthoringBox(PageView pageView, PDAnnot annotation, CPDField* field, CWidget* widget);
