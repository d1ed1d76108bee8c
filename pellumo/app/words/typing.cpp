#include "pellumo/app/words/typing.h"

#include "pellumo/api/forms.h"
#include "pellumo/app/form_fields.h"
#include "pellumo/app/form_user.h"
#include "pellumo/app/words/accessible.h"
#include "pellumo/app/words/words.h"
#include "pellumo/core/atoms.h"
#include "pellumo/model/model.h"
#include "pellumo/text/text.h"
#include "pellumo/ui/hands.h"
#include "pellumo/ui/views/calendar.h"
#include "pellumo/view/input.h"
#include "pellumo/view/selection.h"
#include "pellumo/view/view.h"
#include "system/pasteboard.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <unicode/uchar.h>
#include <utility>

namespace pellumo {

ui::Calendar* findOpenCalendar()
{
    try {
        ui::Control& control = ui::findControl("Calendar");
        return control.isShown() ? dynamic_cast<ui::Calendar*>(&control) : nullptr;
    } catch (const ui::Refused&) {
        return nullptr;
    }
}

namespace {

CPDField* fieldOf(PDAnnot widget)
{
    return Forms.getFieldFromCosObj(model::getAnnotCosObj(widget));
}

std::string nameOfFocusedField(ViewDoc document)
{
    CPDField* const field = findFocusedField(document);
    return field ? fullNameOf(field) : "";
}

// Of what any country writes numbers with. All else that isn't ASCII is a "?".
std::string withPlainMarks(const std::string& text)
{
    constexpr std::pair<char16_t, char> marks[] = {{u'\u066B', '.'}, {u'\uFF0E', '.'},
        {u'\u066C', ','}, {u'\uFF0C', ','}, {u'\u066A', '%'}, {u'\uFF05', '%'}, {u'\u2212', '-'}};
    std::string plain;
    for (const char16_t unit : toKeys(text)) {
        const int digit = u_charDigitValue(unit);
        const auto* const mark = std::ranges::find(marks, unit, &std::pair<char16_t, char>::first);
        plain += digit >= 0           ? static_cast<char>('0' + digit)
            : mark != std::end(marks) ? mark->second
            : unit < 0x80             ? static_cast<char>(unit)
                                      : '?';
    }
    return plain;
}

}

std::u16string toKeys(const std::string& characters)
{
    HostText text = text::newTextFromString(characters.c_str(), 2);
    std::u16string keys = reinterpret_cast<const char16_t*>(text::getTextUnicode(text, 1));
    text::destroyText(text);
    std::replace(keys.begin(), keys.end(), u'\n', char16_t{returnKey});
    return keys;
}

std::string withoutControls(std::string text)
{
    for (std::size_t end = 0; (end = text.find("\r\n", end)) != text.npos;)
        text.erase(end, 1);
    std::ranges::replace(text, '\r', '\n');
    std::ranges::replace_if(
        text, [](unsigned char each) { return (each < ' ' && each != '\n') || each == 0x7F; }, ' ');
    return text;
}

void refuseLines(const FormUser& user, const std::string& name, const std::string& text)
{
    if (text.find('\n') != text.npos && isFocusOfOneLine(user))
        throw Refusal{inQuotes(name) + " does not take " + inQuotes(onOneLine(text))};
}

void pressKeys(PageView pageView, char16_t key, std::size_t times, std::int16_t modifiers)
{
    while (times-- > 0)
        view::pressKey(pageView, key, modifiers);
}

bool isEditingText(ViewDoc document)
{
    return view::getSelectionType(document) == internAtom("PeluTextEditSelection");
}

CPDField* findFocusedField(ViewDoc document)
{
    const PDAnnot widget = view::getFocusAnnot(view::getPageView(document));
    CPDField* field = nullptr;
    if (widget && model::isAnnotValid(widget))
        catchError([&] { field = fieldOf(widget); }); // it may be damaged
    return field;
}

std::string readEditedText(ViewDoc document)
{
    const os::Pasteboard before = os::generalPasteboard();
    os::generalPasteboard().clear();
    view::perform(document, view::EditCommand::selectAll);
    view::perform(document, view::EditCommand::copy);
    return std::exchange(os::generalPasteboard(), before).get(os::stringFlavour).value_or("");
}

bool isRest(const std::string& part, const std::string& whole)
{
    auto next = part.begin();
    for (const char c : whole)
        if (next != part.end() && *next == c)
            ++next;
    return next == part.end();
}

bool isTypedWhole(ViewDoc document, const std::string& text)
{
    const std::string edited = readEditedText(document);
    return edited == text || !isRest(edited, text);
}

std::string digitsOf(const std::string& text)
{
    std::string digits;
    std::ranges::copy_if(
        text, std::back_inserter(digits), [](char c) { return c >= '0' && c <= '9'; });
    return digits;
}

std::string plainNumber(const std::string& text, std::size_t point)
{
    std::string whole = digitsOf(text.substr(0, point));
    std::string decimals = point == text.npos ? "" : digitsOf(text.substr(point));
    if (whole.empty() && decimals.empty())
        return text; // which is no number
    whole.erase(0, std::min(whole.find_first_not_of('0'), whole.size()));
    decimals.erase(decimals.find_last_not_of('0') + 1);
    return (text.find_first_of("-(") == text.npos ? "" : "-") + (whole.empty() ? "0" : whole)
        + (decimals.empty() ? "" : "." + decimals);
}

bool isSameNumber(const std::string& number, const std::string& typed, bool hasBeeped)
{
    std::string text = withPlainMarks(typed);
    for (const char* withoutCents : {",-", ".-"}) // as in "20,-"
        text.resize(std::min(text.find(withoutCents), text.size()));
    const std::string wanted = plainNumber(number, number.find('.'));
    if (text.find('%') != text.npos) {
        const double percentage
            = std::strtod(plainNumber(text, text.find_last_of(".,")).c_str(), nullptr);
        // Some fields have the sign as a mere unit, and store 5 for "5%"; one that beeps lost it.
        const bool isHundredth
            = std::abs(std::strtod(wanted.c_str(), nullptr) * 100 - percentage) < 1e-6;
        if (isHundredth || hasBeeped)
            return isHundredth;
    }
    const std::size_t point = text.find_last_of(".,");
    const bool mayBeGrouped
        = point != text.npos && std::count_if(text.begin() + point, text.end(), [](char c) {
              return c >= '0' && c <= '9';
          }) == 3;
    return wanted == plainNumber(text, point)
        || (mayBeGrouped && wanted == plainNumber(text, text.npos));
}

bool isStoredDate(const std::string& value)
{
    return value.size() > 4 && value.find_first_not_of("0123456789-:.T+Z") == value.npos
        && (value[4] == '-' || value[2] == ':');
}

WarningWatch::WarningWatch()
    : usual_(std::exchange(ui::person().answerAlert, [this](const ui::Alert& alert) {
        constexpr std::int32_t noteIcon = 3;
        hasWarned |= alert.buttons.size() < 2 && alert.icon != noteIcon
            && alert.purpose != ui::Alert::ofScript;
        return usual_(alert);
    }))
{
}

WarningWatch::~WarningWatch()
{
    ui::person().answerAlert = usual_;
}

// In other text fields, Down opens nothing but suggestions.
void useCalendar(FormUser& user, const std::string& name, const std::string& day)
{
    const PageView pageView = view::getPageView(user.document());
    view::pressKey(pageView, downKey);
    if (!findOpenCalendar()) {
        view::pressKey(pageView, escapeKey);
        user.leaveField();
        throw Refusal{inQuotes(name) + " offers no items"};
    }
    actOnScreen([&] { ui::setItem("Calendar", day); });
    view::runIdle(); // the field is being edited again
    user.leaveField();
}

void enterField(FormUser& user, PDAnnot widget, const std::string& name)
{
    const std::string fullName = fullNameOf(fieldOf(widget));
    user.clickOn(widget);
    if (const std::string focus = nameOfFocusedField(user.document());
        !focus.empty() && focus != fullName)
        throw Refusal{inQuotes(name) + ": the form goes to " + inQuotes(focus) + " instead"};
}

void startTyping(FormUser& user, PDAnnot widget, const std::string& name)
{
    enterField(user, widget, name);
    if (!isEditingText(user.document()))
        throw Refusal{inQuotes(name) + " takes no text"};
    view::perform(user.document(), view::EditCommand::selectAll);
}

void typeOver(FormUser& user, PDAnnot widget, const std::string& name, const std::string& text)
{
    const PageView pageView = view::getPageView(user.document());
    startTyping(user, widget, name);
    refuseLines(user, name, text);
    const std::string focus = nameOfFocusedField(user.document());
    view::typeText(pageView, toKeys(text));
    // A field that is full may have led to the next one, and selected the text there.
    if (nameOfFocusedField(user.document()) == focus)
        view::pressKey(pageView, deleteKey); // what stands selected: a completion, or the old text
}

}
