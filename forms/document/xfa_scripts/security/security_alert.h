#pragma once

#include "forms/host/values/text.h"

#include <cstdint>

// Tells the person how signing, clearing, encrypting or decrypting went. The codes are those of
// user-interface strings; the icon is one of the plug-in's images, or null. True when he presses
// OK.
bool ShowSecurityInfoAlert(
    std::uint32_t titleCode, std::uint32_t messageCode, const char* iconName);
bool ShowSecurityInfoAlert(std::uint32_t titleCode, const CAS::Text& message, const char* iconName);
