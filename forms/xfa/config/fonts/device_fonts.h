#pragma once

#include "forms/engine/fonts/font_item.h"
#include "forms/xfa/config/fonts/font_settings.h"

FontEncodingId MapXDCEncodingToEncodingId(XFACharEncoding encoding);

// In points, by the codes of the font's own encoding; of two for one code the first holds. Nothing
// when the font has none, or an encoding is one that fonts aren't driven in. Raises
// XFAError::invalidCharWidths for an entry without a width.
std::optional<std::vector<xqCodeWidth>> ReadDeviceFontWidths(const XFADeviceFont& font);
