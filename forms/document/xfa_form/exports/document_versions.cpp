/*
 * Compares the XFA forms of two documents, and then has both analysed for the logs if a preference
 * asks for it. The comparison alone decides the result; the analysis comes after it and cannot
 * change it.
 */
#include "forms/document/xfa_form/exports/document_versions.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/exports/comparison/version_comparison.h"
#include "forms/util/screen/error_reports.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/xfa.h"

namespace {

// For their logs, which are written where that is wanted.
template <class Report> void analyse(std::initializer_list<PDDoc> documents, Report report)
{
    for (const PDDoc document : documents) {
        void* buffer = nullptr;
        std::int32_t length = 0;
        report(document, &buffer, &length);
        // The report is asked for its side effect; its text is not read here, so the buffer is
        // given back at once.
        PeluSupport.freeMemory(buffer);
    }
}

}

bool XFACompareDocumentVersions(
    PDDoc current, PDDoc other, std::int32_t mode, HostCab outDifferences)
{
    enum { changes = 1, design = 3 };
    const xqRef first(FindDocumentContext(current));
    const xqRef second(FindDocumentContext(other));
    // A document without a form gives the same false as two forms that differ.
    if (!first || !second)
        return false;
    bool isSame = false;
    ReportingEngineErrors([&] {
        using Packets = piCompareXFAVersions::Packets;
        // Only mode 3 narrows the comparison to the design. Every other number, 0 and 2 included,
        // compares all packets.
        isSame = piCompareXFAVersions(
            *first, *second, mode == design ? Packets::design : Packets::all, outDifferences)
                     .compare();
    });
    if (mode == design && PeluView.getBoolPref("AVPrivate", "LogDocModAnalysis", false))
        analyse({current, other}, [](PDDoc document, void** buffer, std::int32_t* length) {
            XFA.getDocModAnalysis(document, design, buffer, length);
        });
    if (mode == changes && PeluView.getBoolPref("AVPrivate", "LogChangeAnalysis", false))
        analyse({current, other}, [](PDDoc document, void** buffer, std::int32_t* length) {
            XFA.getChangeAnalysis(document, buffer, length);
        });
    return isSame;
}
