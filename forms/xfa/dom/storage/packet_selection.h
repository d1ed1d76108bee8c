#pragma once

#include "forms/engine/base/atoms.h"
#include "forms/engine/base/xq_string.h"

#include <optional>
#include <vector>

// Which packets go into an XDP.

// No list stands for "datasets" and "pdf", an empty one for nothing. Or "*" for all, or "-" and
// those to leave out.
using XDPPacketNames = std::optional<std::vector<xqString>>;

struct XDPExportOptions {
    XDPPacketNames packetNames;
    xqString href; // with one, a "pdf" packet names the document instead of holding it
};

// With `isExplicit`, neither "*" nor a missing list counts.
bool IsXDPPacketSelected(const XDPPacketNames& names, xqAtom packet, bool isExplicit);
