#pragma once

#include "forms/engine/base/atoms.h"
#include "forms/engine/base/xq_string.h"

#include <vector>

// Which packets go into an XDP.
struct XDPExportOptions { // also: XDPPacketSelection
    // Or "*" for all, or "-" and those to leave out.
    std::vector<xqString> packetNames;
    xqString href; // with one, a "pdf" packet names the document instead of holding it
};

// With `isExplicit`, "*" doesn't count. also: PacketListContains
bool IsXDPPacketSelected(const std::vector<xqString>& names, xqAtom packet, bool isExplicit);
// The converter's name; empty where the text stays UTF-8.
xqString NormaliseXDPEncodingName(const xqString& name);
