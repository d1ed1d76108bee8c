/*
 * Moves values between form fields and the data nodes bound to them. Loading brings dates, times,
 * images and rich text into the form's own shape and chooses between null, a default off value and
 * the text; saving writes the content back, with attributes or markup where its type needs them. A
 * field with multiple selection is bound to a data group instead, and its content is an exData
 * list that is copied to and from that group. keepsDefault travels down through the loading
 * helpers, so that content filled from data can go on counting as default.
 */
#include "forms/xfa/form/nodes/form_field.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/locale/lc_date.h"
#include "forms/engine/locale/picture.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/data/nodes/data_xml.h"
#include "forms/xfa/dom/kinds/multi_select_node.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/calculation/queues.h"
#include "forms/xfa/form/calculation/script_dispatchers.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/value.h"

namespace {

xqNode copyInto(XFANodeImpl& node, const xqNodeImpl& xml)
{
    // The deep copy has no parent yet and leaves the source in place, so the caller can insert it
    // without taking anything out of the other tree.
    return node.requireModel().documentFor(node.getXMLNode()).importNode(xml, true);
}

// What comes from the data is no change of the form.
void takeAttribute(XFANodeImpl& content, XFATag tag, const xqString& text, bool keepsDefault)
{
    // Content that already agrees keeps its default state, since makeNonDefault is not reached.
    if (content.getText(tag) == text)
        return;
    const PeerNotificationMute mute(content);
    content.setXMLAttribute(GetXFATagAtom(tag), InternAtom(text));
    if (!keepsDefault)
        content.makeNonDefault();
}

void warnOfType(XFANodeImpl& content, const xqString& type)
{
    content.logError(
        MakeXFAError(XFAError::contentTypeMismatch, {type, content.getClassName().view()}, 2));
}

// True when it names a file.
bool loadImageAttributes(XFANodeImpl& image, XFADataValueImpl& data, bool keepsDefault)
{
    const xqString type = data.getContentType().isEmpty() ? "image/*"_xq : data.getContentType();
    if (type != "text/plain" && type.view().find("image/") == std::string_view::npos
        && !data.getValue().isEmpty())
        warnOfType(image, type);
    takeAttribute(image, XFATag::contentType, type, keepsDefault);
    // Data without an href sets an empty one, or the file name of earlier data would remain in the
    // image. A missing transferEncoding, in contrast, leaves the image's as it is.
    const xqAttrImpl* href = data.getXMLAttributeNode("href"_xa);
    takeAttribute(
        image, XFATag::href, href ? href->getNodeValue() : xqString::getEmpty(), keepsDefault);
    if (const xqAttrImpl* encoding = data.getXMLAttributeNode("transferEncoding"_xa))
        takeAttribute(image, XFATag::transferEncoding, encoding->getNodeValue(), keepsDefault);
    return href && !href->getNodeValue().isEmpty();
}

void saveImageAttributes(XFANodeImpl& image, XFADataValueImpl& data)
{
    // Without an element there is nothing that could carry the attributes.
    if (!data.getXMLElement())
        return;
    data.setContentType(image.getText(XFATag::contentType));
    if (const XFAAttribute href = image.peekAttribute(XFATag::href))
        data.setXMLAttribute("href"_xa, InternAtom(href->toString()));
}

void loadExData(XFAExDataImpl& exData, XFADataValueImpl& data, bool keepsDefault)
{
    const bool isNull = data.isNull();
    // Where the data states no type, null data keeps the type of the form, and other data counts
    // as plain text.
    xqString type = data.getContentType();
    if (type.isEmpty())
        type = isNull ? exData.getText(XFATag::contentType) : "text/plain"_xq;
    // Plain text is the one type that replaces the form's own. With "text/html" in the form, data
    // of type "text/xml" gives a warning and the form keeps "text/html".
    if (type == "text/plain")
        takeAttribute(exData, XFATag::contentType, type, keepsDefault);
    else if (type != "text/html" && type != exData.getText(XFATag::contentType))
        warnOfType(exData, type);

    const xqNodeImpl* markup
        = data.getXMLElement() ? data.getXMLElement()->getFirstChild() : nullptr;
    // White space and comments may precede the markup.
    while (markup && !markup->isElement())
        markup = markup->getNextSibling();
    // Null goes before markup. XHTML is adopted even if the type says plain text; another element
    // is adopted just when the type is a different one, and otherwise its text is taken.
    if (isNull)
        exData.setNull(true, {.keepsDefault = keepsDefault});
    else if (markup && (IsXHTML(markup) || type != "text/plain"))
        exData.adoptXMLContent(*copyInto(exData, *markup), keepsDefault);
    else
        exData.setValue(data.getValue(), {.keepsDefault = keepsDefault});
}

void saveRichText(const xqNodeImpl& markup, XFADataValueImpl& data)
{
    // Asked before the element is rewritten below.
    const bool statesType = FindDataAttribute(data.getXMLNode(), "contentType"_xa);
    // Peers are not told yet, as they would see the data empty. They hear of it once, at the end,
    // when markup and state fit together.
    data.setValue(xqString::getEmpty(), XFADataValueImpl::Notify::no);
    // A text node left over from the plain value would stand beside the markup.
    if (xqNodeImpl* text = data.getValueNode())
        data.getXMLElement()->removeChild(text);
    data.getXMLElement()->appendChild(copyInto(data, markup));
    // The type is written where the data stated one before, or where the markup is not recognised
    // as rich text without it. Otherwise the data gets no attribute that it did not have.
    if (statesType || !data.isRichText())
        data.setContentType("text/html"_xq);
    data.setMarked(false);
    data.clearNullState();
    data.makeNonDefault(XFADepth::deep);
    data.notifyPeers(XFANotification::valueChanged, xqString::getEmpty(), nullptr);
}

// "20260305", "2026-03-05+01:00" and "2026-03-05T00:00:00+01:00" are that day everywhere. Any other
// text stays, as "2026-03" does.
xqString dayAsTyped(const xqString& text)
{
    const std::string_view value = text.view();
    // A hyphen after the year means ten characters, as in "2026-03-05"; without it the day takes
    // eight, as in "20260305". "2026-03" has seven where ten are needed and is returned as it is.
    const std::size_t size = value.size() > 4 && value[4] == '-' ? 10 : 8;
    // What follows the day must begin like a zone or a time and hold no foreign character.
    // "2026-03-05-late" passes the first test with its hyphen and fails the second at the "l".
    if (value.size() < size
        || (value.size() > size
            && (std::string_view("Z+-T").find(value[size]) == value.npos
                || value.find_first_not_of("0123456789:.+-TZ") != value.npos)))
        return text;
    // The rest is cut off, not applied: a zone of "+01:00" does not shift the day. Digits that
    // make no valid day leave the text unchanged.
    const auto day = LcDate::parseISO(xqString(value.substr(0, size)));
    return day ? day->format(GetISODatePicture()) : text;
}

// As the field shows it, which is in the machine's zone. Any other text stays.
xqString timeAsTyped(const xqString& text)
{
    const auto time
        = xqPicture::formatTime(text, "HH:MM:SS.FFF"_xq, xqLocaleFallbackList::getDefault());
    if (!time)
        return text;
    const std::size_t sizeOfSeconds = 8;
    // Thousandths are kept if there are some: "08:00" becomes "08:00:00.000" and is cut to
    // "08:00:00", while "08:00:00.250" stays whole.
    return time->view().ends_with(".000") ? time->substring(0, sizeOfSeconds) : *time;
}

// Scripts read a date or a time by one picture, whether data or a person has given it.
xqString asTyped(const XFAContentImpl& content, const xqString& text)
{
    return content.getTag() == XFATag::date ? dayAsTyped(text)
        : content.getTag() == XFATag::time  ? timeAsTyped(text)
                                            : text;
}

// Browsers empty the data of a box that is off. Where the form begins with a value for that, its
// scripts know no other.
std::optional<xqString> findDefaultOff(XFAFieldImpl& field)
{
    // Members of an exclusion group have no default off here, so their empty data stays null.
    const auto off
        = castObject<XFAExclGroupImpl>(field.getParent()) ? std::nullopt : field.getOffValue();
    XFANodeImpl* const design = off ? field.getProto() : nullptr;
    // With the off value "0", a template that begins with "0" gives "0" for empty data. If it
    // begins with "1" or with nothing, the result is none and the field becomes null.
    return design && !off->isEmpty() && GetXFARawValueText(*design) == *off ? off : std::nullopt;
}

// The field's own, of the type that holds a selection.
XFAExDataImpl& getListContent(XFANodeImpl& field, bool keepsDefault)
{
    // Changing the kind of content is no change of the selection, so peers hear nothing of it.
    const PeerNotificationMute mute(field);
    XFANode content = &GetXFAValueContent(field);
    // Text content cannot hold one element per selected item. After this the content is exData,
    // which the cast at the end relies on.
    if (content->getTag() != XFATag::exData)
        content = static_cast<XFAValueImpl*>(content->getParent())->replaceContent(XFATag::exData);
    takeAttribute(*content, XFATag::contentType, "text/xml"_xq, keepsDefault);
    return static_cast<XFAExDataImpl&>(*content);
}

}

bool IsMultiSelectField(XFANodeImpl& node)
{
    XFANodeImpl* widget = node.getTag() == XFATag::field ? PeekXFAWidget(node) : nullptr;
    return widget && widget->getTag() == XFATag::choiceList
        && widget->getEnum<XFAOpen>(XFATag::open) == XFAOpen::multiSelect;
}

XFAFormFieldImpl::XFAFormFieldImpl(const XFANodeInit& init)
    : XFAFieldImpl(init)
    , XFADataBinding(static_cast<XFANodeImpl&>(*this))
{
}

bool XFAFormFieldImpl::isNull()
{
    // Empty data is not null for a field that shows its default off value: with "0" as that value
    // the field says "0" and counts as filled. If the field itself is empty too, it is null.
    XFADataNodeImpl* data = getBoundData();
    return data && data->getTag() == XFATag::dataValue
        ? data->isNull() && (isValueNull() || !findDefaultOff(*this))
        : isValueNull();
}

bool XFAFormFieldImpl::isValueNull()
{
    // A field without any content counts as null, so a caller that got false here may use the
    // content unchecked.
    auto* content = castObject<XFAContentImpl>(PeekXFAValueContent(*this));
    return !content || content->isEmptyValue();
}

void XFAFormFieldImpl::resetToDefault()
{
    // Without a prototype there is no default to go back to.
    if (!hasProto())
        return;
    const XFANode held(this);
    // Asked before the value is removed, so that the answer is about the state that is being
    // reset.
    const bool wasCorrected = IsXFAResultOverridden(*this);
    // Once the field's own value is gone, its content comes from the prototype again.
    if (XFANodeImpl* own = getChildByTag(XFATag::value, 0))
        own->remove();
    const XFANode content = &GetXFAValueContent(*this);
    notifyPeers(XFANotification::childValueChanged, xqString::getEmpty(), content.get());
    // The calculation may not have run since the form was opened, and waits for nothing then.
    if (XFAFormModelImpl* const form = wasCorrected ? XFAFormModelImpl::of(this) : nullptr)
        form->queues().collectScripts(*this);
}

void XFAFormFieldImpl::execEvent(const xqString& activity)
{
    XFAFormModelImpl* form = XFAFormModelImpl::of(this);
    // Names are compared without regard to case, so "Calculate" inside "calculate" does nothing. A
    // different event may run inside a running one.
    if (!form || std::ranges::any_of(runningEvents_, [&](const xqString& running) {
            return running.compareNoCase(activity) == 0;
        }))
        return;
    const XFANode held(this);
    runningEvents_.push_back(activity);
    // Nested events end before the outer one, so the last entry is this one, also when a script
    // throws.
    const AtEnd end([&] { runningEvents_.pop_back(); });
    form->executeEvent(activity, this);
}

bool XFAFormFieldImpl::validate()
{
    XFAFormModelImpl* form = XFAFormModelImpl::of(this);
    return !form || form->isValid(this, XFADepth::shallow);
}

void XFAFormFieldImpl::prepareData(XFADataNodeImpl& data, const XFABindOptions& options)
{
    // When the field is being attached, its own bind picture counts; otherwise the one that the
    // caller passes.
    const xqString picture
        = options.attaches ? PeekXFAText(this, {XFATag::bind, XFATag::picture}) : options.picture;
    if (picture.isEmpty())
        return;
    XFANodeImpl* design = GetXFATemplateNode(*this);
    // The cast relies on takesData, which admits data values alone for this class.
    static_cast<XFADataValueImpl&>(data).setPicture(picture,
        (design ? design : this)->resolveLocale(),
        GetXFATag(PeekXFAValueContent(*this)) == XFATag::text);
}

void XFAFormFieldImpl::loadValueFromData(XFADataNodeImpl& node, bool keepsDefault)
{
    auto& data = static_cast<XFADataValueImpl&>(node);
    const XFAContent content = castObject<XFAContentImpl>(&GetXFAValueContent(*this));
    if (!content)
        return;
    // Rich text chooses its own type and form of storage, so none of the steps below apply to it.
    if (auto* exData = castObject<XFAExDataImpl>(content.get()))
        return loadExData(*exData, data, keepsDefault);
    // The attributes come first, since they tell whether an image without text still names a file.
    const bool namesFile
        = content->getTag() == XFATag::image && loadImageAttributes(*content, data, keepsDefault);

    const XFAStoring how{.keepsDefault = keepsDefault};
    // The order matters: an image with an href but no text gets an empty text instead of null,
    // then empty data gives the default off value if there is one, and null after that. Other text
    // is brought to its usual shape first, and the compatibility flag decides whether it is stored
    // through setValue or setValueChecked.
    if (namesFile && data.isNull())
        content->setValue(xqString::getEmpty(), how);
    else if (const auto off = data.isNull() ? findDefaultOff(*this) : std::nullopt)
        content->setValue(*off, how);
    else if (data.isNull())
        content->setNull(true, how);
    else if (hasCompatibilityFlag(XFACompatibilityFlag::patchW2757988))
        content->setValue(asTyped(*content, data.getValue()), how);
    else
        content->setValueChecked(asTyped(*content, data.getValue()), XFARaw::yes, how);
}

void XFAFormFieldImpl::saveValueToData(XFADataNodeImpl& node)
{
    auto& data = static_cast<XFADataValueImpl&>(node);
    const XFAContent content = castObject<XFAContentImpl>(PeekXFAValueContent(*this));
    const bool isNull = isValueNull();
    // An image that names a file has no text, and one that is emptied must name none any more.
    if (content && content->getTag() == XFATag::image
        && (!isNull || !content->getText(XFATag::href).isEmpty()
            || data.getXMLAttributeNode("href"_xa)))
        saveImageAttributes(*content, data);
    // The image attributes had to be saved before this return, or an emptied image would leave its
    // old href in the data.
    if (isNull)
        return data.setNull(true);
    // Content exists here, because isValueNull is true without it.
    const XFANodeImpl* inner
        = content->getTag() == XFATag::exData ? content->peekOneOfChild() : nullptr;
    // Markup needs an element to stand in. Without one, or without XHTML, the plain text is saved.
    if (inner && inner->getTag() == XFATag::hashXHTML && data.getXMLElement())
        saveRichText(*inner->getXMLNode(), data);
    else
        data.setValue(content->getValue());
}

void XFAFormFieldImpl::releaseBindings()
{
    // Otherwise changes of the old item data would go on remaking the items of a field that has
    // given up its bindings.
    itemsListener = nullptr;
    XFADataBinding::releaseBindings();
}

void XFAFormFieldImpl::remove(XFADispatchers dispatchers)
{
    // Removal may drop the last other reference, and the model is still asked for afterwards.
    const XFANode held(this);
    XFAFieldImpl::remove(dispatchers);
    if (getModel() && dispatchers == XFADispatchers::release)
        getModel()->detachNode(*this);
}

void XFAFormFieldImpl::notifyPeers(std::uint32_t event, const xqString& argument, xqObjImpl* object)
{
    noteValidateChange(object);
    XFAFieldImpl::notifyPeers(event, argument, object);
}

void XFAFormChoiceListFieldImpl::loadValueFromData(XFADataNodeImpl& group, bool keepsDefault)
{
    const xqRef exData(&getListContent(*this, keepsDefault));
    // A copy is adopted, so the group keeps its own elements. The attribute that marks it as a
    // data node has no meaning in the field's content and is taken off.
    const xqNode copy = copyInto(*exData, *group.getXMLNode());
    if (xqAttrImpl* kind = FindDataAttribute(copy.get(), "dataNode"_xa))
        asElement(copy.get())->removeAttributeNode(kind);
    exData->adoptXMLContent(*copy, keepsDefault);
    // The listener follows the bound group; loading from another one leaves it as it is.
    if (getBoundData() == &group)
        listener_->watchValues();
}

void XFAFormChoiceListFieldImpl::saveValueToData(XFADataNodeImpl& group)
{
    auto* content = castObject<XFAContentImpl>(PeekXFAValueContent(*this));
    // Content of another kind, such as a date, holds no list, and the data stays untouched.
    if (content && content->getTag() != XFATag::text && content->getTag() != XFATag::exData)
        return;
    XFANode list = content && !content->isNull() ? content->peekOneOfChild() : nullptr;
    if (GetXFATag(list) != XFATag::hashXML) {
        // Read before getListContent, which may replace the content that holds the text.
        const xqString lines = content ? content->getValue() : xqString();
        const PeerNotificationMute mute(*this);
        XFAExDataImpl& exData = getListContent(*this, false);
        // The lines become a list with one element for each: "x\ny" ends in the data as a value
        // "x" and a value "y".
        exData.setValueText(lines);
        list = exData.peekOneOfChild();
    }

    // Its attributes are no part of the selection.
    for (const XFANode& child : group.children().snapshot())
        if (child->getParent() == &group && child->getXMLNode()->getParentNode())
            child->remove();
    for (const xqNodeImpl* xml = list->getXMLNode()->getFirstChild(); xml;
         xml = xml->getNextSibling()) {
        // White space between the items makes no data.
        if (!xml->isElement())
            continue;
        // The element must be in the group's XML before loadNode makes the data node for it.
        const xqNode copy = group.getXMLNode()->appendChild(copyInto(group, *xml));
        group.requireModel().loadNode(group, *copy, {});
        group.makeNonDefault();
    }
    // The values were replaced, so the listener has to be set on the new ones.
    if (getBoundData() == &group)
        listener_->watchValues();
    // Peers hear once of the whole selection, after the last value is in place.
    group.notifyPeers(XFANotification::valueChanged, xqString::getEmpty(), nullptr);
}
