/*
 * Implements the node of the field tree that stands for one dictionary, or for several of the same
 * full name, its namesakes. A field keeps one slot for each widget; the slots are counted when the
 * field or a namesake is added, and filled by createWidget when a widget is first asked for.
 * Changes to looks run through forEachTerminal and forEachWidget, so they also work on groups of
 * fields. Calls out of here may delete the field, which is why guards and full names are held
 * across them instead of bare pointers. The root has a null dictionary and takes its kids from the
 * form.
 */
#include "forms/fields/base/field.h"

#include "forms/fields/above/accessible_form.h"
#include "forms/fields/access/signature_locks.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/base/widget_registry.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/support/form_objects.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/host_calls.h"
#include "forms/host/tables/notifications.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "system/work_limit.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <unordered_set>
#include <utility>

namespace {

bool hasName(CosObj dictionary)
{
    return Cos.getObjectType(Cos.getDictEntry(dictionary, "T"_atom)) == CosKind::string;
}

// Whether the kid is neither a field nor a widget.
bool isNamelessNode(CosObj kid)
{
    // Kids that are no dictionaries count as well, so they vanish from the array when it is
    // flattened.
    return !IsDict(kid) || !(hasName(kid) || Cos.dictHasKey(kid, "Subtype"_atom));
}

// Adds the items of the array to a stack from which they are taken in their order.
void pushItems(std::vector<CosObj>& stack, CosObj array)
{
    const std::vector<CosObj> items = GetArrayItems(array);
    stack.insert(stack.end(), items.rbegin(), items.rend());
}

bool isField(CosObj kid)
{
    return IsDict(kid) && hasName(kid);
}

bool handsDownEntries(CosObj node)
{
    const Atom keys[] = {"FT"_atom, "Ff"_atom, "V"_atom, "DV"_atom, "DA"_atom, "Q"_atom, "Opt"_atom,
        "MaxLen"_atom, "AA"_atom};
    return std::ranges::any_of(keys, [&](Atom key) { return Cos.dictHasKey(node, key); });
}

// Puts the kids of nameless nodes in the place of those. False, and nothing changes, when the first
// kid is a field, or fields would lose what they inherit from such a node.
bool dissolveNamelessNodes(PDDoc document, CosObj field, CosObj kids)
{
    std::vector<CosObj> todo;
    pushItems(todo, kids);
    if (std::none_of(todo.begin(), todo.end(), isNamelessNode))
        return true;

    std::vector<CosObj> flat;
    std::unordered_set<CosObj> dissolved;
    // The kids of a node go on top of the stack and so come out where the node stood: [w1 n w4],
    // with w2 and w3 below n, becomes w1 w2 w3 w4. The set sees to it that a node that contains
    // itself is opened once.
    while (!todo.empty()) {
        CosObj kid = todo.back();
        todo.pop_back();
        if (!isNamelessNode(kid))
            flat.push_back(kid);
        else if (IsDict(kid) && dissolved.insert(kid).second)
            pushItems(todo, Cos.getDictEntry(kid, "Kids"_atom));
    }

    // Decided before anything is written, so a refusal leaves the file as it was.
    if (isField(Cos.getArrayItem(kids, 0))
        || (std::ranges::any_of(flat, isField) && std::ranges::any_of(dissolved, handsDownEntries)))
        return false;

    const DocFlagsGuard repairsDoNotCount{document};
    // From the end, so that the indexes still to come stay valid.
    for (std::int32_t i = Cos.getArrayLength(kids); i-- > 0;)
        Cos.removeArrayItemAt(kids, i);
    for (CosObj kid : flat) {
        AppendArrayItem(kids, kid);
        // The kid may still name the dissolved node as its parent, and would look for inherited
        // entries there.
        Cos.putDictEntry(kid, "Parent"_atom, field);
    }
    // The nodes aren't destroyed: one may be the page tree, and a save drops what nothing refers
    // to.
    return true;
}

// A field has widgets or fields as its kids. Where a damaged one has both, the first kid decides,
// and the fields and nameless nodes among widgets are left out.
std::vector<CosObj> widgetsAmong(CosObj kids, std::size_t limit)
{
    std::vector<CosObj> widgets;
    // With a field as the first kid the list stays empty. In [w1 f w2] the field is passed over
    // and both widgets are found.
    for (std::int32_t i = 0; i < Cos.getArrayLength(kids) && widgets.size() < limit; ++i) {
        CosObj kid = Cos.getArrayItem(kids, i);
        if (isField(kid)) {
            if (i == 0)
                break;
        } else if (!isNamelessNode(kid)) {
            widgets.push_back(kid);
        }
    }
    return widgets;
}

// Those of one dictionary, which may be its own widget.
std::vector<CosObj> widgetsOf(CosObj dictionary, std::size_t limit)
{
    CosObj kids = Cos.getDictEntry(dictionary, "Kids"_atom);
    // An empty Kids array is treated like none, so the dictionary can still be its own widget.
    if (IsArray(kids) && Cos.getArrayLength(kids) > 0)
        return widgetsAmong(kids, limit);
    return limit > 0 && IsWidgetDict(dictionary) ? std::vector{dictionary} : std::vector<CosObj>{};
}

std::uint32_t accessibleRole(Atom fieldType)
{
    using Desc = AccessibleObjectDesc;
    // Types that aren't listed, Atom::none among them, end at noRole.
    for (const auto& [type, role] : std::initializer_list<std::pair<Atom, std::uint32_t>>{
             {"Tx"_atom, Desc::editableText},
             {"Button"_atom, Desc::pushButton},
             {"CheckBox"_atom, Desc::checkButton},
             {"RadioButton"_atom, Desc::radioButton},
             {"ComboBox"_atom, Desc::comboBox},
             {"ListBox"_atom, Desc::list},
             {"Sig"_atom, Desc::signature},
         })
        if (type == fieldType)
            return role;
    return Desc::noRole;
}

}

CPDField::CPDField(CPDFieldTree& tree, CosObj dictionary, FormString fullName)
    : tree_(tree)
    , dictionary_(dictionary)
    , fullName_(std::move(fullName))
{
    // Asking with a count also flattens nameless nodes, which has to happen before the slots are
    // numbered. The slots stay empty until getWidget fills them.
    std::uint32_t count = 0;
    if (!IsNull(dictionary) && IsDict(getWidgetAnnotDict(&count, 0)))
        widgets_.resize(count);
}

CPDField::~CPDField()
{
    // Code further up the stack may be holding guards on this field. Clearing them is how it
    // learns that the field is gone.
    for (FieldGuard* guard = guards_; guard; guard = guard->older_)
        guard->field_ = nullptr;
    if (accessibleObject_)
        Access.destroyAccessibleObject(accessibleObject_);
    unlinkXFANode();
}

PDDoc CPDField::getDocument() const
{
    return tree_.getDocument();
}

CosObj CPDField::readEntry(Atom key) const
{
    if (IsNull(dictionary_))
        return dictionary_;
    const CosObj own = Cos.getDictEntry(dictionary_, key);
    // V and DV alone fall back on the group. Other keys are read from this dictionary and are not
    // inherited here.
    return IsNull(own) && (key == "V"_atom || key == "DV"_atom) ? GetGroupValue(dictionary_, key)
                                                                : own;
}

CosObj CPDField::getEntry(Atom key)
{
    return readEntry(key);
}

Atom CPDField::getType() const
{
    return Atom::none;
}

FormString CPDField::getScriptTypeName() const
{
    return FormString::plain("");
}

bool CPDField::canChangeValue(bool, void*)
{
    return true;
}

bool CPDField::supportsRequired() const
{
    return true;
}

void CPDField::getDefaultWidgetSize(Fixed& width, Fixed& height)
{
    width = height = 0;
}

void CPDField::widgetAdded() { }
void CPDField::fieldRegistered() { }

// Programs that know each of them by itself fill in any one.
void CPDField::namesakesAdded()
{
    // Nothing is filled in where the field has a value of its own, nor in a signed form, whose
    // dictionaries must stay as they are.
    if (!hasWidgets() || !IsBlankValue(readEntry("V"_atom)) || IsSignedPlainForm(getDocument()))
        return;
    const auto answered = std::ranges::find_if(
        namesakes_, [](CosObj each) { return !IsBlankValue(Cos.getDictEntry(each, "V"_atom)); });
    if (answered == namesakes_.end())
        return;
    const DocFlagsGuard openingIsNoChange{getDocument()};
    // The three go together, as rich text or chosen indexes from elsewhere would contradict the
    // value.
    for (const Atom key : {"V"_atom, "RV"_atom, "I"_atom})
        CopyDictEntry(*answered, key, dictionary_);
}

void CPDField::createWidget(PDAnnot, std::uint32_t) { }

// Where the field stands

CosObj CPDField::getKids()
{
    return IsNull(dictionary_) ? Cos.getDictEntry(tree_.getFormDict(), "Fields"_atom)
                               : Cos.getDictEntry(dictionary_, "Kids"_atom);
}

std::uint32_t CPDField::getChildCount()
{
    // The kids of a field with widgets are those widgets and not fields, so it has no children.
    CosObj kids = getKids();
    return !hasWidgets() && IsArray(kids) ? Cos.getArrayLength(kids) : 0;
}

CPDField* CPDField::getChild(std::uint32_t index)
{
    if (index >= getChildCount())
        return nullptr;
    CosObj kid = Cos.getArrayItem(getKids(), static_cast<std::int32_t>(index));
    return GetOrCreateFieldForDict(&tree_, kid, true);
}

void CPDField::getChildren(std::vector<CPDField*>& children, bool sorted)
{
    for (std::uint32_t i = 0; i < getChildCount(); ++i)
        if (CPDField* child = getChild(i); child && child != this)
            children.push_back(child);
    if (sorted)
        std::sort(children.begin(), children.end(), [](const CPDField* a, const CPDField* b) {
            return a->fullName_.compare(b->fullName_) < 0;
        });
}

CPDField* CPDField::getParent()
{
    if (IsNull(dictionary_))
        return nullptr;
    CosObj parent = Cos.getDictEntry(dictionary_, "Parent"_atom);
    // A field without a Parent stands at the top, below the root. The root itself has answered
    // null above.
    return IsDict(parent) ? GetOrCreateFieldForDict(&tree_, parent, true) : tree_.getRoot();
}

bool CPDField::isSelfOrAncestorOf(const CPDField& other) const
{
    if (&other == this)
        return true;
    // The dot matters: a is an ancestor of a.b but not of ab.
    const std::u16string prefix = fullName_.units() + u'.';
    const std::u16string name = other.fullName_.units();
    return name.size() > prefix.size() && name.starts_with(prefix);
}

void CPDField::getNameParts(std::vector<FormString>& parts) const
{
    std::ranges::move(SplitFieldName(fullName_), std::back_inserter(parts));
}

FormString GetNameSeparator(const FormString& name)
{
    // The separator takes the encoding of the name it is to be joined to; what isn't UTF-16 gets
    // PDFDocEncoding.
    return FormString::plain(".").as(
        name.kind() == FormString::utf16 ? FormString::utf16 : FormString::pdfDocEncoding);
}

void CPDField::forEachTerminal(const std::function<void(CPDField&)>& routine)
{
    if (hasWidgets())
        return routine(*this);

    // Damaged forms hang one dictionary below several others, or below itself.
    CPDFieldTree& tree = tree_;
    // The fields are gathered by name first and called afterwards, because the routine may delete
    // or rename fields, or this one, and pointers would then dangle. For the same reason the tree
    // is held in a local reference.
    std::vector<FormString> names;
    std::unordered_set<CosObj> seenDicts;
    std::unordered_set<CPDField*> seenFields{this};
    std::vector<CosObj> todo;
    // What is pushed last is taken first: the field's own kids come before those of the namesakes,
    // which follow in their order.
    for (CosObj namesake : namesakes_ | std::views::reverse)
        pushItems(todo, Cos.getDictEntry(namesake, "Kids"_atom));
    pushItems(todo, getKids());
    while (!todo.empty()) {
        CosObj kid = todo.back();
        todo.pop_back();
        // A dictionary is visited once, which ends the walk where a form runs in a circle.
        if (!IsDict(kid) || !seenDicts.insert(kid).second)
            continue;
        CPDField* field = GetOrCreateFieldForDict(&tree, kid, true);
        if (!field)
            continue;
        if (!field->hasWidgets())
            pushItems(todo, Cos.getDictEntry(kid, "Kids"_atom));
        else if (seenFields.insert(field).second)
            names.push_back(field->getFullName());
    }
    // Programs that join files leave the form with the fields of the first one.
    if (this == tree.getRoot())
        for (std::uint32_t i = 0; CPDField* field = tree.getTerminalField(i); ++i)
            if (seenFields.insert(field).second)
                names.push_back(field->getFullName());
    for (const FormString& name : names)
        if (CPDField* field = FindFieldByName(&tree, name))
            routine(*field);
}

// Widgets

CosObj CPDField::getWidgetAnnotDict(std::uint32_t* count, std::uint32_t index)
{
    CosObj kids = Cos.getDictEntry(dictionary_, "Kids"_atom);
    // Has to come before the listing, as widgets below nameless nodes would not be found
    // otherwise. Callers that pass no count get no repairs, and the search stops at the index they
    // want.
    if (IsArray(kids) && count && !dissolveNamelessNodes(getDocument(), dictionary_, kids))
        tree_.setPendingError();
    constexpr std::size_t all = -1;
    const std::vector<CosObj> widgets = listWidgetDicts(count ? all : std::size_t{index} + 1);
    if (count)
        *count = static_cast<std::uint32_t>(widgets.size());
    // There may be none: programs that flatten or delete fields leave empty groups, and values that
    // no page shows.
    return index < widgets.size() ? widgets[index] : Cos.getNullObject();
}

std::vector<CosObj> CPDField::listWidgetDicts(std::size_t limit) const
{
    std::vector<CosObj> all = widgetsOf(dictionary_, limit);
    // The order of this list is that of the slots: own widgets first, then those of each namesake.
    // As widgetsOf returns no more than its limit, the subtraction can't fall below zero.
    for (CosObj namesake : namesakes_)
        std::ranges::copy(widgetsOf(namesake, limit - all.size()), std::back_inserter(all));
    return all;
}

void CPDField::addNamesake(CosObj dictionary)
{
    namesakes_.push_back(dictionary);
    // The new slots go to the end, so the widgets there are keep their indexes.
    widgets_.resize(widgets_.size() + widgetsOf(dictionary, -1).size());
}

// Other programs show what each dictionary says.
void CPDField::tellNamesakesOfValue()
{
    for (CosObj namesake : namesakes_)
        for (const Atom key : {"V"_atom, "RV"_atom, "I"_atom})
            if (!CosObjectsEquivalent(readEntry(key), Cos.getDictEntry(namesake, key)))
                CopyDictEntry(dictionary_, key, namesake);
}

// A form without default resources has its fonts in the appearances alone. They are taken from
// there before anything is measured, or drawn in the place of those.
void CPDField::makeWidget(CosObj dictionary, std::uint32_t index)
{
    // createWidget may lead to the end of the field, or leave the slot empty, as it does in this
    // class. Both are checked before the widget is touched.
    const FieldGuard guard{*this};
    createWidget(PDModel.annotFromCosObj(dictionary), index);
    if (!guard || index >= widgets_.size() || !widgets_[index])
        return;
    const DocFlagsGuard lookingIsNoChange{getDocument()};
    tryHost([&] { widgets_[index]->ensureFontResource(); });
}

CWidget* CPDField::getWidget(std::uint32_t index, bool create)
{
    if (index >= widgets_.size())
        return nullptr;
    if (!widgets_[index] && create) {
        CosObj kids = Cos.getDictEntry(dictionary_, "Kids"_atom);
        // One that has just been added is found without a look at all the others.
        if (const auto last = static_cast<std::int32_t>(widgets_.size()) - 1; index > 0
            && widgets_[index - 1] && std::cmp_equal(index, last) && IsArray(kids)
            && Cos.getArrayLength(kids) == last + 1) {
            makeWidget(Cos.getArrayItem(kids, last), index);
            return widgets_[index].get();
        }
        // One listing fills every empty slot it has a dictionary for. To list them again for each
        // widget would take quadratic time.
        const std::vector<CosObj> dictionaries = listWidgetDicts(widgets_.size());
        for (std::uint32_t i = 0; i < dictionaries.size(); ++i)
            if (!widgets_[i])
                makeWidget(dictionaries[i], i);
    }
    return widgets_[index].get();
}

CWidget* CPDField::findWidget(PDAnnot annotation)
{
    if (!hasWidgets())
        return nullptr;
    getWidget(0); // makes all where nobody has asked yet
    // The registry may know the annotation as the widget of another field, which is no answer
    // here.
    if (CWidget* known = FindWidgetOfAnnot(annotation); known && known->getField() == this)
        return known;
    // From both ends: of many widgets, those that come and go are the last ones.
    for (std::uint32_t i = 0; 2 * i < getWidgetCount(); ++i)
        for (const std::uint32_t index : {i, getWidgetCount() - 1 - i})
            if (CWidget* widget = getWidget(index); widget && widget->getAnnot() == annotation)
                return widget;
    // An annotation that isn't among the widgets is an error, whereas a field without widgets has
    // quietly answered null above.
    tree_.setPendingError();
    tree_.raisePendingError();
    return nullptr;
}

void CPDField::removeWidget(std::uint32_t index)
{
    if (index >= widgets_.size())
        return;
    // Just the slot goes; the dictionary and its place in Kids are the caller's affair. The
    // widgets behind it move down by one and have to be told their new index.
    widgets_.erase(widgets_.begin() + index);
    for (; index < widgets_.size(); ++index)
        if (widgets_[index])
            widgets_[index]->setIndex(index);
}

void CPDField::addWidgetSlot()
{
    // Empty until getWidget asks for it. The kid has to be in the array by then, or the slot stays
    // empty.
    widgets_.emplace_back();
}

void CPDField::notifyAttributeChanged(Atom key, CWidget* widget)
{
    FormsNotificationRecord record;
    record.document = getDocument();
    record.field = this;
    // Without a given widget the first one stands for the field. It may be missing, and then the
    // record goes out without widget and annotation.
    record.widget = widget ? widget : getWidget(0);
    if (record.widget)
        record.annotation = record.widget->getAnnotDict();
    record.atom = static_cast<std::uint64_t>(key);
    BroadcastFormsNotification(FormsNotification::FieldAttributeDidChange, record);
}

void CPDField::forEachWidget(const std::function<void(CWidget&)>& routine)
{
    forEachTerminal([&](CPDField& field) {
        const FieldGuard guard{field};
        // The guard is tested before the count, as the routine may delete the field. The count is
        // read afresh each round because widgets may come and go.
        for (std::uint32_t i = 0; guard && i < field.getWidgetCount(); ++i)
            if (CWidget* widget = field.getWidget(i))
                routine(*widget);
    });
}

void CPDField::setHighlightMode(Atom mode)
{
    forEachWidget([&](CWidget& widget) { widget.setHighlightMode(mode); });
}

void CPDField::setBorderStyle(const BorderStyle& border)
{
    forEachWidget([&](CWidget& widget) { widget.setBorderStyle(border); });
}

void CPDField::setBorderColor(const ColorSpec& color)
{
    forEachWidget([&](CWidget& widget) { widget.setBorderColor(color); });
}

void CPDField::setBackgroundColor(const ColorSpec& color)
{
    forEachWidget([&](CWidget& widget) { widget.setBackgroundColor(color); });
}

void CPDField::setWidgetsTextStyle(const TextAttributes& attributes, std::uint32_t mask)
{
    forEachWidget([&](CWidget& widget) { widget.setTextAttributes(attributes, mask); });
}

// Appearances

void CPDField::regenerateAppearances(const FormString& displayText, bool keepExisting)
{
    if (!hasWidgets())
        return forEachTerminal(
            [&](CPDField& field) { field.regenerateAppearances(displayText, keepExisting); });
    // Comes before the early return, so the namesakes learn the value even while drawing is
    // deferred.
    if (!keepExisting)
        tellNamesakesOfValue();
    // A call that arrives while this field is being drawn ends here instead of starting over.
    if (regenerating_ || appearanceDeferred_)
        return;

    // Resets the flag on every way out, exceptions included, but not in a field that has been
    // deleted meanwhile.
    struct Regenerating {
        CPDField& field;
        FieldGuard guard{field};
        ~Regenerating()
        {
            if (guard)
                field.regenerating_ = false;
        }
    } const running{*this};
    regenerating_ = true;
    const FormString text = getDisplayValue(displayText);
    // Another program may have drawn it, or left that to viewers, and its signer has seen it so.
    if (running.guard && getType() != "Sig"_atom && IsLockedBySignature(*this))
        return;
    // A field may stand on thousands of pages, with a long text.
    const auto isTimeUp = &os::WorkLimit::isPresentTimeUp;
    // When the time is up, the remaining widgets keep the appearance they have.
    for (std::uint32_t i = 0; running.guard && !isTimeUp() && i < getWidgetCount(); ++i)
        if (CWidget* widget = getWidget(i))
            widget->buildAppearance(text, keepExisting);
}

void CPDField::setAppearanceDeferred(bool deferred)
{
    forEachTerminal([&](CPDField& field) {
        // Drawing is made up for when the state goes from deferred to not deferred. A field that
        // wasn't deferred is not drawn again.
        if (std::exchange(field.appearanceDeferred_, deferred) && !deferred)
            field.regenerateAppearances({}, false);
    });
}

// Digits

std::uint32_t CPDField::getMEOptions()
{
    CosObj options = readEntry("MEOptions"_atom);
    return Cos.getObjectType(options) == CosKind::integer ? Cos.getInteger(options) : 0;
}

void CPDField::changeMEOptions(std::uint32_t bits, std::uint32_t operation)
{
    const std::uint32_t before = getMEOptions();
    // With 5 stored, clearing 4 leaves 1, and adding 4 changes nothing, so nothing is written. An
    // operation that is neither of the two replaces the whole value.
    const std::uint32_t after = operation == addFlags ? before | bits
        : operation == clearFlags                     ? before & ~bits
                                                      : bits;
    if (after != before)
        Cos.putDictEntry(dictionary_, "MEOptions"_atom,
            Cos.newInteger(Cos.getObjectDoc(dictionary_), false, static_cast<std::int32_t>(after)));
}

namespace {

constexpr std::uint32_t arabicIndicZero = 0x660;
constexpr std::uint32_t arabicIndicDigitsOption = 4; // in MEOptions

}

std::uint32_t CPDField::getNativeZeroDigit()
{
    // NZD may be inherited and wins over the option, which is read from the field's own
    // dictionary.
    CosObj zero = GetInheritedEntry(dictionary_, "NZD"_atom);
    if (Cos.getObjectType(zero) == CosKind::integer)
        return Cos.getInteger(zero);
    return getMEOptions() & arabicIndicDigitsOption ? arabicIndicZero : U'0';
}

void CPDField::setNativeZeroDigit(std::uint32_t codePoint)
{
    forEachTerminal([&](CPDField& field) {
        // The field's own NZD has to go, or getNativeZeroDigit would prefer it to the option set
        // below. Every code point but 0x660 clears that option.
        Cos.removeDictEntry(field.dictionary_, "NZD"_atom);
        field.changeMEOptions(
            arabicIndicDigitsOption, codePoint == arabicIndicZero ? addFlags : clearFlags);
    });
}

AccessibleObject CPDField::getAccessibleObject()
{
    // An object that the form provides for the field goes first. Otherwise one is made on the
    // first request, kept, and given back by the destructor, so its pointer to this field doesn't
    // outlive the field. Without the table of accessibility routines the answer is null.
    if (const AccessibleObject object = FindAccessibleFormObject(*this))
        return object;
    if (!accessibleObject_ && PeluSupport.isTableAvailable(AccessTable::routines)) {
        using Desc = AccessibleObjectDesc;
        Desc description;
        description.mask = Desc::parentField | Desc::clientDataField | Desc::roleField;
        description.parent = tree_.getAccessibleObject();
        description.clientData = this;
        description.role = accessibleRole(getType());
        accessibleObject_ = Access.createAccessibleObject(&description);
    }
    return accessibleObject_;
}
