/*
 * Keeps a ledger of the long texts that scripts have written, by application model and then by
 * object and member. Each write of a text corrects the entry for its place, and raises an error
 * before the sum for the model would pass the limit. ForgetScriptTexts must run when a model goes,
 * because the ledger knows it by address alone and a later model could get the same one.
 */
#include "forms/xfa/dom/script/script_texts.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/xfa/dom/model/app_model.h"

#include <map>
#include <string>
#include <utility>

namespace {

using Place = std::pair<const XFAObjectImpl*, std::string>; // an object and its member

// The lengths of the long ones. Some objects may be gone.
std::map<const XFAAppModelImpl*, std::map<Place, std::size_t>>& longTexts()
{
    static std::map<const XFAAppModelImpl*, std::map<Place, std::size_t>> texts;
    return texts;
}

}

void RequireRoomForScriptText(
    XFAObjectImpl& object, const xqString& member, const XFAScriptValue& value)
{
    constexpr std::size_t longText = 1000, mostInLongTexts = 200'000;
    if (value.getKind() != XFAScriptValue::Kind::string)
        return;
    const std::size_t length = value.getString().view().size();
    const auto* const node = castObject<XFANodeImpl>(&object);
    const XFAAppModelImpl* const appModel = node ? node->getAppModel() : nullptr;
    if (!appModel || (length < longText && !longTexts().contains(appModel)))
        return;
    std::map<Place, std::size_t>& texts = longTexts()[appModel];
    const Place place{&object, std::string{member.view()}};
    if (length < longText) {
        // A short text in place of a long one gives its share back.
        texts.erase(place);
        return;
    }
    std::size_t all = length;
    // The old text in this place doesn't count, as the new one replaces it. With 150,000 here and
    // 30,000 elsewhere, writing 170,000 makes 200,000 and passes; 170,001 raises, and the ledger
    // keeps the 150,000.
    for (const auto& [other, size] : texts)
        all += other == place ? 0 : size;
    if (all > mostInLongTexts)
        ThrowEngineMessage(
            xqMessage(EngineError::hostText, "the texts that scripts write are too long"));
    texts.insert_or_assign(place, length);
}

void ForgetScriptTexts(const XFAAppModelImpl& gone)
{
    longTexts().erase(&gone);
}
