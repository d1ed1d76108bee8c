/*
 * Turns the first record of an XFA data model into a row of quoted cells, and keeps the order of
 * the columns that such rows share. CollectDataModelRow has a RowCollector walk the record and
 * gather its cells in document order; only takeRow settles their column names, since it must first
 * know whether repeated names disagree. Names lose the root of the data or of the form, so that
 * columns can be matched by the path that remains. Two collectors read the order of fields from a
 * plain PDF or from an XFA form into an OrderedTextSet. Cells stay quoted while they are in a row,
 * so code that compares them needs QuoteCell, and code that wants their text needs TextOfCell. The
 * remaining functions adapt indexed names and split lists of choices.
 */
#include "forms/document/formdata/spreadsheet/data_rows.h"

#include "forms/document/datafiles/xfdf/xfdf.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/fields/base/field.h"
#include "forms/fields/kinds/check_box/state_names.h"
#include "forms/fields/tree/field_tree.h"
#include "forms/host/tables/atoms.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/util/strings/numbers.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/nodes/data_group.h"
#include "forms/xfa/data/nodes/data_value.h"
#include "forms/xfa/dom/kinds/xhtml_text.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/form_excl_group.h"
#include "forms/xfa/form/nodes/form_field.h"
#include "pellumo/api/pd_model.h"

#include <functional>
#include <set>
#include <unordered_set>

namespace {

// Both roots end in a dot, so that what remains of a name starts with its first own part:
// "xfa[0].datasets[0].data[0].a[0].b[0]" becomes "a[0].b[0]".
constexpr std::string_view dataRoot = "xfa[0].datasets[0].data[0].";
constexpr std::string_view formRoot = "xfa[0].form[0].";

// Gathers the values of one record.
class RowCollector {
public:
    RowCollector(OrderedTextSet& columns, ColumnNames names, OrderedTextSet* attributes)
        : columns_{columns}
        , attributes_{attributes}
        , names_{names}
    {
    }

    // What lies deeper than any field can is no column.
    void collectChildren(XFANodeImpl& group, const std::string& prefix, std::size_t level)
    {
        // The record itself is level 0, and each data group below it adds one, which also bounds
        // the recursion through CollectNodeValues.
        if (level >= maxFieldLevels)
            return;
        for (XFANodeImpl* child : group.children())
            if (child->getXMLElement())
                CollectNodeValues(*child, prefix, level);
            else
                collectAttribute(*child);
    }

    // Fields of one name are one field. Where they say different things, each has a column of its
    // own, as a form names them.
    ExportRow takeRow()
    {
        ExportRow row;
        // This is decided for the whole record: one name with two different answers makes the
        // repeats of every name get columns of their own, also where they agree.
        const bool areApart = haveSeveralAnswers();
        std::map<CAS::Text, int, TextOrder> counts;
        for (auto& [name, cell, columns] : cells_) {
            CAS::Text column = name;
            // The first cell keeps the plain name and repeats count from 2: "name", "name_2",
            // "name_3". The loop goes on while a column is taken, so a field that is really called
            // "name_2" isn't overwritten if it came earlier.
            for (int& count = counts[name]; areApart && row.contains(column);)
                column = CAS::Text::fromUTF8(name.utf8() + FormatString("_%d", ++count + 1));
            // Columns are registered here and not in addCell, as the final name is known only now.
            // Each cell brings the set it belongs to, that of the values or that of the
            // attributes.
            columns->add(column);
            // When repeats aren't kept apart, they meet in one cell, and a blank one gives way to
            // a later answer: "" and then "Ann" leaves "Ann".
            const auto [known, isNew] = row.emplace(column, cell);
            if (!isNew && isBlank(known->second))
                known->second = cell;
        }
        return row;
    }

private:
    static bool isBlank(const CAS::Text& cell)
    {
        // Cells are compared as they are stored, with their quotes. An unchecked box, "Off",
        // counts as no answer.
        return cell.units() == QuoteCell(u"") || cell.units() == QuoteCell(u"Off");
    }

    bool haveSeveralAnswers() const
    {
        // Holds the first answer of each column, to which later ones are compared. Blanks are
        // passed over, so "Ann", "" and "Ann" agree, while "Ann" and "Bob" don't.
        std::map<CAS::Text, CAS::Text, TextOrder> answers;
        return std::ranges::any_of(cells_, [&](const Cell& cell) {
            return !isBlank(cell.value)
                && answers.emplace(cell.column, cell.value).first->second.compare(cell.value) != 0;
        });
    }

    void CollectNodeValues(XFANodeImpl& node, const std::string& prefix, std::size_t level)
    {
        const std::string name = withoutRoot(nameOf(node, prefix));
        auto* value = castObject<XFADataValueImpl>(&node);
        // A group that belongs to a list field is read as one value, but only when columns are
        // named after the form. Other groups are descended into, and add no cell themselves.
        if (!value && !(names_ == ColumnNames::ofForm && isOfField(node))) {
            if (node.getTag() == XFATag::dataGroup)
                collectChildren(node, name, level + 1);
            return;
        }
        const CAS::Text text
            = value ? NewASTextFromXQString(GetPlainText(*value)) : joinChoices(node);
        addCell(name, text, columns_);
        // A form may show the same data in several fields, such as a name at the head of each page.
        const auto* const data = dynamic_cast<XFADataNodeImpl*>(&node);
        if (names_ == ColumnNames::ofForm && data)
            for (XFANodeImpl* const field : data->formNodes)
                addCell(withoutRoot(std::string{field->getSOMExpression().view()}), text, columns_);
        // Children without an XML element of their own are attributes. Those of a value are
        // collected here, and those of a group in collectChildren.
        for (XFANodeImpl* child : node.children())
            if (!child->getXMLElement())
                collectAttribute(*child);
    }

    void collectAttribute(XFANodeImpl& node)
    {
        auto* value = castObject<XFADataValueImpl>(&node);
        if (!value || !value->isMetadata())
            return;
        const bool isOfForm = names_ == ColumnNames::ofForm;
        // With names of the form, an attribute counts only if a form node shows it, and is then an
        // ordinary column. With names of the data, it goes to the separate set, if the caller has
        // given one.
        if (isOfForm ? !value->formNodes.empty() : attributes_ != nullptr)
            addCell(withoutRoot(isOfForm ? nameOfFormNode(*value) : nameInData(node)),
                NewASTextFromXQString(value->getValue()), isOfForm ? columns_ : *attributes_);
    }

    std::string withoutRoot(std::string name) const
    {
        return WithoutXFARoot(std::move(name), names_);
    }

    void addCell(const std::string& name, const CAS::Text& value, OrderedTextSet& columns)
    {
        const CAS::Text column = CAS::Text::fromUTF8(name);
        CAS::Text cell;
        // Quoting happens once, on the way in. What reads cells_ later must expect quoted text.
        cell.setFromUnicode(QuoteValue(value));
        cells_.push_back({column, std::move(cell), &columns});
    }

    // A list in which several items can be chosen has a group, with a value for each.
    static bool isOfField(XFANodeImpl& node)
    {
        const auto* data = dynamic_cast<XFADataNodeImpl*>(&node);
        return data && node.getTag() == XFATag::dataGroup && !data->formNodes.empty()
            && dynamic_cast<XFAFormFieldImpl*>(data->formNodes.back());
    }

    static CAS::Text joinChoices(XFANodeImpl& group)
    {
        std::string choices;
        // Attributes of the group are no choices, so children without an element are skipped.
        // Values "1" and "3" become "1,3".
        for (XFANodeImpl* child : group.children())
            if (auto* value = castObject<XFADataValueImpl>(child); value && child->getXMLElement())
                (choices += choices.empty() ? "" : ",") += value->getValue().view();
        return CAS::Text::fromUTF8(choices);
    }

    std::string nameOf(XFANodeImpl& node, const std::string& prefix) const
    {
        // An element can carry its original name in an XFDF attribute. It comes before any other
        // name, and is put behind the prefix, which is the parent's name without its root.
        if (const xqAttrImpl* original
            = node.getXMLElement()->getAttributeNodeNS(GetXFDFNamespace(), "original"_xa))
            return (prefix.empty() ? "" : prefix + ".")
                + std::string{original->getNodeValue().view()};
        if (names_ == ColumnNames::ofData)
            return nameInData(node);
        const auto* data = dynamic_cast<XFADataNodeImpl*>(&node);
        if (data && !data->formNodes.empty())
            return nameOfFormNode(*data);
        // Another version of the form may have a field for it.
        return WithoutXFARoot(nameInData(node), ColumnNames::ofData);
    }

    static std::string nameInData(XFANodeImpl& node)
    {
        return std::string{node.getSOMExpression().view()};
    }

    static std::string nameOfFormNode(const XFADataNodeImpl& data)
    {
        // Where several form nodes show the data, the last one gives the name. Callers must have
        // checked that there is one, since back() of an empty list is undefined.
        return std::string{data.formNodes.back()->getSOMExpression().view()};
    }

    struct Cell {
        CAS::Text column, value;
        OrderedTextSet* columns;
    };
    std::vector<Cell> cells_;
    OrderedTextSet& columns_;
    // Null when attributes aren't wanted, which matters only for columns named after the data.
    OrderedTextSet* const attributes_;
    const ColumnNames names_;
};

// A member of an exclusion group has the data of its group. Null when there is none.
XFANodeImpl* dataOf(XFAFormFieldImpl& field)
{
    if (XFANodeImpl* own = field.getDataNode())
        return own;
    auto* group = dynamic_cast<XFAFormExclGroupImpl*>(field.getParent());
    return group ? group->getDataNode() : nullptr;
}

}

// The value of rich text has its paragraphs run together.
xqString GetPlainText(XFADataValueImpl& value)
{
    // A picture gives an empty text, so its column stays but its encoded content doesn't get into
    // the row.
    if (IsPicture(&value))
        return {};
    const xqString text = value.getValue();
    return value.isRichText() && !text.isEmpty()
        ? GetXHTMLPlainText(value.getXMLNode(), XHTMLSpaces::typed)
        : text;
}

bool IsPicture(const XFANodeImpl* data)
{
    const auto* const value = dynamic_cast<const XFADataValueImpl*>(data);
    return value && value->getContentType().view().starts_with("image/");
}

void OrderedTextSet::add(const CAS::Text& text)
{
    if (known_.insert(text).second)
        texts_.push_back(text);
}

// Adds the new texts of another order behind the text they follow there, if this set has it. With
// A, B, C here and X, B, D, E, C there, the result is A, B, D, E, C, X: D and E follow B, while X
// follows nothing known and goes to the end.
void OrderedTextSet::addInPlace(const OrderedTextSet& order)
{
    std::map<CAS::Text, std::vector<CAS::Text>, TextOrder> followers;
    std::vector<CAS::Text> others;
    const CAS::Text* known = nullptr;
    // A failed insertion means that the text was here before, and makes it the place for what
    // follows. This relies on the other set having each text once; a repeated new text would pass
    // for a known one that isn't in texts_.
    for (const CAS::Text& text : order.texts_)
        if (!known_.insert(text).second)
            known = &text;
        else
            (known ? followers[*known] : others).push_back(text);
    if (!followers.empty())
        for (const CAS::Text& text : std::exchange(texts_, {})) {
            texts_.push_back(text);
            if (const auto behind = followers.find(text); behind != followers.end())
                texts_.insert(texts_.end(), behind->second.begin(), behind->second.end());
        }
    texts_.insert(texts_.end(), others.begin(), others.end());
}

// Quotes inside are doubled and the whole is put in quotes, so that commas and line breaks can
// stay: a"b becomes "a""b".
std::u16string QuoteCell(std::u16string_view text)
{
    std::u16string cell = u"\"";
    for (const char16_t unit : text)
        cell.append(unit == u'"' ? 2 : 1, unit);
    return cell + u'"';
}

std::u16string QuoteValue(const CAS::Text& value)
{
    // The prefix is four written characters, a backslash and the digits 376, and not a single
    // byte. Such values go through ReadableState before they are quoted.
    return QuoteCell(value.units().starts_with(u"\\376")
            ? ReadableState(FormString::fromText(value.handle())).toText().units()
            : value.units());
}

std::u16string UnquoteCell(std::u16string_view cell)
{
    std::u16string text;
    // Leaves out the first and last unit, and takes one of each doubled quote: "a""b" gives a"b.
    // Writing the bound as i + 1 keeps an empty cell from underflowing, so it gives an empty text.
    for (std::size_t i = 1; i + 1 < cell.size(); ++i) {
        text += cell[i];
        i += cell[i] == u'"';
    }
    return text;
}

CAS::Text TextOfCell(const CAS::Text& cell)
{
    CAS::Text text;
    text.setFromUnicode(UnquoteCell(cell.units()));
    return text;
}

CAS::Text TextInRow(const ExportRow& row, const CAS::Text& column)
{
    const auto cell = row.find(column);
    // A missing column and an empty cell both give an empty text; callers that must tell them
    // apart have to look into the row.
    return cell == row.end() ? CAS::Text{} : TextOfCell(cell->second);
}

void CollectDataModelRow(XFADataModelImpl* dataModel, const std::string& rowKey,
    OrderedTextSet& columns, ExportRowTable& rows, ColumnNames names, OrderedTextSet* attributes)
{
    // Without a model or a record the table stays untouched. Otherwise only the first record is
    // read, and its row replaces what was under the key.
    if (!dataModel || !dataModel->getDataWindow().hasRecord(0))
        return;
    XFADataGroupImpl* record = dataModel->getDataWindow().getRecord(0);
    if (!record)
        return;
    RowCollector collector{columns, names, attributes};
    collector.collectChildren(*record, "", 0);
    rows[rowKey] = collector.takeRow();
}

std::string WithoutXFARoot(std::string expression, ColumnNames names)
{
    const std::string_view root = names == ColumnNames::ofData ? dataRoot : formRoot;
    return expression.starts_with(root) ? expression.substr(root.size()) : expression;
}

CAS::Text GetDataColumn(XFANodeImpl& data)
{
    return CAS::Text::fromUTF8(
        WithoutXFARoot(std::string{data.getSOMExpression().view()}, ColumnNames::ofData));
}

// Drops each index with its brackets: "a[0].b[12].c" becomes "a.b.c".
std::u16string WithoutIndices(std::u16string_view name)
{
    std::u16string path;
    for (std::size_t i = 0; i < name.size(); ++i)
        if (name[i] != u'[')
            path += name[i];
        else
            i = std::min(name.find(u']', i), name.size());
    return path;
}

// Sets every index to 0, so that the same field of different rows gets one name: "a[3].b[12]"
// becomes "a[0].b[0]". The 0 is written at the opening bracket, and the old digits are skipped up
// to the closing one.
CAS::Text InFirstRows(const CAS::Text& name)
{
    std::string first;
    bool isPlace = false;
    for (const char c : name.utf8()) {
        isPlace = isPlace && c != ']';
        if (!isPlace)
            first += c;
        if (c == '[') {
            first += '0';
            isPlace = true;
        }
    }
    return CAS::Text::fromUTF8(first);
}

std::string EscapeChoice(std::string choice)
{
    // Steps over both the backslash and the comma it marks; a smaller step would find the same
    // comma again without end. "a,b" becomes "a\,b".
    for (std::size_t at = 0; (at = choice.find(',', at)) != choice.npos; at += 2)
        choice.insert(at, 1, '\\');
    return choice;
}

std::vector<CAS::Text> SplitChoices(const CAS::Text& list)
{
    // Starts with one value, so an empty list gives one empty text and not none. "a\,b,c" gives
    // "a,b" and "c"; a backslash before anything else stays.
    std::vector<std::u16string> values(1);
    const std::u16string_view units = list.units();
    for (std::size_t i = 0; i < units.size(); ++i) {
        if (units.substr(i).starts_with(u"\\,"))
            values.back() += units[++i];
        else if (units[i] == u',')
            values.emplace_back();
        else
            values.back() += units[i];
    }
    std::vector<CAS::Text> texts(values.size());
    for (std::size_t i = 0; i < values.size(); ++i)
        texts[i].setFromUnicode(values[i]);
    return texts;
}

std::vector<CAS::Text> SplitItems(
    std::u16string_view list, const std::vector<std::u16string>& items)
{
    const auto isMarked
        = [](std::u16string_view text) { return text.find(u"\\,") != std::u16string_view::npos; };
    // Marked commas are taken as such only if no item contains a backslash and comma itself.
    // Otherwise the list is matched against the items as it stands.
    if (isMarked(list) && std::ranges::none_of(items, isMarked)) {
        CAS::Text marked;
        marked.setFromUnicode(list);
        return SplitChoices(marked);
    }
    constexpr std::u16string_view between = u",\r";
    const std::unordered_set<std::u16string_view> known{items.begin(), items.end()};
    // Longest first, so that an item with a comma wins over a shorter one that it begins with: of
    // the items "a" and "a,b", the list "a,b,c" yields "a,b" and then "c".
    std::set<std::size_t, std::greater<>> lengths;
    for (const std::u16string& item : items)
        lengths.insert(item.size());
    const auto lengthOfItem = [&](std::u16string_view rest) {
        // An item must end where the list does or at a separator, so "Mon" isn't found in
        // "Monday".
        const auto isItem = [&](std::size_t length) {
            return length <= rest.size()
                && (length == rest.size() || between.find(rest[length]) != between.npos)
                && known.contains(rest.substr(0, length));
        };
        const auto length = std::ranges::find_if(lengths, isItem);
        return length == lengths.end() ? 0 : *length;
    };
    std::vector<CAS::Text> choices;
    for (std::u16string_view rest = list;;) {
        std::size_t length = lengthOfItem(rest);
        // The space is dropped only if an item follows it. In front of an unknown text it stays,
        // as it may be part of what was written.
        if (length == 0 && !choices.empty() && rest.starts_with(u' ')) { // "Mon, Tue"
            length = lengthOfItem(rest.substr(1));
            rest.remove_prefix(length > 0);
        }
        // What is no item reaches to the next separator or the end, and is kept as a choice.
        if (length == 0)
            length = std::min(rest.find_first_of(between), rest.size());
        choices.emplace_back().setFromUnicode(rest.substr(0, length));
        if (length == rest.size())
            return choices;
        // The length is less than the rest here, so there is a separator to remove too. One at the
        // very end leaves an empty rest, which adds an empty choice.
        rest.remove_prefix(length + 1);
    }
}

void CollectZazoFormFieldOrder(PDDoc document, OrderedTextSet& fieldOrder, OrderedTextSet& leftOut)
{
    // The order is that of the pages and of the annotations on each. A field with several widgets
    // keeps the place of its first.
    for (std::int32_t index = 0, pages = PDModel.getPageCount(document); index < pages; ++index) {
        const HeldPage page = HeldPage::own(PDModel.acquirePage(document, index));
        for (std::int32_t i = 0, count = PDModel.getPageAnnotCount(page.get()); i < count; ++i) {
            const PDAnnot annotation = PDModel.getPageAnnot(page.get(), i);
            if (PDModel.getAnnotType(annotation) != "Widget"_atom)
                continue;
            // A damaged field raises an error, and must not cost the sound ones their columns.
            CPDField* field = nullptr;
            tryHost([&] { field = GetFieldFromAnnot(annotation, document); });
            if (!field)
                continue;
            // Data may hold passwords, which PDFs never do.
            const bool isLeftOut = field->getType() == "Button"_atom
                || field->getType() == "Barcode"_atom
                || (field->getType() == "Tx"_atom && (field->getFlags() & flagPassword));
            (isLeftOut ? leftOut : fieldOrder).add(field->getFullName().toText());
        }
    }
}

void CollectXFAFieldOrder(XFAFormModelImpl& form, OrderedTextSet& fieldOrder)
{
    const XFAFormNodes nodes{form};
    OrderedTextSet order; // the buttons of a group share one name
    for (const XFANode& node : nodes.getFields()) {
        auto* field = dynamic_cast<XFAFormFieldImpl*>(node.get());
        XFANodeImpl* data = field ? dataOf(*field) : nullptr;
        const xqString name = data ? data->getSOMExpression() : xqString{};
        // Fields without data have an empty name and fall out here, as do those whose data lie
        // outside the data root.
        if (name.view().starts_with(dataRoot))
            order.add(CAS::Text::fromUTF8(name.view().substr(dataRoot.size())));
    }
    fieldOrder.addInPlace(order);
}
