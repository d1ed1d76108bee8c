#include "forms/document/workflow/open_documents.h"
#include "forms/document/workflow/respondents.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/resources/ui_strings.h"
#include "forms/host/tables/host_calls.h"
#include "forms/util/files/file_names.h"
#include "forms/util/pdf/held_page.h"
#include "forms/util/screen/alerts.h"
#include "forms/util/strings/form_string.h"
#include "pellumo/api/mail_address.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_support.h"
#include "pellumo/api/pelu_view.h"
#include "pellumo/api/pelu_view_user_interface.h"

#include <algorithm>

namespace {

enum IdentityItem : std::int32_t { fullName = 1, emailAddress = 3, givenNames = 6, familyName = 7 };

constexpr const char* rememberKey = "PeluForm:askUserIdentDlgRememberMe";

CAS::Text identity(IdentityItem item)
{
    return CAS::Text::own(PeluView.getIdentityText(item));
}

// What is typed behind an address would make another person of him.
CAS::Text withoutBlanks(const CAS::Text& typed)
{
    FormString text = FormString::fromText(typed.handle());
    text.trim();
    return text.toText();
}

// The host keeps who the person is among his preferences.
void setIdentity(IdentityItem item, const CAS::Text& text)
{
    PeluViewUserInterface.setPrefText("Identity", std::to_string(item).c_str(), text.handle());
}

CAS::Text knownName()
{
    CAS::Text name = identity(fullName);
    if (!name.isEmpty())
        return name;
    const CAS::Text given = identity(givenNames);
    name = identity(familyName);
    if (!name.isEmpty() && !given.isEmpty())
        name.append(CAS::Text::fromChar(' '));
    name.append(given);
    return name;
}

}

ItemId CAskIdentityDialog::run()
{
    constexpr std::uint32_t dialogId = 8610;
    return runModal(dialogId);
}

void CAskIdentityDialog::initItems()
{
    constexpr std::int32_t remembers = 1;
    SetItemTextFromText(item("name"_id), knownName().handle());
    SetItemTextFromText(item("emal"_id), identity(emailAddress).handle());
    UITCORE.setItemBooleanValue(item("remb"_id), PeluView.getAlertChoice(rememberKey) == remembers);
    UITCORE.setItemPictureByName(item("bulb"_id), "A_Lightbulb_Lg_N.png");
    const DocFormState* state = GetOpenDocuments().getDocStateForView(parentWindow);
    if (!state)
        return;
    SetItemTextFromText(item("sdto"_id), state->getWorkflowText("initiator").handle());
    CAS::Path file;
    file.fromFile(PDModel.getDocFile(state->getPDDoc()));
    SetItemTextFromText(item("atch"_id), GetFileName(file).handle());
    thumbnail_.show(item("thmb"_id), parentWindow);
}

bool CAskIdentityDialog::onOK()
{
    name = withoutBlanks(GetItemText(item("name"_id)));
    email = withoutBlanks(GetItemText(item("emal"_id)));
    if (email.isEmpty() || name.isEmpty()) {
        ShowAlertByCode(
            nullptr, email.isEmpty() ? IDS_ERROR_EMAIL_REQUIRED : IDS_ERROR_SUBMIT_NAME_REQUIRED);
        return false;
    }
    // Nobody could write to him, and he would be taken for a stranger.
    if (!isMailAddress(email.utf8())) {
        CAS::Text message = MakeUIStringTextByKey("$$$/Dialogs/AskUserIdent/NoAddress");
        message.replaceCString("%1", email);
        ShowAlertText(nullptr, message);
        return false;
    }
    if (UITCORE.getItemBooleanValue(item("remb"_id)))
        remember();
    return true;
}

void CAskIdentityDialog::remember() const
{
    const std::u16string whole{name.units()};
    const std::size_t space = whole.rfind(u' ');
    CAS::Text part;
    setIdentity(fullName, name);
    if (space != whole.npos) {
        part.setFromUnicode(whole.substr(space + 1));
        setIdentity(familyName, part);
    }
    const std::size_t start = std::min(whole.find_first_not_of(u' '), whole.size());
    part.setFromUnicode(whole.substr(start, space == whole.npos ? space : space - start));
    setIdentity(givenNames, part);
    setIdentity(emailAddress, email);
    PeluView.setAlertChoice(rememberKey, 1);
}

void CAskIdentityDialog::Thumbnail::show(DialogItem item, ViewDoc form)
{
    form_ = form;
    init(item, nullptr, true);
}

// As large as fits, in the middle of the item.
void CAskIdentityDialog::Thumbnail::draw(DrawContext context)
{
    if (!picture || PeluView.isViewDocDead(form_))
        return;
    tryHost([&] {
        const auto page = HeldPage::own(PDModel.acquirePage(PeluView.getPDFDocument(form_), 0));
        const FixedRect crop = PDModel.getCropBox(page.get());
        const DeviceRect place = UITCORE.getItemBounds(picture).widened();
        const auto real = [](Fixed value) { return PeluSupport.fixedToFloat(value); };
        const double width = real(crop.right) - real(crop.left);
        const double height = real(crop.top) - real(crop.bottom);
        if (width <= 0 || height <= 0)
            return;
        const double scale
            = std::min((place.right - place.left) / width, (place.bottom - place.top) / height);
        const double x
            = (place.left + place.right) / 2.0 - scale * (real(crop.left) + real(crop.right)) / 2;
        const double y
            = (place.top + place.bottom) / 2.0 + scale * (real(crop.top) + real(crop.bottom)) / 2;
        const auto fixed = [](double value) { return PeluSupport.floatToFixed(value); };
        PeluViewUserInterface.drawPage(
            context, page.get(), place, {fixed(scale), 0, 0, fixed(-scale), fixed(x), fixed(y)});
    });
}
