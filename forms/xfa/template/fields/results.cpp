/*
 * Writes script results into fields and groups, and tells which nodes a script calculates.
 */
#include "forms/xfa/template/fields/results.h"

#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"

bool IsXFACalculated(XFANodeImpl& node)
{
    return PeekXFAPath(&node, {XFATag::calculate, XFATag::script}) != nullptr;
}

void SetXFAResult(XFANodeImpl& node, const xqString& text)
{
    SetXFARawValue(node, text);
    auto* content = node.getTag() == XFATag::field
        ? castObject<XFAContentImpl>(PeekXFAValueContent(node))
        : nullptr;
    // The refused text has already been written, so an empty value replaces it. Groups have no
    // content here and skip the test.
    if (content && !text.isEmpty() && RefusesXFANumber(*content, text))
        SetXFARawValue(node, {});
}
