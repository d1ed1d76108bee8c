#pragma once

#include "pellumo/api/types.h"

// Names the fields of any form whose texts, amounts or dates its pages don't show whole, each once
// as long as the document is open: nobody can scroll them in other people's files and on paper.
// forms/document/pageview/ answers.
enum class TextsOn { file, paper };
void TellOfCutTexts(PDDoc document, TextsOn target);
