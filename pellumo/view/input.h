#pragma once

#include "pellumo/api/keys.h"
#include "pellumo/api/pelu_view.h"

#include <string_view>

// Pointer and keys, as a person at the window would use them. Events wait in a queue; whoever polls
// the button takes them too, as a widget does that follows the pointer while it is pressed. When
// the queue has run dry the button counts as released, so that every such loop ends.

namespace pellumo::view {

struct InputEvent {
    enum Kind { move, press, contextPress, release, key };

    Kind kind;
    std::int32_t x = 0; // device units
    std::int32_t y = 0;
    char32_t character = 0;
    std::int16_t modifiers = 0;
    std::int16_t clickCount = 1;
    bool isTypedAhead = false; // of a key: whoever handles an earlier one sees that it waits
};

void postInput(PageView pageView, const InputEvent& event);

// Handles what waits in the queue and draws what changed.
void runInput();

// While one lives, more input is to come before anybody looks: what only the window needs is put
// off. It is drawn after the next input without one, or when it is asked for.
class InputToCome {
public:
    InputToCome();
    ~InputToCome();
    InputToCome(const InputToCome&) = delete;
    InputToCome& operator=(const InputToCome&) = delete;
};

// A press that somebody has taken and passes on; false when nobody wants it.
bool handToTool(PageView pageView, const InputEvent& press);

// Posts the events and runs them.
void click(PageView pageView, std::int32_t x, std::int32_t y, std::int16_t modifiers = 0);
void pressKey(PageView pageView, char16_t key, std::int16_t modifiers = 0);
void typeText(PageView pageView, std::u16string_view text);

// Runs the idle routines that are due after so many ticks of 1/60 second, each once.
void runIdle(std::int32_t ticks = 0);

// The button counts as released, and what the pointer has done since is forgotten.
void cancelTracking();

// Whether something of this is being handled, and not what the program does by itself.
bool isHandlingInput();
int inputCount(); // so much of it was, and is

// How often the host beeped, and how often of these it didn't just warn.
int beepCount();
int refusalCount();

}
