#include "forms/xfa/data/description/description.h"
#include "forms/xfa/data/description/references.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "forms/xfa/security/xenc/encrypted_data_node.h"
#include "forms/xfa/template/properties/bindings.h"

namespace {

bool isEncrypted(const XFANodeImpl* data)
{
    return XFAEncryptedDataImpl::isEncryptedDataNode(data);
}

bool isConnectionData(const XFANodeImpl& data)
{
    for (XFANodeImpl* group = data.getParent(); XFADataNodeImpl::of(group);
         group = group->getParent())
        if (group->getName() == "connectionData"_xa)
            return true;
    return false;
}

bool holdsValue(XFANodeImpl& data)
{
    return data.getTag() == XFATag::dataValue ? !data.isNull() : data.hasChildren();
}

XFANodeImpl* dataOf(const XFADataBinding& binding)
{
    return binding.getBoundData() ? binding.getBoundData() : binding.getEncryptedBinding();
}

// The data follows the order of the form.
void moveIntoParent(XFANodeImpl& node, XFANodeImpl& data, XFANodeImpl& parent)
{
    XFANodeImpl* set = node.getParent();
    const bool isUnordered = set && set->getTag() == XFATag::subformSet
        && set->getEnum<XFASubformSetRelation>(XFATag::relation)
            == XFASubformSetRelation::unordered;
    const auto* value = castObject<XFADataValueImpl>(&data);
    if ((data.getParent() != &parent || isUnordered) && parent.getTag() == XFATag::dataGroup
        && !(value && value->isMetadata()) && &data != &parent && !data.isAncestorOf(parent))
        parent.appendChild(data);
}

}

bool IsBoundAsWhole(XFANodeImpl& container)
{
    const XFADataBinding* group
        = container.getTag() == XFATag::exclGroup ? XFADataBinding::of(&container) : nullptr;
    return group && group->hasBinding() && dataOf(*group)->getTag() != XFATag::dataGroup;
}

void XFAFormMerge::bindFormNode(
    XFANodeImpl& node, XFANodeImpl& given, Takes takes, MatchRecord* record)
{
    XFADataBinding& binding = *XFADataBinding::of(&node);
    const XFANode held(&given);
    XFADataNode data = XFADataNodeImpl::of(&given);
    if (!data) {
        binding.setEncryptedBinding(&given);
        return consumeDataNode(given, record);
    }
    if (node.isKindOf(XFAFormChoiceListFieldImpl::classId) && CanBecomeSelection(*data)) {
        data = ConvertDataNodeKind(*data);
        if (record && !record->first.list.empty() && record->first.list.back() == &given)
            record->first.list.back() = data;
    }

    auto* field = castObject<XFAFormFieldImpl>(&node);
    bool isTaken = takes == Takes::formValue
        && (consumesData_ ? !data->isBound() : !field || !field->isValueNull());
    if (data->isPlaceholder()) {
        data->setPlaceholder(false);
        isTaken = true;
    }
    const bool attaches = connection_.isEmpty() || !isConnectionData(*data);
    if (!attaches)
        answered_.insert(&node);
    binding.bindData(data.get(), {XFABindOptions::Direction{isTaken}, attaches});
    consumeDataNode(*data, record);
}

void XFAFormMerge::bindNewData(XFANodeImpl& node, XFANodeImpl* parent, XFAMatch match)
{
    const XFANode data = createBindingData(node, parent, match);
    if (!data)
        return;
    // A reference may find data that the merge hasn't come by, which an empty field mustn't wipe.
    const bool keepsData = holdsValue(*data) && !answered_.contains(&node);
    bindFormNode(node, *data, keepsData ? Takes::dataValue : Takes::formValue);
}

XFANode XFAFormMerge::takeEmptyElement(XFANodeImpl& parent, xqAtom name)
{
    auto* const value = castObject<XFADataValueImpl>(parent.getChildByName(name));
    const bool isEmpty = value && !value->isBound() && value->getXMLElement()
        && !value->getXMLElement()->hasChildNodes();
    return isEmpty ? XFANode(ConvertDataNodeKind(*value).get()) : nullptr;
}

XFANode XFAFormMerge::createDataNamedLike(XFANodeImpl& node, XFANodeImpl* parent)
{
    if (parent && !IsGlobalBindable(node))
        if (XFANode empty = takeEmptyElement(*parent, node.getName()))
            return empty;
    try {
        const XFANode data
            = data_->createNode(IsGlobalBindable(node) ? XFATag::dataValue : XFATag::dataGroup,
                parent, node.getName(), ""_xa, false);
        if (!createsData_)
            data->makeDefault();
        return data;
    } catch (xqExFull& error) {
        // Its name is none in XML: the rest of the form works all the same.
        error.severity = xfaWarning;
        form_.addError(error);
        return nullptr;
    }
}

xqString XFAFormMerge::makeReference(XFANodeImpl& node, XFAMatch match) const
{
    const auto indexed = [](xqString path, std::size_t index) {
        return path.appendChar('[').append(std::to_string(index)).appendChar(']');
    };
    xqString reference;
    if (match != XFAMatch::dataRef) {
        reference = EscapeSOMDots(node.getName());
        reference = consumesData_ ? reference.append("[*]")
                                  : indexed(reference, node.getIndex(XFABy::name));
    } else {
        reference = GetBindRef(node, {}).text;
        if (!consumesData_ && node.getTag() == XFATag::subform && reference.view().ends_with("[*]"))
            reference = indexed(
                reference.substring(0, reference.length() - 3), XFAInstance::of(&node)->getPlace());
    }
    const std::string_view text = reference.view();
    return isScoped_ && !text.empty() && !text.starts_with('!') && !text.starts_with('$')
        ? xqString("$.").append(text)
        : reference;
}

XFANode XFAFormMerge::createBindingData(XFANodeImpl& node, XFANodeImpl* parent, XFAMatch match)
{
    const bool isByName = IsByName(match);
    if (match == XFAMatch::none || (isByName && (!parent || node.getName().isEmpty())))
        return nullptr;
    const xqString reference = match == XFAMatch::dataRef || (isByName && hasDescription_)
        ? makeReference(node, match)
        : xqString();
    if (isEncrypted(parent) && match != XFAMatch::global && !IsAbsoluteDataReference(reference))
        return parent;
    if (isEncrypted(record_.get())
        && (reference.view().starts_with("$record") || reference.view().starts_with("$data.")))
        return record_;

    const std::uint64_t changes = XFATreeImpl::getChangeCount();
    const XFANode data = match == XFAMatch::global ? createGlobalData(node)
        : isByName && !hasDescription_             ? createDataNamedLike(node, parent)
                                                   : resolveDataRef(node, reference, parent);
    if (data && !IsDataMatch(node, *data)) {
        const xqExFull error = MakeXFAError(
            XFAError::wrongDataKind, {reference, node.getName().view(), data->getName().view()});
        if (!form_.hasCompatibilityFlag(XFACompatibilityFlag::patchW3606164))
            throw error;
        if (!messages_.hasMessageId(XFAError::wrongDataKind))
            messages_ = error;
        return nullptr;
    }
    if (data && isMerged_ && data->getParent() && XFATreeImpl::getChangeCount() != changes)
        data->getParent()->notifyPeers(XFANotification::childAdded, data->getName(), data.get());
    return data;
}

XFANode XFAFormMerge::resolveDataRef(XFANodeImpl& node, xqString reference, XFANodeImpl* base)
{
    if (reference.isEmpty() || (!base && !consumesData_ && !IsAbsoluteDataReference(reference)))
        return nullptr;
    if (!base)
        base = record_.get();
    const bool isMultiple = HasMultiNodeStep(reference);
    if (consumesData_ || !isMultiple) {
        Candidates found = findByReference(*base, reference);
        while (isMultiple && !found.list.empty() && found.list.back()->isBound())
            found.list.pop_back();
        if (!found.list.empty())
            return found.list.back();
        XFANodeImpl* design = GetXFATemplateNode(node);
        if (XFANodeImpl* free
            = found.parent && design ? findFreeChild(*design, *found.parent, found.name) : nullptr)
            return free;
    }

    if (const std::size_t predicate
        = std::min(reference.view().find(".["), reference.view().find(".("));
        predicate != std::string_view::npos)
        reference = reference.substring(0, predicate).append("[*]");
    const XFANode data = ResolveDataReference(
        *base, reference, IsGlobalBindable(node), DescribedDataMaker::AsDefaults{!createsData_});
    if (XFADataNodeImpl* plain = XFADataNodeImpl::of(data.get());
        plain && !form_.hasCompatibilityFlag(XFACompatibilityFlag::patchW2393121))
        ClearDataPlaceholders(*plain, XFADepth::shallow);
    return data;
}

XFANode XFAFormMerge::createGlobalData(XFANodeImpl& node)
{
    if (XFANodeImpl* found = findGlobalData(node))
        return found;
    XFANode data;
    if (createsData_ && !isEncrypted(record_.get()))
        data = hasDescription_ ? ResolveDataReference(*record_,
                   xqString("$.").append(EscapeSOMDots(node.getName())), IsGlobalBindable(node))
                               : createDataNamedLike(node, record_.get());
    if (!data)
        data = createDataNamedLike(node, nullptr);
    if (data)
        globals_.emplace(node.getName(), Global{data, !data->getParent()});
    return data;
}

void XFAFormMerge::completeOnceBindings(XFANodeImpl& node, XFANodeImpl* dataParent)
{
    const XFAMatch match = node.isContainer() ? getBindMatch(node) : XFAMatch::none;
    const XFADataBinding* binding = XFADataBinding::of(&node);
    if (match >= XFAMatch::global)
        return;
    const XFAInstance* instance = XFAInstance::of(&node);
    if (match == XFAMatch::once && !(instance && instance->isMadeByLayout)) {
        if (!binding->hasBinding())
            bindNewData(node, dataParent ? dataParent : record_.get(), match);
        else if (dataParent)
            moveIntoParent(node, *dataOf(*binding), *dataParent);
    }
    if (!HasMergedChildren(node) || IsBoundAsWhole(node))
        return;
    const XFANode data = binding && binding->hasBinding() ? dataOf(*binding) : dataParent;
    for (const XFANode& child : node.children().snapshot())
        completeOnceBindings(*child, data.get());
}
