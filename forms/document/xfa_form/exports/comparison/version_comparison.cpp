/*
 * Pairs the packets of two XFA forms by name and order and compares each pair, either to learn
 * whether the forms are the same or to list what differs. The constructor picks the models: those
 * of open forms, or stored ones when no cabinet is given. compare() then runs one or two passes
 * over the entries of both models. With a cabinet a pass goes through everything, with this object
 * as the listener; without one it stops at the first difference.
 */
#include "forms/document/xfa_form/exports/comparison/version_comparison.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/xfa/security/xml/xml_serializer.h"
#include "pellumo/api/pd_model.h"

namespace {

constexpr std::string_view designPackets[] = {"template", "config", "sourceSet", "connectionSet",
    "stylesheet", "localeSet", "dataDescription"};

// The XML of the annotations that an XFDF packet brings, without the values beside them.
xqString annotationsOf(const XFANodeImpl& packet)
{
    std::string text;
    for (xqNodeImpl* child = packet.getXMLNode() ? packet.getXMLNode()->getFirstChild() : nullptr;
         child; child = child->getNextSibling())
        if (child->isElement() && child->getLocalName() == "annots"_xa)
            text += XMLSerializer(child).serializeToBuffer(CanonicalMethod::exclusive);
    return xqString(text);
}

}

piCompareXFAVersions::piCompareXFAVersions(
    piDocumentContext& first, piDocumentContext& second, Packets packets, HostCab outDifferences)
    : first_(first)
    , second_(second)
    , packets_(packets)
    , differences_(outDifferences ? CAS::Cab::borrow(outDifferences) : CAS::Cab{})
{
    // The first form decides for both. If it is open and the second isn't, secondModel_ stays null
    // and compare() returns false. With a cabinet and no open first form, neither model is set.
    if (first.getAppModel()) {
        firstModel_ = first.getAppModel();
        secondModel_ = second.getAppModel();
    } else if (!outDifferences) {
        firstModel_ = loadStoredXFA(first);
        secondModel_ = loadStoredXFA(second);
    }
}

XFAAppModel piCompareXFAVersions::loadStoredXFA(piDocumentContext& form)
{
    piCosDocument stored(PDModel.getCosDoc(form.getDocument()));
    // A failed load may leave some models behind, so they are reset before the application model
    // is taken.
    if (!stored.loadPackets())
        stored.resetModels();
    return stored.getAppModel();
}

piCompareXFAVersions::Entries piCompareXFAVersions::collectEntries(XFAAppModelImpl& model) const
{
    Entries entries;
    std::map<std::string, std::size_t> counts;
    const auto add = [&](XFANodeImpl& node) {
        const std::string name(node.getName().view());
        // Two packets named "a" get the keys {"a", 0} and {"a", 1}. The second is therefore
        // compared with the second of the other form, and reported as created or deleted if there
        // is none.
        entries[{name, counts[name]++}] = &node;
    };
    for (XFANodeImpl* packet : model.children()) {
        // The packet for executing events is skipped, as are packets without a name, which
        // couldn't be paired.
        if (packet == first_.execEventPacket.get() || packet->getName().isEmpty())
            continue;
        // The data description is entered on its own beside its packet, so that a comparison of
        // the design can take it without the values in datasets.
        if (packet->getName() == "datasets"_xa)
            for (XFANodeImpl* group : packet->children())
                if (group->getTag() == XFATag::dataGroup
                    && group->getName() == "dataDescription"_xa)
                    add(*group);
        add(*packet);
    }
    return entries;
}

bool piCompareXFAVersions::isPacketInPass(Pass pass, std::string_view name) const
{
    const bool isForm = name == "form";
    // A packet is out if the pass is the one that excludes it: "form" in allButForm, any other in
    // formAlone. In Pass::all both kinds are in. The design comparison leaves "form" out, as it
    // isn't in designPackets.
    return pass != (isForm ? Pass::allButForm : Pass::formAlone) && name != "xmpmeta"
        && (packets_ == Packets::all || std::ranges::count(designPackets, name) > 0);
}

bool piCompareXFAVersions::compare()
{
    if (!firstModel_ || !secondModel_)
        return false;
    // The form is what takes long.
    if (packets_ == Packets::all && !differences_.handle())
        return comparePass(Pass::allButForm) && comparePass(Pass::formAlone);
    return comparePass(Pass::all);
}

bool piCompareXFAVersions::comparePass(Pass pass)
{
    const bool tells = differences_.handle();
    const Entries first = collectEntries(*firstModel_);
    const Entries second = collectEntries(*secondModel_);
    bool isSame = true;
    for (const auto& [key, node] : first) {
        if (!isPacketInPass(pass, key.first))
            continue;
        const auto other = second.find(key);
        const bool isThere = other != second.end();
        // Node differences inside a pair go to the listener during compareEntry(), so what remains
        // to report below is an entry with no partner.
        if (isThere && compareEntry(*node, *other->second))
            continue;
        isSame = false;
        if (!tells)
            return false;
        if (!isThere)
            report("Misc:Create", *node, "Create"_xq);
    }
    // Pairs were compared in the first loop; this one looks for entries that the second form alone
    // has.
    for (const auto& [key, node] : second) {
        if (!isPacketInPass(pass, key.first) || first.contains(key))
            continue;
        isSame = false;
        if (!tells)
            return false;
        report("Misc:Delete", *node, "Delete"_xq);
    }
    return isSame;
}

bool piCompareXFAVersions::compareEntry(XFANodeImpl& first, XFANodeImpl& second)
{
    if (first.getName() == "xfdf"_xa)
        return annotationsOf(first) == annotationsOf(second);
    return CompareXFANodes(&first, &second, differences_.handle() ? this : nullptr);
}
