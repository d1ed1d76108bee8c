#pragma once

#include "forms/document/xfa_form/loading/sent_answers.h"
#include "forms/document/xfa_form/locks/field_lock.h"
#include "forms/document/xfa_form/mirror/entered_values.h"
#include "forms/document/xfa_form/mirror/forbidden_changes.h"
#include "forms/document/xfa_form/mirror/own_value.h"
#include "forms/document/xfa_form/mirror/signed_looks.h"
#include "forms/engine/base/xq_string.h"

#include <functional>
#include <set>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

class XFAFormModelImpl;
class XFATypedElsewhere;
class piDocumentContext;
struct XFAGivenEntries;
struct XFASetByChoices;

// Brings the form of an open document to life: its packets become models, its data is merged into
// its template, and the document's fields show the result.
class XFAFormLoading {
public:
    explicit XFAFormLoading(piDocumentContext& form)
        : form_(form)
    {
    }

    // What the host has told of the document. The form loads once both have come, in any order.
    bool isDocumentOpen = false;
    bool isViewOpen = false; // or will be
    bool isDeferred = false;
    bool isViewAttached = false;

    // Does nothing while one of these is missing, or once it has loaded. False for a document that
    // turns out to have no usable form: its fields are all that it has then.
    bool load();
    // Anew from the models that are there: after the packets or the data were replaced. Not
    // `isInitial`, and what that changes counts as a change of the document.
    void postLoad(bool isInitial);

    // Builds the form of template and data, and brings the document's fields in step. Data that
    // can't be merged is left out of the form, but stays in the file.
    void mergeFormData(bool recalculatesAll);
    void followNewData(); // that has come in place of the former
    void followMerge(); // that a script or a server's answer has begun
    // Whatever was entered, many forms begin as usual once more: with other values there, or
    // without the part that it stands in. Once.
    void tellOfReplacedEntries(bool scriptsGoOn = false); // then it is asked for again
    bool isMergePending = false; // the data is another one
    bool wasLoadedOnce = false;
    bool isWatched = true; // else nobody looks at the form, and many may be loaded in a row
    // Somebody has sent the form, and it is read for his answers: its scripts don't change them.
    bool keepsAnswers = false;
    void keepSentAnswers(); // once more, after other scripts have run
    void replaceSentTotals() { sentAnswers_.areTotalsOld = true; } // no script has calculated them
    auto listReplacedTotals() const { return sentAnswers_.listReplacedTotals(); }
    // Such as the price of an item that was chosen in another program.
    bool isSetByEntries(const XFANodeImpl& field) const { return sentAnswers_.isReplaced(field); }
    auto listRemovedAnswers() const { return sentAnswers_.listRemoved(); }
    // What depends on the day isn't calculated there; those that lack an amount by that, or would
    // have another one. They are given once.
    std::vector<XFAOwnValue> takeValuesOfItsDay() { return std::exchange(valuesOfItsDay_, {}); }
    // Amounts in the data that can be read in two ways, until somebody is told.
    std::vector<XFAOwnValue> uncertainAmounts;
    // So are amounts that another program has written, and for which the form sets others by what
    // is chosen there.
    std::vector<XFAOwnValue> besideChoices;
    void noteBesideChoices(const std::vector<XFANode>& fields);
    // Sets what follows from the entries that data have just brought, or have replaced all with.
    XFASetByChoices followData(const XFAGivenEntries& given);
    XFASetByChoices followReplacedData();
    XFASetByChoices followFields(const std::set<const XFANodeImpl*>& given); // of a blank form
    bool wasModifiedByLoading = false; // which the document's own flag doesn't tell
    bool isImporting = false; // other data, in the place of the form's or into its fields
    bool isFollowingEntries = false; // of others, whom the scripts can tell nothing
    bool isRestoring = false; // a state that it has had, to which its fields have nothing to add
    // The file keeps its data until somebody has changed a value of the form.
    bool keepsStoredData = false;
    // What the form changes by itself, when it opens or is saved, is no such change.
    void forgetOwnChanges();
    void noticeChanges(); // since then, which scripts of buttons have made

    // While the form is merged, and its fields are open.
    bool isLockedMeanwhile(const XFANode& field) const
    {
        return lockedValues_.getNodes().contains(field.get());
    }

    void moveToFirstRecord();
    bool moveToNextRecord(); // false on the last one

private:
    void tellOfDamagedFields();
    bool openForm();
    void listenToPackets();
    void prepareMerge(XFAFormModelImpl& model);
    void setListening(XFAFormModelImpl& model, bool listens);
    bool mergeOrLeaveOut(XFAFormModelImpl& model); // false without its data
    void merge(XFAFormModelImpl& model);
    void keepCorrections(XFAFormModelImpl& model, const XFATypedElsewhere& typed);
    using FilledData = std::unordered_set<const XFANodeImpl*>;
    FilledData takeOwnValues(XFAFormModelImpl& model); // from the document's fields

    using OtherDates = std::unordered_map<const XFANodeImpl*, xqString>; // that others have entered
    static bool isInData(XFANodeImpl& field);
    void followChoices(XFAFormModelImpl& model, const XFATypedElsewhere& typed,
        const FilledData& taken, const OtherDates& dates);
    void drawWhatOthersLeft();
    void mergeWithoutData(XFAFormModelImpl& model);
    using SignedValues = std::vector<std::pair<XFANode, xqString>>;
    void watchSignedValues();
    SignedValues listSignedValues(XFAFormModelImpl& model) const;
    void noteChangesSinceSigning(const SignedValues& before);
    void recalculateMerged(XFAFormModelImpl& model, bool all, bool tests);
    void giveUp(bool hasFailed = true);
    bool keepsFromToday(XFANodeImpl& field, const xqString& result,
        const std::function<std::string()>& calculateAgain);
    void tellOfValuesGivenUp(); // to the form's data, when it was opened
    void tellRowsWithoutPlace();

    piDocumentContext& form_;
    std::vector<XFAOwnValue> valuesGivenUp_, keptBesideGivenUp_, corrections_,
        forbiddenCorrections_, resultsOfData_, oldResults_, filledSince_, valuesOfItsDay_,
        entriesWithoutRow_, signedOverData_, disputed_, setByChoices_;
    SignedValues signedValues_;
    std::vector<XFAEnteredValue> enteredValues_;
    XFASignedLooks signedLooks_;
    XFAChangesSinceSigned changesSinceSigned_;
    bool mayHaveCorrections_ = false; // that somebody has typed in a browser
    std::unordered_set<const XFANodeImpl*> datedResults_; // calculated with the present date
    bool areChangesInCopies_ = false; // what the form has changed as it was opened is saved with it
    XFALockedValues lockedValues_;
    XFASentAnswers sentAnswers_;
};

// Gives the models of a form what the plug-in knows of its output, unless it is laid out already.
void LoadXFADeviceConfiguration(piDocumentContext& form);
