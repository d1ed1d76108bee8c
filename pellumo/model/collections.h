#pragma once

#include "pellumo/api/portfolios.h"

#include <functional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

// The table that a portfolio shows. What each routine does stands in pellumo/api/portfolios.h; here
// are comments only for what has no entry.

namespace pellumo::model {

void addCollectionField(
    CosObj collection, Atom key, std::int32_t order, Atom subtype, HostText label);
CosObj getCollectionSchema(CosObj collection);
bool getSchemaField(CosObj schema, SchemaField* field);
void setSchemaField(CosObj schema, const SchemaField* field);

bool getCollectionItemDate(PDFileSpec file, Atom column, HostTimeRec* date);
bool getCollectionItemNumber(PDFileSpec file, Atom column, double* number);
bool getCollectionItemText(PDFileSpec file, Atom column, HostText text);
void setCollectionItemDate(PDFileSpec file, Atom column, const HostTimeRec* date);
void setCollectionItemNumber(PDFileSpec file, Atom column, double number);
void setCollectionItemText(PDFileSpec file, Atom column, HostText text);

void removeDocCollection(PDDoc document);
void removeNameTree(PDDoc document, Atom name);

// As people see it.

struct PortfolioColumn {
    Atom key = Atom::none;
    std::string label;
    Atom subtype = Atom::none;
    std::int32_t order = 0;
    bool isEditable = false;
};
std::vector<PortfolioColumn> shownColumns(PDDoc portfolio); // in their order

struct PortfolioRow {
    std::string name; // the key among the embedded files, in UTF-8
    PDFileSpec file = nullptr;
};
// By the column after which the collection is sorted. Those that have nothing in it come first;
// they and those that are alike there are in the order of their names.
std::vector<PortfolioRow> portfolioRows(PDDoc portfolio);

// People may see other texts there than its cells have, or ones that stand for a number.
using ShownValue = std::function<std::variant<std::string, double>(const PortfolioRow&)>;
// Once, upwards: each row then keeps its place, whatever its cells become.
void sortPortfolio(PDDoc portfolio, Atom column, const ShownValue& shownValue = {});
// The same for a table that another program has sorted by a column.
void keepRowsInPlace(PDDoc portfolio);

std::string cellText(const PortfolioRow& row, const PortfolioColumn& column);
// As a person does it: plug-ins hear of it before and after, and may take it back. False for what
// the column doesn't hold.
bool editCell(const PortfolioRow& row, const PortfolioColumn& column, std::string_view text);

}
