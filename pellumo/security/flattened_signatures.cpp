/*
 * Searches the text that pages show for the words programs print beside a digital signature, and
 * returns the names found there that no signed field of the document bears out. Page text is
 * folded first, so that phrases, dates and names are found whatever their case or line breaks, and
 * each name is then cut from the unfolded text. A candidate counts only if something ends the
 * name, a moment follows it and it looks like a name. Names are compared with the certificates'
 * holders last, when duplicates are gone.
 */
#include "pellumo/security/flattened_signatures.h"

#include "pellumo/fonts/shown_text.h"
#include "pellumo/model/model.h"
#include "pellumo/model/page_tree.h"
#include "pellumo/script/engine.h"
#include "pellumo/security/own_signatures.h"
#include "pellumo/security/security.h"
#include "pellumo/security/signature_check.h"

#include <algorithm>
#include <array>
#include <optional>
#include <string_view>
#include <unicode/uchar.h>

namespace pellumo::security {
namespace {

// Small letters without blanks, and where each stood.
struct FoldedText {
    // Both members grow together: letters[i] stood at text[places[i]]. "By Al" gives "byal" with
    // the places 0, 1, 3 and 4.
    explicit FoldedText(std::u16string_view text)
    {
        for (std::size_t i = 0; i < text.size(); ++i)
            if (!u_isUWhiteSpace(text[i]) && text[i] != u'\0') {
                letters += static_cast<char16_t>(u_tolower(text[i]));
                places.push_back(i);
            }
    }
    std::u16string letters;
    std::vector<std::size_t> places;
};

bool isDigit(char16_t letter)
{
    return letter >= u'0' && letter <= u'9';
}

// "2027-01-02 09:46", "2027.01.02 09:46:00" or "02/01/2027, 9:46", without their blanks.
bool saysMoment(std::u16string_view letters)
{
    // Each colon with two digits behind it may belong to a time. From there the loop walks back
    // over digits and date marks: in "2027-01-0209:46" it counts ten digits and two marks, which
    // is enough. A time alone, as "09:46", has only two digits before its colon and fails.
    for (std::size_t colon = 0; (colon = letters.find(u':', colon)) != letters.npos; ++colon) {
        if (colon + 2 >= letters.size() || !isDigit(letters[colon + 1])
            || !isDigit(letters[colon + 2]))
            continue;
        std::size_t begin = colon, digits = 0, marks = 0;
        for (; begin > 0; --begin) {
            const char16_t before = letters[begin - 1];
            const bool isMark = before == u'.' || before == u'-' || before == u'/';
            if (!isDigit(before) && !isMark && before != u',' && before != u't')
                break;
            digits += isDigit(before);
            marks += isMark;
        }
        if (digits >= 6 && marks >= 2)
            return true;
    }
    return false;
}

// Behind the name, programs write when that was, and more about the certificate.
std::size_t endOfName(std::u16string_view letters)
{
    static constexpr std::u16string_view next[] = {u"dn:", u"date:", u"datum:", u"data:", u"fecha:",
        u"dados:", u"timestamp:", u"reason:", u"grund:", u"location:", u"cn="};
    // The first digit or the first of these words ends the name, whichever comes earlier. A word
    // that isn't there gives npos, which min ignores; with neither, the result is the whole
    // length, which the caller takes for no end at all.
    std::size_t end = std::ranges::find_if(letters, isDigit) - letters.begin();
    for (const std::u16string_view word : next)
        end = std::min(end, letters.find(word));
    return end;
}

// And no sentence that goes on: "by both parties".
bool isName(std::u16string_view text)
{
    constexpr std::size_t longest = 80, longestParticle = 3;
    if (text.empty() || text.size() > longest || !u_isalpha(text.front()))
        return false;
    for (std::size_t i = 0; i < text.size();) {
        const std::size_t end = std::min(text.find(u' ', i), text.size());
        // Small words of up to three letters may stand inside a name, as in "Anna de Vries", but
        // not at its start. A longer one, as "both", marks a sentence.
        if (u_islower(text[i]) && (i == 0 || end - i > longestParticle))
            return false;
        i = end + 1;
    }
    return true;
}

void addSigners(std::u16string_view text, std::vector<std::u16string>& signers)
{
    // These are compared with folded text, so they have to be in small letters and without blanks,
    // or they would never match.
    static constexpr std::u16string_view phrases[] = {u"digitallysignedby", u"digitalsigniertvon",
        u"digitalunterschriebenvon", u"signaturenum\u00E9riquede",
        u"sign\u00E9num\u00E9riquementpar", u"firmadodigitalmentepor", u"firmatodigitalmenteda",
        u"assinadodeformadigitalpor", u"assinadodigitalmentepor", u"digitaalondertekenddoor",
        u"podpisanocyfrowoprzez", u"podpisanycyfrowoprzez"};
    constexpr std::size_t longest = 500;
    const FoldedText folded{text};
    for (const std::u16string_view phrase : phrases)
        for (std::size_t at = 0; (at = folded.letters.find(phrase, at)) != folded.letters.npos;) {
            // Moving behind the phrase before any continue keeps the loop from finding the same
            // place again.
            at += phrase.size();
            if (at < folded.letters.size() && folded.letters[at] == u':')
                ++at;
            const std::u16string_view rest
                = std::u16string_view{folded.letters}.substr(at, longest);
            const std::size_t length = endOfName(rest);
            // The moment has to come before the same phrase is found again, or the date of the
            // next signature would vouch for this one.
            if (length == 0 || length >= rest.size()
                || !saysMoment(rest.substr(0, rest.find(phrase))))
                continue;
            // Back to the unfolded text, whose inner blanks the name keeps. In "Digitally signed
            // by Ann Lee Date: ..." the folded name begins at 17 and has 6 letters; places turns
            // that into 20 and 27, which cuts out "Ann Lee".
            const std::size_t begin = folded.places[at], end = folded.places[at + length - 1] + 1;
            const std::u16string_view name = text.substr(begin, end - begin);
            if (isName(name) && !std::ranges::count(signers, name))
                signers.emplace_back(name);
        }
}

bool hasSigned(PDDoc document, const std::u16string& name)
{
    struct Search {
        const std::u16string letters;
        bool isFound = false;
    } search{FoldedText{name}.letters};
    enumSigFields(
        document,
        [](PDDoc owner, CosObj field, void* data) {
            auto& own = *static_cast<Search*>(data);
            const std::optional<Certificate> signer = isSigFieldSigned(owner, field, nullptr)
                ? signerOf(signatureOf(field))
                : std::nullopt;
            // This is assigned anew for every field visited, so the walk has to end at the first
            // match, or the next field would overwrite it.
            own.isFound = signer
                && FoldedText{script::fromUTF8(signer->holder().c_str())}.letters == own.letters;
            return !own.isFound;
        },
        &search);
    return search.isFound;
}

}

std::vector<std::string> findFlattenedSignatures(PDDoc document)
{
    // People sign at the end. Nobody wants to wait for that with a large book.
    constexpr std::size_t mostBytes = 1'000'000;
    model::PageTree tree;
    std::vector<CosObj> pages = tree.pages(model::getCosDoc(document));
    // The last pages come first, ahead of the limit on bytes, so names from the end of the
    // document also lead the result.
    std::ranges::reverse(pages);
    std::vector<std::u16string> signers;
    for (const fonts::ShownText& each : fonts::textsShownByPages(pages, mostBytes))
        addSigners(each.text, signers);
    // Each call walks the signature fields again, which is why this waits until every name is in
    // the list just once.
    std::erase_if(signers, [&](const std::u16string& name) { return hasSigned(document, name); });
    std::vector<std::string> names;
    for (const std::u16string& name : signers)
        names.push_back(script::toUTF8(name));
    return names;
}

}
