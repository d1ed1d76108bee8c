/*
 * Describes the actions, items and look of fields as plain text before an import and again after
 * it, and tells ImportMisfits what differs. FormBeforeImport makes a FieldDesign for each field in
 * its constructor and reads the document scripts. Its noteChanges later walks the same document,
 * pairs fields by full name and lets the old design compare itself with a new one. It has to be
 * made before anything from the data is written, or the changes would be taken for the former
 * state.
 */
#include "forms/document/formdata/import/brought_changes.h"

#include "forms/document/formdata/form_scripts.h"
#include "forms/document/formdata/import/misfits.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

namespace {

void write(std::string& text, std::uint32_t number)
{
    // The blank ends the number, so that 1 and 2 do not read as 12.
    text += std::to_string(number) + ' ';
}

void writeString(std::string& text, std::string_view bytes)
{
    // The length goes first, so that no content can pass for the end of the string and the start
    // of something else: "ab" is written as "2 ab".
    write(text, static_cast<std::uint32_t>(bytes.size()));
    text += bytes;
}

// The same for what was written in another order, or elsewhere in the file. Pages, pictures and
// what lies too deep are known by their numbers.
void describe(std::string& text, CosObj object, int depth = 0)
{
    // Objects can refer back to one another, so the limit also ends the recursion on circles.
    constexpr int deepest = 12;
    const CosKind kind = Cos.getObjectType(object);
    // With the kind in front, the integer 1 and the value true do not look alike.
    write(text, static_cast<std::uint32_t>(kind));
    if (kind == CosKind::integer || kind == CosKind::fixed)
        return write(text, static_cast<std::uint32_t>(Cos.getFixed(object)));
    if (kind == CosKind::boolean)
        return write(text, Cos.getBoolean(object));
    if (kind == CosKind::name)
        return write(text, static_cast<std::uint32_t>(Cos.getNameAtom(object)));
    if (kind == CosKind::string)
        return writeString(text, FormString::fromCosObj(object).bytes());
    // A dictionary with Contents is taken for a page. Following it would draw much of the document
    // into the description of one field.
    const bool isPage = kind == CosKind::dictionary && Cos.dictHasKey(object, "Contents"_atom);
    if (depth == deepest || kind == CosKind::stream || isPage)
        return write(text, static_cast<std::uint32_t>(Cos.getObjectNumber(object)));
    if (kind == CosKind::array)
        for (std::int32_t i = 0; i < Cos.getArrayLength(object); ++i)
            describe(text, Cos.getArrayItem(object, i), depth + 1);
    if (kind != CosKind::dictionary)
        return;
    // The map sorts the entries by atom, which makes their order in the dictionary irrelevant.
    std::map<Atom, CosObj> entries;
    Cos.enumerateEntries(object, hostCallback<[](CosObj name, CosObj value, void* all) {
        static_cast<std::map<Atom, CosObj>*>(all)->emplace(Cos.getNameAtom(name), value);
        return true;
    }>(),
        &entries);
    for (const auto& [key, value] : entries) {
        write(text, static_cast<std::uint32_t>(key));
        describe(text, value, depth + 1);
    }
}

std::string describeActions(CosObj dictionary, int first, int last, bool isWidget)
{
    std::string text;
    for (int i = first; i <= last; ++i) {
        const PDAction action = GetTriggerAction(dictionary, TriggerAtom(i), isWidget);
        if (!PDModel.isActionValid(action))
            continue;
        // The number of the trigger is part of the text, so an action that has moved to another
        // trigger counts as a change.
        write(text, static_cast<std::uint32_t>(i));
        WalkActionChain(action, [&](PDAction each) {
            // A script is compared by what it says. Described as an object, one that is kept in a
            // stream would be known by its object number alone, and would differ after being
            // stored anew.
            if (const CAS::Text script = GetJavaScriptText(each); !script.isEmpty())
                writeString(text, script.utf8());
            else
                describe(text, PDModel.getActionCosObj(each));
            return true;
        });
    }
    return text;
}

// A value with letters that the field's font lacks gives it another.
std::string withoutFont(std::string style)
{
    // Cuts from the slash to the next blank, or to the end if there is none, and keeps size and
    // colour: "/Helv 12 Tf 0 g" becomes " 12 Tf 0 g".
    if (const std::size_t font = style.find('/'); font != style.npos)
        style.erase(font, style.find(' ', font) - font);
    return style;
}

std::string describeLook(CWidget& widget)
{
    // Other annotation flags may change without notice, as these three decide whether the widget
    // is seen or printed.
    constexpr std::uint32_t seenFlags = annotHidden | annotNoView | annotPrint;
    const CosObj dictionary = widget.getAnnotDict();
    std::string text;
    write(text, widget.getAnnotFlags() & seenFlags);
    if (HasXFAForm(widget.getDocument())) // whose fields move as texts before them grow
        return text;
    if (const auto style = GetDictValueOfType(dictionary, "DA"_atom, CosKind::string))
        text += withoutFont(std::string{FormString::fromCosObj(*style).bytes()});
    for (const Atom key : {"Rect"_atom, "MK"_atom, "BS"_atom, "Border"_atom, "Q"_atom, "OC"_atom})
        describe(text, Cos.getDictEntry(dictionary, key));
    return text;
}

}

FieldDesign::FieldDesign(CPDField& field)
{
    constexpr std::uint32_t expectedFlags = flagReadOnly | flagRequired; // as whoever fills it in
    const CosObj dictionary = field.getDict();
    actions_ = describeActions(dictionary, firstFieldTrigger, lastFieldTrigger, false);
    // Making a field read-only or required is no change of its look, so both flags are masked out
    // here.
    write(look_, field.getFlags() & ~expectedFlags);
    for (const Atom key : {"TU"_atom, "DV"_atom}) {
        const CosObj entry = Cos.getDictEntry(dictionary, key);
        // A blank tooltip or default value is described like a missing one, so that neither adding
        // nor removing it is reported.
        describe(look_, IsBlankValue(entry) ? Cos.getNullObject() : entry);
    }
    // Each widget adds at least its flags to look_, so one more or one fewer shows, and so does
    // another order.
    field.forEachWidget([&](CWidget& widget) {
        actions_ += describeActions(widget.getAnnotDict(), triggerMouseUp, lastWidgetTrigger, true);
        look_ += describeLook(widget);
        // A check box shows no words for its meaning, so the first half of the pair stays empty
        // and the export value alone is compared.
        if (auto* const box = dynamic_cast<CChkBxBasedWidget*>(&widget))
            items_.emplace_back(std::u16string{}, box->getExportValue().units());
    });
    if (auto* const list = dynamic_cast<CChoiceBasedField*>(&field))
        for (const ChoiceOption& item : list->buildOptionList(FormString::pdfText).options)
            items_.emplace_back(item.display.units(), item.key().units());
}

void FieldDesign::noteChanges(CPDField& field, ImportMisfits& misfits) const
{
    // Describes the field a second time in the same way. The three parts are compared apart from
    // one another, so one field can be noted under several headings.
    const FieldDesign now{field};
    if (now.actions_ != actions_)
        misfits.addAction(field);
    if (now.items_ != items_)
        misfits.addOtherItems(field);
    if (now.look_ != look_)
        misfits.addOtherLook(field.getFullName());
}

FormBeforeImport::FormBeforeImport(PDDoc document)
    : document_{document}
    , ofDocument_{ReadFormScripts(document).ofDocument}
{
    if (CPDFieldTree* const tree = GetAllFields(document, true))
        tree->forEachField(true, [&](CPDField* field) {
            const FormString name = field->getFullName();
            // The key is a copy of the name in UTF-16. The name itself is kept as well, because
            // looking for missing fields needs it as a FormString.
            fields_.emplace(name.units(), OfField{name, FieldDesign{*field}});
            return true;
        });
}

void FormBeforeImport::noteChanges(ImportMisfits& misfits) const
{
    std::size_t found = 0;
    CPDFieldTree* const tree = GetAllFields(document_, true);
    const bool hasOwnRows = HasXFAForm(document_); // which come and go with the values
    if (tree)
        tree->forEachField(true, [&](CPDField* field) {
            const auto before = fields_.find(std::u16string{field->getFullName().units()});
            // A field that was there before is compared, and a new one is noted as another look.
            // In XFA new fields are passed over, since rows arrive with the values.
            if (before != fields_.end()) {
                ++found;
                before->second.design.noteChanges(*field, misfits);
            } else if (!hasOwnRows) {
                misfits.addOtherLook(field->getFullName());
            }
            return true;
        });
    // The lookup by name is worth its cost only when fewer known fields turned up than there were.
    // With three before, one removed and one added, found is 2, and the search names the missing
    // one.
    if (tree && found < fields_.size() && !hasOwnRows)
        for (const auto& [name, before] : fields_)
            if (!FindFieldByName(tree, before.name))
                misfits.addOtherLook(before.name);
    if (ReadFormScripts(document_).ofDocument != ofDocument_)
        misfits.addDocumentScripts();
}
