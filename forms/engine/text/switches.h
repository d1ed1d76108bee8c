#pragma once

// Behaviours that the host may turn off. Each is asked for once, and is on without an answer.

bool ListCompatibilitySwitch(); // an item's leading objects don't count as its text
bool TabCarrySwitch(); // hyphenation counts a tab's width with the text behind it
bool HyphenationExceptionSwitch();
