/*
 * Reads and writes the value of a data node straight in its XML, whether that is an element, an
 * attribute or a piece of text. A read takes the raw text and passes it through the picture; a
 * write formats it, withdraws the null state and then replaces the text. Public changes run inside
 * one wrapper that tells the model first and the peers after it. Null can be stated by the nil
 * attribute, by a mark on the element or by the text being empty, depending on the described type.
 * The last answer is cached, and each write drops it here and in the values around, since their
 * text includes this one.
 */
#include "forms/xfa/data/nodes/data_value.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/locale/picture.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/nodes/data_xml.h"
#include "forms/xfa/dom/kinds/text_node.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/security/base/elements.h"

#include <unicode/uchar.h>

struct XFADataValueImpl::Picture {
    xqString text;
    std::optional<xqLocaleFallbackList> locale;
    // False for an empty picture. When true, the text functions are tried before the general ones.
    bool isForText;
};

namespace {

// Attributes give null here, so metadata never adds to the text of the value that has it.
XFADataValueImpl* asContent(XFANodeImpl* child)
{
    auto* value = castObject<XFADataValueImpl>(child);
    return value && !value->isMetadata() ? value : nullptr;
}

// What "href" brought in isn't saved. Once any of it is changed, all of it is: an element with
// content reads no file again.
void keepExternalContent(xqNodeImpl& changed)
{
    // An attribute has no parent in the DOM, so the climb begins at its owner.
    const xqAttrImpl* attribute = castObject<xqAttrImpl>(&changed);
    xqNodeImpl* outermost = nullptr;
    // The climb ends at the first unmarked element. With one "href" inside another, the outer one
    // wins, because later finds replace earlier ones.
    for (xqNodeImpl* xml = attribute ? attribute->getOwnerElement() : &changed;
         xml && xml->isMarked(); xml = xml->getParentNode())
        if (FindDataAttribute(xml->getParentNode(), "href"_xa))
            outermost = xml;
    if (outermost)
        outermost->setMarked(false, true);
}

xqString withLatinDigits(const xqString& text)
{
    xqString result = xqString::getEmpty();
    for (std::size_t at = 0; at < text.length();) {
        const char32_t c = text.nextCodePoint(at);
        // ICU gives -1 for what is no decimal digit, and that is copied as it is. The Arabic-Indic
        // digit three gives 3, so "3" is appended.
        const int digit = u_charDigitValue(static_cast<UChar32>(c));
        result.appendCodePoint(digit < 0 ? c : U'0' + static_cast<char32_t>(digit));
    }
    return result;
}

}

XFADataValueImpl::XFADataValueImpl(const XFANodeInit& init)
    : XFADataNodeImpl(init, XFATag::dataValue)
{
}

// Defined here because the unique_ptr needs the complete Picture, which the header only declares.
XFADataValueImpl::~XFADataValueImpl() = default;

bool XFADataValueImpl::isMetadata() const
{
    // Asked of the XML each time, so giving the node another XML node is enough to turn data into
    // metadata or back.
    return getXMLNode() && getXMLNode()->getNodeType() == XMLNodeType::attribute;
}

xqNodeImpl* XFADataValueImpl::getValueNode() const
{
    xqNodeImpl* text = nullptr;
    const xqElementImpl* element = getXMLElement();
    for (xqNodeImpl* xml = element ? element->getFirstChild() : nullptr; (xml = SkipToContent(xml));
         xml = xml->getNextSibling()) {
        // A second text, a text with a node of its own or any other element ends the search with
        // null: "<a>5</a>" gives the text "5", "<a>5<b/></a>" gives null. Event scripts and
        // signatures are passed over, as they are no part of the value.
        if (xml->isText() && !text && !xml->getAttachedObject())
            text = xml;
        else if (!IsEventScriptElement(*xml) && xml->getNamespaceURI() != GetDSigNamespace())
            return nullptr;
    }
    return text;
}

xqString XFADataValueImpl::getContentType() const
{
    // A stated type wins over the guess from the content, so XHTML inside an element that states
    // another type isn't rich text.
    if (const xqAttrImpl* type = FindDataAttribute(getXMLNode(), "contentType"_xa))
        return type->getNodeValue();
    return getXMLElement() && IsXHTML(SkipToContent(getXMLElement()->getFirstChild()))
        ? "text/html"_xq
        : xqString::getEmpty();
}

bool XFADataValueImpl::isRichText() const
{
    return getContentType().compareNoCase("text/html") == 0;
}

xqString XFADataValueImpl::readText()
{
    if (!getXMLNode())
        return xqString::getEmpty();
    if (isRichText())
        return CollectXMLValues(getXMLNode());
    if (const xqNodeImpl* text = getValueNode())
        return text->getNodeValue();
    // An attribute or a text has its value in the node itself. In the DOM an element has none, so
    // its text is put together from the values inside, in their order: with "1", an element
    // holding "2" and "3", the result is "123". Values inside that are null add nothing.
    xqString text = getXMLNode()->getNodeValue();
    for (XFANodeImpl* child : children())
        if (XFADataValueImpl* value = asContent(child))
            text.append(value->getValue());
    return text.isNull() ? xqString::getEmpty() : text;
}

xqString XFADataValueImpl::getValue(NullCheck check)
{
    // Where nothing is stated, the text is read as it is: if that is empty, so is the result.
    const bool isEmpty = check == NullCheck::yes && getStatedNull().value_or(false);
    return parseWithPicture(isEmpty ? xqString::getEmpty() : readText());
}

void XFADataValueImpl::writeText(const xqString& text)
{
    const xqNode xml = getXMLNode();
    if (!xml || !xml->getOwnerDocument())
        ThrowEngineError(EngineError::internal);
    // The simple case: one text node, or the attribute itself, takes the new text and nothing else
    // in the element moves.
    if (xqNodeImpl* carrier = xml->isElement() ? getValueNode() : xml.get()) {
        carrier->setNodeValue(text);
        keepExternalContent(*carrier);
        // A marked text is left out when saving, so one that now has content must lose its mark.
        if (carrier->isMarked() && !text.isEmpty())
            carrier->setMarked(false, false);
        return;
    }

    // Asked before anything is removed, because the answer can depend on the XHTML child that goes
    // below.
    const bool wasRichText = isRichText();
    // The snapshot is needed as removing changes the list. The parent is checked again in case an
    // earlier removal has already taken this child away.
    for (const XFANode& child : children().snapshot())
        if (asContent(child.get()) && child->getParent() == this)
            child->remove();
    // The next sibling is fetched before the child loses its place. Rich text goes with its
    // elements; otherwise only texts go, and what has a node of its own stays.
    for (xqNode next = xml->getFirstChild(); next;)
        if (const xqNode child = std::exchange(next, next->getNextSibling());
            !child->getAttachedObject() && (wasRichText || child->isText()))
            xml->removeChild(child.get());
    if (xqAttrImpl* type = wasRichText ? FindDataAttribute(xml.get(), "contentType"_xa) : nullptr)
        getXMLElement()->removeAttributeNode(type);
    // A plain value gets a text node even for an empty text, while emptied rich text leaves none.
    if (!wasRichText || !text.isEmpty())
        xml->appendChild(xml->getOwnerDocument()->createTextNode(text));
    keepExternalContent(*xml);
}

void XFADataValueImpl::storeValue(const xqString& text)
{
    const xqString stored = formatWithPicture(text);
    // With "exclude" an empty value is a null one. The mark is set last, since clearNull and
    // writeText can both take it off.
    const bool isLeftOut
        = stored.isEmpty() && getXMLElement() && getNullType() == XFANullType::exclude;
    clearNull();
    writeText(stored);
    if (isLeftOut)
        getXMLNode()->setMarked(true, false);
}

// Who listens to a value often writes it too: it doesn't hear its own news come back.
template <class Change> void XFADataValueImpl::change(Notify notify, const Change& change)
{
    // Keeps the node alive while listeners run, as one of them may drop the last other reference.
    const XFANode held(this);
    change();
    if (XFADataModelImpl* model = getDataModel())
        model->noteValueChanged(*this);
    // The model has been told by now in either case; this only spares the peers.
    if (notify == Notify::no)
        return;
    // Only the call that sets the flag resets it. A change made from within a notification finds
    // it set and leaves it to the outer call.
    const bool deafens = getPeer(0) && !ignoresNotifications();
    if (deafens)
        setIgnoresNotifications(true);
    const AtEnd listenAgain([&] {
        if (deafens)
            setIgnoresNotifications(false);
    });
    notifyPeers(XFANotification::valueChanged, xqString::getEmpty(), nullptr);
}

void XFADataValueImpl::setValue(const xqString& text, Notify notify)
{
    change(notify, [&] {
        storeValue(text);
        // A text can't be read from inside a null value, so the values around stop being null. An
        // empty text leaves them as they are.
        if (!text.isEmpty())
            endNullAround();
        // A default isn't saved.
        if (notify == Notify::yes && !text.isEmpty())
            makeNonDefault();
    });
}

std::optional<bool> XFADataValueImpl::getStatedNull()
{
    if (isNull_)
        return isNull_;
    if (const xqAttrImpl* nil = getXMLElement() ? getXMLElement()->getNilAttribute() : nullptr) {
        // Read now, because clearNull below removes this attribute. With the type "exclude", for
        // instance, nil="true" goes and the element is marked instead.
        const bool isNull = nil->getValueAtom() == "true"_xa;
        // The data is brought into the form that its description asks for.
        if (const auto type = getDescribedNullType(); type && type != XFANullType::xsi && isNull) {
            const DocumentChangeGuard guard(*this);
            clearNull();
            setNullState(true);
        }
        return isNull;
    }
    const XFANullType type = getNullType();
    // No answer here means that the text decides. For "xsi" without the attribute the answer is
    // false, even if the text is empty.
    if (type == XFANullType::empty)
        return std::nullopt;
    return type == XFANullType::exclude && isMarked();
}

bool XFADataValueImpl::isNull()
{
    const std::optional<bool> stated = getStatedNull();
    // With the type "empty", the text "" is null and "0" is not.
    return stated ? *stated : getValue(NullCheck::no).isEmpty();
}

// What is inside a null value is neither read nor, with "exclude", saved.
void XFADataValueImpl::endNullAround()
{
    // Climbs as long as the parent is a value too, which also makes the cast valid. For c inside b
    // inside a, b and a are cleared but not c. Metadata stops at once: an attribute with text
    // doesn't end the null of its element.
    for (XFADataValueImpl* value = asContent(this); value && value->isProperty();) {
        value = static_cast<XFADataValueImpl*>(value->getParent());
        value->clearNull();
    }
}

void XFADataValueImpl::clearNullState()
{
    forgetNull();
    // Must come before the reading, since text beside elements counts only once it has a node.
    adoptLooseText();
    if (!readText().isEmpty()) {
        clearNull();
        endNullAround();
    }
    if (XFADataModelImpl* model = getDataModel())
        model->noteValueChanged(*this);
}

void XFADataValueImpl::forgetNull()
{
    // The answer for an outer value can rest on the text in here, so it is dropped all the way up
    // to the first parent that is no value.
    for (auto* value = this; value; value = castObject<XFADataValueImpl>(value->getParent()))
        value->isNull_.reset();
}

void XFADataValueImpl::clearNull()
{
    forgetNull();
    if (xqAttrImpl* nil = getXMLElement() ? getXMLElement()->getNilAttribute() : nullptr)
        getXMLElement()->removeAttributeNode(nil);
    // With other types the mark isn't about null, for example on content that "href" brought in,
    // and has to stay.
    if (isMarked() && getNullType() == XFANullType::exclude)
        getXMLNode()->setMarked(false, false);
}

void XFADataValueImpl::setNullState(bool isNull)
{
    const XFANullType type = getNullType();
    // A picture may turn even an empty value into some stored text, so with one the writing is
    // done in any case. It comes before the steps below because it withdraws the attribute, the
    // mark and the cached answer that they set.
    if (isNull && (picture_ || isRichText() || !readText().isEmpty()))
        storeValue(xqString::getEmpty());
    if (type == XFANullType::xsi && getXMLElement())
        getXMLElement()->setNil(isNull ? "true"_xa : "false"_xa);
    else if (type == XFANullType::exclude && getXMLNode() && isMarked() != isNull)
        getXMLNode()->setMarked(isNull, false);
    // For the type "empty" this is the only trace: after setNull(false) an empty value isn't null
    // until something is written.
    isNull_ = isNull;
}

void XFADataValueImpl::setNull(bool isNull, Notify notify)
{
    change(notify, [&] {
        clearNull();
        setNullState(isNull);
    });
}

void XFADataValueImpl::setPicture(
    const xqString& picture, const std::optional<xqLocaleFallbackList>& locale, bool isForText)
{
    // The first picture stays. The same text given again is accepted, but its locale and isForText
    // are then ignored.
    if (!picture_)
        picture_.reset(new Picture{picture, locale, isForText && !picture.isEmpty()});
    else if (picture_->text != picture)
        ThrowXFAError(XFAError::secondPictureClause, {getName().view(), picture, picture_->text});
}

xqString XFADataValueImpl::parseWithPicture(const xqString& stored)
{
    if (!picture_)
        return stored;
    const xqLocaleFallbackList locale = picture_->locale ? *picture_->locale : resolveLocale();
    if (picture_->isForText && xqPicture::isText(picture_->text))
        if (const auto value = xqPicture::parseText(stored, picture_->text, locale))
            return *value;
    // Also reached when the text functions gave no result. What doesn't match the picture comes
    // back as stored.
    const xqPicture::Result result = xqPicture::parse(locale, stored, picture_->text);
    return result.isMatch ? result.text : stored;
}

xqString XFADataValueImpl::formatWithPicture(const xqString& value)
{
    if (!picture_)
        return value;
    const xqLocaleFallbackList locale = picture_->locale ? *picture_->locale : resolveLocale();
    if (picture_->isForText && xqPicture::isText(picture_->text))
        if (const auto stored = xqPicture::formatText(value, picture_->text, locale))
            return *stored;
    const xqPicture::Result result = xqPicture::format(locale, value, picture_->text);
    if (!result.isMatch)
        return value;
    // Whoever gets the data reads "20240201" in any country, unless the picture names one.
    const bool namesLocale = picture_->text.view().find("(") < picture_->text.view().find("{");
    // A missing character counts as the largest position. In "date(de){DD.MM.YYYY}" the "(" is at
    // 4 and the "{" at 8, so a locale is named and the digits stay; in "num{zz9}" there is no "(",
    // so they become Latin.
    return namesLocale ? result.text : withLatinDigits(result.text);
}

// Beside other content, the text that was the whole value needs a node of its own.
void XFADataValueImpl::adoptLooseText()
{
    if (!getXMLElement() || getValueNode() || isRichText())
        return;
    xqNodeImpl* first = SkipToContent(getXMLElement()->getFirstChild());
    xqNodeImpl* last = getXMLElement()->getLastChild();
    while (last && !last->isElement() && !last->isText())
        last = last->getPreviousSibling();
    // Only the two ends are looked at. The first text goes before the present first child, the
    // last one behind all. References keep both while nodes are attached.
    const xqNode ends[] = {first, last};
    for (const xqNode& xml : ends)
        if (xml && xml->isText() && !xml->getAttachedObject())
            attachChild(*makeRef<XFADataValueImpl>(XFANodeInit{nullptr, getModel(), xml.get()}),
                xml.get() == first ? getFirstChild() : nullptr);
}

void XFADataValueImpl::noteChildAdded(XFANodeImpl& child)
{
    XFADataNodeImpl::noteChildAdded(child);
    if (XFADataValueImpl* content = asContent(&child); content && child.getXMLNode())
        change(Notify::yes, [&] {
            // The cached answers were given without the new text. If it has any, this value and
            // those around it stop being null; then a text that was the whole value until now gets
            // its own node.
            forgetNull();
            if (!content->readText().isEmpty())
                content->endNullAround();
            adoptLooseText();
        });
}

void XFADataValueImpl::noteChildRemoved(XFANodeImpl& child)
{
    XFADataNodeImpl::noteChildRemoved(child);
    // Only the cached answer goes. A nil attribute or a mark stays, as losing content doesn't end
    // a null state.
    if (asContent(&child) && child.getXMLNode())
        change(Notify::yes, [&] { forgetNull(); });
}

void XFADataValueImpl::loadXML(xqStreamFile& stream, bool ignoresRoot, XFALoadMode mode)
{
    // Its own text and its rich text have no nodes that could be replaced.
    XFANodeImpl::loadXML(
        stream, ignoresRoot, mode == XFALoadMode::append ? mode : XFALoadMode::replaceAll);
    change(Notify::no, [&] { forgetNull(); }); // it may have been emptied for nothing
}

void XFADataValueImpl::setMarked(bool isMarked)
{
    XFANodeImpl::setMarked(isMarked);
    // This text has no node that could be marked by itself, so it follows its element.
    if (xqNodeImpl* text = getValueNode())
        text->setMarked(isMarked, false);
}

void XFADataValueImpl::makeNonDefault(XFADepth depth)
{
    XFANodeImpl::makeNonDefault(depth);
    if (xqNodeImpl* text = getValueNode(); text && text->isExcluded())
        text->setExcluded(false, true);
}
