#include "forms/fields/actions/renamed_fields.h"

#include "forms/fields/access/edit_rights.h"
#include "forms/fields/actions/action_field_names.h"
#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/formats/script_literals.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"

#include <set>
#include <unicode/uchar.h>
#include <unordered_set>
#include <utility>
#include <vector>

namespace {

using ScriptNames = std::unordered_map<std::u16string, std::u16string>;

int openRenamings = 0;
struct RenamedField {
    FormString oldName;
    FormString newName;
    bool joins;
    bool isRestored; // by undo or redo
};
std::vector<RenamedField> renamedFields;

constexpr std::u16string_view notationStart = u"/** BVCALC ", notationEnd = u" EVCALC **/";
constexpr std::u16string_view notationDelimiters = u"0123456789+-*/=%!~^?:`'., []()><\n\r\t";

// The literals up to the first closing parenthesis or bracket, or all of them.
std::u16string renameInLiterals(
    std::u16string_view script, const ScriptNames& names, bool endsWithList)
{
    std::u16string result;
    std::size_t at = 0;
    while (at < script.size()) {
        if (endsWithList && (script[at] == u')' || script[at] == u']'))
            break;
        std::size_t end = at + 1;
        if (script[at] == u'"') {
            while (end < script.size() && script[end] != u'"')
                end += script[end] == u'\\' ? 2 : 1;
            end = std::min(end + 1, script.size());
        }
        const std::u16string_view piece = script.substr(at, end - at);
        std::u16string_view written = piece;
        std::u16string renamed;
        if (const std::vector<FormString> literal
            = piece.size() > 1 ? ReadScriptStrings(piece) : std::vector<FormString>{};
            !literal.empty())
            if (const auto found = names.find(literal.front().units()); found != names.end())
                written = renamed = QuoteForScript(found->second);
        result += written;
        at = end;
    }
    return result.append(script.substr(std::min(at, script.size())));
}

std::u16string escapedForNotation(std::u16string_view name)
{
    std::u16string escaped;
    for (const char16_t unit : name) {
        const bool isDigitInside
            = unit >= u'0' && unit <= u'9' && !escaped.empty() && u_isalpha(name.front());
        if (unit == u'\\'
            || (!isDigitInside && notationDelimiters.find(unit) != std::u16string::npos))
            escaped += u'\\';
        escaped += unit;
    }
    return escaped;
}

std::u16string renameInNotation(std::u16string_view notation, const ScriptNames& names)
{
    std::u16string result, name, written;
    const auto endName = [&] {
        const auto found = names.find(name);
        result += found == names.end() ? written : escapedForNotation(found->second);
        name.clear();
        written.clear();
    };
    for (std::size_t i = 0; i < notation.size(); ++i) {
        const char16_t unit = notation[i];
        const bool continuesName
            = unit >= u'0' && unit <= u'9' && !name.empty() && u_isalpha(name.front());
        if (unit == u'\\') {
            written += notation.substr(i, 2);
            name += notation.substr(++i, 1);
        } else if (continuesName || notationDelimiters.find(unit) == notationDelimiters.npos) {
            written += unit;
            name += unit;
        } else {
            endName();
            result += unit;
        }
    }
    endName();
    return result;
}

void renameInTriggers(CosObj owner, const NewFieldNames& names)
{
    const CosObj actions = Cos.getDictEntry(owner, "AA"_atom);
    if (!IsDict(actions))
        return;
    for (int i = firstAdditionalTrigger; i <= lastWidgetTrigger; ++i)
        RenameFieldInActions(Cos.getDictEntry(actions, TriggerAtom(i)), names);
    for (const Atom key : {"PO"_atom, "PC"_atom, "PV"_atom, "PI"_atom, "O"_atom, "C"_atom})
        RenameFieldInActions(Cos.getDictEntry(actions, key), names);
}

void renameInBookmarks(CosObj outlines, const NewFieldNames& names)
{
    std::vector<CosObj> waiting{outlines};
    std::unordered_set<CosObj> seen;
    while (!waiting.empty()) {
        const CosObj next = waiting.back();
        waiting.pop_back();
        if (!IsDict(next) || !seen.insert(next).second)
            continue;
        RenameFieldInActions(Cos.getDictEntry(next, "A"_atom), names);
        waiting.push_back(Cos.getDictEntry(next, "First"_atom));
        waiting.push_back(Cos.getDictEntry(next, "Next"_atom));
    }
}

void renameInPages(PDDoc document, const NewFieldNames& names)
{
    const std::int32_t pages = PDModel.getPageCount(document);
    for (std::int32_t i = 0; i < pages; ++i)
        tryHost([&] { // a damaged page keeps what it has
            const HeldPage held = HeldPage::own(PDModel.acquirePage(document, i));
            const CosObj page = PDModel.getPageCosObj(held.get());
            renameInTriggers(page, names);
            const CosObj annotations = Cos.getDictEntry(page, "Annots"_atom);
            for (std::int32_t k = 0; IsArray(annotations) && k < Cos.getArrayLength(annotations);
                 ++k)
                if (const CosObj annotation = Cos.getArrayItem(annotations, k);
                    IsDict(annotation)) {
                    RenameFieldInActions(Cos.getDictEntry(annotation, "A"_atom), names);
                    renameInTriggers(annotation, names);
                }
        });
}

void renameInField(CPDField& field, const NewFieldNames& names, const ScriptNames& goneNames)
{
    if (const CosObj lock = Cos.getDictEntry(field.getDict(), "Lock"_atom);
        IsDict(lock) && !IsFieldSigned(field))
        RenameFieldsInEntry(lock, "Fields"_atom, names);
    const PDAction action = GetTriggerAction(field.getDict(), "C"_atom, true);
    if (goneNames.empty() || !PDModel.isActionValid(action))
        return;
    const std::u16string script{GetJavaScriptText(action).units()};
    if (const std::u16string renamed = RenameFieldsInScript(script, goneNames); renamed != script) {
        CAS::Text text;
        text.setFromUnicode(renamed);
        SetJavaScriptActionText(action, text);
    }
}

void followRenames(PDDoc document, const std::vector<RenamedField>& renames)
{
    CPDFieldTree* tree = GetAllFields(document, true);
    if (!tree)
        return;
    NewFieldNames names;
    ScriptNames goneNames; // a total keeps to the widgets that stay
    std::set<std::pair<std::u16string, std::u16string>> seen; // undo moves widget by widget
    for (const auto& [oldName, newName, joins, isRestored] : renames) {
        const bool isSplit = FindFieldByName(tree, oldName);
        if (!seen.emplace(oldName.units(), newName.units()).second || joins
            || (isSplit && isRestored)) // both names are there still
            continue;
        if (isSplit)
            names.add(oldName, oldName);
        else
            goneNames.insert_or_assign(oldName.units(), newName.units());
        names.add(oldName, newName);
    }
    if (names.isEmpty())
        return;
    const CosObj catalog = Cos.getDocRoot(PDModel.getCosDoc(document));
    RenameFieldInActions(Cos.getDictEntry(catalog, "OpenAction"_atom), names);
    renameInBookmarks(Cos.getDictEntry(catalog, "Outlines"_atom), names);
    renameInPages(document, names);
    for (std::uint32_t i = 0; i < tree->getTerminalFieldCount(); ++i)
        if (CPDField* field = tree->getTerminalField(i))
            tryHost([&] { renameInField(*field, names, goneNames); });
}

}

std::u16string RenameFieldsInScript(std::u16string_view script, const ScriptNames& names)
{
    constexpr std::u16string_view total = u"AFSimple_Calculate(", barcodeList = u"aFields: [";
    std::size_t list = script.npos;
    if (script.starts_with(notationStart)) {
        const std::size_t end = script.find(notationEnd);
        if (end == script.npos)
            return std::u16string{script};
        const std::u16string_view notation
            = script.substr(notationStart.size(), end - notationStart.size());
        return std::u16string{notationStart} + renameInNotation(notation, names)
            + renameInLiterals(script.substr(end), names, false);
    }
    if (script.starts_with(total))
        list = script.find(u',');
    else if (script.find(u"ZRVK.PMD_Need_Version") != script.npos)
        list = script.find(barcodeList);
    if (list == script.npos)
        return std::u16string{script};
    return std::u16string{script.substr(0, list)}
    + renameInLiterals(script.substr(list), names, true);
}

FieldRenaming::FieldRenaming(PDDoc document)
    : document_(document)
{
    openRenamings += document_ ? 1 : 0;
}

FieldRenaming::~FieldRenaming()
{
    if (document_ && --openRenamings == 0 && !renamedFields.empty())
        tryHost([&] { followRenames(document_, std::exchange(renamedFields, {})); });
}

void FieldRenaming::add(const FormString& oldName, const FormString& newName, bool joins)
{
    if (document_)
        renamedFields.push_back({oldName, newName, joins, IsRestoringField()});
}
