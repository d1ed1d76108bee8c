#pragma once

#include "forms/xfa/dom/script/script_handler.h"

#include <memory>

class ProtocolHostIF;
class XFAAppModelImpl;
class XFAFormCalcParser;

// Runs FormCalc against the context node of the application model, which must outlive it. A script
// that fails raises XFAError::scriptError, and one that is cancelled cancelled.
class XFAFormCalcScriptHandler : public XFAScriptHandler {
public:
    explicit XFAFormCalcScriptHandler(
        XFAAppModelImpl& appModel, XFAScriptMonitor* monitor = nullptr);
    ~XFAFormCalcScriptHandler() override;

    XFAAppModelImpl& getAppModel() const { return appModel_; }
    const xqString& getLastOutput() const { return lastOutput_; } // what the last script threw
    virtual bool checkCancel() { return false; }

    xqString getLanguage() const override { return "formcalc"_xq; }
    std::unique_ptr<XFAScriptHandler> clone() const override;
    XFAScriptValue execute(
        const xqString& script, const xqString& locale, XFAActivityCode activity) override;
    void checkSyntax(const xqString& script) override;
    bool referencesResolved() const override { return referencesResolved_; }
    // "DupsMode" alone.
    void setOption(const xqString& name, const xqString& value) override;
    xqString getOption(const xqString& name) const override;
    XFAVersion getVersion() const override { return 30; }
    void nodeRemoved(XFANodeImpl& node) override;

    bool debugCommand(std::uint32_t command) override;
    bool setBreakpoint(XFAScriptMonitor::ScriptId id, std::uint32_t line, bool isOn) override;
    std::optional<std::vector<xqString>> getCallStack() override;
    std::optional<std::vector<Variable>> getVariables() override;

protected:
    // Behind Get, Put and Post, which answer 0 without one. It must live as long as the handler.
    virtual ProtocolHostIF* getProtocolHost() { return nullptr; }

private:
    friend class XFAFormCalcParser;
    XFAFormCalcParser& parser();

    XFAAppModelImpl& appModel_;
    std::unique_ptr<XFAFormCalcParser> parser_;
    xqString lastOutput_ = xqString::getEmpty();
    bool referencesResolved_ = true;
};
