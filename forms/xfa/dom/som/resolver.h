#pragma once

#include "forms/xfa/dom/som/steps.h"
#include "forms/xfa/dom/tree/lists.h"

// What an expression leads to: an object, or with a name one of its properties.
struct SOMResult {
    xqObjRef node;
    xqString propertyName;
    std::uint32_t index = 0;
    XFAScriptValue value; // of the property; else the object
};

// Follows SOM expressions. A step that finds nothing is no error; a malformed one raises
// XFAError::malformedExpression.
class SOMResolver {
public:
    // The objects that "#0", "#1" and so on stand for.
    explicit SOMResolver(
        const SOMOptions& options = {}, std::span<const xqObjRef> contextObjects = {})
        : options_(options)
        , contextObjects_(contextObjects)
    {
    }

    // Empty when a step finds nothing.
    std::vector<SOMResult> resolveExpression(XFAObjectImpl& start, const xqString& expression);
    // The trees among them.
    XFATreeList resolve(XFAObjectImpl& start, const xqString& expression);
    // Null for none, XFAError::severalFound for several.
    XFATree resolveOne(XFAObjectImpl& start, const xqString& expression);

private:
    SOMOptions options_;
    std::span<const xqObjRef> contextObjects_;
};
