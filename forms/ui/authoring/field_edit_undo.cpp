/*
 * Keeps undo records for edits of form fields. A record takes a snapshot of a widget and its field
 * before the edit and goes to the host after it, which then calls back to test, perform, title and
 * free it. Performing puts the snapshot back and, where the state is replaced or removed, keeps
 * that state for the opposite direction. Around each step, begin and end suspend calculations and
 * stop new records from being made. Groups join the records of several widgets under one title,
 * and RunWidgetEdits shows the whole sequence.
 */
#include "forms/ui/authoring/field_edit_undo.h"

#include "forms/fields/base/field.h"
#include "forms/fields/base/field_value.h"
#include "forms/fields/check_box/check_box_base.h"
#include "forms/fields/check_box/states_batch.h"
#include "forms/fields/support/doc_flags_guard.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_callback.h"
#include "forms/pageview/active_tools.h"
#include "forms/pageview/documents/field_services.h"
#include "forms/pageview/page_annots.h"
#include "forms/pageview/tabbing/tab_order.h"
#include "forms/scripts/doc_script_state.h"
#include "forms/scripts/field_scripts.h"
#include "forms/ui/authoring/edit_rights.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/annot_views.h"
#include "forms/util/values/cagg.h"
#include "forms/xfa/client/document_context.h"
#include "pellumo/api/as_extra.h"
#include "pellumo/api/cos.h"
#include "pellumo/api/undo.h"

#include <optional>

namespace {

// Set by begin and cleared by end. While it is set, capture refuses, so that the changes which an
// undo makes don't become undo records themselves.
bool isUndoRunning = false;
bool calculatedBefore = true; // the document's switch, while an undo runs
std::optional<ButtonStatesBatch> copiesBatch; // over the creations in a step
// The depth of nesting: only the outermost group clears the title, and records outside a group
// don't set it.
int openGroups = 0;
std::optional<UIStringId> groupTitle; // that of the first record

// The table is indexed by the enumerator's value, so its order must follow that of FieldEdit:
// value 0 gives the title for a property change, value 5 that for a creation.
UIStringId titleOf(FieldEdit edit)
{
    constexpr UIStringId titles[]
        = {IDS_UNDO_PROPERTY_CHANGE, IDS_UNDO_FIELD_RESIZE, IDS_UNDO_FIELD_MOVE,
            IDS_UNDO_VALUE_CHANGE, IDS_UNDO_FIELD_DELETION, IDS_UNDO_FIELD_CREATION};
    return titles[static_cast<int>(edit)];
}

// The subject comes last, for a field's name may hold a placeholder.
CAS::Text makeTitle(UIStringId pattern, bool isUndo, const CAS::Text& subject)
{
    CAS::Text title = MakeUIStringText(pattern);
    title.replaceCString("%1", MakeUIStringText(isUndo ? IDS_UNDO_MENU_ITEM : IDS_REDO_MENU_ITEM));
    title.replaceCString("%2", subject);
    return title;
}

// Empty when no record was registered since the outermost group began. Otherwise the first record
// decides the wording, whatever kinds came after it.
CAS::Text GetUndoGroupTitle(bool isUndo)
{
    return groupTitle ? makeTitle(*groupTitle, isUndo, MakeUIStringText(IDS_UNDO_MULTIPLE))
                      : CAS::Text{};
}

// Blank means the name Off or an empty string. A missing value is neither, so it isn't blank here.
bool isBlank(CosObj value)
{
    const CosKind kind = Cos.getObjectType(value);
    return kind == CosKind::name
        ? Cos.getNameAtom(value) == "Off"_atom
        : kind == CosKind::string && IsFormStringEmpty(NewFormStringFromCosObj(value));
}

// A widget and its field at one moment.
struct Snapshot {
    CAgg fieldProps;
    CAgg widgetProps;
    // Radio buttons that export the same are told apart by nothing else.
    std::optional<std::uint32_t> checkedButton;
    // What other programs write for no value, where ours is no entry; null for anything else.
    CosObj blankValue = nullptr;

    // Nothing when a script has deleted the widget meanwhile.
    static std::optional<Snapshot> take(CWidget& widget)
    {
        // Reading the properties can run scripts, so the guard is tested before the widget is
        // touched again.
        const WidgetGuard guard{widget};
        const DocFlagsGuard copiesDoNotCount{widget.getDocument()};
        Snapshot snapshot;
        widget.getField()->getProperties(snapshot.fieldProps);
        if (!guard)
            return std::nullopt;
        widget.getProperties(snapshot.widgetProps);
        // At most one of the two extras is filled: a blank value is copied as it stands, while for
        // any other value the checked radio button, if there is one, is noted by its id.
        if (const CosObj value = Cos.getDictEntry(widget.getField()->getDict(), "V"_atom);
            isBlank(value))
            snapshot.blankValue = LastingCopy(widget.getDocument(), value);
        else if (!IsNull(value))
            if (const CWidget* checked = GetCheckedRadioWidget(widget.getAnnot()))
                snapshot.checkedButton = checked->getWidgetId();
        snapshot.fieldProps.makeSelfContained();
        snapshot.widgetProps.makeSelfContained();
        return snapshot;
    }

    // The result of find is dereferenced without a test, so the properties of a field must contain
    // T. The same goes for FT and ID below.
    FormString name() const { return CAgg{*fieldProps.find("T"_atom)}.asFormString(); }
    // Looks the widget up by id each time, because the object may have been deleted or replaced
    // since the snapshot. Null when there is none with that id.
    CWidget* findWidget() const
    {
        return FindWidgetById(CAgg{*widgetProps.find("ID"_atom)}.asInt());
    }

    // For a field that is to be made anew, renamed is null. For one that exists it is that field,
    // so the check knows who asks for the name.
    bool canHaveName(CPDFieldTree* tree, CPDField* renamed) const
    {
        const Atom type = CAgg{*fieldProps.find("FT"_atom)}.asAtom();
        return CheckFieldName(tree, name(), type, renamed) == FieldNameCheck::usable;
    }

    // Must run after the properties are back, for it mends what they can't express: a blank V
    // entry, and which radio button is on.
    void restoreExactValue() const
    {
        // The blank is put in only where V is still absent, so it can't overwrite a value. A copy
        // goes in, and the snapshot's own object stays usable for a later step.
        if (const CWidget* widget = blankValue ? findWidget() : nullptr)
            if (const CosObj field = widget->getField()->getDict();
                !Cos.dictHasKey(field, "V"_atom))
                Cos.putDictEntry(
                    field, "V"_atom, Cos.copyObject(blankValue, Cos.getObjectDoc(field), false));
        auto* button = checkedButton
            ? dynamic_cast<CChkBxBasedWidget*>(FindWidgetById(*checkedButton))
            : nullptr;
        if (!button || IsWidgetStateCurrentValue(*button))
            return;
        auto& field = static_cast<CChkBxBasedField&>(*button->getField());
        const FieldGuard guard{field};
        // The qualified call goes to the base class's setValue and not to an override. Setting the
        // value may delete the field, hence the guard before the appearance states are refreshed.
        if (field.CPDField::setValue(field.newState(button->getOnState()), "V"_atom) && guard)
            field.refreshAppearanceStates();
    }
};

}

// Undo and redo both put the snapshot back, and keep the state that it replaces.
class FieldEditUndo::Record {
public:
    // The name falls back to that in snapshot_, not in the parameter, which has been moved from by
    // then. This needs snapshot_ to be declared before name_.
    Record(FieldEdit kind, Snapshot snapshot, const FormString& name, ViewDoc view)
        : kind_{kind}
        , snapshot_{std::move(snapshot)}
        , name_{name ? name : snapshot_.name()}
        , view_{view}
    {
    }

    // Null when no record is to be kept.
    static std::unique_ptr<Record> capture(
        FieldEdit kind, CWidget* widget, const FormString& name, ViewDoc view)
    {
        // A null widget is a normal way to ask for no record: RunWidgetEdits passes one when undo
        // isn't wanted.
        if (FieldDeletionMark::isSet() || isUndoRunning || !widget)
            return nullptr;
        if (!view)
            view = PeluView.findViewDoc(widget->getDocument());
        const piDocumentContext* form = FindDocumentContext(widget->getDocument());
        // Signed fields and forms that need dynamic rendering get no record, nor does a document
        // without a view.
        if (!view || (form && form->needsDynamicRender(true)) || IsFieldSigned(*widget->getField()))
            return nullptr;
        std::optional<Snapshot> snapshot = Snapshot::take(*widget);
        return snapshot ? std::make_unique<Record>(kind, std::move(*snapshot), name, view)
                        : nullptr;
    }

    static void registerWithHost(std::unique_ptr<Record> record)
    {
        // Static, because the host is given its address and calls through it long after this
        // function has returned.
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
        // Only the first record of a group gets here with no title set. Later ones leave it alone.
        if (openGroups > 0 && !groupTitle)
            groupTitle = titleOf(record->kind_);
        // Read before the call, as the order in which arguments are evaluated is open and release
        // empties the pointer. From then on the host owns the record, and destroy deletes it.
        const ViewDoc view = record->view_;
        PeluView.addUndo(view, &handler, record.release());
    }

private:
    static Record& of(UndoRecord undo) { return *static_cast<Record*>(PeluView.getUndoData(undo)); }
    static void destroy(UndoRecord undo) { delete &of(undo); }

    template <bool isUndo> static void getTitle(UndoRecord undo, HostText text)
    {
        const CAS::Text quote = CAS::Text::fromChar('\'');
        CAS::Text subject = CAS::Text::concat(quote, FormStringToText(of(undo).name_));
        subject.append(quote);
        ASExtra.copyText(text, makeTitle(titleOf(of(undo).kind_), isUndo, subject).handle());
    }

    // With checkOnly it only answers whether the step is possible. A host error on the way leaves
    // done at false, so it counts as a failure.
    template <bool isUndo, bool checkOnly> static bool performFor(UndoRecord undo)
    {
        bool done = false;
        tryHost([&] { done = of(undo).perform(isUndo, checkOnly); });
        return done;
    }

    // Calculations wait for the end of the step.
    static void begin(ViewDoc view)
    {
        isUndoRunning = true;
        if (IsSelectOrHandToolActive())
            PeluView.clearFocusAnnot(PeluView.getPageView(view));
        // The old setting is kept for end to put back. Without the switch, each field restored in
        // the step could set off calculations on a document that is only half restored.
        calculatedBefore = std::exchange(
            GetDocScriptState(PeluView.getPDFDocument(view), true)->calculate, false);
    }

    static void end(ViewDoc view)
    {
        // The batch has to close before the calculations run, so that they find the button states
        // complete.
        copiesBatch.reset();
        const PDDoc document = PeluView.getPDFDocument(view);
        tryHost([&] {
            GetDocScriptState(document, true)->calculate = calculatedBefore;
            RunCalculations(document, nullptr);
        });
        // Cleared last, so that edits made by the calculations aren't recorded either.
        isUndoRunning = false;
    }

    bool perform(bool isUndo, bool checkOnly)
    {
        CPDFieldTree* tree = GetAllFields(PeluView.getPDFDocument(view_), true);
        if (!tree)
            return false;
        // Consecutive creation records of a step share one batch, opened by the first that is
        // really performed. A record of another kind closes it.
        if (kind_ != FieldEdit::creation)
            copiesBatch.reset();
        else if (!checkOnly && !copiesBatch)
            copiesBatch.emplace();
        // True where the widget has to come back: undoing a deletion or redoing a creation. The
        // other two cases, redoing a deletion and undoing a creation, go on to remove below.
        if (kind_ == (isUndo ? FieldEdit::deletion : FieldEdit::creation))
            return snapshot_.canHaveName(tree, nullptr) && (checkOnly || restore(*tree));

        CWidget* widget = snapshot_.findWidget();
        CPDField* field = widget ? widget->getField() : nullptr;
        if (!field || IsFieldSigned(*field))
            return false;
        if (kind_ == FieldEdit::deletion || kind_ == FieldEdit::creation)
            return checkOnly || remove(*widget);
        // The name is checked only if it would change. After a rename from "a" to "b", undo needs
        // "a" to be usable, for another field may have taken it meanwhile.
        if (CompareFormStringChars(snapshot_.name(), field->getFullName()) != 0
            && !snapshot_.canHaveName(tree, field))
            return false;
        return checkOnly || swapWith(*widget);
    }

    // It comes back with what scripts and a reset have made of it, and at its place in the tab
    // order.
    bool remove(CWidget& widget)
    {
        // Taken while the widget still exists, but stored only once the removal has worked. A
        // failed removal leaves the old snapshot in place.
        std::optional<Snapshot> present = Snapshot::take(widget);
        if (!present || !RemoveWidgetFromPage(widget))
            return false;
        snapshot_ = std::move(*present);
        return true;
    }

    // The snapshot isn't renewed here, since there was no state to replace. A later remove takes a
    // fresh one.
    bool restore(CPDFieldTree& tree)
    {
        tree.pasteField(snapshot_.fieldProps, snapshot_.widgetProps);
        const CWidget* widget = snapshot_.findWidget();
        if (!widget)
            return false;
        // Buttons that stayed behind may have lost their value with this one.
        if (auto* buttons = dynamic_cast<CChkBxBasedField*>(widget->getField());
            buttons && buttons->getWidgetCount() > 1)
            buttons->setProperties(snapshot_.fieldProps, nullptr);
        snapshot_.restoreExactValue();
        return true;
    }

    // Each step may run scripts that delete the widget, and a name gives it another object.
    bool swapWith(CWidget& present)
    {
        // The present state has to be read before anything is put back, or there would be nothing
        // left for the opposite step.
        std::optional<Snapshot> replaced = Snapshot::take(present);
        if (!replaced
            || !present.getField()->setProperties(snapshot_.fieldProps, present.getAnnot()))
            return false;
        // The reference passed in may be stale now, so the widget is looked up again by its id.
        CWidget* widget = snapshot_.findWidget();
        if (!widget)
            return false;
        const WidgetGuard guard{*widget};
        widget->setProperties(snapshot_.widgetProps);
        snapshot_.restoreExactValue();
        // The field's properties are shared by its other widgets, so these are redrawn too. A move
        // or a resize concerns one widget alone.
        if (guard && kind_ != FieldEdit::move && kind_ != FieldEdit::resize)
            widget->getField()->forEachWidget([&](CWidget& other) {
                if (&other != widget)
                    other.regenerateAppearance();
            });
        if (!guard)
            return false;
        InvalidateAnnotInAllViews(view_, widget->getAnnot());
        // One record serves both directions. After a change from A to B it holds A; undo puts A
        // back and keeps B, and redo puts B back and keeps A.
        snapshot_ = std::move(*replaced);
        return true;
    }

    FieldEdit kind_;
    Snapshot snapshot_;
    FormString name_; // in the title
    ViewDoc view_;
};

bool RecordFieldEdit(FieldEdit edit, CWidget* widget, const FormString& newName, ViewDoc view)
{
    auto record = FieldEditUndo::Record::capture(edit, widget, newName, view);
    const bool isKept = record != nullptr;
    FieldEditUndo::Record::registerWithHost(std::move(record));
    return isKept;
}

// Create this before the edit and call registerWithHost after it. If that call never comes, the
// record is just deleted with this object.
FieldEditUndo::FieldEditUndo(FieldEdit edit, CWidget* widget, ViewDoc view)
    : record_{Record::capture(edit, widget, {}, view)}
{
}

FieldEditUndo::~FieldEditUndo() = default;

void FieldEditUndo::registerWithHost()
{
    // The record is moved out, so a second call finds null and does nothing.
    Record::registerWithHost(std::move(record_));
}

// Calls must come in pairs for the same view, as UndoGroup makes them. Titles are handed over at
// the end, when the first record is known.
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
    // A host error must not leave a destructor, as that would end the program.
    if (view_)
        tryHost([&] { SetUndoGrouping(view_, false); });
}

void RunWidgetEdits(
    ViewDoc view, std::span<const PDAnnot> widgets, const WidgetEdit& edit, bool withUndo)
{
    // One widget needs no group: its own record has a title with the field's name. A null view
    // turns the group off.
    const UndoGroup group{withUndo && widgets.size() > 1 ? view : nullptr};
    for (const PDAnnot annotation : widgets) {
        CWidget* widget = GetWidgetFromAnnot(annotation, PeluView.getPDFDocument(view));
        if (!widget)
            continue;
        const WidgetGuard guard{*widget};
        FieldEditUndo undo{FieldEdit::propertyChange, withUndo ? widget : nullptr, view};
        // Taking the snapshot may have run a script that deleted the widget. It is then skipped,
        // and its record is dropped unregistered.
        if (!guard)
            continue;
        edit(annotation, *widget->getField(), *widget);
        undo.registerWithHost();
    }
}
