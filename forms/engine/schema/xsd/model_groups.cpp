/*
 * Builds the content model of an element from sequence, choice, all and group. readParticle is the
 * way in for complex types: it either adds a newly read group to the element or, for a
 * restriction, has readModelGroup mark what is kept in the inherited content and then prunes the
 * rest. Groups nest through readModelGroup and readGroup calling each other. Limits on visited
 * nodes and steps bound the work, and past them the model is left less complete.
 */
#include "forms/engine/schema/xsd/xsd_reader.h"

namespace {

using ListKind = xqASChildrenImpl::ListKind;

// The unset kind also tells callers that an element is no model group at all.
ListKind listKindOf(const xqElementImpl& element)
{
    const xqAtom name = element.getLocalName();
    return name == "sequence"_xa ? ListKind::sequence
        : name == "choice"_xa    ? ListKind::choice
        : name == "all"_xa       ? ListKind::all
                                 : ListKind::unset;
}

}

xqASChildren XSDReader::readModelGroup(const xqElementImpl& source, xqASChildren inherited)
{
    const xqASChildren content = inherited ? inherited : create<xqASChildrenImpl>(source);
    const xqAtom least = GetSchemaAttribute(source, "minOccurs"_xa);
    const xqAtom most = GetSchemaAttribute(source, "maxOccurs"_xa);
    // Bounds are written even to inherited content, so a restriction that gives none sets them
    // back to 1. The list kind, in contrast, stays the base's once it is set.
    content->minOccurs = least ? readNumber(least, 0) : 1;
    content->maxOccurs = most ? readNumber(most, xqASUnbounded) : 1;
    const bool isReference = source.getLocalName() == "group"_xa;
    if (content->listKind == ListKind::unset)
        content->listKind = isReference ? ListKind::sequence : listKindOf(source);
    // The reference stays empty here. readGroup fills it, and does so under its own Visit of the
    // same node.
    if (isReference)
        return content;
    const Visit visit(*this, source, Visit::typeOrGroup);
    if (!visit)
        return content;

    // Null comes from an element that was refused, for instance because it would hold itself.
    const auto add = [&](xqASNode item) {
        if (item)
            content->items.push_back(std::move(item));
    };
    xqASAnnotation annotation;
    if (xqElementImpl* first = findAnnotationElement(source))
        readAnnotation(annotation, *first);
    add(annotation);
    for (const xqElement& child : childrenOf(source)) {
        const xqAtom kind = child->getLocalName();
        // Past the limit nested groups are skipped, while elements are still read.
        if (counts_[Visit::typeOrGroup] > options_.maxResolvedNodes && kind != "element"_xa)
            continue;
        if (kind == "group"_xa) {
            add(readGroup(*child));
        } else if (kind == "choice"_xa || kind == "sequence"_xa) {
            add(readModelGroup(*child));
        } else if (kind == "element"_xa && !inherited) {
            add(readElementDeclaration(*child));
        } else if (kind == "element"_xa) {
            // In a restriction, a listed element changes the base's own one and marks it. If the
            // base has a, b and c and the restriction lists a and c, those two are marked and
            // pruneRestrictedContent removes b.
            if (const xqASElementDeclaration kept
                = findElementInContent(GetSchemaAttribute(*child, "name"_xa), *content)) {
                readElementDeclaration(*child, kept, true);
                kept->isKeptByRestriction = true;
            }
        }
    }
    return content;
}

xqASChildren XSDReader::readGroup(const xqElementImpl& source)
{
    // A reference is a sequence with its own bounds, around the group's model.
    const xqASChildren reference
        = GetSchemaAttribute(source, "ref"_xa) ? readModelGroup(source) : nullptr;
    const Visit visit(*this, source, Visit::typeOrGroup);
    if (!visit)
        return reference;
    // With ref="g" and maxOccurs="3", where g is a choice, the result is a sequence with the bound
    // 3 that holds the choice. A group that leads back to itself leaves the reference empty.
    if (const xqElementImpl* global = follow(source, "ref"_xa, "group"_xa)) {
        if (const xqASChildren content = isBeingRead(*global) ? nullptr : readGroup(*global))
            reference->items.push_back(content);
        return reference;
    }
    for (const xqElement& child : childrenOf(source))
        if (listKindOf(*child) != ListKind::unset)
            return readModelGroup(*child);
    return reference;
}

void XSDReader::readParticle(const xqElementImpl& source, Element& element, bool restricts)
{
    const bool isGroup = source.getLocalName() == "group"_xa;
    if ((!isGroup && listKindOf(source) == ListKind::unset)
        || counts_[Visit::typeOrGroup] > options_.maxResolvedNodes)
        return;
    const xqASChildren inherited = element.getContentModel();
    if (inherited && restricts) {
        if (!isGroup)
            readModelGroup(source, inherited);
        // Must come after the read above, which sets the marks that pruning goes by.
        pruneRestrictedContent(*inherited);
    } else if (const xqASChildren content = isGroup ? readGroup(source) : readModelGroup(source)) {
        if (inherited)
            element.addContentItem(content);
        else
            element.setContentModel(content);
    }
}

XSDReader::Element* XSDReader::findElementInContent(xqAtom name, const xqASChildrenImpl& content)
{
    // Searches depth first and returns the first match. Null can also mean that the steps ran out.
    for (const xqASNode& item : content.items) {
        if (!takeSteps(1))
            break;
        auto* element = castObject<Element>(item.get());
        if (const auto* inner = castObject<xqASChildrenImpl>(item.get()))
            element = findElementInContent(name, *inner);
        if (element && !name.isEmpty() && element->getName() == name)
            return element;
    }
    return nullptr;
}

void XSDReader::pruneRestrictedContent(xqASChildrenImpl& content)
{
    if (!takeSteps(content.items.size()))
        return;
    // Nested groups stay even if they end up empty, while annotations and unmarked elements go.
    // The exchange clears each mark, so that a further restriction of the same content starts
    // afresh.
    std::erase_if(content.items, [&](const xqASNode& item) {
        if (auto* inner = castObject<xqASChildrenImpl>(item.get())) {
            pruneRestrictedContent(*inner);
            return false;
        }
        auto* element = castObject<Element>(item.get());
        return !element || !std::exchange(element->isKeptByRestriction, false);
    });
}
