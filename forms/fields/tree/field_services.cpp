/*
 * Creates and deletes fields for callers that reach it through the entries exported at the end.
 * Creation checks name and type before it touches the page, then makes an annotation and lets the
 * field tree turn it into a widget. When that fails, the annotation is taken off the page again.
 * Both ways of deleting share one routine and differ only in how they find the field.
 */
#include "forms/fields/tree/field_services.h"

#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/field_type_names.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/exported_entries.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/held_page.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>

namespace {

bool IsValidFieldName(const FormString& name)
{
    // One empty part is enough to refuse a name, as in "a..b".
    return name && std::ranges::none_of(SplitFieldName(name), [](const FormString& part) {
        return part.isEmpty();
    });
}

FixedRect toPageSpace(PDPage page, const FixedRect& shown)
{
    // The default matrix leads from the page to what is shown, so the way back needs its inverse.
    const FixedMatrix matrix = PDModel.getPageDefaultMatrix(page);
    FixedMatrix inverse;
    PeluSupport.invertMatrix(&inverse, &matrix);
    FixedRect rect;
    PeluSupport.transformRect(&rect, &inverse, &shown);
    return rect;
}

template <class Find> void deleteField(PDDoc document, const Find& find)
{
    // Without the permission nothing happens, and the caller isn't told.
    if (PDModel.checkDocPermission(document, permissionForm, removeOperation, nullptr) != 0)
        return;
    CPDFieldTree* tree = GetAllFields(document, true);
    const FieldDeletionMark mark;
    // The search runs in here too, so that an error it raises is caught like one of the deletion.
    tryHost([&] {
        // The empty name finds the form itself, which is no field.
        if (CPDField* field = find(tree); field && field != tree->getRoot())
            tree->deleteFieldAnnots(field);
    });
}

}

CPDField* CreateFieldWithWidget(PDDoc document, const FormString& name, const char* typeName,
    std::int32_t pageIndex, const FixedRect& rect)
{
    // A missing type name counts like an unknown one, and both end in null below.
    const Atom type = typeName ? FieldTypeFromScriptName(typeName) : Atom::none;
    if (!IsValidFieldName(name) || type == Atom::none)
        return nullptr;
    CPDFieldTree* tree = GetAllFields(document, true);
    if (!tree || CheckFieldName(tree, name, type) != FieldNameCheck::usable)
        return nullptr;

    // Page and annotation are declared outside the guarded call, because the cleanup after an
    // error needs them. The null annotation shows that none was made.
    HeldPage page;
    PDAnnot annotation = CoreTool.getNullAnnot();
    CPDField* field = nullptr;
    const std::int32_t error = tryHost([&] {
        constexpr std::int32_t last = -2;
        page = HeldPage::own(PDModel.acquirePage(document, pageIndex));
        annotation = PDModel.createPageAnnot(
            page.get(), last, "Widget"_atom, toPageSpace(page.get(), rect));
        field = tree->addWidgetToField(name, type, annotation);
        // The widget turns with its page, so that it stands upright as the page is shown.
        if (CWidget* widget = field ? field->findWidget(annotation) : nullptr)
            widget->setRotation(PDModel.getPageRotate(page.get()));
    });
    // Both are asked, since an error can still come after the field was made, while its rotation
    // is set.
    if (field && !error)
        return field;
    // Not reached by an annotation that was never made, and a negative index means that the page
    // doesn't have it.
    if (PDModel.isAnnotValid(annotation))
        if (const std::int32_t index = PDModel.getPageAnnotIndex(page.get(), annotation);
            index >= 0)
            PDModel.removePageAnnot(page.get(), index);
    return nullptr; // a field that was made has gone with its widget
}

void ExportFieldServiceEntries()
{
    exportEntry(FormsPrivate.createField,
        [](PDDoc document, HostText name, const char* type, std::int32_t page, Fixed left,
            Fixed top, Fixed right, Fixed bottom) {
            // The four sides are those of the page as shown, which the function converts itself.
            return CreateFieldWithWidget(
                document, FormString::fromText(name), type, page, {left, top, right, bottom});
        });
    exportEntry(FormsPrivate.deleteFieldByDict, [](PDDoc document, CosObj dictionary) {
        // A dictionary without a field object gets one first, since the deletion works on fields.
        deleteField(document,
            [&](CPDFieldTree* tree) { return GetOrCreateFieldForDict(tree, dictionary, true); });
    });
    exportEntry(FormsPrivate.deleteFieldByName, [](PDDoc document, HostText name) {
        deleteField(document,
            [&](CPDFieldTree* tree) { return FindFieldByName(tree, FormString::fromText(name)); });
    });
}
