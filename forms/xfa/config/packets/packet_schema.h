#pragma once

#include "forms/xfa/config/packets/packet_model.h"
#include "forms/xfa/dom/schema/schema.h"

// A grammar that is all in its rows.
class XFAPacketSchema final : public XFASchema {
public:
    XFAPacketSchema(const XFAPacketKind& kind, std::span<const XFAGrammar::Row> rows)
        : XFASchema(kind.getNamespace())
    {
        addRows(rows);
    }
};
