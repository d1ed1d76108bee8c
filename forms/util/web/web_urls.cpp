#include "forms/util/web/web_urls.h"

#include "forms/host/values/cab.h"
#include "pellumo/api/pelu_view_user_interface.h"

bool OpenWebURL(PDDoc document, const CAS::Text& url, bool phoneHomeCheck)
{
    if (!document)
        return true;
    CAS::Cab parameters = CAS::Cab::create();
    parameters.putText("URL", url);
    parameters.putBool("PhonehomeCheck", phoneHomeCheck);
    return PeluViewUserInterface.openURLWithParams(document, 1, parameters.handle());
}

bool OpenWebURLs(
    PDDoc document, const CAS::Text& first, const CAS::Text& second, bool phoneHomeCheck)
{
    return OpenWebURL(document, first, phoneHomeCheck)
        && (second.isEmpty() || second.compare(first) == 0
            || OpenWebURL(document, second, phoneHomeCheck));
}

bool TransferURL(PDDoc document, const CAS::Text& url, int mode, std::intptr_t value,
    const CAS::Text& destination)
{
    if (mode != 0 && mode != 1)
        return false;
    if (url.isEmpty())
        return true;
    CAS::Cab parameters = CAS::Cab::create();
    parameters.putText("URL", url);
    parameters.putText("dstURL", destination);
    return PeluViewUserInterface.transferURL(
        destination.isEmpty() ? document : nullptr, mode + 2, parameters.handle(), value);
}
