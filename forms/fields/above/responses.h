#pragma once

#include "forms/host/files/path.h"
#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

class BlankForm;

// The forms inside a file that gathers responses, which can be opened while that one is open;
// nothing for any other document. forms/document/workflow/ answers.
std::optional<std::vector<CAS::Path>> ListResponseFiles(PDDoc document);
// Of these, the ones with other fields than the form for which the file gathers them.
std::vector<CAS::Path> ListResponsesOfOtherForms(PDDoc document);

// A copy that holds such a document as it is on the screen gets what others have put into its own
// file meanwhile. False when there is nothing new.
bool TakeOverIntoCopy(PDDoc document, const CAS::Path& copy);

// Whether its sender has sent a later answer to the same form.
bool IsOutdatedResponse(PDDoc response);

// Gives a filled form the totals that its sender's viewer has left out, as a data set does when the
// form comes in; only the open document changes.
struct CompletedForm {
    CAS::Text note; // what to tell of totals that were replaced, if any
    // Totals that stay, by field, since the form has lost functions that their scripts call. It
    // calculates nothing any more.
    std::vector<std::pair<CAS::Text, CAS::Text>> withoutFunctions;
};
CompletedForm CompleteReturnedForm(PDDoc form);

// Brings an XFA form to life as its sender has left it, with what its scripts put into its lists.
void OpenReturnedForm(PDDoc form);

using CopyTotals = std::map<std::u16string, std::u16string>; // those that it lacks, by field

// A form that does that for its copies from which another program has taken what calculates: the
// scripts, or the XFA part.
class TotalsOfCopies {
public:
    explicit TotalsOfCopies(PDDoc form);
    ~TotalsOfCopies();
    static bool hasAnswers(PDDoc form); // of anybody, or only what its author has put there
    CAS::Text complete(PDDoc copy);
    CopyTotals calculate(PDDoc copy); // which stays as it is
    PDDoc form() const; // with the answers of that copy
    // Without any answers, or with those that `fillIn` puts into its fields.
    PDDoc openAnew(const std::function<void(PDDoc)>& fillIn = {});
    // With data of an XFA form, and what `fillIn` puts beside them. It has calculated anew.
    PDDoc openWith(const CAS::Path& data, const std::function<void(PDDoc)>& fillIn = {});

private:
    std::unique_ptr<BlankForm> blank_;
};

// The same for answers that a data file has brought into the open form, to the fields `given`.
struct CompletedTotals {
    std::vector<std::pair<CAS::Text, CAS::Text>> values; // that were missing or old, by field
    std::vector<std::pair<CAS::Text, CAS::Text>> defaults; // of the form, that count in these
    CAS::Text note;
    std::set<std::u16string> old; // those that the data have, but otherwise
};
CompletedTotals CompleteReturnedData(
    PDDoc form, const std::set<std::u16string>& given, const CAS::Text& file);
