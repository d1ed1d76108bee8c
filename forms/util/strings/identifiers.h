#pragma once

#include "forms/host/values/text.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

CAS::Text BytesToHexText(std::span<const std::uint8_t> bytes); // two capital digits a byte
CAS::Text NewUniqueIdText(); // 32 hexadecimal digits that nobody had before
CAS::Text GetPrimaryMACAddressText(); // of this computer; zeros when there is none

// What to tell the user when a server answers so; no text for other codes.
CAS::Text HTTPStatusText(std::int32_t status);

// The server's name and port as users know them, without a user or a password. False, and the text
// as it was, when the URL names no server.
bool GetServerNameFromURL(std::string_view url, CAS::Text& name);
CAS::Text GetHostDisplayName(std::string_view host);

// Replaces an "smb://" URL by the path where the share is mounted. False, and the text as it was,
// for any other text and for a share that can't be had.
bool ConvertSMBURLToPath(CAS::Text& text);

// UTF-16 behind a byte-order mark.
CAS::Text TextFromMarkedUTF16(std::string_view bytes);
