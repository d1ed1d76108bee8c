#pragma once

#include "pellumo/api/core_tool.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/uitcore.h"

#include <cstdint>

// The host's user interface without pixels: what stands behind the PeluViewUserInterface, CoreTool
// and UITCORE tables and is no drawing.

namespace pellumo::ui {

// Preference tables: sections of values, each a cabinet.
void setPrefTable(const char* table, const char* section, HostCab values);
void commitPrefTable(const char* table);
void setStringPref(const char* section, const char* key, char* value);

// Routines that run once, later, and changes that others are told of.
void deferCall(void (*routine)(void*), void* clientData);
void cancelDeferredCall(void (*routine)(void*), void* clientData);
void publishDataChange(Atom channel, const char* name, const char* section, bool flag);
void subscribeDataChange(
    Atom channel, const char* name, DataChangeReceiver receiver, bool flag, void* clientData);
void unsubscribeDataChange(
    Atom channel, const char* name, DataChangeReceiver receiver, void* clientData);

// Resources of the plug-in's bundle.
const ResourceContext* getResourceContext();
void setResourceContext(const ResourceContext* context);
bool loadLocalizedString(const ResourceContext* context, const char* key, HostText text);
void* loadResourceData(
    const ResourceContext* context, std::uint32_t type, std::int32_t id, std::int32_t* length);
void getStringById(std::int32_t id, HostText text);

// Form-edit mode.
bool getFormEditMode(ViewDoc document, std::uint16_t* mode);
void setFormEditMode(ViewDoc document, std::uint16_t mode);
void leaveFormEditMode(ViewDoc document);

}
