#pragma once

#include "forms/host/files/file.h"
#include "forms/util/strings/form_string.h"

#include <array>

// FDF can travel encrypted, inside an FDF that is its envelope. The password is asked for once and
// then remembered until the plug-in is unloaded.

// Empty when the person gives none.
FormString AskEnvelopePassword(PDDoc document);

// A PDF text string; at most 33 bytes of it count. An empty one has the password forgotten.
void RememberEnvelopePassword(std::string_view password);
// Asks for one unless one is remembered. False when the person gives none.
bool EnsureEnvelopePassword(PDDoc document);

using EnvelopeKey = std::array<std::uint8_t, 5>;
EnvelopeKey DeriveEnvelopeKey(); // from the password that is remembered

// Encrypts a file, or decrypts it. The file is open to be read and written. What fails raises a
// host error.
void EncryptFileInPlace(CAS::File& file, const EnvelopeKey& key);
