/*
 * Collects renamed fields while FieldRenaming objects are open and lets the document follow when
 * the last one goes. The objects share the counter and lists below; the last destructor hands the
 * renames to followRenames, which sorts them, takes back earlier joins on undo, then changes field
 * lists and calculation scripts. What a join overwrote is kept with the field tree as FormerNames,
 * so that an undo can restore it. The notes to the user come last, because followRenames adds to
 * what they name.
 */
#include "forms/fields/actions/renamed_fields.h"

#include "forms/fields/access/edit_rights.h"
#include "forms/fields/actions/action_field_names.h"
#include "forms/fields/actions/document_actions.h"
#include "forms/fields/actions/javascript_actions.h"
#include "forms/fields/actions/scripts_naming_fields.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/formats/script_literals.h"
#include "forms/fields/formats/simplified_notation.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/undo/field_edit_undo.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/name_notes.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <set>
#include <unordered_set>
#include <utility>
#include <vector>

namespace {

using ScriptNames = std::unordered_map<std::u16string, std::u16string>;

// Objects may overlap; the renames wait until this is back at 0. Objects without a document aren't
// counted.
int openRenamings = 0;
struct RenamedField {
    FormString oldName;
    FormString newName;
    bool joins;
    bool isRestored; // by undo or redo
    CosObj formerDict;
};
std::vector<RenamedField> renamedFields;
std::set<std::u16string> lostAnswers;
std::set<std::u16string> askingScripts;

// The literals up to the first closing parenthesis or bracket, or all of them.
std::u16string renameInLiterals(
    std::u16string_view script, const ScriptNames& names, bool endsWithList)
{
    std::u16string result;
    std::size_t at = 0;
    while (at < script.size()) {
        // A bracket inside a literal doesn't count, as the literal is taken whole below. With a
        // renamed to x, the list "a", "b") gets "x" for "a", and an "a" after the parenthesis
        // stays.
        if (endsWithList && (script[at] == u')' || script[at] == u']'))
            break;
        std::size_t end = at + 1;
        if (script[at] == u'"') {
            // A backslash takes the next character with it, so an escaped quote doesn't end the
            // literal. That can carry end past the script, hence the limit after the loop.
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

std::u16string renameInNotation(std::u16string_view notation, const ScriptNames& names)
{
    std::u16string result;
    for (const NotationPiece& piece : ReadSimplifiedNotation(notation)) {
        const auto found
            = piece.kind == NotationPiece::fieldName ? names.find(piece.text) : names.end();
        result += found == names.end() ? std::u16string{piece.typed}
                                       : EscapeForNotation(found->second);
    }
    return result;
}

// Each list of fields in the document, always in the same order.
void visitDocument(PDDoc document, CPDFieldTree& tree, const FieldListVisitor& visit)
{
    VisitDocumentActions(document, [&](CosObj, CosObj action) { VisitFieldLists(action, visit); });
    // The lock of a signed field is passed over, so its list keeps the names it has.
    for (std::uint32_t i = 0; i < tree.getTerminalFieldCount(); ++i)
        if (CPDField* field = tree.getTerminalField(i))
            if (const CosObj lock = Cos.getDictEntry(field->getDict(), "Lock"_atom);
                IsDict(lock) && !IsFieldSigned(*field))
                visit(lock, "Fields"_atom);
}

// A list that refers to the dictionaries of these fields, which a new name may change, names them.
void nameReferences(
    CosObj list, Atom key, const std::unordered_map<CosObj, FormString>& formerDicts)
{
    const auto nameOf = [&](CosObj item) {
        const auto found = IsDict(item) ? formerDicts.find(item) : formerDicts.end();
        return found == formerDicts.end()
            ? nullptr
            : NewStringObject(Cos.getObjectDoc(list), found->second.bytes());
    };
    const CosObj fields = Cos.getDictEntry(list, key);
    // The entry may be one field instead of an array. It gets the old name, which
    // RenameFieldsInEntry can then turn into the new one.
    if (const CosObj name = nameOf(fields))
        Cos.putDictEntry(list, key, name);
    for (std::int32_t i = 0; IsArray(fields) && i < Cos.getArrayLength(fields); ++i)
        if (const CosObj name = nameOf(Cos.getArrayItem(fields, i)))
            Cos.putArrayItem(fields, i, name);
}

// What named fields before some of them went into others, for who undoes that.
struct FormerNames {
    struct List {
        std::size_t place; // among all of the document
        CosObj former;
        CosObj present;
    };
    struct Script {
        FormString field;
        std::u16string former;
        std::u16string present;
    };
    std::set<std::pair<std::u16string, std::u16string>> joined; // old and new names
    std::vector<List> lists;
    std::vector<Script> scripts;
};

std::vector<FormerNames>& formerNamesOf(CPDFieldTree& tree)
{
    using All = std::vector<FormerNames>;
    static const FormString key = FormString::plain("FormerFieldNames");
    // The vector is made on first use and kept in the tree's property as a number; the routine
    // given with it deletes it.
    if (!tree.getProperty(key))
        tree.setProperty(key, reinterpret_cast<std::uint64_t>(new All),
            [](std::uint64_t all) { delete reinterpret_cast<All*>(all); });
    return *reinterpret_cast<All*>(tree.getProperty(key));
}

CosObj copyOfEntry(CosObj dictionary, Atom key)
{
    const CosObj entry = Cos.getDictEntry(dictionary, key);
    // A copy, because RenameFieldsInEntry changes arrays in place and would change the record as
    // well.
    return IsNull(entry) ? entry : Cos.copyObject(entry, Cos.getObjectDoc(dictionary), false);
}

CAS::Text textOf(const std::u16string& units)
{
    CAS::Text text;
    text.setFromUnicode(units);
    return text;
}

void restoreNames(PDDoc document, CPDFieldTree& tree, const FormerNames& names)
{
    auto list = names.lists.begin();
    std::size_t place = 0;
    visitDocument(document, tree, [&](CosObj dictionary, Atom key) {
        // The lists were recorded in the order of the walk, so one iterator is enough. With places
        // 2 and 5, lists 0 and 1 are passed over, 2 is handled, and the iterator then waits for 5.
        if (list == names.lists.end() || place++ != list->place)
            return;
        // A list that was edited after the join no longer equals what was written then and is left
        // alone.
        if (CosObjectsEquivalent(Cos.getDictEntry(dictionary, key), list->present))
            Cos.putDictEntry(dictionary, key, list->former);
        ++list;
    });
    for (const auto& [name, former, present] : names.scripts)
        if (const CPDField* field = FindFieldByName(&tree, name))
            if (const PDAction action = GetTriggerAction(field->getDict(), "C"_atom, true);
                PDModel.isActionValid(action) && GetJavaScriptText(action).units() == present)
                SetJavaScriptActionText(action, textOf(former));
}

// Whoever is in a total already isn't counted twice.
ScriptNames withoutListed(
    const std::u16string& script, ScriptNames names, const FormerNames& former)
{
    // The simplified notation is exempt, as a name may stand in a formula several times.
    if (FindNotation(script) || former.joined.empty())
        return names;
    // When a joins b and the list has both, a is taken out of the map. The script then keeps "a",
    // "b" instead of naming b twice.
    for (const FormString& listed : ReadScriptStrings(script))
        for (const auto& [oldName, newName] : former.joined)
            if (newName == listed.units())
                names.erase(oldName);
    return names;
}

void renameInScript(CPDField& field, const ScriptNames& names, FormerNames& former)
{
    const PDAction action = GetTriggerAction(field.getDict(), "C"_atom, true);
    if (names.empty() || !PDModel.isActionValid(action))
        return;
    const std::u16string script{GetJavaScriptText(action).units()};
    const std::u16string renamed
        = RenameFieldsInScript(script, withoutListed(script, names, former));
    if (renamed == script)
        return;
    former.scripts.push_back({field.getFullName(), script, renamed});
    SetJavaScriptActionText(action, textOf(renamed));
}

void findAskingScripts(PDDoc document, CPDFieldTree& tree, const ScriptNames& goneNames,
    const std::set<std::u16string>& groupNames)
{
    std::set<std::u16string> names;
    for (const auto& [oldName, newName] : goneNames)
        names.insert(oldName);
    if (!names.empty() || !groupNames.empty())
        askingScripts.merge(FindScriptsNamingFields(document, tree, names, groupNames));
}

// The renames must not be empty, since the first one tells whether the batch comes from undo or
// redo; the destructor checks this.
void followRenames(PDDoc document, const std::vector<RenamedField>& renames)
{
    CPDFieldTree* tree = GetAllFields(document, true);
    if (!tree)
        return;
    NewFieldNames names;
    ScriptNames goneNames; // a total keeps to the widgets that stay
    std::set<std::u16string> groupNames; // of fields that are now in a group of their old name
    FormerNames former;
    std::unordered_map<CosObj, FormString> formerDicts;
    std::set<std::pair<std::u16string, std::u16string>> seen; // undo moves widget by widget
    for (const auto& [oldName, newName, joins, isRestored, formerDict] : renames) {
        // Done before the checks that skip a rename, so that references to its dictionary still
        // get a name.
        formerDicts.emplace(formerDict, oldName);
        const CPDField* remaining = FindFieldByName(tree, oldName);
        const bool isSplit = remaining;
        // The pair enters seen even when the rename is skipped, which isUndone relies on. If a had
        // joined b, the undo reports b to a while b still exists: the rename is skipped here, and
        // restoreNames does the work.
        if (!seen.emplace(oldName.units(), newName.units()).second
            || (isSplit && (joins || isRestored))) // both names are there still
            continue;
        if (joins)
            former.joined.emplace(oldName.units(), newName.units());
        if (isSplit && !remaining->hasWidgets())
            groupNames.insert(oldName.units());
        // A field that keeps its old name is entered under that name first and then under the new
        // one, so [(a)] becomes [(a) (b)]. Without this entry, b would replace a.
        if (isSplit)
            names.add(oldName, oldName);
        else
            goneNames.insert_or_assign(oldName.units(), newName.units());
        names.add(oldName, newName);
    }

    std::vector<FormerNames>& past = formerNamesOf(*tree);
    const auto isUndone = [&](const auto& joined) {
        return seen.contains({joined.second, joined.first});
    };
    // Records are taken back from the newest on, up to the first that this batch doesn't undo, and
    // before the lists below are renamed and compared.
    while (renames.front().isRestored && !past.empty()
        && std::ranges::any_of(past.back().joined, isUndone)) {
        restoreNames(document, *tree, past.back());
        past.pop_back();
    }

    std::size_t place = 0;
    visitDocument(document, *tree, [&](CosObj list, Atom key) {
        // References become old names first, so that the renaming below finds them and the copy in
        // before holds names, not these dictionaries.
        nameReferences(list, key, formerDicts);
        // Copies are needed just for joins; a plain rename is undone by renaming back.
        const CosObj before = former.joined.empty() ? Cos.getNullObject() : copyOfEntry(list, key);
        RenameFieldsInEntry(list, key, names);
        if (!CosObjectsEquivalent(before, Cos.getDictEntry(list, key)) && !former.joined.empty())
            former.lists.push_back({place, before, copyOfEntry(list, key)});
        ++place;
    });
    // Host errors are caught field by field, so one damaged script doesn't keep the others from
    // following.
    for (std::uint32_t i = 0; i < tree->getTerminalFieldCount(); ++i)
        if (CPDField* field = tree->getTerminalField(i))
            tryHost([&] { renameInScript(*field, goneNames, former); });
    if (!former.joined.empty())
        past.push_back(std::move(former));
    if (!renames.front().isRestored)
        findAskingScripts(document, *tree, goneNames, groupNames);
}

}

std::u16string RenameFieldsInScript(std::u16string_view script, const ScriptNames& names)
{
    constexpr std::u16string_view total = u"AFSimple_Calculate(", barcodeList = u"aFields: [";
    std::size_t list = script.npos;
    if (const auto notation = FindNotation(script)) {
        // The notation is a view into the script, so the distance between the two pointers is its
        // offset.
        const std::size_t at = notation->data() - script.data();
        return std::u16string{script.substr(0, at)} + renameInNotation(*notation, names)
            + renameInLiterals(script.substr(at + notation->size()), names, false);
    }
    // Starting at the first comma leaves out the name of the calculation, so renaming a field
    // called SUM doesn't touch the "SUM" in AFSimple_Calculate("SUM", and so on.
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
    if (!document_ || --openRenamings > 0)
        return;
    // The shared list is emptied before the work begins, so a failure leaves nothing behind for
    // the next renaming.
    if (!renamedFields.empty())
        tryHost([&] { followRenames(document_, std::exchange(renamedFields, {})); });
    tryHost([&] {
        ShowNoteWithNames(PeluView.findViewDoc(document_),
            MakeUIStringTextByKey("$$$/Dialogs/FieldProperties/OldNames"),
            std::exchange(askingScripts, {}));
    });
    tryHost([&] {
        ShowNoteWithNames(PeluView.findViewDoc(document_),
            MakeUIStringTextByKey("$$$/Dialogs/FieldProperties/LostAnswers"),
            std::exchange(lostAnswers, {}));
    });
}

void FieldRenaming::addLostAnswer(const FormString& oldName)
{
    if (document_ && !IsRestoringField())
        lostAnswers.insert(oldName.units());
}

void FieldRenaming::addAskingScripts(std::set<std::u16string> owners)
{
    askingScripts.merge(owners);
}

void FieldRenaming::add(
    const FormString& oldName, const FormString& newName, bool joins, CosObj formerDict)
{
    // IsRestoringField is asked now, because the entry is worked on later, when the undo may be
    // over.
    if (document_)
        renamedFields.push_back({oldName, newName, joins, IsRestoringField(), formerDict});
}
