#pragma once

#include "pellumo/api/types.h"

class CWidget;

// The widget that was made for an annotation last; null when none is there.
CWidget* FindWidgetOfAnnot(PDAnnot annotation);
