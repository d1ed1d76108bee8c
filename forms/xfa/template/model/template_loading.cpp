/*
 * Turns the XML of a template packet into nodes. loadPacket registers ids, lets the base class
 * walk the packet, and resolves prototypes at the end; the walk comes back to loadElement for each
 * node, which filters by relevance and namespace, appends a node, checks its attributes and then
 * loads its children. Global binds and colours met on the way are only queued, since a prototype
 * may still supply their names and values, and resolveProtos works the queues off. The instruction
 * handlers at the end set layout flags on the application model.
 */
#include "forms/engine/base/words.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/model/configured_text.h"
#include "forms/xfa/template/model/template_model.h"
#include "forms/xfa/template/svg/svg_queries.h"

namespace {

bool IsRelevanceCheckedElement(const xqElementImpl& element)
{
    using enum XFATag;
    // Other elements get their nodes even if they carry a "relevant" attribute that doesn't match.
    constexpr XFATag checked[] = {subform, subformSet, contentArea, pageArea, pageSet, area, value,
        field, draw, border, exclGroup};
    return std::ranges::count(checked, element.getLocalName(), GetXFATagAtom) > 0;
}

const xqElementImpl* FindXMLChildElementByName(const xqNodeImpl* parent, xqAtom name)
{
    // A null parent gives null, so lookups can be chained without a check after each. The
    // comparison is with the whole node name, prefix included.
    const xqNodeImpl* child = parent ? parent->getFirstChild() : nullptr;
    while (child && !(child->isElement() && child->getNodeName() == name))
        child = child->getNextSibling();
    return asElement(child);
}

bool namesPrototype(const xqElementImpl* element)
{
    return element
        && !(element->getAttribute("use"_xa).isEmpty()
            && element->getAttribute("usehref"_xa).isEmpty());
}

// XML of any kind may be content.
bool holdsForeignElement(const XFASchema& schema, const xqElementImpl& element)
{
    // One unknown element at any depth is enough, and the search stops there.
    return std::ranges::any_of(GetChildElements(&element), [&](const xqElement& child) {
        return !schema.getTagForXMLNode(*child) || holdsForeignElement(schema, *child);
    });
}

// A form may have thousands of fields, and this slip in one of them.
[[noreturn]] void refuseElement(xqExFull error, XFANodeImpl& parent, const xqNodeImpl& xml)
{
    // The place is worked out only once the load has failed, so a good form doesn't pay for it. A
    // second border in a field gets "has one already"; an element that is unknown or in the wrong
    // place gets "It is in".
    const auto tag
        = parent.findElementSchema()->lookupElementTag(xml.getNamespaceURI(), xml.getLocalName());
    const bool isRepeated = tag && parent.getChildByTag(*tag, 0);
    xqString place(isRepeated ? "\"" : "It is in \"");
    place.append(parent.getSOMExpression(parent.getModel()));
    place.append(isRepeated ? "\" has one already." : "\".");
    error.appendMessages(xqExFull(0, place), true);
    throw error;
}

// The widget may follow the value, and has no node yet then.
bool isValueOfMultiSelect(const xqElementImpl& exData)
{
    // The exData stands in a value, and that in the field, hence two steps up.
    const xqNodeImpl* field
        = exData.getParentNode() ? exData.getParentNode()->getParentNode() : nullptr;
    if (!field || field->getLocalName() != "field"_xa)
        return false;
    const xqElementImpl* widgets = FindXMLChildElementByName(field, "ui"_xa);
    const xqElementImpl* list = FindXMLChildElementByName(widgets, "choiceList"_xa);
    // A stated "open" settles the matter. Only when it is missing or empty do the prototypes of
    // the field, its ui and its list count, and one of them is enough to answer true.
    if (const xqString open = list ? list->getAttribute("open"_xa) : xqString(); !open.isEmpty())
        return open == "multiSelect";
    // What a prototype says is not known yet, and a saved selection must load again.
    return namesPrototype(asElement(field)) || namesPrototype(widgets) || namesPrototype(list);
}

// A comment or a CDATA section cuts a text into pieces, which are one value all the same.
void joinTexts(XFANodeImpl& node, xqElementImpl& element)
{
    std::size_t texts = 0;
    for (const xqNodeImpl* child = element.getFirstChild(); child;
         child = child->getNextSibling()) {
        // Mixed content is left as it is: a single element child means that nothing is merged.
        if (child->isElement())
            return;
        texts += child->isText();
    }
    // The guard is declared inside the if so that it lives until the merge is done.
    if (const DocumentChangeGuard guard(node); texts > 1)
        element.mergeTextChildren();
}

}

void XFATemplateModelImpl::loadPacket(xqElementImpl& packet, const XFACreatorInfo& creator)
{
    // Must live to the end, since the prototypes are still part of loading. The creator's code is
    // stored before the base class loads, because getVersionFromNS answers from it when a
    // namespace tells no version.
    const Loading loading(*this);
    creatorCode_ = creator.getCreatorCode();
    xqDocumentImpl& document = documentFor(&packet);
    document.setIdAttributeForNamespace(packet.getNamespaceURI(), "id"_xa);
    document.registerIds(packet);
    XFAModelImpl::loadPacket(packet, creator);
    resolveProtos();
}

void XFATemplateModelImpl::resolveProtos(bool forcesUseHref)
{
    // Keeps the model alive until this method returns.
    const XFAModel held(this);
    XFAModelImpl::resolveProtos(forcesUseHref);
    // Must follow the base call: a field may get its name from its prototype, and before that
    // there would be nothing to insert. The exchange empties the queue, so a later call handles
    // just the binds that came since. A bind that has lost its parent is passed over.
    for (const XFANode& bind : std::exchange(globalBinds_, {}))
        if (XFANodeImpl* container = bind->getParent(); container && container->hasName())
            globalNames_.insert(container->getName());
    for (const XFANode& node : std::exchange(colors_, {})) {
        auto* color = castObject<XFAColorImpl>(node.get());
        // Called to enter the colour in the shared table; the index it answers isn't needed here.
        // What isn't a colour element is an SVG text or tspan, which gives its fill.
        resolver_->getColorIndex(color ? color->getRGB() : GetSVGColor(node.get(), SVGTag::fill));
    }
}

void XFATemplateModelImpl::loadNode(
    XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator)
{
    loadElement(parent, xml, creator);
}

bool XFATemplateModelImpl::isRelevant(const xqElementImpl& element)
{
    // Read once and then kept, so a later change to the configuration has no effect on this model.
    // An empty list means that no view is configured, and then everything is relevant.
    if (!relevantTokens_)
        relevantTokens_
            = SplitIntoWords(GetConfiguredText(*this, "present.common.template.relevant"_xq));
    if (relevantTokens_->empty() || !IsRelevanceCheckedElement(element))
        return true;
    bool hasMatched = false;
    for (const xqString& word : SplitIntoWords(element.getAttribute("relevant"_xa))) {
        const bool excludes = word.view().starts_with('-');
        // Cuts off one leading sign, so "+print" and "-print" are both looked up as "print".
        const xqString view = word.substring(excludes || word.view().starts_with('+'));
        const bool isConfigured = std::ranges::count(*relevantTokens_, view) > 0;
        // With "print" configured, "-print" fails at once and "-screen" passes. A word that isn't
        // configured fails unless an earlier one matched, so the order counts: "print screen"
        // passes, "screen print" doesn't.
        if (excludes ? isConfigured : !isConfigured && !hasMatched)
            return false;
        hasMatched |= isConfigured;
    }
    return true;
}

XFANodeImpl& XFATemplateModelImpl::appendNodeFor(
    XFANodeImpl& parent, XFATag tag, xqNodeImpl& xml, XFAValidate check)
{
    // Some elements of other packets have no factory here, and some make no node.
    if (!parent.getChildRelation(tag) && !getSchema()->getNodeSchema(XFATag::proto).findChild(tag)
        && !xml.isText() && tag != XFATag::proto && !parent.isKindOf(SVGNodeImpl::classId))
        refuseElement(
            MakeXFAError(XFAError::unknownElement, {xml.getLocalName().view()}), parent, xml);
    // Caught only to add the place to the message; refuseElement throws it again.
    try {
        if (check == XFAValidate::yes)
            parent.checkChildAllowed(tag, XFAError::cannotContain);
    } catch (const xqExFull& error) {
        refuseElement(error, parent, xml);
    }
    // The XML is there already, so the node is made without any and then tied to it. Whether it
    // may stand here was settled above, so appending doesn't check again.
    const XFANode node = getSchema()->createNode(tag, this, nullptr, {.makesXMLNode = false});
    parent.appendChildImpl(*node, XFAValidate::no);
    node->setXMLNode(&xml);
    return *node;
}

XFANodeImpl* XFATemplateModelImpl::loadElement(
    XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator)
{
    const bool isInSVG = parent.isKindOf(SVGNodeImpl::classId);
    xqElementImpl* element = asElement(&xml);
    if (!element) {
        XFANodeImpl& text = appendNodeFor(
            parent, isInSVG ? SVGTag::hashText : XFATag::hashText, xml, XFAValidate::yes);
        return &text;
    }
    // Taken out of the XML as well, so it is gone from the next save. An irrelevant or foreign
    // element is merely passed over and stays in the document.
    if (xml.getNodeName() == "layout"_xa) {
        xml.getParentNode()->removeChild(&xml);
        return nullptr;
    }
    if (!isRelevant(*element))
        return nullptr;

    // A foreign element is none of ours, whatever its name.
    const xqAtom uri = xml.getNamespaceURI();
    const bool isOwn = uri.isEmpty() || isCompatibleNS(uri);
    // SVG is recognised inside other SVG or directly in renderAs. Elsewhere it is foreign like any
    // other namespace, and gets no nodes.
    const bool isSVG = uri == SVGSchema::getSchema().getNamespace()
        && (isInSVG || parent.getTag() == XFATag::renderAs);
    const auto tag = isOwn || isSVG
        ? parent.findElementSchema()->lookupElementTag(uri, xml.getLocalName())
        : std::nullopt;
    if (!tag && isOwn)
        refuseElement(
            MakeXFAError(XFAError::unknownElement, {xml.getLocalName().view()}), parent, xml);
    if (!tag) {
        xml.setKeepLayout(true);
        return nullptr;
    }
    // Who asks for the default widget gets what a field has that names none: the one for its value.
    if (*tag == XFATag::defaultUi && parent.getTag() == XFATag::ui)
        return nullptr;

    // Held by a reference of its own, since the node is still used after the peers have been told
    // of it.
    const XFANode node = &appendNodeFor(parent, *tag, xml, XFAValidate::yes);
    // Must come before the children, because the answer decides whether they become nodes of their
    // own or one opaque node each.
    const XFATag opaque = checkAttributes(*node, *element);
    const auto load = [&](xqNodeImpl& child) {
        // Text is loaded in the usual way even in opaque content. So is an element in rich text
        // that isn't XHTML, which means it can still be refused.
        if (!child.isElement() || opaque == XFATag::none
            || (opaque == XFATag::hashXHTML
                && child.getNamespaceURI().view() != XFANamespace::xhtml)) {
            loadElement(*node, child, creator);
            return;
        }
        XFANodeImpl& content = appendNodeFor(*node, opaque, child, XFAValidate::no);
        if (opaque == XFATag::hashXHTML)
            CheckRichTextVersion(*node, content);
    };
    const bool holdsSVGText = node->getChildRelation(SVGTag::hashText);
    if (*tag == XFATag::exData || holdsSVGText)
        joinTexts(*node, *element);
    // A single piece of text goes to load directly, past the choice that forEachChildToLoad makes
    // among children.
    if (xqNodeImpl* only = xml.getFirstChild();
        holdsSVGText && only && only->isText() && !only->getNextSibling())
        load(*only); // a space is a glyph there
    else if (only)
        forEachChildToLoad(*node, xml, creator, std::ref(load));

    // An SVG text is queued only if it has a fill, so one without doesn't add a colour to the
    // table.
    if (*tag == XFATag::color
        || ((*tag == SVGTag::text || *tag == SVGTag::tspan) && node->peekAttribute(SVGTag::fill)))
        colors_.push_back(node);
    parent.notifyPeers(XFANotification::childAdded, node->getClassName(), node.get());
    // Null if the node has lost its parent by now, so that the caller doesn't go on with a node
    // outside the tree.
    return node->getParent() ? node.get() : nullptr;
}

// Answers the tag of the node that each element inside gets as a whole, if there is such a thing.
XFATag XFATemplateModelImpl::checkAttributes(XFANodeImpl& node, xqElementImpl& element)
{
    XFATag opaque = XFATag::none;
    for (std::size_t i = 0; i < element.getAttributes().size(); ++i) {
        xqAttrImpl& attribute = *element.getAttributes()[i];
        const bool isPlain = attribute.getPrefix().isEmpty() && !attribute.isNamespaceDeclaration();
        const xqAtom name = attribute.getLocalName();
        // The order matters: a namespace declaration or prefixed attribute is first offered to
        // both handlers, and then passed over without a warning.
        if (noteSpecialAttribute(node, isPlain ? name : ""_xa, i == 0)
            || handleEventAttribute(attribute, name, node, false) || !isPlain)
            continue;
        if (node.getTag() == XFATag::exData && name == "contentType"_xa) {
            // HTML is always kept whole, element by element. XML is kept whole only for a multiple
            // selection or when it holds something the schema doesn't know; otherwise its elements
            // become ordinary nodes.
            if (attribute.getValueAtom() == "text/html"_xa)
                opaque = XFATag::hashXHTML;
            else if (attribute.getValueAtom() == "text/xml"_xa
                && (isValueOfMultiSelect(element) || holdsForeignElement(*getSchema(), element)))
                opaque = XFATag::hashXML;
        }
        if (opaque != XFATag::none)
            continue;

        const auto tag = node.findElementSchema()->lookupAttributeTag({}, name);
        try {
            if (const XFAStringImpl value(attribute.getValueAtom());
                tag && node.isValidAttribute(*tag, XFAReport::yes, &value))
                continue;
        } catch (const xqExFull& error) {
            // A bad value is no reason to stop: it ends in the same warning as an unknown name,
            // with the element and its source line. Any other error goes on to the caller.
            if (!error.hasMessageId(XFAError::invalidValue))
                throw;
        }
        addError(MakeXFAError(XFAError::unknownAttribute,
            {name.view(), element.getNodeName().view(), std::to_string(element.getSourceLine())},
            xfaWarning));
    }
    return opaque;
}

bool XFATemplateModelImpl::handleEventAttribute(
    xqAttrImpl& attribute, xqAtom name, XFANodeImpl& node, bool recognisesOnly)
{
    if (node.getTag() != XFATag::bind || name != "match"_xa
        || attribute.getValueAtom() != "global"_xa)
        return XFAModelImpl::handleEventAttribute(attribute, name, node, recognisesOnly);
    // Only queued, as the container's name may still come from a prototype.
    globalBinds_.emplace_back(&node);
    return true;
}

void XFATemplateModelImpl::beforeProcessingInstructions()
{
    // The application model's flags outlast a template, so those of an earlier one must go before
    // the new instructions add theirs.
    if (getAppModel())
        getAppModel()->clearCompatibilityFlags();
}

void XFATemplateModelImpl::onProcessingInstruction(xqNodeImpl& instruction)
{
    if (!getAppModel() || instruction.getNodeName() != "layout"_xa)
        return;
    // In the order of their bits.
    constexpr std::string_view options[]
        = {"streamLineLayout", "allowJaggedRowSplits", "zplBarcodeSizingFix",
            "allowDissonantSplits", "containedExclGroup", "retainInfrangibleFields"};
    const std::vector<xqString> words = SplitIntoWords(instruction.getNodeValue());
    for (std::size_t i = 0; i + 1 < words.size(); ++i)
        if (const auto* option = std::ranges::find(options, words[i].view());
            option != std::end(options) && words[++i] == xqString::getOne())
            getAppModel()->addCompatibilityFlags(XFACompatibilityFlags{1} << (option - options));
}
