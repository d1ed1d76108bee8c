#pragma once

#include "forms/document/formdata/spreadsheet/input_reports.h"
#include "forms/document/workflow/datasets/blank_form.h"
#include "forms/document/workflow/datasets/corrected_answers.h"
#include "forms/document/workflow/datasets/form_data.h"
#include "forms/document/workflow/datasets/known_answers.h"
#include "forms/document/workflow/datasets/taken_files.h"
#include "forms/document/workflow/manager/workflow_info.h"
#include "forms/util/values/md5.h"
#include "forms/xfa/form/model/scoped.h"

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <unordered_map>
#include <vector>

class DocFormState;

enum class AddResult {
    added,
    known, // the response is there already
    refused, // for a reason that the person knows
};

struct AddedResponse {
    CAS::Text name; // the submission id; the form's own unless it is given
    std::optional<HostTimeRec> received; // when its file was saved, unless it is given
    // Of one that lies in the collection's folder. Nobody is told when it is known.
    std::optional<FolderFile> file;
    CAS::Text shownName; // in messages; the name of the form's file unless it is given
    bool isExport = false; // data that nobody has submitted
    bool lacksItsForm = false; // data that the data set's form has read, which may be a later one
    std::set<CAS::Text, TextOrder> ownTotals; // of data from another version (`FilledInData`)
    std::set<CAS::Text, TextOrder> undecided; // of data that several forms read, and named already
    // Of data from a wholly different form: by which others of that are known, also where people
    // have left other fields empty.
    std::set<std::u16string> otherForm;
    std::uint64_t size = 0; // of what has arrived; that of the form's file unless it is given
};

// What is calculated for an answer while this lives has the day on which it has arrived, or on
// which its file was saved.
class DayOfAnswer {
public:
    explicit DayOfAnswer(PDDoc form, const std::optional<HostTimeRec>& received = {});

private:
    const Scoped<std::int64_t> clock_;
};

// Adds responses to a data set. What comes of that outside of it waits until the data set is safe
// in its file: responses that nobody has saved are not counted, and their forms are offered again.
class ResponseCompiler {
public:
    // Compiles into an open data set.
    explicit ResponseCompiler(DocFormState& dataSet);

    // Puts a copy of the form into the data set, and fills its row.
    // One that is known but says something else now may come in beside the one that is there.
    // Raises errDecodesTooLarge for one that IsOutOfProportion.
    AddResult add(DocFormState& form, AddedResponse& response);
    // Whether the response file doesn't become too large to be worked with by one of that size.
    bool hasRoomFor(std::uint64_t size) const;
    // Whether it is or was the response of a file in the collection's folder.
    bool hasTaken(const FolderFile& file) const
    {
        return takenFiles_.find(file) != TakenFiles::State::isNew;
    }
    // A file in the collection's folder is the response of that id.
    void noteKnownFile(const FolderFile& file, const std::string& id)
    {
        files_.push_back({file, id});
    }
    // Whether the form is in the data set, or has left it.
    bool knows(DocFormState& form);
    // False when the data set had changes of the person's own before, with which saving stays up to
    // him, and the responses are counted when he does. Raises what keeps it from being saved.
    bool save();

    InputReports reports; // of the forms that were refused, and of those that were added

private:
    CAS::Text identify(DocFormState& form);
    static CAS::Text identifyByBytes(DocFormState& form);
    bool hasOwnId(const DocFormState& form);
    bool hasIdOfCopy(const DocFormState& form);
    bool hasIdOfSeveral(const DocFormState& form) const;
    void noteIdOfSeveral(const DocFormState& form);
    bool isOfBlankForm(const DocFormState& form, const CAS::Text& id);
    CAS::Text findSubmission(const DocFormState& form);
    Answer digestAnswer(DocFormState& form, const CAS::Text& name);
    enum class Comparison { whole, fieldsAlone };
    bool hasSameValues(
        DocFormState& form, const CAS::Text& name, Comparison comparison = Comparison::whole) const;
    bool hasFileOf(PDDoc form, const CAS::Text& name) const;
    bool hasOtherFields(
        const DocFormState& form, const std::set<CAS::Text, TextOrder>& names) const;
    bool isSameForm(const DocFormState& form, const std::set<CAS::Text, TextOrder>& names) const;
    // Answers of other forms that the person has taken in before, perhaps a week ago.
    bool hasAccepted(const std::set<std::u16string>& other) const;
    void noteAccepted(const std::set<std::u16string>& other);
    bool acceptsCollectionOf(const DocFormState& form);
    CAS::Text nameLaterFile(const AddedResponse& response) const;
    bool acceptsFieldsOf(DocFormState& form, const AddedResponse& response);
    void addMissingColumns();
    bool isOfFolder(const std::string& response) const; // by its id
    void noteFile(const AddedResponse& response, const std::string& id, bool isAdded = false);
    void noteTakenFiles(const std::vector<CAS::Text>& added);
    void saveDoubles();
    void countResponses();

    DocFormState& dataSet_;
    const PDDoc document_;
    const bool hadChanges_;
    std::unordered_map<Atom, Atom> columns_; // their subtypes, by key
    const std::set<std::string> removed_;
    const TakenFiles takenFiles_;
    std::uint64_t size_; // of the file, with what has come in since
    std::set<CAS::Text, TextOrder> fieldNames_;
    bool hasOtherFields_ = false; // the form that is being added
    std::map<std::string, std::string> blankIds_; // of forms that nobody has filled in, by workflow
    std::optional<std::string> knownNames_; // of all responses, a line each
    std::optional<KnownAnswers> knownAnswers_;
    CorrectedAnswers correctedAnswers_{document_};
    std::map<std::string, bool> otherCollections_; // whose answers he wants, by workflow
    // The same by fields, or by form; nothing where nobody has answered.
    std::map<std::set<std::u16string>, std::optional<bool>> otherForms_;
    std::optional<bool> addsEqualFiles_, addsRemoved_, addsCopies_, addsCorrected_,
        addsOtherValues_; // he says
    bool hasRefused_ = false; // an answer that the person may yet want
    int twins_ = 0; // answers that say the same as others
    WholeForms wholeForms_{document_};

    std::vector<RecordedResponse> counted_;
    struct NotedFile {
        FolderFile file;
        std::string response; // the id of the one that it is
        bool isAdded = false; // here and now
    };
    std::vector<NotedFile> files_;
    bool haveArrived_ = false; // they have come from a server
};

// Puts responses that are safe in the data set's file into the record of its workflow.
void CountSavedResponses(
    const DocFormState& dataSet, const std::vector<RecordedResponse>& responses);

// Whether a plain answer comes from another version of the form: of last year, in another language,
// or with a price that was mended after it went out. Its person has seen what that one calculates.
bool CalculatesByItself(PDDoc dataSet, PDDoc answer);
// Of such an answer, or one with an XFA form, that was corrected in the table: its scripts may have
// waited for that.
void TellOtherTotals(PDDoc dataSet, PDDoc response);

// A correction in the table, for a response that lacks its calculations: those of the data set's
// form, or of its own where another answer has that still, change what follows from it. False when
// that form refuses the value.
bool CorrectByForm(PDDoc dataSet, PDDoc response, const CAS::Text& name, const CAS::Text& typed);
// After a correction, for a signed answer with an XFA form: it keeps its own template, and maybe
// some of its totals, and its row has those that the data set's form calculates.
void UpdateSignedTotals(PDDoc dataSet, PDDoc response);

// What another program has put into the fields of an XFA form alone. To be called for the form as
// its file has it: when it comes to life, its fields are brought in step with its data, which take
// from them what they lack. Raises errFileTooLarge for one whose data no table could take.
void NoteOwnValues(PDDoc form, const CAS::Text& file, InputReports& reports);

// Whether the form's texts are far longer than a file of that size, its own for 0, tells of. The
// table has them as they are, and not packed as they came: everybody who opens it would wait for
// what a few kilobytes unfold to. Raises errDecodesTooLarge for lists like that.
bool IsOutOfProportion(PDDoc form, std::uint64_t size = 0);

// By which a response is known again; that of its file where the form has none.
CAS::Text GetSubmissionId(const DocFormState& form);
// The same for a file whose identifier others have, too: its bytes tell it from these. Raises a
// host error where they can't be read.
CAS::Text GetIdWithBytes(const DocFormState& form);
CAS::Text AddDigest(CAS::Text id, const MD5Digest& digest);
// A form that was added is offered no more. Its file changes with it, unless the person had changes
// of his own in it before.
void MarkAsAdded(DocFormState& form, bool hadChanges);

// "A very long name of a fo....pdf"
CAS::Text GetShortName(PDDoc form);
