/*
 * Gives the words for work inside a field that stays open: typing into it, selecting in its text,
 * and taking a picture of the window. Selecting needs a field that is being edited already, which
 * is how a successful edit leaves things. Keys and idle time drive the view here, so the order of
 * the calls decides what is selected or drawn.
 */
#include "pellumo/app/form_fields.h"
#include "pellumo/app/form_user.h"
#include "pellumo/app/live_fields.h"
#include "pellumo/app/script_watch.h"
#include "pellumo/app/words/live_filling.h"
#include "pellumo/app/words/named_fields.h"
#include "pellumo/app/words/typing.h"
#include "pellumo/app/words/words.h"
#include "pellumo/speller/speller_tables.h"
#include "pellumo/support/file_errors.h"
#include "pellumo/view/drawing.h"
#include "pellumo/view/input.h"
#include "pellumo/view/selection.h"
#include "pellumo/view/view.h"

#include <algorithm>
#include <cerrno>
#include <charconv>

namespace pellumo {
namespace {

void edit(FormUser& user, Arguments arguments)
{
    user.leaveLayout();
    const std::string& name = arguments[0];
    user.rememberValue(name);
    // Live fields have a path of their own, and the checks below are not made for them here.
    if (const auto live = findLiveField(user.document(), name))
        return editLive(user, *live, withoutControls(arguments[1]));
    CPDField* field = requireField(user.document(), name);
    refuseReadOnly(user.document(), field, name);
    // Kept as text, because scripts that run while typing may take the field away.
    const std::string fullName = fullNameOf(field);
    const ScriptWatch scripts{fullName};
    const int beeps = view::beepCount(); // a field that is full beeps
    typeOver(user, firstWidget(user.document(), field, name), name, withoutControls(arguments[1]));
    requireScriptsWentWell();
    // A beep counts as a refusal unless a script has rewritten the value, for then what is typed
    // need not be what stays. Throwing here skips stayInField.
    if (scripts.hasRefused || (view::beepCount() != beeps && !scripts.hasRewritten))
        throw Refusal{inQuotes(name) + " does not take what was typed"};
    user.stayInField(fullName);
}

int placeOf(const std::string& number)
{
    constexpr int farthest = 100'000; // each step is a key
    // The -1 stays where no number can be read, so an empty text and a number too large for an int
    // are refused with the negative ones. In "12a" reading stops before the end, which is refused
    // too.
    int place = -1;
    const char* end = number.data() + number.size();
    if (std::from_chars(number.data(), end, place).ptr != end || place < 0 || place > farthest)
        throw Refusal{inQuotes(number) + " is no place in a text"};
    return place;
}

void select(FormUser& user, Arguments arguments)
{
    const int from = placeOf(arguments[0]), to = placeOf(arguments[1]);
    const ViewDoc document = user.document();
    if (!isEditingText(document))
        throw Refusal{"no field is being edited"};
    const PageView pageView = view::getPageView(document);
    // In text that runs from right to left, the right arrow leads nowhere from the start.
    view::pressKey(pageView, homeKey, controlKey);
    // A trial: if one step to the right from the start selects something, the text runs to the
    // right. Otherwise the left arrow leads forward.
    view::pressKey(pageView, rightKey, shiftKey);
    const bool runsRight = view::canPerform(document, view::EditCommand::clear)
        || view::canPerform(document, view::EditCommand::copy);
    const auto walk = [&](int steps, std::int16_t modifiers) {
        // Going from 5 to 2 takes three steps back, which is the left arrow in text that runs
        // right, and the right arrow in the other.
        const char16_t key = (steps > 0) == runsRight ? rightKey : leftKey;
        for (int i = 0; i < std::abs(steps); ++i)
            view::postInput(pageView, {view::InputEvent::key, 0, 0, key, modifiers});
    };
    // Back to the start, which also drops the selection of the trial, so that the steps count from
    // 0.
    view::pressKey(pageView, homeKey, controlKey);
    walk(from, 0);
    walk(to - from, shiftKey);
    // The steps were only posted, and are carried out here.
    view::runInput();
}

// Long texts are checked a word at a time, and the last word typed after a pause.
void waitForSpelling()
{
    constexpr int quietRounds = 200;
    constexpr std::int32_t pause = 5 * 60; // in ticks
    // A new check starts the count again, so this ends after a run of rounds in which nothing was
    // checked.
    for (int quiet = 0; quiet < quietRounds; ++quiet) {
        const std::uint64_t before = speller::checkCount();
        view::runIdle();
        if (speller::checkCount() != before)
            quiet = 0;
    }
    view::runIdle(pause);
}

void catchCaret(PageView pageView)
{
    constexpr std::int32_t blink = 60; // no fewer ticks than one takes
    const graphics::DrawList& drawn = view::drawnOn(pageView);
    // The caret is drawn by inverting. If the last drawing has no such call, it was in its dark
    // phase, and waiting a blink brings it back before the page is drawn again.
    if (std::ranges::count(drawn, graphics::DrawKind::invert, &graphics::DrawCall::kind) == 0)
        view::runIdle(blink);
    view::drawNow(pageView);
}

void picture(FormUser& user, Arguments arguments)
{
    const PageView pageView = view::getPageView(user.document());
    // Comes before the drawing, so that marks under misspelt words are in the picture.
    waitForSpelling();
    view::invalidateRect(pageView, nullptr);
    view::drawNow(pageView);
    catchCaret(pageView);
    const std::string png = view::pictureOf(pageView, view::getAperture(pageView));
    user.write(arguments[0], [&](os::Replacement& file) {
        // errno is read right after the failed write, before another call can change it.
        return file.append(png) ? 0 : fileErrorFrom(errno, errFileWrite);
    });
}

constexpr Word editingTable[] = {
    {"edit", "NAME TEXT", "types as `type` does, and stays in the field", edit},
    {"select", "FROM TO", "selects between two places in its text, counted from 0", select},
    {"picture", "FILE", "writes what the window shows as a PNG file", picture},
};

}

const WordSubject editingWords{"Inside a field", editingTable};

}
