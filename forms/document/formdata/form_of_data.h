#pragma once

#include "forms/document/formdata/import/referenced_pdfs.h"
#include "forms/engine/xml/document.h"
#include "forms/fields/above/responses.h"

#include <optional>

// Numbers and dates in data are written as the form has them from which they come: the same order
// form in another language reads other ones in them. FDF and XFDF name it, other data don't.

struct FormIdentity {
    std::string id; // all copies of a form share it, and perhaps its translations
    std::string copy; // it changes whenever a copy is saved
    std::string file; // the name alone, since files are moved
    CAS::Text address; // where data say that it is
    std::string path; // of the file, and of that which is there
    std::string lists; // what their codes stand for, as a digest; empty where nobody says it
};
// Whoever makes this year's form of last year's keeps its identifier, and may number items anew.
// Empty without codes, and where scripts fill the lists.
std::string DigestLists(PDDoc form);
FormIdentity GetFormIdentity(PDDoc form);
FormIdentity GetIdentityOfNamedForm(CosObj fdf);
FormIdentity GetIdentityOfNamedForm(const xqDocumentImpl& xfdf);
FormIdentity GetIdentityOfFormInXDP(const CAS::Path& xdp); // which has a name alone

// 0 for another form, or where nobody knows. Of several, the one with the most is meant.
inline constexpr int sameIdentity = 3;
int CompareIdentities(const FormIdentity& named, const FormIdentity& form);
// Whether the data name another form: by its identifier, or by its file where they have none.
bool NameOtherForm(const FormIdentity& named, const FormIdentity& form);

// The form from which data have come, where that is another than the one that takes them. It is on
// the screen, or its file is where the data say.
class SourceForm {
public:
    SourceForm(const FormIdentity& named, const CAS::Path& dataFile, PDDoc target);

    PDDoc get() const { return form_; }
    bool isNamed() const { return isNamed_; } // by the data
    bool isKnown() const { return isKnown_; } // it may be the target itself
    // The data name yet another form, which isn't there.
    bool isOtherVersion() const { return isOtherVersion_; }
    bool isSameCopy() const { return isSameCopy_; } // the very file that the data name
    bool isTranslation() const { return isTranslation_; }

private:
    OwnedPDDoc opened_;
    std::optional<TotalsOfCopies> alive_;
    PDDoc form_ = nullptr;
    const bool isNamed_;
    bool isKnown_ = false, isSameCopy_ = false, isOtherVersion_ = false, isTranslation_ = false;
};
