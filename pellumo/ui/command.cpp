#include "pellumo/ui/command.h"

#include "pellumo/core/errors.h"

namespace pellumo::ui {

bool Command::Test::operator()(bool withoutTest) const
{
    if (!proc)
        return withoutTest;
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

std::string describeCommand(
    const std::string& name, const std::string& label, const Command& command, bool enabled)
{
    const std::string line = "[" + name + "] " + label;
    return (command.marked(false) ? "*" : "") + (enabled ? line : "(" + line + ")");
}

}
