/*
 * Shows and changes the general properties of the selected widgets: name, tooltip, visibility,
 * rotation and the read-only and required flags. Loading reads them into values_ and from there
 * into the items; onItemChanged takes a change from its item and writes it. The flags and pop-ups
 * act on the whole selection, the name and tooltip just on a single widget. In a Sivorn view the
 * name item hides the service part of the field name, which must survive a rename.
 */
#include "forms/tools/dialogs/properties/panels.h"

#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_name.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/service_fields.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/tools/authoring/properties/general_values.h"
#include "forms/tools/dialogs/properties/service_names.h"

#include <algorithm>

namespace {

class CPropsBasic : public CFieldPropertyPanel {
public:
    CPropsBasic()
        : CFieldPropertyPanel({"PPBasic", IDS_PANEL_BASIC, 7010, "PI_Forms_General"})
    {
    }

private:
    void initItems() override;
    void loadFromWidgets() override;
    void onItemChanged(ItemId id) override;

    bool hasFieldOf(Atom type) const { return std::ranges::count(values_.fieldTypes, type) > 0; }
    void loadSingle();
    void loadMultiple();
    void loadSivornItems();
    void takeTypedName();
    void takeTooltip();
    void renameField(const CAS::Text& newName);

    // What the last load found. takeTypedName and takeTooltip compare with it or build on it, so
    // it has to follow each change they make.
    CPropUtilsBasic values_;
    bool isSivorn_ = false;
};

void CPropsBasic::initItems()
{
    // The position of an entry is its value: onItemChanged casts the index to DisplayMode, so the
    // order here must match that enum.
    addListEntries("vsbl"_id,
        {IDS_DISPLAY_VISIBLE, IDS_DISPLAY_HIDDEN, IDS_DISPLAY_NOPRINT, IDS_DISPLAY_NOVIEW});
    // writeRotation gets the index, not the degrees: 90 is passed as 1.
    for (const std::int32_t degrees : {0, 90, 180, 270})
        AddListEntry(getItem("rota"_id), CAS::Text::fromInt(degrees).handle());
    // This list and the next are read by their text, which is turned into a token, so their order
    // carries no meaning.
    addListEntries("fldt"_id,
        {IDS_WIDGET_ZQTEXT, IDS_WIDGET_ZQSIG, IDS_WIDGET_ZQSIGBLOCK, IDS_WIDGET_ZQINITIAL,
            IDS_WIDGET_ZQTITLE, IDS_WIDGET_ZQCOMPANY, IDS_WIDGET_ZQNAME, IDS_WIDGET_ZQEMAIL,
            IDS_WIDGET_ZQDATE});
    addListEntries("role"_id,
        {IDS_SIVORN_LABEL_ANYONE, IDS_SIVORN_LABEL_SENDER, IDS_SIVORN_LABEL_SIGNER,
            IDS_SIVORN_LABEL_SIGNER1, IDS_SIVORN_LABEL_SIGNER2, IDS_SIVORN_LABEL_SIGNER3,
            IDS_SIVORN_LABEL_SIGNER4, IDS_SIVORN_LABEL_SIGNER5, IDS_SIVORN_LABEL_SIGNER6,
            IDS_SIVORN_LABEL_PREFILL});
    trackItems({"name"_id, "snam"_id, "ttip"_id, "stti"_id, "read"_id, "reqd"_id, "vsbl"_id,
        "rota"_id, "clcp"_id, "fldt"_id, "role"_id});
}

void CPropsBasic::loadFromWidgets()
{
    // If the values can't be read, the items keep what they showed.
    if (!values_.loadFromWidgets(viewDocument, widgets))
        return;
    const CPropUtilsBasic::Agreement& agreed = values_.agreed;
    isSivorn_ = IsSivornFormView(viewDocument);
    selectListEntry("vsbl"_id, values_.visibility, agreed.visibility);
    selectListEntry("rota"_id, values_.orientation, agreed.orientation);
    setItemChecked("read"_id, values_.readOnly, agreed.readOnly);
    // Where required isn't allowed, the box is shown empty and certain, even if the widgets
    // differ; otherwise it is marked unknown when they do.
    setItemChecked("reqd"_id, values_.requiredAllowed && values_.required,
        !values_.requiredAllowed || agreed.required);
    enableItem("reqd"_id, values_.requiredAllowed);
    if (widgets.size() == 1)
        loadSingle();
    else
        loadMultiple();
    loadSivornItems();
    // Has to come last. The calls above may have enabled the same items, and during a load the
    // latest request wins.
    if (hasFieldOf("Barcode"_atom))
        enableItems({"vsbl"_id, "rota"_id, "read"_id, "reqd"_id}, false);
}

void CPropsBasic::loadSingle()
{
    // Kept in values_ because a later rename needs it to tell which part of the name was hidden.
    values_.displayName = StripSivornServiceName(values_.name);
    setItemText("name"_id, isSivorn_ ? values_.displayName : values_.name);
    // A field that still has its default name gets it selected, so that typing replaces it.
    if (values_.displayName.compare(MakeUIStringText(IDS_NEW_FIELD)) == 0)
        UITCORE.selectItemText(getItem("name"_id));
    setItemText("ttip"_id, values_.tooltip);
    enableItems({"vsbl"_id, "rota"_id}, !isSivorn_);
}

void CPropsBasic::loadMultiple()
{
    setItemText("name"_id, {});
    setItemText("ttip"_id, {});
    // One name or tooltip can't be given to several widgets from here, so both items are emptied
    // and greyed.
    enableItems({"name"_id, "ttip"_id}, false);
}

void CPropsBasic::loadSivornItems()
{
    for (const ItemId id : {"fldt"_id, "sfty"_id, "role"_id, "srol"_id})
        UITCORE.setItemVisible(getItem(id), isSivorn_);
    // A pop-up that doesn't apply is emptied and greyed. Both need a single widget; besides that,
    // the type needs a text field and the role anything but a radio button.
    const auto show = [&](ItemId id, bool applies, const CAS::Text& label) {
        applies &= widgets.size() == 1;
        setItemText(id, applies ? label : CAS::Text{});
        enableItem(id, applies);
    };
    show("fldt"_id, hasFieldOf("Tx"_atom), GetSivornWidgetLabel(values_.name));
    show("role"_id, !hasFieldOf("RadioButton"_atom), GetSivornRoleLabel(values_.name));
}

void CPropsBasic::onItemChanged(ItemId id)
{
    switch (id) {
    case "fldt"_id:
    case "role"_id:
        // Either pop-up rebuilds the whole name from the display name and both tokens, so changing
        // one keeps the other.
        return renameField(
            MakeSivornName(values_.displayName, GetSivornRoleToken(getItemText("role"_id)),
                GetSivornWidgetToken(getItemText("fldt"_id))));
    case "name"_id:
        return takeTypedName();
    case "ttip"_id:
        return takeTooltip();
    case "read"_id:
        // The box is read once, before the edit starts, so each widget gets the same state.
        return applyToWidgets([on = isItemChecked(id)](CPDField&, CWidget& widget) {
            CPropUtilsBasic::writeReadOnly(widget, on);
        });
    case "reqd"_id:
        return applyToWidgets([on = isItemChecked(id)](CPDField&, CWidget& widget) {
            CPropUtilsBasic::writeRequired(widget, on);
        });
    case "rota"_id:
        // Empty when the mixed entry is chosen, and then the widgets keep their different
        // rotations.
        if (const auto index = takeListChoice(id))
            applyToWidgets([&](CPDField&, CWidget& widget) {
                CPropUtilsBasic::writeRotation(widget, *index);
            });
        return;
    case "vsbl"_id:
        if (const auto index = takeListChoice(id))
            applyToWidgets([&](CPDField&, CWidget& widget) {
                CPropUtilsBasic::writeVisibility(widget, static_cast<DisplayMode>(*index));
            });
        return;
    }
}

// What the item doesn't show of the name stays.
void CPropsBasic::takeTypedName()
{
    FormString typed = FormString::fromText(getItemText("name"_id).handle());
    if (!NormalizeFieldName(typed))
        return;
    CAS::Text name = typed.toText();
    // A typed name that brings its own service part is taken as it is.
    if (isSivorn_ && !HasSivornServiceName(name)) {
        CAS::Text hidden;
        // Counts on the display name being the start of the full name. If 5 of 17 UTF-16 units
        // were shown, the 12 after them are appended to what was typed.
        hidden.setFromUnicode(values_.name.units().substr(values_.displayName.utf16Length()));
        name.append(hidden);
    }
    renameField(name);
}

void CPropsBasic::takeTooltip()
{
    const CAS::Text tooltip = getItemText("ttip"_id);
    // Leaving the item without a change must not add a step of undo.
    if (widgets.size() != 1 || tooltip.units() == values_.tooltip.units())
        return;
    applyToWidgets([&](CPDField& field, CWidget&) {
        field.setTooltip(FormString::fromText(tooltip.handle()));
    });
    // There is no reload here, so the stored value is brought up to date by hand, and only after
    // the edit went through.
    values_.tooltip = tooltip;
}

void CPropsBasic::renameField(const CAS::Text& newName)
{
    CPDField* field = widgets.size() == 1 ? getFirstField() : nullptr;
    FormString name = FormString::fromText(newName.handle());
    // Compares after normalizing, so a name that differs just in what normalizing removes is no
    // rename.
    if (!field || !NormalizeFieldName(name) || name == field->getFullName())
        return;
    if (CheckFieldName(&field->getTree(), name, field->getType(), field)
        != FieldNameCheck::usable) {
        // Puts the old name back into the item before the alert comes up.
        reload();
        ShowFormsMessageAlert(IDS_ERROR_NAMETYPECLASH);
        return;
    }
    field->rename(name, widgets.front(), true);
    // Draws the widget anew under its new name, without a step of undo for it. The field is handed
    // in afresh, so the pointer from before the rename isn't used again.
    applyToWidgets(
        [&](CPDField& renamed, CWidget& widget) {
            CPropUtilsBasic::redrawWidget(widget, PeluView.getPageView(viewDocument));
            renamed.regenerateAppearances({}, false);
        },
        false);
    // Brings values_ and the items to the new name, on which the next rename builds.
    reload();
}

}

std::unique_ptr<CFieldPropertyPanel> NewGeneralPanel()
{
    return std::make_unique<CPropsBasic>();
}
