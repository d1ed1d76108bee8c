#pragma once

#include "forms/engine/xml/element.h"
#include "pellumo/api/types.h"

// The extra data of annotations, whose XFDF only other plug-ins know.

// Both get the XML of the whole annotation. False, with the output as it was, when nobody converts
// it.
class piExDataXFDFHandler {
public:
    virtual ~piExDataXFDFHandler() = default;
    virtual bool exDataToXFDF(const xqString& input, xqString& output) = 0;
    virtual bool xfdfToExData(const xqString& input, xqString& output) = 0;
};

// Asks the registered procedures in turn, until one accepts.
class piExDataXFDFProcs final : public piExDataXFDFHandler {
public:
    bool exDataToXFDF(const xqString& input, xqString& output) override;
    bool xfdfToExData(const xqString& input, xqString& output) override;
};

// Entries 53 and 54 of the XFA table, for the export and the import. False for no procedure.
using ExDataXFDFProc = bool (*)(HostText input, HostText output);
bool RegisterExDataToXFDFProc(ExDataXFDFProc procedure);
bool RegisterXFDFToExDataProc(ExDataXFDFProc procedure);

// Appends the first node of what the handler makes of the holder of `exData`. An error of the
// engine is shown to the person and costs the extra data alone.
using ExDataDirection = bool (piExDataXFDFHandler::*)(const xqString&, xqString&);
void ConvertExData(piExDataXFDFHandler& handler, ExDataDirection direction,
    const xqElementImpl& exData, xqNodeImpl& target);
