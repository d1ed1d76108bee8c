/*
 * Pairs data files with forms that open in an external view. Each entry stands for one form, which
 * may be open or still expected, and collects the files waiting for it. WF_FormDidOpen looks for
 * an entry by address and id, ties it to the document and imports its files; those that cannot be
 * taken yet are put back for the next opening. When the view goes, an entry without files is
 * erased, and one with files stays behind without a document. Documents that belong to a portfolio
 * get no entry here.
 */
#include "forms/document/actions/receive/expected_forms.h"

#include "forms/document/actions/form_actions.h"
#include "forms/document/actions/receive/portfolio_routes.h"
#include "forms/document/datafiles/data_errors.h"
#include "forms/document/datafiles/data_file_names.h"
#include "forms/document/formdata/above/actions.h"
#include "forms/document/formdata/import/fdf_import.h"
#include "forms/document/formdata/import/waiting_imports.h"
#include "forms/document/formdata/import/xml_data_import.h"
#include "forms/document/pageview/documents/documents.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/document_ids.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/marked_string.h"
#include "forms/util/web/url_escape.h"
#include "forms/xfa/dom/node/node.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/xfa.h"

#include <algorithm>
#include <list>

namespace {

// Ids are cut to this many bytes both when stored and when compared, or longer ones would never be
// equal.
constexpr std::size_t idLength = 16;

struct WaitingFile {
    DataFile file;
    CAS::Text source;
};

// `document` ties an entry to the form while it is open. Finding the entry at an opening goes by
// address and id alone.
struct ExpectedForm {
    PDDoc document;
    std::string address;
    std::string id;
    std::vector<WaitingFile> files;
};

// The newest first. Never destroyed: at exit the host may be gone.
std::list<ExpectedForm>& expectedForms()
{
    static auto& forms = *new std::list<ExpectedForm>;
    return forms;
}

auto findFormOf(PDDoc document)
{
    return std::ranges::find(expectedForms(), document, &ExpectedForm::document);
}

bool hasToDoWithPortfolio(PDDoc document)
{
    return IsPortfolio(document) || CoreTool.isDocInPortfolio(document);
}

std::string addressOf(PDDoc document)
{
    std::string address = GetDocFileDisplayString(document);
    // Makes file addresses comparable with escaped ones: "my form.pdf" becomes "my%20form.pdf".
    // The search goes on from the replaced place, and the replacement holds no space, so the loop
    // ends.
    if (address.starts_with("file:"))
        for (std::size_t at = 0; (at = address.find(' ', at)) != address.npos;)
            address.replace(at, 1, "%20");
    return address;
}

bool matches(const ExpectedForm& form, PDDoc document, const std::string& address)
{
    const auto isAt = [&](const std::string& other) {
        return CompareStringsNoCase(address.c_str(), other.c_str()) == 0;
    };
    // An entry without an address matches nothing, not even a document whose own address is empty.
    if (form.address.empty() || isAt(form.address))
        return !form.address.empty();
    // The same form may be reached by another address. Its last component must still agree, and
    // then the id decides, or without an id the unescaped address.
    if (GetURLLastComponent(address).compare(GetURLLastComponent(form.address)) != 0)
        return false;
    return form.id.empty()
        ? isAt(UnescapeURL(form.address).value_or(""))
        : GetDocIdBytes(document, DocIdPart::permanent).substr(0, idLength) == form.id;
}

// These two answer whether the file is to wait for the form's next opening. An import may put
// another one in its place.

bool importXDP(PDDoc document, WaitingFile& waiting)
{
    const DataFile file = waiting.file;
    const piDocumentContext* context = FindDocumentContext(document);
    // Without an XFA context the data is turned into FDF and imported into the ordinary fields. It
    // does not wait again, whatever comes of it.
    if (!context) {
        if (const SharedFDF data
            = OwnedFDF{XFA.convertXMLFileToPDFTree(file->fileSystem(), file->handle())})
            ImportFDFIntoDoc(
                nullptr, document, data, {.checkOrigin = true, .origin = waiting.source});
        return false;
    }
    // The form model does not exist yet, so the file is kept for a later opening.
    if (!context->getFormModel())
        return true;
    // If approval is still open, ImportPendingXFAData has the file with the pending import;
    // letting it wait here too would import it twice.
    if (RequestImportApproval(
            document, {.origin = waiting.source, .file = file}, false, ImportPendingXFAData))
        ImportXDPDataIntoDoc(document, *file);
    return false;
}

bool importFDF(ViewDoc view, PDDoc document, WaitingFile& waiting)
{
    const SharedFDF data = OpenFDFFile(*waiting.file);
    const bool hasScripts = IsDict(Cos.getDictEntry(RequireFDFDict(data.get()), "JavaScript"_atom));
    if (!RequestImportApproval(document,
            {.origin = waiting.source, .data = data, .file = waiting.file}, hasScripts,
            ImportPendingFDF))
        return false;
    DataFile replacement;
    const bool isImported = ImportReceivedFDF(view, document, data,
        {.keptFile = &replacement, .checkOrigin = true, .origin = waiting.source});
    // The caller puts back `waiting.file`, so the replacement must be in place before the result
    // is returned.
    if (replacement)
        waiting.file = replacement;
    return !isImported;
}

}

void AddExpectedForm(
    PDDoc document, std::string address, DataFile file, std::string id, const CAS::Text& source)
{
    // Only a file for a document that already has an entry joins that entry, whose address and id
    // then stay as they are. Otherwise a new entry goes to the front, where searches meet it
    // first.
    auto form = document && file ? findFormOf(document) : expectedForms().end();
    if (form == expectedForms().end())
        form = expectedForms().insert(
            expectedForms().begin(), {document, std::move(address), id.substr(0, idLength)});
    if (file)
        form->files.push_back({std::move(file), source});
}

void ForgetAllExpectedForms()
{
    expectedForms().clear();
}

void WF_FormDidOpen(ViewDoc view)
{
    const PDDoc document = PeluView.getPDFDocument(view);
    if (!document || !PeluView.isViewDocExternal(view) || hasToDoWithPortfolio(document))
        return;
    const std::string address = addressOf(document);
    const auto form = std::ranges::find_if(expectedForms(),
        [&](const ExpectedForm& each) { return matches(each, document, address); });
    // An entry without files lets data that arrives while the form is open find it by its
    // document.
    if (form == expectedForms().end())
        return AddExpectedForm(document, address, nullptr);

    CAS::Text addressText = CAS::Text::fromUTF8(address);
    ESHFT.checkURLAccess(document, URLAccess::file, addressText.handle(), false, false);
    // Has to precede the imports: AddExpectedForm finds this entry by the document when a file is
    // put back.
    form->document = document;
    // The list is taken out first, since files put back during the loop go into form->files and
    // must not be tried again in this round. An error ends the import of one file only.
    for (WaitingFile& waiting : std::exchange(form->files, {}))
        ReportImportError(view, tryHost([&] {
            if (SniffDataFile(*waiting.file) == formatXDP ? importXDP(document, waiting)
                                                          : importFDF(view, document, waiting))
                AddExpectedForm(document, address, waiting.file, {}, waiting.source);
        }));
}

void ForgetExpectedFormsOfViewDoc(ViewDoc view)
{
    const PDDoc document = PeluView.getPDFDocument(view);
    if (hasToDoWithPortfolio(document))
        return RemovePortfolioRoutes(document);
    const auto form = findFormOf(document);
    if (form == expectedForms().end())
        return;
    // Files left over still wait for the form, but the handle may soon belong to another document,
    // so the entry gives it up.
    if (form->files.empty())
        expectedForms().erase(form);
    else
        form->document = nullptr;
}
