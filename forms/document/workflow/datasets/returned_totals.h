#pragma once

#include "forms/document/scripts/events/calculations.h"
#include "forms/document/workflow/datasets/form_data.h"

class BlankForm;

// What a form calculates of the answers in it. Viewers without scripts leave it empty, or as it was
// before somebody has changed the answers.
struct ReturnedTotals {
    std::map<CAS::Text, CAS::Text, TextOrder>
        values; // those that were missing or old, by data name
    std::vector<XFAOwnValue> replaced; // what stood in their place
    UncalculatedValues left;
    std::vector<XFAOwnValue> ofRemovedRows; // answers: the form calculates that they aren't wanted
    std::vector<XFAOwnValue> ofAddedRows; // none was calculated, since these would not count
    std::vector<XFAOwnValue> ofOtherForm; // none was calculated, since they are of another one
    std::vector<XFAOwnValue> others; // that stay, since they may be of another version
    std::vector<XFAOwnValue> ofOtherVersion; // as that calculates them, and the data set's doesn't
    std::vector<XFAOwnValue> ofThisForm; // for an answer to another collection, without scripts
    std::vector<XFAOwnValue> ofThisVersion; // for an answer that may be of another one
    std::vector<XFAOwnValue> uncertain; // answers, which may come from a form in another language
    std::vector<XFAOwnValue> readTwoWays; // answers, too: amounts such as "1.250"
    std::vector<XFAOwnValue> byHand; // totals that stay, since people may write others there
    std::vector<XFAOwnValue> ofNothing; // so do these, of which the form makes 0 as it calculates
    // Totals that stay, since another program has left out functions that their scripts call.
    std::vector<XFAOwnValue> withoutFunctions;
    std::vector<XFAOwnValue> ofMissing; // amounts that stay, though they don't fit the others
    std::vector<XFAOwnValue> besideEntries; // amounts that stay: the form sets others for a choice
    FieldNames setByEntries; // fields beside the calculated ones that are among `values`
    FieldNames ofOwnItems; // that follow from a choice which the form doesn't offer
    std::map<CAS::Text, CAS::Text, TextOrder> defaults; // that count in `values`, and weren't sent
    bool areOfGiven = false; // calculated of something that the fields `given` hold
};
// Where an answer says that its form has calculated its totals, people may have written others into
// fields that are open to them. Into a locked one, only somebody who wants to deceive.
enum class SentTotals { mayBeOld, areCalculated };
// Puts them into an open document, too. Fields of XFA forms are left as they are. Data may hold
// some of a form's answers alone, those of the fields `given`: an amount that they say stays where
// they lack some of what it is calculated of.
ReturnedTotals CalculateReturnedTotals(
    PDDoc form, const FieldNames* given = nullptr, SentTotals sentTotals = SentTotals::mayBeOld);

// Fields beside the calculated ones that have what the form's scripts set for the entries.
FieldNames ListSetByEntries(PDDoc form);

bool IsSentOutFor(PDDoc dataSet, PDDoc answer); // for this collection, and no other
bool HasSameFields(PDDoc whole, PDDoc answer); // of plain forms
// Whether a plain form has other scripts than `whole`, or lists whose items stand for other values,
// which may be prices.
bool CalculatesOtherwise(PDDoc whole, PDDoc answer);
// Some viewers leave out what they don't know when they save: the scripts of a form, or its XFA
// part. `whole` is the same form with its calculations.
bool LacksCalculationsOf(PDDoc whole, PDDoc answer);
// Whether it calculates nothing, and has texts that nobody could fill in: so its form may have
// calculated them.
bool MayHaveLostCalculations(PDDoc answer);
// Scripts without the functions that they call would calculate wrong totals. Without its
// calculations, an answer is like others that have lost theirs.
void RemoveCalculations(PDDoc answer);
// What the answer has in fields that the whole form calculates.
std::vector<XFAOwnValue> ListSentTotals(PDDoc whole, PDDoc answer);
// Where the whole form isn't there: what is locked in fields that an XFA form has left behind.
std::vector<XFAOwnValue> ListTotalsOfLostXFA(PDDoc answer);
// What the whole form has calculated goes into the answer, but for what a signature locks. An
// answer that is `doubted` may be of another version, though it says that it was sent for this
// form.
enum class TotalsAre { put, told, doubted };
void TakeTotals(PDDoc whole, PDDoc answer, ReturnedTotals& totals, TotalsAre totalsAre);
// Amounts that an answer has, and not from the empty form, where the form calculates others. Its
// person has seen them: it may be of another version, with other prices.
std::vector<XFAOwnValue> ListOtherAmounts(const ReturnedTotals& totals, BlankForm& whole);
// Calculates there what such a form lacks, and puts it into the answer unless that is signed. An
// amount that its sender has seen gives way only where the form was sent out for the answer: else
// it may be one of another version, with other prices, and all stay.
ReturnedTotals CalculateTotalsIn(
    BlankForm& whole, PDDoc answer, TotalsAre totalsAre = TotalsAre::put);
// The same for an answer that says that it has its totals. Of the others, `byHand` gets those that
// the form calculates otherwise.
ReturnedTotals CheckSentTotals(BlankForm& whole, PDDoc answer);
// For an answer from another version of the form, whose own scripts calculate what it lacks. Only
// `ofOtherVersion` is asked of the whole form.
ReturnedTotals CalculateByOwnScripts(BlankForm& whole, PDDoc answer, SentTotals sentTotals);
// The totals of a plain answer that the whole form would calculate otherwise, with its own prices.
std::vector<XFAOwnValue> ListOtherTotals(BlankForm& whole, PDDoc answer);

// What a signed form calculates is in the table alone, since it stays as it was signed. Who reads
// the response gets that, too: it is put into the open document, which nobody saves.
void LoadWithTotalsOfTable(PDDoc response);
// The same for one that may be saved. An XFA form stays as its own scripts have it, and so does
// what a signature forbids to change: answers with what the table has there. What the person has
// just corrected in the table isn't read yet.
std::vector<XFAOwnValue> TakeFreeTotalsOfTable(PDDoc response, const CAS::Text& corrected = {});
// Whether the form calculates it. Where an answer has lost that, the data set's form tells.
bool IsTotalOf(PDDoc dataSet, const FieldAdaptor& field);
bool IsKeptAsSigned(const FieldAdaptor& field); // since a signature forbids to change it

bool IsCalculatedText(const FieldAdaptor& field); // of a plain form
// Whether they are one amount: a row has fewer digits than what a script has calculated. None is 0.
bool IsSameTotal(const CAS::Text& first, const CAS::Text& second);
