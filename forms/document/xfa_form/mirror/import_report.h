#pragma once

#include "forms/document/xfa_form/mirror/own_value.h"
#include "forms/xfa/dom/node/node_ref.h"
#include "forms/xfa/form/calculation/replaced_values.h"

#include <map>
#include <set>
#include <string>
#include <unordered_set>
#include <vector>

class XFAFormModelImpl;
class XFANodeImpl;

// What the author of a form has put where nobody can write, such as a price. Empty for any other
// field, and for what is calculated.
xqString GetXFAFixedValue(XFANodeImpl& field);
// A text of which the field shows the beginning alone; empty for one that it shows as a whole.
xqString FindTooLongXFAText(XFANodeImpl& field);

// Tells the person what became of the data that he has imported into an XFA form, since the pages
// don't show all of it. Silent where all is well, and for other documents.
class XFAImportReport {
public:
    explicit XFAImportReport(PDDoc document); // before the import

    // No data can say anything of fields without a binding, which the import has made anew: they
    // have their values back. In rows, which may be those of others now, they stay empty.
    void keepUnbound() const;

    // Numbers, dates and items that stand in the data as their fields show them are what a person
    // would have typed or chosen.
    void readShownValues();

    // The values that are no numbers or dates, in fields for these, and those that have no box,
    // button or item stay as they are. So do texts that are too long for their fields, which is a
    // warning. What the form has no field for stays in its data. Fields of which the data say
    // nothing are as in a new form now, or gone with their rows, and calculated amounts that
    // somebody had corrected are calculated again. Entries that stay are named, too.
    void tell() const;
    // Whether the data have other prices, or the like, than the form: they may be of another
    // version.
    bool hasOtherFixed() const;
    // The fields for which the form has calculated something else than the data have there.
    std::unordered_set<const XFANodeImpl*> findOtherTotals() const;
    // Those of them that nobody could correct, so that another version has calculated them.
    std::vector<XFAReplacedValues::Value> findTotalsOfOtherVersion() const;
    // Of all that, those for which the form has no field.
    std::vector<XFAOwnValue> findUnused() const;
    bool hasOtherElements() const; // and not only attributes, which many programs add

private:
    PDDoc document_;
    XFAReplacedValues replaced_;
    struct FilledField {
        XFAOwnValue value; // by the name that the field has in the form
        XFAOwnValue shown; // to the person, who needs no password there
        std::string nameInAllRows;
        bool isInData;
    };
    // What the data had nothing for. They have given the other fields their values. An empty record
    // is to empty the form, but says nothing of what is in no data.
    std::vector<XFAOwnValue> findReplaced(XFAFormModelImpl& form,
        const std::unordered_set<const XFANodeImpl*>& given, bool isEmptying) const;
    std::vector<XFAOwnValue> findOtherFixed(XFAFormModelImpl& form) const;
    std::vector<XFAReplacedValues::Value> findMovedDays() const; // that nobody can set right

    std::vector<FilledField> filled_;
    // Entries of people that no data can replace, so that they stay beside those of others.
    std::vector<XFAOwnValue> findKept(XFAFormModelImpl& form) const;

    struct UnboundField {
        XFAOwnValue value; // by such a name
        bool isEntry; // and no value that the form keeps for itself
    };
    std::vector<UnboundField> unbound_;
    std::map<std::string, xqString> results_; // that the form had, by such names
    std::map<std::string, xqString> corrections_; // of them
    std::map<std::string, xqString> fixed_; // what stood in fields with a fixed value
    std::set<std::string> unusedNames_; // of data that the form had beside its fields
    std::vector<XFAOwnValue> uncertain_; // of the amounts in the data
    std::set<const XFANodeImpl*> prices_; // and whatever else follows from entries
    std::vector<XFANode> oldPrices_; // that don't fit those of the data
};

// Amounts that the form has calculated again.
void TellOfRecalculatedXFAValues(
    PDDoc document, const std::vector<XFAReplacedValues::Value>& replaced);

// What the data of an open form have beside its fields, and its scripts don't read.
std::vector<XFAOwnValue> FindUnusedXFAValues(PDDoc document);

// The expression of a field without the numbers of its rows.
std::string NameInAllXFARows(std::string expression);

// The values that an opened form has from another program and can't read, as on an import.
void TellOfUnreadXFAValues(PDDoc document);
// Those of them that stand in the place of numbers.
std::vector<XFAOwnValue> FindWordsForXFANumbers(PDDoc document);
