#pragma once

#include "forms/engine/base/xq_string.h"

bool HasWord(const xqString& text); // "1." and "b)" only count the rows
bool IsQuantity(const xqString& text); // "kg", "EUR" and "3 EUR" say how much, not of what
bool SaysWhat(const xqString& text); // has a word, and is no quantity
bool IsSign(const xqString& text); // as "-" and "$"; an empty one is, too
bool IsHint(const xqString& text); // as "(if any)" behind "Middle names"
bool BeginsInSentence(const xqString& text); // with a small letter or a comma
xqString JoinHint(const xqString& words, const xqString& behind); // which may be no hint
// Without the comma or the "and" behind which a sentence goes on with its next field.
xqString GetUntilLink(xqString text);
