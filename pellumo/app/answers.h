#pragma once

#include <deque>
#include <string>

namespace pellumo {

// What `answer` has lined up for the next questions and dialogs.
std::deque<std::string>& answers();

// Puts another one behind them. "Allow https://example.org" waits beside them, for the question
// about that server, file or address alone.
void lineUpAnswer(const std::string& answer);

// From now on they answer alerts and questions. What no answer waits for goes the usual way.
void listenForQuestions();

}
