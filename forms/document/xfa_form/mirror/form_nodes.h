#pragma once

#include "forms/xfa/dom/names/nameless_subforms.h"
#include "forms/xfa/dom/node/node.h"
#include "forms/xfa/dom/node/node_ref.h"

#include <string>
#include <unordered_map>
#include <vector>

// The nodes of a form, by their full expressions, as the fields that show them are named. Each name
// would have to be looked for among all fields of its subform.
class XFAFormNodes {
public:
    explicit XFAFormNodes(XFANodeImpl& form) { addChildren(form, ""); }

    // Also one whose expression was that before rows came or went in front of it.
    XFANode find(const std::string& expression) const
    {
        const auto found = byExpression_.find(WithoutNamelessSubforms(expression));
        return found == byExpression_.end() ? nullptr : found->second;
    }
    // Exclusion groups too, and in front of their members.
    const std::vector<XFANode>& getFields() const { return fields_; }
    // Subforms, and what adds and removes them.
    const std::vector<XFANode>& getRows() const { return rows_; }

private:
    void addChildren(XFANodeImpl& parent, const std::string& path)
    {
        for (XFANodeImpl* child : parent.children()) {
            const XFATag tag = child->getTag();
            if (tag == XFATag::instanceManager)
                rows_.emplace_back(child);
            if (!child->isContainer() || tag == XFATag::variables)
                continue;
            const std::string step(EscapeSOMDots(child->getSOMName()).view());
            const XFABy by = step.starts_with('#') ? XFABy::className : XFABy::name;
            const std::string expression
                = path + step + "[" + std::to_string(child->getIndex(by)) + "]";
            if (tag == XFATag::field || tag == XFATag::exclGroup) {
                byExpression_.emplace(WithoutNamelessSubforms(expression), child);
                fields_.emplace_back(child);
            }
            if (tag == XFATag::subform)
                rows_.emplace_back(child);
            if (tag != XFATag::field)
                addChildren(*child, expression + ".");
        }
    }

    std::unordered_map<std::string, XFANode> byExpression_;
    std::vector<XFANode> fields_, rows_;
};
