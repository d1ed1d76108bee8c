#include "forms/document/formdata/import/misfits.h"

#include "forms/document/xfa_form/mirror/value_list.h"
#include "forms/fields/base/field.h"
#include "forms/fields/support/accessibility.h"
#include "forms/host/dialogkit/alert_boxes.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/resources/ui_strings.h"

void ImportMisfits::addRefused(CPDField& field, const FormString& value)
{
    refused_.push_back({field.getFullName().toText(), HidePassword(field, value.toText())});
}

void ImportMisfits::tell(ViewDoc view, ImportedBy by) const
{
    const bool tellsOfLost = hasLost_ && by == ImportedBy::person;
    CAS::Text message;
    if (tellsOfLost)
        message = MakeUIStringText(IDS_IMPTXT_SOMEDATANOTIMPORTED);
    if (!refused_.empty()) {
        CAS::Text refused = MakeUIStringTextByKey("$$$/Dialogs/ImportData/Refused");
        refused.replaceCString("%1", CAS::Text::fromUTF8(ListXFAValues(refused_)));
        if (tellsOfLost)
            message.append(CAS::Text::fromUTF8(" "));
        message.append(refused);
    }
    if (!message.isEmpty())
        CAVAlert{view}.run(refused_.empty() ? CAVAlert::note : CAVAlert::warning, AlertRecord::ok,
            message.handle());
}
