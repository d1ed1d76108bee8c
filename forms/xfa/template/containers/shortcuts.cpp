/*
 * Offers scripts short names for attributes that lie deeper in a container, such as the colour of
 * its border. Getters follow a path of tags with peekElementOrDefault, setters with getElement, so
 * that a reading settles for defaults while a writing gets elements of the container to change.
 * Borders are special, as one value goes to several edges and corners. At the end the records of
 * these properties and methods are added to those of a particular script class.
 */
#include "forms/xfa/template/containers/shortcuts.h"

#include "forms/xfa/template/properties/event.h"

namespace XFAShortcuts {

namespace {

using Path = std::initializer_list<XFATag>;

// Each step is used without a test for null, here and in ownAt, so a path may only name elements
// that its parent can have.
xqString readAt(XFANodeImpl& start, Path path, XFATag attribute)
{
    XFANodeImpl* node = &start;
    for (const XFATag tag : path)
        node = node->peekElementOrDefault(tag);
    return node->getText(attribute);
}

XFANodeImpl& ownAt(XFANodeImpl& start, Path path)
{
    XFANodeImpl* node = &start;
    for (const XFATag tag : path)
        node = node->getElement(tag);
    return *node;
}

// With two edges specified, sides 0 and 1 are set as usual, while sides 2 and 3 are only updated
// where a default copy exists. Edges and corners are counted separately, and a tag with none
// specified is left as it is.
void writeToStrokes(XFANodeImpl& container, Path below, XFATag attribute, const xqString& text)
{
    const XFANode border = container.getElement(XFATag::border);
    for (const XFATag tag : {XFATag::edge, XFATag::corner}) {
        std::size_t specified = 0;
        // Counts from the first side without a gap and stops at four, the number of sides a border
        // has.
        while (specified < 4 && border->isPropertySpecified(tag, XFAInherit::yes, specified))
            ++specified;
        // The other sides may have been read, and are copies of these then: they follow, unsaved.
        for (std::size_t side = specified; side > 0 && side < 4; ++side) {
            // A side that nobody has read has no copy yet and needs no update. The mute keeps this
            // change from the copy's peers.
            if (XFANodeImpl* copy = border->getChildByTag(tag, side); copy && copy->isDefault()) {
                const DocumentChangeGuard guard(*border);
                const PeerNotificationMute mute(*copy);
                ownAt(*copy, below).setXMLAttribute(GetXFATagAtom(attribute), InternAtom(text));
            }
        }
        // The specified sides come last and without the mute, when the copies already agree with
        // them.
        for (std::size_t side = 0; side < specified; ++side)
            ownAt(*border->getElement(tag, side), below).setText(text, attribute);
    }
}

xqString getErrorText(XFAContainerImpl& container)
{
    return container.errorText;
}

void execCalculate(XFAContainerImpl& container)
{
    // Goes through the virtual execEvent, which does nothing for containers that don't override
    // it.
    container.execEvent("calculate"_xq);
}

void execInitialize(XFAContainerImpl& container)
{
    container.execEvent("initialize"_xq);
}

}

xqString getNullTest(XFAContainerImpl& container)
{
    return readAt(container, {XFATag::validate}, XFATag::nullTest);
}

void setNullTest(XFAContainerImpl& container, const xqString& level)
{
    ownAt(container, {XFATag::validate}).setText(level, XFATag::nullTest);
}

// Passes on the "validate" element even when it is null, whereas the setter asks for one to write
// to.
xqString getValidationMessageText(XFAContainerImpl& container, xqAtom test)
{
    return GetMessageText(container.peekElement(XFATag::validate), test);
}

void setValidationMessageText(XFAContainerImpl& container, xqAtom test, const xqString& text)
{
    SetMessageText(ownAt(container, {XFATag::validate}), text, test);
}

xqString getFontColor(XFAContainerImpl& container)
{
    return readAt(container, {XFATag::font, XFATag::fill, XFATag::color}, XFATag::value);
}

void setFontColor(XFAContainerImpl& container, const xqString& color)
{
    ownAt(container, {XFATag::font, XFATag::fill, XFATag::color}).setText(color, XFATag::value);
}

xqString getFillColor(XFAContainerImpl& container)
{
    return readAt(container, {XFATag::border, XFATag::fill, XFATag::color}, XFATag::value);
}

void setFillColor(XFAContainerImpl& container, const xqString& color)
{
    ownAt(container, {XFATag::border, XFATag::fill, XFATag::color}).setText(color, XFATag::value);
}

// Reads the first edge only, though the setter writes to all specified edges and corners. If they
// differ, the result stands for that one edge.
xqString getBorderColor(XFAContainerImpl& container)
{
    return readAt(container, {XFATag::border, XFATag::edge, XFATag::color}, XFATag::value);
}

void setBorderColor(XFAContainerImpl& container, const xqString& color)
{
    writeToStrokes(container, {XFATag::color}, XFATag::value, color);
}

xqString getBorderWidth(XFAContainerImpl& container)
{
    return readAt(container, {XFATag::border, XFATag::edge}, XFATag::thickness);
}

void setBorderWidth(XFAContainerImpl& container, const xqString& width)
{
    writeToStrokes(container, {}, XFATag::thickness, width);
}

// The shared records follow the class's own. Only the availability of "validationMessage" differs
// between classes, so the caller can pass it.
std::vector<XFAScriptPropertyRecord> withSharedProperties(
    std::vector<XFAScriptPropertyRecord> own, XFAAvailability ofValidationMessage)
{
    using namespace XFAScript;
    own.insert(own.end(),
        {
            property<getMessage<XFATag::scriptTest>, setMessage<XFATag::scriptTest>>(
                "validationMessage", {21, ofValidationMessage}),
            property<getFillColor, setFillColor>("fillColor", {21}),
            property<getBorderColor, setBorderColor>("borderColor", {21}),
            property<getBorderWidth, setBorderWidth>("borderWidth", {21}),
            property<&XFAContainerImpl::getDataNode>("dataNode", {21, 9}),
            property<getErrorText>("errorText", {29}),
        });
    return own;
}

std::vector<XFAScriptMethodRecord> withSharedMethods(std::vector<XFAScriptMethodRecord> own)
{
    using namespace XFAScript;
    own.insert(own.end(),
        {
            method<execCalculate>("execCalculate", {21}),
            method<&XFAContainerImpl::validate>("execValidate", {21}),
            method<execInitialize>("execInitialize", {21}),
            method<&XFAContainerImpl::execEvent>("execEvent", {21}),
        });
    return own;
}

}
