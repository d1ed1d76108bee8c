#include "forms/document/actions/submit/submit_dialog.h"

#include "forms/fields/above/submit_request.h"
#include "forms/fields/dialogs/select_fields_dialog.h"
#include "forms/host/dialogkit/dialog.h"
#include "forms/host/dialogkit/item_helpers.h"
#include "forms/host/preferences/preferences.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/util/pdf/pdf_objects.h"
#include "pellumo/api/pd_model.h"
#include "pellumo/api/pelu_view.h"

#include <algorithm>

namespace {

constexpr ItemId address = "eURL"_id;
constexpr ItemId asFDF = "rad1"_id, asHTML = "rad2"_id, asXFDF = "rad3"_id, asPDF = "rad4"_id;
constexpr ItemId fdfData = "box1"_id, fdfComments = "box2"_id, fdfChanges = "box3"_id;
constexpr ItemId xfdfData = "box4"_id, xfdfComments = "box5"_id;
constexpr ItemId allFields = "rad6"_id, chosenFields = "rad8"_id;
constexpr ItemId pickFromAll = "but1"_id, pickChosen = "but2"_id;
constexpr ItemId standardDates = "box7"_id;

constexpr const char* recentURLs = "OpenURL";

std::int32_t readCount(const char* key, std::int32_t otherwise)
{
    const std::vector<PrefValue> values = ReadPref(recentURLs, key, "d");
    return values.empty() ? otherwise : std::get<std::int32_t>(values.front());
}

class SubmitDialog : public CPeluKWTDialog {
public:
    SubmitDialog(ViewDoc view, std::string& url, std::uint32_t& flags, CosObj& fields)
        : CPeluKWTDialog(view)
        , url_(url)
        , flags_(flags)
        , fields_(fields)
    {
    }

    void initItems() override
    {
        if (hasFields() || !(flags_ & submitExclude))
            turn(chosenFields, true);
        else
            takeAllFields();
        alignWithSelectionGroup();
        loadRecentURLs();
        CAS::Text url = CAS::Text::fromUTF8(url_);
        SetItemTextFromText(item(address), url.handle());
        turn(standardDates, flags_ & submitCanonicalFormat);

        const bool sendsData = hasFields() || IsNull(fields_);
        if (flags_ & submitAsXFDF) {
            turn(asXFDF, true);
            turn(xfdfComments, flags_ & submitAnnotations);
            turn(xfdfData, sendsData);
        } else if (flags_ & (submitAsPDF | submitAsHTML)) {
            turn(flags_ & submitAsPDF ? asPDF : asHTML, true);
        } else {
            turn(asFDF, true);
            turn(fdfComments, flags_ & submitAnnotations);
            turn(fdfChanges, flags_ & submitAppendSaves);
            turn(fdfData, sendsData);
        }
        updateGroups();
        SetItemTextFromResource(item("rrrr"_id), IDS_SUBM_DATEFORMAT);
    }

    void notify(Notifier notifier) override
    {
        if (UITCORE.isNotifierType(notifier, userChangedNotifier))
            itemChanged(UITCORE.getItemId(UITCORE.getNotifierItem(notifier)));
        CPeluKWTDialog::notify(notifier);
    }

    bool onOK() override
    {
        takeURL();
        if (isOn(asPDF)) {
            flags_ = submitAsPDF;
            fields_ = Cos.getNullObject();
            return true;
        }
        flags_ &= ~submitAsPDF;
        putFlag(submitCanonicalFormat, counts(standardDates));
        putFlag(submitAsHTML, isOn(asHTML));
        putFlag(submitAsXFDF, isOn(asXFDF));
        putFlag(submitAppendSaves, counts(fdfChanges));
        putFlag(submitAnnotations, counts(fdfComments) || counts(xfdfComments));
        if (!sendsFields()) {
            fields_
                = NewFieldNameArray(PDModel.getCosDoc(PeluView.getPDFDocument(parentWindow)), {});
            flags_ &= ~submitExclude;
        }
        return true;
    }

    void onDestroy() override { }
    KWTRect getSavedBounds() override { return LoadDialogPosition("FormsSubmit"); }
    void saveBounds(KWTRect bounds) override { StoreDialogPosition("FormsSubmit", bounds); }

private:
    bool isOn(ItemId id) const { return UITCORE.getItemBooleanValue(item(id)); }
    bool counts(ItemId id) const { return isOn(id) && UITCORE.isItemEnabled(item(id)); }
    void turn(ItemId id, bool on) { UITCORE.setItemBooleanValue(item(id), on); }
    void enable(std::initializer_list<ItemId> ids, bool enabled)
    {
        for (const ItemId id : ids)
            UITCORE.setItemEnabled(item(id), enabled);
    }
    void putFlag(SubmitFlag flag, bool on) { flags_ = on ? flags_ | flag : flags_ & ~flag; }

    bool hasFields() const { return IsArray(fields_) && Cos.getArrayLength(fields_) > 0; }
    bool sendsFields() const
    {
        return isOn(asHTML) || (isOn(asFDF) && isOn(fdfData)) || (isOn(asXFDF) && isOn(xfdfData));
    }

    void itemChanged(ItemId id)
    {
        switch (id) {
        case asFDF:
        case asHTML:
        case asXFDF:
        case asPDF:
        case fdfComments:
        case fdfChanges:
        case xfdfComments:
            return updateGroups();
        case fdfData:
        case xfdfData:
            updateGroups();
            if (isOn(id) && IsArray(fields_) && !hasFields())
                takeAllFields();
            return;
        case allFields:
            return takeAllFields();
        case chosenFields:
            if (flags_ & submitExclude && !hasFields()) {
                fields_ = Cos.getNullObject();
                flags_ &= ~submitExclude;
            }
            return showChosenFields();
        case pickFromAll:
        case pickChosen:
            CPropsSelFieldsDialog::run(parentWindow, CPropsSelFieldsDialog::submit, fields_, flags_,
                IDS_SELECT_SUBMIT, 0, true);
            return hasFields() ? showChosenFields() : takeAllFields();
        }
    }

    // Something has to be sent: without anything else it is the data.
    void updateFormatGroup(bool on, ItemId data, std::initializer_list<ItemId> others)
    {
        const bool isDataAlone = std::ranges::none_of(others, [&](ItemId id) { return isOn(id); });
        enable(others, on);
        enable({data}, on && !isDataAlone);
        if (on && isDataAlone)
            turn(data, true);
    }

    void updateGroups()
    {
        updateFormatGroup(isOn(asFDF), fdfData, {fdfComments, fdfChanges});
        updateFormatGroup(isOn(asXFDF), xfdfData, {xfdfComments});
        enable({allFields, chosenFields, pickFromAll, standardDates}, sendsFields());
        enable({pickChosen}, sendsFields() && isOn(chosenFields));
    }

    void takeAllFields()
    {
        fields_ = Cos.getNullObject();
        flags_ |= submitExclude;
        turn(allFields, true);
        enable({pickFromAll, pickChosen}, false);
    }

    void showChosenFields()
    {
        turn(chosenFields, true);
        enable({pickFromAll}, false);
        enable({pickChosen}, true);
    }

    void alignWithSelectionGroup()
    {
        const KWTRect anchor = UITCORE.getItemBounds(item("clu3"_id));
        KWTRect formats = UITCORE.getItemBounds(item("clu1"_id));
        formats.bottom = anchor.bottom;
        UITCORE.setItemBounds(item("clu1"_id), formats);
        KWTRect combo = UITCORE.getItemBounds(item(address));
        combo.right = anchor.right;
        UITCORE.setItemBounds(item(address), combo);
    }

    void loadRecentURLs()
    {
        for (std::int32_t i = 0, count = readCount("NumURLs", 0); i < count; ++i) {
            const std::vector<PrefValue> url = ReadPref(recentURLs, "URL", "s", i);
            if (url.empty())
                break;
            recent_.push_back(std::get<FormString>(url.front()));
            AddListEntryFromFormString(item(address), recent_.back());
        }
    }

    void takeURL()
    {
        CAS::Text text = GetItemText(item(address));
        text.removeSpaces(false);
        url_ = text.utf8();
        const FormString url = FormString::fromText(text.handle());
        if (url_.empty() || std::ranges::count(recent_, url) > 0)
            return;
        recent_.insert(recent_.begin(), url);
        const std::int32_t limit = readCount("URLLimit", 10);
        const std::int32_t count = std::min(static_cast<std::int32_t>(recent_.size()), limit);
        WritePref(recentURLs, "NumURLs", {count});
        WritePref(recentURLs, "URLLimit", {limit});
        for (std::int32_t i = 0; i < count; ++i)
            WritePref(recentURLs, "URL", {recent_[i]}, i);
    }

    std::string& url_;
    std::uint32_t& flags_;
    CosObj& fields_;
    std::vector<FormString> recent_; // the latest first
};

}

bool CPropsSubmitDialog::run(ViewDoc view, std::string& url, std::uint32_t& flags, CosObj& fields)
{
    constexpr std::uint32_t dialogId = 6400;
    PrepareHostForModalDialog();
    return SubmitDialog{view, url, flags, fields}.runModal(dialogId) == okItemId;
}
