/*
 * Lets registered procedures translate the extra data of annotations, with one list for each
 * direction. Both directions share convert, which serialises the annotation, offers it to the list
 * in order of registration and parses the accepted answer into the target's document.
 */
#include "forms/document/datafiles/xfdf/ex_data.h"

#include "forms/document/datafiles/xfdf/nodes.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/strings/engine_strings.h"

#include <vector>

namespace {

using ProcList = std::vector<ExDataXFDFProc>;
ProcList ExDataToXFDFProcs;
ProcList XFDFToExDataProcs;

bool add(ProcList& list, ExDataXFDFProc procedure)
{
    if (procedure)
        list.push_back(procedure);
    return procedure;
}

bool offer(const ProcList& list, const xqString& input, xqString& output)
{
    // A procedure may register another.
    for (std::size_t i = 0; i < list.size(); ++i) {
        // A new text for each procedure, so that nothing written by one that declined gets into
        // the next one's answer.
        const CAS::Text converted;
        if (list[i](NewASTextFromXQString(input).handle(), converted.handle())) {
            output = xqString{converted.utf8()};
            return true;
        }
    }
    return false;
}

void convert(const ProcList& list, const xqElementImpl& exData, xqNodeImpl& target)
{
    if (list.empty())
        return;
    ReportingEngineErrors([&] {
        xqString output;
        if (!offer(list, SerializeXFDFNode(exData.getParentNode()), output))
            return;
        // The wrapper lets an answer with several nodes at its top parse. A declaration may stand
        // only at the very start of XML, so it is removed before the wrapping.
        const xqElement nodes = ParseXFDFElement(*GetDocumentOf(target),
            "<nodes>" + std::string{SkipXMLDeclaration(output)} + "</nodes>");
        // Otherwise a line break ahead of the first element would be the first child and be
        // appended in its place.
        nodes->removeWhitespaceChildren(false);
        if (nodes->hasChildNodes())
            target.appendChild(nodes->getFirstChild());
    });
}

}

bool RegisterExDataToXFDFProc(ExDataXFDFProc procedure)
{
    return add(ExDataToXFDFProcs, procedure);
}

bool RegisterXFDFToExDataProc(ExDataXFDFProc procedure)
{
    return add(XFDFToExDataProcs, procedure);
}

void ConvertExDataToXFDF(const xqElementImpl& exData, xqNodeImpl& target)
{
    convert(ExDataToXFDFProcs, exData, target);
}

void ConvertXFDFToExData(const xqElementImpl& exData, xqNodeImpl& target)
{
    convert(XFDFToExDataProcs, exData, target);
}
