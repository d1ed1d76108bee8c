#include "forms/fields/tree/field_tree.h"

#include "forms/fields/above/xfa_form.h"
#include "forms/fields/access/form_permissions.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/copy_names.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_type_names.h"
#include "forms/fields/tree/field_types.h"
#include "forms/fields/tree/widget_values.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/held_page.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <optional>
#include <ranges>
#include <unordered_map>
#include <unordered_set>
#include <utility>

namespace {

// The name that a dictionary adds to its parent's; null when it has none.
FormString partialNameOf(CosObj dictionary)
{
    CosObj name = Cos.getDictEntry(dictionary, "T"_atom);
    if (Cos.getObjectType(name) != CosKind::string)
        return {};
    return FormString::fromCosObj(name).as(FormString::pdfText);
}

FormString joinNames(const FormString& parent, const FormString& part)
{
    if (parent.isEmpty())
        return part;
    FormString name = parent;
    return name.append(GetNameSeparator(name)).append(part);
}

// A few small objects can make names of millions of letters, which each look-up would copy.
bool isTooLong(const FormString& name)
{
    constexpr std::size_t longestName = 100'000;
    return name.bytes().size() > longestName;
}

// A widget that belongs to no field: neither it nor a parent says what it is.
bool isBareWidget(CosObj dictionary)
{
    CosObj kids = Cos.getDictEntry(dictionary, "Kids"_atom);
    if (!IsArray(kids) || Cos.getArrayLength(kids) == 0)
        return IsWidgetDict(dictionary);
    CosObj first = Cos.getArrayItem(kids, 0);
    return IsDict(first) && !partialNameOf(first) && IsWidgetDict(first);
}

bool isBarcode(CosObj dictionary)
{
    if (Cos.dictHasKey(dictionary, "PMD"_atom))
        return true;
    CosObj kids = Cos.getDictEntry(dictionary, "Kids"_atom);
    // As a text field, it would print in the clear what is meant to be encrypted.
    const bool isSecret = Cos.dictHasKey(dictionary, "Encrypt"_atom);
    if (!(isSecret || Cos.dictHasKey(dictionary, "DataPrep"_atom)) || !IsArray(kids))
        return false;
    CosObj first = Cos.getArrayItem(kids, 0);
    return IsDict(first) && IsDict(Cos.getDictEntry(first, "PMD"_atom));
}

// Null for a type that there is not.
NewField* classFor(CosObj dictionary, Atom type)
{
    if (type == "Tx"_atom)
        return isBarcode(dictionary) ? NewBarcodeField : NewTextField;
    if (type == "Sig"_atom)
        return NewSignatureField;
    CosObj entry = GetInheritedEntry(dictionary, "Ff"_atom);
    const auto flags = static_cast<std::uint32_t>(
        Cos.getObjectType(entry) == CosKind::integer ? Cos.getInteger(entry) : 0);
    if (type == "Btn"_atom)
        return flags & flagPushbutton ? NewButtonField
            : flags & flagRadio       ? NewRadioField
                                      : NewCheckBoxField;
    if (type == "Ch"_atom)
        return flags & flagCombo ? NewComboField : NewListBoxField;
    return nullptr;
}

}

FormString CPDFieldTree::computeFullName(CosObj dictionary)
{
    std::vector<CosObj> path; // from the dictionary up
    for (; IsDict(dictionary); dictionary = GetParentFieldDict(dictionary)) {
        if (path.size() == maxFieldLevels || std::ranges::find(path, dictionary) != path.end()) {
            setPendingError(errBadForm);
            return {};
        }
        path.push_back(dictionary);
    }
    FormString fullName;
    for (CosObj level : path | std::views::reverse) {
        if (const FormString part = partialNameOf(level))
            fullName = joinNames(fullName, part);
        if (!fullName || isTooLong(fullName)) {
            setPendingError();
            return {};
        }
    }
    return fullName;
}

// Makes the fields of the form from its Kids arrays, and those that stand on its pages alone.
class CPDFieldTree::KidsWalk {
public:
    explicit KidsWalk(CPDFieldTree& tree)
        : tree_(tree)
    {
    }

    void walk(CPDField* parent, CosObj kids)
    {
        if (path_.size() == maxFieldLevels || std::ranges::find(path_, kids) != path_.end())
            return tree_.setPendingError(errBadForm);
        if (!IsArray(kids) || !isNew(kids))
            return;
        const bool isTop = path_.empty();
        path_.push_back(kids);
        for (std::int32_t i = 0; i < Cos.getArrayLength(kids); ++i)
            visit(parent, Cos.getArrayItem(kids, i));
        path_.pop_back();
        if (isTop)
            tellOfNamesakes();
    }

    // Programs that join or copy pages leave fields there that the form doesn't list. What they
    // lack is no damage to the form.
    void walkPages()
    {
        const PDDoc document = tree_.document_;
        const DocFlagsGuard lookingIsNoChange{document};
        takesCopiesAlone_ = HasXFAForm(document) && !areFieldsLost();
        const std::int32_t damage = tree_.pendingError_;
        for (std::int32_t index = 0; index < PDModel.getPageCount(document); ++index)
            tryHost([&] {
                const HeldPage page = HeldPage::own(PDModel.acquirePage(document, index));
                const CosObj dictionary = PDModel.getPageCosObj(page.get());
                const auto annotations = GetArrayItems(Cos.getDictEntry(dictionary, "Annots"_atom));
                onPage_ = {annotations.begin(), annotations.end()};
                areOnPage_.clear();
                areGroupsLost_ = hasLostGroups(annotations);
                for (const CosObj each : annotations)
                    if (IsDict(each) && IsWidgetDict(each))
                        takeWidget(each, dictionary);
            });
        tryHost([&] { tellOfNamesakes(); });
        tryHost([&] { names_.follow(tree_.getFormDict()); });
        tree_.pendingError_ = damage;
    }

private:
    void tellOfNamesakes()
    {
        for (const CosObj dictionary : std::exchange(withNamesakes_, {}))
            if (CPDField* field = tree_.lookUpDict(dictionary)) {
                field->namesakesAdded();
                NoteOtherEntries(
                    dictionary, GetInheritedEntry(dictionary, "V"_atom), field->getNamesakes());
            }
    }

    // Programs that join files may drop the subforms of an XFA form, below which its fields stand.
    // Its pages still have these.
    bool areFieldsLost()
    {
        const std::vector<CosObj> listed
            = GetArrayItems(Cos.getDictEntry(tree_.getFormDict(), "Fields"_atom));
        return !listed.empty() && std::ranges::none_of(listed, IsDict);
    }

    // All fields of an XFA form have numbers, and those of its further copies another one behind
    // that, as this viewer has saved them.
    static bool isOfOtherForm(CosObj top)
    {
        const std::u16string name{partialNameOf(top).units()};
        return name.find(u'[') == name.npos || GetNameInOneForm(name) != name;
    }

    // What several parents share is walked once, not as often as there are ways to it.
    bool isNew(CosObj object) { return seen_.insert(object).second; }

    void visit(CPDField* parent, CosObj kid)
    {
        const FormString part = IsDict(kid) ? partialNameOf(kid) : FormString{};
        if (part) {
            CPDField* field = nullptr;
            if (isNew(kid)) {
                const FormString fullName = parent ? joinNames(parent->getFullName(), part) : part;
                if (isTooLong(fullName))
                    return tree_.setPendingError(errBadForm);
                const std::int32_t error
                    = tryHost([&] { field = tree_.createFieldObject(fullName, kid); });
                if (error == errParentLoop)
                    return tree_.setPendingError(errBadForm);
                if (error)
                    raiseHostError(error);
                if (!field && !fullName.isEmpty())
                    return;
                if (field && tree_.addNamesake(*field, kid))
                    withNamesakes_.insert(field->getDict());
            }
            walk(field, Cos.getDictEntry(kid, "Kids"_atom));
        } else if (!IsNull(kid) && !(IsDict(kid) && IsWidgetDict(kid))) {
            // Programs that take pages out of a form leave references to what is gone with the
            // others, which is null and no damage.
            tree_.setPendingError();
        }
    }

    void takeWidget(CosObj widget, CosObj page)
    {
        const CosObj field = partialNameOf(widget) ? widget : GetParentFieldDict(widget);
        if (!IsDict(field) || tree_.byDict_.contains(field) || seen_.contains(field))
            return;
        CosObj top = field;
        int level = 0;
        for (CosObj parent; IsDict(parent = GetParentFieldDict(top)); top = parent)
            if (++level == maxFieldLevels)
                return;
        if (!partialNameOf(top))
            return;
        if (!seen_.contains(top)) {
            const CPDField* const known = findNamesake(top);
            if (takesCopiesAlone_ && !isOfOtherForm(top) && (!known || isOnPage(*known)))
                return;
            const bool isAlone = known && top == widget && isOtherField(known->getDict(), top);
            if (known && (isAlone || !isOnPage(*known))) {
                if (!mayName())
                    return;
                names_.give(
                    top, page, [&](const FormString& name) { return tree_.lookUpName(name); },
                    isAlone);
            }
            visit(nullptr, top);
        }
        if (tree_.byDict_.contains(field) || takesCopiesAlone_)
            return;
        if (const FormString name = tree_.computeFullName(field); name && !tree_.lookUpName(name))
            tree_.createFieldObject(name, field);
    }

    // Programs that join files may copy fields without the groups that they belong to:
    // "tenant.name" and "landlord.name" are two of one name then, and their answers tell them
    // apart.
    bool hasLostGroups(const std::vector<CosObj>& annotations) const
    {
        std::unordered_map<std::u16string, CosObj> byName;
        for (const CosObj each : annotations) {
            if (!IsDict(each) || !IsWidgetDict(each) || IsDict(GetParentFieldDict(each)))
                continue;
            const FormString name = partialNameOf(each);
            if (!name)
                continue;
            const auto [first, isNew] = byName.emplace(name.units(), each);
            if (isNew || seen_.contains(each) || !CanStandAlone(first->second, each))
                continue;
            const CosObj one = Cos.getDictEntry(first->second, "V"_atom),
                         other = Cos.getDictEntry(each, "V"_atom);
            if (!(IsBlankValue(one) && IsBlankValue(other)) && !CosObjectsEquivalent(one, other))
                return true;
        }
        return false;
    }

    // Nobody signs in two places at once.
    bool isOtherField(CosObj known, CosObj widget) const
    {
        return (areGroupsLost_ || GetFieldTypeOfDict(widget) == "Sig"_atom)
            && CanStandAlone(known, widget);
    }

    // The field that is called like this one already, or like one below it. On another page, it
    // belongs to another copy of the form, which somebody else may have filled in.
    const CPDField* findNamesake(CosObj top)
    {
        std::unordered_set<CosObj> found{top};
        for (std::vector todo{std::pair{partialNameOf(top), top}}; !todo.empty();) {
            const auto [name, field] = todo.back();
            todo.pop_back();
            const std::size_t others = todo.size();
            for (const CosObj kid : GetArrayItems(Cos.getDictEntry(field, "Kids"_atom)))
                if (const FormString part = IsDict(kid) ? partialNameOf(kid) : FormString{};
                    part && found.insert(kid).second)
                    todo.emplace_back(joinNames(name, part), kid);
            const CPDField* known = tree_.lookUpName(name);
            if (known && (known->hasWidgets() || todo.size() == others))
                return known;
        }
        return nullptr;
    }

    // Thousands of widgets may have the name of one field.
    bool isOnPage(const CPDField& field)
    {
        const auto [known, isNew] = areOnPage_.emplace(field.getDict(), false);
        if (isNew)
            known->second = std::ranges::any_of(
                field.listWidgetDicts(), [&](CosObj widget) { return onPage_.contains(widget); });
        return known->second;
    }

    bool mayName()
    {
        // What the XFA form allows is no matter for fields that it has lost.
        if (!mayName_)
            mayName_ = HasXFAForm(tree_.document_) || CanEditFormFields(tree_.document_, nullptr);
        return *mayName_;
    }

    CPDFieldTree& tree_;
    bool takesCopiesAlone_ = false; // and other forms: an XFA form lists the rest of its fields
    std::vector<CosObj> path_;
    std::unordered_set<CosObj> seen_;
    std::unordered_set<CosObj> withNamesakes_;
    std::unordered_set<CosObj> onPage_; // the annotations of the page that is being looked at
    std::unordered_map<CosObj, bool> areOnPage_; // what is known of fields
    bool areGroupsLost_ = false; // on that page
    CopyNames names_;
    std::optional<bool> mayName_;
};

void CPDFieldTree::load()
{
    if (!loaded_) {
        KidsWalk walk{*this};
        if (CosObj form = getFormDict(); IsDict(form))
            walk.walk(nullptr, Cos.getDictEntry(form, "Fields"_atom));
        loaded_ = true;
        walk.walkPages();
    }
    raisePendingError();
}

void CPDFieldTree::loadBelow(CPDField* field)
{
    KidsWalk{*this}.walk(field, Cos.getDictEntry(field->getDict(), "Kids"_atom));
}

CPDField* CPDFieldTree::createFieldObject(const FormString& fullName, CosObj dictionary)
{
    if (fullName.isEmpty()) // that is the form itself
        return nullptr;
    if (const auto known = byName_.find(fullName); known != byName_.end())
        return known->second.get();
    if (CPDField* known = lookUpDict(dictionary)) {
        // This field was met before the form was loaded, and doesn't say who its parent is.
        changeName(known, fullName);
        return known;
    }

    std::unique_ptr<CPDField> made;
    CosObj type = GetInheritedEntry(dictionary, "FT"_atom);
    if (Cos.getObjectType(type) == CosKind::name) {
        if (NewField* newField = classFor(dictionary, Cos.getNameAtom(type)))
            made = newField(*this, dictionary, fullName);
    } else if (isBareWidget(dictionary)) {
        setPendingError();
    } else {
        made = std::make_unique<CPDField>(*this, dictionary, fullName);
    }
    if (!made)
        return nullptr;

    if (const CosObj newer = TakeValueFromWidgets(dictionary); !IsNull(newer)) {
        if (IsSignedPlainForm(document_)) // what was signed stays as its signer has seen it
            GetDocScriptState(document_, true)->filledInPlaces.emplace_back(dictionary, newer);
        else
            ForgetOlderLooks(dictionary, newer);
    }
    CPDField* field = made.get();
    byName_.emplace(fullName, std::move(made));
    byDict_.emplace(dictionary, field);
    if (!terminalFields_.empty() && field->hasWidgets())
        terminalFields_.insert(placeInTerminalList(field), field);
    field->fieldRegistered();
    return lookUpDict(dictionary); // its scripts may have deleted it already
}

// Signatures and fields of another type share no more than the name. Whether the dictionary is new
// to the field.
bool CPDFieldTree::addNamesake(CPDField& field, CosObj dictionary)
{
    if (byDict_.contains(dictionary)) // as nearly all are
        return false;
    const Atom type = WithoutServiceTypes(GetFieldTypeOfDict(dictionary));
    if (type != field.getType() || type == "Sig"_atom
        || isBareWidget(dictionary) != field.hasWidgets() || HasXFAForm(document_))
        return false;
    TakeValueFromWidgets(dictionary);
    byDict_.emplace(dictionary, &field);
    field.addNamesake(dictionary);
    return true;
}

void CPDFieldTree::changeName(CPDField* field, const FormString& fullName)
{
    auto entry = byName_.extract(field->fullName_);
    entry.key() = field->fullName_ = fullName;
    byName_.insert(std::move(entry));
    terminalFields_.clear();
    ++deletions_;
}
