/*
 * Keeps one table for the whole process that ties each namespace URI to a single prefix;
 * registering looks the URI up first, so a prefix once given is not replaced.
 */
#include "forms/xfa/xmp/toolkit/namespaces.h"

#include "forms/engine/xml/xml_name.h"
#include "forms/xfa/xmp/toolkit/error.h"

#include <vector>

namespace {

struct Registration {
    // Both views point to constants or to the text of interned atoms; a view of a caller's
    // temporary string would dangle.
    std::string_view uri;
    std::string_view prefix;
};

std::vector<Registration>& registrations()
{
    using namespace XMPNamespace;
    static std::vector<Registration> all{{xml, "xml"}, {rdf, "rdf"}, {meta, "x"},
        {dublinCore, "dc"}, {basic, "xmp"}, {mediaManagement, "xmpMM"}, {rights, "xmpRights"},
        {image, "xmpGImg"}, {pdf, "pdf"}, {pdfaId, "pdfaid"}};
    return all;
}

}

xqAtom RegisterXMPNamespace(std::string_view uri, std::string_view prefix)
{
    if (uri.empty() || !IsXMPName(prefix))
        throw XMP_Error{XMP_Error::badSchema, "A namespace needs a URI and a prefix"};
    if (const xqAtom known = FindXMPPrefix(InternAtom(uri)))
        return known;
    auto& all = registrations();
    std::string free{prefix};
    // Tries the prefix itself, then with _1, _2 and so on: a new URI that suggests "dc" gets
    // "dc_1", as "dc" is in the table from the start.
    for (int i = 1; std::ranges::find(all, free, &Registration::prefix) != all.end(); ++i)
        free = std::string{prefix} + '_' + std::to_string(i);
    all.push_back({InternAtom(uri).view(), InternAtom(free).view()});
    return InternAtom(free);
}

xqAtom FindXMPPrefix(xqAtom uri)
{
    const auto found = std::ranges::find(registrations(), uri.view(), &Registration::uri);
    return found == registrations().end() ? xqAtom{} : InternAtom(found->prefix);
}

bool IsXMPName(std::string_view name)
{
    return name.find(':') == name.npos && GetPlainXMLName(InternAtom(name))->isValid;
}
