#pragma once

#include "forms/xfa/dom/protos/protoable_node.h"

// Talks to the content of an exObject while that runs.
class XFAExObjectHandler {
public:
    virtual ~XFAExObjectHandler() = default;
    virtual void setState(const xqString& state) = 0;
    virtual XFAScriptValue getState() = 0;
    virtual XFAScriptValue invoke(
        const xqString& function, std::span<const XFAScriptValue> arguments)
        = 0;
};

// "exObject". SWF content needs version 3.3.
class XFAExObjectImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(31761, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    // Without one, the methods of scripts do nothing. A call that is running keeps the old one.
    void setHandler(std::shared_ptr<XFAExObjectHandler> handler) { handler_ = std::move(handler); }
    std::shared_ptr<XFAExObjectHandler> getHandler() const { return handler_; }

    bool isValidAttribute(XFATag tag, XFAReport report = XFAReport::no,
        const XFAAttributeImpl* value = nullptr) override;
    bool validateVersion(XFAVersion target, XFAAvailability mask, XFADepth depth,
        std::vector<VersionIssue>* issues) override;
    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    std::shared_ptr<XFAExObjectHandler> handler_;
};

// How one piece of SWF content is presented. Lengths are in points.
struct xqExObjSwfData {
    enum class Align : std::uint32_t { near, center, far };
    enum class Activation : std::uint32_t { explicit_, pageCurrent, pageVisible };
    enum class Animation : std::uint32_t { none, linear, oscillating };
    enum class Presentation : std::uint32_t { embedded, windowed };
    enum class Kind : std::uint32_t { other, video, audio };
    struct Resource {
        xqString name;
        std::string bytes; // empty for one that is only named
        Kind kind = Kind::other;
        bool isMain = false;
        bool operator==(const Resource& other) const { return name == other.name; }
    };

    Kind mediaKind = Kind::other;
    std::uint32_t defaultWidth = 288;
    std::uint32_t maxWidth = 576;
    std::uint32_t minWidth = 72;
    std::uint32_t defaultHeight = 216;
    std::uint32_t maxHeight = 432;
    std::uint32_t minHeight = 72;
    Align hAlign = Align::far;
    Align vAlign = Align::near;
    std::uint32_t hOffset = 18;
    std::uint32_t vOffset = 18;
    Activation activation = Activation::explicit_;
    Activation deactivation = Activation::explicit_;
    Animation animationStyle = Animation::none;
    std::int32_t playCount = -1; // none was given
    double speed = 1;
    Presentation presentationStyle = Presentation::embedded;
    bool transparent = false;
    bool passContextClick = false;
    bool hasPoster = false;
    xqString playerVariables;
    bool hasContent = false;
    std::vector<Resource> resources; // by their names

    bool operator==(const xqExObjSwfData&) const = default; // of resources, only the names count
};
