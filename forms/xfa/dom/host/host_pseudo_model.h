/*
 * Declares what a script can ask of its host, with a fallback for each call so that a form can
 * also run without a viewer. A few fallbacks answer with a fixed value, and the others raise an
 * error that names the member. A viewer derives from this class and overrides what it supports;
 * since the script class is bound to these virtual methods, the overrides take effect without a
 * table of their own.
 */
#pragma once

#include "forms/xfa/dom/node/node.h"

// `$host`: the viewer as a form's scripts see it. What needs a viewer raises here:
// XFAError::hostLacksProperty for a property and noSuchMethod for a method.
class XFAHostPseudoModelImpl : public XFAPseudoModelImpl {
public:
    XFAHostPseudoModelImpl();

    // noProperty does not return, which is why these bodies can leave out a return value.
    virtual xqString getAppType() { noProperty("appType"); }
    virtual std::int32_t getCurrentPage() { noProperty("currentPage"); }
    virtual void setCurrentPage(std::int32_t) { noProperty("currentPage"); }
    virtual xqString getLanguage() { noProperty("language"); }
    virtual xqString getName() { noProperty("name"); }
    virtual std::int32_t getNumPages() { noProperty("numPages"); }
    virtual xqString getPlatform() { noProperty("platform"); }
    virtual xqString getTitle() { noProperty("title"); }
    virtual void setTitle(const xqString&) { noProperty("title"); }
    virtual xqString getVariation() { noProperty("variation"); }
    virtual xqString getVersion() { noProperty("version"); }
    // Reading answers true even without a viewer, while the setter still raises, so a script can
    // ask for the state but not change it.
    virtual bool getCalculationsEnabled() { return true; }
    virtual void setCalculationsEnabled(bool) { noProperty("calculationsEnabled"); }
    virtual bool getValidationsEnabled() { return true; }
    virtual void setValidationsEnabled(bool) { noProperty("validationsEnabled"); }

    virtual xqString getCurrentDateTime();
    // Outside a batch the document stands alone: position 0 in a count of 1.
    virtual std::int32_t getDocumentInBatch() { return 0; }
    virtual std::int32_t getDocumentCountInBatch() { return 1; }
    virtual xqString getMetaData() { return xqString::getEmpty(); }

    virtual void beep(std::int32_t /* type */) { noMethod("beep"); }
    virtual void exportData(const xqString& /* file */, bool /* asXDP */)
    {
        noMethod("exportData");
    }
    virtual void importData(const xqString& /* file */) { noMethod("importData"); }
    // Registered together with importData as its permission check. The fallback raises under the
    // name of the check, not that of importData.
    virtual bool importDataPermsCheck() { noMethod("importDataPermsCheck"); }
    virtual void gotoURL(const xqString& /* url */, bool /* appends */) { noMethod("gotoURL"); }
    virtual std::int32_t messageBox(const xqString& /* message */, const xqString& /* title */,
        std::int32_t /* icon */, std::int32_t /* buttons */)
    {
        noMethod("messageBox");
    }
    // The null string when there is no answer.
    virtual xqString response(const xqString& /* question */, const xqString& /* title */,
        const xqString& /* suggestion */, bool /* isPassword */)
    {
        noMethod("response");
    }
    virtual void pageDown() { noMethod("pageDown"); }
    virtual void pageUp() { noMethod("pageUp"); }
    // The script wrapper fills this by position, so a field that is added or moved here has to be
    // added or moved there too.
    struct Printing {
        bool showsDialog;
        std::int32_t firstPage, lastPage;
        bool isSilent, shrinksToFit, asImage, isReversed, withAnnotations;
    };
    virtual void print(const Printing&) { noMethod("print"); }
    // Without any expression, all.
    virtual void resetData(std::span<const xqString>) { noMethod("resetData"); }
    virtual bool resetDataPermsCheck(std::span<const xqString>) { noMethod("resetDataPermsCheck"); }
    virtual XFANode getFocus() { noMethod("getFocus"); }
    // The null pointer stands for no target. A subclass that overrides just one of the two
    // overloads hides the other from calls made through the subclass type; openList has the same
    // pair.
    virtual void setFocus(XFANodeImpl* /* or null */) { noMethod("setFocus"); }
    virtual void setFocus(const xqString& /* expression */) { noMethod("setFocus"); }
    virtual void openList(XFANodeImpl&) { noMethod("openList"); }
    virtual void openList(const xqString& /* expression */) { noMethod("openList"); }

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    // Being marked noreturn, these two let the fallbacks above compile without a return value, so
    // both must throw on every path.
    [[noreturn]] static void noProperty(const char* name);
    [[noreturn]] static void noMethod(const char* name);
};
