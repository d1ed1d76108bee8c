#include "forms/document/workflow/datasets/undecided_entries.h"

#include "forms/document/formdata/import/given_values.h"
#include "forms/document/formdata/spreadsheet/data_rows.h"
#include "forms/document/formdata/spreadsheet/item_texts.h"
#include "forms/document/formdata/spreadsheet/typed_cells.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/base/script_record.h"
#include "forms/fields/kinds/check_box/check_box_base.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/fields/tree/kept_answers.h"
#include "forms/host/tables/atoms.h"
#include "forms/util/pdf/pdf_objects.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/form/state/form_state.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/queries/captions.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace {

bool isAmong(const std::vector<CAS::Text>& codes, std::u16string_view code)
{
    return std::ranges::any_of(codes, [&](const CAS::Text& each) { return each.units() == code; });
}

// Each code gets an item of its own, before the one that somebody may yet choose.
void showCodes(CChoiceBasedField& list, std::vector<CAS::Text> codes)
{
    const CosObj field = list.getDict();
    const CosDoc document = Cos.getObjectDoc(field);
    const CosObj items = Cos.newArray(document, false, 0),
                 chosen = Cos.newArray(document, false, 0);
    const auto add
        = [](CosObj all, CosObj one) { Cos.putArrayItem(all, Cos.getArrayLength(all), one); };
    for (const ChoiceOption& item : list.buildOptionList(FormString::utf16).options) {
        const auto addItem = [&](const FormString& text) {
            const CosObj both = Cos.newArray(document, false, 2);
            add(both, NewStringObject(document, item.key().bytes()));
            add(both, NewStringObject(document, text.bytes()));
            add(items, both);
        };
        if (std::erase_if(
                codes, [&](const CAS::Text& code) { return code.units() == item.key().units(); })) {
            add(chosen, Cos.newInteger(document, false, Cos.getArrayLength(items)));
            if (!(item.display == item.key()))
                addItem(item.key());
        }
        addItem(item.display);
    }
    list.setOptArray(items);
    Cos.putDictEntry(field, "I"_atom, chosen);
}

void showCodes(CChkBxBasedField& buttons, const std::vector<CAS::Text>& codes)
{
    for (std::uint32_t i = 0; i < buttons.getWidgetCount(); ++i)
        if (CChkBxBasedWidget* const button = buttons.getButton(i);
            button && isAmong(codes, button->getExportValue().units())) {
            const CosObj widget = button->getAnnotDict();
            Cos.putDictEntry(widget, "TU"_atom,
                NewStringObject(Cos.getObjectDoc(widget), button->getExportValue().bytes()));
        }
}

void showCodes(XFAFieldImpl& list, const std::vector<CAS::Text>& codes)
{
    std::vector<std::pair<xqString, xqString>> items;
    for (std::int32_t i = 0, count = list.getItemCount(); i < count; ++i) {
        const xqString code = list.getSaveItem(i), text = list.getDisplayItem(i);
        if (text != code && isAmong(codes, NewASTextFromXQString(code).units()))
            items.emplace_back(code, code);
        items.emplace_back(text, code);
    }
    list.clearItems();
    for (const auto& [text, code] : items)
        list.addItem(text, code);
}

// Their captions are the only texts that they have.
void showCodes(XFAExclGroupImpl& buttons, const std::vector<CAS::Text>& codes)
{
    for (const XFAField& button : buttons.getMembers())
        if (const auto code = button->getOnValue();
            code && isAmong(codes, NewASTextFromXQString(*code).units()))
            XFAFormState::setPageText(*button, *code);
}

void keepText(CPDField& field, const CAS::Text& entry)
{
    for (const Atom format : {"K"_atom, "F"_atom})
        SetFieldScriptText(&field, format, {});
    const FormString text = FormString::fromText(entry.handle());
    if (!(field.getValueKey(FormString::utf16) == text))
        SetGivenTexts(field, {text});
    MarkAsUndecided(field, entry);
}

// Where several items can be chosen, each has a column below that of the list.
bool isOfList(const CAS::Text& column, const CAS::Text& list)
{
    const std::u16string_view name = column.units(), start = list.units();
    return name.starts_with(start) && (name.size() == start.size() || name[start.size()] == u'.');
}

void keepInFields(PDDoc form, const std::vector<XFAOwnValue>& entries)
{
    const KeptAnswers asSent{form};
    for (const XFAOwnValue& entry : entries) {
        CPDField* const field
            = FindFieldByName(GetAllFields(form, true), FormString::fromText(entry.field.handle()));
        if (!field)
            continue;
        const auto codes = [&] { return SplitItems(entry.value.units(), ReadListItems(*field)); };
        if (auto* const list = dynamic_cast<CChoiceBasedField*>(field))
            showCodes(*list, codes());
        else if (auto* const buttons = dynamic_cast<CChkBxBasedField*>(field))
            showCodes(*buttons, codes());
        else
            keepText(*field, entry.value);
        field->regenerateAppearances({}, false);
    }
}

// Its data have one way to write a date.
void keepInLists(XFAFormModelImpl& form, const std::vector<XFAOwnValue>& entries)
{
    const XFAFormNodes nodes{form};
    for (const XFANode& node : nodes.getFields()) {
        XFANodeImpl* const data = GetXFABoundData(node.get());
        const ListItems items = data ? ReadListItems(node) : ListItems{};
        if (items.empty())
            continue;
        const CAS::Text column = GetDataColumn(*data);
        std::vector<CAS::Text> codes;
        for (const XFAOwnValue& entry : entries)
            if (isOfList(entry.field, column))
                std::ranges::move(
                    SplitItems(entry.value.units(), items), std::back_inserter(codes));
        if (codes.empty())
            continue;
        if (auto* const buttons = castObject<XFAExclGroupImpl>(node.get()))
            showCodes(*buttons, codes);
        else
            showCodes(*AsXFAField(node), codes);
    }
}

}

void KeepUndecidedEntries(PDDoc form, const std::vector<XFAOwnValue>& entries)
{
    if (entries.empty())
        return;
    const piDocumentContext* const live = FindDocumentContext(form, true);
    if (XFAFormModelImpl* const model = live ? GetXFAFormModel(live->getAppModel()) : nullptr)
        keepInLists(*model, entries);
    else
        keepInFields(form, entries);
}

void EndUndecidedChoice(const FieldAdaptor& buttons, const FieldAdaptor& reader)
{
    auto* const group
        = buttons.getPDField() ? nullptr : castObject<XFAExclGroupImpl>(buttons.getXFANode().get());
    if (!group || !reader)
        return;
    const ListItems items = reader.getPDField() ? ReadListItems(*reader.getPDField())
                                                : ReadListItems(reader.getXFANode());
    for (const XFAField& button : group->getMembers())
        if (const auto code = button->getOnValue(); code && GetNodeCaptionText(button) == *code)
            if (const auto* const item
                = FindItemText(items, NewASTextFromXQString(*code).units())) {
                CAS::Text text;
                text.setFromUnicode(*item);
                XFAFormState::setPageText(*button, xqString{text.utf8()});
            }
}
