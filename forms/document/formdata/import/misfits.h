#pragma once

#include "forms/document/xfa_form/mirror/own_value.h"
#include "forms/fields/tree/asked_lists.h"
#include "forms/util/strings/form_string.h"
#include "pellumo/api/types.h"

#include <string>
#include <string_view>
#include <unordered_set>
#include <utility>
#include <vector>

class CPDField;

// Whoever has asked for data himself is also told when the form has no place for some of them.
enum class ImportedBy : bool { script, person };

// What its author has put where nobody can write, such as a price; empty for any other field.
FormString GetFixedValue(CPDField& field);
// Whether the data have another one there.
bool HasOtherFixedValue(CPDField& field, const FormString& given);

// Whether nobody has to hear that a field which data don't mention keeps what it begins with. Some
// programs leave out boxes without their tick: then one that is ticked may be a consent that nobody
// has given.
bool IsKnownToBegin(CPDField& field);

// What a form doesn't take of the data that come in.
class ImportMisfits {
public:
    // The field has refused the value, was too short for all of it, or is locked by a signature.
    void addRefused(CPDField& field, const FormString& value);
    void addRefused(XFAOwnValue value);
    // There is no field of that name for a value.
    void addLost(XFAOwnValue value) { lost_.push_back(std::move(value)); }
    // The field does something else from now on, such as sending the form to another address.
    void addAction(CPDField& field);
    void addOtherItems(CPDField& field);
    // The field is new or gone, hidden or shown, moved, or looks or is called otherwise.
    void addOtherLook(const FormString& name);
    void addDocumentScripts() { hasDocumentScripts_ = true; }
    // The value is read as the field writes them, and would be another one elsewhere. Nobody knows
    // which form it is from.
    void addUncertain(CPDField& field, const FormString& value);
    // What was chosen in a list of a form that isn't there. Another version of this one may have
    // meant other items by the same codes: that is told where the data come from such a version.
    void addCodes(CPDField& field, const std::vector<FormString>& codes);
    // Several items have this code, and the first of them is chosen.
    void addShared(CPDField& list, const std::vector<FormString>& codes);
    const std::vector<XFAOwnValue>& getShared() const { return shared_; }
    void addOtherItem(const CAS::Text& list, const std::u16string& shown);
    void setOtherVersion() { areOfOtherVersion_ = true; }
    // XML and text name no form. Viewers write all of its fields there, the empty ones, too: where
    // the data that have come in lack some of this form, or have others, they are of another
    // version.
    void compareFields(PDDoc document);
    void compareTexts(PDDoc document); // the same for FDF and XFDF that name none
    bool areOfOtherVersion() const { return areOfOtherVersion_; }
    // To be called before any value is set, with the names of all fields that get one. Data say
    // nothing of what is empty, so that an import over a filled form mixes two people's entries.
    void noteKept(PDDoc document, const std::vector<FormString>& givenNames);
    void addKept(CPDField& field); // one that the former doesn't find
    std::vector<XFAOwnValue> listKept() const;
    // To be called before the value is set: the field may be calculated again once all are.
    void addGiven(CPDField& field, const FormString& value);
    // The form keeps its own, which it has once all values are set, and which may be the same.
    void addTotal(CPDField& field, const FormString& value);

    // Names what was refused or left out, and what the form has calculated anew. Silent where
    // everything has found its place. The view may be null.
    void tell(ViewDoc view, ImportedBy by) const;
    // What the data have made of the form itself. A stranger's could lead money or answers
    // elsewhere, on a page that looks as before.
    void tellOfChanges(ViewDoc view) const;
    // Of the codes those that may stand for other items, once the form has calculated.
    std::vector<XFAOwnValue> listUncertainChoices() const;
    const std::vector<XFAOwnValue>& getUncertain() const { return uncertain_; }
    // What was refused, and what has no field; empty where there is nothing.
    CAS::Text describeLeftOut() const;
    bool lacksFields() const { return !lost_.empty(); } // the data are those of another form
    const std::vector<XFAOwnValue>& getLost() const { return lost_; }
    const std::vector<XFAOwnValue>& getRefused() const { return refused_; }
    std::size_t countAnswered() const; // fields that the data have filled in
    // For whoever finds another place for them.
    std::vector<XFAOwnValue> takeLost() { return std::exchange(lost_, {}); }

private:
    struct GivenTotal {
        PDDoc document;
        FormString field, value, before;
    };
    struct FixedValue {
        PDDoc document;
        FormString field, own, before;
    };
    struct HiddenField {
        PDDoc document;
        FormString field, before;
    };
    std::vector<GivenTotal> findRecalculated() const;
    std::vector<XFAOwnValue> listRecalculated() const;
    std::vector<XFAOwnValue> listOtherFixed() const;
    std::vector<XFAOwnValue> listOldPrices() const;
    std::vector<XFAOwnValue> listHidden() const;
    std::vector<XFAOwnValue> listFractions() const;
    std::vector<XFAOwnValue> listEmptied() const;
    CAS::Text describeRefused() const;
    void addChange(std::vector<CAS::Text>& changes, const FormString& name);
    CAS::Text describeLost() const;

    std::vector<XFAOwnValue> lost_, refused_, uncertain_, choices_, shared_;
    std::vector<CAS::Text> actions_, items_, looks_;
    std::unordered_set<std::string> changed_;
    bool hasDocumentScripts_ = false, areOfOtherVersion_ = false;
    std::vector<GivenTotal> totals_;
    const AskedLists asked_; // by the calculations after the import
    struct EnteredValue {
        PDDoc document;
        FormString field;
        CAS::Text value;
    };
    std::vector<EnteredValue> kept_;
    static bool isAnswered(const EnteredValue& each);
    std::vector<EnteredValue> given_, entered_; // fields of the data, and what was in them
    std::vector<HiddenField> hidden_; // that get a value, until a script shows them
    std::vector<FixedValue> fixed_; // that the form's author has put where nobody can write
};
