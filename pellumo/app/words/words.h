#pragma once

#include <functional>
#include <span>
#include <string>
#include <string_view>

// All that a person can tell the program to do with a document. Each subject has a file here.

namespace pellumo {

class FormUser;

using Arguments = std::span<const std::string>;

struct Word {
    std::string_view name;
    std::string_view arguments; // their names for the help, a blank between two; or "[ROW...]"
    std::string_view help;
    // Gets as many arguments as are named. Throws Refusal, or a host error.
    void (*run)(FormUser& user, Arguments arguments);
    bool besideDialogs = false; // may be said while a modal dialog is open

    std::size_t argumentCount() const;
    bool takesRows() const { return arguments.ends_with("...]"); } // all numbers that follow
};

struct WordSubject {
    std::string_view title;
    std::span<const Word> words;
};

extern const WordSubject readingWords;
extern const WordSubject fillingWords;
extern const WordSubject editingWords;
extern const WordSubject keyboardWords;
extern const WordSubject dialogWords;
extern const WordSubject authoringWords;
extern const WordSubject scriptWords;
extern const WordSubject formDataWords;
extern const WordSubject preferenceWords;
extern const WordSubject savingWords;
extern const WordSubject dataSetWords;

const Word* findWord(std::string_view name); // null when there is none

// Does something in menus, dialogs or the layout. What is refused there, or ends in an error alert,
// is a Refusal.
void actOnScreen(const std::function<void()>& action);

// What --help prints.
std::string usage();

}
