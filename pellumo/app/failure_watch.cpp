#include "pellumo/app/failure_watch.h"

#include "pellumo/api/layout_time.h"
#include "pellumo/app/answers.h"
#include "pellumo/app/fresh_start.h"
#include "pellumo/app/refusal.h"
#include "pellumo/core/errors.h"
#include "pellumo/script/console.h"
#include "pellumo/ui/terminal.h"

namespace pellumo {

std::string leaveNotGiven(const ui::Alert& question)
{
    return "the answer was not " + inQuotes(question.buttons.front());
}

std::optional<std::string> failedTransfer(const std::string& scriptError)
{
    for (const std::string method :
        {"submitForm", "mailForm", "mailDoc", "exportAsFDF", "exportAsXFDF", "exportAsText",
            "exportXFAData", "importAnFDF", "importAnXFDF", "importTextData", "importXFAData"})
        if (scriptError.starts_with("Error: Doc." + method + ":"))
            return "the script's " + method + " has failed";
    return std::nullopt;
}

std::optional<std::string> refusedRow(const std::string& scriptError)
{
    // What stands between these is a name and has no blanks, or else a script might say anything.
    for (const auto& [start, end] : std::initializer_list<std::pair<std::string, std::string>>{
             {"(The pages of a signed form stay as they are, and have no room for another \"",
                 "\". Nothing was changed.)"},
             {"(Somebody has signed in this \"",
                 "\", so it stays where it is. Nothing was changed.)"},
             {"(There may be no more of \"", "\" in this form.)"},
             {"(There may be no fewer of \"", "\" in this form.)"},
             {"(The form is locked here, so no \"", "\" can be added, moved or removed.)"}}) {
        const std::size_t at = scriptError.find(start), name = at + start.size();
        if (at != scriptError.npos && scriptError.ends_with(end)
            && scriptError.find(' ', name) >= scriptError.size() - end.size())
            return scriptError.substr(at + 1, scriptError.size() - at - 2);
    }
    return std::nullopt;
}

FailureWatch::FailureWatch()
    : usual_(std::exchange(
        ui::person().answerAlert, [this](const ui::Alert& alert) { return answer(alert); }))
    , formerObserver_(std::exchange(script::uncaughtErrorObserver(),
          [this](const std::string& error) { return noteScriptError(error); }))
{
}

FailureWatch::~FailureWatch()
{
    ui::person().answerAlert = usual_;
    script::uncaughtErrorObserver() = formerObserver_;
}

ui::AlertAnswer FailureWatch::answer(const ui::Alert& alert)
{
    constexpr std::int32_t warningIcon = 2, noteIcon = 3;
    if (alert.purpose == ui::Alert::ofScript)
        return usual_(alert);
    const bool isFailure = alert.buttons.size() < 2 && alert.icon != noteIcon;
    const bool isWarning = isFailure && alert.icon == warningIcon;
    if (isFailure && failure_ == onOneLine(alert.message) && isWarning == isWarning_)
        return {};
    if (isFailure && isWarning_ && !isWarning) // which weighs more
        tellAny();
    else if (failure_)
        return usual_(alert);
    if (isFailure) {
        failure_ = onOneLine(alert.message); // and is told as the reason
        isAlert_ = true;
        isWarning_ = isWarning;
        return {};
    }
    if (alert.purpose != ui::Alert::asksLeave)
        return usual_(alert);
    ui::Alert question = alert;
    question.purpose = ui::Alert::other; // for those further out, who would tell it, too
    const ui::AlertAnswer given = usual_(question);
    if (given.button != 1) {
        failure_ = leaveNotGiven(alert);
        isAlert_ = true;
    }
    return given;
}

bool FailureWatch::noteScriptError(const std::string& error)
{
    if (const std::optional<std::string> refusal = refusedRow(error)) {
        answer({.message = *refusal});
        return true;
    }
    if (!failure_)
        failure_ = failedTransfer(error);
    return false;
}

void FailureWatch::requireNone() const
{
    if (failure_
        && (*failure_ == messageOf(errOutOfMemory) || *failure_ == messageOf(errTakesTooLong)))
        throw LimitPassed{*failure_};
    if (failure_)
        throw Refusal{*failure_};
}

void FailureWatch::requireNoError() const
{
    isWarning_ ? tellAny() : requireNone();
}

void FailureWatch::tellAlert() const
{
    isAlert_ ? tellAny() : requireNone();
}

void FailureWatch::tellAny() const
{
    if (!failure_)
        return;
    ui::tellPerson(*failure_);
    wasWarned() = true;
}

}
