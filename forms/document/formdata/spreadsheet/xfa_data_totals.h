#pragma once

#include "forms/document/formdata/form_of_data.h"

#include <vector>

class InputTotals;
struct CollectedFiles;
struct FormLists;
struct WholeForm;
struct XFADataForm;

// What viewers and other programs have left out of the data of XFA forms, or left as it was: the
// form that has such data calculates it, and reads what people have typed into FDF. Where several
// may be it and calculate otherwise, their totals stay, and are named.
void CompleteXFADataRows(CollectedFiles& collected);

// One that has the fields, items, prices and totals of some data.
struct FittingForm {
    const WholeForm& whole;
    const std::vector<FormIdentity>& files; // also of others that are like it
    const FormLists& lists;
    bool hasExactFields = false; // those of the data, and no others
};

// The XFA forms among some files.
class XFADataForms {
public:
    explicit XFADataForms(InputTotals& totals);
    ~XFADataForms();
    // Those from which the first XML that was collected may come.
    std::vector<FittingForm> find(CollectedFiles& collected);

private:
    std::vector<XFADataForm> forms_;
};
