#pragma once

#include "pellumo/ui/dialogs.h"

#include <optional>
#include <string>

namespace pellumo {

// What the person is told who has not given the leave that this asks for.
std::string leaveNotGiven(const ui::Alert& question);

// What a script could not send, import or export; nothing for other errors. One that the script
// catches is its own affair: it may try another way.
std::optional<std::string> failedTransfer(const std::string& scriptError);

// The sentence with which a form refuses a row that a script adds or removes; nothing for other
// errors.
std::optional<std::string> refusedRow(const std::string& scriptError);

// While it lives it notes what tells the person that something has not been done: an error or a
// warning that no script has put up, a leave that he does not give, and a script that ends because
// it could not send, import or export form data.
class FailureWatch {
public:
    FailureWatch();
    ~FailureWatch();
    FailureWatch(const FailureWatch&) = delete;

    void requireNone() const; // throws the first as a Refusal
    void requireNoError() const; // a warning is told: the rest was done
    void tellAlert() const; // throws only what is none
    void tellAny() const; // and what follows can mend it; the program ends with 1 all the same

private:
    ui::AlertAnswer answer(const ui::Alert& alert);
    bool noteScriptError(const std::string& error); // true for one that is told as a failure

    std::function<ui::AlertAnswer(const ui::Alert&)> usual_;
    std::function<bool(const std::string&)> formerObserver_;
    std::optional<std::string> failure_;
    bool isAlert_ = false, isWarning_ = false;
};

}
