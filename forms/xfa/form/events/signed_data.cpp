/*
 * Works out what a signature covers in terms of the form: which fields, which data values, and
 * which of those can't be seen on the pages. FindSignedData first decides whether the signature
 * covers enough, by the manifests of the "signData" actions that make it or, without any, by at
 * least one field. Only then does it collect the values and, where some fields are left out, the
 * names of those that are covered. FindDataToSign collects the values alone, for nodes that are
 * yet to be signed.
 */
#include "forms/xfa/form/events/signed_data.h"

#include "forms/util/screen/name_notes.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/events/security_dispatchers.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/template/containers/container.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/queries/display_state.h"

#include <algorithm>
#include <unordered_set>

namespace {

// The fields whose data is signed. A group stands for its fields when all of them are.
class SignedFields {
public:
    SignedFields(XFANodeImpl& root, const SignedNodes& nodes)
        : nodes_(nodes)
        , total_(add(root))
    {
        // A form can show its data by scripts alone.
        if (const XFADataNodeImpl* data = GetXFABoundData(&root); data && total_.fields == 0)
            total_ = addField(root, *data);
    }

    // Also true where nothing was counted, as both numbers are 0 then.
    bool areAll() const { return total_.signed_ == total_.fields; }
    const std::vector<XFANodeImpl*>& get() const { return found_; }

private:
    struct Count {
        std::size_t fields = 0;
        std::size_t signed_ = 0;
    };

    // Goes through the containers depth first, adding signed fields to found_ and returning the
    // counts for the group above. An exclusion group with data counts as one field; without data,
    // its members are counted instead.
    Count add(XFANodeImpl& node)
    {
        const XFATag tag = node.getTag();
        const XFADataNodeImpl* data = GetXFABoundData(&node);
        if (tag == XFATag::field || (tag == XFATag::exclGroup && data))
            return data && holdsData(node) ? addField(node, *data) : Count{};
        const std::size_t before = found_.size();
        Count count;
        for (XFANodeImpl* child : node.children()) {
            if (!child->isContainer())
                continue;
            const Count inside = add(*child);
            count.fields += inside.fields;
            count.signed_ += inside.signed_;
        }
        // Replaces the entries made inside by the group itself. With 3 entries before and 2 signed
        // fields in a group of 2, found_ grows to 5, is cut to 3 and ends at 4. A group without a
        // name can't stand for its fields, so they stay listed.
        if (count.fields > 0 && count.signed_ == count.fields && !node.getName().isEmpty()) {
            found_.resize(before);
            found_.push_back(&node);
        }
        return count;
    }

    Count addField(XFANodeImpl& node, const XFADataNodeImpl& data)
    {
        const xqNodeImpl* xml = data.getXMLNode();
        // Data that isn't saved counts neither as a field nor as signed, so it can't keep a form
        // from being signed as a whole.
        if (!xml || !IsSaved(*xml))
            return {};
        const bool isSigned = nodes_.covers(*xml);
        if (isSigned)
            found_.push_back(&node);
        return {1, isSigned};
    }

    static bool holdsData(XFANodeImpl& node)
    {
        const XFATag widget = GetXFATag(PeekXFAWidget(node));
        return widget != XFATag::button && widget != XFATag::signature;
    }

    // The order of these members matters: total_ is initialized by add(), which reads nodes_ and
    // fills found_.
    const SignedNodes& nodes_;
    std::vector<XFANodeImpl*> found_;
    Count total_;
};

void collectSignedValues(
    XFADataNodeImpl& data, const SignedNodes& nodes, std::vector<XFANode>& values)
{
    if (data.getTag() == XFATag::dataValue && data.getXMLNode() && nodes.covers(*data.getXMLNode()))
        values.emplace_back(&data);
    for (XFANodeImpl* child : data.children())
        if (XFADataNodeImpl* const inner = XFADataNodeImpl::of(child))
            collectSignedValues(*inner, nodes, values);
}

// What can be seen on the pages: the data of fields, with all that is in it.
void collectShownData(
    XFANodeImpl& node, XFAPresence ofParent, std::unordered_set<const XFANodeImpl*>& shown)
{
    auto* const container = castObject<XFAContainerImpl>(&node);
    // Ends the walk here, so whatever lies in a container that isn't shown is left out with it.
    // That's why the children below can be given a visible parent.
    if (!container || container->getEffectivePresence(ofParent) != XFAPresence::visible
        || GetPrintRelevance(&node) == XFAPrintRelevance::printedOnly)
        return;
    if (const XFANodeImpl* data = GetXFABoundData(&node);
        data && (node.getTag() == XFATag::field || node.getTag() == XFATag::exclGroup))
        shown.insert(data);
    for (XFANodeImpl* child : node.children())
        collectShownData(*child, XFAPresence::visible, shown);
}

// Also those beside the record of the form, which its fields may show as well.
void findSignedValues(XFANodeImpl& formRoot, const SignedNodes& nodes, XFASignedData& found)
{
    XFADataNodeImpl* data = GetXFABoundData(&formRoot);
    if (!data)
        return;
    // Climbs from the form's record to the outermost data node, so that values in other records
    // are found too.
    while (XFADataNodeImpl* const outer = XFADataNodeImpl::of(data->getParent()))
        data = outer;
    collectSignedValues(*data, nodes, found.values);
    std::unordered_set<const XFANodeImpl*> shown;
    collectShownData(formRoot, XFAPresence::visible, shown);
    std::ranges::copy_if(found.values, std::back_inserter(found.hidden), [&](const XFANode& value) {
        // A value is hidden when neither it nor any node above it is shown. A value nested in the
        // data of a visible field is thus seen through that field.
        const XFANodeImpl* node = value.get();
        while (node && !shown.contains(node))
            node = node->getParent();
        return !node;
    });
}

// What each "signData" that makes the signature has it cover.
void collectPurposes(
    XFANodeImpl& node, const xqString& signatureId, std::vector<std::vector<XFANode>>& purposes)
{
    const auto add = [&](XFANodeImpl& element) {
        if (element.getTag() != XFATag::signData)
            return;
        // Made only to read the action's operation, target and manifest; nothing is signed by it.
        const auto dispatcher = makeRef<SignDispatcher>(node, "$"_xq, XFAEventId{}, element);
        if (dispatcher->getOperation() != XFASignOperation::sign
            || dispatcher->getTargetText() != signatureId)
            return;
        try {
            if (auto named = dispatcher->collectManifestNodes())
                purposes.push_back(std::move(*named));
        } catch (const xqExFull&) {
            // The empty entry can't be fulfilled, but it keeps the list from being empty.
            // Otherwise the signature would be judged by the looser rule for forms that don't say
            // what it's for.
            purposes.emplace_back(); // what was to be signed isn't there any more
        }
    };
    for (const XFANode& child : node.children().snapshot()) {
        if (child->isContainer()) {
            // Actions are looked for in the events of each container, and also among the children
            // of a "submit", which can hold a "signData" of its own.
            collectPurposes(*child, signatureId, purposes);
        } else if (const XFANode action
            = GetXFATag(child) == XFATag::event ? child->peekOneOfChild() : nullptr) {
            add(*action);
            if (action->getTag() == XFATag::submit)
                for (const XFANode& each : action->children().snapshot())
                    add(*each);
        }
    }
}

}

XFASignedData FindSignedData(
    XFAFormModelImpl& form, const xqString& signatureId, const SignedNodes& nodes)
{
    const XFANode root = form.getFormRoot();
    if (!root)
        return {};
    std::vector<std::vector<XFANode>> purposes;
    if (!signatureId.isEmpty())
        collectPurposes(*root, signatureId, purposes);
    const auto purpose = std::ranges::find_if(purposes, [&](const std::vector<XFANode>& named) {
        // An empty list has to be ruled out first, as all_of is true for it.
        return !named.empty() && std::ranges::all_of(named, [&](const XFANode& node) {
            return nodes.covers(*node->getXMLNode());
        });
    });
    const SignedFields fields(*root, nodes);
    // One manifest that is covered in full is enough, even when there are several. Signed fields
    // can't make up for manifests of which none is covered.
    if (purposes.empty() ? fields.get().empty() : purpose == purposes.end())
        return {nodes.hasRemade() ? XFASignedData::unclear : XFASignedData::others};
    XFASignedData found;
    findSignedValues(*root, nodes, found);
    // The extent keeps its initial value here, and no names are needed.
    if (fields.areAll())
        return found;
    std::vector<xqString> names;
    for (XFANodeImpl* field : fields.get())
        names.push_back(field->getSOMExpression(root.get(), true));
    // Here there is a purpose to name: without manifests, a signature that covers no field has
    // been turned away above.
    if (names.empty()) // the form has data signed that no field shows
        for (const XFANode& node : *purpose)
            names.push_back(node->getName());
    constexpr std::size_t mostNamed = 20;
    found.extent = XFASignedData::some;
    found.names = xqString(ListInSentence(
        names.size(), mostNamed, [&](std::size_t i) { return std::string(names[i].view()); }));
    return found;
}

XFASignedData FindDataToSign(XFAFormModelImpl& form, std::span<const XFANode> nodes)
{
    SignedNodes signedNodes;
    // Nodes without XML add nothing to the set.
    for (const XFANode& node : nodes)
        if (node->getXMLNode())
            signedNodes.add(NodeSet(node->getXMLNode()));
    XFASignedData found;
    if (const XFANode root = form.getFormRoot())
        findSignedValues(*root, signedNodes, found);
    return found;
}
