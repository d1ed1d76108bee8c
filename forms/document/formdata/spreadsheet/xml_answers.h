#pragma once

#include "forms/document/formdata/spreadsheet/input_files.h"

// The inputs that are XML, where the output is XML, too. They have there what a spreadsheet says of
// them: the totals that other programs have left out, and numbers and dates as their form has them.
class XMLAnswers {
public:
    // What there is to say of them goes into the reports, but for what can't be read.
    XMLAnswers(const std::vector<CAS::Path>& inputs, CollectedFiles& collected);
    // Data that a form says nothing of stay as they are.
    void complete(xqElementImpl& data, const std::string& rowKey) const;

private:
    const CollectedFiles& collected_;
    ExportRowTable sent_;
};

// Into the data of one form, where they have such values. Empty cells may empty them.
enum class EmptyCells : bool { areLeftOut, count };
void WriteCellsIntoXML(xqElementImpl& data, const ExportRow& cells, EmptyCells emptyCells);
