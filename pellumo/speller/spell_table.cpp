/*
 * Offers the speller to plug-ins as a table of C functions, and adds the user's word list to the
 * private table. Texts come in as big-endian UTF-16 bytes that end with two zero bytes; they are
 * decoded, passed to the spelling functions or the dialog, and results go back as copies with a
 * byte order mark. Spans are counted in UTF-16 units, not bytes. Handlers put in here also drop a
 * document's ignored words when it closes.
 */
#include "pellumo/api/spell.h"
#include "pellumo/core/notifications.h"
#include "pellumo/speller/domains.h"
#include "pellumo/speller/speller_tables.h"
#include "pellumo/speller/spelling.h"
#include "pellumo/speller/spelling_dialog.h"
#include "pellumo/support/memory.h"
#include "pellumo/text/encodings.h"
#include "pellumo/text/text_record.h"

#include <algorithm>

#define PELU_TABLE_TYPE SpellTable
#define PELU_ENTRIES "pellumo/api/entries/Spell.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo::speller {
namespace {

constexpr std::string_view mark = "\xFE\xFF";
constexpr std::int32_t bigEndian = 0;

// Counts the calls of findMisspelledWord, also those that find nothing.
std::uint64_t checks = 0;

// Both bytes of a unit must be zero to end the text, so 01 00 is still a character. Null gives an
// empty text. A leading mark is dropped, and offsets count from the unit after it.
std::u16string unitsIn(const char* text)
{
    std::u16string units;
    for (; text && (text[0] || text[1]); text += 2)
        units += static_cast<char16_t>(
            static_cast<unsigned char>(text[0]) << 8 | static_cast<unsigned char>(text[1]));
    return units.starts_with(u'\uFEFF') ? units.substr(1) : units;
}

char* handOut(std::u16string_view text)
{
    return copyForCaller(std::string{mark} + encodeUnicode(text, bigEndian));
}

void tellSpan(WordSpan word, std::int32_t* start, std::int32_t* end)
{
    *start = static_cast<std::int32_t>(word.start);
    *end = static_cast<std::int32_t>(word.end);
}

// The span goes both ways. Coming in, start is where to search from and end is where the text
// stops, with negative values taken as 0; going out, they hold the word. The result is 1 when
// nothing is misspelled, and both then stay as they were.
std::int16_t findMisspelledWord(
    ViewDoc document, const char* text, std::int32_t* start, std::int32_t* end)
{
    ++checks;
    const std::u16string units = unitsIn(text).substr(0, std::max(*end, 0));
    const auto word = findMisspelling(document, units, std::max(*start, 0));
    if (word)
        tellSpan(*word, start, end);
    return !word;
}

// The list is one block of pointers, and each text a block of its own. Without suggestions the
// list is null and the count 0.
void getSuggestions(ViewDoc, const char* word, char*** list, std::int32_t* count)
{
    std::vector<char*> texts;
    for (const std::u16string& suggestion : suggestionsFor(unitsIn(word)))
        texts.push_back(handOut(suggestion));
    *count = static_cast<std::int32_t>(texts.size());
    *list = texts.empty()
        ? nullptr
        : reinterpret_cast<char**>(
            copyForCaller({reinterpret_cast<char*>(texts.data()), texts.size() * sizeof(char*)}));
}

char* checkTextDialog(ViewDoc document, const char* text, std::uint16_t* status)
{
    std::u16string units = unitsIn(text);
    bool isChanged = false;
    const bool isDone = correctInDialog(
        document, units, [&](WordSpan, const std::u16string&) { return isChanged = true; });
    *status = isDone ? 0 : spellingCancelled;
    // Corrections made before a cancel are handed out too, so the status and the text have to be
    // looked at separately.
    return isChanged ? handOut(units) : nullptr;
}

// Each correction is passed on at once, with its place in the text as corrected so far. The
// replacement lives for that call alone, and a false answer ends the check.
void checkRichTextDialog(ViewDoc document, HostText text, SpellReplaceProc replace, void* data)
{
    std::u16string units{unitsOf(text)};
    correctInDialog(document, units, [&](WordSpan word, const std::u16string& correction) {
        HostTextRecord replacement{correction};
        return replace(&replacement, static_cast<std::int32_t>(word.start),
            static_cast<std::int32_t>(word.end), data);
    });
}

}

std::uint64_t checkCount()
{
    return checks;
}

void installSpellTable(TableBuilder<SpellerPrivateHFTTable>& privateTable)
{
    privateTable.set(SpellerPrivateHFT.isCheckingEnabled, hasDictionary);
    privateTable.set(SpellerPrivateHFT.addUserWord,
        [](ViewDoc, const char* word) { return setUserWord(unitsIn(word), true); });
    privateTable.set(SpellerPrivateHFT.removeUserWord,
        [](ViewDoc, const char* word) { return setUserWord(unitsIn(word), false); });

    TableBuilder<SpellTable> table{0x10003};
    table.set(Spell.addDomain, addDomain);
    table.set(Spell.removeDomain, removeDomain);
    table.set(Spell.findMisspelledWord, findMisspelledWord);
    table.set(Spell.getSuggestions, getSuggestions);
    table.set(Spell.checkTextDialog, checkTextDialog);
    table.set(Spell.checkRichTextDialog, checkRichTextDialog);
    table.set(Spell.trimWord, [](const char* word, std::int32_t* start, std::int32_t* end) {
        tellSpan(trimToWord(unitsIn(word)), start, end);
    });
    table.set(Spell.ignoreWord, [](ViewDoc document, const char* word) {
        ignoreWord(document, unitsIn(word));
        return true;
    });

    // Without this, the words would be kept after the document is gone. The plus makes a plain
    // function pointer of the lambda, which the cast needs.
    const auto forget = [](ViewDoc document, void*) { forgetIgnoredWords(document); };
    hostNotifications().add(HostNotification::didCloseViewDoc, nullptr,
        reinterpret_cast<TableRoutine>(+forget), nullptr);
}

}
