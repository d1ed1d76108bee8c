/*
 * Holds the index of a document's fields, by full name in byName_ and by dictionary in byDict_.
 * The constructor completes the form's dictionary and enters the root, while field objects are
 * made on demand or all together by load(). A look-up that misses loads the tree and tries again;
 * walks and the list of terminal fields load it first. Routines given to a walk may delete fields,
 * so the walk finds its place again by name. Damage is kept as a pending error until
 * raisePendingError reports it.
 */
#include "forms/fields/tree/field_tree.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/appearance/content/default_appearance.h"
#include "forms/fields/appearance/fonts/default_resources.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/tables/notifications.h"
#include "forms/host/values/text.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"

#include <algorithm>
#include <utility>

namespace {

std::int32_t badFieldsError()
{
    constexpr std::int32_t severity = 4;
    // Registered on the first call only; later calls, from whatever tree, get the same code.
    static const std::int32_t code = PeluSupport.registerErrorString(severity,
        MakeUIStringText(IDS_BADPDF_FIELDS).getBytesCopy(CAS::TextFormat::platform).c_str());
    return code;
}

// What a form says of its text before its author does: Helvetica in black, as large as fits.
CosObj newDefaultAppearance(CosDoc document)
{
    TextAttributes attributes;
    attributes.font = "Helvetica"_atom;
    attributes.horizontalScaling = fixedFromInt(100);
    std::string text;
    WriteDefaultAppearance(attributes, text);
    return Cos.newString(document, false, text.data(), static_cast<std::int32_t>(text.size()));
}

}

CPDFieldTree::CPDFieldTree(PDDoc document)
    : document_(document)
{
    PDModel.prepareFormAccess(document);
    prepareFormDict();
    const FormString rootName("", FormString::pdfDocEncoding);
    // getRoot and forEachField take the first entry for the root, so its name has to sort before
    // that of every field. The root has a null object for its dictionary and isn't entered in
    // byDict_.
    byName_.emplace(rootName, std::make_unique<CPDField>(*this, Cos.getNullObject(), rootName));
}

CPDFieldTree::~CPDFieldTree()
{
    if (accessibleObject_)
        Access.destroyAccessibleObject(accessibleObject_);
}

void CPDFieldTree::prepareFormDict()
{
    const DocFlagsGuard guard{document_};
    CosDoc document = PDModel.getCosDoc(document_);
    CosObj form = GetOrCreateDictEntry(Cos.getDocRoot(document), formDictKey, true);
    Cos.removeDictEntry(form, formDictKey);
    GetOrCreateArrayEntry(form, "Fields"_atom);

    // Others would draw locked fields with what comes into a signed file. What is filled in brings
    // its font.
    const bool isSigned = HasSignedField(document_);
    if (!isSigned) {
        CosObj resources = GetOrCreateDictEntry(form, "DR"_atom);
        if (!HasXFAForm(document_))
            GetOrAddDRFont(resources, MapFontNameAlias("ZapfDingbats"_atom));
        GetOrAddDRFont(resources, MapFontNameAlias("Helvetica"_atom));
    }

    // A DA of any other kind than a string is replaced, too. The notification depends on this
    // alone: a form that has a DA string isn't announced, and an existing form without one is.
    if (Cos.getObjectType(Cos.getDictEntry(form, "DA"_atom)) != CosKind::string) {
        Cos.putDictEntry(form, "DA"_atom, newDefaultAppearance(document));
        Cos.setDictKeyFlag(form, "DA"_atom, isSigned);
        FormsNotificationRecord record;
        record.document = document_;
        BroadcastFormsNotification(FormsNotification::PeluFormWasCreated, record);
    }
}

CosObj CPDFieldTree::getFormDict() const
{
    return GetFormDict(PDModel.getCosDoc(document_));
}

bool FormNeedsAppearances(CosDoc document)
{
    CosObj form = GetFormDict(document);
    // A missing entry, or one that isn't a boolean, counts as false.
    const auto entry = IsDict(form)
        ? GetDictValueOfType(form, "NeedAppearances"_atom, CosKind::boolean)
        : std::nullopt;
    return entry && Cos.getBoolean(*entry);
}

CPDField* CPDFieldTree::getRoot() const
{
    return byName_.begin()->second.get();
}

CPDField* CPDFieldTree::lookUpName(const FormString& fullName) const
{
    // NameOrder keeps the two kinds of strings apart. Without the conversion a name in UTF-16
    // would miss the same name stored in single bytes.
    const auto entry = byName_.find(fullName.as(FormString::pdfText));
    return entry == byName_.end() ? nullptr : entry->second.get();
}

CPDField* FindFieldByName(CPDFieldTree* tree, const FormString& fullName)
{
    if (!tree || !fullName)
        return nullptr;
    CPDField* field = tree->lookUpName(fullName);
    // Before the full load a miss proves nothing, as the object may not have been made yet.
    if (!field && !tree->loaded_) {
        tree->load();
        field = tree->lookUpName(fullName);
    }
    // A field that is being removed stays in the map while listeners hear of it, but is no longer
    // to be found.
    return field && !field->isRemoved() ? field : nullptr;
}

CPDField* GetOrCreateFieldForDict(CPDFieldTree* tree, CosObj dictionary, bool checkMarks)
{
    if (!tree || !IsDict(dictionary))
        return nullptr;
    // A loop of nameless dictionaries ends here, and has no full name.
    for (int level = 0; level < maxFieldLevels; ++level) {
        if (checkMarks
            && (Cos.dictHasKey(dictionary, "renaming"_atom)
                || Cos.dictHasKey(dictionary, "removed"_atom)))
            return nullptr;
        if (Cos.dictHasKey(dictionary, "T"_atom))
            break;
        dictionary = Cos.getDictEntry(dictionary, "Parent"_atom);
        if (!IsDict(dictionary))
            return nullptr;
        // From the first parent on, marks count whatever the caller asked for, and so does the
        // field's removed state at the end.
        checkMarks = true;
    }

    CPDField* field = tree->lookUpDict(dictionary);
    if (!field) {
        const FormString fullName = tree->computeFullName(dictionary);
        if (tree->raisePendingError())
            return nullptr;
        field = tree->createFieldObject(fullName, dictionary);
        if (field && field->getDict() != dictionary && !tree->loaded_) {
            tree->load(); // only then a field knows the others of its name
            field = tree->lookUpName(fullName);
        }
        // Damage met while the object was made is reported here, but the caller still gets the
        // field.
        tree->raisePendingError();
    }
    return field && !(checkMarks && field->isRemoved()) ? field : nullptr;
}

std::uint32_t CPDFieldTree::getTerminalFieldCount()
{
    // Filled in the order of byName_, which the binary search in placeInTerminalList relies on. A
    // form without widgets comes through here on each call.
    if (terminalFields_.empty()) {
        load();
        for (const auto& [name, field] : byName_)
            if (field->hasWidgets())
                terminalFields_.push_back(field.get());
    }
    return static_cast<std::uint32_t>(terminalFields_.size());
}

CPDField* CPDFieldTree::getTerminalField(std::uint32_t index)
{
    // The count has to come first, since it builds the list that is then indexed.
    return index < getTerminalFieldCount() ? terminalFields_[index] : nullptr;
}

// Where the field stands, or would stand, among those with widgets.
std::vector<CPDField*>::iterator CPDFieldTree::placeInTerminalList(const CPDField* field)
{
    // For a field that isn't in the list this is the place of its successor, or the end. Callers
    // have to compare before they erase.
    return std::lower_bound(terminalFields_.begin(), terminalFields_.end(), field,
        [](const CPDField* a, const CPDField* b) {
            return NameOrder{}(a->getFullName(), b->getFullName());
        });
}

bool CPDFieldTree::hasTerminalFields()
{
    if (!terminalFields_.empty())
        return true;
    load();
    return std::any_of(byName_.begin(), byName_.end(),
        [](const auto& entry) { return entry.second->hasWidgets(); });
}

bool CPDFieldTree::forEachField(
    bool terminalOnly, const FieldRoutine& routine, const CPDField* startAfter, bool includeRoot)
{
    // Set before load(), so a walk that begins during the load is refused as well.
    if (busy_)
        return false;
    struct Busy {
        bool& flag;
        explicit Busy(bool& flag)
            : flag(flag)
        {
            flag = true;
        }
        ~Busy() { flag = false; }
    } const busy{busy_};
    load();

    // With startAfter, includeRoot has no effect. The field itself needn't be in the map any more,
    // as only its name is compared.
    auto entry = startAfter ? byName_.upper_bound(startAfter->getFullName())
                            : std::next(byName_.begin(), includeRoot ? 0 : 1);
    while (entry != byName_.end()) {
        // Copied, because the routine may delete the field and the map's key with it.
        const FormString name = entry->first;
        const std::uint32_t deletions = deletions_;
        CPDField* field = entry->second.get();
        if ((!terminalOnly || field->hasWidgets()) && !routine(field))
            return false;
        // Insertions leave the iterators of a map valid, deletions may not. If the routine deletes
        // "b" while at "b", upper_bound goes on with "c". A field added behind the current name is
        // still visited, one added before it isn't.
        entry = deletions == deletions_ ? std::next(entry) : byName_.upper_bound(name);
    }
    return true;
}

void CPDFieldTree::getDefaultTextState(TextAttributes& attributes)
{
    CosObj form = getFormDict();
    ParseDefaultAppearance(
        CompleteDefaultAppearance(PDModel.getCosDoc(document_), Cos.getDictEntry(form, "DA"_atom)),
        attributes);
    attributes.font = MapFontAliasToBaseName(attributes.fontResource);
    // Without an integer here, quadding stays as it is.
    if (CosObj quadding = Cos.getDictEntry(form, "Q"_atom);
        Cos.getObjectType(quadding) == CosKind::integer)
        attributes.quadding = static_cast<std::uint16_t>(Cos.getInteger(quadding));
}

AccessibleObject CPDFieldTree::getAccessibleObject()
{
    // Made on first use and destroyed with the tree. While the host lacks the table, each call
    // asks again.
    if (!accessibleObject_ && PeluSupport.isTableAvailable(AccessTable::routines))
        accessibleObject_ = Access.newAccessibleObject();
    return accessibleObject_;
}

void CPDFieldTree::setPendingError()
{
    setPendingError(badFieldsError());
}

bool CPDFieldTree::raisePendingError()
{
    const std::int32_t error = std::exchange(pendingError_, 0);
    // The exchange runs only when there is an error, so a call without one doesn't use up the
    // single report. True is returned for later errors, too.
    if (error && !std::exchange(errorRaised_, true))
        raiseHostError(error);
    return error != 0;
}
