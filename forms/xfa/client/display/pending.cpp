/*
 * Stands in for two setup steps of the display; neither does anything.
 */
#include "forms/xfa/client/display/xfa_display.h"

void piXFADisplay::ensureAccessibilityTagger() { }
void piXFADisplay::registerFieldActions() { }
