/*
 * Brings widgets into the form and takes them out together with their place on a page. Adopting
 * and pasting both end in addWidgetToField, which is given the full name; a widget count of 1
 * afterwards tells a new field from one that was there before and keeps its value. Duplicating
 * goes through the host's annotation handler instead. Such calls can set off listeners that delete
 * fields and widgets, so names are copied, objects are looked up again and guards are asked.
 */
#include "forms/fields/tree/field_tree.h"

#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/annot_handler.h"
#include "forms/fields/base/field.h"
#include "forms/fields/pages/page_annots.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_type_names.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/pd_model.h"

#include <memory>
#include <numeric>

namespace {

// What the old parent says holds for the new field as well, as far as that doesn't know better.
bool CopyInheritedEntry(CosObj key, CosObj value, void* clientData)
{
    const auto destination = static_cast<CosObj>(clientData);
    const Atom name = Cos.getNameAtom(key);
    // These two tell the place in the old form and would tie the new field to it.
    if (name == "Parent"_atom || name == "Kids"_atom)
        return true;
    CosObj present = Cos.getDictEntry(destination, name);
    // Flags are taken from the parent even where the field has some, other entries only where they
    // are missing. From a parent with /T and /TU the field gets the hint but keeps its own name.
    if (name == "Ff"_atom || IsNull(present)) {
        CosDoc document = Cos.getObjectDoc(destination);
        Cos.putDictEntry(destination, name, CopyCosObject(document, value, true, false));
    } else if (name == "AA"_atom && IsDict(present) && IsDict(value)) {
        // Both sides have actions, so they are joined trigger by trigger, and those that only
        // `present` has stay.
        for (int trigger = triggerKeystroke; trigger <= lastFieldTrigger; ++trigger)
            if (const Atom atom = TriggerAtom(trigger); Cos.dictHasKey(value, atom))
                CopyDictEntry(value, atom, present);
    }
    return true;
}

}

bool CPDFieldTree::deleteFieldAnnots(CPDField* field)
{
    bool allGone = true;
    field->forEachTerminal([&](CPDField& terminal) {
        // Each removal from a page is heard of and answered, the last one with the end of the
        // field: its first widget is always the next.
        const FormString name = terminal.getFullName();
        // The count is read once, so the loop ends even if a removal leaves the widget with its
        // field.
        for (std::uint32_t left = terminal.getWidgetCount(); allGone && left > 0; --left) {
            CPDField* now = lookUpName(name);
            const CWidget* widget = now ? now->getWidget(0) : nullptr;
            if (!widget || !RemoveWidgetFromPage(*widget)) {
                // If the name finds no field any more, the work is done, whoever did it. A field
                // that is still there makes this a failure, and the terminals after it are left
                // alone.
                allGone = !now;
                return;
            }
        }
    });
    return allGone;
}

// Null means that the form doesn't take the widget. By then it may have lost its parent and its
// name, so the caller must take it off the page, as mergeWidgetsOf does.
CPDField* CPDFieldTree::adoptWidgetAnnot(PDAnnot widget, bool keepCalculation, bool* collision)
{
    CosObj dictionary = PDModel.getAnnotCosObj(widget);
    // Type, name and signature can all come from parents, so they are read before unlinkDict cuts
    // the dictionary off.
    const Atom type = GetFieldTypeOfDict(dictionary);
    const FormString fullName = computeFullName(dictionary);
    pendingError_ = 0; // a widget without a name is no damage to this form
    if (!fullName || type == Atom::none)
        return nullptr;
    const bool isSigned = type == "Sig"_atom && !IsNull(GetInheritedEntry(dictionary, "V"_atom));
    // Somebody may have looked at the page already. Those objects stand for dictionaries that the
    // form doesn't have.
    CosObj oldParent = Cos.getDictEntry(dictionary, "Parent"_atom);
    for (CosObj level = dictionary; IsDict(level); level = Cos.getDictEntry(level, "Parent"_atom))
        forgetFieldDict(level, false);
    unlinkDict(dictionary, true);
    Cos.removeDictEntry(dictionary, "T"_atom);

    CPDField* known = FindFieldByName(this, fullName);
    if (type == "Sig"_atom && (known || isSigned))
        return nullptr;
    // Check boxes and radio buttons commonly share a name to work as a group, so meeting one isn't
    // a collision.
    if (collision)
        *collision = known && known->getType() != "RadioButton"_atom
            && known->getType() != "CheckBox"_atom;
    Cos.removeDictEntry(dictionary, "FT"_atom);
    CPDField* field = addWidgetToField(fullName, type, widget);
    if (!field)
        return nullptr;

    // Only a field whose first widget this is takes over the old parent's entries and a place in
    // the calculation order.
    if (field->getWidgetCount() == 1) {
        if (IsDict(oldParent))
            Cos.enumerateEntries(oldParent, hostCallback<CopyInheritedEntry>(), field->getDict());
        if (keepCalculation)
            AddFieldToCalcOrder(field);
    }
    if (CWidget* object = field->findWidget(widget)) {
        object->ensureFontResource();
        // The widget joined others, so it shows their value: one that came with `new` is drawn
        // with `old`.
        if (field->getWidgetCount() > 1)
            object->buildAppearance(field->getDisplayValue({}), true);
    }
    return field;
}

CPDField* CPDFieldTree::pasteField(const CAgg& fieldProperties, const CAgg& widgetProperties)
{
    const CAgg* pageIndex = widgetProperties.find("Page"_atom);
    const CAgg* rect = widgetProperties.find("Rect"_atom);
    const CAgg* type = fieldProperties.find("FT"_atom);
    const CAgg* name = fieldProperties.find("T"_atom);
    if (!pageIndex || !rect || !type || !name)
        return nullptr;
    const CAgg* place = widgetProperties.find("AnnotIndex"_atom);
    constexpr std::int32_t last = -2;

    const HeldPage page = HeldPage::own(PDModel.acquirePage(document_, CAgg{*pageIndex}.asInt()));
    const std::int32_t count = PDModel.getPageAnnotCount(page.get());
    // The host wants the annotation to insert behind. Index 3 becomes 2; index 9 on a page with 5
    // is held to 5 and becomes 4, the last one.
    PDAnnot annotation = PDModel.createPageAnnot(page.get(),
        place ? std::min(CAgg{*place}.asInt(), count) - 1 : last, "Widget"_atom,
        CAgg{*rect}.asFixedRect());
    CPDField* field
        = addWidgetToField(CAgg{*name}.asFormString(), CAgg{*type}.asAtom(), annotation);
    if (!field) {
        // The annotation had to exist before the field could take it, and it must not stay behind
        // without one.
        RemoveAnnotFromPage(page.get(), annotation);
        return nullptr;
    }
    // A field that was there keeps its own value and options.
    const bool joins = field->getWidgetCount() > 1;
    // setProperties may answer with another field or with none, so only its result is used from
    // here on.
    if (!joins)
        field = field->setProperties(fieldProperties, nullptr);
    CWidget* widget = field ? field->findWidget(annotation) : nullptr;
    if (!widget)
        return field;
    // If the widget is deleted while its properties are set, the guard turns false and the answer
    // is null.
    const WidgetGuard guard{*widget};
    widget->setProperties(widgetProperties);
    // The pasted look belongs to the copied value. If the field it joined holds another one, the
    // widget is drawn again.
    if (const CAgg* value = fieldProperties.find("ValueInCAgg"_atom); guard && joins && value
        && !CosObjectsEquivalent(
            CAgg{*value}.asCosObj(PDModel.getCosDoc(document_)), field->getEntry("V"_atom))
        && guard)
        widget->regenerateAppearance();
    return guard ? field : nullptr;
}

CWidget* CPDFieldTree::duplicateWidget(
    PDAnnot source, PDPage page, const FixedRect& rect, const FormString& newName)
{
    AnnotHandler* handler = PDModel.getAnnotHandlerByType("Widget"_atom);
    if (!handler || !handler->canCopy(handler, nullptr, source))
        return nullptr;
    const auto destroy = [&](void* data) { handler->destroyData(handler, data); };
    // The handler that made the data also destroys it, on every way out.
    const std::unique_ptr<void, decltype(destroy)> data{
        handler->copy(handler, nullptr, source), destroy};
    if (!data)
        return nullptr;
    // Must be set before pasting, which reads this data. Without a new name the data keeps the one
    // it was copied with.
    if (newName)
        static_cast<WidgetCopyData*>(data.get())->field.getEntry("T"_atom) = newName;

    // Only the middle of `rect` counts: 10 to 30 across and 40 to 60 up give (20, 50).
    // std::midpoint doesn't overflow where the sum of two large values would.
    const FixedPoint centre{
        std::midpoint(rect.left, rect.right), std::midpoint(rect.bottom, rect.top)};
    if (!handler->canPaste(handler, page, &centre, data.get()))
        return nullptr;
    PDAnnot copy = handler->paste(handler, page, &centre, data.get());
    if (!PDModel.isAnnotValid(copy))
        return nullptr;
    CPDField* field = GetOrCreateFieldForDict(this, PDModel.getAnnotCosObj(copy), true);
    return field ? field->findWidget(copy) : nullptr;
}
