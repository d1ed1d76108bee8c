/*
 * Defines TerminateXMLEngine() with an empty body, so calling it does nothing.
 */
#include "forms/engine/xml/xml_engine.h"

void TerminateXMLEngine() { }
