#pragma once

#include "pellumo/ui/dialogs.h"

namespace pellumo::ui {

// What an alert says, and behind that in brackets what can be answered, if there is a choice.
std::string textOfAlert(const Alert& alert);
// Nobody takes what a form asks for a question of the program.
std::string textOfQuestion(const Question& question);

}
