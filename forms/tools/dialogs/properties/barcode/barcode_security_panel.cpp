/*
 * Turns the encryption of barcode fields on and off and shows the certificate it uses. There is no
 * separate flag in the field: one that has a certificate counts as encrypted. loadFromWidgets
 * reads the first field into encrypted_ and certificate_, onItemChanged alters these two,
 * applyToFields writes them to the selected barcodes and showCertificate brings the items in line.
 * The fields must be written before the items are shown, so that an error on the way does not show
 * a state they lack.
 */
#include "forms/tools/dialogs/properties/panels.h"

#include "forms/engine/base/at_end.h"
#include "forms/fields/kinds/barcode/barcode_field.h"
#include "forms/host/dialogkit/file_dialog_request.h"
#include "forms/host/files/file.h"
#include "forms/host/resources/ui_string_ids.h"
#include "forms/host/values/cab.h"
#include "pellumo/api/core_tool.h"
#include "pellumo/api/doravizur_urovar.h"

namespace {

// What is no date stays as it is.
CAS::Text dateForDisplay(CAS::Text date)
{
    if (HostTimeRec time;
        CoreTool.parseDateText(date.getBytesCopy(CAS::TextFormat::userInterface).c_str(), &time))
        PeluView.formatDateText(&time, date.handle());
    return date;
}

class CPropsBarcodeSecurity final : public CFieldPropertyPanel {
public:
    CPropsBarcodeSecurity()
        : CFieldPropertyPanel(
            {"PPBarcodeSecurity", IDS_TAB_SECURITY, 7240, "PI_Forms_BarcodeSecurity"})
    {
    }

private:
    void initItems() override { trackItems({"secr"_id, "impf"_id}); }
    void loadFromWidgets() override;
    void onItemChanged(ItemId id) override;

    void showCertificate();
    void showDetails() const;
    bool importCertificateFile();
    void applyToFields();

    // May be off while certificate_ still holds bytes. The fields have no certificate then.
    bool encrypted_ = false;
    std::string certificate_; // the last one, which comes back when encryption does
};

void CPropsBarcodeSecurity::loadFromWidgets()
{
    std::string stored;
    // Reads into a local first, so an error leaves both members and the items as they were.
    if (tryHost([&] {
            if (auto* field = dynamic_cast<CBarcodeField*>(getFirstField()))
                stored = field->getCertificate();
        }))
        return;
    encrypted_ = !stored.empty();
    // An unencrypted field must not wipe the certificate that is kept for switching encryption on
    // again.
    if (encrypted_)
        certificate_ = std::move(stored);
    showCertificate();
}

void CPropsBarcodeSecurity::showCertificate()
{
    const bool canShow = encrypted_ && DoravizurUrovar;
    CAS::Cab info = CAS::Cab::create();
    // A failed read may have filled part of the Cab. Once cleared, it gives no half of a
    // certificate to the four texts.
    if (canShow
        && !DoravizurUrovar.getCertificateInfo(
            certificate_.data(), certificate_.size(), info.handle()))
        info.clear();
    setItemChecked("secr"_id, encrypted_);
    setItemText("cpsb"_id, info.getText("subject"));
    setItemText("cpis"_id, info.getText("issuer"));
    setItemText("cpvf"_id, dateForDisplay(info.getText("validFrom")));
    setItemText("cpvt"_id, dateForDisplay(info.getText("validTo")));
    UITCORE.setItemEnabled(getItem("cdtl"_id), canShow);
    // Importing only replaces a certificate. Encryption itself starts with secr.
    enableItem("impf"_id, encrypted_);
}

// Does not check for DoravizurUrovar itself: it relies on showCertificate, which enables cdtl only
// with that service and an encrypted field.
void CPropsBarcodeSecurity::showDetails() const
{
    const HostCertificate certificate
        = DoravizurUrovar.newCertificate(certificate_.data(), certificate_.size());
    if (!certificate)
        return;
    const AtEnd released{[&] { DoravizurUrovar.releaseCertificate(certificate); }};
    DoravizurUrovar.showCertificate(certificate, viewDocument);
}

bool CPropsBarcodeSecurity::importCertificateFile()
{
    constexpr std::uint32_t longestCertificate = 65536;
    CFileDialogRequest request{CFileDialogRequest::Kind::open};
    request.setTitle(IDS_BARCODE_SECURITY_PUBKEYFILE_TITLE);
    request.addFilterWithType(IDS_BARCODE_SECURITY_PUBKEYFILE_FILETYPEDESC, "cer");
    if (!request.run())
        return false;
    const ASUtil::CMemBlob bytes = CAS::File::readAll(request.getResult(0), longestCertificate);
    // Replaces the kept certificate only after the whole file has been read, so cancelling, a
    // refused file or an empty one leaves the old one. An empty file counts as a cancelled dialog
    // to the callers.
    if (bytes.size() > 0)
        certificate_.assign(bytes.data(), bytes.data() + bytes.size());
    return bytes.size() > 0;
}

void CPropsBarcodeSecurity::applyToFields()
{
    applyToWidgets([&](CPDField& field, CWidget&) {
        auto* barcode = dynamic_cast<CBarcodeField*>(&field);
        if (!barcode)
            return;
        if (encrypted_)
            barcode->setCertificate(certificate_);
        else
            barcode->removeCertificate();
        // The symbol holds the encoded data, so it has to be drawn anew when the encryption
        // changes.
        barcode->regenerateAppearances({}, false);
    });
}

void CPropsBarcodeSecurity::onItemChanged(ItemId id)
{
    switch (id) {
    case "brws"_id:
        if (DoravizurUrovar)
            CAS::Cab::own(DoravizurUrovar.browseCertificates(viewDocument));
        return PeluView.alert("Browse for Certificate Not Yet Implemented");
    case "srch"_id:
        if (DoravizurUrovar)
            CAS::Cab::own(DoravizurUrovar.searchCertificates(viewDocument));
        return PeluView.alert("Search for Certificate Not Yet Implemented");
    case "cdtl"_id:
        return showDetails();
    case "impf"_id:
        if (importCertificateFile())
            applyToFields();
        return showCertificate();
    case "secr"_id: {
        // The click has already changed the item, so the wish is read before the item is set back.
        // For example, with encryption off and no certificate, a click gives wanted = true, the
        // item goes back to off, and a cancelled file dialog returns with nothing changed.
        const bool wanted = isItemChecked(id);
        setItemChecked(id, encrypted_); // until there is a certificate
        // A kept certificate is used again without asking. The dialog opens only when there is
        // none.
        if (wanted && certificate_.empty() && !importCertificateFile())
            return;
        encrypted_ = wanted;
        applyToFields();
        return showCertificate();
    }
    }
}

}

std::unique_ptr<CFieldPropertyPanel> NewBarcodeSecurityPanel()
{
    return std::make_unique<CPropsBarcodeSecurity>();
}
