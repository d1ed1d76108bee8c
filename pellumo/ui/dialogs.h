#pragma once

#include "pellumo/api/types.h"
#include "pellumo/core/errors.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

// What the host asks of the person at the screen, and who answers.

namespace pellumo::ui {

struct Alert {
    std::string title;
    std::string message;
    std::int32_t icon = 0;
    std::vector<std::string> buttons; // those that are shown
    std::string checkBox; // its label; empty without one
    bool checked = false;
    // A script says what it likes. Leave is given with the first button.
    enum Purpose { other, ofScript, asksLeave } purpose = other;
    std::string subject = {}; // of a question about leave: the server, address or file
    bool isOfForm = false; // its scripts ask or tell, who may say anything
};

struct AlertAnswer {
    std::int32_t button = 1; // counted from 1 over those that are shown
    bool checked = false;
};

// Asks for a text.
struct Question {
    std::string title;
    std::string message;
    std::string proposal;
    bool isPassword = false;
    bool isOfForm = false; // as in an alert
};

struct FileDialog {
    std::string title;
    std::string folder; // where it starts
    std::string name;
    std::vector<std::string> extensions;
    bool toSave = false;
    bool severalFiles = false;
    bool forFolder = false;
};

struct Choice {
    std::string question;
    std::vector<std::string> options;
    bool several = false;
};

// Unless a function is replaced, alerts go to standard error and are closed with their last button,
// dialogs are cancelled, and web pages stay closed.
struct Person {
    std::function<AlertAnswer(const Alert&)> answerAlert;
    std::function<std::optional<std::string>(const Question&)> answerQuestion; // nothing cancels
    std::function<std::vector<std::string>(const FileDialog&)> chooseFiles; // none cancels
    std::function<bool(const std::string& url)> openURL; // false when it was not opened
    std::function<void(const std::string& word)> lookUp; // empty while he has no reference work
    std::function<std::vector<std::size_t>(const Choice&)> choose; // from 0; none cancels
    std::function<std::optional<std::string>(const std::string& question)> givePassword;
    // The user name and password that he has given for a server before it wants them.
    std::function<std::optional<std::pair<std::string, std::string>>(const std::string& server)>
        findLogin = [](const std::string&) { return std::nullopt; };
    // A modal dialog has opened; then he is asked to do one thing after the other in it, with
    // hands.h, until it ends or he answers false. Neither may throw.
    std::function<void()> beginDialog = [] {};
    std::function<bool()> workInDialog = [] { return false; };
    // In a menu that pops up; null closes it.
    std::function<MenuItem(Menu)> chooseInMenu = [](Menu) { return MenuItem{}; };

    Person();
};

// Who sits at the screen. The program and each test change this record.
Person& person();

// An alert with nothing but a message and a button to close it.
void showNote(const std::string& message);
void showRemark(const std::string& message); // on what has been done all the same

// The last thing whose progress was shown.
struct Progress {
    bool running = false;
    std::int32_t duration = 0;
    std::int32_t value = 0;
    std::string text;
};
const Progress& shownProgress();

// A note in the words that belong to the error.
void reportError(std::int32_t code);

// Runs what the person asked for. An error ends it and is reported.
template <class Work> void reportErrors(Work&& work)
{
    if (const std::int32_t code = catchError(std::forward<Work>(work)))
        reportError(code);
}

}
