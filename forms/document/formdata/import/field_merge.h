#pragma once

#include "forms/document/formdata/data_encoding.h"
#include "forms/document/formdata/import/import_budget.h"
#include "forms/document/formdata/import/misfits.h"
#include "forms/fields/formats/meant_values.h"

#include <functional>
#include <optional>
#include <set>
#include <vector>

class CPDField;
class CTextField;
class FieldGuard;
class piDocumentContext;
class SourceForm;

// What the `Fields` of an FDF do to the fields of a document.

struct FDFFieldEntry {
    FormString fullName;
    CosObj dictionary;
    bool kidsAreValue; // the selection of a list box
};

// Sets a value that scripts see whole, and that is then cut to the length that the field takes.
// Whether something was cut off. So is all of it when `set` says that the field has refused it.
bool SetCutValue(CTextField& field, const std::function<bool()>& set);

// Whether it is the field's value, but for line breaks and blanks. True for rich text and paths of
// files.
bool HoldsFieldText(CPDField& field, const FormString& text);

class FieldMerge {
public:
    // Files that the data names start from the reference document, which may be null. What the
    // fields don't take goes to the misfits. The prefix goes before every name.
    FieldMerge(PDDoc document, PDDoc reference, CosDoc data, ImportBudget& budget,
        ImportMisfits& misfits, FormString prefix = {});

    // The fields without kids, in their order. Raises FormDataError::badFDF for one that is no
    // dictionary with a name, errBadForm for a loop, and what the budget raises.
    std::vector<FDFFieldEntry> listEntries(CosObj fields);
    // Those that an XFA form lacks, where its pages can be written anew with them.
    void makeRows(piDocumentContext& form, const std::vector<FDFFieldEntry>& entries) const;
    // Entries for fields that the document doesn't have are skipped.
    void apply(const std::vector<FDFFieldEntry>& entries);

    bool removesAskForm = false; // from the entries that are applied
    std::string origin; // of the data, when it is known
    const SourceForm* source = nullptr; // whose numbers and dates the data have

    bool isPlain() const { return isPlain_; } // nothing but values and flags was applied
    // [[name /key ...] ...] of what the data asks back; the null object for nothing.
    CosObj askFormList() const { return askFormList_; }

private:
    void listKids(
        CosObj kids, const FormString& parent, int level, std::vector<FDFFieldEntry>& entries);
    void addEntry(FDFFieldEntry entry, std::vector<FDFFieldEntry>& entries);
    void nameRowsApart(std::vector<FDFFieldEntry>& entries) const;
    CPDField* findField(const FormString& fullName) const;
    std::set<const FDFFieldEntry*> findOutdone(const std::vector<FDFFieldEntry>& entries);
    std::set<const FDFFieldEntry*> findGivenTwice(const std::vector<FDFFieldEntry>& entries);
    void noteKept(const std::vector<FDFFieldEntry>& entries);
    void applyAttributes(CPDField& field, const FDFFieldEntry& entry);
    void MergeFDFField(CPDField& field, const FDFFieldEntry& entry, bool tellsRefused);
    void ApplyFDFFieldAttributes(
        CPDField& field, const FieldGuard& guard, CosObj entry, Atom key, CosObj value);
    void applyActions(CPDField& field, CosObj triggers);
    void setAction(CPDField& field, Atom trigger, CosObj action, bool isIndirect);
    void noteAskForm(CPDField& field, CosObj keys);
    void ImportButtonIcons(
        CPDField& field, const FieldGuard& guard, CosObj icons, bool areReferences);
    CosObj ResolveFDFPageReference(CosObj reference);
    void noteLost(const FDFFieldEntry& entry);
    void setValue(
        CPDField& field, const FieldGuard& guard, CosObj given, bool isMarkup, bool tellsRefused);
    // Null where there is none. A row that people have added is read as the first.
    CPDField* findInSource(const CPDField& field) const;
    FormString readForField(CPDField& field, const FormString& text);
    FormString showItem(CPDField& field, CPDField& theirs, const FormString& code) const;
    void learnAmounts(const std::vector<FDFFieldEntry>& entries);
    void compareWithSource(const std::vector<FDFFieldEntry>& entries);
    std::optional<std::vector<FormString>> readChoices(
        CPDField& list, CosObj value, bool tellsRefused);
    CosObj importValue(CosObj value) const;
    CosObj DecodeFDFStringArray(CosObj array) const;

    const PDDoc document_;
    const PDDoc reference_;
    const CosDoc data_;
    const CosDoc objects_; // of the document
    ImportBudget& budget_;
    ImportMisfits& misfits_;
    const FormString prefix_;
    const DataEncoding encoding_;
    const bool takesAttributes_; // a form that may only be filled in takes values alone
    const bool isSigned_; // which looks at all fields
    CosObj askFormList_;
    AmountsOfData amounts_;
    bool isPlain_ = true;
    bool isSourceSure_ = false, readsCodesOfSource_ = false;
};
