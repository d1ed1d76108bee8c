/*
 * Fills a connection's data group from the form before a request, and binds the form to that group
 * once the answer is in it. Both directions run through forEachConnectBinding, which goes down the
 * containers, hands matching connects to a visitor and passes the data found for a subform on to
 * what lies below. takeData picks the data and moveValue binds them. candidates_ and taken_ belong
 * to one walk, so forgetWalk has to run before the next.
 */
#include "forms/xfa/form/merge/connection_data.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/data/description/description.h"
#include "forms/xfa/data/description/references.h"
#include "forms/xfa/data/nodes/data_xml.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/merge/property_bindings.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/template/containers/container.h"

XFANodeImpl* XFAConnectionData::findGroup() const
{
    XFANodeImpl* data = form_->getDataModel();
    XFANodeImpl* all = data ? data->getChildByName("connectionData"_xa) : nullptr;
    return all ? all->getChildByName(InternAtom(connection_)) : nullptr;
}

bool XFAConnectionData::walkConnectBindings(
    XFANodeImpl& node, XFAUsage usage, const Visitor& visitor)
{
    // Only this entry lets an importing walk set properties; the checking walk in
    // importConnectionData passes false itself, as it may change nothing.
    return forEachConnectBinding(node, {usage, visitor, usage == XFAUsage::importOnly}, nullptr);
}

bool XFAConnectionData::forEachConnectBinding(
    XFANodeImpl& node, const Walk& walk, const XFANode& given)
{
    for (const XFANode& child : node.children().snapshot()) {
        auto* container = castObject<XFAContainerImpl>(child.get());
        if (!container || container->getModel() != form_.get())
            continue;
        // Removes the scope record that bindResponseData may set for this child as soon as its
        // subtree is done, also when the walk is stopped or throws.
        const AtEnd dropScope([&] { form_->merge().setScopeRecord(*child, nullptr); });
        // A copy for this child: when a visitor sets it for a subform, the containers below see
        // it, but the siblings don't.
        XFANode context = given;
        if (const XFANode connect = container->getConnect(connection_, walk.usage); connect
            && !walk.visitor({*child, connect->getText(XFATag::ref),
                PeekXFAText(connect, {XFATag::picture}), context}))
            return false;
        if (walk.setsProperties && XFADataBinding::of(container))
            ApplyConnectionBindings(*container, connection_, XFADepth::shallow);
        if (!forEachConnectBinding(*container, walk, context))
            return false;
    }
    return true;
}

XFANode XFAConnectionData::takeData(const Binding& binding)
{
    XFANodeImpl* base = binding.context ? binding.context.get() : findGroup();
    if (!base)
        return nullptr;
    // A reference to one node ignores taken_, so several containers may share its result.
    if (!HasMultiNodeStep(binding.reference)) {
        const std::vector<XFANode> found = ResolveBindingData(*base, binding.reference);
        return found.empty() ? nullptr : found.front();
    }
    // The list is kept reversed, so that the next result is at the back: rows a, b, c stand as c,
    // b, a, and once a is in taken_ the following container gets b.
    const auto [entry, isNew]
        = candidates_.try_emplace({base, std::string(binding.reference.view())});
    std::vector<XFANode>& list = entry->second;
    if (isNew) {
        list = ResolveBindingData(*base, binding.reference);
        std::ranges::reverse(list);
    }
    while (!list.empty() && (list.back()->isBound() || taken_.contains(list.back().get())))
        list.pop_back();
    return list.empty() ? nullptr : list.back();
}

void XFAConnectionData::moveValue(const Binding& binding, XFANodeImpl& data, bool exports)
{
    taken_.emplace(&data, &data);
    // A subform binds nothing itself; its data only become the context in which the references
    // below it start.
    if (binding.container.getTag() == XFATag::subform)
        binding.context = &data;
    else if (XFADataBinding* target = XFADataBinding::of(&binding.container))
        target->bindData(
            &data, {XFABindOptions::Direction{exports}, false, binding.picture, false});
}

bool XFAConnectionData::exportRequestData(const Binding& binding)
{
    XFANode data = takeData(binding);
    // Nothing is there yet, so the reference is followed once more in a way that makes the data.
    // buildConnectionData has made the group before this walk, so findGroup isn't null here.
    if (!data && !binding.reference.isEmpty())
        data = ResolveDataReference(binding.context ? *binding.context : *findGroup(),
            binding.reference, IsGlobalBindable(binding.container));
    if (XFADataNodeImpl* plain = XFADataNodeImpl::of(data.get())) {
        plain->setPlaceholder(false);
        moveValue(binding, *data, true);
    }
    return true;
}

bool XFAConnectionData::bindResponseData(const Binding& binding)
{
    if (const XFANode data = takeData(binding)) {
        moveValue(binding, *data, false);
        form_->merge().setScopeRecord(binding.container, data.get());
    }
    return true;
}

void XFAConnectionData::forgetWalk()
{
    candidates_.clear();
    taken_.clear();
}

void XFAConnectionData::buildConnectionData(const xqString& descriptionName)
{
    const XFADataModel data = form_->getDataModel();
    if (!data)
        ThrowEngineError(EngineError::internal);
    // The group that a failed call has left.
    while (XFANodeImpl* old = findGroup())
        old->remove();
    XFANode all = data->getChildByName("connectionData"_xa);
    if (!all)
        all = data->createNode(XFATag::dataGroup, data.get(), "connectionData"_xa, ""_xa, false);
    const xqAtom name = InternAtom(connection_), wanted = InternAtom(descriptionName);
    const XFADataNode group = XFADataNodeImpl::of(
        data->createNode(XFATag::dataGroup, all.get(), name, ""_xa, false).get());

    // The attribute is compared too, so a description found under another name counts as none and
    // leaves the group empty.
    XFANodeImpl* root = data->findDataDescription(wanted);
    XFADataNodeImpl* description
        = root && GetDescriptionAttribute(root->getXMLNode(), "name"_xa).view() == wanted.view()
        ? XFADataNodeImpl::of(root->getChildByName(name))
        : nullptr;
    if (!description)
        return;
    group->setDescription(*description);
    CreateDescribedChildren(*group);
    forgetWalk();
    walkConnectBindings(*form_, XFAUsage::exportOnly,
        [&](const Binding& binding) { return exportRequestData(binding); });
    ClearDataPlaceholders(*group, XFADepth::deep);
}

void XFAConnectionData::importConnectionData()
{
    // Repeats the choices of bindResponseData without binding, so that both walks pair the same
    // containers and data.
    const Visitor checkResponseTarget = [&](const Binding& binding) {
        const XFANode data = takeData(binding);
        if (data)
            taken_.emplace(data.get(), data);
        if (data && binding.container.getTag() == XFATag::subform)
            binding.context = data;
        return !data || binding.container.checkAncestorPerms();
    };
    forgetWalk();
    if (!forEachConnectBinding(*form_, {XFAUsage::importOnly, checkResponseTarget, false}, nullptr))
        ThrowXFAError(XFAError::notAllowed, {"execute"});
    // Otherwise the data marked by the check would count as taken, and references with several
    // results would give nothing.
    forgetWalk();
    // The references of "bindItems" start here where no container has a part of its own.
    form_->merge().setScopeRecord(*form_, findGroup());
    const AtEnd dropScope([&] { form_->merge().setScopeRecord(*form_, nullptr); });
    walkConnectBindings(*form_, XFAUsage::importOnly,
        [&](const Binding& binding) { return bindResponseData(binding); });
}
