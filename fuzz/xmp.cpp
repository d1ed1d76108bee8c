// What is read as XMP can be changed, and is written as XMP that can be read again.
//
// Needs: forms/engine/base forms/engine/base/io forms/engine/locale forms/engine/xml
// Needs: forms/engine/xml/io forms/engine/xml/query/document_order.cpp forms/host/files/file.cpp
// Needs: forms/host/files/path.cpp forms/xfa/security/base/elements.cpp forms/xfa/xmp/toolkit
// Needs: system forms/package/utf8_text.cpp

#include "forms/xfa/xmp/toolkit/metadata.h"
#include "forms/xfa/xmp/toolkit/namespaces.h"
#include "fuzz/engine.h"

#include <cstdlib>

namespace {

template <class Call> bool succeeds(Call call)
{
    try {
        call();
        return true;
    } catch (const XMP_Error&) {
        return false;
    }
}

}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size)
{
    return feedEngine(bytes, size, [](std::string_view text) {
        const char* dc = XMPNamespace::dublinCore;
        XMPMetadata metadata;
        // Expat lets these into names in Latin-1 and UTF-16, but not in UTF-8.
        if (!succeeds([&] { metadata.parse(text); })
            || text.find_first_of("\xAA\xB5\xBA") != text.npos)
            return;
        succeeds([&] {
            if (const XMPNode* item = metadata.getArrayItem(dc, "date", 1)) {
                const XMPDateTime date = XMPDateTime::parse(item->value);
                if (date.compare(XMPDateTime::parse(date.format())) != 0)
                    std::abort();
            }
        });
        succeeds([&] { metadata.setLocalizedText(dc, "title", "x-default", "a"); });
        succeeds([&] { metadata.appendArrayItem(dc, "creator", xmpOrdered, "a"); });
        succeeds([&] { metadata.setQualifier(dc, "date[1]", dc, "a", "b"); });
        if (!succeeds([&] { XMPMetadata{}.parse(metadata.serialize()); }))
            std::abort();
    });
}
