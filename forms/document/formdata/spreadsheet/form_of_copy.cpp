/*
 * Decides whose item lists count for a filled-in copy: its own or those of the form it was made
 * from. Lists are compared by their codes, field by field, and scripts are searched for calls that
 * change items, since a difference proves nothing where scripts cause it. For an XFA answer with
 * such scripts, the file is opened a second time and brought to life, and its lists are read
 * there. Fields that raise an error are passed over.
 */
#include "forms/document/formdata/spreadsheet/form_of_copy.h"

#include "forms/document/formdata/spreadsheet/input_document.h"
#include "forms/document/xfa_form/document_context.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/document/xfa_form/packets/stored_form.h"
#include "forms/engine/base/at_end.h"
#include "forms/fields/above/responses.h"
#include "forms/fields/above/xfa_form.h"
#include "forms/fields/base/field.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/dialogkit/dialog_base.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/xfa/dom/kinds/text_node.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"
#include "pellumo/api/eshft.h"
#include "pellumo/api/pd_model.h"

#include <algorithm>
#include <initializer_list>

namespace {

// Searches the scripts of a plain form, but the collected text of an XFA form's stored XML. A
// method name in any other text there counts as well, so true means that lists may change. Without
// stored XML the answer is false.
bool changesLists(PDDoc form)
{
    if (!HasXFAForm(form))
        return ChangesLists(ReadFormScripts(form));
    const xqDocument xdp = ParseStoredXDP(PDModel.getCosDoc(form));
    const std::string texts{xdp ? CollectXMLValues(xdp->getDocumentElement()).view() : ""};
    return std::ranges::any_of(
        std::initializer_list<const char*>{"addItem", "setItems", "deleteItem", "clearItems"},
        [&](const char* method) { return texts.find(method) != texts.npos; });
}

}

bool HasListsOfOtherForm(PDDoc copy, PDDoc form)
{
    CPDFieldTree* const fields = GetAllFields(form, true);
    CPDFieldTree* const own = GetAllFields(copy, true);
    // The callback's false ends the walk and makes forEachField return false, so one differing
    // list is enough. Without fields on either side there is nothing to compare, and the result is
    // false.
    const bool hasOthers = fields && own && !own->forEachField(true, [&](CPDField* list) {
        const Atom type = list->getType();
        if (type != "ComboBox"_atom && type != "ListBox"_atom)
            return true;
        // Stays true for a field that the form lacks or has as another type, and after an error:
        // none of these shows that the codes stand for other items.
        bool isSame = true;
        tryHost([&] { // a damaged one says nothing
            CPDField* const there = FindFieldByName(fields, list->getFullName());
            isSame = !there || there->getType() != type
                || !HaveOtherCodes(ReadListItems(*there), ReadListItems(*list));
        });
        return isSame;
    });
    return hasOthers && !changesLists(form);
}

// Another choice may have brought the items, such as the towns of a country. The document's fields
// have them as they were when it was saved.
static void putStoredItems(PDDoc answer, XFAFormModelImpl& model, FormLists& lists)
{
    CPDFieldTree* const fields = GetAllFields(answer, true);
    if (!fields)
        return;
    const XFAFormNodes nodes{model};
    fields->forEachField(true, [&](CPDField* list) {
        const Atom type = list->getType();
        if (type != "ComboBox"_atom && type != "ListBox"_atom)
            return true;
        tryHost([&] { // a damaged one says nothing
            const XFANode node = nodes.find(list->getFullName().toText().utf8());
            XFANodeImpl* const data = node ? GetXFABoundData(node.get()) : nullptr;
            ListItems items = ReadAnsweredItems(*list);
            // Without bound data there is no column for the items, and without stored items the
            // ones read from the live form stay.
            if (!data || items.empty())
                return;
            // The key is the column of the data and not the name of the field, as in the lists
            // that these items replace.
            const std::string column
                = WithoutXFARoot(std::string{data->getSOMExpression().view()}, ColumnNames::ofData);
            lists.items[std::u16string{CAS::Text::fromUTF8(column).units()}] = std::move(items);
        });
        return true;
    });
}

std::optional<FormLists> ReadScriptedLists(PDDoc answer)
{
    if (!HasXFAForm(answer) || !changesLists(answer))
        return std::nullopt;
    std::optional<FormLists> lists;
    // Both settings have to be in force before the file is opened. The document lives inside the
    // block below and is closed before end takes them back, in reverse order and after an error,
    // too.
    ESHFT.beginAnswerOfStranger();
    ESHFT.setForNobody(true);
    const AtEnd end{[] {
        ESHFT.setForNobody(false);
        ESHFT.endAnswerOfStranger();
    }};
    StopErrors([&] {
        const InputDocument again{GetPathOfDocument(answer)};
        OpenReturnedForm(again.form());
        const piDocumentContext* const live = FindDocumentContext(again.form(), true);
        XFAFormModelImpl* const model = live ? GetXFAFormModel(live->getAppModel()) : nullptr;
        if (!model)
            return;
        // The live form's lists come first and the stored ones are laid over them, so the document
        // wins where its field has items.
        lists = ReadFormLists(*model);
        putStoredItems(answer, *model, *lists);
    });
    return lists;
}

bool ChangesLists(const FormScripts& scripts)
{
    // Finds setItems and insertItemAt alike, but also a variable called "myItems": a needless true
    // is possible. The case of the letters counts.
    const auto names
        = [](const std::u16string& script) { return script.find(u"Item") != script.npos; };
    return names(scripts.atOpening)
        || std::ranges::any_of(
            scripts.ofDocument, [&](const auto& script) { return names(script.second); })
        || std::ranges::any_of(scripts.ofFields,
            [&](const auto& own) { return std::ranges::any_of(own.second, names); });
}
