#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/xfa/xmp/toolkit/error.h"

#include <memory>
#include <variant>

class XMPMetadata;

enum class XMPValueKind : std::uint32_t {
    text,
    real, // a double
    integer,
    dateTime, // text, of ISO 8601
    timeOfDay, // text
    boolean, // an integer
    orderedArray,
    unorderedArray,
    alternativeArray,
    uri,
};

// The metadata of a document, in the engine's strings. Errors are xqExFull with the name of the
// operation, except where XMP_Error is named.
class XMPWrapper {
public:
    using Value = std::variant<xqString, double, std::int32_t>;
    enum class ItemKind { text, structure };

    XMPWrapper();
    explicit XMPWrapper(const xqString& packet); // one that can't be read is an empty one
    ~XMPWrapper();

    static void RegisterNamespace(const xqString& uri, const xqString& prefix); // XMP_Error
    static xqString PromotedDescNamespace();
    static xqString DublinCoreNamespace();
    static xqString PDFNamespace();
    static xqString PDFAIdNamespace();
    static xqString XMPBasicNamespace();
    static xqString XMPMMNamespace();

    // Arrays are made empty; an alternative one isn't made.
    void SetProperty(
        const xqString& ns, const xqString& name, XMPValueKind kind, const Value& value = {});
    void DeleteProperty(const xqString& ns, const xqString& name);
    // The kind is that of the array, in case it must be made.
    void AppendArrayItem(
        const xqString& ns, const xqString& array, XMPValueKind kind, const xqString& value);
    void SetArrayItem(const xqString& ns, const xqString& array, std::int32_t index,
        const xqString& value, ItemKind kind);
    void SetLocalizedText(const xqString& ns, const xqString& name, const xqString& value);
    void SetQualifier(const xqString& ns, const xqString& property, const xqString& qualifierNS,
        const xqString& qualifier, const xqString& value);
    void ScrubProperties(const xqString& ns); // deletes them all
    // False for anything but a JPEG in Base64. XMP_Error.
    bool AddThumbnail(
        const xqString& contentType, const xqString& transferEncoding, const xqString& data);

    // False, with `out` as it was, for what isn't there. Items count from 1.
    bool GetProperty(const xqString& ns, const xqString& name, xqString& out) const;
    bool GetArrayItem(
        const xqString& ns, const xqString& array, std::int32_t index, xqString& out) const;
    bool GetQualifier(const xqString& ns, const xqString& property, const xqString& qualifierNS,
        const xqString& qualifier, xqString& out) const;
    // Formats 0 and 1 are RDF without the packet's wrapper; others are empty.
    xqString SerializeToBuffer(std::uint32_t format) const;

    static xqString CurrentDateTimeUTC();
    static int CompareDateTime(const xqString& a, const xqString& b); // XMP_Error

private:
    std::unique_ptr<XMPMetadata> metadata_;
};
