// The list of suggestions under the text field that is being edited.

#include "forms/fields/autofill/auto_fill.h"

#include "forms/engine/locale/fallback_list.h"
#include "forms/fields/above/scripts.h"
#include "forms/fields/base/in_place_edit.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/base/widget.h"
#include "forms/fields/kinds/choice/list_popup.h"
#include "forms/fields/textedit/text_edit.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/preferences/forms_preferences.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/xfa/dom/node/node.h"
#include "pellumo/api/keys.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

namespace {

constexpr std::size_t mostAsked = 100, mostRows = 10;

ListPopup::Owner gAutoFillList;
PageView viewOfList = nullptr;

// What stands before the caret stays as it was typed. The rest is selected, so that the next choice
// takes its place.
void AcceptAutoFillSuggestion(PageView pageView, PDAnnot annotation, const FormString& chosen)
{
    // The field's script may end the edit, or delete the field.
    const auto edit = [&] { return FindInPlaceEdit(pageView, annotation); };
    CPDField* field = edit() ? GetFieldFromAnnot(annotation) : nullptr;
    if (!field)
        return;
    const FieldGuard guard{*field};
    FormString proposed = chosen.as(FormString::utf16);
    const std::u16string units = proposed.units();
    if (!RunFieldKeystrokeValidate(proposed, LoadFieldScripts(field), "K"_atom, field, 0, 0)
        || !guard || !edit())
        return;

    std::uint32_t start = 0, end = 0;
    edit()->getSelection(start, end);
    CAS::Text rest;
    rest.setFromUnicode(
        units.substr(std::min<std::size_t>(UnitIndexOf(units, start), units.size())));
    edit()->replaceFrom(rest, start);
}

ListBoxSetup makeSetup(CWidget& widget)
{
    ListBoxSetup setup;
    setup.widget = &widget;
    setup.rect = PDModel.getAnnotRect(widget.getAnnot());
    setup.rotation = widget.getRotation();
    setup.selectOnHover = true;
    widget.getTextAttributes(setup.text);
    setup.text.fontSize = fixedFromInt(12);
    if (const XFANode node = widget.getField()->getXFANode(true))
        setup.text.nativeZeroDigit = node->resolveLocale().getZeroDigit();
    setup.text.rightToLeftOptions &= ~1u;
    if (widget.isRightToLeft())
        setup.text.rightToLeftOptions |= 1;
    else
        setup.text.quadding = 0;
    return setup;
}

}

void ShowAutoFillList(PageView pageView, PDAnnot annotation, const CAS::Text& text)
{
    tryHost([&] {
        // Only the end of the edit takes the list away, and a script may have ended it already.
        CWidget* widget
            = FindInPlaceEdit(pageView, annotation) ? GetWidgetFromAnnot(annotation) : nullptr;
        if (!widget || !IsAutoFillTextField(widget->getField())
            || !GetFormsBoolPreference(FormsPreference::InlineAutoComplete, widget->getDocument())
            || !GetFormsBoolPreference(FormsPreference::ShowDropDown))
            return;
        std::vector<CAS::Text> rows = GetAutoFillSuggestions(
            PeluView.getPageViewDoc(pageView), widget->getField(), mostAsked, 0, text);
        std::erase_if(rows, [](const CAS::Text& row) { return row.isEmpty(); });
        if (gAutoFillList)
            gAutoFillList->setShown(false);
        if (rows.empty())
            return;
        rows.resize(std::min(rows.size(), mostRows));

        ListBoxSetup setup = makeSetup(*widget);
        setup.content.texts = std::move(rows);
        gAutoFillList = ListPopup::createFromSetup(std::move(setup), pageView,
            [pageView, annotation](const ListBoxEditControl::Change& change) {
                AcceptAutoFillSuggestion(pageView, annotation, change.currentText);
            });
        viewOfList = pageView;
        gAutoFillList->setShown(true);
    });
}

bool IsAutoFillListVisible(PageView pageView)
{
    return gAutoFillList && viewOfList == pageView && gAutoFillList->isShown();
}

void SendKeyToAutoFillList(std::uint16_t key, std::int16_t modifiers)
{
    if ((key == upKey || key == downKey) && IsAutoFillListVisible(viewOfList))
        tryHost([&] { gAutoFillList->keyDown(key, modifiers); });
}

void CloseAutoFillListOnSelectionEvent(ViewDoc, Atom selectionType, void*)
{
    if (selectionType == GetTextSelectionType())
        gAutoFillList = nullptr;
}
