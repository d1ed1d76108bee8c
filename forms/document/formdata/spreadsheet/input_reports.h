#pragma once

#include "forms/host/values/text.h"
#include "pellumo/api/types.h"

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <vector>

class EngineAlertsHeld;
struct DataRow;
struct XFAOwnValue;

// By which messages name a row: the file, and of a text with several answers also its line.
CAS::Text GetRowName(const std::string& key);
CAS::Text GetInputName(PDDoc form);
// From now on, files that share their name with others of these are called by their folder as well:
// people send a form back as they have got it.
void NoteInputNames(const std::vector<CAS::Path>& inputs);
CAS::Text ListNames(const std::set<std::u16string>& fields);

// What a person must know of the files that were read. He is told at the end and of all at once:
// nobody looks at hundreds of files one by one.
class InputReports {
public:
    void add(const CAS::Text& message);
    // Nothing has gone wrong. What differs in the name of the file alone is said once for all
    // files.
    void addNote(const CAS::Text& message, const CAS::Text& file = {}, std::size_t mostNamed = 3);
    void addFailure(const CAS::Text& file, std::int32_t error);
    // What the engine has found wrong meanwhile, if anything.
    void addDamage(const CAS::Text& file, const EngineAlertsHeld& damage);
    // What a table doesn't show of a form that is still as its file has it: what whoever opens it
    // would hear of its signatures, what people have written on its pages and no field has, and
    // what other places of a field say. The blank form may be null.
    void addFormDoubts(const CAS::Text& file, PDDoc form, PDDoc blank = nullptr);
    // What its row may lack: all answers of a print of the form, those of further people, or those
    // in a piece of the file that was lost.
    void addFileDoubts(const CAS::Text& file, PDDoc form);
    // The totals of a file as they were sent, and why they stay or not: "OldTotals" were replaced,
    // and of "OtherForm" no form is sure to calculate them.
    // Of these, nobody has read what numbers and dates mean.
    void addMissingForm(const char* message, const CAS::Text& file);
    // The same if the document is a copy that another program has left without its XFA form.
    void addLostForm(const CAS::Text& file, PDDoc copy);
    void addTotals(
        const char* message, const CAS::Text& file, const std::vector<XFAOwnValue>& totals);
    // Those of an answer from another version of the form, which the form that is here calculates
    // otherwise. Of many such answers that is said once.
    void addOtherVersion(
        const CAS::Text& file, const std::string& version, const std::vector<XFAOwnValue>& totals);
    // Those that were calculated for data, by a form that may be another version than theirs. Of
    // many rows, too, that is said once.
    void addThisVersion(const CAS::Text& row, const std::vector<XFAOwnValue>& totals);
    // Radio buttons whose numbers may stand for other answers in some of the forms.
    void addOtherNumbers(const std::set<std::u16string>& buttons);
    // Fields whose dates may begin with the day or the month.
    void addScriptedDates(const std::set<std::u16string>& fields);
    void addDataRow(const DataRow& row);
    // How some of a file's values were read.
    void addValues(
        const char* message, const CAS::Text& file, const std::vector<XFAOwnValue>& values);
    // Nothing where the values are none.
    void addOwnValues(const CAS::Text& file, const std::vector<XFAOwnValue>& ownValues);
    void tell(void* owner = nullptr, bool isWarning = true) const;

private:
    void addSignatureDoubts(const CAS::Text& file, PDDoc form);

    std::u16string messages_, failures_, ownValues_; // a line for each file
    struct Note {
        std::u16string text;
        std::vector<CAS::Text> others; // files of which the same is to say
        std::size_t mostNamed; // of these
    };
    std::vector<Note> notes_;
    std::map<std::u16string, std::size_t> notesOfFiles_; // their places, by the text without a name
    std::map<std::set<std::u16string>, std::size_t> otherTotals_; // the same of these, by fields
    struct Answers { // of which the same is to say
        CAS::Text first, ofFirst; // and what there is to say of that alone
        std::set<std::u16string> fields; // of any
        std::int32_t count = 0;

        void add(
            const char* message, const CAS::Text& answer, const std::vector<XFAOwnValue>& totals);
        CAS::Text describe(const char* messageOfMany) const;
    };
    std::map<std::string, Answers> otherVersions_;
    Answers ofThisVersion_;
    std::set<std::u16string> otherNumbers_, scriptedDates_;
};
