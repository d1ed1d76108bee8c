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

// What the rows of data files say, as the form reads it that they name, or else the first one that
// has their fields. The first with all of these calculates what their senders' viewers have left
// out, as it does where the sender has sent the form itself.
void ReadDataRows(PDDoc form, CollectedFiles& collected, bool namedAlone = false);
