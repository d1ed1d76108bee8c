#pragma once

#include "forms/document/formdata/spreadsheet/data_rows.h"
#include "forms/document/formdata/spreadsheet/input_document.h"
#include "forms/document/formdata/spreadsheet/item_texts.h"
#include "forms/document/formdata/spreadsheet/typed_cells.h"
#include "forms/document/xfa_form/mirror/own_value.h"

#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

struct CollectedFiles;

// Who fills in a field without a format writes numbers and dates as he likes. A form that has one
// there reads them, as it does the data of others: one in the same language, if there is any.
class OtherFormats {
public:
    void addRow(
        const std::string& key, const OrderedTextSet& ownDates, const DrawnMarks& drawn = {});
    void add(InputDocument form); // stays open if it reads what no other one does
    // That can be opened. A response file has to stay open as long as its answers do.
    void addAll(const std::vector<CAS::Path>& forms);
    // One that is open. It is opened once more if no other one has its formats.
    void add(PDDoc form, const CAS::Path& path);
    void addResponseFile(InputDocument file);
    // What two of them read otherwise stays as it was written, and is told.
    void read(CollectedFiles& collected) const;
    // Answers with what stays, by row.
    std::map<std::string, std::vector<XFAOwnValue>> read(
        ExportRowTable& rows, CollectedNumbers& numbers, const ListsOfRows& lists) const;
    // The same in a document that is only open to be exported. Answers with what stays.
    std::vector<XFAOwnValue> writeInto(PDDoc form, const FormLists& own) const;

private:
    struct Form {
        FormLists words; // without any items
        std::set<std::string> fields; // all of them
        std::map<std::string, std::string> dates; // by column
        std::map<std::string, NumberColumn> numbers;
        bool isEmpty() const { return dates.empty() && numbers.empty(); }
        auto operator<=>(const Form&) const = default;
    };
    struct Row {
        OrderedTextSet dates; // that its own form has read
        DrawnMarks drawn;
    };
    class Readers;

    static Form readForm(PDDoc document);
    void addShared(const std::shared_ptr<InputDocument>& input);

    std::vector<std::shared_ptr<InputDocument>> responseFiles_;
    std::map<Form, std::shared_ptr<InputDocument>> forms_;
    std::map<std::string, Row> rows_;
};
