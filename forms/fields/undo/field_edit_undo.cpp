#include "forms/fields/undo/field_edit_undo.h"

#include "forms/engine/base/at_end.h"
#include "forms/fields/above/scripts.h"
#include "forms/fields/above/xfa_field_edits.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/above/xfa_rows.h"
#include "forms/fields/access/active_tools.h"
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/actions/renamed_fields.h"
#include "forms/fields/appearance/inherited_entries.h"
#include "forms/fields/autofill/auto_fill.h"
#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/check_box/states_batch.h"
#include "forms/fields/pages/page_annots.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/tree/calculation_pause.h"
#include "forms/fields/tree/doc_script_state.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/pdf/replace_entry.h"
#include "forms/util/screen/annot_views.h"
#include "forms/util/values/cagg.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/undo.h"

#include <optional>

namespace {

bool isUndoRunning = false;
bool isRestoring = false; // not while the step's calculations run
bool calculatedBefore = true; // the document's switch, while an undo runs
std::optional<ButtonStatesBatch> copiesBatch; // over the creations in a step
std::optional<FieldRenaming> stepRenaming;
std::optional<std::uint32_t> changedWidget; // whose value the step has changed
PDAnnot focusBefore = nullptr; // the step
std::uint64_t changesBefore = 0;
bool isOutdated = false; // its results were calculated anew since
int openGroups = 0;
std::optional<UIStringId> groupTitle; // that of the first record
struct {
    CosObj field = nullptr;
    std::weak_ptr<FormerValues> values;
} latestEdit; // while it is the latest step

UIStringId titleOf(FieldEdit edit)
{
    constexpr UIStringId titles[]
        = {IDS_UNDO_PROPERTY_CHANGE, IDS_UNDO_FIELD_RESIZE, IDS_UNDO_FIELD_MOVE,
            IDS_UNDO_VALUE_CHANGE, IDS_UNDO_FIELD_DELETION, IDS_UNDO_FIELD_CREATION};
    return titles[static_cast<int>(edit)];
}

CAS::Text makeTitle(UIStringId pattern, bool isUndo, const CAS::Text& subject)
{
    CAS::Text title = MakeUIStringText(pattern);
    title.fillIn({MakeUIStringText(isUndo ? IDS_UNDO_MENU_ITEM : IDS_REDO_MENU_ITEM), subject});
    return title;
}

CAS::Text GetUndoGroupTitle(bool isUndo)
{
    return groupTitle ? makeTitle(*groupTitle, isUndo, MakeUIStringText(IDS_UNDO_MULTIPLE))
                      : CAS::Text{};
}

bool isPlainText(CWidget& widget, CosObj value)
{
    return widget.getField()->getType() == "Tx"_atom && !HasXFAForm(widget.getDocument())
        && Cos.getObjectType(value) == CosKind::string;
}

// The first of the field's buttons that its value or its default value turns on.
std::optional<std::uint32_t> findButtonOf(CChkBxBasedField& field, Atom key)
{
    if (const CosObj value = Cos.getDictEntry(field.getDict(), key); !IsBlankValue(value))
        for (std::uint32_t i = 0; i < field.getWidgetCount(); ++i)
            if (CChkBxBasedWidget* button = field.getButton(i); button && button->hasStateOf(key))
                return button->getWidgetId();
    return std::nullopt;
}

CChkBxBasedWidget* findButtonById(std::optional<std::uint32_t> id)
{
    return id ? dynamic_cast<CChkBxBasedWidget*>(FindWidgetById(*id)) : nullptr;
}

// A copy that stands in no object of the document. Long sessions make them by the thousand, so each
// goes with its step.
class LooseCopy {
public:
    LooseCopy() = default;
    LooseCopy(CosDoc document, CosObj object)
        : object_{copyOf(document, object)}
    {
    }
    LooseCopy(LooseCopy&& other) noexcept
        : object_{std::exchange(other.object_, nullptr)}
    {
    }
    LooseCopy& operator=(LooseCopy&& other) noexcept
    {
        std::swap(object_, other.object_);
        return *this;
    }
    ~LooseCopy()
    {
        if (object_ && !Cos.isIndirect(object_)) // those are the document's own
            Cos.destroyObject(object_);
    }

    explicit operator bool() const { return object_ != nullptr; }
    CosObj get() const { return object_; }
    CosObj copyFor(CosDoc document) const { return copyOf(document, object_); }

private:
    static CosObj copyOf(CosDoc document, CosObj object)
    {
        return IsNull(object) ? object : CopyCosObject(document, object, true, false);
    }

    CosObj object_ = nullptr;
};

// A widget's look as its file has it. The properties know no dash pattern and no border thinner
// than a point, nor that a widget without `MK` keeps what its author drew, nor how a check box
// shows that it is pressed. Nor do they know its layer, its descriptions, or what a signature must
// keep to.
class ExactLook {
public:
    explicit ExactLook(CWidget& widget)
        : document_{Cos.getObjectDoc(widget.getAnnotDict())}
        , defaultAppearance_{document_, widget.getDAEntry()}
    {
        for (const Atom key : {"BS"_atom, "Border"_atom, "MK"_atom, "H"_atom, "OC"_atom, "NM"_atom,
                 "Contents"_atom, "SV"_atom})
            entries_.emplace_back(
                key, LooseCopy{document_, Cos.getDictEntry(widget.getAnnotDict(), key)});
    }

    void restore(CWidget& widget) const
    {
        const CosObj dictionary = widget.getAnnotDict();
        for (const auto& [key, value] : entries_)
            ReplaceDictEntry(dictionary, key, value.copyFor(document_));
        if (!CosObjectsEquivalent(widget.getDAEntry(), defaultAppearance_.get()))
            ReplaceDictEntry(dictionary, "DA"_atom, Cos.getNullObject());
        if (!CosObjectsEquivalent(widget.getDAEntry(), defaultAppearance_.get())) // nor inherited
            ReplaceDictEntry(dictionary, "DA"_atom, defaultAppearance_.copyFor(document_));
    }

private:
    CosDoc document_;
    LooseCopy defaultAppearance_;
    std::vector<std::pair<Atom, LooseCopy>> entries_;
};

// A widget and its field at one moment.
struct Snapshot {
    CAgg fieldProps;
    CAgg widgetProps;
    std::optional<ExactLook> look; // not in an XFA form, whose template has it
    std::uint32_t index = 0; // among the field's widgets
    // What buttons export may be the same, or be changed by the edit.
    std::optional<std::uint32_t> checkedButton;
    std::optional<std::uint32_t> defaultButton;
    // A value that would not be set as the file has it: a text, whose line ends are tidied up, or
    // what other programs write for no value, where ours is no entry. None for anything else.
    LooseCopy exactValue;
    LooseCopy chosenState; // the value of check boxes and radio buttons, as the file has it

    // Nothing when a script has deleted the widget meanwhile.
    static std::optional<Snapshot> take(CWidget& widget)
    {
        const WidgetGuard guard{widget};
        const DocFlagsGuard copiesDoNotCount{widget.getDocument()};
        Snapshot snapshot;
        widget.getField()->getProperties(snapshot.fieldProps);
        if (!guard)
            return std::nullopt;
        widget.getProperties(snapshot.widgetProps);
        if (const CosObj value = Cos.getDictEntry(widget.getField()->getDict(), "V"_atom);
            !IsNull(value) && (IsBlankValue(value) || isPlainText(widget, value)))
            snapshot.exactValue = LooseCopy{Cos.getObjectDoc(widget.getAnnotDict()), value};
        if (auto* buttons = dynamic_cast<CChkBxBasedField*>(widget.getField())) {
            snapshot.checkedButton = findButtonOf(*buttons, "V"_atom);
            snapshot.defaultButton = findButtonOf(*buttons, "DV"_atom);
            snapshot.chosenState = LooseCopy{Cos.getObjectDoc(widget.getAnnotDict()),
                Cos.getDictEntry(buttons->getDict(), "V"_atom)};
        }
        if (!HasXFAForm(widget.getDocument()))
            snapshot.look.emplace(widget);
        snapshot.index = widget.getIndex();
        snapshot.fieldProps.makeSelfContained();
        snapshot.widgetProps.makeSelfContained();
        return snapshot;
    }

    FormString name() const { return CAgg{*fieldProps.find("T"_atom)}.asFormString(); }
    CWidget* findWidget() const
    {
        return FindWidgetById(CAgg{*widgetProps.find("ID"_atom)}.asInt());
    }

    bool canHaveName(CPDFieldTree* tree, CPDField* renamed) const
    {
        const Atom type = CAgg{*fieldProps.find("FT"_atom)}.asAtom();
        return CheckFieldName(tree, name(), type, renamed) == FieldNameCheck::usable;
    }

    // What the properties don't say, after they have been put back.
    void restoreTheRest(bool hasJoined) const
    {
        CWidget* widget = findWidget();
        if (!widget)
            return;
        if (look)
            look->restore(*widget);
        if (look && !fieldProps.hasKey("CO"_atom)) // a script outside the order doesn't run
            RemoveFieldFromCalcOrder(widget->getField());
        if (auto* buttons = dynamic_cast<CChkBxBasedField*>(widget->getField()))
            buttons->moveButton(widget->getIndex(), index);
        if (CChkBxBasedWidget* button = findButtonById(defaultButton);
            button && !IsWidgetStateDefaultValue(*button))
            button->setDefaultChecked(true);
        restoreExactValue(hasJoined);
    }

    // And nothing else: who puts back all properties of a button names its states anew.
    void restoreChosenState(CChkBxBasedField& field) const
    {
        const FieldGuard guard{field};
        field.CPDField::setValue(chosenState.copyFor(Cos.getObjectDoc(field.getDict())), "V"_atom);
        if (guard)
            field.refreshAppearanceStates();
    }

    // A field that the widget has joined keeps the value that it has.
    void restoreExactValue(bool hasJoined) const
    {
        if (const CWidget* widget = exactValue ? findWidget() : nullptr)
            if (const CosObj field = widget->getField()->getDict();
                IsBlankValue(exactValue.get()) ? !Cos.dictHasKey(field, "V"_atom) : !hasJoined)
                ReplaceDictEntry(field, "V"_atom, exactValue.copyFor(Cos.getObjectDoc(field)));
        CChkBxBasedWidget* button = findButtonById(checkedButton);
        if (!button)
            return;
        auto& field = static_cast<CChkBxBasedField&>(*button->getField());
        const FieldGuard guard{field};
        const bool isShown = button->getAppearanceState() == button->getOnState();
        const bool isChosen = IsWidgetStateCurrentValue(*button)
            ? !isShown // the group got its value back before it had this button
            : field.CPDField::setValue(field.newState(button->getOnState()), "V"_atom);
        if (isChosen && guard)
            field.refreshAppearanceStates();
    }
};

}

int FieldDeletionMark::count_ = 0;

// Undo and redo both put the snapshot back, and keep the state that it replaces.
class FieldEditUndo::Record {
public:
    Record(FieldEdit kind, Snapshot snapshot, const FormString& name, ViewDoc view)
        : kind_{kind}
        , snapshot_{std::move(snapshot)}
        , name_{name ? name : snapshot_->name()}
        , view_{view}
    {
    }

    Record(std::shared_ptr<FormerValues> values, ViewDoc view)
        : kind_{FieldEdit::valueChange}
        , values_{std::move(values)}
        , view_{view}
    {
        if (values_->count() == 1)
            name_ = values_->firstField()->getFullName();
    }

    // Null when no record is to be kept.
    static std::unique_ptr<Record> capture(
        FieldEdit kind, CWidget* widget, const FormString& name, ViewDoc view)
    {
        if (FieldDeletionMark::isSet() || isUndoRunning || !widget)
            return nullptr;
        if (!view)
            view = PeluView.findViewDoc(widget->getDocument());
        const XFAFormOfFields* form = FindXFAFormOfFields(widget->getDocument());
        if (!view || (form && form->needsDynamicRender(true)) || IsFieldSigned(*widget->getField()))
            return nullptr;
        std::optional<Snapshot> snapshot = Snapshot::take(*widget);
        if (!snapshot)
            return nullptr;
        auto record = std::make_unique<Record>(kind, std::move(*snapshot), name, view);
        record->lastRowMove_ = FindLastXFARowMove(*widget->getField());
        return record;
    }

    static void registerWithHost(std::unique_ptr<Record> record)
    {
        static const UndoHandler handler{
            .type = "PeluFormsUndo",
            .canUndo = hostCallback<performFor<true, true>>(),
            .undo = hostCallback<performFor<true, false>>(),
            .canRedo = hostCallback<performFor<false, true>>(),
            .redo = hostCallback<performFor<false, false>>(),
            .getUndoTitle = hostCallback<getTitle<true>>(),
            .getRedoTitle = hostCallback<getTitle<false>>(),
            .free = hostCallback<destroy>(),
            .begin = hostCallback<begin>(),
            .end = hostCallback<end>(),
        };
        if (!record)
            return;
        latestEdit = {};
        record->takeOtherValues();
        if (openGroups > 0 && !groupTitle)
            groupTitle = titleOf(record->kind_);
        const ViewDoc view = record->view_;
        PeluView.addUndo(view, &handler, record.release());
    }

private:
    // What scripts have made of other fields for this edit, and will until its step ends.
    void takeOtherValues()
    {
        const bool isStep = kind_ == FieldEdit::valueChange
            || (ValueStep::current()
                && (kind_ == FieldEdit::propertyChange || kind_ == FieldEdit::creation));
        const CWidget* widget = snapshot_ && isStep ? snapshot_->findWidget() : nullptr;
        if (!widget)
            return;
        std::shared_ptr<FormerValues>& current = ValueStep::current();
        if (current && current->isRecorded)
            current = std::make_shared<FormerValues>();
        values_ = current ? current : std::make_shared<FormerValues>();
        values_->isRecorded = true;
        if (const auto typed = KeystrokeStep::take(*widget->getField()))
            values_->keepOlder(*typed);
        if (const auto entered = ValueStep::takeEntry(*widget->getField()))
            values_->keepOlder(*entered);
        values_->leaveOut(widget->getField()->getDict());
        if (kind_ == FieldEdit::valueChange)
            latestEdit = {widget->getField()->getDict(), values_};
    }

    static Record& of(UndoRecord undo) { return *static_cast<Record*>(PeluView.getUndoData(undo)); }
    static void destroy(UndoRecord undo) { delete &of(undo); }

    template <bool isUndo> static void getTitle(UndoRecord undo, HostText text)
    {
        const CAS::Text quote = CAS::Text::fromChar('\'');
        CAS::Text subject = MakeUIStringText(IDS_UNDO_MULTIPLE);
        if (const FormString& name = of(undo).name_) {
            subject = CAS::Text::concat(quote, name.toText());
            subject.append(quote);
        }
        ASExtra.copyText(text, makeTitle(titleOf(of(undo).kind_), isUndo, subject).handle());
    }

    template <bool isUndo, bool checkOnly> static bool performFor(UndoRecord undo)
    {
        const AtEnd restored{[before = std::exchange(isRestoring, true)] { isRestoring = before; }};
        bool done = false;
        tryHost([&] { done = of(undo).perform(isUndo, checkOnly); });
        return done;
    }

    // What was calculated is put back with the rest.
    static void begin(ViewDoc view)
    {
        isUndoRunning = true;
        stepRenaming.emplace(PeluView.getPDFDocument(view));
        changedWidget.reset();
        changesBefore = GetValueCounts().changes;
        isOutdated = false;
        focusBefore = nullptr;
        if (const PageView pageView = PeluView.getPageView(view); IsSelectOrHandToolActive()) {
            focusBefore = PeluView.getFocusAnnot(pageView);
            PeluView.clearFocusAnnot(pageView);
        }
        latestEdit = {};
        calculatedBefore = std::exchange(
            GetDocScriptState(PeluView.getPDFDocument(view), true)->calculate, false);
    }

    static void end(ViewDoc view)
    {
        copiesBatch.reset();
        stepRenaming.reset();
        const PDDoc document = PeluView.getPDFDocument(view);
        tryHost([&] {
            GetDocScriptState(document, true)->calculate = calculatedBefore;
            const UnkeptValues partOfThisStep;
            // What its tick costs may only have been set once the box was left.
            if (CWidget* const box = changedWidget ? FindWidgetById(*changedWidget) : nullptr;
                HasXFAForm(document) && dynamic_cast<CChkBxBasedWidget*>(box))
                const XFAFieldCommit isLeft{view, box->getField()};
            if (HasXFAForm(document) || (isOutdated && GetValueCounts().changes != changesBefore))
                RunCalculations(document, nullptr);
            if (XFAFormOfFields* form = FindXFAFormOfFields(document, true))
                form->recalculate();
        });
        ForgetGoneAutoFillValues(view);
        tryHost([&] { showChange(view); });
        isUndoRunning = false;
    }

    // Who fills in a form goes on where the value has changed.
    static void showChange(ViewDoc view)
    {
        const CWidget* widget = changedWidget ? FindWidgetById(*changedWidget) : nullptr;
        const PDAnnot annotation = widget ? widget->getAnnot() : focusBefore;
        const FocusRecord byProgram;
        if (annotation && PDModel.isAnnotValid(annotation) && IsSelectOrHandToolActive())
            PeluView.setFocusAnnot(PeluView.getPageView(view), annotation, &byProgram);
    }

    bool perform(bool isUndo, bool checkOnly)
    {
        CPDFieldTree* tree = GetAllFields(PeluView.getPDFDocument(view_), true);
        if (!tree)
            return false;
        isOutdated |= !checkOnly && calculations_ != GetValueCounts().unkeptCalculations;
        if (!snapshot_) {
            if (!checkOnly)
                withValuesBefore([&] { values_->restore(view_); });
            return !checkOnly || values_->canRestore();
        }
        if (kind_ != FieldEdit::creation)
            copiesBatch.reset();
        else if (!checkOnly && !copiesBatch)
            copiesBatch.emplace();
        if (kind_ == (isUndo ? FieldEdit::deletion : FieldEdit::creation))
            return snapshot_->canHaveName(tree, nullptr) && (checkOnly || restore(*tree));

        CWidget* widget = snapshot_->findWidget();
        CPDField* field = widget ? widget->getField() : nullptr;
        if (!field || IsFieldSigned(*field) || FindLastXFARowMove(*field) != lastRowMove_)
            return false;
        if (kind_ == FieldEdit::deletion || kind_ == FieldEdit::creation)
            return checkOnly || remove(*widget);
        if (snapshot_->name().compareChars(field->getFullName()) != 0
            && !snapshot_->canHaveName(tree, field))
            return false;
        bool isDone = checkOnly;
        if (!checkOnly)
            withValuesBefore([&] { isDone = swapWith(*widget); });
        return isDone;
    }

    // Several fields of an XFA form may show one value. They all have the new one when the first is
    // changed, and what the next step puts back is that from before.
    template <class Change> void withValuesBefore(const Change& change)
    {
        if (!values_ || !HasXFAForm(PeluView.getPDFDocument(view_)))
            return change();
        const auto before = std::make_shared<FormerValues>();
        {
            const AtEnd outer{[values = std::exchange(ValueStep::current(), before)] {
                ValueStep::current() = values;
            }};
            change();
        }
        if (const CWidget* const widget = snapshot_ ? snapshot_->findWidget() : nullptr)
            before->leaveOut(widget->getField()->getDict());
        values_->keepOlder(*before);
    }

    // A removed widget comes back with what scripts and a reset have made of it, and at its place
    // in the tab order.
    bool remove(CWidget& widget)
    {
        std::optional<Snapshot> present = Snapshot::take(widget);
        if (!present || !RemoveWidgetFromPage(widget))
            return false;
        snapshot_ = std::move(*present);
        return true;
    }

    bool restore(CPDFieldTree& tree)
    {
        tree.pasteField(snapshot_->fieldProps, snapshot_->widgetProps);
        const CWidget* widget = snapshot_->findWidget();
        if (!widget)
            return false;
        const bool hasJoined = widget->getField()->getWidgetCount() > 1;
        // Buttons that stayed behind may have lost their value with this one.
        if (auto* buttons = dynamic_cast<CChkBxBasedField*>(widget->getField());
            buttons && hasJoined)
            buttons->setProperties(snapshot_->fieldProps, nullptr);
        snapshot_->restoreTheRest(hasJoined);
        return true;
    }

    // Each step may run scripts that delete the widget, and a name gives it another object.
    bool swapWith(CWidget& present)
    {
        std::optional<Snapshot> replaced = Snapshot::take(present);
        auto* const buttons = kind_ == FieldEdit::valueChange && !HasXFAForm(present.getDocument())
            ? dynamic_cast<CChkBxBasedField*>(present.getField())
            : nullptr;
        if (!replaced
            || (!buttons
                && !present.getField()->setProperties(snapshot_->fieldProps, present.getAnnot())))
            return false;
        CWidget* widget = snapshot_->findWidget();
        if (!widget)
            return false;
        const WidgetGuard guard{*widget};
        if (buttons) {
            snapshot_->restoreChosenState(*buttons);
        } else {
            widget->setProperties(snapshot_->widgetProps);
            snapshot_->restoreTheRest(false);
        }
        // Other buttons have both their states drawn already, perhaps by the form's author.
        if (guard && kind_ != FieldEdit::move && kind_ != FieldEdit::resize
            && !dynamic_cast<CChkBxBasedWidget*>(widget))
            widget->getField()->forEachWidget([&](CWidget& other) {
                if (&other != widget)
                    other.regenerateAppearance();
            });
        if (!guard)
            return false;
        InvalidateAnnotInAllViews(view_, widget->getAnnot());
        snapshot_ = std::move(*replaced);
        if (kind_ == FieldEdit::valueChange)
            changedWidget = widget->getWidgetId();
        if (values_)
            values_->restore(view_);
        return true;
    }

    FieldEdit kind_;
    std::optional<Snapshot> snapshot_; // none where only other values have changed
    std::shared_ptr<FormerValues> values_; // of other fields; null for none
    FormString name_; // in the title; none for several fields
    ViewDoc view_;
    std::uint64_t lastRowMove_ = 0; // since then the field may show another row
    std::uint64_t calculations_ = GetValueCounts().unkeptCalculations;
};

bool RecordFieldEdit(FieldEdit edit, CWidget* widget, const FormString& newName, ViewDoc view)
{
    auto record = FieldEditUndo::Record::capture(edit, widget, newName, view);
    const bool isKept = record != nullptr;
    FieldEditUndo::Record::registerWithHost(std::move(record));
    return isKept;
}

FieldEditUndo::FieldEditUndo(FieldEdit edit, CWidget* widget, ViewDoc view)
    : record_{Record::capture(edit, widget, {}, view)}
    , step_{view, ValueStep::commit}
{
}

void TakeBackKeystrokes(CPDField& field, ViewDoc view)
{
    const PDDoc document = field.getDocument();
    const std::shared_ptr<FormerValues> values = KeystrokeStep::take(field);
    if (XFAFormOfFields* const form = FindXFAFormOfFields(document, true);
        form && form->needsDynamicRender(true))
        return form->takeBackEdit(field);
    if (!values)
        return;
    values->leaveOut(field.getDict());
    const UnkeptValues noStep;
    const auto restore = [&] {
        const AtEnd restored{[before = std::exchange(isRestoring, true)] { isRestoring = before; }};
        values->restore(view);
    };
    if (values->count() == 0)
        return restore();
    WithoutCalculations(document, restore);
    if (XFAFormOfFields* const form = FindXFAFormOfFields(document, true))
        form->recalculate();
}

void RecordValueChanges(std::shared_ptr<FormerValues> values, ViewDoc view)
{
    values->dropUnchanged();
    if (!isUndoRunning && values->count() > 0)
        FieldEditUndo::Record::registerWithHost(
            std::make_unique<FieldEditUndo::Record>(std::move(values), view));
}

bool TakeBackForUndo(FormerValues& values, CosObj field, ViewDoc view)
{
    if (!isUndoRunning)
        return false;
    const CWidget* const changed = changedWidget ? FindWidgetById(*changedWidget) : nullptr;
    if (!changed || changed->getField()->getDict() != field)
        values.leaveOut(field);
    if (!values.hasLostEntry())
        return true;
    const UnkeptValues noStep;
    const PDDoc document = PeluView.getPDFDocument(view);
    {
        const AtEnd restored{[before = std::exchange(isRestoring, true)] { isRestoring = before; }};
        const CalculationPause resultsAreKept{document};
        values.restore(view);
    }
    if (XFAFormOfFields* const form = FindXFAFormOfFields(document, true))
        form->recalculate();
    return true;
}

std::shared_ptr<FormerValues> FindLatestEditValues(CPDField& field)
{
    return latestEdit.field == field.getDict() ? latestEdit.values.lock() : nullptr;
}

FieldEditUndo::~FieldEditUndo() = default;

void FieldEditUndo::registerWithHost()
{
    Record::registerWithHost(std::move(record_));
}

bool IsRestoringField()
{
    return isRestoring;
}

void SetUndoGrouping(ViewDoc view, bool on)
{
    if (on) {
        if (openGroups++ == 0)
            groupTitle.reset();
        PeluView.beginUndoGroup(view);
    } else {
        --openGroups;
        PeluView.endUndoGroup(
            view, GetUndoGroupTitle(true).handle(), GetUndoGroupTitle(false).handle());
    }
}

UndoGroup::UndoGroup(ViewDoc view)
    : view_{view}
{
    if (view_)
        SetUndoGrouping(view_, true);
}

UndoGroup::~UndoGroup()
{
    if (view_)
        tryHost([&] { SetUndoGrouping(view_, false); });
}

void RunWidgetEdits(
    ViewDoc view, std::span<const PDAnnot> widgets, const WidgetEdit& edit, bool withUndo)
{
    const UndoGroup group{withUndo && widgets.size() > 1 ? view : nullptr};
    const CalculationPause pause{PeluView.getPDFDocument(view)};
    for (const PDAnnot annotation : widgets) {
        CWidget* widget = GetWidgetFromAnnot(annotation, PeluView.getPDFDocument(view));
        if (!widget)
            continue;
        const WidgetGuard guard{*widget};
        widget->getField()->getTree().joinNamesakes(widget->getField());
        if (!guard)
            continue;
        FieldEditUndo undo{FieldEdit::propertyChange, withUndo ? widget : nullptr, view};
        if (!guard)
            continue;
        edit(annotation, *widget->getField(), *widget);
        undo.registerWithHost();
    }
}
