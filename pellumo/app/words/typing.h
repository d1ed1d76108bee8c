#pragma once

#include "pellumo/ui/dialogs.h"

#include <string>

class CPDField;

// What the words that type have in common. They throw Refusal.

namespace pellumo::ui {
class Calendar;
}

namespace pellumo {

class FormUser;

std::u16string toKeys(const std::string& characters);
// Tabs and other control characters become blanks: as keys, they would leave the field or move in
// it. Every line ends with "\n".
std::string withoutControls(std::string text);
// Return would leave a field of one line, and the next line take the place of what that has stored.
// To be called once it has the focus.
void refuseLines(const FormUser& user, const std::string& name, const std::string& text);
void pressKeys(PageView pageView, char16_t key, std::size_t times, std::int16_t modifiers = 0);
bool isEditingText(ViewDoc document);
// The field that the keys reach; null when there is none.
CPDField* findFocusedField(ViewDoc document);
// All of what stands in the field that is being edited; nothing of a password.
std::string readEditedText(ViewDoc document);
std::string digitsOf(const std::string& text);
// Whether `part` is what is left of `whole` when some characters were not let in.
bool isRest(const std::string& part, const std::string& whole);
// Whether all of it stands in the field that is being edited. A script may have made capitals of
// it.
bool isTypedWhole(ViewDoc document, const std::string& text);
// A number without what only makes it readable: "1234.5". The point may be another character in the
// text, or none.
std::string plainNumber(const std::string& text, std::size_t point);
// Whether that is what a text of any country says. The number itself has a ".", if any.
bool isSameNumber(const std::string& number, const std::string& text, bool hasBeeped);
// Whether it is written as the data of forms have dates and times, whatever was typed.
bool isStoredDate(const std::string& value);

// Notes while it lives whether the person is told that something is wrong, other than by a script.
class WarningWatch {
public:
    WarningWatch();
    ~WarningWatch();
    WarningWatch(const WarningWatch&) = delete;

    bool hasWarned = false;

private:
    decltype(ui::Person::answerAlert) usual_;
};

// That of a date field; null while there is none.
ui::Calendar* findOpenCalendar();
// Picks a day in the calendar of the field that is being edited, and leaves it.
void useCalendar(FormUser& user, const std::string& name, const std::string& day);

// Clicks into the widget of the field of that name. It is refused where the form sends him to
// another field: what he does next would take the place of that one's answer.
void enterField(FormUser& user, PDAnnot widget, const std::string& name);
// And selects its text.
void startTyping(FormUser& user, PDAnnot widget, const std::string& name);
// And types in its place. The edit goes on.
void typeOver(FormUser& user, PDAnnot widget, const std::string& name, const std::string& text);

}
