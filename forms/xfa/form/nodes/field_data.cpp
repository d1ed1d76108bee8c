/*
 * Answers questions about a field's value by comparing what the form holds with its bound data and
 * its template. Nothing is changed here.
 */
#include "forms/xfa/form/nodes/field_data.h"

#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/model/model.h"
#include "forms/xfa/dom/protos/protoable_node.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/security/dsig/dom_signature.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/fields/typed_values.h"

#include <algorithm>

bool HasXFAFieldData(XFANodeImpl& field)
{
    const auto hasBinding = [](XFANodeImpl* each) {
        const XFADataBinding* const binding = XFADataBinding::of(each);
        return binding && binding->hasBinding();
    };
    // A group asks its members and a button its parent group, so either finds the data wherever it
    // is bound.
    auto* const group = castObject<XFAExclGroupImpl>(&field);
    return hasBinding(&field)
        || (group
                ? std::ranges::any_of(group->getMembers(),
                    [&](const XFAField& member) { return hasBinding(member.get()); })
                : castObject<XFAExclGroupImpl>(field.getParent()) && hasBinding(field.getParent()));
}

bool HasXFAShortData(XFANodeImpl& field, const xqString& value)
{
    auto* const data = castObject<XFADataValueImpl>(GetXFABoundData(&field));
    // Without data, or for an empty value, this compares the value with itself, which has to end
    // the test before data is dereferenced.
    const xqString stored = data && !value.isEmpty() ? data->getValue() : value;
    return !IsSameXFAValue(field, value, stored)
        && data->parseWithPicture(data->formatWithPicture(value)) == stored
        && !HasDSigSignatureElement(*data->requireModel().getXMLNode());
}

bool IsXFAFieldUnfilled(XFANodeImpl& node)
{
    const xqString value = GetXFARawValueText(node);
    auto* const design = castObject<XFAProtoableNodeImpl>(&node);
    // Typing exactly the template's text still counts as unfilled.
    return value.isEmpty()
        || (design && design->getProto() && GetXFARawValueText(*design->getProto()) == value);
}
