/*
 * Makes a piFieldMDP for a signature field and has it answer, change the form or be compared with
 * that of another document. The entries reach it through withLock, which checks form and field and
 * gives false after an engine error. Those that test or apply a lock use a context that is already
 * there, while reports and comparisons create one if need be. The locks live only as long as the
 * call.
 */
#include "forms/document/xfa_form/exports/signature_locks.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/exports/report_buffers.h"
#include "forms/document/xfa_form/locks/field_lock.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/values/text.h"
#include "forms/util/screen/error_reports.h"
#include "forms/xfa/dom/compare/comparison.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/xfa.h"

namespace {

template <class Use> bool withLock(piDocumentContext* context, CPDField* field, Use use)
{
    const xqRef form(context); // a script may close the document
    bool answer = false;
    if (!form || !field)
        return answer;
    // A field with an XFA node passes whatever its type is. Without one only a signature field
    // does, and its lock then gets a null node beside the dictionary.
    if (const XFANode node = field->getXFANode(true); node || field->getType() == "Sig"_atom)
        ReportingEngineErrors(
            [&] { answer = use(*form, piFieldMDP(*form, node, field->getDict())); });
    return answer;
}

template <class Compare>
bool compareLocks(
    PDDoc first, CPDField* firstField, PDDoc second, CPDField* secondField, Compare compare)
{
    // The second lock is made while the first is in use, so both contexts are held during the
    // comparison. If the first field has no lock to offer, the second document isn't looked at,
    // and the answer is false.
    return withLock(GetOrCreateDocumentContext(first), firstField,
        [&](piDocumentContext&, const piFieldMDP& one) {
            return withLock(GetOrCreateDocumentContext(second), secondField,
                [&](piDocumentContext&, const piFieldMDP& other) { return compare(one, other); });
        });
}

template <class Report>
bool reportOnLock(
    PDDoc document, CPDField* field, void** outReport, std::int32_t* length, Report report)
{
    *length = 0;
    // The length is zero by now in case withLock gives up early. The buffer is written by
    // HandOverReport alone, so a caller who frees it regardless of the answer has to start with
    // null.
    return withLock(GetOrCreateDocumentContext(document), field,
        [&](piDocumentContext&, const piFieldMDP& lock) {
            return HandOverReport((lock.*report)(), outReport, length);
        });
}

}

bool XFAHasFieldMDPLock(PDDoc document, CPDField* field, HostText method)
{
    return CAS::Text::fromTextHandle(method).utf8() == "FieldMDP"
        && withLock(FindDocumentContext(document), field,
            [](piDocumentContext&, const piFieldMDP& lock) { return lock.hasLock(); });
}

bool XFAAddFieldMDPReference(PDDoc document, CPDField* field, CosObj signature)
{
    return withLock(
        FindDocumentContext(document), field, [&](piDocumentContext&, const piFieldMDP& lock) {
            return lock.addSignatureReference(signature);
        });
}

bool XFAUpdateFieldMDPNodes(PDDoc document, CPDField* field)
{
    return withLock(FindDocumentContext(document), field,
        [](piDocumentContext&, const piFieldMDP& lock) { return lock.addSelfReference(); });
}

bool XFAApplyFieldMDPAccess(PDDoc document, CPDField* field, std::uint32_t changes, bool update)
{
    return withLock(
        FindDocumentContext(document), field, [&](piDocumentContext& form, const piFieldMDP& lock) {
            // Scripts run only if the caller wants it and the lock reports that applying it had an
            // effect.
            if (lock.applyAccess(changes) && update) {
                DocFlagsGuard flags(document);
                form.events().recalculate();
                // A script of the calculation may have closed the document. The context is still
                // held by withLock, but the guard must not go back to the document's flags.
                if (!form.getDocument())
                    flags.dismiss();
            }
            // True as well when nothing had to change: the answer says that the field was found
            // and no error came up.
            return true;
        });
}

bool XFAGetFieldMDPReport(PDDoc document, CPDField* field, void** outReport, std::int32_t* length)
{
    return reportOnLock(document, field, outReport, length, &piFieldMDP::getCanonicalManifest);
}

bool XFAGetFieldMDPAnalysisLog(
    PDDoc document, CPDField* field, void** outReport, std::int32_t* length)
{
    return reportOnLock(document, field, outReport, length, &piFieldMDP::getCanonicalLockedFields);
}

bool XFAFieldMDPManifestsEqual(
    PDDoc first, CPDField* firstField, PDDoc second, CPDField* secondField)
{
    return compareLocks(
        first, firstField, second, secondField, [](const piFieldMDP& one, const piFieldMDP& other) {
            // Two fields without locks are not equal here. Both need one before their manifests
            // are compared.
            return one.hasLock() && other.hasLock()
                && CompareXFANodes(one.getManifest().get(), other.getManifest().get());
        });
}

bool XFAFieldMDPLockedNodesEqual(
    PDDoc first, CPDField* firstField, PDDoc second, CPDField* secondField)
{
    return compareLocks(first, firstField, second, secondField,
        [&](const piFieldMDP& one, const piFieldMDP& other) {
            // Number and order count: nodes A and B against A alone differ, and so do A, B and B,
            // A if the two nodes are unlike. Two empty lists are equal.
            const bool isSame = std::ranges::equal(one.getLockedNodes(), other.getLockedNodes(),
                [](const XFANode& a, const XFANode& b) {
                    return CompareXFANodes(a.get(), b.get());
                });
            // With this preference on, both logs are requested through the table and their buffers
            // freed unread. The result of the comparison is already settled.
            if (PeluView.getBoolPref("AVPrivate", "LogFieldMDPAnalysis", false))
                for (const auto& [document, field] :
                    {std::pair{first, firstField}, {second, secondField}}) {
                    // Starts as null because the entry leaves it alone when it doesn't get as far
                    // as a report.
                    void* report = nullptr;
                    std::int32_t length = 0;
                    XFA.getFieldMDPAnalysisLog(document, field, &report, &length);
                    PeluSupport.freeMemory(report);
                }
            return isSame;
        });
}
