#pragma once

#include "pellumo/api/types.h"

#include <string_view>

// Keys of in-place edits, which reach the edit before anything else.

// The key that an edit got last, 0 when a value changes by no key. Scripts learn from it how a
// value is committed.
void SetLastEditKey(std::uint16_t key);
std::uint16_t GetLastEditKey();

// A script has left out what was typed, and who can't see must hear that. Blanks and marks between
// letters or digits are no loss.
void BeepForDroppedText(std::u16string_view typed, std::u16string_view taken);

// A key that the edit hands back: Enter, Return and Escape end it, any other is the page view's.
void ForwardEditKeyToPageView(PageView pageView, std::uint16_t key, std::int16_t modifiers);

// Whether the key goes on with a text whose edit has ended, by Return say, while its field kept the
// focus. The new edit gets it, behind the text: who can't see wouldn't know that it replaces that.
bool BeginsEdit(std::uint16_t key, std::int16_t modifiers);
