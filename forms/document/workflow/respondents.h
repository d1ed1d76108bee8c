#pragma once

#include "forms/host/dialogkit/dialog.h"
#include "forms/host/dialogkit/icon_items.h"
#include "forms/host/values/cab.h"

// Who returns a form that was distributed.

class CAskIdentityDialog : public CPeluKWTDialog {
public:
    using CPeluKWTDialog::CPeluKWTDialog; // over the window of the form
    ItemId run(); // okItemId when he has answered

    CAS::Text name;
    CAS::Text email;

private:
    // The form's first page.
    class Thumbnail : public CUITIconItem {
    public:
        void show(DialogItem item, ViewDoc form);

    private:
        void draw(DrawContext context) override;
        ViewDoc form_ = nullptr;
    };

    void initItems() override;
    bool onOK() override;
    void onDestroy() override { }
    void remember() const;

    Thumbnail thumbnail_;
};

// The same in data that go without their form: a comment of lines "name: value" behind the marker
// "@@forms_metadata". Empty texts are left out.
CAS::Text BuildFormsMetadataBlock(PDDoc document, const CAS::Text& respondentName,
    const CAS::Text& respondent, const CAS::Text& identityId, const CAS::Text& submissionId,
    const CAS::Text& documentId = {});
// The values by their names; no cabinet for a comment that is no such block.
CAS::Cab ParseFormsMetadataBlock(const std::string& comment);
