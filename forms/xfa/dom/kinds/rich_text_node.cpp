/*
 * Reads the plain text out of XHTML and finds out which version its markup needs.
 * GetXHTMLPlainText walks the tree once for all three ways to treat white space, with TypedText
 * holding back blanks in the typed one; getPlainText and the script property "value" rest on it.
 * The version side also walks the tree: featuresOf judges one element, checkVersion gathers the
 * results, and getRequiredVersion, validateVersion and instantiate build on that. Nothing found is
 * stored, so each call reads the XML as it is at that moment.
 */
#include "forms/xfa/dom/kinds/rich_text_node.h"

#include "forms/engine/xml/io/xml_writer.h"
#include "forms/xfa/dom/compare/comparison.h"
#include "forms/xfa/dom/kinds/xhtml_text.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/protos/fragment_context.h"
#include "forms/xfa/dom/script/script_class.h"

#include <cstdlib>
#include <unordered_set>

namespace {

// The count is read from the document's style text, so it needs a bound before it sizes a string.
constexpr long mostTabs = 1000;

// Goes by local name, so an attribute matches under whatever prefix, and one element can give
// several. A node that is not an element gives none.
std::vector<xqAttrImpl*> attributesNamed(const xqNodeImpl& xml, xqAtom localName)
{
    std::vector<xqAttrImpl*> found;
    if (const xqElementImpl* element = asElement(&xml))
        for (const xqAttr& attribute : element->getAttributes())
            if (attribute->getLocalName() == localName)
                found.push_back(attribute.get());
    return found;
}

// White space at an end becomes one space, or none at the end of an element.
xqString collapseEnds(const xqNodeImpl& xml)
{
    const xqString whole = xml.getNodeValue();
    if (whole.isEmpty())
        return whole;
    // Inside a span the text is never taken as first or last, because its siblings there don't
    // tell whether the line goes on outside the span. Its end spaces are therefore kept.
    const bool isInSpan = xml.getParentNode() && xml.getParentNode()->getLocalName() == "span"_xa;
    const bool isFirst = !isInSpan && !xml.getPreviousSibling();
    const bool isLast = !isInSpan && !xml.getNextSibling();
    // Blank text between two elements still parts words, so it shrinks to one space; at either end
    // of its parent it vanishes.
    if (whole.isAllSpace())
        return isFirst || isLast ? xqString::getEmpty() : xqString::getSpace();
    // For " a " as the first child of a paragraph with more after it, spaceBefore is false and
    // spaceAfter is true, which gives "a ".
    const bool spaceBefore = !isFirst && whole.isAllSpace(0, 1);
    const bool spaceAfter = !isLast && whole.isAllSpace(whole.length() - 1);
    return xqString(spaceBefore ? " " : "")
        .append(xqString(whole).trimBlank())
        .append(spaceAfter ? " " : "");
}

// Only the direct parent is asked, and the mark may stand anywhere in its style.
bool isInSpaceRun(const xqNodeImpl& text)
{
    const xqNodeImpl* const parent = text.getParentNode();
    return parent && std::ranges::any_of(attributesNamed(*parent, "style"_xa), [](auto* style) {
        return style->getValueAtom().view().find("xfa-spacerun:yes") != std::string_view::npos;
    });
}

// Takes running text as XHTML shows it: its white space is one blank, and none at the ends of
// lines.
class TypedText {
public:
    explicit TypedText(xqString& text)
        : text_{text}
    {
    }

    void add(const xqNodeImpl& xml)
    {
        const xqString value = xml.getNodeValue();
        // In such a run each blank counts: line breaks of the XML go, no-break spaces become plain
        // ones, and nothing is collapsed.
        if (isInSpaceRun(xml))
            return addCounted(xqString(value)
                                  .replaceAll("\n", "")
                                  .replaceAll("\r", "")
                                  .replaceAll("\u00A0", " ")
                                  .view());
        // Takes a word and the white space after it in turns. A blank is not written at once but
        // left pending until more text comes. With nothing before it, " a \n b " first yields an
        // empty word, then "a", then " b", and leaves one blank pending for the next text node.
        for (std::string_view rest = value.view(); !rest.empty();) {
            constexpr std::string_view blanks = " \t\r\n";
            const std::size_t word = std::min(rest.find_first_of(blanks), rest.size());
            addCounted(rest.substr(0, word));
            rest.remove_prefix(word);
            if (rest.empty())
                return;
            // The text is looked at afresh, so line feeds that others appended to it count too. At
            // the start of a line no blank becomes pending.
            awaitsBlank_ = !text_.isEmpty() && !text_.view().ends_with('\n');
            rest.remove_prefix(std::min(rest.find_first_not_of(blanks), rest.size()));
        }
    }

    // Empty text must leave the pending blank alone, hence the test before the exchange. Otherwise
    // a node that starts with white space would use up the blank left by the node before it.
    void addCounted(std::string_view text)
    {
        if (!text.empty() && std::exchange(awaitsBlank_, false))
            text_.appendChar(' ');
        text_.append(text);
    }

    void endLine() { awaitsBlank_ = false; }

private:
    xqString& text_;
    bool awaitsBlank_ = false; // unless the line ends here
};

bool isList(const xqNodeImpl& xml)
{
    return xml.getLocalName() == "ul"_xa || xml.getLocalName() == "ol"_xa;
}

// What a span stands for in place of its content.
std::optional<xqString> spacingOf(const xqNodeImpl& span, bool isRaw)
{
    constexpr std::string_view tabs = "xfa-tab-count:";
    for (const xqAttrImpl* style : attributesNamed(span, "style"_xa)) {
        const xqAtom text = style->getValueAtom();
        // "xfa-tab-count:3" gives three tabs. Without a number strtol returns 0, and negative or
        // huge counts are clamped. Even zero tabs are a value and not nullopt, so the caller still
        // skips what the span contains.
        if (text.view().starts_with(tabs))
            return xqString().fill(
                static_cast<std::size_t>(
                    std::clamp(std::strtol(text.c_str() + tabs.size(), nullptr, 10), 0L, mostTabs)),
                '\t');
        // Only collapsed text takes the whole run as one space. The caller passes true for typed
        // text as well, since there the blanks of the run are counted from its content.
        if (!isRaw && text.view().starts_with("xfa-spacerun:yes"))
            return xqString::getSpace();
    }
    return std::nullopt;
}

// Something the XHTML uses, with the lowest version that has it.
struct Feature {
    xqAtom name;
    XFAVersion version;
};

// Finds properties by plain search and looks at the first place of each. The feature's name is the
// property without its colon.
void addStyleFeatures(std::string_view style, std::vector<Feature>& features)
{
    for (const std::string_view property : {"xfa-tab-stops:", "xfa-font-horizontal-scale:",
             "xfa-font-vertical-scale:", "kerning-mode:", "letter-spacing:"}) {
        const std::size_t start = style.find(property);
        if (start == style.npos)
            continue;
        const std::string_view rest = style.substr(start + property.size());
        // Letter spacing of zero changes nothing and needs no version. The measurement ends at the
        // next semicolon, so "letter-spacing:0in;color:red" is judged by "0in" and adds no
        // feature.
        if (property != "letter-spacing:"
            || xqMeasurement(xqString(rest.substr(0, rest.find(';')))).getValue() != 0)
            features.push_back({InternAtom(property.substr(0, property.size() - 1)), 28});
    }
}

// A style counts on "span" and "p" only, and an "a" needs a version only when it has a href. List
// elements need theirs by merely being there.
std::vector<Feature> featuresOf(const xqNodeImpl& element)
{
    std::vector<Feature> features;
    const xqAtom name = element.getNodeName();
    if (name == "span"_xa || name == "p"_xa) {
        for (const xqAttrImpl* style : attributesNamed(element, "style"_xa))
            addStyleFeatures(style->getValueAtom().view(), features);
    } else if (name == "a"_xa && !attributesNamed(element, "href"_xa).empty())
        features.push_back({"href"_xa, 28});
    else if (name == "ol"_xa || name == "ul"_xa || name == "li"_xa)
        features.push_back({name, 33});
    return features;
}

xqString getValue(XFARichTextNodeImpl& node)
{
    // The flag becomes a Spaces value directly, true being raw. This relies on the order of the
    // two enumerators.
    return node.getPlainText(
        XFARichTextNodeImpl::Spaces{node.hasCompatibilityFlag(XFACompatibilityFlag::v28Scripting)});
}

}

XFARichTextNodeImpl::XFARichTextNodeImpl(const XFANodeInit& init)
    : XFAOpaqueNodeImpl(init)
{
    // The first XML node comes in through `init` and a later one through setXMLNode, so both
    // places set the mark.
    if (init.xml)
        init.xml->setKeepLayout(true);
}

void XFARichTextNodeImpl::setXMLNode(xqNodeImpl* xml)
{
    if (xml)
        xml->setKeepLayout(true);
    XFAOpaqueNodeImpl::setXMLNode(xml);
}

xqString GetXHTMLPlainText(const xqNodeImpl* root, XHTMLSpaces spaces)
{
    const bool isRaw = spaces == XHTMLSpaces::raw, isTyped = spaces == XHTMLSpaces::typed;
    xqString text = xqString::getEmpty();
    TypedText typed{text};
    // Holds the parents that already had a paragraph among their children. The first paragraph of
    // a parent adds no line feed and each later one does, so two paragraphs "a" and "b" in one
    // body give "a\nb".
    std::unordered_set<const xqNodeImpl*> haveParagraph;
    bool descends = true;
    // Goes false for one step after a span that was replaced by its spacing, and the exchange sets
    // it back to true.
    for (const xqNodeImpl* xml = root; xml;
         xml = xml->getNextInTree(root, std::exchange(descends, true))) {
        if (xml->isText() && isTyped)
            typed.add(*xml);
        else if (xml->isText() && (isRaw || xml == root || !isList(*xml->getParentNode())))
            text.append(isRaw ? xml->getNodeValue() : collapseEnds(*xml));
        if (xml == root || !xml->isElement())
            continue;
        const xqAtom name = xml->getLocalName();
        const bool isParagraph = name == "p"_xa || name == "li"_xa || isList(*xml);
        const bool isInItem = isList(*xml) && xml->getParentNode()->getLocalName() == "li"_xa;
        // A list inside an item starts a new line when something stands before it, though it is
        // the first paragraph of that item: an item "x" holding a list with "y" gives "x\ny".
        if (name == "br"_xa || (isParagraph && !haveParagraph.insert(xml->getParentNode()).second)
            || (isInItem && xml->getPreviousSibling())) {
            // Drops a pending blank, so that none is written after the line feed.
            typed.endLine();
            text.appendChar('\n');
        } else if (const auto spacing
            = name == "span"_xa ? spacingOf(*xml, isRaw || isTyped) : std::nullopt) {
            // Outside typed mode no blank is ever pending, so this simply appends.
            typed.addCounted(spacing->view());
            descends = false;
        }
    }
    return text;
}

xqString XFARichTextNodeImpl::getPlainText(Spaces spaces) const
{
    return GetXHTMLPlainText(
        getXMLNode(), spaces == Spaces::raw ? XHTMLSpaces::raw : XHTMLSpaces::collapsed);
}

xqString XFARichTextNodeImpl::getXMLText(bool omitsDeclaration) const
{
    return GetCompactXMLText(getXMLNode(), omitsDeclaration);
}

void XFARichTextNodeImpl::setPlainText(const xqString& text)
{
    // Markup below the root is lost; the root element itself stays, with its attributes.
    replaceContentByText(text);
    makeNonDefault();
}

bool XFARichTextNodeImpl::hasEmbeds() const
{
    const xqNodeImpl* root = getXMLNode();
    for (const xqNodeImpl* xml = root; xml; xml = xml->getNextInTree(root))
        if (xml->getNodeName() == "span"_xa && !attributesNamed(*xml, "embed"_xa).empty())
            return true;
    return false;
}

void XFARichTextNodeImpl::qualifyEmbeds(const xqString& prefix, std::vector<xqAtom>* ids)
{
    const xqNodeImpl* root = getXMLNode();
    for (const xqNodeImpl* xml = root; xml; xml = xml->getNextInTree(root))
        if (xml->getNodeName() == "span"_xa)
            for (xqAttrImpl* embed : attributesNamed(*xml, "embed"_xa))
                embed->setNodeValue(PrefixIdReference(embed->getNodeValue(), prefix, ids));
}

bool XFARichTextNodeImpl::checkVersion(XFAVersion target, std::vector<VersionIssue>* issues)
{
    bool isCompatible = true;
    const xqNodeImpl* root = getXMLNode();
    // Without a list to fill, the first element that is too new settles the answer. With one, the
    // walk goes on to the end so that each use is reported.
    for (const xqNodeImpl* xml = root; xml && (isCompatible || issues);
         xml = xml->getNextInTree(root)) {
        for (const Feature& feature :
            xml->isElement() ? featuresOf(*xml) : std::vector<Feature>()) {
            isCompatible &= feature.version <= target;
            if (feature.version > target && issues)
                issues->push_back({.node = this,
                    .version = feature.version,
                    .availability = 63,
                    .feature = feature.name});
        }
    }
    return isCompatible;
}

XFAVersion XFARichTextNodeImpl::getRequiredVersion()
{
    XFAVersion version = 21;
    std::vector<VersionIssue> issues;
    // Checking against the lowest possible answer reports whatever needs more. Kerning at 28 and a
    // list item at 33 give 33, and a bare paragraph stays at 21.
    checkVersion(version, &issues);
    for (const VersionIssue& issue : issues)
        version = std::max(version, issue.version);
    return version;
}

bool XFARichTextNodeImpl::validateVersion(
    XFAVersion target, XFAAvailability mask, XFADepth depth, std::vector<VersionIssue>* issues)
{
    const bool isValid = XFAOpaqueNodeImpl::validateVersion(target, mask, depth, issues);
    // checkVersion stands before isValid so that its issues are added even when the base class has
    // already failed.
    return checkVersion(target, issues) && isValid;
}

XFANodeImpl* XFARichTextNodeImpl::instantiate(XFANodeImpl& parent, XFAProtoMode mode)
{
    // Another document learns which version it needs from now on.
    if (const XFAAppModelImpl* receiver = parent.getAppModel();
        receiver && receiver != getAppModel() && receiver->settings.checksRichTextVersion)
        parent.judgeVersion({getRequiredVersion(), 0}, XFAReport::yes);
    return XFAOpaqueNodeImpl::instantiate(parent, mode);
}

void XFARichTextNodeImpl::saveXML(
    xqStreamFile& stream, const xqXMLSaveOptions* given, bool forScript)
{
    // The caller's options are const and may be null, so the setting is changed in a copy.
    xqXMLSaveOptions options = given ? *given : xqXMLSaveOptions();
    options.writesMarked = true;
    XFAOpaqueNodeImpl::saveXML(stream, &options, forScript);
}

const XFAScriptClass& XFARichTextNodeImpl::scriptClass()
{
    static const XFAScriptClass richTextClass{"#xHTML", &XFANodeImpl::scriptClass(),
        {XFAScript::property<getValue, &XFARichTextNodeImpl::setPlainText>("value", {10, 9})}};
    return richTextClass;
}
