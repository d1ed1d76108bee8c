/*
 * Gets the document of a file, from its window or by opening it, and brings an XFA form to life
 * where no window does so. A caller makes a FormFile, hands its document to one of the loading
 * functions and may then have a returned form recalculated. These steps share the loading flags in
 * the document's context: keepsAnswers, set when a form is loaded, decides later whether
 * RecalculateReturnedForm does anything. The remaining functions tell from workflow entries and
 * identifiers where a copy comes from, and list the PDFs of a folder.
 */
#include "forms/document/workflow/datasets/form_file.h"

#include "forms/document/pageview/documents/documents.h"
#include "forms/document/pageview/documents/named_copies.h"
#include "forms/document/workflow/doc_form_state.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/events/event_dispatch.h"
#include "forms/document/xfa_form/field_adaptor.h"
#include "forms/document/xfa_form/loading/choices_elsewhere.h"
#include "forms/document/xfa_form/loading/form_loading.h"
#include "forms/engine/base/at_end.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/document_ids.h"
#include "forms/util/screen/error_reports.h"
#include "forms/util/strings/identifiers.h"
#include "forms/xfa/form/calculation/queues.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/xfa.h"

#include <algorithm>
#include <string>
#include <utility>

namespace {

void loadForm(PDDoc document, bool keepsAnswers, bool areTotalsOld = false)
{
    constexpr std::int32_t asForAWindow = 1;
    // Other documents are left as they are, so callers needn't ask first whether theirs is an XFA
    // form.
    if (PeluView.findViewDoc(document) || !XFA.isXFADocument(document))
        return;
    guardCallback([&] {
        // The context is made here if there is none yet, for the flags have to be in place before
        // the conversion below.
        if (const xqRef form{GetOrCreateDocumentContext(document)}) {
            form->loading().isWatched = false;
            form->loading().keepsAnswers = keepsAnswers;
            if (areTotalsOld)
                form->loading().replaceSentTotals();
        }
    });
    XFA.convertDocumentForm(document, asForAWindow);
}

}

FormFile::FormFile(const CAS::Path& path)
{
    // The path goes in, and document and view come back in the same struct.
    ViewOfDocFile shown{.path = path};
    FindViewForDocFile(shown);
    document_ = shown.document;
    view_ = shown.view;
    if (document_)
        return;
    const auto authorize
        = hostCallback<[](PDDoc locked) { return PeluView.authorizeDoc(locked); }>();
    document_ = PDModel.openDoc(path.handle(), path.fileSystem(), authorize, true);
    if (document_)
        NameCopiesApart(document_);
}

FormFile::FormFile(PDDoc document)
    : document_{document}
    , view_{document ? PeluView.findViewDoc(document) : nullptr}
{
}

FormFile::~FormFile()
{
    // tryHost keeps an error of closing in here, since a destructor must not raise.
    if (document_ && !view_)
        tryHost([&] { PDModel.closeDoc(document_); });
}

PDDoc FormFile::release()
{
    // With document_ null, the destructor has nothing to close.
    return std::exchange(document_, nullptr);
}

void LoadFormWithoutWindow(PDDoc document)
{
    loadForm(document, false);
}

void LoadReturnedForm(PDDoc document)
{
    loadForm(document, true);
}

void LoadWithOldTotals(PDDoc document)
{
    loadForm(document, true, true);
}

// A total that somebody has corrected stays.
void RecalculateReturnedForm(PDDoc document, const FieldAdaptor& changed)
{
    const xqRef form{FindDocumentContext(document, true)};
    if (!form || !form->loading().keepsAnswers)
        return;
    if (const XFANode& entry = changed.getXFANode()) { // which may set the price of an item
        // Compared by address, so that another field of the same name doesn't count as changed.
        const auto isChanged = [&](const XFANodeImpl& field) { return &field == entry.get(); };
        form->loading().followData({.isGiven = isChanged, .isNamed = isChanged, .isNow = true});
    }
    form->loading().keepsAnswers = false;
    form->loading().takeValuesOfItsDay(); // the person has heard of those
    // Sets the flag again on every way out, or the next change would find it off and return at the
    // top.
    const AtEnd end([&] { form->loading().keepsAnswers = true; });
    ReportingEngineErrors([&] {
        // Must come before recalculate(). If somebody writes 25 over a total of 30, that field's
        // own calculation would otherwise put the 30 back.
        if (const XFAFormModel model = GetXFAFormModel(form->getAppModel()))
            model->queues().dropCalculations(
                [&](const XFANodeImpl& field) { return &field == changed.getXFANode().get(); });
        form->events().recalculate();
    });
}

bool IsAsSent(const DocFormState& form)
{
    return form.getWorkflowState() != WorkflowState::distributedForm
        && !form.getWorkflowText("submissionId").isEmpty();
}

bool IsCalculatedAsSent(const DocFormState& form)
{
    return IsAsSent(form) && !form.getWorkflowBool("withoutScripts");
}

std::vector<CAS::Path> ListPDFsBeside(const CAS::Path& file)
{
    // Counts all items that are looked at, not only PDFs: if the first 500 are pictures, the list
    // stays empty.
    constexpr int mostFiles = 500;
    const CAS::Path folder = file.parent();
    std::vector<CAS::Path> files;
    Path item = nullptr;
    const FolderItems items
        = PeluSupport.firstFolderItem(folder.fileSystem(), folder.handle(), nullptr, &item);
    if (!items)
        return files;
    int count = 0;
    do {
        // The path takes over the item, and item is null again before the next one is fetched.
        CAS::Path other = CAS::Path::own(std::exchange(item, nullptr), folder.fileSystem());
        if (other.isPDFOrFDF(false, CAS::Path::Kind::pdf) && !other.isSame(file))
            files.push_back(std::move(other));
    } while (++count < mostFiles && PeluSupport.nextFolderItem(items, nullptr, &item));
    PeluSupport.endFolderItems(items);
    return files;
}

CAS::Text GetIdOfCopy(PDDoc document, DocIdPart part)
{
    const std::string id = GetDocIdBytes(document, part);
    // Older Firefoxes give every file that they save this one.
    constexpr std::string_view ofAll
        = "\x01\x23\x45\x67\x89\xAB\xCD\xEF\xFE\xDC\xBA\x98\x76\x54\x32\x10";
    // Two empty parts are equal as well and give an empty text.
    if (id == GetDocIdBytes(document, DocIdPart::permanent) || id == ofAll)
        return {};
    return BytesToHexText({reinterpret_cast<const std::uint8_t*>(id.data()), id.size()});
}
