#include "pellumo/app/command_run.h"

#include "pellumo/api/pd_model.h"
#include "pellumo/app/answers.h"
#include "pellumo/app/failure_watch.h"
#include "pellumo/app/form_user.h"
#include "pellumo/app/fresh_start.h"
#include "pellumo/app/notices.h"
#include "pellumo/model/model.h"
#include "pellumo/script/console.h"
#include "pellumo/script/limits.h"
#include "pellumo/ui/controls/window.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/ui/faults.h"
#include "pellumo/ui/hands.h"
#include "pellumo/ui/terminal.h"
#include "pellumo/view/accessibility.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <atomic>

namespace pellumo {

std::atomic<bool>& awaitsSaving()
{
    static std::atomic<bool> awaits{false};
    return awaits;
}

CommandRun::CommandRun(std::span<const Command> commands)
    : waiting_(commands)
    , saves_{std::ranges::any_of(
          commands, [](const Command& command) { return command.word->name == "save"; })}
{
    formerListener_ = std::exchange(ui::faultListener(),
        [this](const std::string& fault) { fail(std::make_exception_ptr(Refusal{fault})); });
}

CommandRun::~CommandRun()
{
    ui::faultListener() = formerListener_;
}

void CommandRun::fail(std::exception_ptr failure)
{
    if (!failure_)
        failure_ = std::move(failure);
}

bool CommandRun::runNext(FormUser& user)
{
    if (failure_ || waiting_.empty())
        return false;
    const Command& command = waiting_.front();
    // Nobody knew of this dialog who wrote the next word, such as a "save".
    if (user.isWaitingForAnswers() && ui::modalWindow() && !command.word->besideDialogs) {
        wasWarned() = true;
        return false;
    }
    waiting_ = waiting_.subspan(1);
    beginWord(command);
    try {
        if (const WindowRecord* dialog = ui::modalWindow(); dialog && !command.word->besideDialogs)
            throw Refusal{std::string{command.word->name} + ": the dialog "
                + inQuotes(ui::narrow(dialog->title)) + " is open"};
        user.run(command);
        const bool signsIt = command.word->name == "script" // which saves it, with all of that
            && !(model::getDocFlags(view::getPDFDocument(user.document())) & docModified);
        if (saves_ && command.word->name != "answer")
            awaitsSaving() = !signsIt;
    } catch (...) {
        fail(std::current_exception());
    }
    if (endWord() && failure_ && leavesOut(failure_))
        failure_ = nullptr;
    return true;
}

void CommandRun::answerDialog()
{
    try {
        if (!failure_ && !answers().empty())
            ui::refusingErrorAlerts([] { ui::fillInAndConfirm(answers()); });
        else if (waiting_.empty())
            tellNotice();
    } catch (const std::runtime_error& refused) {
        fail(std::make_exception_ptr(Refusal{std::string{"answer: "} + refused.what()}));
    }
}

void CommandRun::runAll(FormUser& user)
{
    const ui::Person former = ui::person();
    ui::person().beginDialog = [&] { answerDialog(); };
    // A dialog that the file brings up as it opens gets the words that are for dialogs, if any.
    ui::person().workInDialog = [&] {
        return !waiting_.empty() && waiting_.front().word->besideDialogs && runNext(user);
    };
    // A screen reader is there before he does anything. Who writes without a pointer may have one.
    if (std::ranges::any_of(waiting_, [](const Command& command) {
            const std::string_view word = command.word->name;
            return word == "accessible" || word == "write";
        }))
        view::startAssistiveTechnology();
    try {
        user.settle();
    } catch (...) {
        fail(std::current_exception());
    }
    // Whatever a word sets off may need a leave, or end in a script's error. Where a FailureWatch
    // is, it tells that itself.
    ui::person().answerAlert = [usual = ui::person().answerAlert](const ui::Alert& alert) {
        const ui::AlertAnswer given = usual(alert);
        if (alert.purpose == ui::Alert::asksLeave && given.button != 1) {
            const std::string reason = leaveNotGiven(alert);
            if (!script::isAnyRunning() || script::mayTell(reason.size())) // it may ask without end
                ui::tellPerson(reason);
            wasWarned() = true;
        }
        return given;
    };
    script::uncaughtErrorObserver() = [](const std::string& error) {
        const std::optional<std::string> refusal = refusedRow(error);
        if (refusal)
            ui::tellPerson(*refusal);
        wasWarned() |= refusal || failedTransfer(error);
        return refusal.has_value();
    };
    ui::person().workInDialog = [&] { return runNext(user); };
    while (runNext(user)) { }
    ui::person() = former;
    if (failure_)
        std::rethrow_exception(failure_);
}

}
