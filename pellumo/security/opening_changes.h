#pragma once

#include "pellumo/api/types.h"

#include <cstdint>
#include <string>
#include <string_view>

namespace pellumo::security {

// What a form's scripts make of it by themselves as it opens: other amounts and texts, a new page,
// a text in white. Its signer may have seen the form in another program, on paper or the last time,
// so he is asked whether he wants to sign that.

// Before any script of a plain form runs. An XFA form is compared with its file as it is signed.
void watchOpening(PDDoc document);
// False when he doesn't.
bool agreesToOpeningChanges(PDDoc document, CosObj signedField);

// Notes before the form's scripts for printing run what it says. They may replace what somebody has
// entered, on paper or for good, and who signs it later may have read it on paper. In the end, he
// hears of that.
class PrintedForm {
public:
    explicit PrintedForm(ViewDoc view);
    ~PrintedForm();
    PrintedForm(const PrintedForm&) = delete;

    // Once they have run: which values they change or hide there. Their marks are no news.
    static void noteChangesOnPaper(PDDoc document);

private:
    ViewDoc view_;
    bool isWatched_;
};

// Whether a text that the form's scripts write says other amounts than before, and not only other
// numbers of pages and days. False where it had none.
bool hasOtherAmounts(std::string_view before, std::string_view now, std::int32_t pageCount);

// Asks the signer, who has just been told what.
bool agreesToSign(const std::string& changes);

}
