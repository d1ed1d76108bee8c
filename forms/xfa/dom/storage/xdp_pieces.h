#pragma once

#include "pellumo/api/types.h"

#include <functional>
#include <string>
#include <string_view>
#include <vector>

class XFAAppModelImpl;
class XFANodeImpl;

// Forms as PDF files store them: an XDP in pieces, each in a stream of its own.

// A packet; without a name, what stands before the packets.
struct XDPPiece {
    std::string name;
    std::string xml;
    bool operator==(const XDPPiece&) const = default;
};

// The packets as they stand now; all that aren't hidden, unless some are wanted.
std::vector<XDPPiece> WriteXDPPieces(
    XFAAppModelImpl& appModel, const std::function<bool(XFANodeImpl&)>& isWanted = {});

// A stream for the pieces of a form, or for the whole XDP.
CosObj NewPacketStream(CosDoc document, std::string_view xml);

// The array for the form's `XFA` entry, with the end of the XDP as its last piece. A piece may have
// its stream already.
CosObj NewXFAEntry(CosDoc document, const std::vector<XDPPiece>& pieces, std::string_view end,
    const std::vector<CosObj>& known = {});
