/*
 * Tells somebody which entries scripts have replaced before his data are sent, and asks him only
 * where `how` is `asked` and at least one entry is marked `isOwn`. Copied passwords are told in
 * every case. With `own` the list stays empty, so the answer is true.
 */
#include "forms/document/formdata/sent_entries.h"

#include "forms/document/pageview/documents/password_fields.h"
#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/fields/support/replaced_entries.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/util/screen/alerts.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>

bool MaySendEntries(PDDoc document, SentEntries how)
{
    TellOfCopiedPasswords(document);
    const ReplacedEntries* const entries
        = how == SentEntries::own ? nullptr : ReplacedEntries::find(document);
    std::vector<XFAOwnValue> values;
    bool isOwn = false;
    for (const ReplacedEntries::Entry& entry :
        entries ? entries->list() : std::vector<ReplacedEntries::Entry>{}) {
        // A written value comes before the field's present one. If both values would be told
        // alike, the plain text is used, so that the line shows a difference.
        const ReplacedEntries::Value now = entry.written.value_or(entry.getValue());
        // A script can have the page say the same of both.
        const std::string& told = now.told == entry.before.told ? now.text : now.told;
        values.push_back({CAS::Text::fromUTF8(entry.getName()),
            CAS::Text::fromUTF8(entry.before.told + ", now " + (told.empty() ? "empty" : told))});
        isOwn |= entry.isOwn;
    }
    std::ranges::sort(values, [](const XFAOwnValue& one, const XFAOwnValue& other) {
        return one.field.utf8() < other.field.utf8();
    });
    if (how == SentEntries::told || !isOwn) {
        TellXFAValues(document, values, "$$$/Dialogs/Submit/EntriesChanged");
        return true;
    }
    CAS::Text question = MakeUIStringTextByKey("$$$/Dialogs/Submit/MaySendChanged");
    question.replaceCString("%1", CAS::Text::fromUTF8(ListXFAValues(values)));
    // Any answer but 1 keeps the data from being sent.
    return AskYesNo(PeluView.findViewDoc(document), question, true) == 1;
}
