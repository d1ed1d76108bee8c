#pragma once

#include "forms/xfa/dom/host/host_pseudo_model.h"

class piDocumentContext;

// `$host` of an open document, whose context must outlive it. Most of it is answered by the objects
// that the viewer's JavaScript has, with the rights of a form's scripts.
class piPseudoModel final : public XFAHostPseudoModelImpl {
public:
    explicit piPseudoModel(piDocumentContext& form);
    ~piPseudoModel() override;

    xqString getAppType() override;
    xqString getLanguage() override;
    xqString getName() override { return "Pellumo"_xq; }
    xqString getPlatform() override;
    xqString getVariation() override;
    xqString getVersion() override;
    xqString getTitle() override;
    void setTitle(const xqString& title) override;
    bool getCalculationsEnabled() override;
    void setCalculationsEnabled(bool isOn) override;
    bool getValidationsEnabled() override { return validationsEnabled_; }
    void setValidationsEnabled(bool isOn) override { validationsEnabled_ = isOn; }

    void beep(std::int32_t type) override;
    void gotoURL(const xqString& url, bool appends) override;
    std::int32_t messageBox(const xqString& message, const xqString& title, std::int32_t icon,
        std::int32_t buttons) override;
    xqString response(const xqString& question, const xqString& title, const xqString& suggestion,
        bool isPassword) override;
    void print(const Printing& printing) override;

    // Pages turn later, once no editor is busy.
    std::int32_t getNumPages() override;
    std::int32_t getCurrentPage() override;
    void setCurrentPage(std::int32_t page) override;
    void pageDown() override;
    void pageUp() override;

    void exportData(const xqString& file, bool asXDP) override;
    void importData(const xqString& file) override;
    bool importDataPermsCheck() override;
    void resetData(std::span<const xqString> expressions) override;
    bool resetDataPermsCheck(std::span<const xqString> expressions) override;

    XFANode getFocus() override;
    void setFocus(XFANodeImpl* node) override;
    void setFocus(const xqString& expression) override;
    void openList(XFANodeImpl& node) override;
    void openList(const xqString& expression) override;

private:
    enum Turn { toPage, down, up };
    template <Turn turn> static void turnPage(void* bridge);
    template <Turn turn> void scheduleTurn();

    piDocumentContext& form_;
    bool validationsEnabled_ = true;
    bool isPending_[3] = {}; // by Turn
    std::int32_t requestedPage_ = 0;
    double pageSteps_[3] = {}; // that have not been taken yet
};
