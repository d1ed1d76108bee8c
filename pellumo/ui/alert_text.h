#pragma once

#include "pellumo/ui/dialogs.h"

namespace pellumo::ui {

// What an alert says, and behind that in brackets what can be answered, if there is a choice.
std::string textOfAlert(const Alert& alert);

}
