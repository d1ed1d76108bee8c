/*
 * Checks a node, and its subtree if asked, against a target version and an availability mask. It
 * looks first at the node's place under its parent, then at its attributes, then at its children.
 * With a list of issues it goes on to gather them all; without one, the first failure ends it.
 */
#include "forms/xfa/dom/compare/comparison.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/schema/schema.h"

bool XFANodeImpl::validateVersion(
    XFAVersion target, XFAAvailability mask, XFADepth depth, std::vector<VersionIssue>* issues)
{
    bool isValid = true;
    // Answers whether the check goes on.
    const auto report
        = [&](const XFASince& since, std::optional<XFATag> attribute = {}, XFAEnumValue value = 0) {
              isValid = false;
              if (issues)
                  issues->push_back({this, attribute, value, since.version, since.availability});
              return issues != nullptr;
          };

    // A node without a parent, or one that the parent's schema doesn't list, has no version to
    // check here.
    if (const XFAChildRelnInfo* record
        = getParent() ? getParent()->getNodeSchema().findChild(getTag()) : nullptr)
        if ((!requireModel().isVersionSupported(record->since.version, target)
                || !(record->since.availability & mask))
            && !report(record->since))
            return false;

    // Only attributes present in the XML are looked at, so defaults raise no issue.
    for (const xqAttr& xml :
        getXMLElement() ? getXMLElement()->getAttributes() : std::vector<xqAttr>()) {
        const auto tag = xml->isNamespaceDeclaration()
            ? std::nullopt
            : LookupXFATagByName(xml->getLocalName(), XFANameKind::attribute);
        const XFAAttributeInfo* info = tag ? getNodeSchema().findAttribute(*tag) : nullptr;
        if (!info)
            continue;
        // Of a keyword, its own version counts in place of the attribute's.
        const XFAEnum keyword = info->defaultValue->isKindOf(XFAEnumImpl::classId)
            ? castObject<XFAEnumImpl>(getAttribute(*tag).get())
            : nullptr;
        bool goesOn = true;
        // With a target of 4, a keyword since 3 passes even if its attribute is since 5. The
        // attribute's availability counts either way.
        if ((!keyword && info->since.version > target) || !(info->since.availability & mask))
            goesOn = report(info->since, tag);
        else if (keyword
            && (keyword->getSince().version > target || !(keyword->getSince().availability & mask)))
            goesOn = report(keyword->getSince(), tag, keyword->getValue());
        if (!goesOn)
            return false;
    }

    // The child's check stands on the right of &=, so it runs even after a failure and adds its
    // issues.
    for (XFANodeImpl* child = depth == XFADepth::deep ? getFirstChild() : nullptr;
         child && (isValid || issues); child = child->getNextSibling())
        isValid &= child->validateVersion(target, mask, depth, issues);
    return isValid;
}
