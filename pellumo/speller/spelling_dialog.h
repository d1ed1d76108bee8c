#pragma once

#include "pellumo/api/types.h"
#include "pellumo/speller/words.h"

#include <functional>
#include <string>

namespace pellumo::speller {

// Hears of a correction before it is made in the text. False ends the check.
using CorrectionListener = std::function<bool(WordSpan word, const std::u16string& replacement)>;

// Asks the person about each misspelled word of the text, in a modal dialog, and corrects it as he
// says. False when he has cancelled or the listener has refused; what was corrected by then stays.
bool correctInDialog(ViewDoc document, std::u16string& text, const CorrectionListener& listener);

}
