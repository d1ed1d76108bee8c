#pragma once

#include <deque>
#include <string>

namespace pellumo {

// What `answer` has lined up for the next questions and dialogs.
std::deque<std::string>& answers();

// Puts another one behind them. "Allow https://example.org" waits beside them, for the question
// about that server, file or address alone, and "https://ann:secret@example.org" for its login.
void lineUpAnswer(const std::string& answer);

// Whether the person was told that a part of what he wanted has not been done. The words that
// follow run all the same, and what they save is kept.
bool& wasWarned();

// From now on they answer alerts and questions. What no answer waits for goes the usual way.
void listenForQuestions();

}
