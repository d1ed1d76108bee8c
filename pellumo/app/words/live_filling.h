#pragma once

#include <string>

// How the words fill in a field that the document doesn't have. They throw Refusal.

namespace pellumo {

class FormUser;
struct LiveField;

void typeLive(FormUser& user, const LiveField& field, const std::string& text);
void editLive(FormUser& user, const LiveField& field, const std::string& text); // and stays there
void suggestLive(FormUser& user, const LiveField& field, const std::string& text);
void pressLive(FormUser& user, const LiveField& field, const std::string& state);
void pickLive(FormUser& user, const LiveField& field, const std::string& item, bool beside);

}
