#pragma once

#include "forms/util/strings/form_string.h"

#include <optional>
#include <string>

// The states of check boxes and radio buttons go by names, which are in ASCII, on Japanese hosts in
// the host's encoding; other programs' may be in UTF-8 or PDF's own. What ASCII can't write is kept
// in the field's `Opt` array, and the states then have the numbers of its entries for names.

bool IsHostScriptJapanese();
FormString::Kind HostNameStringKind();

FormString StateText(Atom state); // empty for Atom::none
// What people read in its place: LaTeX writes the octal codes of a text into a name.
FormString ReadableState(const FormString& state);
// Older Firefoxes write the letters of a name with codes of any length, as "#153" for a byte that
// they take for U+0153, and others read "#15" and "3". What comes of a state's name then.
std::string MisspelledState(Atom state);
Atom StateFromText(const FormString& text);
bool IsOffState(CosObj value); // the name "Off"
// Whether the state of a widget that exports this text can have it for its name.
bool CanNameState(const FormString& exportValue);

Atom StateAtomForIndex(std::uint32_t index);
std::optional<std::uint32_t> IndexOfState(Atom state); // nothing for a name that is no number

// The value or default value of a button as text. Kind pdfText leaves it as it is stored.
FormString MakeValueString(CosObj value, FormString::Kind kind);
