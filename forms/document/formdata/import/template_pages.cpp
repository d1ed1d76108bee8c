/*
 * Makes the pages that an FDF describes: each entry of its `Pages` array becomes one page, built
 * from one template or from several laid over one another, and the fields of a template are filled
 * right after it is spawned. SpawnFDFTemplatePages picks the target and runs Spawning over the
 * array with calculations paused; Spawning carries the count of templates and the file opened last
 * through the whole run. ShowSpawnedDocument then takes the values out of the result, opens its
 * window and imports them again there.
 */
#include "forms/document/formdata/import/template_pages.h"

#include "forms/document/datafiles/data_errors.h"
#include "forms/document/datafiles/data_file_names.h"
#include "forms/document/formdata/export/fdf_export.h"
#include "forms/document/formdata/form_reset.h"
#include "forms/document/formdata/import/fdf_import.h"
#include "forms/document/formdata/import/field_merge.h"
#include "forms/document/formdata/import/referenced_pdfs.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/templates/template_spawning.h"
#include "forms/fields/tree/calculation_pause.h"
#include "forms/fields/tree/field_tree_notifications.h"
#include "forms/host/tables/host_calls.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

namespace {

// The most that one FDF may spawn, whose pages may all share one long list of them.
constexpr int maxSpawnedTemplates = 10'000;

// Bad data end here: something that is no dictionary, an entry that is missing and one of another
// kind all raise the same error, so callers can use the result unchecked.
CosObj requireEntry(CosObj dictionary, Atom key, CosKind kind)
{
    const auto entry
        = IsDict(dictionary) ? GetDictValueOfType(dictionary, key, kind) : std::nullopt;
    if (!entry)
        RaiseFormDataError(FormDataError::badFDF);
    return *entry;
}

// "P0.order_0."
FormString renamePrefix(std::int32_t page, const FormString& name, std::int32_t index)
{
    const auto plain = [](const std::string& text) { return FormString::plain(text); };
    return plain('P' + std::to_string(page) + '.')
        .append(name)
        .append(plain('_' + std::to_string(index) + '.'));
}

struct Spawning {
    // False when a template could not be spawned.
    bool spawnPages(CosObj pages)
    {
        // Read once, before anything is spawned: the target grows in the loop, and the place of
        // each page is counted from this number.
        const std::int32_t firstPage = PDModel.getPageCount(target);
        std::int32_t page = 0;
        for (const CosObj entry : GetArrayItems(pages)) {
            std::int32_t index = 0;
            for (const CosObj each :
                GetArrayItems(requireEntry(entry, "Templates"_atom, CosKind::array)))
                if (!spawn(each, firstPage, page, index++))
                    return false;
            ++page;
        }
        return true;
    }

    bool spawn(CosObj entry, std::int32_t firstPage, std::int32_t page, std::int32_t index)
    {
        const CosObj reference = requireEntry(entry, "TRef"_atom, CosKind::dictionary);
        const FormString name
            = FormString::fromCosObj(requireEntry(reference, "Name"_atom, CosKind::string));
        const CosObj fields = Cos.getDictEntry(entry, "Fields"_atom);
        // `Fields` may be missing, but not be of another kind. The count runs over all pages
        // together: the 10,000th template still passes, the next one raises the error.
        if ((!IsNull(fields) && !IsArray(fields)) || ++count > maxSpawnedTemplates)
            RaiseFormDataError(FormDataError::badFDF);
        const auto renames = GetDictValueOfType(entry, "Rename"_atom, CosKind::boolean);
        // A missing `Rename` counts as true. The prefix keeps fields of the same template apart:
        // the second template of the third page, named "order", gets "P2.order_1.".
        const FormString prefix
            = !renames || Cos.getBoolean(*renames) ? renamePrefix(page, name, index) : FormString{};

        const CosObj file = Cos.getDictEntry(reference, "F"_atom);
        if (!IsNull(file))
            open(file);
        // A reference without a file means a template of the document itself, so without a
        // document there is nothing to take it from.
        const PDDoc source = IsNull(file) ? document : opened.document.get();
        if (!source)
            raiseHostError(errNoTemplate);
        const bool isNewPage = index == 0;
        // The first template of a page makes it, behind the page before; the others go over it. In
        // a target that had 3 pages, the first template is given page 2, and the second one page
        // 3, which is the new one.
        if (!SpawnPageFromTemplate(source, target, name, firstPage + page - isNewPage,
                spawnContent | spawnAnnots | (isNewPage ? spawnNewPage : spawnOverPage), prefix))
            return false;
        if (!IsNull(file))
            CopyDocumentScripts(source, target);

        ImportMisfits misfits;
        FieldMerge merge{target, document, data, budget, misfits, prefix};
        merge.apply(merge.listEntries(fields));
        return true;
    }

    // Thousands of pages may come from one large file.
    void open(CosObj file)
    {
        const CAS::Text name = GetFileSpecNameText(file, true, false);
        // Only the file opened last is kept, so entries that name the same file one after another
        // open it once.
        if (opened.document && name.compare(openedName) == 0)
            return;
        opened = OpenReferencedPDF(document, data, file, dataFile);
        openedName = name;
        // Stays true once a file was fetched, whatever comes after it.
        wasFetched |= opened.wasFetched;
    }

    PDDoc document;
    PDDoc target;
    CosDoc data;
    const CAS::Path& dataFile;
    ImportBudget budget;
    int count = 0;
    bool wasFetched = false;
    ReferencedPDF opened;
    CAS::Text openedName;
};

void setLongOperation(bool running)
{
    PeluView.setLongOperation(running, 0);
    // This table may be absent, unlike the view's. Its flag is the opposite one: idle means that
    // nothing runs.
    if (ESHFT)
        ESHFT.setEngineIdleState(!running);
}

}

bool HasTemplatePages(CosObj fdfDict)
{
    return IsArray(Cos.getDictEntry(fdfDict, "Pages"_atom));
}

SpawnedPages SpawnFDFTemplatePages(
    PDDoc document, CosDoc data, bool intoDocument, const CAS::Path& dataFile)
{
    const CosObj pages = Cos.getDictEntry(RequireFDFDict(data), "Pages"_atom);
    // Stays null only when the document itself takes the pages. Without a document a new one is
    // made even if `intoDocument` is set.
    OwnedPDDoc made{intoDocument && document ? nullptr : PDModel.createDoc()};
    Spawning spawning{document, made ? made.get() : document, data, dataFile};
    bool isWhole = false;
    WithoutCalculations(spawning.target, [&] {
        setLongOperation(true);
        // Tied to the scope, so that the long operation also ends when spawnPages raises an error.
        const AtEnd ended{[] { setLongOperation(false); }};
        isWhole = spawning.spawnPages(pages);
    });
    // A new document that is not whole goes away with `made`; the caller still learns whether
    // something was fetched.
    if (!isWhole)
        return {nullptr, spawning.wasFetched};
    return {made ? made.release() : document, spawning.wasFetched};
}

OwnedFDF TakeValuesOut(PDDoc document)
{
    if (!IsDict(GetFormDict(PDModel.getCosDoc(document))))
        return nullptr;
    // Must come before the reset, which would leave no values to gather.
    OwnedFDF values
        = BuildFDF(nullptr, document, Cos.getNullObject(), {.encoding = "PDFDocEncoding"_atom});
    ResetFormFields(document, Cos.getNullObject(), true);
    return values;
}

ViewDoc ShowSpawnedDocument(PDDoc document)
{
    // Owns a document that has no window yet, so that it is closed if opening one fails. Once the
    // window is there, the ownership is given up without closing.
    OwnedPDDoc unseen{PeluView.findViewDoc(document) ? nullptr : document};
    const SharedFDF values = TakeValuesOut(document);
    const ViewDoc view = PeluView.openDocWindow(document, nullptr);
    static_cast<void>(unseen.release());
    if (values)
        ImportFDFIntoDoc(view, document, values);
    return view;
}

PDDoc SpawnFDFTemplatePagesEntry(PDDoc document, CosDoc data, bool intoDocument)
{
    return SpawnFDFTemplatePages(document, data, intoDocument).document;
}
