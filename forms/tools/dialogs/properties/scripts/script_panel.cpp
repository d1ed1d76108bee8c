/*
 * Carries a field's scripts from the document to a tab's items and back. Loading fills one record
 * from the first widget's field; a tab changes that record, and saving compares it with a fresh
 * read before anything is written. Field names travel through one shared list, between the
 * arguments of a call, the dialog that picks them and the item that shows them. Loading, saving
 * and editing run inside tryHost, so a host error comes back as a result.
 */
#include "forms/tools/dialogs/properties/scripts/script_panel.h"

#include "forms/fields/base/field.h"
#include "forms/fields/formats/script_literals.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/pd_model.h"

namespace {

bool haveSameTexts(const FieldScripts& a, const FieldScripts& b)
{
    return a.format.units() == b.format.units() && a.keystroke.units() == b.keystroke.units()
        && a.validate.units() == b.validate.units() && a.calculate.units() == b.calculate.units();
}

}

void CPropsScriptData::initItems()
{
    trackItems({"rad1"_id, "rad2"_id, "rad3"_id, "rad4"_id, "pop1"_id, "edit"_id, "edi1"_id,
        "pick"_id, "tex1"_id, "tex2"_id, "flds"_id, "java"_id, "jav2"_id, "yes2"_id, "yes3"_id});
}

void CPropsScriptData::loadFromWidgets()
{
    fieldNames.clear();
    scriptText = simplifiedNotation = {};
    loadScripts();
}

bool CPropsScriptData::loadScripts()
{
    return !tryHost([&] { scripts = LoadFieldScripts(getFirstField()); });
}

bool CPropsScriptData::saveScripts(const Edit& edit, bool withUndo)
{
    CPDField* first = nullptr;
    const std::int32_t error = tryHost([&] {
        first = getFirstField();
        // Equal texts without an edit return here with `first` set, so the caller gets true
        // although no step of undo was made. Without a field `first` stays null and the result is
        // false.
        if (!first || (!edit && haveSameTexts(scripts, LoadFieldScripts(first))))
            return;
        applyToWidgets(
            [&](CPDField& field, CWidget& widget) {
                // Widgets of other fields are passed over, since the record was read from the
                // first field.
                if (&field != first)
                    return;
                StoreFieldScripts(&field, scripts);
                if (edit)
                    edit(field, widget);
            },
            withUndo);
    });
    return first && !error;
}

std::vector<FormString> CPropsScriptData::getExistingFieldNames()
{
    std::vector<FormString> existing;
    for (const FormString& name : fieldNames) {
        CPDFieldTree* tree = GetAllFields(getDocument(), true);
        if (!tree)
            return {};
        if (FindFieldByName(tree, name))
            existing.push_back(name);
        else
            ShowFormsMessageAlert(IDS_ERROR_INVALID_FIELD, name.toText().handle());
    }
    return existing;
}

bool CPropsScriptData::appendQuotedFieldNames(CAS::Text& script)
{
    CAS::Text names;
    names.setFromUnicode(QuoteFieldNames(getExistingFieldNames()));
    script.append(names);
    return !names.isEmpty();
}

void CPropsScriptData::loadFieldNamesFromScript(const CAS::Text& script)
{
    fieldNames.clear();
    const std::u16string call{script.units()};
    // Without '(' or ',' the searches hand npos on and the names stay empty. In f("SUM", ["a"])
    // this stops at '['.
    const std::size_t list = call.find_first_not_of(u", \t\r\n", call.find(u',', call.find(u'(')));
    if (list == call.npos)
        return;
    fieldNames = ReadScriptStrings(std::u16string_view{call}.substr(list));
    // A plain string holds the whole list: "a, gone" is split at the comma and trimmed to a and
    // gone. Inside an array a comma belongs to the name.
    if (!fieldNames.empty() && (call[list] == u'"' || call[list] == u'\'')) {
        fieldNames = fieldNames.front().split(FormString::plain(","));
        std::ranges::for_each(fieldNames, &FormString::trim);
    }
    std::erase_if(fieldNames, [](const FormString& name) { return name.isEmpty(); });
}

void CPropsScriptData::showFieldNames()
{
    constexpr std::int32_t end = 32767;
    std::u16string names;
    for (const FormString& name : fieldNames)
        names.append(names.empty() ? u"" : u", ").append(name.units());
    UITCORE.setItemText(getItem("flds"_id), names.c_str());
    UITCORE.setItemSelectionRange(getItem("flds"_id), end, end);
}

bool CPropsScriptData::pickFields(
    CPropsSelFieldsDialog::Mode mode, std::int32_t title, std::int32_t prompt, bool terminalOnly)
{
    // Making the list touches the document, and cancelling must still leave it unmodified.
    const DocFlagsGuard listsAreNoChange{viewDocument};
    CosObj list = NewFieldNameArray(PDModel.getCosDoc(getDocument()), fieldNames);
    std::uint32_t flags = ~std::uint32_t{CPropsSelFieldsDialog::excludes};
    if (!CPropsSelFieldsDialog::run(viewDocument, mode, list, flags, prompt, title, terminalOnly))
        return false;
    fieldNames = ReadFieldNameArray(getDocument(), list);
    showFieldNames();
    return true;
}

bool CPropsScriptData::editScript(CAS::Text& script, ItemId shownIn, bool modal)
{
    bool confirmed = false;
    tryHost([&] {
        const FormString text = FormString::fromText(script.handle());
        char* bytes = nullptr;
        confirmed = ESHFT && ESHFT.editScriptInEditor(text.data(), &bytes, modal);
        // Takes ownership of what the editor returned, after cancelling too.
        const HostMemory<char> edited{bytes};
        if (confirmed)
            script = CAS::Text::fromBytes(edited.get());
    });
    // Also done after cancelling, when `script` still has its old text.
    setItemText(shownIn, script);
    UITCORE.setItemSelectionRange(getItem(shownIn), 0, 0);
    return confirmed;
}
