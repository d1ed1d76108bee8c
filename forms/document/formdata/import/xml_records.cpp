/*
 * Finds the single records in an XML file that holds several, and lets the person choose one.
 * ListXMLRecords knows collections by the comment in front of each record; ListXMLAnswers goes on
 * to look for repeated records inside XFA data. ChooseXMLRecord uses the first of these, shows a
 * table of the records when there are several, and saves the chosen one to a temporary file of its
 * own.
 */
#include "forms/document/formdata/import/xml_records.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/xml/child_elements.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/fields/dialogs/dialogs.h"
#include "forms/util/strings/engine_strings.h"
#include "forms/xfa/data/nodes/data_xml.h"
#include "forms/xfa/dom/names/namespaces.h"

#include <algorithm>

namespace {

using Row = std::vector<FormString>;

struct Records {
    std::vector<xqElement> data;
    std::vector<Row> rows; // behind one with the headings
};

// A row starts with the record's name alone. Values and headings are added later, and only if
// there is something to choose from.
Records listRecords(const xqElementImpl* root)
{
    Records records;
    for (XMLRecord& record : ListXMLRecords(root)) {
        records.data.push_back(std::move(record.data));
        records.rows.push_back({NewFormStringFromXQString(record.name)});
    }
    return records;
}

// What stands in the form's first fields helps to tell one from another.
void addValues(Records& records)
{
    constexpr std::size_t enough = 8;
    std::vector<xqAtom> names;
    // Gathers up to eight different names of elements with visible text. Later records fill up
    // what the first ones leave open, so an empty first record doesn't leave the table bare.
    for (const xqElement& record : records.data)
        for (const xqNodeImpl* node = record.get(); node && names.size() < enough;
             node = node->getNextInTree(record.get()))
            if (node->isText()
                && node->getNodeValue().view().find_first_not_of(" \t\r\n")
                    != std::string_view::npos
                && std::ranges::find(names, node->getParentNode()->getNodeName()) == names.end())
                names.push_back(node->getParentNode()->getNodeName());
    // The first column holds the names of the records and has no heading.
    Row headings{FormString::plain("")};
    for (const xqAtom name : names)
        headings.push_back(NewFormStringFromXQString(name));
    for (std::size_t i = 0; i < records.data.size(); ++i)
        for (const xqAtom name : names) {
            // The first text found under that name is shown. A record without one gets an empty
            // cell, which keeps the columns in line.
            xqString value;
            for (const xqNodeImpl* node = records.data[i].get(); node && value.isEmpty();
                 node = node->getNextInTree(records.data[i].get()))
                if (node->isText() && node->getParentNode()->getNodeName() == name)
                    value = node->getNodeValue();
            records.rows[i].push_back(NewFormStringFromXQString(value));
        }
    // Must come last: until here row i belongs to record i, afterwards to record i - 1.
    records.rows.insert(records.rows.begin(), std::move(headings));
}

}

// A comment in front of each names the file that it comes from.
std::vector<XMLRecord> ListXMLRecords(const xqElementImpl* root)
{
    std::vector<XMLRecord> records;
    if (!root || root->getLocalName() != "Data"_xa || !root->getNamespaceURI().isEmpty())
        return records;
    const xqNodeImpl* name = nullptr;
    for (xqNodeImpl* node = root->getFirstChild(); node; node = node->getNextSibling()) {
        if (node->getNodeType() == XMLNodeType::comment)
            name = node;
        if (!node->isElement())
            continue;
        // One element without a comment of its own means that this is no such collection, so the
        // records found before it are dropped too.
        if (!name)
            return {};
        records.push_back({static_cast<xqElementImpl*>(node), name->getNodeValue()});
        // Each comment serves for one element; of several in a row the last one counts.
        name = nullptr;
    }
    return records;
}

std::vector<XMLRecord> ListXMLAnswers(const xqElementImpl* root)
{
    std::vector<XMLRecord> answers = ListXMLRecords(root);
    // Steps down from the package to `datasets` and on to `data`. The file may begin at any of
    // these, and other roots are turned away below.
    const xqElementImpl* data = root;
    if (data && data->getNamespaceURI().view() == XFANamespace::xdp)
        data = FirstChildElementNamed(data, "datasets"_xa);
    if (data && IsDataElement(*data, "datasets"_xa))
        data = FirstChildElementNamed(data, "data"_xa);
    if (!answers.empty() || !data || !IsDataElement(*data, "data"_xa))
        return answers;
    // A form may have other data beside its own, such as the items of its lists.
    const std::vector<xqElement> records = GetChildElements(data);
    // A single child is just the data of one form. Of several, a later one must share the name of
    // the first to show that they repeat; then all are listed, as "#1", "#2" and so on.
    if (records.size() > 1
        && std::ranges::any_of(records.begin() + 1, records.end(), [&](const xqElement& record) {
               return record->getLocalName() == records.front()->getLocalName()
                   && FirstChildElementNamed(record.get(), {});
           }))
        for (const xqElement& record : records)
            answers.push_back({record, xqString{"#" + std::to_string(answers.size() + 1)}});
    return answers;
}

std::optional<DataFile> ChooseXMLRecord(const CAS::Path& path)
{
    // Declared outside the block since it is needed again when the chosen record is saved.
    xqDocument document;
    Records records;
    try {
        xqStreamFile file(xqFileId::fromHostPath(path.fileSystem(), path.handle()), {});
        document = LoadXML(file, {.refusesReferences = true});
        records = listRecords(document->getDocumentElement());
    } catch (const xqException&) {
        // The import tells what is wrong with it.
    }
    // Also the way for a file that could not be read: it is passed on whole.
    if (records.data.empty())
        return ShareLastingFile(path);
    // Counted from 1, as row 0 of the table holds the headings: row 2 stands for data.at(1). A
    // single record is taken without asking.
    std::size_t chosen = 1;
    if (records.data.size() > 1) {
        addValues(records);
        const std::optional<std::size_t> row = RunImportTextDialog(records.rows);
        // Nothing was chosen, which the caller can tell from a file that is used as it is.
        if (!row)
            return std::nullopt;
        chosen = *row;
    }
    DataFile record = NewTempFile();
    SaveXMLToFile(*document, xqFileId::fromHostPath(record->fileSystem(), record->handle()),
        "UTF-8", records.data.at(chosen - 1).get(), {.format = xqXMLSaveOptions::Format::compact});
    return record;
}
