#pragma once

#include "forms/xfa/config/device/device_nodes.h"
#include "forms/xfa/config/packets/packet_model.h"
#include "forms/xfa/dom/events/dispatcher_map.h"

#include <map>
#include <unordered_map>

class XDCVarPseudoModelImpl;
class xqCharConverter;

// `$xdc`: what the device can do for which a form is rendered, and the language that it speaks.
class XDCModelImpl final : public XFAPacketModelImpl {
public:
    XFA_CLASS_ID(31233, XFAPacketModelImpl)
    static const XFAPacketKind kind;

    explicit XDCModelImpl(const XFANodeInit& init); // with "$vars"
    ~XDCModelImpl() override;

    // "1" is true and "0" false. Empty where the device says nothing, and the asker's default
    // holds. The options stay as they were at the first question.
    xqAtom getDeviceOption(xqAtom name)
    {
        // A device without options may get some, but isn't searched for each object of a page.
        if (options_.empty()) {
            if (!haveChildrenChanged() && !(deviceInfo_ && deviceInfo_->haveChildrenChanged()))
                return noValue_;
            keepOptions();
        }
        const auto found = options_.find(name);
        return found != options_.end() ? found->second : noValue_;
    }
    xqString getDeviceOptionText(std::string_view name);
    std::vector<XFANode> collectBarcodeDefinitions();
    // Ranges of characters, by typeface.
    std::multimap<xqString, xqString> collectRasterSubstitutionFonts();
    // The children of its `deviceInfo` with that tag: fonts, units, line styles.
    std::vector<XFANode> collectDeviceInfo(XFATag tag);

    // Latin 1 for an encoding that is not known, which is logged once as
    // XFAError::unknownCharacterSet.
    const xqCharConverter& getOutputConverter();
    std::string encodeOutputText(const xqString& text, const xqCharConverter* converter = nullptr);

    // Variables. Each of these declares one that is new. Their contents are in "$vars".

    XDCVarImpl& declareVar(xqAtom name, XFACharEncoding encoding, bool initialises);
    void setVar(xqAtom name, const xqString& text);
    XDCVarImpl& getVar(xqAtom name);
    XDCVarPseudoModelImpl& getVarPseudoModel() const { return *contents_; }

    void runRenderCalc(XFANodeImpl& node);

    void loadPacket(xqElementImpl& packet, const XFACreatorInfo& creator) override;
    void loadNode(XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator) override;
    bool normalizeTextChild(
        XFANodeImpl& parent, xqNode& child, const XFACreatorInfo& creator) override;
    void detach(XFADispatchers dispatchers) override; // "$vars" goes with it

private:
    using Options = std::unordered_map<xqAtom, xqAtom>;

    Options readOptions();
    void keepOptions();
    void loadInitVar(const xqElementImpl& element);
    void checkAttributes(XFANodeImpl& node, xqElementImpl& element);

    Options options_;
    const xqAtom noValue_ = ""_xa;
    XFANode deviceInfo_; // in which no option was found
    std::unique_ptr<xqCharConverter> outputConverter_;
    std::unordered_map<xqAtom, XDCVar> variables_;
    xqRef<XDCVarPseudoModelImpl> contents_;
    std::optional<XFAEventId> renderCalc_;
};

using XDCModel = xqRef<XDCModelImpl>;

class XDCModelFactoryImpl final : public XFAPacketFactoryImpl<XDCModelImpl> {
public:
    XFA_CLASS_ID(31236, XFAModelFactoryImpl)
};

const XFASchema& GetXDCSchema();
xqRef<XDCModelFactoryImpl> NewXDCModelFactory();
// Null when the document has none, and none is to be made.
XDCModelImpl* GetXDCModel(XFAAppModelImpl& appModel, XFACreate create = XFACreate::no);
