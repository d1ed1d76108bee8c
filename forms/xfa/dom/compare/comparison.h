#pragma once

#include "forms/xfa/dom/node/node.h"

// Hears of each difference between two trees. The container is the nearest one around it, a path
// leads from there, and a value is the first tree's: empty for what only the second one has.
class CompareListener {
public:
    virtual ~CompareListener() = default;
    virtual void propertyDiffers(
        XFANodeImpl* container, const xqString& path, const xqString& value, std::uint32_t flags)
        = 0;
    virtual void valueDiffers(XFANodeImpl* container, const xqString& value, std::uint32_t flags)
        = 0;
    virtual void nodeUnmatched(XFANodeImpl* container, XFANodeImpl& node, std::uint32_t flags) = 0;
    // One side of a difference in data. It is exact when its node is what differs, and not just an
    // ancestor of that. The text is the XML of the first.
    struct DataSide {
        XFANodeImpl* node = nullptr;
        bool isExact = false;
    };
    virtual void dataDifference(const DataSide& /* first */, const DataSide& /* second */,
        const xqString& /* text */, std::uint32_t /* flags */)
    {
    }
};

// Whether both say the same; a default says what it would if it were written. Either may be null.
bool CompareXFANodes(XFANodeImpl* first, XFANodeImpl* second, CompareListener* listener = nullptr,
    std::uint32_t flags = 0);
// By their XML alone, as packets are.
bool CompareRawXMLContent(XFANodeImpl& first, XFANodeImpl& second, XFANodeImpl* container,
    CompareListener* listener, std::uint32_t flags);

// From the nearest container: "border.edge[1].thickness".
xqString GetRelativePropertyPath(XFANodeImpl* node, std::optional<XFATag> attribute = std::nullopt);
// On one line, and without the namespace of its model.
xqString GetXFANodeXMLText(XFANodeImpl& node);
// The same for XML that means the same; empty for a node that has none.
xqString GetCanonicalXMLText(const XFANodeImpl& node);
// The XML as it stands, without line breaks of its own and with defaults; empty for null.
xqString GetCompactXMLText(xqNodeImpl* xml, bool omitsDeclaration);

// What a node uses that an older version of XFA, or a kind of processor, doesn't have.
struct VersionIssue {
    XFANode node;
    std::optional<XFATag> attribute; // none: the element itself
    XFAEnumValue enumValue = 0;
    XFAVersion version = 0;
    XFAAvailability availability = 0;
    xqAtom feature; // of rich text
    std::uint64_t extra = 0;
};
