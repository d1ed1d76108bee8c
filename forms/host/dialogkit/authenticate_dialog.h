#pragma once

#include "forms/host/dialogkit/dialog.h"
#include "forms/host/values/text.h"

// Asks for the user name and the password that a server wants.
class CAuthenticateDialog : public CPeluKWTDialog {
public:
    using CPeluKWTDialog::CPeluKWTDialog;
    ~CAuthenticateDialog() override;

    void setLabel(const CAS::Text& label) { label_ = label; } // in place of "Server"
    void setServerAndRealm(const CAS::Text& server, const CAS::Text& realm);
    ItemId runModal();
    // Both, in UTF-8 and in host memory, or neither.
    void getCredentials(char** user, char** password) const;

    bool offerRemember = false;
    bool remember = false; // as the person has left it, when it was offered

private:
    void initItems() override;
    bool validate() override { return true; }
    void apply() override;
    void onDestroy() override { }

    void fitLabel();
    void move(std::initializer_list<ItemId> ids, std::int32_t right, std::int32_t down);

    CAS::Text server_;
    CAS::Text realm_;
    CAS::Text label_;
    CAS::Text userName_;
    CAS::Text password_;
};
