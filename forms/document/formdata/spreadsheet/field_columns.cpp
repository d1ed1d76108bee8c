#include "forms/document/formdata/spreadsheet/field_columns.h"

#include "forms/document/formdata/spreadsheet/input_files.h"
#include "forms/document/xfa_form/mirror/form_nodes.h"
#include "forms/xfa/form/model/form_model.h"
#include "forms/xfa/form/nodes/data_binding.h"

#include <charconv>

namespace {

// "row[5]" for "row[3]" and 2
std::string laterRow(const std::string& row, std::uint32_t count)
{
    const std::size_t digits = row.rfind('[') + 1;
    std::uint32_t index = 0;
    std::from_chars(row.data() + digits, row.data() + row.size(), index);
    return row.substr(0, digits) + std::to_string(index + count) + "]";
}

}

void FieldColumns::learn(XFAFormModelImpl& form)
{
    const XFAFormNodes nodes{form};
    for (const std::vector<XFANode>* const list : {&nodes.getRows(), &nodes.getFields()})
        for (const XFANode& node : *list) {
            if (node->getTag() == XFATag::instanceManager)
                continue;
            XFANodeImpl* const data = GetXFABoundData(node.get());
            std::string column = data
                ? WithoutXFARoot(std::string{data->getSOMExpression().view()}, ColumnNames::ofData)
                : std::string{};
            const auto [known, isNew]
                = columns_.emplace(node->getSOMExpression(&form).view(), column);
            if (!isNew && known->second != column)
                known->second.clear();
        }
}

std::string FieldColumns::find(const std::string& field) const
{
    if (const auto known = columns_.find(field); known != columns_.end())
        return known->second.empty() ? field : known->second;
    // People add rows, which the forms that were read needn't have.
    for (std::size_t open = 0; (open = field.find('[', open)) != field.npos; ++open) {
        const std::size_t end = field.find(']', open) + 1;
        std::uint32_t index = 0;
        std::from_chars(field.data() + open + 1, field.data() + field.size(), index);
        if (end == 0 || index == 0 || columns_.contains(field.substr(0, end)))
            continue;
        const std::string first = field.substr(0, open) + "[0]";
        const auto row = columns_.find(first);
        if (row == columns_.end() || row->second.empty())
            return field;
        const std::string column = find(first + field.substr(end));
        return column.starts_with(row->second)
            ? laterRow(row->second, index) + column.substr(row->second.size())
            : field;
    }
    return field;
}

void NameAfterData(const std::string& rowKey, CollectedFiles& collected)
{
    if (collected.fieldColumns.isEmpty())
        return;
    const auto rename = [&](auto& cells) {
        for (auto former = std::exchange(cells, {}); !former.empty();) {
            auto cell = former.extract(former.begin());
            cell.key() = CAS::Text::fromUTF8(collected.fieldColumns.find(cell.key().utf8()));
            cells.insert(std::move(cell));
        }
    };
    rename(collected.rows[rowKey]);
    rename(collected.numbers.ofRows[rowKey]);
    collected.items.rename(rowKey, [&](const std::u16string& list) {
        CAS::Text column;
        column.setFromUnicode(list);
        return std::u16string{
            CAS::Text::fromUTF8(collected.fieldColumns.find(column.utf8())).units()};
    });
    for (const auto& [column, cell] : collected.rows[rowKey])
        collected.columns.add(column);
}

void DropUnusedColumns(CollectedFiles& collected)
{
    std::set<CAS::Text, TextOrder> used;
    for (const auto& [key, row] : collected.rows)
        for (const auto& [column, cell] : row)
            used.insert(column);
    for (const OrderedTextSet all = std::exchange(collected.columns, {});
         const CAS::Text& column : all.texts())
        if (used.contains(column))
            collected.columns.add(column);
}
