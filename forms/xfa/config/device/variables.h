#pragma once

#include "forms/xfa/dom/script/object.h"

#include <map>

class XDCModelImpl;

// The content of one variable.
class XDCVarStorage {
public:
    // More than a string can hold raises xqExMemory.
    void appendBytes(std::string_view bytes);
    std::string_view getBytes() const { return bytes_; }
    void clear() { *this = {}; }

    bool isBinary = false; // no text, in any encoding

private:
    std::string bytes_;
};

// `$vars`: the contents of a device's variables, each also a property of it. A script may hold it
// longer than the document has that device: all of it raises EngineError::internal then.
class XDCVarPseudoModelImpl final : public XFAPseudoModelImpl {
public:
    explicit XDCVarPseudoModelImpl(XDCModelImpl& model);
    void forgetModel() { model_ = nullptr; }
    // For no encoding, Latin 1 and UTF-8, texts are held as the engine has them; else encoded.
    void chooseTextMode(xqAtom deviceEncoding);

    void addVar(xqAtom name); // logs XFAError::variableExists for one that has content
    void clearVar(xqAtom name);
    void setVarText(xqAtom name, const xqString& text, bool clears); // else it appends
    void appendVar(xqAtom target, xqAtom source, bool clears); // nothing for an unknown source
    std::string_view getVarBytes(xqAtom name); // until it changes
    xqString getVarText(xqAtom name); // empty for binary content
    bool isBinary(xqAtom name);
    bool varExists(xqAtom name); // always, as asking declares it
    XDCVarStorage* findContent(xqAtom name); // null when it has none

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }
    std::optional<XFADynamicProperty> getDynamicProperty(
        xqAtom name, XFABy by, bool specifiedOnly) override;
    void listDynamicProperties(std::vector<xqString>& names, DynamicNames which) override;
    void logError(const xqExFull& error) override;

private:
    XDCModelImpl& requireModel() const;

    XDCModelImpl* model_;
    std::map<std::string_view, XDCVarStorage> contents_; // by the texts of atoms
    bool holdsRawText_ = true;
};
