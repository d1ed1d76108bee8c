/*
 * Fills the tables through which other plug-ins reach fields and widgets. ExportFieldEntries puts
 * each routine into its slot; a caller then gets a field from the document's tree, by name, by
 * dictionary or by walking it, and hands it back to read or change it. Widgets are reached by
 * their annotations instead. Without a field or widget, the readers answer null, zero, false or a
 * default, and the changers do nothing. Setting a value can run scripts that delete the field, so
 * a caller must look it up again afterwards.
 */
#include "forms/fields/exported_entries.h"

#include "forms/fields/base/field_edit_handler.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/check_box/shown_value.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/exported_entries.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

// What other plug-ins read and change of fields and widgets. They may ask with null fields.

namespace {

// Asks for the form dictionary directly, without GetAllFields; anything but a dictionary counts as
// no form.
bool hasZazoForm(PDDoc document)
{
    PDModel.prepareFormAccess(document);
    return IsDict(GetFormDict(PDModel.getCosDoc(document)));
}

// The unnamed flag is taken and ignored. The walk ends when the visitor answers false, and doesn't
// begin for a document that is closing, as that has no tree.
void enumFields(PDDoc document, bool withWidgetsOnly, bool,
    bool (*visit)(CPDField* field, void* clientData), void* clientData)
{
    if (CPDFieldTree* tree = GetAllFields(document, true))
        tree->forEachField(
            withWidgetsOnly, [&](CPDField* field) { return visit(field, clientData); });
}

CPDField* getFieldByName(PDDoc document, const char* name)
{
    // The name comes as bare bytes, so its encoding is detected; the tree then compares names as
    // text.
    return FindFieldByName(GetAllFields(document, true), FormString(name, FormString::detect));
}

CPDField* getFieldFromCosObj(CosObj dictionary)
{
    if (!IsDict(dictionary))
        return nullptr;
    // A comment has its author where a field has its name.
    const CosObj subtype = Cos.getDictEntry(dictionary, "Subtype"_atom);
    // A field apart from its widgets has no Subtype, so only a name other than Widget rules the
    // dictionary out.
    if (Cos.getObjectType(subtype) == CosKind::name && Cos.getNameAtom(subtype) != "Widget"_atom)
        return nullptr;
    PDDoc document = PDModel.docFromCosDoc(Cos.getObjectDoc(dictionary));
    // Marks aren't checked here: a field that is being renamed or was removed is still found.
    return GetOrCreateFieldForDict(GetAllFields(document, true), dictionary, false);
}

// The selector chooses between two sets of flags: replaceFlags gives those of the field, any other
// number the annotation flags of its first widget, or 0 when it has none.
std::uint32_t getFieldFlags(CPDField* field, std::int32_t selector)
{
    if (!field)
        return 0;
    if (selector == CPDField::replaceFlags)
        return field->getFlags();
    const CWidget* widget = field->getWidget(0);
    return widget ? widget->getAnnotFlags() : 0;
}

// Merged means that one dictionary is both field and widget. Several widgets need dictionaries of
// their own, so the count must be 1 before the dictionaries are compared.
bool isMergedFieldWidget(CPDField* field)
{
    return field && field->getWidgetCount() == 1
        && field->getWidgetAnnotDict(nullptr, 0) == field->getDict();
}

bool setFieldValue(CPDField* field, CosObj value)
{
    if (!field)
        return false;
    // Document and dictionary are fetched before the change: afterwards the field object may be
    // gone, and the dictionary is what it can be looked up by.
    PDDoc document = field->getDocument();
    CosObj dictionary = field->getDict();
    const bool written = field->setValue(value, "V"_atom);
    // Scripts of the change may have deleted the field.
    if (CPDField* now = GetOrCreateFieldForDict(GetAllFields(document, false), dictionary, true))
        ShowFieldValue(*now);
    // This tells of the writing alone, so it can be true for a field that no longer exists.
    return written;
}

// Asks for new appearances and changes no flag.
constexpr std::int32_t redrawOnly = 6;

bool needsNewAppearances(CPDField& field, std::int32_t selector, std::uint32_t bits)
{
    const bool changesFlags = selector == CPDField::replaceFlags || selector == CPDField::addFlags
        || selector == CPDField::clearFlags;
    // Of the field's flags, these three call for a redraw: adding flagRequired alone leaves 0
    // under the mask, adding flagMultiline doesn't.
    if (changesFlags)
        return (bits & (flagMultiline | flagPassword | flagComb)) != 0;
    // Selectors for annotation flags end here and redraw nothing.
    if (selector != redrawOnly)
        return false;
    const Atom type = field.getType();
    CWidget* widget = field.getWidget(0);
    // A plain redraw is for text and list fields, for a first widget with an MK entry, and for a
    // field without widgets. A check box whose widget has no MK keeps its appearance.
    return !widget || !IsNull(widget->getMK()) || type == "Tx"_atom || type == "ListBox"_atom
        || type == "ComboBox"_atom;
}

void setFieldFlags(CPDField* field, std::int32_t selector, std::uint32_t bits)
{
    if (!field)
        return;
    // The flags go in first, so that new appearances are made with them in place.
    if (selector != redrawOnly)
        field->setFlags(static_cast<std::uint32_t>(selector), bits);
    if (needsNewAppearances(*field, selector, bits))
        field->regenerateAppearances({}, false);
}

// Answers 0 when done and 1 when refused. The type is compared first because the static_cast
// relies on it.
std::int16_t setChoiceFieldOptions(CPDField* field, CosObj options)
{
    if (!field || (field->getType() != "ComboBox"_atom && field->getType() != "ListBox"_atom))
        return 1;
    static_cast<CChoiceBasedField*>(field)->setOptArray(options);
    return 0;
}

void setFieldTableMode(PDDoc document, std::int32_t mode)
{
    if (CPDFieldTree* tree = GetAllFields(document, true))
        tree->setMode(mode);
}

// An annotation without a widget object gets the default border and true, as if it had that border
// itself.
bool getWidgetBorder(PDAnnot annotation, BorderStyle* border)
{
    if (CWidget* widget = GetWidgetFromAnnot(annotation))
        return widget->getBorderStyle(*border);
    *border = {};
    return true;
}

void setWidgetBorder(PDAnnot annotation, const BorderStyle* border)
{
    // A null border is treated like a missing widget: nothing changes.
    if (CWidget* widget = border ? GetWidgetFromAnnot(annotation) : nullptr) {
        widget->setBorderStyle(*border);
        widget->regenerateAppearance();
    }
}

void getWidgetColors(PDAnnot annotation, ColorSpec* border, ColorSpec* background)
{
    CWidget* widget = GetWidgetFromAnnot(annotation);
    // Both start as transparent, so a missing widget still gives a defined answer. Either pointer
    // may be null.
    for (ColorSpec* color : {border, background})
        if (color)
            *color = {ColorSpec::transparent};
    if (widget && border)
        widget->getBorderColor(*border);
    if (widget && background)
        widget->getBackgroundColor(*background);
}

void setWidgetColors(PDAnnot annotation, const ColorSpec* border, const ColorSpec* background)
{
    CWidget* widget = GetWidgetFromAnnot(annotation);
    if (!widget)
        return;
    if (border)
        widget->setBorderColor(*border);
    if (background)
        widget->setBackgroundColor(*background);
    // One redraw serves both colors, so it comes after both are set.
    widget->regenerateAppearance();
}

}

// Entries written as lambdas carry their own null checks, since the calls they wrap need an
// object.
void ExportFieldEntries()
{
    exportEntry(Forms.hasZazoForm, hasZazoForm);
    exportEntry(Forms.noOperation, [] {});
    exportEntry(Forms.enumFields, enumFields);
    exportEntry(Forms.getFieldByName, getFieldByName);
    exportEntry(Forms.getFieldFromCosObj, getFieldFromCosObj);
    exportEntry(Forms.getFieldCosObj,
        [](CPDField* field) { return field ? field->getDict() : Cos.getNullObject(); });
    exportEntry(Forms.isFieldValid, [](CPDField* field) { return field != nullptr; });
    exportEntry(
        Forms.fieldHasWidgets, [](CPDField* field) { return field && field->hasWidgets(); });
    exportEntry(Forms.getFieldValue,
        [](CPDField* field) { return field ? field->getEntry("V"_atom) : Cos.getNullObject(); });
    exportEntry(Forms.getFieldFlags, getFieldFlags);
    exportEntry(Forms.getFieldName,
        [](CPDField* field) { return field ? field->getFullName().data() : nullptr; });
    exportEntry(Forms.isMergedFieldWidget, isMergedFieldWidget);
    exportEntry(Forms.setFieldValue, setFieldValue);
    exportEntry(Forms.setFieldFlags, setFieldFlags);
    exportEntry(Forms.setChoiceFieldOptions, setChoiceFieldOptions);
    exportEntry(Forms.resetField, [](CPDField* field) {
        if (field)
            field->resetToDefault(false);
    });
    // Zero also stands for an annotation without a widget.
    exportEntry(Forms.getWidgetRotation, [](PDAnnot annotation) {
        CWidget* widget = GetWidgetFromAnnot(annotation);
        return static_cast<std::int16_t>(widget ? widget->getRotation() : 0);
    });
    exportEntry(Forms.getWidgetBorder, getWidgetBorder);
    exportEntry(Forms.setWidgetBorder, setWidgetBorder);
    exportEntry(Forms.getWidgetColors, getWidgetColors);
    exportEntry(Forms.setWidgetColors, setWidgetColors);
    exportEntry(FormsPrivate.setFieldTableMode, setFieldTableMode);
    exportEntry(FormsPrivate.isDateTimeField, IsDateTimeField);
    // The cast gives null both for no widget and for one of another kind, and then nothing is set.
    exportEntry(FormsPrivate.setWidgetOnStateByIndex, [](PDAnnot annotation, CosObj value) {
        if (auto* widget = dynamic_cast<CChkBxBasedWidget*>(GetWidgetFromAnnot(annotation)))
            widget->setExportValue(FormString::fromCosObj(value));
    });
}
