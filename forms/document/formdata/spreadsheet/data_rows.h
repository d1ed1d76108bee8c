#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

#include <map>
#include <set>
#include <string>
#include <vector>

class XFADataModelImpl;
class XFADataValueImpl;
class XFAFormModelImpl;
class XFANodeImpl;
class xqString;

// The data of many forms as one table: a row for each, and a column for each named value.

struct TextOrder {
    bool operator()(const CAS::Text& first, const CAS::Text& second) const
    {
        return first.compare(second) < 0;
    }
};

// Texts in the order of their coming, each once.
class OrderedTextSet {
public:
    void add(const CAS::Text& text);
    // Each new one goes behind the known one that it follows in that order, or else to the end.
    void addInPlace(const OrderedTextSet& order);
    bool contains(const CAS::Text& text) const { return known_.contains(text); }
    const std::vector<CAS::Text>& texts() const { return texts_; }

private:
    std::vector<CAS::Text> texts_;
    std::set<CAS::Text, TextOrder> known_;
};

using ExportRow = std::map<CAS::Text, CAS::Text, TextOrder>; // by column; the values are quoted
using ExportRowTable = std::map<std::string, ExportRow>;

// Whether columns are named after the data, or after the form's objects that are bound to it.
enum class ColumnNames : bool { ofForm, ofData };

// Between double quotes, and with those inside doubled.
std::u16string QuoteCell(std::u16string_view text);
// The same for a value of data, where the octal codes in names by LaTeX are as people read them.
std::u16string QuoteValue(const CAS::Text& value);
std::u16string UnquoteCell(std::u16string_view cell);
CAS::Text TextOfCell(const CAS::Text& cell);
CAS::Text TextInRow(const ExportRow& row, const CAS::Text& column); // empty without a cell

// Of the data of a field; of rich text, as its writer sees it.
xqString GetPlainText(XFADataValueImpl& value);

// The current record becomes the row of that key. Without a model or a record nothing changes.
// Attributes have columns where a field is bound to them. For data of which nobody knows that yet,
// their names go into a set of their own, if there is one.
void CollectDataModelRow(XFADataModelImpl* dataModel, const std::string& rowKey,
    OrderedTextSet& columns, ExportRowTable& rows, ColumnNames names,
    OrderedTextSet* attributes = nullptr);

// Whether the data are those of a picture, which would fill a cell with tens of thousands of
// letters.
bool IsPicture(const XFANodeImpl* data);

// The name of a column, without the part of a node's expression that all share.
std::string WithoutXFARoot(std::string expression, ColumnNames names);

CAS::Text GetDataColumn(XFANodeImpl& data); // as columns are named after the data

// "row.price" for "row[1].price[0]"
std::u16string WithoutIndices(std::u16string_view name);
// "row[0].item[0]" for "row[2].item[0]": a form that nobody has filled in has no other rows.
CAS::Text InFirstRows(const CAS::Text& name);

// One of several choices, as it stands between commas.
std::string EscapeChoice(std::string choice);
// At each comma that has no backslash in front of it, which goes.
std::vector<CAS::Text> SplitChoices(const CAS::Text& list);
// The same where nothing marks those inside an item: the list's own items tell. Line ends may stand
// between them, too.
std::vector<CAS::Text> SplitItems(
    std::u16string_view list, const std::vector<std::u16string>& items);

// They append the names that the form's columns have, in the order of its pages or of its merged
// model. Push buttons and barcodes are no columns.
void CollectZazoFormFieldOrder(PDDoc document, OrderedTextSet& fieldOrder, OrderedTextSet& leftOut);
// A form that has more rows than those before it has them in their place.
void CollectXFAFieldOrder(XFAFormModelImpl& form, OrderedTextSet& fieldOrder);
