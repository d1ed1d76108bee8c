/*
 * Shows a document's fields with tick boxes and turns the ticks into an array of names and flags
 * for the caller. `rows_` holds the real state and the list merely shows it: entry n of the list
 * is rows_[n], so both must grow together. Excluding turns the meaning of the array round, which
 * addFields undoes when reading and onOK applies again when writing. The caller's values change in
 * onOK alone. The two functions at the end translate between PDF arrays and full names.
 */
#include "forms/fields/dialogs/select_fields_dialog.h"

#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/dialogkit/dialog.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <unordered_set>

namespace {

using enum CPropsSelFieldsDialog::Mode;
using enum CPropsSelFieldsDialog::Flag;

// `fields` and `flags` refer to the caller's variables, which must outlive the dialog.
struct Request {
    PDDoc document;
    CPropsSelFieldsDialog::Mode mode;
    CosObj& fields;
    std::uint32_t& flags;
    std::int32_t prompt;
    std::int32_t title;
    bool terminalOnly;
};

// A tick says that the field takes part, whether the list includes or excludes.
class SelectFieldsDialog : public CPeluKWTDialog {
public:
    SelectFieldsDialog(ViewDoc view, const Request& request)
        : CPeluKWTDialog(view)
        , request_(request)
    {
    }

    void initItems() override
    {
        list_ = item("fild"_id);
        // After a host error the dialog still opens, with the rows added so far.
        tryHost([&] { addFields(); });
        UITCORE.addItemHandler(list_, ItemEventKind::listClick, hostCallback<onClick>(), this);
        UITCORE.addItemHandler(list_, ItemEventKind::key, hostCallback<onKey>(), this);

        UITCORE.setItemBooleanValue(item(request_.flags & excludes ? "excl"_id : "incl"_id), true);
        UITCORE.setItemBooleanValue(item("empt"_id), request_.flags & includesEmpty);
        for (const ItemId id : {"incl"_id, "excl"_id, "empt"_id})
            UITCORE.setItemVisible(item(id), request_.mode == submit);
        if (request_.title)
            SetDialogTextFromResource(dialog(), request_.title);
        if (request_.prompt)
            SetItemTextFromResource(item("ctx1"_id), request_.prompt);
        // Comes last, since it needs the rows and the count that addFields made.
        updateButtons();
    }

    void notify(Notifier notifier) override
    {
        CPeluKWTDialog::notify(notifier);
        const ItemId id = UITCORE.getItemId(UITCORE.getNotifierItem(notifier));
        if (!UITCORE.isNotifierType(notifier, userChangedNotifier)
            || (id != "bUt1"_id && id != "bUt2"_id))
            return;
        // "bUt1" ticks all rows and "bUt2" clears them.
        for (std::int32_t index = 0; index < std::ssize(rows_); ++index)
            setTicked(index, id == "bUt1"_id);
        updateButtons();
    }

    // After a host error the caller has what he gave, and the dialog stays open.
    bool onOK() override
    {
        // With no fields on offer the result is the null object, not an empty array, and the flags
        // stay.
        if (rows_.empty()) {
            request_.fields = Cos.getNullObject();
            return true;
        }
        std::uint32_t flags = request_.flags;
        if (request_.mode == submit) {
            // Just these two bits are made anew from the items; the others pass through. In other
            // modes the items are hidden, and the flags keep what the caller gave, `excludes` too.
            flags &= ~(excludes | includesEmpty);
            if (!UITCORE.getItemBooleanValue(item("incl"_id)))
                flags |= excludes;
            if (UITCORE.getItemBooleanValue(item("empt"_id)))
                flags |= includesEmpty;
        }
        std::vector<FormString> names;
        for (const Row& row : rows_)
            if (row.ticked != ((flags & excludes) != 0))
                names.push_back(row.name);
        return !tryHost([&] {
            // The array is made before either variable is assigned, so an error in making it
            // changes neither.
            request_.fields = NewFieldNameArray(PDModel.getCosDoc(request_.document), names);
            request_.flags = flags;
        });
    }

    void onDestroy() override { }
    KWTRect getSavedBounds() override { return LoadDialogPosition("SelectFields"); }
    void saveBounds(KWTRect bounds) override { StoreDialogPosition("SelectFields", bounds); }

private:
    struct Row {
        FormString name;
        bool ticked = false;
    };

    // Submitting goes by the field's no-export flag, resetting and encoding by its type;
    // calculating and locking offer every field.
    bool isOffered(CPDField& field) const
    {
        const Atom type = field.getType();
        switch (request_.mode) {
        case submit:
            return !(field.getFlags() & flagNoExport);
        case reset:
            return type != "Button"_atom;
        case encode:
            return type != "Button"_atom && type != "Barcode"_atom;
        default:
            return true;
        }
    }

    void addFields()
    {
        std::unordered_set<std::u16string> listed;
        for (const FormString& name : ReadFieldNameArray(request_.document, request_.fields))
            listed.insert(name.units());
        // A group that has no row of its own stands for its fields.
        const auto isListed = [&](std::u16string name) {
            // With "a" listed, "a.b.c" is cut to "a.b" and then "a", which matches. When groups
            // have rows of their own, only the exact name counts.
            while (!listed.contains(name)) {
                const std::size_t period = name.rfind(u'.');
                if (period == name.npos || !request_.terminalOnly)
                    return false;
                name.resize(period);
            }
            return true;
        };
        CPDFieldTree* tree = GetAllFields(request_.document, true);
        if (!tree)
            return;
        tree->forEachField(request_.terminalOnly, [&](CPDField* field) {
            // True goes on to the next field; this one just gets no row.
            if (!isOffered(*field))
                return true;
            const FormString& name = field->getFullName();
            AddListEntryFromFormString(list_, name);
            // The row must exist before setTicked, which uses the same index for `rows_` and the
            // list.
            rows_.push_back({name});
            // A listed field is ticked when including and unticked when excluding.
            setTicked(static_cast<std::int32_t>(rows_.size() - 1),
                isListed(name.units()) != ((request_.flags & excludes) != 0));
            return true;
        });
    }

    void setTicked(std::int32_t index, bool ticked)
    {
        // The difference of the new and old tick is 1, 0 or -1, so setting a row to what it
        // already is doesn't upset the count.
        tickedCount_ += ticked - std::exchange(rows_[index].ticked, ticked);
        UITCORE.setEntryPictureByName(UITCORE.getListEntry(list_, index),
            ticked ? "A_CheckboxOn_Sm_N.png" : "A_CheckboxOff_Sm_N.png");
    }

    void toggle(ListEntry entry)
    {
        const std::int32_t index = UITCORE.getEntryIndex(entry);
        // The index comes from the host, so it is checked before it reaches `rows_`.
        if (index < 0 || index >= std::ssize(rows_))
            return;
        setTicked(index, !rows_[index].ticked);
        updateButtons();
    }

    // With no rows both buttons are off, since 0 is neither less than 0 nor more.
    void updateButtons()
    {
        UITCORE.setItemEnabled(item("bUt1"_id), tickedCount_ < std::ssize(rows_));
        UITCORE.setItemEnabled(item("bUt2"_id), tickedCount_ > 0);
    }

    static void onClick(ItemEvent event)
    {
        constexpr std::int32_t boxColumn = 50;
        auto& self = *static_cast<SelectFieldsDialog*>(UITCORE.getEventClientData(event));
        // The list's bounds count from the dialog's edge, so both lefts are added. With 100 and
        // 20, a click at 169 toggles the row and one at 170 doesn't.
        const std::int32_t left
            = UITCORE.getDialogBounds(self.dialog()).left + UITCORE.getItemBounds(self.list_).left;
        if (UITCORE.getEventPoint(event).x - left < boxColumn)
            self.toggle(UITCORE.getEventEntry(event));
    }

    static void onKey(ItemEvent event)
    {
        if (UITCORE.getEventKey(event) != u' ')
            return;
        auto& self = *static_cast<SelectFieldsDialog*>(UITCORE.getEventClientData(event));
        self.toggle(GetSelectedListEntry(self.list_));
        // Set for the space bar alone; other keys return above and stay with the list.
        UITCORE.setEventHandled(event);
    }

    // Constant, yet onOK can still write through the references in it.
    const Request request_;
    DialogItem list_ = nullptr;
    std::vector<Row> rows_;
    std::int32_t tickedCount_ = 0;
};

}

bool CPropsSelFieldsDialog::run(ViewDoc view, Mode mode, CosObj& fields, std::uint32_t& flags,
    std::int32_t prompt, std::int32_t title, bool terminalOnly)
{
    constexpr std::uint32_t dialogId = 7130;
    PrepareHostForModalDialog();
    SelectFieldsDialog dialog{
        view, {PeluView.getPDFDocument(view), mode, fields, flags, prompt, title, terminalOnly}};
    return dialog.runModal(dialogId) == okItemId;
}

// Order and duplicates are kept. Without a field tree the dictionaries are skipped, but names
// given as strings are still read.
std::vector<FormString> ReadFieldNameArray(PDDoc document, CosObj fields)
{
    std::vector<FormString> names;
    CPDFieldTree* tree = GetAllFields(document, true);
    for (std::int32_t i = 0, count = IsArray(fields) ? Cos.getArrayLength(fields) : 0; i < count;
         ++i) {
        const CosObj item = Cos.getArrayItem(fields, i);
        if (Cos.getObjectType(item) == CosKind::string)
            names.push_back(FormString::fromCosObj(item));
        else if (const CPDField* field
            = tree && IsDict(item) ? GetOrCreateFieldForDict(tree, item, true) : nullptr)
            names.push_back(field->getFullName());
    }
    return names;
}

// Keeps the order of `names`; an empty span gives an empty array, not the null object.
CosObj NewFieldNameArray(CosDoc document, std::span<const FormString> names)
{
    const CosObj array = Cos.newArray(document, false, static_cast<std::int32_t>(names.size()));
    for (std::int32_t i = 0; const FormString& name : names)
        Cos.putArrayItem(
            array, i++, NewStringObject(document, name.as(FormString::pdfText).bytes()));
    return array;
}
