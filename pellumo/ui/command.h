#pragma once

#include "pellumo/api/pelu_view.h"

#include <string>

namespace pellumo::ui {

// What a menu item or a toolbar button does when it is chosen, and the tests that tell how it
// looks. An error that a test raises counts as "no".
struct Command {
    struct Action {
        ExecuteProc proc = nullptr;
        void* clientData = nullptr;
    };
    struct Test {
        TestProc proc = nullptr;
        void* clientData = nullptr;

        bool operator()(bool withoutTest) const;
    };

    Action action;
    Test enabled;
    Test marked;
    Test visible;

    bool isEnabled() const { return enabled(action.proc != nullptr); }

    // Runs the action. It may replace or remove itself meanwhile.
    void execute() const;
};

// Whether the person means this command: by its name, or its label with or without the dots.
bool answersTo(std::string_view name, std::string_view label, std::string_view wanted);

// With a "*" before it when marked, and in parentheses while disabled.
std::string markLine(const std::string& line, bool marked, bool enabled);

// "[name] label", marked.
std::string describeCommand(
    const std::string& name, const std::string& label, const Command& command, bool enabled);

}
