/*
 * Lets scripts look up, count, create and remove fields, set the tab order of a page and ask for
 * the variations of a glyph. Names are brought into one form before they are searched for, first
 * in the field tree and then, for getField and getNthFieldName, among the XFA fields. FieldTreeOf
 * is the common way to the tree and fails the call if there is none. Methods that change the form
 * check permissions and arguments before they touch it.
 */
#include "forms/document/scripts/objects/doc/doc_methods.h"
#include "forms/document/scripts/objects/field/field_object.h"
#include "forms/document/scripts/xfafield/xfa_fields.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/appearance/fonts/variations/glyph_variations.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/replaced_entries.h"
#include "forms/fields/tree/field_name.h"
#include "forms/fields/tree/field_services.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/host/script_engine/script_values.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/strings/number_suffix.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/pd_model.h"

// Finding, adding and removing fields.

namespace {

// "a.b.2" is the third widget of "a.b".
CWidget* findWidget(CPDFieldTree& tree, FormString name)
{
    // Takes the number off the name, so that the rest can be looked up as a field; without a
    // number the index is negative and there is no widget.
    const std::int32_t index = StripNumberSuffix(name, '.');
    CPDField* field = index >= 0 ? FindFieldByName(&tree, name) : nullptr;
    return field ? field->getWidget(index) : nullptr;
}

// Tells whether a name is that of the field whose event is running, by reading the "name" property
// of that event's object. Outside an event, or if the name can't be read, the answer is no.
bool isNameOfEventTarget(const FormString& name)
{
    const ScriptObject event = ESHFT.getCurrentContext();
    const ScriptObject target = event ? ESHFT.getThisObject(event, 1) : nullptr;
    if (!target)
        return false;
    const ScriptContext context = ESHFT.getObjectContext(target);
    const ScriptValue own = ESHFT.newUndefinedValue(context, true);
    // The exception is dropped here, as it would otherwise stay pending and disturb the script
    // that called.
    if (!ESHFT.getProperty(target, ESHFT.newStringValue(context, true, "name"), own))
        ESHFT.discardPendingException(context); // its field is gone already
    return ESHFT.getValueType(own) == ScriptType::string && ScriptValueToText(own) == name;
}

}

CPDFieldTree& FieldTreeOf(const ScriptCall& call)
{
    CPDFieldTree* tree = GetAllFields(call.document(), true);
    if (!tree)
        FailScriptCall(ScriptError::notPossibleNow);
    return *tree;
}

Atom TabOrderFromName(std::string_view name)
{
    return name == "rows"     ? "R"_atom
        : name == "columns"   ? "C"_atom
        : name == "structure" ? "S"_atom
                              : Atom::none;
}

void DocMethods::getField(ScriptCall& call)
{
    FormString name;
    call.parse({{"cName", name, Parameter::required}});
    name.convertTo(FormString::pdfText);
    // Has to precede the search, so that the fields of a dynamic form are up to date when they are
    // looked for.
    RefreshDynamicXFAFields(call.document());
    CPDFieldTree& tree = FieldTreeOf(call);
    if (!NormalizeFieldName(name))
        return call.answerNull();
    // The full name goes first: if there is a field called "a.b.2", it is found rather than the
    // third widget of "a.b".
    if (CPDField* field = FindFieldByName(&tree, name))
        return call.answer(GetFieldObject(call.context(), field));
    if (CWidget* widget = findWidget(tree, name))
        return call.answer(GetWidgetObject(call.context(), widget));
    call.answer(FindXFAFieldScriptObject(call.context(), call.document(), name));
}

void DocMethods::getNthFieldName(ScriptCall& call)
{
    std::int32_t index = -1;
    call.parse({{"nIndex", index, Parameter::required}});
    if (index < 0)
        FailScriptCall(ScriptError::refusedArgument);
    CPDFieldTree& tree = FieldTreeOf(call);
    if (const CPDField* field = tree.getTerminalField(index))
        return call.answer(field->getFullName());
    // XFA fields are numbered on after the terminal fields: with 3 of those, index 3 asks for XFA
    // field 0 and index 5 for number 2. Past the end the script gets an empty name.
    call.answer(GetXFAFieldName(
        call.document(), index - static_cast<std::int32_t>(tree.getTerminalFieldCount())));
}

void DocMethods::addField(ScriptCall& call)
{
    if (!call.isTrusted())
        call.requirePermission(permissionForm, createOperation);
    FormString name;
    const char* type = nullptr;
    std::int32_t pageIndex = 0;
    ScriptObject coordinates = nullptr;
    call.parse({{"cName", name, Parameter::required}, {"cFieldType", type, Parameter::required},
        {"nPageNum", pageIndex, Parameter::required},
        {"oCoords", coordinates, Parameter::required}});
    const auto rect = ScriptArrayToRect(coordinates);
    // Coordinates that don't make a rectangle, such as an array of three numbers, answer null
    // without creating anything.
    if (!rect)
        return call.answerNull();
    CPDField* field = CreateFieldWithWidget(
        call.document(), name.as(FormString::pdfText), type, pageIndex, *rect);
    // Creating a field can have closed the document, so this must be known before the new field is
    // touched.
    call.checkAlive();
    if (field)
        NoteEntryBeforeChange(*field);
    // A field that couldn't be created, for example on a page that doesn't exist, is null here and
    // answered as null.
    call.answer(GetFieldObject(call.context(), field));
}

void DocMethods::removeField(ScriptCall& call)
{
    if (!call.isTrusted())
        call.requirePermission(permissionForm, removeOperation);
    FormString name;
    call.parse({{"cName", name, Parameter::required}});
    name.convertTo(FormString::pdfText);
    if (!NormalizeFieldName(name))
        return;
    // A field can't be removed by its own event, which still works with it. The script gets
    // notAllowed and the field stays.
    if (isNameOfEventTarget(name))
        FailScriptCall(ScriptError::notAllowed);

    CPDFieldTree& tree = FieldTreeOf(call);
    CPDField* field = FindFieldByName(&tree, name);
    if (!field)
        return;
    if (ESHFT.getPrivateData(GetFieldObject(call.context(), field), "ESLocked"))
        FailScriptCall(ScriptError::notAllowed);
    bool isKept = IsKeptBySignature(*field);
    // Removal takes the whole subtree, so one terminal field kept by a signature, say "g.a", is
    // enough to refuse "g". The field itself is asked too.
    field->forEachTerminal([&](CPDField& each) { isKept |= IsKeptBySignature(each); });
    if (isKept)
        FailScriptCall(ScriptError::notAllowed);
    // Must happen while the fields still exist.
    field->forEachTerminal(NoteEntryBeforeChange); // another one may take its name
    // Stays in force until the method returns and so covers the deletion below.
    const FieldDeletionMark mark;
    if (!tree.deleteFieldAnnots(field))
        call.fail();
}

void DocMethods::setPageTabOrder(ScriptCall& call)
{
    std::int32_t pageIndex = 0;
    const char* name = "";
    call.parse({{"nPage", pageIndex, Parameter::required}, {"cOrder", name, Parameter::required}});
    const Atom order = TabOrderFromName(name);
    const PDDoc document = call.document();
    // Pages count from 0, so a document with one page accepts only 0. An unknown word is reported
    // with the same error as a page out of range.
    if (order == Atom::none || pageIndex < 0 || pageIndex >= PDModel.getPageCount(document))
        FailScriptCall(ScriptError::outOfRange);
    // Takes charge of the acquired page and lets go of it at the end of the block.
    if (const HeldPage page = HeldPage::own(PDModel.acquirePage(document, pageIndex)))
        CoreTool.setPageTabOrder(page.get(), order);
}

void DocMethods::getVariations(ScriptCall& call)
{
    std::int32_t number = 0;
    FormString font, text;
    call.parse({{"nUTF32BaseChar", number, Parameter::required},
        {"cFontName", font, Parameter::required}, {"cBaseCharStr", text}});
    // A number other than 0 decides alone; with 0 the first character of the text is used. So 65
    // means "A" whatever the text, and 0 with "B" means 66.
    const char32_t base = number ? static_cast<char32_t>(number) : text.charAt(0);
    // The limit of 0xFFFF applies only to a character taken from the text; one beyond it has to be
    // given as a number. With 0 and no text there is nothing to look for.
    if (font.isEmpty() || (!number && (base == 0 || base > 0xFFFF)))
        FailScriptCall(ScriptError::refusedArgument);

    call.reportHostErrorsAs(ScriptError::cannotGet);
    std::vector<FormString> variations;
    if (!GetVariationSequences(base, font.toText(), variations))
        FailScriptCall(ScriptError::notPossibleNow);
    call.answer(variations);
}
