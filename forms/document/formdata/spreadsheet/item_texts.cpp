#include "forms/document/formdata/spreadsheet/item_texts.h"

#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/fields/base/field.h"
#include "forms/fields/kinds/choice/choice_field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/dialogkit/dialog_base.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "pellumo/api/xfa.h"

#include <algorithm>

namespace {

// The versions of one list. A form in another language has none of the texts, and the same codes.
class ListVersions {
public:
    void add(const ListItems& items)
    {
        constexpr std::size_t mostLanguages = 24;
        std::map<std::u16string, std::u16string> texts, codes; // the first of equal ones counts
        for (const auto& [code, text] : items)
            if (!code.empty()) {
                texts.emplace(code, text);
                codes.emplace(text, code);
            }
        const auto same = std::ranges::find_if(languages_, [&](const Language& language) {
            return std::ranges::any_of(
                codes, [&](const auto& item) { return language.codes.contains(item.first); });
        });
        for (const auto& [code, text] : texts)
            hasOtherTexts |= addItem(allTexts_, code, text);
        if (same == languages_.end()) {
            languages_.push_back({std::move(texts), std::move(codes)});
            // Scripts may offer each sender a list of his own.
            isMixed |= languages_.size() > mostLanguages && hasOtherTexts;
            return;
        }
        for (const auto& [code, text] : texts)
            isMixed |= addItem(same->texts, code, text);
        for (const auto& [text, code] : codes)
            isMixed |= addItem(same->codes, text, code);
    }

    bool isMixed = false, hasOtherTexts = false;

private:
    using Items = std::map<std::u16string, std::u16string>;
    struct Language {
        Items texts, codes; // by each other
    };

    // Whether the key stands for something else already.
    static bool addItem(Items& items, const std::u16string& key, const std::u16string& value)
    {
        return items.emplace(key, value).first->second != value;
    }

    std::vector<Language> languages_;
    Items allTexts_;
};

// Where several items can be chosen, XML has a column for each below that of the list.
const ListItems* findList(const FormLists& lists, std::u16string_view column)
{
    auto list = lists.find(std::u16string{column});
    if (list == lists.end())
        list = lists.find(std::u16string{column.substr(0, column.rfind(u'.'))});
    return list == lists.end() ? nullptr : &list->second;
}

std::u16string showItems(const ListItems& items, std::u16string_view cell)
{
    const auto show = [&](std::u16string_view code) {
        const auto item = std::ranges::find(items, code, &ListItems::value_type::first);
        return item == items.end() ? std::u16string{code} : item->second;
    };
    std::vector<std::u16string> codes;
    for (const auto& [code, text] : items)
        codes.push_back(code);
    std::u16string texts;
    for (const CAS::Text& code : SplitItems(cell, codes))
        (texts += texts.empty() ? u"" : u",") += show(code.units());
    return texts;
}

struct MixedLists {
    std::set<std::u16string> mixed, inOtherWords; // without places in rows
};

MixedLists findMixedLists(const CollectedFiles& collected)
{
    std::set<const FormLists*> used;
    for (const auto& [key, lists] : collected.items.get())
        used.insert(lists.begin(), lists.end());
    std::map<std::u16string, ListVersions> versions;
    for (const FormLists* const lists : used)
        for (const auto& [column, items] : *lists)
            versions[WithoutIndices(column)].add(items);
    MixedLists found;
    for (const auto& [list, own] : versions)
        if (own.isMixed)
            found.mixed.insert(list);
        else if (own.hasOtherTexts)
            found.inOtherWords.insert(list);
    return found;
}

CAS::Text listNames(const std::set<std::u16string>& lists)
{
    std::u16string names;
    for (const std::u16string& list : lists)
        (names += names.empty() ? u"" : u", ") += list;
    CAS::Text text;
    text.setFromUnicode(names);
    return text;
}

void tellOfLists(const char* message, const std::set<std::u16string>& lists, InputReports& reports)
{
    if (lists.empty())
        return;
    CAS::Text note = MakeUIStringTextByKey(std::string{"$$$/Dialogs/ExportData/"} + message);
    note.replaceCString("%1", listNames(lists));
    reports.addNote(note);
}

}

FormLists ReadFormLists(PDDoc form)
{
    FormLists lists;
    if (XFA.isXFADocument(form)) { // whose fields alone may have other codes
        const piDocumentContext* const live = FindDocumentContext(form, true);
        XFAFormModelImpl* const model = live ? GetXFAFormModel(live->getAppModel()) : nullptr;
        return model ? ReadFormLists(*model) : lists;
    }
    if (CPDFieldTree* const fields = GetAllFields(form, true))
        fields->forEachField(true, [&](CPDField* field) {
            if (field->getType() == "ComboBox"_atom || field->getType() == "ListBox"_atom)
                tryHost([&] {
                    ListItems& items = lists[std::u16string{field->getFullName().units()}];
                    for (const ChoiceOption& item : static_cast<CChoiceBasedField&>(*field)
                                                        .buildOptionList(FormString::utf16)
                                                        .options)
                        items.emplace_back(item.key().units(), item.display.units());
                });
            return true;
        });
    return lists;
}

FormLists ReadFormLists(XFAFormModelImpl& form)
{
    FormLists lists;
    const XFAFormNodes nodes{form};
    for (const XFANode& node : nodes.getFields()) {
        XFAFieldImpl* const field = AsXFAField(node);
        XFANodeImpl* const data = field ? GetXFABoundData(field) : nullptr;
        if (!data || GetXFATag(PeekXFAWidget(*field)) != XFATag::choiceList)
            continue;
        ListItems& items = lists[std::u16string{CAS::Text::fromUTF8(
            WithoutXFARoot(std::string{data->getSOMExpression().view()}, ColumnNames::ofData))
                                                    .units()}];
        items.clear();
        for (std::int32_t i = 0, count = field->getItemCount(); i < count; ++i)
            items.emplace_back(NewASTextFromXQString(field->getSaveItem(i)).units(),
                NewASTextFromXQString(field->getDisplayItem(i)).units());
    }
    return lists;
}

void ListsOfRows::add(const std::string& rowKey, FormLists lists)
{
    if (!lists.empty())
        ofRows_[rowKey].insert(&*known_.insert(std::move(lists)).first);
}

void ListsOfRows::rename(
    const std::string& rowKey, const std::function<std::u16string(const std::u16string&)>& name)
{
    const auto row = ofRows_.find(rowKey);
    if (row == ofRows_.end())
        return;
    for (const FormLists* const lists : std::exchange(row->second, {})) {
        FormLists renamed;
        for (const auto& [column, items] : *lists)
            renamed.emplace(name(column), items);
        add(rowKey, std::move(renamed));
    }
}

void TellMixedCodes(CollectedFiles& collected)
{
    tellOfLists("MixedXMLCodes", findMixedLists(collected).mixed, collected.reports);
}

void WriteTextsOfMixedCodes(CollectedFiles& collected)
{
    const auto [mixed, inOtherWords] = findMixedLists(collected);
    tellOfLists("MixedCodes", mixed, collected.reports);
    tellOfLists("OtherWords", inOtherWords, collected.reports);
    if (mixed.empty())
        return;
    for (const auto& [key, lists] : collected.items.get()) {
        std::vector<XFAOwnValue> undecided;
        for (auto& [column, cell] : collected.rows[key]) {
            const std::u16string text = UnquoteCell(cell.units()),
                                 name = WithoutIndices(column.units());
            if (text.empty()
                || !(mixed.contains(name) || mixed.contains(name.substr(0, name.rfind(u'.')))))
                continue;
            std::set<std::u16string> shown;
            for (const FormLists* const own : lists)
                if (const ListItems* const items = findList(*own, column.units()))
                    shown.insert(showItems(*items, text));
            if (shown.size() == 1)
                cell.setFromUnicode(QuoteCell(*shown.begin()));
            else if (!shown.empty())
                undecided.emplace_back(column).value.setFromUnicode(text);
        }
        collected.reports.addValues("InputReports/Undecided", GetRowName(key), undecided);
    }
}
