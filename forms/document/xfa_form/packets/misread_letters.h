#pragma once

#include "forms/engine/xml/document.h"

#include <string_view>

// Browsers take each byte of a form's data for a letter, unless all are ASCII, as this program
// writes them: once somebody has filled in one field there, "Köln" is "KÃ¶ln" in all others. Puts
// such texts of the data right, however often that has happened.
void MendMisreadLetters(xqDocumentImpl& form, std::string_view xdp); // which it was parsed from
