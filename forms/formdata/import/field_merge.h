#pragma once

#include "forms/formdata/data_encoding.h"

#include <vector>

class CPDField;

// What the `Fields` of an FDF do to the fields of a document.

// Entries may be shared, so that a small file can unfold to any number of them, with names of any
// length.
inline constexpr std::size_t maxFDFFieldVisits = 250'000;
inline constexpr std::size_t maxFDFNameBytes = std::size_t{64} << 20; // of all full names together

struct FDFFieldEntry {
    FormString fullName;
    CosObj dictionary;
    bool kidsAreValue; // the selection of a list box
};

class FieldMerge {
public:
    // Files that the data names start from the reference document, which may be null. The prefix
    // goes before every name.
    FieldMerge(PDDoc document, PDDoc reference, CosDoc data, FormString prefix = {});

    // Those without kids, in their order. Raises FormDataError::badFDF for one that is no
    // dictionary with a name, errBadForm for a loop or when a limit is passed.
    std::vector<FDFFieldEntry> listEntries(CosObj fields);
    // Entries for fields that the document doesn't have are skipped.
    void apply(const std::vector<FDFFieldEntry>& entries);

    bool removesAskForm = false; // from the entries that are applied

    bool isPlain() const { return isPlain_; } // nothing but values and flags was applied
    // [[name /key ...] ...] of what the data asks back; the null object for nothing.
    CosObj askFormList() const { return askFormList_; }

private:
    void listKids(
        CosObj kids, const FormString& parent, int level, std::vector<FDFFieldEntry>& entries);
    CPDField* findField(const FormString& fullName) const;
    void MergeFDFField(CPDField& field, const FDFFieldEntry& entry);
    void ApplyFDFFieldAttributes(CPDField& field, CosObj entry, Atom key, CosObj value);
    void applyActions(CPDField& field, CosObj triggers);
    void setAction(CPDField& field, Atom trigger, CosObj action, bool isIndirect);
    void noteAskForm(CPDField& field, CosObj keys);
    void ImportButtonIcons(CPDField& field, CosObj icons, bool areReferences);
    CosObj ResolveFDFPageReference(CosObj reference);
    void setValue(CPDField& field, CosObj given);
    CosObj importValue(CosObj value) const;
    CosObj DecodeFDFStringArray(CosObj array) const;

    const PDDoc document_;
    const PDDoc reference_;
    const CosDoc data_;
    const CosDoc objects_; // of the document
    const FormString prefix_;
    const DataEncoding encoding_;
    CosObj askFormList_;
    bool isPlain_ = true;
    std::size_t visits_ = 0;
    std::size_t nameBytes_ = 0;
};
