#pragma once

#include <deque>
#include <string>

namespace pellumo {

// What `answer` has lined up for the next questions and dialogs.
std::deque<std::string>& answers();

// From now on they answer alerts and questions. What no answer waits for goes the usual way.
void listenForQuestions();

}
