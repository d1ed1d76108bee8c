#pragma once

#include "forms/util/strings/form_string.h"

#include <span>
#include <string>
#include <vector>

// Texts of the document into scripts and out of them. Nothing in a text can end its literal.

// Between double quotes.
std::u16string QuoteForScript(std::u16string_view text);
// "a", "b"
std::u16string QuoteFieldNames(std::span<const FormString> names);

// What the string literals say that stand between the text's start and the first closing
// parenthesis or bracket outside of them. One that is cut off is left out.
std::vector<FormString> ReadScriptStrings(std::u16string_view script);
