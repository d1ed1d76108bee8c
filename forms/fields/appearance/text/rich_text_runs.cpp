/*
 * Cuts each run of a rich text behind its carriage returns and puts the parts, with the look of
 * the run they come from, in place of the old array.
 */
#include "forms/fields/appearance/text/rich_text_runs.h"

#include "forms/host/tables/atoms.h"
#include "forms/util/strings/marked_string.h"

#include <utility>

void SplitRunsAtParagraphMarks(CAgg& runs)
{
    CAgg::Array split;
    for (CAgg& run : runs.asArray()) {
        run.convertTo(CAgg::Type::AtomDict);
        run.getEntry("changeMarker"_atom) = true;
        const std::u16string text = run.getEntry("text"_atom).asFormString().units();
        std::size_t start = 0;
        // The body runs at least once, so a run with an empty text is kept.
        do {
            const std::size_t mark = text.find(u'\r', start);
            const std::size_t end = mark == text.npos ? text.size() : mark + 1;
            CAgg& part = split.emplace_back(run);
            // The line and paragraph keys tell of the end of the uncut run, so no part may inherit
            // them. "a\rb" becomes "a\r", which gets endParagraph anew below, and "b" without it.
            if (start > 0 || end < text.size()) {
                for (const Atom key :
                    {"endParagraph"_atom, "endLine"_atom, "endLineNum"_atom, "endLineIndex"_atom})
                    part.removeKey(key);
                part.getEntry("text"_atom) = FormString(
                    "\xFE\xFF" + toBigEndian(text.substr(start, end - start)), FormString::utf16);
            }
            if (mark != text.npos)
                part.getEntry("endParagraph"_atom) = true;
            start = end;
        } while (start < text.size());
    }
    runs = std::move(split);
}
