#pragma once

#include "pellumo/api/types.h"

// Names the fields of any form whose texts, amounts or dates its pages don't show whole, each once
// as long as the document is open: nobody can scroll them in other people's files and on paper.
// forms/document/pageview/ answers.
enum class TextsOn { file, paper };
void TellOfCutTexts(PDDoc document, TextsOn target);
// The same for a plain form that other programs have filled in, whose texts nobody has measured.
// The fields of its copy were drawn anew.
void TellOfCutTextsOfOthers(PDDoc document, PDDoc copy);
