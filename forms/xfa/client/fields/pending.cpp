/*
 * Leaves the marks of widgets as they are; clearing does nothing.
 */
#include "forms/xfa/client/fields/field_mirror.h"

void XFAFieldMirror::clearWidgetMarks() { }
