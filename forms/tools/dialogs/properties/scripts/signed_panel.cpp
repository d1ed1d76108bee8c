/*
 * Edits what signing a field does: nothing, locking fields, or running a script. Loading derives a
 * mode, a choice of fields and their names from the Lock dictionary or, without one, from the
 * Format script. A change by the person updates that state first, then the items, then the
 * document, in that order, because showing a mode also clears the names or the script that do not
 * belong to it. Writing puts the script and the lock into one step of undo.
 */
#include "forms/tools/dialogs/properties/panels.h"

#include "forms/fields/access/edit_rights.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/formats/script_literals.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/tools/dialogs/properties/scripts/script_panel.h"
#include "forms/util/pdf/pdf_objects.h"

namespace {

// The values index both tables below and the entries of pop1, so the four must keep the same
// order. -1 selects no entry.
enum LockChoice : std::int32_t { unknown = -1, all, allExcept, these };
constexpr const char* lockActions[] = {"All", "Exclude", "Include"};
constexpr const char* scriptKeywords[] = {"ALL", "EXCEPT", "THESE"};

LockChoice findChoice(std::span<const char* const> words, const FormString& word, LockChoice none)
{
    for (std::int32_t i = 0; i < std::ssize(words); ++i)
        if (word == FormString::plain(words[i]))
            return LockChoice{i};
    return none;
}

LockChoice choiceOfLock(CosObj lock)
{
    const auto nameOf = [&](Atom key) {
        const auto name = GetDictValueOfType(lock, key, CosKind::name);
        return name ? FormString::fromCosObj(*name) : FormString{};
    };
    // A missing Type is accepted, a different one is not. Without a name as its Action a lock is
    // unknown as well.
    if (!IsDict(lock)
        || (Cos.dictHasKey(lock, "Type"_atom) && nameOf("Type"_atom).bytes() != "SigFieldLock"))
        return unknown;
    return findChoice(lockActions, nameOf("Action"_atom), unknown);
}

// Other fields may refer to the lock that it replaces, which therefore stays as it is.
void putLock(CosObj field, LockChoice choice, std::span<const FormString> names)
{
    const CosDoc document = Cos.getObjectDoc(field);
    const CosObj lock = Cos.newDictionary(document, true, 3);
    Cos.putDictEntry(lock, "Type"_atom, Cos.newName(document, false, "SigFieldLock"_atom));
    Cos.putDictEntry(lock, "Action"_atom,
        Cos.newName(document, false, Core.atomFromString(lockActions[choice])));
    // All needs no list, and any names are left out.
    if (choice != all)
        Cos.putDictEntry(lock, "Fields"_atom, NewFieldNameArray(document, names));
    if (const CosObj former = Cos.getDictEntry(field, "Lock"_atom); IsDict(former))
        CopyDictEntry(former, "P"_atom, lock, false); // what else may be done after signing
    Cos.putDictEntry(field, "Lock"_atom, lock);
}

// What happens when the field is signed: fields are locked, or its Format script runs.
class CPropsSign : public CPropsScriptData {
public:
    CPropsSign()
        : CPropsScriptData({"PPSign", IDS_TAB_SIGNATURE, 7110, "PI_Forms_Signature"})
    {
    }

private:
    // By their radio buttons.
    enum Mode : ItemId { nothing = "rad1"_id, lock = "rad2"_id, script = "rad3"_id };

    void initItems() override
    {
        CPropsScriptData::initItems();
        addListEntries("pop1"_id,
            {IDS_SIG_LOCKFIELDS_ALL, IDS_SIG_LOCKFIELDS_EXCEPT, IDS_SIG_LOCKFIELDS_THESE});
    }

    void loadFromWidgets() override
    {
        CPropsScriptData::loadFromWidgets();
        readLockSetting();
        showMode();
    }

    void onItemChanged(ItemId id) override
    {
        if (id == nothing || id == lock || id == script)
            mode_ = Mode{id};
        else if (id == "pop1"_id)
            choice_ = LockChoice{getSelectedListIndex(id)};
        else if (id == "edit"_id
                ? !editScript()
                : !pickFields(CPropsSelFieldsDialog::lock, IDS_FIELD_SELECT, IDS_SELECT_SIGN, true))
            return;
        // An unknown lock becomes All once the person changes something, because putLock uses the
        // choice as an index.
        choice_ = std::max(choice_, all);
        showMode();
        writeLockSetting(true);
    }

    CosObj getLock() const
    {
        const CPDField* field = getFirstField();
        return field ? Cos.getDictEntry(field->getDict(), "Lock"_atom) : Cos.getNullObject();
    }

    void readLockSetting()
    {
        mode_ = lock;
        choice_ = all;
        // A lock takes precedence over a script. The script is then not loaded, so writing the
        // lock again empties the Format script.
        if (const CosObj stored = getLock(); !IsNull(stored)) {
            choice_ = choiceOfLock(stored);
            // Neither All (0) nor unknown (-1) has fields to read.
            if (choice_ > all)
                fieldNames
                    = ReadFieldNameArray(getDocument(), Cos.getDictEntry(stored, "Fields"_atom));
        } else if (scripts.format.units().starts_with(u"AFSignature_Format")) {
            convertOldLock();
        } else {
            scriptText = scripts.format;
            mode_ = scriptText.isEmpty() ? nothing : script;
        }
    }

    // Before there were lock dictionaries, a script locked the fields. This is no step of undo:
    // the tab would convert it again at once, and nothing before it could be taken back.
    void convertOldLock()
    {
        const std::u16string call{scripts.format.units()};
        const std::vector<FormString> strings = ReadScriptStrings(call);
        // A call that does not end in ')' after trailing blanks and semicolons was cut off, and
        // its list may lack names. The test for strings comes first so that there is a character
        // to look at.
        if (strings.empty() || call[call.find_last_not_of(u"; \t\r\n")] != u')') {
            choice_ = unknown;
            return;
        }
        // A first word that is none of the three counts as ALL.
        choice_ = findChoice(scriptKeywords, strings.front(), all);
        if (choice_ != all)
            loadFieldNamesFromScript(scripts.format);
        // Otherwise the old setting is only shown, and the script stays in the field.
        if (!IsFieldSigned(*getFirstField()) && CanEditFormFields(nullptr, viewDocument))
            writeLockSetting(false);
    }

    void showMode()
    {
        setItemChecked(mode_, true);
        selectListEntry("pop1"_id, choice_);
        enableItems({"pop1"_id, "yes2"_id, "flds"_id}, mode_ == lock);
        // Choosing fields makes sense only with a choice that has a list.
        enableItem("pick"_id, mode_ == lock && choice_ > all);
        enableItems({"edit"_id, "java"_id}, mode_ == script);
        // This has to come before the items are filled below, or they would show what the mode has
        // dropped.
        if (mode_ != lock)
            fieldNames.clear();
        if (mode_ != script)
            scriptText = {};
        showFieldNames();
        setItemText("java"_id, scriptText);
    }

    // Just these fields, of which there are none, is no lock; the script stays then.
    void writeLockSetting(bool withUndo)
    {
        // Names the document lacks are reported and left out here, so the two tests below see only
        // real fields.
        const std::vector<FormString> names
            = mode_ == lock && choice_ != all ? getExistingFieldNames() : std::vector<FormString>{};
        const bool locks = mode_ == lock && (choice_ != these || !names.empty());
        // With a lock the script text is empty, which removes a former AFSignature_Format call in
        // the same step.
        if (locks || mode_ != lock)
            scripts.format = scriptText;
        if (locks)
            saveScripts(
                [&](CPDField& field, CWidget&) {
                    // All except none is the same as All: Exclude with an empty list is stored as
                    // All.
                    putLock(field.getDict(), names.empty() ? all : choice_, names);
                },
                withUndo);
        else if (!IsNull(getLock()))
            saveScripts([](CPDField& field, CWidget&) {
                Cos.removeDictEntry(field.getDict(), "Lock"_atom);
            });
        else
            saveScripts();
    }

    Mode mode_ = nothing;
    LockChoice choice_ = all;
};

}

std::unique_ptr<CFieldPropertyPanel> NewSignedPanel()
{
    return std::make_unique<CPropsSign>();
}
