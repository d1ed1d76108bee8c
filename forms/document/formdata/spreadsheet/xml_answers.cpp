/*
 * Brings the XML data of forms up to what their rows say after other forms have read them. The
 * constructor collects the rows of the XML inputs, keeps a copy in sent_, and then has
 * ReadDataByOtherForms work on the rows in the shared CollectedFiles. Later, complete() compares
 * both states of a row and writes only the differing cells, through the same XMLCells that
 * WriteCellsIntoXML uses. As collected_ is a reference, the CollectedFiles must outlive the
 * XMLAnswers.
 */
#include "forms/document/formdata/spreadsheet/xml_answers.h"

#include "forms/document/xfa_form/fdf/field_data.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/engine/xml/document.h"
#include "forms/engine/xml/xml_name.h"
#include "forms/fields/actions/trigger_actions.h"
#include "forms/host/dialogkit/dialog_base.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/data/nodes/data_xml.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "pellumo/api/numeric_text.h"
#include "pellumo/api/xfa.h"

#include <charconv>

namespace {

// The element that has the name of the form's first subform, or "fields".
xqElementImpl* recordIn(xqElementImpl* element)
{
    // Each turn goes one level down, so the search may start at the XDP packet, at its datasets or
    // at the record itself. A missing level makes the element null and ends the loop.
    while (element)
        if (IsDataElement(*element, "datasets"_xa))
            element = FirstChildElementNamed(element, "data"_xa);
        else if (IsDataElement(*element, "data"_xa))
            element = FirstChildElementNamed(element, {});
        else if (element->getNamespaceURI().view() == XFANamespace::xdp)
            element = FirstChildElementNamed(element, "datasets"_xa);
        else
            return element;
    return nullptr;
}

// Gives at least one part, even for an empty name, so put() can erase the first one without a
// check.
std::vector<std::string> splitName(const std::string& column)
{
    std::vector<std::string> parts;
    for (std::size_t start = 0, end = 0; end != column.npos; start = end + 1) {
        end = column.find('.', start);
        parts.push_back(column.substr(start, end - start));
    }
    return parts;
}

// Writes into the data of one form.
class XMLCells {
public:
    explicit XMLCells(xqElementImpl& record)
        : record_{record}
        , isOfPlainForm_{record.getLocalName() == "fields"_xa}
    {
    }

    // Walks from the record to the element of the column and replaces its text. In XFA data,
    // "form1.row[1].price" loses "form1" and leads to the price in the second row. In a plain
    // form, each part of "address.city" is the name of a group or field.
    void put(const std::string& column, const xqString& value)
    {
        std::vector<std::string> parts = splitName(column);
        if (!isOfPlainForm_)
            parts.erase(parts.begin()); // the record itself
        xqElementImpl* element = &record_;
        for (std::size_t i = 0; i < parts.size() && element; ++i)
            element = isOfPlainForm_ && !parts[i].starts_with("value[") // one of several choices
                ? &findField(*element, parts[i], i + 1 < parts.size())
                : findData(*element, parts[i]);
        if (!element || element == &record_ || FirstChildElementNamed(element, {}))
            return; // several values, or formatted ones
        // The same number keeps the spelling that the XML has: 12.50 stays where the cell says
        // 12.5.
        const xqNodeImpl* const present = element->getFirstChild();
        const auto number = readNumericText(value.view()); // 12.5 and 12.50
        if (present && number && number == readNumericText(present->getNodeValue().view()))
            return;
        // The text may be spread over several nodes, so all of them go. There are no elements
        // among them, as those have led to the return above.
        while (xqNodeImpl* const text = element->getFirstChild())
            element->removeChild(text);
        element->appendChild(element->getOwnerDocument()->createTextNode(value));
    }

private:
    static xqElementImpl& append(xqElementImpl& parent, xqAtom name)
    {
        const xqElement element
            = parent.getOwnerDocument()->createElementNS(parent.getNamespaceURI(), name);
        parent.appendChild(element);
        return *element;
    }

    // Finds a field by its original name, if the element carries one, or else by the element's own
    // name. A missing one is made, so this never fails, unlike findData.
    xqElementImpl& findField(xqElementImpl& parent, const std::string& part, bool isGroup)
    {
        const xqAtom fieldName = InternAtom(xqString{part}),
                     transition = InternAtom(XFANamespace::xfdfTransition);
        for (const xqElement& child : GetChildElements(&parent)) {
            const xqAttrImpl* const original = child->getAttributeNodeNS(transition, "original"_xa);
            if ((original ? original->getValueAtom() : child->getLocalName()) == fieldName)
                return *child;
        }
        const xqAtom name = GetElementNameOfField(fieldName, isGroup);
        xqElementImpl& element = append(parent, name);
        // Where the field's name can't serve as the element's name, the attribute keeps it. The
        // search above looks there first, so a later column finds this element again instead of
        // adding another.
        if (name != fieldName) {
            record_.setAttribute("xmlns:xfdf"_xa, transition);
            element.setAttributeNS(transition, "xfdf:original"_xa, fieldName);
        }
        return element;
    }

    // "row[1]": the second one. Null where rows before it are missing.
    static xqElementImpl* findData(xqElementImpl& parent, const std::string& part)
    {
        const std::size_t bracket = part.find('[');
        std::size_t index = 0;
        // Without a bracket the index stays 0, so "row" and "row[0]" are the same element.
        if (bracket != part.npos)
            std::from_chars(part.data() + bracket + 1, part.data() + part.size(), index);
        const xqAtom name = InternAtom(xqString{part.substr(0, bracket)});
        if (!IsValidXMLName(name, false))
            return nullptr;
        const std::vector<xqElement> elements = GetChildElements(&parent, name);
        if (index < elements.size())
            return elements[index].get();
        // Where there is one row, row[1] is appended as the second, but row[2] gives null, and
        // put() then writes nothing.
        return index == elements.size() ? &append(parent, name) : nullptr;
    }

    xqElementImpl& record_;
    const bool isOfPlainForm_;
};

// Cells are kept in quotes, so an empty one is not an empty string but what QuoteCell makes of it.
bool isEmpty(const CAS::Text& cell)
{
    return cell.units() == QuoteCell(u"");
}

bool saysTheSame(const CAS::Text& cell, const CAS::Text& other)
{
    const auto number = readNumericText(TextOfCell(cell).utf8()); // 12.5 and 12.50
    return cell.compare(other) == 0
        || (number && number == readNumericText(TextOfCell(other).utf8()));
}

}

XMLAnswers::XMLAnswers(const std::vector<CAS::Path>& inputs, CollectedFiles& collected)
    : collected_{collected}
{
    for (const CAS::Path& input : inputs)
        if (GetInputKind(input) == InputKind::xml)
            CollectFileDataRow(input, collected);
    // sent_ stays empty then, so complete() finds no row to compare with and leaves the data
    // alone.
    if (collected.rows.empty())
        return;
    collected.reports = {}; // whoever writes them tells what is damaged
    // This copy has to come before the steps below that may change the rows, or complete() would
    // see no difference and write nothing.
    sent_ = collected.rows;
    for (const CAS::Path& input : inputs)
        if (GetInputKind(input) == InputKind::pdf)
            StopErrors([&] {
                const InputDocument form{input};
                if (XFA.isXFADocument(form.form()))
                    return;
                CollectZazoFormFieldOrder(form.form(), collected.fieldOrder, collected.leftOut);
            });
    ReadDataByOtherForms(collected);
    for (const DataRow& row : collected.dataRows)
        collected.reports.addDataRow(row);
}

void XMLAnswers::complete(xqElementImpl& data, const std::string& rowKey) const
{
    const auto now = collected_.rows.find(rowKey), before = sent_.find(rowKey);
    xqElementImpl* const record = recordIn(&data);
    if (!record || now == collected_.rows.end() || before == sent_.end())
        return;
    // One filled column that has gone is enough to leave the data untouched, as the columns that
    // replace it would add elements beside the old ones. Columns that were empty may go.
    const ExportRow& sent = before->second;
    // Those of fields alone may have the columns of an XFA form by now.
    for (const auto& [column, cell] : sent)
        if (!isEmpty(cell) && !now->second.contains(column))
            return;
    XMLCells cells{*record};
    for (const auto& [column, cell] : now->second) {
        // A new column is written only if it has a value. A known one is written if its content
        // has changed: 12.5 for 12.50 is passed over, but an empty cell in place of 12.50 empties
        // the element.
        const auto own = sent.find(column);
        if (own == sent.end() ? isEmpty(cell) : saysTheSame(own->second, cell))
            continue;
        cells.put(column.utf8(), xqString{TextOfCell(cell).utf8()});
    }
}

// There is no earlier row to compare with here, so put() alone decides whether a number is still
// the same. Empty cells that count may also add elements that are missing.
void WriteCellsIntoXML(xqElementImpl& data, const ExportRow& cells, EmptyCells emptyCells)
{
    xqElementImpl* const record = recordIn(&data);
    if (!record)
        return;
    XMLCells written{*record};
    for (const auto& [column, cell] : cells)
        if (!isEmpty(cell) || emptyCells == EmptyCells::count)
            written.put(column.utf8(), xqString{TextOfCell(cell).utf8()});
}
