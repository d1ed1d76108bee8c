/*
 * Runs texts that registered domains hand out through the spelling dialog, and gives the
 * corrections back. Control goes to the first domain that starts for the selection, or else to one
 * for all pages, then page by page and text by text. Corrections are gathered with offsets into
 * the original text and sent once the dialog has ended for that text. The list holds bare
 * pointers, so a record must live until it is removed.
 */
#include "pellumo/speller/domains.h"

#include "pellumo/model/model.h"
#include "pellumo/speller/spelling.h"
#include "pellumo/speller/spelling_dialog.h"
#include "pellumo/text/text_record.h"
#include "pellumo/ui/dialogs.h"
#include "pellumo/view/call_out.h"
#include "pellumo/view/view.h"

#include <vector>

namespace pellumo::speller {
namespace {

std::vector<SpellDomainRecord*> domains;

struct Correction {
    WordSpan word; // in the text as the domain gave it
    std::u16string replacement;
};

// From the last to the first, so that none moves another. False when the domain refuses.
bool sendCorrections(
    SpellDomainRecord& domain, const std::u16string& text, const std::vector<Correction>& made)
{
    HostTextRecord whole{text};
    domain.replacementText = &whole;
    bool areRangesTaken = true;
    for (auto each = made.rbegin(); each != made.rend(); ++each) {
        HostTextRecord part{each->replacement};
        domain.rangeText = &part;
        domain.rangeStart = static_cast<std::int32_t>(each->word.start);
        domain.rangeEnd = static_cast<std::int32_t>(each->word.end);
        // What the domain stores has the ranges before this one too, so the last answer counts.
        areRangesTaken = view::callOut([&] { return domain.replaceRange(&domain); });
        // The record ends with this round, and the domain would be left with a pointer to it.
        domain.rangeText = nullptr;
    }
    const bool isTaken = view::callOut([&] { return domain.replace(&domain); });
    domain.replacementText = nullptr;
    return areRangesTaken && isTaken;
}

// False when the person has cancelled.
bool checkCurrentText(SpellDomainRecord& domain)
{
    std::u16string text{unitsOf(domain.currentText)};
    const std::size_t length = text.size();
    std::vector<Correction> made;
    const bool isDone = correctInDialog(
        domain.document, text, [&](WordSpan word, const std::u16string& replacement) {
            // What follows the word is as it was.
            const auto before = [&](std::size_t place) { return length - (text.size() - place); };
            // Earlier corrections may have moved the word, but not its distance from the end. In
            // "teh cta", 7 units long, "then" makes the text 8 long and "cta" starts at 5; 7 - (8
            // - 5) gives back 4.
            made.push_back({{before(word.start), before(word.end)}, replacement});
            return true;
        });
    // Corrections made before a cancel are sent too.
    if (!made.empty() && !view::isViewDocDead(domain.document)
        && !sendCorrections(domain, text, made))
        ui::showNote("The field did not take the corrected text.");
    return isDone;
}

// False when the check is over.
bool checkPage(SpellDomainRecord& domain, std::int32_t page)
{
    domain.page = page;
    // The counter tells the domain which text of the page is wanted, from 0, until getText has no
    // more.
    for (domain.requestCounter = 0; domain.getText(&domain); ++domain.requestCounter) {
        if (!checkCurrentText(domain) || view::isViewDocDead(domain.document))
            return false;
    }
    return !view::isViewDocDead(domain.document);
}

SpellDomainRecord* startDomain(SpellDomainRecord::Scope scope, ViewDoc document)
{
    // The domain added first wins. Its document is set before start is called, which may need it.
    for (SpellDomainRecord* domain : domains) {
        domain->document = document;
        if (domain->scope == scope && domain->start(domain))
            return domain;
    }
    return nullptr;
}

}

bool addDomain(SpellDomainRecord* domain)
{
    // The calls above are made without a check, so a record that lacks one is refused here.
    if (!domain || !domain->start || !domain->getText || !domain->replace || !domain->replaceRange)
        return false;
    domains.push_back(domain);
    return true;
}

void removeDomain(SpellDomainRecord* domain)
{
    std::erase(domains, domain);
}

bool canCheckSpelling(ViewDoc document)
{
    return document && hasDictionary();
}

void checkSpelling(ViewDoc document)
{
    view::CallScope scope;
    // This comes before the search, so that a domain added in answer to it takes part in this very
    // check.
    if (domains.empty())
        view::sendNamedNotification("Spell:Need All Domains", nullptr);

    if (SpellDomainRecord* selection = startDomain(SpellDomainRecord::selection, document)) {
        checkPage(*selection, view::getCurrentPageNum(view::getPageView(document)));
    } else if (SpellDomainRecord* all = startDomain(SpellDomainRecord::everyPage, document)) {
        const PDDoc pages = view::getPDFDocument(document);
        for (std::int32_t page = 0; page < model::getPageCount(pages) && checkPage(*all, page);)
            ++page;
    }
}

}
