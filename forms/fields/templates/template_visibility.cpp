#include "forms/fields/templates/page_templates.h"

#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/templates/template_names.h"
#include "forms/fields/tree/field_tree_notifications.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <iterator>

// A page becomes a hidden template, and back, as another dictionary with the same contents and
// annotations. Nothing of the old one goes before all of the new one is there.

namespace {

// The document's fields stay while their widgets are on no page.
class FieldLock {
public:
    explicit FieldLock(PDDoc document)
        : document_(document)
    {
        SetDocFieldLockProp(document_, 1);
    }
    ~FieldLock() { SetDocFieldLockProp(document_, 0); }
    FieldLock(const FieldLock&) = delete;
    FieldLock& operator=(const FieldLock&) = delete;

private:
    PDDoc document_;
};

struct PageCopy {
    CosObj source;
    CosObj destination;
};

bool copyAbsentEntry(CosObj key, CosObj, void* data)
{
    const auto& copy = *static_cast<const PageCopy*>(data);
    const Atom name = Cos.getNameAtom(key);
    const Atom ownOfEachPage[] = {"Type"_atom, "Parent"_atom, "B"_atom};
    if (std::ranges::find(ownOfEachPage, name) == std::end(ownOfEachPage)
        && !Cos.dictHasKey(copy.destination, name))
        CopyDictEntry(copy.source, name, copy.destination);
    return true;
}

void copyMissingEntries(CosObj source, CosObj destination)
{
    PageCopy copy{source, destination};
    Cos.enumerateEntries(source, hostCallback<copyAbsentEntry>(), &copy);
}

void moveWidgets(CosObj page)
{
    CosObj annotations = Cos.getDictEntry(page, "Annots"_atom);
    for (std::int32_t i = 0; IsArray(annotations) && i < Cos.getArrayLength(annotations); ++i) {
        CosObj annotation = Cos.getArrayItem(annotations, i);
        if (PDModel.getAnnotType(PDModel.annotFromCosObj(annotation)) == "Widget"_atom)
            Cos.putDictEntry(annotation, "P"_atom, page);
    }
}

CosObj MakeTemplateFromPage(PDPage page)
{
    CosObj source = PDModel.getPageCosObj(page);
    CosDoc document = Cos.getObjectDoc(source);
    CosObj result = Cos.newDictionary(document, true, 8);
    for (const Atom key : {"MediaBox"_atom, "CropBox"_atom, "Rotate"_atom, "Hid"_atom, "Dur"_atom,
             "Trans"_atom, "Resources"_atom})
        CopyDictEntry(source, key, result, false, true);
    Cos.putDictEntry(result, "Type"_atom, Cos.newName(document, false, "Template"_atom));
    copyMissingEntries(source, result);
    return result;
}

// A new last page.
HeldPage InsertPageFromTemplate(PDDoc document, CosObj source)
{
    auto page = HeldPage::own(PDModel.createPage(
        document, PDModel.getPageCount(document) - 1, GetRectEntry(source, "MediaBox"_atom)));
    const std::int32_t error = tryHost([&] {
        CosObj dictionary = PDModel.getPageCosObj(page.get());
        Cos.removeDictEntry(dictionary, "Resources"_atom);
        copyMissingEntries(source, dictionary);
        // Pages that are shown already take their turn from here alone.
        PDModel.setPageRotate(page.get(), PDModel.getPageRotate(page.get()));
    });
    if (error) {
        const std::int32_t index = PDModel.getPageNumber(page.get());
        const FieldLock lock{document};
        PDModel.deletePages(document, index, index);
        raiseHostError(error);
    }
    return page;
}

}

bool HideTemplate(PDDoc document, const FormString& name)
{
    bool isHidden = false;
    const std::int32_t error = tryHost([&] {
        CosObj pageDict = FindTemplateName(document, TemplateTree::visible, name);
        const std::int32_t index = PDModel.pageFromCosObj(pageDict);
        if (PDModel.getPageCount(document) < 2 || index < 0
            || !IsNull(FindTemplateName(document, TemplateTree::hidden, name)))
            return;

        const auto page = HeldPage::own(PDModel.acquirePage(document, index));
        CosObj hidden = MakeTemplateFromPage(page.get());
        PutTemplateName(document, TemplateTree::hidden, name, hidden);
        const std::int32_t refused = tryHost([&] {
            const FieldLock lock{document};
            PDModel.deletePages(document, index, index);
        });
        if (refused)
            return RemoveTemplateName(document, TemplateTree::hidden, name);
        moveWidgets(hidden);
        RemoveTemplateName(document, TemplateTree::visible, name);
        isHidden = true;
    });
    return !error && isHidden;
}

bool ShowTemplate(PDDoc document, const FormString& name)
{
    bool isShown = false;
    const std::int32_t error = tryHost([&] {
        CosObj hidden = FindTemplateName(document, TemplateTree::hidden, name);
        if (IsNull(hidden))
            return;
        const HeldPage page = InsertPageFromTemplate(document, hidden);
        moveWidgets(PDModel.getPageCosObj(page.get()));
        PutTemplateName(document, TemplateTree::visible, name, PDModel.getPageCosObj(page.get()));
        RemoveTemplateName(document, TemplateTree::hidden, name);
        Cos.destroyObject(hidden);
        isShown = true;
    });
    return !error && isShown;
}
