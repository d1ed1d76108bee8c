/*
 * Reads a document's base address and passes its wishes for web and file access to the host. Each
 * question is a cab of parameters with the address under "URL", and the host's answer is returned
 * unchanged. Reaching an address and reading a file go through openURLWithParams; taking data goes
 * through transferURL, which also gets the holder for a later permission.
 */
#include "forms/util/web/web_urls.h"

#include "forms/host/values/cab.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <new>

namespace {

enum AccessKind : std::int32_t { toReach = 1, toTakeData = 2, toTakeScripts = 3 };

bool mayReach(PDDoc document, const CAS::Text& url, bool phoneHomeCheck)
{
    CAS::Cab parameters = CAS::Cab::create();
    parameters.putText("URL", url);
    parameters.putBool("PhonehomeCheck", phoneHomeCheck);
    return PeluViewUserInterface.openURLWithParams(document, toReach, parameters.handle());
}

}

FormString GetDocumentBaseURI(PDDoc document)
{
    const CosObj uri = Cos.getDictEntry(Cos.getDocRoot(PDModel.getCosDoc(document)), "URI"_atom);
    // A missing URI dictionary and a Base that is no string both end in the empty result.
    const auto base
        = IsDict(uri) ? GetDictValueOfType(uri, "Base"_atom, CosKind::string) : std::nullopt;
    if (!base)
        return {};
    // Cut at a NUL, it could name another host than the one that the person is asked about.
    std::int32_t length = 0;
    const char* bytes = Cos.getStringBytes(*base, &length);
    std::string address;
    for (const char byte : std::string_view(bytes, length))
        address += byte ? std::string{byte} : "%00";
    return FormString::plain(address);
}

bool AreURLsAccessAllowed(
    PDDoc document, const CAS::Text& first, const CAS::Text& second, bool phoneHomeCheck)
{
    if (!document)
        return true;
    // The second address is asked about only if the first is allowed and the two differ, so one
    // address never leads to two questions.
    return mayReach(document, first, phoneHomeCheck)
        && (second.isEmpty() || second.compare(first) == 0
            || mayReach(document, second, phoneHomeCheck));
}

bool MayGoOnToURL(PDDoc document, const CAS::Text& url)
{
    return mayReach(document, url, false);
}

bool MayReadFile(PDDoc document, const CAS::Text& path)
{
    // The same number as toTakeData, which goes to transferURL instead.
    constexpr std::int32_t toReadFile = 2;
    CAS::Cab parameters = CAS::Cab::create();
    parameters.putText("URL", path);
    return PeluViewUserInterface.openURLWithParams(document, toReadFile, parameters.handle());
}

bool RequestURLAccess(PDDoc document, const CAS::Text& url, bool hasScripts,
    void (*allowedLater)(PDDoc), const CAS::Text& destination)
{
    if (url.isEmpty())
        return true;
    CAS::Cab parameters = CAS::Cab::create();
    parameters.putText("URL", url);
    parameters.putText("dstURL", destination);
    // AllocOrRaise comes first, so without memory no holder is built and the host isn't asked.
    // After the call this function neither keeps nor frees the holder.
    auto* holder = allowedLater ? new (AllocOrRaise(sizeof(URLAccessHolder)))
                       URLAccessHolder{allowedLater}
                                : nullptr;
    return PeluViewUserInterface.transferURL(destination.isEmpty() ? document : nullptr,
        hasScripts ? toTakeScripts : toTakeData, parameters.handle(), holder);
}
