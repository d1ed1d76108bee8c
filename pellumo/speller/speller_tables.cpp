/*
 * Offers hyphenation to callers through a table of functions on opaque handles. A manager leads to
 * a provider or service for a language, a service turns a word into a handle with its breaks, and
 * each step through these gives two new handles with the parts. One record type serves for all of
 * them, and each handle has to be released by the caller.
 */
#include "pellumo/speller/speller_tables.h"

#include "pellumo/speller/hyphenation_dictionary.h"

#include <string>

#define PELU_TABLE_TYPE SpellerPrivateHFTTable
#define PELU_ENTRIES "pellumo/api/entries/SpellerPrivateHFT.def"
#include "pellumo/core/table_builder.inc"

// Each kind of handle uses what it needs of it.
struct SpellerHandleRecord {
    // Not owned: dictionaries live as long as the process, so releasing a handle leaves them
    // alone.
    pellumo::speller::HyphenationDictionary* dictionary = nullptr;
    std::u16string text;
    std::vector<std::size_t> breaks;
    std::size_t nextBreak = 0;
};

namespace pellumo::speller {
namespace {

// The maker just has to be there; nothing is read from it. A language without a dictionary gives
// null.
SpellerHandle newForLanguage(SpellerHandle maker, const char* language)
{
    HyphenationDictionary* dictionary
        = maker && language ? HyphenationDictionary::find(language) : nullptr;
    return dictionary ? new SpellerHandleRecord{dictionary} : nullptr;
}

SpellerHandle hyphenateWord(SpellerHandle service, const char16_t* text, std::uint32_t length)
{
    if (!service || !service->dictionary || !text)
        return nullptr;
    // The length is in bytes: 12 make a word of 6 units.
    const std::u16string_view word{text, length / sizeof *text};
    std::vector<std::size_t> breaks = service->dictionary->findBreaks(word);
    return breaks.empty()
        ? nullptr
        : new SpellerHandleRecord{nullptr, std::u16string{word}, std::move(breaks)};
}

// Each call splits the whole word at its next break, so "hyphen" with a break at 2 gives "hy" and
// "phen". The parts have no breaks of their own. Once the breaks are used up, both parts are null
// and the answer is false.
bool nextHyphenation(
    SpellerHandle word, SpellerHandle* first, SpellerHandle* second, SpellerBreakKind* kind)
{
    *first = *second = nullptr;
    if (!word || word->nextBreak == word->breaks.size())
        return false;
    const std::size_t at = word->breaks[word->nextBreak++];
    *first = new SpellerHandleRecord{.text = word->text.substr(0, at)};
    *second = new SpellerHandleRecord{.text = word->text.substr(at)};
    *kind = SpellerBreakKind::normal; // patterns have no ranks
    return true;
}

// The length is in bytes again, and the text is good until its handle is released. A null handle
// gives an empty text.
const char16_t* getSpellerText(SpellerHandle text, std::uint32_t* length)
{
    *length = text ? static_cast<std::uint32_t>(text->text.size() * sizeof(char16_t)) : 0;
    return text ? text->text.c_str() : u"";
}

}

void installTables()
{
    TableBuilder<SpellerPrivateHFTTable> table{0x10000};
    installSpellTable(table);
    table.set(SpellerPrivateHFT.newLanguageManager, [] { return new SpellerHandleRecord; });
    table.set(SpellerPrivateHFT.newHyphenationProvider,
        [](SpellerHandle manager, const char* language, bool forHyphenation) {
            return forHyphenation ? newForLanguage(manager, language) : nullptr;
        });
    table.set(SpellerPrivateHFT.newHyphenationService, newForLanguage);
    table.set(SpellerPrivateHFT.hyphenateWord, hyphenateWord);
    table.set(SpellerPrivateHFT.nextHyphenation, nextHyphenation);
    table.set(SpellerPrivateHFT.releaseSpellerHandle, [](SpellerHandle handle) { delete handle; });
    table.set(SpellerPrivateHFT.getSpellerText, getSpellerText);
}

}
