/*
 * Puts an interface of engine strings and value kinds over XMPMetadata, which each wrapper owns.
 * Most calls run inside callToolkit, which turns an XMP_Error into an engine message that names
 * the operation. Registration, thumbnails and date comparison don't, so their callers see
 * XMP_Error itself. The getters copy a found value out and report whether there was one. Prefixes
 * are shared by the process, unlike the properties.
 */
#include "forms/xfa/xmp/xmp_wrapper.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/locale/lc_time.h"
#include "forms/xfa/xmp/toolkit/metadata.h"
#include "forms/xfa/xmp/toolkit/namespaces.h"

namespace {

// Runs the call and passes its result on. The format must hold one %s for the toolkit's message.
// Exceptions other than XMP_Error go through untouched.
template <class Call> auto callToolkit(const char* messageFormat, Call call)
{
    try {
        return call();
    } catch (const XMP_Error& error) {
        ThrowEngineMessage(xqMessage::fromTemplate(messageFormat).substituteString(error.message));
    }
}

// Leaves `out` as it was when there is no node, so callers can preset a default.
bool copyValue(const XMPNode* node, xqString& out)
{
    if (node)
        out = node->value;
    return node;
}

// All zero for what is no time.
XMPDateTime timeOfDay(const xqString& text)
{
    std::optional<LcTime> time = LcTime::parseISO(text);
    if (!time)
        time = LcTime::parse(text, GetDefaultTimePicture(), {});
    if (!time)
        return {};
    time->setLocalZone();
    return {.hasTime = true,
        .hour = time->getHour(),
        .minute = time->getMinute(),
        .second = time->getSecond(),
        .nanosecond = time->getMillisecond() * 1'000'000};
}

// 0 for what is no array.
std::uint32_t arrayOptions(XMPValueKind kind)
{
    return kind == XMPValueKind::orderedArray    ? xmpArray | xmpOrdered
        : kind == XMPValueKind::unorderedArray   ? xmpArray
        : kind == XMPValueKind::alternativeArray ? xmpArray | xmpAlternative
                                                 : 0;
}

}

XMPWrapper::XMPWrapper()
    : metadata_{std::make_unique<XMPMetadata>()}
{
    // Done for every wrapper, but only the first call in the process can add the namespace; later
    // ones find it known.
    RegisterNamespace(PromotedDescNamespace(), "desc");
}

XMPWrapper::XMPWrapper(const xqString& packet)
    : XMPWrapper()
{
    // A packet that can't be parsed counts as no packet: parse fails before it changes anything,
    // so the wrapper stays empty and usable.
    try {
        if (!packet.isEmpty())
            metadata_->parse(packet);
    } catch (const XMP_Error&) {
    }
}

// Defined here because unique_ptr needs the complete XMPMetadata to delete it, and metadata.h is
// included above.
XMPWrapper::~XMPWrapper() = default;

void XMPWrapper::RegisterNamespace(const xqString& uri, const xqString& prefix)
{
    RegisterXMPNamespace(uri, prefix);
}

xqString XMPWrapper::PromotedDescNamespace()
{
    // The namespace constants last as long as the program, so a borrowed string can't outlive its
    // text.
    return xqString::borrow(XMPNamespace::promotedDesc);
}

xqString XMPWrapper::DublinCoreNamespace()
{
    return xqString::borrow(XMPNamespace::dublinCore);
}

xqString XMPWrapper::PDFNamespace()
{
    return xqString::borrow(XMPNamespace::pdf);
}

xqString XMPWrapper::PDFAIdNamespace()
{
    return xqString::borrow(XMPNamespace::pdfaId);
}

xqString XMPWrapper::XMPBasicNamespace()
{
    return xqString::borrow(XMPNamespace::basic);
}

xqString XMPWrapper::XMPMMNamespace()
{
    return xqString::borrow(XMPNamespace::mediaManagement);
}

// The alternative held by `value` must fit `kind`: real takes a double, integer and boolean an
// int32, and text, URI, date and time a string. A mismatch makes std::get throw
// std::bad_variant_access, which callToolkit doesn't translate. Arrays ignore the value and are
// made empty.
void XMPWrapper::SetProperty(
    const xqString& ns, const xqString& name, XMPValueKind kind, const Value& value)
{
    callToolkit("SXMPMeta::SetProperty: %s", [&] {
        switch (kind) {
        case XMPValueKind::text:
            return metadata_->setProperty(ns, name, std::get<xqString>(value));
        case XMPValueKind::real:
            return metadata_->setReal(ns, name, std::get<double>(value));
        case XMPValueKind::integer:
            return metadata_->setInteger(ns, name, std::get<std::int32_t>(value));
        case XMPValueKind::dateTime:
            // Parsed inside the call, so that an invalid date is reported as a failure of
            // SetProperty; for timeOfDay below, unreadable text becomes zero instead.
            return metadata_->setDate(ns, name, XMPDateTime::parse(std::get<xqString>(value)));
        case XMPValueKind::timeOfDay:
            return metadata_->setDate(ns, name, timeOfDay(std::get<xqString>(value)));
        case XMPValueKind::boolean:
            // Any number but 0 is true, so 2 is written as True.
            return metadata_->setBoolean(ns, name, std::get<std::int32_t>(value) != 0);
        case XMPValueKind::orderedArray:
        case XMPValueKind::unorderedArray:
            return metadata_->setProperty(ns, name, {}, arrayOptions(kind));
        case XMPValueKind::uri:
            return metadata_->setProperty(ns, name, std::get<xqString>(value), xmpURI);
        // Nothing is set for this kind; such arrays come from AppendArrayItem or SetLocalizedText.
        case XMPValueKind::alternativeArray:
            break;
        }
    });
}

void XMPWrapper::DeleteProperty(const xqString& ns, const xqString& name)
{
    callToolkit("SXMPMeta::DeleteProperty: %s", [&] { metadata_->deleteProperty(ns, name); });
}

void XMPWrapper::AppendArrayItem(
    const xqString& ns, const xqString& array, XMPValueKind kind, const xqString& value)
{
    // A kind that isn't an array gives 0, and the call then does nothing.
    if (const std::uint32_t options = arrayOptions(kind))
        callToolkit("SXMPMeta::AppendArrayItem: %s",
            [&] { metadata_->appendArrayItem(ns, array, options, value); });
}

void XMPWrapper::SetArrayItem(const xqString& ns, const xqString& array, std::int32_t index,
    const xqString& value, ItemKind kind)
{
    callToolkit("SXMPMeta::SetArrayItem: %s", [&] {
        if (kind == ItemKind::text)
            metadata_->setArrayItem(ns, array, index, value);
        else if (kind == ItemKind::structure)
            metadata_->setArrayItem(ns, array, index, {}, xmpStruct);
    });
}

void XMPWrapper::SetLocalizedText(const xqString& ns, const xqString& name, const xqString& value)
{
    callToolkit("SXMPMeta::SetLocalizedText: %s",
        [&] { metadata_->setLocalizedText(ns, name, "x-default", value); });
}

void XMPWrapper::SetQualifier(const xqString& ns, const xqString& property,
    const xqString& qualifierNS, const xqString& qualifier, const xqString& value)
{
    callToolkit("SXMPMeta::SetQualifier: %s",
        [&] { metadata_->setQualifier(ns, property, qualifierNS, qualifier, value); });
}

void XMPWrapper::ScrubProperties(const xqString& ns)
{
    callToolkit("XMPWrapper::ScrubProperties: %s", [&] {
        // Works on a list of names taken beforehand, so deleting in the loop doesn't disturb it.
        for (const xqAtom name : metadata_->listProperties(ns))
            metadata_->deleteProperty(ns, name.view());
    });
}

// Accepts only JPEG data in base64 and returns false, with nothing changed, for all else. The data
// isn't decoded or checked.
bool XMPWrapper::AddThumbnail(
    const xqString& contentType, const xqString& transferEncoding, const xqString& data)
{
    // "image/" has 6 characters, so "image/jpeg" and "JPEG" both pass the comparison, but
    // "image/jpg" doesn't.
    const xqString format = contentType.substring(contentType.view().starts_with("image/") ? 6 : 0);
    if (transferEncoding != "base64" || format.compareNoCase("jpeg") != 0)
        return false;
    using namespace XMPNamespace;
    // The empty structure must be appended first: the path below names the last item, which would
    // otherwise be the previous thumbnail, or none.
    metadata_->appendArrayItem(basic, "Thumbnails", xmpAlternative, {}, xmpStruct);
    const std::string item = XMPMetadata::composeArrayItemPath("Thumbnails", XMPMetadata::lastItem);
    metadata_->setStructField(basic, item, image, "format", "JPEG");
    metadata_->setStructField(basic, item, image, "image", data);
    return true;
}

bool XMPWrapper::GetProperty(const xqString& ns, const xqString& name, xqString& out) const
{
    return callToolkit("SXMPMeta::GetProperty: %s",
        [&] { return copyValue(metadata_->getProperty(ns, name), out); });
}

bool XMPWrapper::GetArrayItem(
    const xqString& ns, const xqString& array, std::int32_t index, xqString& out) const
{
    return callToolkit("SXMPMeta::GetArrayItem: %s",
        [&] { return copyValue(metadata_->getArrayItem(ns, array, index), out); });
}

bool XMPWrapper::GetQualifier(const xqString& ns, const xqString& property,
    const xqString& qualifierNS, const xqString& qualifier, xqString& out) const
{
    return callToolkit("SXMPMeta::GetQualifier: %s", [&] {
        return copyValue(metadata_->getQualifier(ns, property, qualifierNS, qualifier), out);
    });
}

xqString XMPWrapper::SerializeToBuffer(std::uint32_t format) const
{
    // Formats 0 and 1 give the same text; larger numbers give an empty string instead of an error.
    if (format > 1)
        return xqString::getEmpty();
    return callToolkit("SXMPMeta::SerializeToBuffer: %s", [&] { return metadata_->serialize(); });
}

xqString XMPWrapper::CurrentDateTimeUTC()
{
    return xqString{XMPDateTime::nowInUTC().format()};
}

// Negative, 0 or positive as `a` is earlier than, equal to or later than `b`, with zones taken
// into account. Text that is no date, the empty string included, throws XMP_Error.
int XMPWrapper::CompareDateTime(const xqString& a, const xqString& b)
{
    return XMPDateTime::parse(a).compare(XMPDateTime::parse(b));
}
