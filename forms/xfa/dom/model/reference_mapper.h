#pragma once

#include "forms/xfa/dom/node/node.h"

#include <unordered_map>

// Where a form is to go: which version and processors must understand it there, and what its
// references to other files become.
class ReferenceMapper {
public:
    virtual ~ReferenceMapper() = default;
    // May replace the text. The attribute is XFATag::hashText for an element's own text.
    virtual void mapReference(XFANodeImpl& node, XFATag attribute, xqString& text) = 0;

    XFAVersion version = newestXFAVersion;
    XFAAvailability availability = 63;
};

// Asks a mapper once for each text.
class ReferenceMappings {
public:
    explicit ReferenceMappings(ReferenceMapper& mapper)
        : mapper_(mapper)
    {
    }
    const xqString& map(XFANodeImpl& node, XFATag attribute, const xqString& text)
    {
        const auto [entry, isNew] = known_.try_emplace(text, text);
        if (isNew)
            mapper_.mapReference(node, attribute, entry->second);
        return entry->second;
    }

private:
    ReferenceMapper& mapper_;
    std::unordered_map<xqString, xqString> known_;
};
