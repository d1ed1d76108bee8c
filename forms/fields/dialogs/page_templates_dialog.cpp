/*
 * Runs the modal dialog for a document's page templates: it lists their names and adds, changes,
 * deletes, shows, hides and goes to them. The name item and the list steer each other: typing a
 * known name selects its entry, and choosing an entry copies its text to the name. Both ways end
 * in updateButtons, which looks up the typed name to decide what may be pressed, while the button
 * actions work on the selected entry. Document changes are made at once, so OK has nothing left to
 * store and closing another way takes nothing back.
 */
#include "forms/fields/access/edit_rights.h"
#include "forms/fields/dialogs/dialogs.h"
#include "forms/fields/templates/page_templates.h"
#include "forms/fields/templates/template_names.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/dialogkit/dialog.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/cursors.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/tables/host_callback.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/screen/error_reports.h"
#include "pellumo/api/errors.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>

namespace {

constexpr std::uint32_t pageTemplatesDialogId = 6900;
constexpr std::int32_t eyeColumnEnd = 39; // from the dialog's left edge

// A nonzero preference counts as yes, and the alert is then not shown at all.
bool confirm(std::int32_t questionId)
{
    constexpr std::int32_t skipsQuestions = 14;
    return PeluView.getAppPref(skipsQuestions) != 0
        || ShowFormsMessageAlert(questionId, nullptr, CAVAlert::question, AlertRecord::yesNo)
        == CAVAlert::yes;
}

class CTemplateEntryItem : public BaseKWTEntry {
public:
    CTemplateEntryItem(ListEntry entry, FormString templateName, bool visible)
        : BaseKWTEntry{entry}
        , name{std::move(templateName)}
    {
        setVisible(visible);
    }

    // The cast holds because fillList gives the entries of this list no other kind of object.
    static CTemplateEntryItem* of(ListEntry entry)
    {
        return static_cast<CTemplateEntryItem*>(BaseKWTEntry::of(entry));
    }

    bool isVisible() const { return isVisible_; }
    // Changes the entry's flag and picture together, but not the document; onListClick does that
    // first.
    void setVisible(bool visible)
    {
        isVisible_ = visible;
        UITCORE.setEntryPictureByName(entry(), visible ? "Odlb_eye2.png" : "Odlb_eye1.png");
    }

    const FormString name; // what the entry shows was made fit for display, and may differ

private:
    bool isVisible_ = false;
};

class CPageTemplatesKWTDialog : public CPeluKWTDialog {
public:
    explicit CPageTemplatesKWTDialog(ViewDoc view)
        : view_{view}
        , document_{PeluView.getPDFDocument(view)}
    {
    }

private:
    void initItems() override
    {
        UITCORE.setItemStyle(item("txt2"_id), 2);
        UITCORE.setItemOption(item("txt2"_id), 5);
        SetItemTextFromResource(item("txt2"_id), IDS_STATUS_TEMPLATE);
        constexpr auto clicked = [](ItemEvent event) {
            auto* self = static_cast<CPageTemplatesKWTDialog*>(UITCORE.getEventClientData(event));
            StopErrors([&] { self->onListClick(event); });
        };
        // The host calls a plain function, so the dialog travels as the event's client data.
        UITCORE.addItemHandler(list(), ItemEventKind::listClick, hostCallback<clicked>(), this);
        fillList();
        updateButtons();
    }

    void notify(Notifier notifier) override
    {
        CPeluKWTDialog::notify(notifier);
        const ItemId id = UITCORE.getItemId(UITCORE.getNotifierItem(notifier));
        if (id == "name"_id && UITCORE.isNotifierType(notifier, intermediateChangedNotifier)) {
            // Without a match the old selection stays, and updateButtons turns off the buttons
            // that would act on it.
            if (const CTemplateEntryItem* named = findNamed())
                UITCORE.selectEntry(named->entry());
            updateButtons();
        } else if (UITCORE.isNotifierType(notifier, userChangedNotifier)) {
            onUserChange(id);
        }
    }

    bool onOK() override { return true; }
    void onDestroy() override { } // the entries' objects go with them

    void onUserChange(ItemId id)
    {
        CTemplateEntryItem* chosen = selected();
        if (id == "list"_id) {
            copySelectionToName();
        } else if (id == "addd"_id) {
            if (const FormString name = trimmedName(); addTemplate(name))
                refillAndSelect(name);
        } else if (id == "chan"_id && chosen) {
            // A copy is needed: refillAndSelect clears the list, and `chosen` with its name goes
            // with its entry.
            const FormString name = chosen->name;
            changeTemplate(name);
            refillAndSelect(name);
        } else if (id == "dele"_id && chosen && deleteTemplate(chosen->name)) {
            // The index is read while the entry still exists. With a at 0 and b at 1, deleting b
            // leaves one entry, so min(1, 0) selects a. After the last deletion the index is -1,
            // nothing is selected and the name becomes empty.
            const std::int32_t index = UITCORE.getEntryIndex(chosen->entry());
            delete chosen;
            SelectListEntryByIndex(list(), std::min(index, UITCORE.getEntryCount(list()) - 1));
            copySelectionToName();
        } else if (id == "goto"_id && chosen) {
            goToTemplate(chosen->name);
        }
    }

    void onListClick(ItemEvent event)
    {
        UITCORE.setEventHandled(event);
        // Clicks right of the eye just choose the entry. With the dialog's left edge at 200, a
        // click at 239 still hits the eye and one at 240 doesn't.
        if (UITCORE.getEventPoint(event).x - UITCORE.getDialogBounds(dialog()).left > eyeColumnEnd)
            return copySelectionToName();
        CTemplateEntryItem* chosen = selected();
        // The document comes first: if it refuses, the entry keeps its flag and picture, so the
        // list doesn't show a state the document isn't in.
        if (!chosen || !setTemplateVisible(chosen->name, chosen->isVisible()))
            return;
        chosen->setVisible(!chosen->isVisible());
        updateButtons();
    }

    // The list and the name

    DialogItem list() const { return item("list"_id); }
    CTemplateEntryItem* selected() const
    {
        return CTemplateEntryItem::of(GetSelectedListEntry(list()));
    }

    FormString trimmedName() const
    {
        FormString name = FormString::fromText(GetItemText(item("name"_id)).handle());
        name.trim();
        return name;
    }

    // Names are added without the blanks around them, but those of a file may have some.
    CTemplateEntryItem* findNamed() const
    {
        // The text as typed is tried first, so a file's template called " a" is found by its exact
        // name; then the trimmed text finds "a".
        for (const CAS::Text& name : {GetItemText(item("name"_id)), trimmedName().toText()})
            if (const ListEntry entry = UITCORE.findEntryByText(
                    list(), CopyTextObjectToHostString(name.handle()).c_str()))
                return CTemplateEntryItem::of(entry);
        return nullptr;
    }

    // Hidden templates come before visible ones. The new objects aren't kept here: they are
    // reached through their entries and go with them, or by the delete in onUserChange.
    void fillList()
    {
        ClearListItem(list());
        for (const TemplateTree tree : {TemplateTree::hidden, TemplateTree::visible})
            for (const NamedTemplate& each : ListTemplateNames(document_, tree))
                if (const ListEntry entry = AddListEntryFromFormString(list(), each.name))
                    new CTemplateEntryItem{entry, each.name, tree == TemplateTree::visible};
    }

    // Leaves the name item as typed. After adding " a " it still has its blanks, and findNamed
    // matches the new entry through the trimmed text.
    void refillAndSelect(const FormString& name)
    {
        fillList();
        SelectListEntryByText(list(), name.toText().handle());
        updateButtons();
    }

    void copySelectionToName()
    {
        SetItemTextFromText(item("name"_id), GetEntryText(GetSelectedListEntry(list())).handle());
        updateButtons();
    }

    void updateButtons()
    {
        // This is the untrimmed text, so blanks alone enable the add button; addTemplate then
        // refuses them with an alert.
        const bool hasName = !GetItemText(item("name"_id)).isEmpty();
        const CTemplateEntryItem* named = findNamed();
        UITCORE.setItemEnabled(item("addd"_id), hasName && !named);
        // A hidden template can be neither changed, deleted nor gone to until a click on its eye
        // shows it.
        for (const ItemId id : {"chan"_id, "dele"_id, "goto"_id})
            UITCORE.setItemEnabled(item(id), hasName && named && named->isVisible());
    }

    // The document

    PDPage currentPage() const { return PeluView.getPageViewPage(PeluView.getPageView(view_)); }

    // `isVisibleNow` is the state before the click, so true means hide. A signed field forbids
    // hiding, but isn't looked for when showing.
    bool setTemplateVisible(const FormString& name, bool isVisibleNow)
    {
        if (isVisibleNow && HasSignedField(document_)) {
            ShowHostErrorAlert(errNotPermitted);
            return false;
        }
        const WaitCursor waiting;
        return isVisibleNow ? HideTemplate(document_, name) : ShowTemplate(document_, name);
    }

    bool addTemplate(const FormString& name)
    {
        if (name.toText().isEmpty()) {
            ShowFormsMessageAlert(IDS_ERROR_INVALID_NAME);
            return false;
        }
        // The question differs when the current page already has a template name, since the new
        // name then replaces it. False, also after a no, tells the caller to leave the list alone.
        return confirm(GetPageTemplateName(currentPage()) ? IDS_QUESTION_TEMPLATE_RENAME
                                                          : IDS_QUESTION_TEMPLATE_ADD)
            && SetPageTemplateName(document_, name, currentPage());
    }

    void changeTemplate(const FormString& name)
    {
        if (!confirm(IDS_QUESTION_TEMPLATE_OVERRIDE))
            return;
        // The name leaves its old page before the current page gets it, so it doesn't stand for
        // two pages at once.
        RemoveTemplateName(document_, name);
        SetPageTemplateName(document_, name, currentPage());
    }

    bool deleteTemplate(const FormString& name)
    {
        return confirm(IDS_QUESTION_TEMPLATE_DELETE) && RemoveTemplateName(document_, name);
    }

    void goToTemplate(const FormString& name)
    {
        bool isVisible = false;
        const CosObj page = FindTemplate(document_, name, &isVisible);
        if (IsNull(page))
            return;
        // A hidden template gets -1 without a page lookup, and so a beep, as does a page whose
        // index comes back negative.
        if (const std::int32_t index = isVisible ? PDModel.pageFromCosObj(page) : -1; index >= 0)
            PeluView.goToPage(PeluView.getPageView(view_), index);
        else
            PeluView.beep(0);
    }

    const ViewDoc view_;
    const PDDoc document_;
};

}

// The result tells how the dialog was closed, not whether templates changed.
bool RunPageTemplatesDialog(ViewDoc view)
{
    return CPageTemplatesKWTDialog{view}.runModal(pageTemplatesDialogId) == okItemId;
}
