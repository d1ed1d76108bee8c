#pragma once

#include "forms/document/formdata/spreadsheet/data_rows.h"
#include "forms/document/workflow/datasets/form_data.h"
#include "forms/document/workflow/datasets/form_file.h"
#include "forms/document/xfa_form/mirror/own_value.h"
#include "forms/host/values/text.h"
#include "forms/util/files/temp_files.h"

#include <list>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

class SourceForm;

struct FilledInData {
    CAS::Text
        leftOut; // what is said of values that the form can't hold, as a text that is too long
    // Where it has no field for some, the data are from another version of it. These are the totals
    // that they lack, which that one may calculate otherwise.
    std::set<CAS::Text, TextOrder> ownTotals;
    // Those are more than the values that have a field: the data are from a wholly different form.
    bool isOfOtherForm = false;
    bool isWhole = true; // an XFA form keeps in its data what it has no field for
    std::vector<XFAOwnValue> shared; // choices of which data have a code that several items share
    std::vector<XFAOwnValue> uncertain; // amounts that may be meant otherwise than they were read
    std::vector<XFAOwnValue> begun; // with which the form begins, and the data don't mention
};

// Answers that may mean something else in the form from which data have come.
struct UncertainAnswers {
    std::vector<XFAOwnValue> choices, values;
};

// The data set's form, with nothing but one person's answers.
class BlankForm {
public:
    explicit BlankForm(PDDoc dataSet);

    // Opened anew for each response, which would otherwise carry along traces of those before it.
    // It has the values that were sent: dates that fill themselves in would be those of today.
    // With `hasOldTotals`, an XFA form calculates its own again; others do when they are added.
    // What is undecided stays as it was written.
    FilledInData fillIn(
        const CAS::Path& data, bool hasOldTotals, const std::vector<XFAOwnValue>& undecided = {});
    // Nobody has found the form of these data, for which `source` has looked. They may be of
    // another version, and are so if that is known.
    UncertainAnswers findUncertain(
        const CAS::Path& data, const SourceForm& source, bool areOfOtherVersion);
    // With what the fields of the same form hold that somebody has sent, also in another language.
    // Answers with the values of rows that an XFA form has got while it was filled in: this one has
    // no place for them. Where people could write into it there, a field is open here, too, unless
    // its lock is kept. Of another version, or a copy that somebody has changed, this form may keep
    // the prices and other values of its author.
    enum class Kept { nothing, locks, authorValues };
    std::vector<XFAOwnValue> fillInAs(PDDoc sent, Kept kept = Kept::nothing);

    void open(); // anew, without the answers
    // What it calculates without any, and people without scripts send. The first call opens it
    // anew.
    const std::map<CAS::Text, CAS::Text, TextOrder>& getEmptyTotals();
    PDDoc get() const { return form_->get(); }

private:
    TempFilePath copy_;
    std::optional<FormFile> form_; // closed before its file goes
    std::optional<std::map<CAS::Text, CAS::Text, TextOrder>> emptyTotals_;
};

// Whether another program has left out the XFA part of an answer, and kept its fields.
bool HasLostXFA(PDDoc answer);

// The values of an answer, as its own form has them if another program has left that out. Null for
// the others.
DataValues ReadAnswer(PDDoc answer, PDDoc own);

// The forms that calculate for answers which have lost what does that.
class WholeForms {
public:
    explicit WholeForms(PDDoc dataSet)
        : dataSet_{dataSet}
    {
    }
    BlankForm& getOwn(); // of the data set
    // Of another version, for a copy without its XFA part or its scripts: an answer in the data set
    // may have it still, or a file beside that. Null where none is found, and where several plain
    // ones would calculate different totals.
    BlankForm* findOther(PDDoc copy);
    BlankForm* findPlain(PDDoc copy); // of these alone
    // The form of such a copy with its answers, until the next call. Null for any other answer.
    PDDoc openOther(PDDoc answer, bool isOfOtherForm);

private:
    struct Version {
        explicit Version(PDDoc answer);
        bool isFormOf(PDDoc copy); // also with rows that somebody has added

        BlankForm form;
        std::map<CAS::Text, CAS::Text, TextOrder> prices; // and what else nobody can fill in
    };

    BlankForm* findIn(const std::string& name, const CAS::Path& file, PDDoc copy);
    void listPlain();

    const PDDoc dataSet_;
    std::unique_ptr<BlankForm> own_;
    std::list<Version> others_;
    std::optional<std::list<Version>> plain_; // those of them that calculate, once asked for
    std::set<std::string> seen_; // answers and files that were asked for their form
    std::set<std::string> templates_; // of the others
};
