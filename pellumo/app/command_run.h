#pragma once

#include "pellumo/app/commands.h"

#include <atomic>
#include <exception>
#include <functional>
#include <span>

namespace pellumo {

// Whether words have done something that another one was to save, or is to. If the program fails
// then, that is lost, and whoever hears why has to hear that, too.
std::atomic<bool>& awaitsSaving();

// Runs commands one after the other. A modal dialog takes those that follow inside the command that
// opened it, and is cancelled when they run out or one fails. From its making on, a plug-in's fault
// with a dialog fails the run too.
class CommandRun {
public:
    explicit CommandRun(std::span<const Command> commands);
    ~CommandRun();
    CommandRun(const CommandRun&) = delete;
    CommandRun& operator=(const CommandRun&) = delete;

    void runAll(FormUser& user); // throws the first Refusal

private:
    bool runNext(FormUser& user);
    void answerDialog();
    void fail(std::exception_ptr failure);

    std::span<const Command> waiting_;
    const bool saves_;
    std::function<void(const std::string&)> formerListener_;
    std::exception_ptr failure_; // must not unwind through the plug-in that runs a dialog
};

}
