/*
 * Keeps what was typed into password fields out of a written file, and gives it back to the open
 * document afterwards. TakePasswordsOut moves the values into a table kept per document, and
 * PutPasswordsBack empties that table again, so the two must be called as a pair around the
 * writing. Texts of an XFA form stay where they are and are only flagged for that time. Two
 * further functions tell the person which passwords will be missing from the file and which fields
 * repeat one; what they have told is remembered in the state of the view.
 */
#include "forms/document/pageview/documents/password_fields.h"

#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/saving/passwords.h"
#include "forms/document/xfa_form/saving/signed_content.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/support/damage_held_back.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/support/view_doc_state.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/screen/name_notes.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>
#include <iterator>
#include <map>
#include <set>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

namespace {

// Holds a reference to both values, acquired in take and released in putBack. A null value means
// that the dictionary had no such entry.
struct TypedPassword {
    FormString name; // of its field
    CosObj dictionary;
    CosObj value, richValue;
};

// Keyed by CosDoc, since PutPasswordsBack is given nothing else. The map is allocated and never
// deleted, so no destructor runs for it when the program ends.
std::unordered_map<CosDoc, std::vector<TypedPassword>>& typedPasswords()
{
    static auto& all = *new std::unordered_map<CosDoc, std::vector<TypedPassword>>;
    return all;
}

// Whether the field says something else than an emptied one would. Saving a signed form must not
// change fields for nothing.
bool hasPassword(CPDField& field)
{
    if (field.getType() != "Tx"_atom || !(field.getFlags() & flagPassword))
        return false;
    const CosObj value = Cos.getDictEntry(field.getDict(), "V"_atom), standard = field.getDVKey();
    // Rich text counts by itself, whatever the plain value is. Otherwise a value counts only if it
    // differs from the default: with a default of "x", "x" is no password but "abc" is. Two blank
    // ones are equal here, even if they are stored differently.
    return !IsNull(Cos.getDictEntry(field.getDict(), "RV"_atom))
        || !(CosObjectsEquivalent(value, standard)
            || (IsBlankValue(value) && IsBlankValue(standard)));
}

// Not by forEachField, which does nothing when the document is saved from within another walk.
std::vector<CPDField*> fieldsWithPassword(CPDFieldTree& tree)
{
    const DamageHeldBack damage{tree};
    // Collected first and returned, so that callers change the fields after the walk and not in
    // the middle of it.
    std::vector<CPDField*> fields;
    for (std::uint32_t i = 0; i < tree.getTerminalFieldCount(); ++i)
        if (CPDField* const field = tree.getTerminalField(i); hasPassword(*field))
            fields.push_back(field);
    return fields;
}

// Fields of an XFA form that have a password as their text.
std::vector<CosObj> textsOfPasswords(PDDoc document)
{
    std::vector<CosObj> fields;
    // Without an XFA form the list stays empty. Names for which the tree has no field are passed
    // over.
    if (const piDocumentContext* const form = FindDocumentContext(document, true))
        for (const CAS::Text& name : ListTextsOfPasswords(*form))
            if (CPDField* const field = FindFieldByName(
                    GetAllFields(document, true), FormString::fromText(name.handle())))
                fields.push_back(field->getDict());
    return fields;
}

// Remembers whose entries were flagged, so that PutPasswordsBack clears the flags of just these,
// even if the form would list others by then.
std::unordered_map<CosDoc, std::vector<CosObj>>& textsLeftOut()
{
    static auto& all = *new std::unordered_map<CosDoc, std::vector<CosObj>>;
    return all;
}

// With what shows them: it is drawn again from the form.
void leaveOutTexts(const std::vector<CosObj>& fields, bool areLeftOut)
{
    // The entries stay in the dictionary and only their flag changes, so there is nothing to store
    // or to draw again here.
    for (const CosObj field : fields)
        for (const Atom key : {"V"_atom, "RV"_atom, "AP"_atom})
            Cos.setDictKeyFlag(field, key, areLeftOut);
}

// Returns null if there is no such entry; putBack understands that.
CosObj take(CosObj dictionary, Atom key)
{
    const CosObj value = Cos.getDictEntry(dictionary, key);
    // Must come before the removal, as the dictionary may hold the last reference to the value.
    Cos.acquireObject(value);
    Cos.removeDictEntry(dictionary, key);
    return value;
}

// The counterpart of take. For a null value it removes the entry, since TakePasswordsOut may have
// put the default there in the meantime. The reference is released only once the dictionary has
// the value again.
void putBack(CosObj dictionary, Atom key, CosObj value)
{
    if (IsNull(value))
        Cos.removeDictEntry(dictionary, key);
    else
        Cos.putDictEntry(dictionary, key, value);
    Cos.releaseObject(value);
}

// Looks up each field by its name instead of keeping pointers, and passes over those that are no
// longer found. Each one has its own tryHost, so that an error in one doesn't keep the others from
// being drawn.
void redraw(PDDoc document, const std::vector<TypedPassword>& passwords)
{
    for (const TypedPassword& password : passwords)
        if (CPDField* const field = FindFieldByName(GetAllFields(document, true), password.name))
            tryHost([&] { field->regenerateAppearances({}, false); });
}

}

// The map of made passwords has two uses. With an XFA form it only records the names already told,
// with empty texts. Without one it holds the text that was noted for each name, to be compared
// with what the field has now.
void TellOfMadePasswords(PDDoc document)
{
    const ViewDoc view = PeluView.findViewDoc(document);
    if (!view)
        return;
    std::vector<CAS::Text> names;
    const piDocumentContext* const form = FindDocumentContext(document, true);
    std::map<std::string, std::string>& made = GetViewDocState(view).madePasswords;
    if (form) {
        names = ListMadePasswords(*form);
    } else if (CPDFieldTree* const tree = made.empty() ? nullptr : GetAllFields(document, true)) {
        const DamageHeldBack damage{*tree};
        // The exchange empties the map, so each entry is looked at once, whether or not it leads
        // to a line in the message.
        for (const auto& [name, text] : std::exchange(made, {})) {
            const CAS::Text whole = CAS::Text::fromUTF8(name);
            CPDField* const field = FindFieldByName(tree, FormString::fromText(whole.handle()));
            // The field must still be a password field with the noted text. If "abc" was noted and
            // the field now has "abd", nothing is said about it.
            if (field && !text.empty() && hasPassword(*field)
                && field->getValueKey(FormString::utf16).toText().utf8() == text)
                names.push_back(whole);
        }
    }
    CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/Save/MadePasswords");
    bool isAny = false;
    for (const CAS::Text& name : names) {
        // For an XFA form the names are listed anew each time; emplace fails for one that is in
        // the map already, which leaves it out.
        if (form && !made.emplace(name.utf8(), "").second) // he knows
            continue;
        CAS::Text line = MakeUIStringTextByKey("$$$/Dialogs/Save/MadePassword");
        line.replaceCString("%1", NameInMessage(name));
        message.append(CAS::Text::fromChar('\n'));
        message.append(line);
        isAny = true;
    }
    if (isAny)
        ShowNoteText(view, message);
}

namespace {

// Looks for passwords in any text of a field: its name, default, items, scripts.
class PasswordSearch {
public:
    explicit PasswordSearch(const std::set<std::string>& passwords)
        : passwords_{passwords}
    {
    }

    // Its looks say what its value does, and the value of a password field stays out of files.
    bool findsInField(CosObj dictionary, bool isPassword) const
    {
        // Parent, Kids and P lead to other fields or to the page, whose texts would be taken for
        // those of this field.
        std::set<Atom> others{"Parent"_atom, "Kids"_atom, "P"_atom, "AP"_atom};
        if (isPassword)
            others.insert({"V"_atom, "RV"_atom});
        return std::ranges::any_of(ListKeys(dictionary), [&](Atom key) {
            return !others.contains(key) && finds(Cos.getDictEntry(dictionary, key));
        });
    }

    // The limit on levels ends the search in objects that refer to each other in a circle. At
    // level 0 arrays and dictionaries aren't opened any more, but strings, names and streams are
    // still compared.
    bool finds(CosObj object, int levels = 8) const
    {
        const CosKind kind = Cos.getObjectType(object);
        if (kind == CosKind::array && levels > 0)
            return std::ranges::any_of(
                GetArrayItems(object), [&](CosObj item) { return finds(item, levels - 1); });
        // Asked only of dictionaries within a field. The field's own has FT or Parent too, but
        // findsInField goes through its keys without asking.
        if (kind == CosKind::dictionary && levels > 0)
            return !leadsElsewhere(object) && std::ranges::any_of(ListKeys(object), [&](Atom key) {
                return finds(Cos.getDictEntry(object, key), levels - 1);
            });
        if (kind != CosKind::string && kind != CosKind::name && kind != CosKind::stream)
            return false;
        return findsIn(FormString::fromCosObj(object).toText().utf8());
    }

    bool findsIn(const std::string& text) const
    {
        return std::ranges::any_of(passwords_,
            [&](const std::string& password) { return RepeatsPassword(text, password); });
    }

private:
    static bool leadsElsewhere(CosObj dictionary) // to a page, or another field
    {
        return Cos.dictHasKey(dictionary, "Parent"_atom) || Cos.dictHasKey(dictionary, "FT"_atom);
    }

    // Only a reference: the set must live longer than the search, as it does in listCopies.
    const std::set<std::string>& passwords_;
};

// Compares with the former passwords as well as those that fields have now, since a copy can
// outlast the password that it was made from. An XFA form has a search of its own.
std::vector<CAS::Text> listCopies(PDDoc document, const ReplacedEntries& entries)
{
    std::set<std::string> passwords = entries.formerPasswords;
    if (const piDocumentContext* const form = FindDocumentContext(document, true))
        return ListPasswordCopies(*form, entries);
    std::vector<CAS::Text> names;
    CPDFieldTree* const tree = GetAllFields(document, true);
    for (CPDField* const field : tree ? fieldsWithPassword(*tree) : std::vector<CPDField*>())
        passwords.insert(field->getValueKey(FormString::utf16).toText().utf8());
    if (!tree || passwords.empty())
        return names;
    const PasswordSearch search{passwords};
    for (std::uint32_t i = 0; i < tree->getTerminalFieldCount(); ++i) {
        CPDField& field = *tree->getTerminalField(i);
        const bool isCalculated
            = PDModel.isActionValid(GetTriggerAction(field.getDict(), "C"_atom, true));
        // Only fields with a calculation, or changed by a script, are searched.
        if (!isCalculated && !entries.wasChangedByScript(field.getDict()))
            continue; // who has chosen a word of the form, or typed it twice, knows that
        bool isCopy = search.findsInField(field.getDict(), hasPassword(field));
        field.forEachWidget([&](CWidget& widget) {
            // A widget may be one dictionary with its field. V and RV are left out here, or a
            // password field would be found to repeat itself; for other fields the search above
            // has covered them.
            isCopy = isCopy || search.findsInField(widget.getAnnotDict(), true);
        });
        const CAS::Text name = field.getFullName().toText();
        // A field whose name contains a password is listed under a general label. Several such
        // fields share that label, so they are told once together.
        if (isCopy)
            names.push_back(search.findsIn(name.utf8()) // which must not be told either
                    ? MakeUIStringTextByKey("$$$/Dialogs/Save/NameOfField")
                    : name);
    }
    return names;
}

}

void TellOfCopiedPasswords(PDDoc document)
{
    const ViewDoc view = PeluView.findViewDoc(document);
    if (!view)
        return;
    ViewDocState& state = GetViewDocState(view);
    std::set<std::string> names;
    // The names as listed are remembered in the view's state, so a later call tells only of new
    // ones. The set sorts those for the message and drops names that look alike in it.
    for (const CAS::Text& name : listCopies(document, state.replacedEntries))
        if (state.copiedPasswords.insert(name.utf8()).second)
            names.insert(NameInMessage(name).utf8());
    if (names.empty())
        return;
    CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/Save/CopiedPasswords");
    message.replaceCString("%1",
        CAS::Text::fromUTF8(ListInSentence(
            names.size(), 50, [&](std::size_t i) { return *std::next(names.begin(), i); })));
    ShowNoteText(view, message);
}

// Asks the same two sources as TakePasswordsOut, so it is true when that would have something to
// hold back.
bool HoldsPassword(PDDoc document)
{
    CPDFieldTree* const tree = GetAllFields(document, true);
    return (tree && !fieldsWithPassword(*tree).empty()) || !textsOfPasswords(document).empty();
}

void TakePasswordsOut(PDDoc document)
{
    if (std::vector<CosObj> texts = textsOfPasswords(document); !texts.empty()) {
        leaveOutTexts(texts, true);
        textsLeftOut()[PDModel.getCosDoc(document)] = std::move(texts);
    }
    CPDFieldTree* const tree = GetAllFields(document, true);
    const std::vector<CPDField*> fields
        = tree ? fieldsWithPassword(*tree) : std::vector<CPDField*>();
    if (fields.empty())
        return;
    const DocFlagsGuard flags{document};
    const CosDoc objects = PDModel.getCosDoc(document);
    // Appends to what an earlier call may have left there, rather than replacing it, so no stored
    // value is lost.
    std::vector<TypedPassword>& typed = typedPasswords()[objects];
    for (CPDField* const field : fields) {
        const CosObj dictionary = field->getDict();
        // Both entries go, but only V gets a default below. Rich text left behind would still say
        // what was typed.
        typed.push_back({field->getFullName(), dictionary, take(dictionary, "V"_atom),
            take(dictionary, "RV"_atom)});
        // A copy, so that value and default remain separate objects. With "abc" typed and a
        // default of "x", the file gets "x"; without a default it gets no V at all.
        if (const CosObj standard = field->getDVKey(); !IsNull(standard))
            Cos.putDictEntry(dictionary, "V"_atom, Cos.copyObject(standard, objects, false));
    }
    // The looks still show what was typed until they are made from the new values.
    redraw(document, typed);
}

// Takes the stored entries out of both tables, so a second call, or one for a document from which
// nothing was taken, does nothing.
void PutPasswordsBack(CosDoc objects)
{
    if (const auto texts = textsLeftOut().extract(objects))
        leaveOutTexts(texts.mapped(), false);
    const auto typed = typedPasswords().extract(objects);
    if (!typed)
        return;
    const PDDoc document = PDModel.docFromCosDoc(objects);
    const DocFlagsGuard flags{document};
    for (const auto& [name, dictionary, value, richValue] : typed.mapped()) {
        // Tried one by one: an error with V must not keep RV, or the next field, from coming back.
        tryHost([&] { putBack(dictionary, "V"_atom, value); });
        tryHost([&] { putBack(dictionary, "RV"_atom, richValue); });
    }
    redraw(document, typed.mapped());
}
