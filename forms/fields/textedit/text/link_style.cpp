/*
 * Lets a link in the text open its target through the host. A click reaches handleEvent, which
 * hands the target to OpenTextLink, and that asks the viewer for permission before the web link is
 * opened.
 */
#include "forms/fields/textedit/text/link_style.h"

#include "forms/host/values/cab.h"
#include "forms/util/strings/engine_strings.h"
#include "pellumo/api/pelu_view_user_interface.h"
#include "pellumo/api/web_link.h"

piStyleAnchor::piStyleAnchor(PDDoc document)
    : document_(document)
{
}

piStyleAnchor::piStyleAnchor(const piStyleAnchor& source, std::size_t from, std::size_t to)
    : xqStyleAnchor(source, from, to)
    , document_(source.document_)
{
}

xqRef<xqTextNestedStream> piStyleAnchor::cloneRange(std::size_t from, std::size_t to) const
{
    // The piece keeps the document, which it needs to be followed.
    return new piStyleAnchor(*this, from, to);
}

int piStyleAnchor::handleEvent(const xqTextPosnBase&, int)
{
    // The link may be gone once the person has been asked.
    const xqString target = getHref();
    return OpenTextLink(document_, target);
}

bool OpenTextLink(PDDoc document, const xqString& target)
{
    // The WebLink interface may be absent, and then no link opens.
    if (target.isEmpty() || !WebLink)
        return false;
    CAS::Cab request;
    request.putText("URL", NewASTextFromXQString(target));
    // A refusal ends here, before anything is opened.
    if (!PeluViewUserInterface.openURLWithParams(document, 0, request.handle()))
        return false;
    WebLink.openURL(PeluView.findViewDoc(document), target.c_str(), 0);
    return true;
}
