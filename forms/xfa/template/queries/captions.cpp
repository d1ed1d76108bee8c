/*
 * Works out what assistive technology says of a form object and reads the texts kept in its
 * assist, caption and items. GetSpeakText takes an order of sources from getSources and returns
 * the first text that readSource finds. GetSpokenFieldName tries the label from the field's
 * surroundings first, then refines the result of GetSpeakText. Plain texts pass through
 * PeekXFAWrittenText, which tells a text left empty by mere reading from one that was written,
 * while rich text is read through its own node.
 */
#include "forms/xfa/template/queries/captions.h"

#include "forms/xfa/dom/kinds/text_node.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/template/above/shown_texts.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/queries/labels.h"
#include "forms/xfa/template/queries/widget_queries.h"

bool exclGroupCaptionSwitch = false;

namespace {

enum class Source { speak, toolTip, caption, name };

// The order in which a name is looked for: the preferred source first, then the others, so toolTip
// gives toolTip, speak, caption. A subform never offers its caption, and has no source at all when
// caption or name is preferred.
std::vector<Source> getSources(XFANodeImpl& node, XFASpeakPriority priority)
{
    using enum Source;
    const bool isSubform = node.getTag() == XFATag::subform;
    if (priority == XFASpeakPriority::caption)
        return isSubform ? std::vector<Source>() : std::vector{caption, speak, toolTip};
    if (priority == XFASpeakPriority::name)
        return isSubform ? std::vector<Source>() : std::vector{name, speak, toolTip, caption};
    std::vector<Source> sources{speak, toolTip};
    if (priority == XFASpeakPriority::toolTip)
        std::swap(sources[0], sources[1]);
    if (!isSubform)
        sources.push_back(caption);
    return sources;
}

// A written but empty speak or toolTip text counts as found and so ends the search with silence.
// An empty name, or an empty caption read from the node, counts as missing and lets the next
// source have its turn.
std::optional<xqString> readSource(
    const XFANode& node, Source source, const XFACaptionGetter& getCaption)
{
    if (source == Source::caption && getCaption)
        return getCaption();
    if (source == Source::speak || source == Source::toolTip)
        return GetAssistText(PeekXFAPath(node, {XFATag::assist}),
            source == Source::speak ? XFATag::speak : XFATag::toolTip);
    const xqString text
        = source == Source::caption ? GetNodeCaptionText(node) : xqString(node->getName());
    return text.isEmpty() ? std::nullopt : std::optional(text);
}

}

std::optional<xqString> PeekXFAWrittenText(const XFANode& element)
{
    auto* text = castObject<XFATextNodeImpl>(PeekXFAPath(element, {XFATag::hashText}));
    // Reading an element's value leaves an empty text in it, which nobody has written.
    if (!text || (text->isDefault() && text->getValue().isEmpty()))
        return std::nullopt;
    return text->getValue();
}

xqString GetSpeakText(const XFANode& node, const XFACaptionGetter& getCaption)
{
    // Only the node's own presence is looked at here, not that of the containers around it.
    if (!node || !node->getModel()
        || (node->isPropertySpecified(XFATag::presence)
            && node->getEnum<XFAPresence>(XFATag::presence) != XFAPresence::visible))
        return xqString::getEmpty();
    // Stands when there is no speak element, and gives the order speak, toolTip, caption.
    auto priority = XFASpeakPriority::custom;
    if (XFANodeImpl* speak = PeekXFAPath(node, {XFATag::assist, XFATag::speak})) {
        if (speak->getFlag(XFATag::disable))
            return xqString::getEmpty();
        priority = speak->getEnum<XFASpeakPriority>(XFATag::priority);
    }
    for (const Source source : getSources(*node, priority))
        if (const auto text = readSource(node, source, getCaption))
            return *text;
    // Most orders leave out the name, so a field without any text still gets it here; other kinds
    // of node stay silent.
    return node->isKindOf(classField) ? xqString(node->getName()) : xqString::getEmpty();
}

xqString GetSpokenFieldName(const XFANode& field)
{
    if (const xqString inTable = GetXFALabel(field); !inTable.isEmpty())
        return inTable;
    const xqString name = GetSpeakText(field);
    XFANodeImpl* assist = PeekXFAPath(field, {XFATag::assist});
    // Only a name that equals the tool tip goes on to get the caption before it. A spoken text
    // that differs from the tool tip stands alone.
    if (name.isEmpty() || !assist
        || GetAssistText(assist, XFATag::toolTip).value_or(xqString()).view() != name.view())
        return name;
    XFANodeImpl* caption = PeekXFAPath(field, {XFATag::caption});
    if (!caption || caption->getEnum<XFAPresence>(XFATag::presence) != XFAPresence::visible)
        return name;
    const xqString shown = GetNodeCaptionText(field).trimBlank();
    // With the caption "Name", the tool tip "As in your passport" becomes "Name. As in your
    // passport", while "Your name in full" stays as it is.
    return name.findNoCase(shown.view()) ? name : JoinSpokenTexts(shown, name);
}

xqString JoinSpokenTexts(xqString first, const xqString& second)
{
    if (first.isEmpty() || second.isEmpty())
        return first.isEmpty() ? second : first;
    // "Size?" and "large" give "Size? large", but "Size" and "large" give "Size. large". The early
    // return above ensures that there is a last character to look at.
    const char last = first.view().back();
    return first.append(last == '?' || last == ':' || last == '.' ? " " : ". ").append(second);
}

std::optional<xqString> GetAssistText(const XFANode& assist, XFATag tag)
{
    return PeekXFAWrittenText(PeekXFAPath(assist, {tag}));
}

bool IsXFAShape(XFANodeImpl& node)
{
    const XFATag content = GetXFATag(PeekXFAValueContent(node));
    return content == XFATag::arc || content == XFATag::line || content == XFATag::rectangle;
}

xqString GetNodeCaptionText(const XFANode& node)
{
    XFANodeImpl* content = PeekXFAChoice(PeekXFAPath(node, {XFATag::caption}), XFATag::value);
    if (auto* exData = castObject<XFAExDataImpl>(content))
        return GetShownXFAText(*node, *exData);
    const auto caption = PeekXFAWrittenText(content);
    if (!caption)
        return xqString::getEmpty();
    // A group that speaks "Size" turns the caption "small" into "Size small". As this sits in the
    // shared reader, the switch also changes what GetSpeakText and GetSpokenFieldName return.
    if (exclGroupCaptionSwitch && IsXFAKindOf(node->getParent(), classExclGroup))
        if (auto group
            = GetAssistText(PeekXFAPath(node->getParent(), {XFATag::assist}), XFATag::speak);
            group && !group->isEmpty())
            return group->appendChar(' ').append(*caption);
    return *caption;
}

std::optional<XFAItemText> FindItemsText(const XFANode& field, const xqString& name)
{
    const XFANodeImpl* items
        = IsXFAKindOf(field, classField) ? PeekXFAPath(field, {XFATag::items}) : nullptr;
    if (!items)
        return std::nullopt;
    for (XFANodeImpl* item : items->children()) {
        // The first item of that name decides: if it is empty, a later one of the same name is not
        // tried.
        if (item->getName().view() != name.view())
            continue;
        auto* exData = castObject<XFAExDataImpl>(item);
        const xqString text = exData ? exData->getValueText({.asXML = true})
                                     : PeekXFAWrittenText(item).value_or(xqString());
        return text.isEmpty() ? std::nullopt : std::optional(XFAItemText{text, item});
    }
    return std::nullopt;
}

XFAButtonStateCaptions GetButtonStateCaptions(const XFANode& node)
{
    if (!IsButtonField(node))
        return {};
    return {FindItemsText(node, "rollover"_xq), FindItemsText(node, "down"_xq)};
}
