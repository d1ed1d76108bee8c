#pragma once

#include "forms/document/xfa_form/mirror/own_value.h"
#include "forms/document/xfa_form/packets/cos_document.h"
#include "forms/xfa/security/pki/host_pki.h"

#include <optional>
#include <string_view>
#include <unordered_set>
#include <vector>

class CPDField;
class XFADataModelImpl;
class XFAFormModelImpl;

// The fields of the document that hold something else than the form's data say, and what that is.
// Another program, which knows fields alone, has filled them in; when the form is opened, the data
// count. Passwords are left out, and so are calculated fields, unless people may correct them: what
// has been typed there since the form was saved fills a gap, since no data can say that somebody
// did. The form is merged, and no script has run.
//
// A field without a value says nothing: many fill in the data alone. Only while these are as the
// form was saved with, somebody has emptied it.
//
// What somebody has signed like that fills a gap, too. Behind his signature, others may have
// written something else: that comes after it in the list.
//
// A row that has been filled in where the data have none is made: the form's other fields may count
// it.
//
// Of the fields that a signature locks (`locked`), calculated ones are among them, too. Fields that
// are bound to no data have their values in the document alone, once the data are other ones than
// the form was saved with.
enum class XFAUnboundFields : bool { leftOut, included };
std::vector<XFAOwnValue> FindXFAOwnValues(PDDoc document, XFAFormModelImpl& form,
    XFAUnboundFields unbound = XFAUnboundFields::leftOut,
    const std::unordered_set<const XFANodeImpl*>& locked = {});

// A total that has come with entries that give way was made of these, and gives way with them.
void LeaveOutXFATotalsOfOthers(std::vector<XFAOwnValue>& values);

// Those on a page that the layout has made just now, also of fields that are bound to no data.
std::vector<XFAOwnValue> FindXFAOwnValuesOnPage(PDDoc document, XFAFormModelImpl& form,
    XFANodeImpl& pageArea, const std::unordered_set<const XFANodeImpl*>& locked);

// The document's field says what the form does, in whatever notation, or nothing.
bool SaysXFAValue(CPDField& field, XFANodeImpl& node);
bool SaysXFAText(XFANodeImpl& node, const xqString& text); // so does the form of that text

// Another program has written into the data, letter for letter, what somebody has typed into the
// document's field. Nothing where it has none.
std::optional<bool> IsXFADataTypedElsewhere(
    PDDoc document, XFAFormModelImpl& form, XFANodeImpl& node);
// People may put something else in the place of what the form calculates there.
bool MayCorrectXFAResult(XFANodeImpl& node);
// So it has with such a result, since the form was saved.
bool IsXFAResultCorrectedElsewhere(PDDoc document, XFAFormModelImpl& form, XFANodeImpl& node);
// What somebody has typed into the document's field of such a result, in a program that calculates
// nothing; empty where nobody has.
xqString FindXFAResultTypedElsewhere(PDDoc document, XFAFormModelImpl& form, XFANodeImpl& node);

// The data have another one than the form was saved with, and the document's field hasn't.
bool IsXFAResultChangedInData(PDDoc document, XFAFormModelImpl& form, XFANodeImpl& node);

// False also where no field of the document tells it.
bool IsXFADataAsSaved(PDDoc document, XFAFormModelImpl& form, XFANodeImpl& node);

// The template's field of that name, or null; the numbers in it are those of rows.
XFANodeImpl* FindXFADesign(XFAFormModelImpl& form, std::string_view name);

// There may be several of the subform that it stands in, or of one around that.
bool IsInXFARow(XFANodeImpl& field);
bool IsOnXFAPageArea(const XFANodeImpl& node); // and on each page that is made of that

// The XFA form of a PDF file, for those who read many and open none: no script runs, nothing that
// the form refers to is read, and nothing is written.
class XFAStoredValues : public piCosDocument {
public:
    // Raises what keeps the form from being read.
    explicit XFAStoredValues(PDDoc document);

    XFADataModelImpl* getData() const; // as the file has them; null when there are none
    // From now on, the form's nodes are bound to their data, and those that had none have got some.
    // Null for a form that can't be merged without its scripts.
    XFAFormModelImpl* merge();

    // FindXFAOwnValues, on its pages too, without totals of others.
    std::vector<XFAOwnValue> findOwnValues();
    bool wereFilledInElsewhere(); // by a program that may have run none of the form's scripts
    bool hasAnswers(); // in a field that people see and may fill in

private:
    void resetModels() override;
    void makePages(XFAFormModelImpl& form);

    const PDDoc document_;
    piXFAPellumoPKI digests_;
    bool hadReferences_ = false, isMerged_ = false, hasPages_ = false;
};
