#include "pellumo/app/failure_watch.h"

#include "pellumo/app/answers.h"
#include "pellumo/app/refusal.h"
#include "pellumo/script/console.h"
#include "pellumo/ui/terminal.h"

namespace pellumo {

FailureWatch::FailureWatch()
    : usual_(std::exchange(
        ui::person().answerAlert, [this](const ui::Alert& alert) { return answer(alert); }))
    , formerObserver_(std::exchange(script::uncaughtErrorObserver(),
          [this](const std::string& error) { noteScriptError(error); }))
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
    const ui::AlertAnswer given = usual_(alert);
    if (alert.purpose == ui::Alert::asksLeave && given.button != 1)
        failure_ = "the answer was not " + inQuotes(alert.buttons.front());
    return given;
}

// An error that the script catches is its own affair: it may try another way.
void FailureWatch::noteScriptError(const std::string& error)
{
    for (const std::string method :
        {"submitForm", "mailForm", "mailDoc", "exportAsFDF", "exportAsXFDF", "exportAsText",
            "exportXFAData", "importAnFDF", "importAnXFDF", "importTextData", "importXFAData"})
        if (!failure_ && error.starts_with("Error: Doc." + method + ":"))
            failure_ = "the script's " + method + " has failed";
}

void FailureWatch::requireNone() const
{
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
