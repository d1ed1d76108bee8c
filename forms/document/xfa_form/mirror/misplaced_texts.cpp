#include "forms/document/xfa_form/mirror/misplaced_texts.h"

#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/nodes/data_group.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/names/nameless_subforms.h"
#include "forms/xfa/dom/tree/tree.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"

#include <algorithm>
#include <map>

namespace {

// "name" of "form[0].person[1].name[0]".
std::string lastNameOf(std::string_view expression)
{
    const std::size_t before = expression.rfind("].");
    const std::size_t start = before == expression.npos ? 0 : before + 2;
    return std::string(expression.substr(start, expression.rfind('[') - start));
}

}

void XFAMisplacedTexts::noteTyped(const std::string& field, const xqString& text, XFANodeImpl* node)
{
    auto* const data = castObject<XFADataValueImpl>(GetXFABoundData(node));
    if (!data || data->getValue() != text)
        typed_.emplace(lastNameOf(field), text.view());
    // Where the field is called as its group is, the merge may have found the text.
    const std::string name = WithoutNamelessSubforms(field);
    if (const std::string group = name.substr(0, name.rfind("].") + 1);
        lastNameOf(group) == lastNameOf(name))
        lost_.insert(group);
}

void XFAMisplacedTexts::findLostGroups(XFAFormModelImpl& form)
{
    XFADataModelImpl* const data = typed_.empty() ? nullptr : form.getDataModel();
    if (XFANodeImpl* const root = data ? data->getDataRoot() : nullptr)
        findLostGroups(form, *root);
}

// The merge has put a new group beside the text, or into it what fields are bound to.
void XFAMisplacedTexts::findLostGroups(XFAFormModelImpl& form, XFANodeImpl& parent)
{
    std::map<std::string, std::string, std::less<>> texts;
    for (XFANodeImpl* const child : parent.children())
        if (auto* const value = castObject<XFADataValueImpl>(child)) {
            Text text(child->getName().view(), value->getValue().view());
            if (text.second.empty() || !typed_.contains(text))
                continue;
            for (XFANodeImpl* const entry : value->children()) {
                found_.insert(text);
                noteLost(form, *entry);
            }
            texts.insert(std::move(text));
        }
    for (XFANodeImpl* const child : parent.children())
        if (auto* const group = castObject<XFADataGroupImpl>(child)) {
            if (const auto text = texts.find(group->getName().view()); text != texts.end()) {
                found_.insert(*text);
                noteLost(form, *group);
            } else
                findLostGroups(form, *group);
        }
}

// Fields may be bound to its entries, while no part of the form stands for the group itself.
void XFAMisplacedTexts::noteLost(XFAFormModelImpl& form, XFANodeImpl& data)
{
    if (auto* const bound = XFADataNodeImpl::of(&data))
        for (XFANodeImpl* const part : bound->formNodes)
            lost_.insert(
                WithoutNamelessSubforms(std::string(part->getSOMExpression(&form).view())));
    for (XFANodeImpl* const child : data.children())
        noteLost(form, *child);
}

bool XFAMisplacedTexts::isInLostGroup(const std::string& field) const
{
    if (lost_.empty())
        return false;
    const std::string name = WithoutNamelessSubforms(field);
    for (std::size_t end = name.find("]."); end != name.npos; end = name.find("].", end + 1))
        if (lost_.contains(std::string_view(name).substr(0, end + 1)))
            return true;
    return lost_.contains(name);
}

bool XFAMisplacedTexts::hasTextOfOther(XFANodeImpl& node)
{
    auto* const data
        = typed_.empty() ? nullptr : castObject<XFADataValueImpl>(GetXFABoundData(&node));
    if (!data)
        return false;
    Text text(EscapeSOMDots(data->getName()).view(), data->getValue().view());
    return typed_.contains(text) && !(isOfOthers && isOfOthers(node))
        && (found_.insert(std::move(text)), true);
}

bool XFAMisplacedTexts::isFound(const std::string& field, const xqString& text) const
{
    return !found_.empty() && found_.contains(Text(lastNameOf(field), text.view()));
}
