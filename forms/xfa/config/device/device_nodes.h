#pragma once

#include "forms/xfa/dom/protos/protoable_node.h"

// `ESC`, `LF`, `CR` and `FF`, which all have the tag of `controlCode`.
class XDCControlCodeImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31237, XFAProtoableNodeImpl)

    explicit XDCControlCodeImpl(const XFANodeInit& init);

    xqString getCharacter() const; // by its element's name; XFAError::invalidValue for any other

    XFAAttribute createAttributeValue(XFATag tag, const xqString& text) override;
    XFAAttribute getDefaultAttribute(XFATag tag) override;
};

// Known by its element's name, whatever "name" says.
class XDCSectionImpl : public XFAProtoableNodeImpl {
public:
    explicit XDCSectionImpl(const XFANodeInit& init);
    xqAtom getName() override { return getClassName(); }
};

class XDCDeviceInfoImpl final : public XDCSectionImpl {
public:
    XFA_CLASS_ID(31238, XDCSectionImpl)

    using XDCSectionImpl::XDCSectionImpl;
};

class XDCPdlImpl final : public XDCSectionImpl {
public:
    XFA_CLASS_ID(31241, XDCSectionImpl)

    using XDCSectionImpl::XDCSectionImpl;
};

class XDCRenderLibImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31243, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;
};

// How a stroke of its name is drawn.
class XDCLineStyleImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31240, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    // The lengths of dashes and gaps in turn. Raises XFAError::malformedValue for a word that is no
    // integer.
    std::vector<std::int32_t> getPattern();
};

class XDCOptionImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31244, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    xqString getValue() const;
    void setValue(const xqString& text);

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }
};

// Stands for the variable of its name, whose content "$vars" has.
class XDCVarImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31245, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    xqString getValue(); // empty for binary content
    void setValue(const xqString& text);
    XFACharEncoding getTextEncoding() const { return textEncoding_; }
    void setTextEncoding(XFACharEncoding encoding) { textEncoding_ = encoding; }

private:
    XFACharEncoding textEncoding_ = XFACharEncoding::none;
};

// `seq`: a piece of output, made of texts, control codes, variables and other sequences.
class XDCSeqImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31242, XFAProtoableNodeImpl)

    explicit XDCSeqImpl(const XFANodeInit& init);

    // The script of each sequence runs first. Raises XFAError::basedOnItself for one that is made
    // of itself.
    xqString getValue();
    void setValue(const xqString& text); // in place of all that it has
    void runRenderCalcIfScripted();

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    bool isCalculating_ = false;
};

using XDCControlCode = xqRef<XDCControlCodeImpl>;
using XDCDeviceInfo = xqRef<XDCDeviceInfoImpl>;
using XDCLineStyle = xqRef<XDCLineStyleImpl>;
using XDCOption = xqRef<XDCOptionImpl>;
using XDCVar = xqRef<XDCVarImpl>;
