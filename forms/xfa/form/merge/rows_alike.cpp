#include "forms/xfa/form/merge/rows_alike.h"

#include "forms/xfa/data/nodes/data_value.h"

namespace {

constexpr std::size_t mostRowsAsked = 100;

// The value of that name, if it is the only one.
XFADataValueImpl* getOnlyValue(XFANodeImpl& group, xqAtom name)
{
    return group.getChildByName(name, 1) ? nullptr
                                         : castObject<XFADataValueImpl>(group.getChildByName(name));
}

// What another row has in the place of the value: a row beside its own, or beside one around that.
XFADataValueImpl* findInOtherRows(XFANodeImpl& value)
{
    std::vector<xqAtom> path; // from the row down, the last step first
    XFANodeImpl* parent;
    for (XFANodeImpl* row = value.getParent(); (parent = row->getParent()); row = parent) {
        for (std::size_t i = 0; i < mostRowsAsked; ++i) {
            XFANodeImpl* other = parent->getChildByName(row->getName(), i);
            if (!other)
                break;
            if (other == row)
                continue;
            for (auto step = path.rbegin(); other && step != path.rend(); ++step)
                other = other->getChildByName(*step);
            if (other && other->getChildByName(value.getName()))
                return getOnlyValue(*other, value.getName());
        }
        path.push_back(row->getName());
    }
    return nullptr;
}

}

bool WriteAsInOtherRows(XFANodeImpl& made)
{
    auto* value = castObject<XFADataValueImpl>(&made);
    XFANodeImpl* group = made.getParent();
    if (!value || value->isMetadata() || value->getDescription() || value->hasChildren() || !group
        || group->getTag() != XFATag::dataGroup || getOnlyValue(*group, made.getName()) != value)
        return false;
    const XFADataValueImpl* other = findInOtherRows(made);
    // One of a namespace would need its prefix, too.
    if (!other || !other->isMetadata() || !other->getXMLNode()->getNamespaceURI().isEmpty())
        return false;
    value->setContains("metaData"_xq);
    return true;
}
