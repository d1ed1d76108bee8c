/*
 * Loads no device configuration: a call leaves the context unchanged.
 */
#include "forms/xfa/client/loading/form_loading.h"

void LoadXFADeviceConfiguration(piDocumentContext&) { }
