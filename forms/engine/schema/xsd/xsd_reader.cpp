/*
 * Turns the schemas of a composition into a tree of declarations under one root element.
 * loadSchema reads the globals of each schema first and then the waiting members of substitution
 * groups. The helpers before it keep the work finite: a Visit guards each component while it is
 * read, and childrenOf charges every list of children to a common budget. When a limit is reached,
 * parts are left out and no error is raised.
 */
#include "forms/engine/schema/xsd/xsd_reader.h"

#include "forms/engine/xml/child_elements.h"

namespace {

bool qualifies(const XSDComposition& composition, xqAtom attribute)
{
    // The first schema decides for the whole composition, so the defaults of included and imported
    // ones have no effect.
    return composition.getSchemas().front()->getAttribute(attribute) == "qualified"_xa;
}

}

XSDReader::XSDReader(xqASModelImpl& model, const XSDComposition& composition)
    : model_(model)
    , options_(model.options)
    , composition_(composition)
    , qualifiesElements_(qualifies(composition, "elementFormDefault"_xa))
    , qualifiesAttributes_(qualifies(composition, "attributeFormDefault"_xa))
{
}

XSDReader::Visit::Visit(XSDReader& reader, const xqElementImpl& element, Kind kind)
    : reader_(reader)
{
    // The count goes up even when the visit is refused, which lets isLimitPassed notice it, and it
    // never goes down, so it limits the total and not the depth. The insertion comes last, so a
    // refused visit leaves no entry behind.
    if (++reader.counts_[kind] <= reader.options_.maxResolvedNodes
        && reader.visited_.size() < maxDepth && reader.visited_.insert(&element).second)
        element_ = &element;
}

XSDReader::Visit::~Visit()
{
    // After a refusal element_ is null and nothing is erased, so the outer visit to the same
    // element keeps its entry.
    reader_.visited_.erase(element_);
}

std::vector<xqElement> XSDReader::childrenOf(const xqElementImpl& element)
{
    // A list that would exceed the budget is dropped whole, and from then on steps_ no longer
    // grows here.
    return steps_ <= maxSteps && takeSteps(element.getLength()) ? GetChildElements(&element)
                                                                : std::vector<xqElement>();
}

xqElementImpl* XSDReader::findChild(const xqElementImpl& element, xqAtom localName)
{
    for (const xqElement& child : childrenOf(element))
        if (child->getLocalName() == localName)
            return child.get();
    return nullptr;
}

xqElementImpl* XSDReader::follow(const xqElementImpl& element, xqAtom attribute, xqAtom kind) const
{
    const xqAtom name = GetSchemaAttribute(element, attribute);
    return name ? composition_.findGlobalComponent(element, kind, name) : nullptr;
}

std::uint32_t XSDReader::readNumber(xqAtom text, std::uint32_t otherwise)
{
    std::int64_t number = 0;
    // Negative numbers become 0 and large ones xqASUnbounded. Text that is no number, such as
    // "unbounded", gives the caller's fallback.
    return xqString(text).toLong(number)
        ? static_cast<std::uint32_t>(std::clamp<std::int64_t>(number, 0, xqASUnbounded))
        : otherwise;
}

bool XSDReader::readForm(const xqElementImpl& source, bool byDefault)
{
    const xqAtom form = GetSchemaAttribute(source, "form"_xa);
    // Any other value of the attribute, or none, leaves the default in force.
    return form == "qualified"_xa || (byDefault && form != "unqualified"_xa);
}

void XSDReader::readValueConstraint(const xqElementImpl& source, xqASValueConstraint& value)
{
    // A fixed value wins over a default. With neither, value keeps what it had, such as something
    // inherited.
    if (const xqAtom only = GetSchemaAttribute(source, "fixed"_xa))
        value = {xqASValueConstraint::Kind::fixed, only};
    else if (const xqAtom usual = GetSchemaAttribute(source, "default"_xa))
        value = {xqASValueConstraint::Kind::byDefault, usual};
}

xqASElementDeclaration XSDReader::loadSchema()
{
    const xqElementImpl& schema = *composition_.getSchemas().front();
    const auto root = create<Element>(schema);
    if (!schema.hasChildNodes())
        return root;
    const auto globals = create<xqASChildrenImpl>(schema);
    globals->listKind = xqASChildrenImpl::ListKind::sequence;
    globals->nodeName = InternAtom(std::string(schema.getPrefix().view()) + ":sequence");
    globals->localName = "sequence"_xa;
    root->contentType = Element::ContentType::any;
    root->setContentModel(globals);

    for (const xqElement& each : composition_.getSchemas())
        readGlobalDeclarations(*each, *globals);
    // Goes by index and asks for the size each time, because reading a member can add to
    // elementsRead_ and so bring in members of its own.
    for (std::size_t i = 0; i < elementsRead_.size(); ++i) {
        // Taking the entry out means that a head's members are handled once, and the list stays
        // intact while more elements are read.
        const auto members = pendingMembers_.extract(elementsRead_[i].get());
        for (const xqElement& member : members ? members.mapped() : std::vector<xqElement>()) {
            if (isElementRead_.contains(member.get()))
                continue;
            readGlobalElement(*member, *globals);
            noteElementRead(*member);
        }
    }
    // Replaces the provisional "any" now that the globals are known.
    root->contentType = root->computeContentType();
    if (!root->isTextOnly())
        root->dataType = makeRef<xqASPrimitiveTypeImpl>(xqASTypeCode::complex);
    return root;
}
