#pragma once

#include "forms/fields/textedit/services/interactive_context.h"
#include "forms/host/resources/ui_string_ids.h"

#include <optional>

// What the menu, the toolbar and the pages do alike with the attributes of the selection.

// Nothing when the selection hasn't the same throughout. Not for the typeface.
std::optional<TextAttributeValue> ReadAttribute(
    PLTSInteractiveContext& context, TextAttributeId id);
// Whether a flag or a kind of line reads as other than 0.
bool IsAttributeOn(PLTSInteractiveContext& context, TextAttributeId id);
bool HasAttributeCode(PLTSInteractiveContext& context, TextAttributeId id, std::int8_t code);
// A flag that can't be read goes off, and such a line on.
void ToggleAttribute(PLTSInteractiveContext& context, TextAttributeId id);

Atom ReadTypeface(PLTSInteractiveContext& context); // Atom::none when there are several
void WriteTypeface(PLTSInteractiveContext& context, Atom typeface); // nothing for Atom::none
std::optional<HostColor> ReadTextColor(PLTSInteractiveContext& context);
void WriteTextColor(PLTSInteractiveContext& context, const HostColor& color); // text needs one

inline constexpr std::uint32_t typefaceListFlags = 0x2F000000;
inline constexpr UIStringId offeredFontSizes[] = {IDS_SIX, IDS_EIGHT, IDS_NINE, IDS_TEN, IDS_TWELVE,
    IDS_FOURTEEN, IDS_EIGHTEEN, IDS_TWENTY, IDS_TWENTYTWO, IDS_TWENTYFOUR, IDS_TWENTYSIX,
    IDS_TWENTYEIGHT, IDS_THIRTYSIX, IDS_FORTYEIGHT, IDS_SEVENTYTWO};
double ReadFontSize(PLTSInteractiveContext& context); // 0 when there are several
CAS::Text FormatFontSize(double size); // empty for 0
// The number that the text begins with, within the sizes that are allowed; 0 for none.
double ParseFontSize(const CAS::Text& text);
