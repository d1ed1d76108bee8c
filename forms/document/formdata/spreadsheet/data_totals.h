#pragma once

#include "forms/document/formdata/spreadsheet/input_files.h"

// The fields of a plain form.
class FormColumns {
public:
    explicit FormColumns(PDDoc form);
    bool haveAllOf(const ExportRow& row) const;

private:
    OrderedTextSet fields_, leftOut_;
};

// The first form that has all fields of a row from a data file calculates what its sender's viewer
// has left out, as it does where the sender has sent the form itself.
void CompleteDataRows(PDDoc form, CollectedFiles& collected);
