#pragma once

#include <optional>
#include <string>
#include <string_view>

// Text files that spreadsheets and editors write and read.

// The mark of UTF-8, or nothing: only where every character is of ASCII can a text do without it.
std::string_view GetMarkOfTextFile(std::string_view text);
// UTF-8, with its mark where the text needs it.
std::string EncodeTextFile(std::u16string_view text, bool alwaysMarked = false);

// The text as UTF-8, if the bytes are Unicode: UTF-16 behind its mark, or valid UTF-8 with or
// without one. Nothing for an older encoding, which no file names.
std::optional<std::string> DecodeTextFile(std::string_view bytes);
