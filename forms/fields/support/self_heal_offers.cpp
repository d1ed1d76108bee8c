/*
 * Turns host errors about a missing language into the kinds that the two offers take, and passes
 * those offers to the host's user interface. One table decides which errors decode and which name
 * goes into the message. Each offer has a flag of its own in the view's ViewDocState, so one
 * doesn't use up the other.
 */
#include "forms/fields/support/self_heal_offers.h"

#include "forms/fields/support/view_doc_state.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/values/text.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <utility>

namespace {

struct LanguagePackage {
    std::int32_t kind;
    UIStringId name;
};
constexpr LanguagePackage packages[] = {
    {80, IDS_SELFHEAL_TRADCHINESE_LANG},
    {81, IDS_SELFHEAL_SIMPCHINESE_LANG},
    {82, IDS_SELFHEAL_KOREAN_LANG},
    {83, IDS_SELFHEAL_JAPANESE_LANG},
    {120, IDS_SELFHEAL_EXTENDED_LANG},
};

const LanguagePackage* findPackage(std::int32_t kind)
{
    for (const LanguagePackage& package : packages)
        if (package.kind == kind)
            return &package;
    return nullptr;
}

}

bool DecodeSelfHealError(std::int32_t& code)
{
    // The bits under 0xFF0000 must be exactly 3 and the low 16 bits a listed kind: 0x30050 becomes
    // 80, while 0x30054 (84) is refused and the code left as it was.
    constexpr std::int32_t groupBits = 0xFF0000, kindBits = 0xFFFF, languages = 0x30000;
    if ((code & groupBits) != languages || !findPackage(code & kindBits))
        return false;
    code &= kindBits;
    return true;
}

void OfferSelfHealLanguageSupport(ViewDoc view, std::int32_t kind, const CAS::Text& message)
{
    // The null test comes first because GetViewDocState would create an entry for a null view. The
    // flag is set before the offer is made, so an offer with an empty message uses it up too.
    if (!view || std::exchange(GetViewDocState(view).offeredLanguageSupport, true))
        return;
    CAS::Text text = message;
    if (const LanguagePackage* package = findPackage(kind); package && !text.isEmpty()) {
        CAS::Text name;
        name.setFromScriptCode(package->name);
        text.replaceCString("%sPACKAGE%", name);
    }
    PeluViewUserInterface.offerLanguageSupport(
        PeluView.getPDFDocument(view), kind, text.handle(), true);
}

void OfferSelfHealDataEntry(ViewDoc view, std::int32_t kind)
{
    if (!view || std::exchange(GetViewDocState(view).offeredDataEntrySupport, true))
        return;
    PeluViewUserInterface.offerDataEntrySupport(PeluView.getPDFDocument(view), kind, false);
}
