/*
 * Runs a command's tests and action from local copies, and matches or formats its name and label
 * as text.
 */
#include "pellumo/ui/command.h"

#include "pellumo/core/errors.h"

namespace pellumo::ui {

bool Command::Test::operator()(bool withoutTest) const
{
    if (!proc)
        return withoutTest;
    // Calls through a copy, as the test may change the command that holds it. If it throws, the
    // answer stays false.
    const Test test = *this;
    bool answer = false;
    catchError([&] { answer = test.proc(test.clientData); });
    return answer;
}

void Command::execute() const
{
    if (const Action now = action; now.proc)
        now.proc(now.clientData);
}

bool answersTo(std::string_view name, std::string_view label, std::string_view wanted)
{
    // So "Open" and "Open..." both find the label "Open...".
    if (label.ends_with("...") && !wanted.ends_with("..."))
        label.remove_suffix(3);
    return !wanted.empty() && (name == wanted || label == wanted);
}

std::string markLine(const std::string& line, bool marked, bool enabled)
{
    return (marked ? "*" : "") + (enabled ? line : "(" + line + ")");
}

std::string describeCommand(
    const std::string& name, const std::string& label, const Command& command, bool enabled)
{
    return markLine("[" + name + "] " + label, command.marked(false), enabled);
}

}
