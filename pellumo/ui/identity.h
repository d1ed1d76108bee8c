#pragma once

#include <string>

// Who the person is, as far as he has told.

namespace pellumo::ui {

enum IdentityItem { loginName = 0, fullName = 1, emailAddress = 3 };
std::string getIdentity(int item); // empty when it isn't known
void setIdentity(int item, const std::string& value);

}
