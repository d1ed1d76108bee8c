#include "forms/fields/templates/template_spawning.h"

#include "forms/fields/above/scripts.h"
#include "forms/fields/actions/action_field_names.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/appearance/content/page_forms.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/pages/annot_placement.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/templates/page_templates.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/undo/value_steps.h"
#include "forms/host/tables/host_callback.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <iterator>
#include <memory>
#include <numeric>
#include <type_traits>

namespace {

CosObj newContentStream(CosDoc document, std::string_view content)
{
    struct Source {
        ByteStream stream;
        ~Source() { PeluSupport.closeStream(stream); }
    } const source{PeluSupport.openMemoryReadStream(content.data(), content.size())};
    return Cos.newStream(document, true, source.stream, 0, false, Cos.getNullObject(),
        Cos.getNullObject(), static_cast<std::int64_t>(content.size()));
}

ShownPage shownPage(CosObj page)
{
    return {GetPageBox(page), GetPageRotate(page)};
}

// The action of a trigger of the page itself, as the host copies actions between documents.
void copyPageAction(CosObj source, PDDoc target, CosObj page, Atom trigger)
{
    PDAction action = GetTriggerAction(source, trigger, false);
    if (!PDModel.isActionValid(action) || !PDModel.canCopyAction(action))
        return;
    struct Destroy {
        void operator()(ActionClipboard copy) const { PDModel.destroyActionCopy(copy); }
    };
    const std::unique_ptr<std::remove_pointer_t<ActionClipboard>, Destroy> copy{
        PDModel.copyAction(action)};
    if (PDModel.canPasteAction(target, copy.get()))
        SetTriggerAction(page, trigger, PDModel.pasteAction(target, copy.get()), false);
}

struct Entries {
    CosObj source;
    CosObj destination;
};

bool copyMissingEntry(CosObj key, CosObj, void* data)
{
    const auto& [source, destination] = *static_cast<const Entries*>(data);
    const Atom name = Cos.getNameAtom(key);
    const Atom madeOtherwise[]
        = {"AA"_atom, "Annots"_atom, "B"_atom, "Contents"_atom, "Parent"_atom, "Resources"_atom};
    if (std::ranges::find(madeOtherwise, name) == std::end(madeOtherwise)
        && !Cos.dictHasKey(destination, name))
        CopyDictEntry(source, name, destination);
    return true;
}

HeldPage newPageLike(CosObj source, PDDoc target, std::int32_t after, Atom name)
{
    auto page = HeldPage::own(PDModel.createPage(
        target, after, GetRectFromArray(GetInheritedEntry(source, "MediaBox"_atom))));
    CosObj dictionary = PDModel.getPageCosObj(page.get());
    if (CosObj cropBox = GetInheritedEntry(source, "CropBox"_atom); IsArray(cropBox))
        PDModel.setCropBox(page.get(), GetRectFromArray(cropBox));
    PDModel.setPageRotate(page.get(), (GetPageRotate(source) % 360 + 360) % 360);
    for (const Atom key : {"Hid"_atom, "Dur"_atom, "Trans"_atom})
        CopyDictEntry(source, key, dictionary, false, true);
    for (const Atom trigger : {"O"_atom, "C"_atom})
        copyPageAction(source, target, dictionary, trigger);
    Entries entries{source, dictionary};
    Cos.enumerateEntries(source, hostCallback<copyMissingEntry>(), &entries);
    Cos.putDictEntry(dictionary, "TemplateInstantiated"_atom,
        Cos.newName(Cos.getObjectDoc(dictionary), false, name));
    return page;
}

// Resources that the page may add to: its own, or a copy of those that it inherits.
CosObj ownResources(CosObj page)
{
    CosDoc document = Cos.getObjectDoc(page);
    CosObj resources = Cos.getDictEntry(page, "Resources"_atom);
    if (IsDict(resources))
        return resources;
    CosObj inherited = GetInheritedEntry(page, "Resources"_atom);
    resources = Cos.newDictionary(document, true, 4);
    if (IsDict(inherited)) {
        Entries entries{inherited, resources};
        Cos.enumerateEntries(inherited, hostCallback<[](CosObj key, CosObj, void* data) {
            const auto& [source, destination] = *static_cast<const Entries*>(data);
            CopyDictEntry(source, Cos.getNameAtom(key), destination);
            return true;
        }>(),
            &entries);
    }
    Cos.putDictEntry(page, "Resources"_atom, resources);
    return resources;
}

// Draws the template after what the page has, in a graphics state of its own.
void drawTemplate(CosObj page, CosObj xobject, Atom name)
{
    CosDoc document = Cos.getObjectDoc(page);
    Cos.putDictEntry(xobject, "Name"_atom, Cos.newName(document, false, name));
    Cos.putDictEntry(GetOrCreateDictEntry(ownResources(page), "XObject"_atom), name, xobject);

    CosObj drawing
        = newContentStream(document, MakeXObjectPlacement(page, Core.getAtomString(name)));
    CosObj contents = Cos.getDictEntry(page, "Contents"_atom);
    if (Cos.getObjectType(contents) == CosKind::stream) {
        CosObj stream = contents;
        contents = Cos.newArray(document, true, 4);
        AppendArrayItem(contents, stream);
    }
    if (!IsArray(contents))
        return Cos.putDictEntry(page, "Contents"_atom, drawing);
    Cos.insertArrayItem(contents, 0, newContentStream(document, "q"));
    AppendArrayItem(contents, newContentStream(document, "Q"));
    AppendArrayItem(contents, drawing);
    Cos.putDictEntry(page, "Contents"_atom, contents);
}

constexpr int firstWidgetTrigger = triggerMouseUp;

void renameFieldsInActions(CosObj widget, const NewFieldNames& names)
{
    RenameFieldInActions(Cos.getDictEntry(widget, "A"_atom), names);
    CosObj actions = Cos.getDictEntry(widget, "AA"_atom);
    for (int i = firstWidgetTrigger; IsDict(actions) && i <= lastWidgetTrigger; ++i)
        RenameFieldInActions(Cos.getDictEntry(actions, TriggerAtom(i)), names);
}

// Copies the annotations of a template to a page.
class AnnotSpawner {
public:
    AnnotSpawner(PDDoc templateDocument, CosObj source, PDPage page, const FormString& prefix)
        : sourceTree_(GetAllFields(templateDocument, true))
        , targetTree_(GetAllFields(PDModel.getPageDoc(page), true))
        , source_(source)
        , page_(page)
        , prefix_(prefix)
    {
        if (IsPageDict(source))
            sourcePage_ = HeldPage::own(
                PDModel.acquirePage(templateDocument, PDModel.pageFromCosObj(source)));
    }

    void spawn()
    {
        const ShownPage from = shownPage(source_);
        const ShownPage to{PDModel.getCropBox(page_), GetPageRotate(PDModel.getPageCosObj(page_))};
        // The page may be the template itself, whose annotations grow in number here.
        for (CosObj annotation : GetArrayItems(Cos.getDictEntry(source_, "Annots"_atom)))
            tryHost([&] { // what can't be copied is left out
                PDAnnot original = PDModel.annotFromCosObj(annotation);
                const FixedRect rect
                    = MapAnnotRectBetweenPages(from, to, PDModel.getAnnotRect(original));
                if (prefix_ && PDModel.getAnnotType(original) == "Widget"_atom)
                    copyWidget(original, rect);
                else
                    copyAnnot(original, rect);
            });
        for (CosObj widget : widgets_)
            renameFieldsInActions(widget, names_);
    }

private:
    void copyWidget(PDAnnot original, const FixedRect& rect)
    {
        const CPDField* field
            = GetOrCreateFieldForDict(sourceTree_, PDModel.getAnnotCosObj(original), true);
        if (!field)
            return;
        const FormString oldName = field->getFullName();
        FormString newName = prefix_;
        newName.append(oldName);
        if (const CWidget* copy = targetTree_->duplicateWidget(original, page_, rect, newName)) {
            widgets_.push_back(copy->getAnnotDict());
            names_.add(oldName, copy->getField()->getFullName());
        }
    }

    void copyAnnot(PDAnnot original, const FixedRect& rect)
    {
        if (!PDModel.canCopyAnnot(sourcePage_.get(), original))
            return;
        struct Destroy {
            void operator()(PDAnnotCopy copy) const { PDModel.destroyAnnotCopy(copy); }
        };
        const std::unique_ptr<std::remove_pointer_t<PDAnnotCopy>, Destroy> copy{
            PDModel.copyAnnot(sourcePage_.get(), original)};
        const FixedPoint centre{
            std::midpoint(rect.left, rect.right), std::midpoint(rect.bottom, rect.top)};
        if (PDModel.canPasteAnnot(page_, &centre, copy.get()))
            PDModel.pasteAnnot(page_, &centre, copy.get());
    }

    CPDFieldTree* sourceTree_;
    CPDFieldTree* targetTree_;
    CosObj source_;
    HeldPage sourcePage_; // none for a hidden template
    PDPage page_;
    const FormString& prefix_;
    std::vector<CosObj> widgets_;
    NewFieldNames names_;
};

}

bool SpawnPageFromTemplate(PDDoc templateDocument, PDDoc target, const FormString& name,
    std::int32_t pageIndex, std::uint32_t flags, const FormString& prefix, CosObj* content)
{
    if (PDModel.checkDocPermission(
            templateDocument, permissionForm, spawnTemplateOperation, nullptr))
        raiseHostError(errSpawnNotPermitted);
    CosObj source = FindTemplate(templateDocument, name);
    const bool isOverlay = flags & spawnOverPage;
    if (IsNull(source) || !(flags & (spawnOverPage | spawnNewPage))
        || (isOverlay && (pageIndex < 0 || pageIndex >= PDModel.getPageCount(target))))
        return false;

    const Atom atomOfName = AtomFromText(name);
    const HeldPage page = isOverlay ? HeldPage::own(PDModel.acquirePage(target, pageIndex))
                                    : newPageLike(source, target, pageIndex, atomOfName);
    CosObj dictionary = PDModel.getPageCosObj(page.get());
    CosDoc objects = Cos.getObjectDoc(dictionary);
    if (flags & spawnContent) {
        const bool isMade = content && Cos.getObjectType(*content) == CosKind::stream
            && Cos.getObjectDoc(*content) == objects;
        CosObj xobject = isMade ? *content : MakePageFormXObjectFromDict(objects, source);
        if (Cos.getObjectType(xobject) == CosKind::stream) {
            drawTemplate(dictionary, xobject, atomOfName);
            if (content)
                *content = xobject;
        }
    }
    if (flags & spawnAnnots) {
        std::optional<CalcOrderList> before;
        if (templateDocument != target)
            before = GetCalcOrderList(target);
        const std::uint64_t changesBefore = GetValueCounts().changes;
        AnnotSpawner{templateDocument, source, page.get(), prefix}.spawn();
        if (before)
            MergeCalcOrderAfterInsert(templateDocument, target, std::move(*before), prefix);
        if (GetValueCounts().changes != changesBefore) // the new fields bring values
            RunCalculations(target, nullptr);
    }

    if (isOverlay)
        PDModel.notifyPageChanged(page.get());
    Cos.removeDictEntry(dictionary, "StructParents"_atom);
    PDModel.setPageRotate(page.get(), PDModel.getPageRotate(page.get()));
    return true;
}
