#pragma once

#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

// The texts that people read, in their language.

// Fills the text. An index that names no text leaves it as it was.
void LoadUIStringByIndex(std::int32_t index, HostText text);
// By the name under which the resources hold it, out of whatever resources are current.
void LoadUIStringByKey(const char* key, HostText text);
// The same out of the plug-in's resources.
void LoadUIStringGuarded(const char* key, HostText text);
// In the encoding of the user interface, cut to fit. Null for an empty string or none.
char* LoadUIStringToBuffer(std::int32_t index, char* buffer, std::uint16_t size);

// The user-interface string of that number. No text for a number below 1 or when the host fails.
CAS::Text MakeUIStringText(std::int32_t id);
CAS::Text MakeUIStringTextByKey(const std::string& key); // as LoadUIStringGuarded finds it
