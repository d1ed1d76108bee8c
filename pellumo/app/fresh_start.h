#pragma once

#include "pellumo/app/commands.h"
#include "pellumo/app/refusal.h"

#include <cstddef>
#include <exception>
#include <string>
#include <vector>

// A word that takes all memory or time may leave a form that can't be trusted, or saved, any more.
// What came before it isn't lost: the program starts anew, does that again, and goes on behind that
// word. Nothing is written for it, and nothing is sent twice.

namespace pellumo {

// What the program is called for.
struct Request {
    std::string file;
    std::vector<Command> commands;
    std::vector<std::string> options;
    std::size_t redone = 0; // the first ones, which were done and told before
    int starts = 0; // before this one
    int bytes = -1; // a descriptor of the file's, where that has gone since it was opened
};

// A word has passed a limit of memory or time, or the form says nothing any more.
struct LimitPassed : Refusal {
    using Refusal::Refusal;
};

// Returns where the file is: a copy takes the place of one that has gone. It has to stay as it is,
// or go, for that.
std::string beginOpening(const Request& request);
// Until the next call it can be started anew, and not with null: once files have been saved.
void workOn(const Request* request);
void beginWord(const Command& command); // those in a dialog are inside the one that has opened it
bool endWord(); // true for that one
// Whether the words go on although this one has failed. Behind one that was left out it may have
// needed that, and is left out, too. So is one that only reads, where something waits to be saved.
bool leavesOut(const std::exception_ptr& failure);

// Without the word that runs, or has run last. Returns where that makes no sense: nothing was
// entered before, nothing would be saved, or the file isn't what it was. From any thread.
void startAnew(const std::string& reason);

// A message for the person once this file is there, also from a process after this one.
void tellOnceWritten(const std::string& file, const std::string& message);
void noteWritten(const std::string& file);

// Of the process before this one, what it has left to do.
void takeOver(Request& request, int file);
// Ends the silence in which it does again what was told before.
void speakAgain();

}
