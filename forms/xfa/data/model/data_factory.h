#pragma once

#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/dom/storage/options.h"

// Takes the "datasets" packet, and any XML that comes on its own. Its options are how the
// configuration wants data loaded.
class XFADataModelFactoryImpl final : public XFAModelFactoryImpl {
public:
    XFA_CLASS_ID(29191, XFAModelFactoryImpl)

    XFADataModelFactoryImpl();

    // Whether attributes are data, unless an option says so.
    void setDefaultAttributes(bool areLoaded);
    xqElement newPacketIn(xqNodeImpl& parent); // an element or a document

    bool isPacketName(xqAtom name) override;
    bool isPacketElement(const xqNodeImpl& xml) override;
    XFAModel createModel(XFAAppModelImpl& appModel, xqElementImpl& packet) override;
    xqElement newPacketElement(xqElementImpl& parent) override { return newPacketIn(parent); }
    // "attributes", "record", "startNode", "excludeNS", "window", "range" and "transform", also
    // behind "data_". One that is refused stays as it was.
    void setOptions(const xqString& name, const xqString& value, bool isFixed) override;

private:
    struct Options {
        XFAOptionRecord attributes{"attributes", "delegate|ignore|preserve"};
        XFAOptionRecord record{"record", "%d|%s"};
        XFAOptionRecord startNode{"startNode", "%s"};
        XFAOptionRecord excludeNS{"excludeNS", "%s"};
        XFAOptionRecord window{"window", "%s"};
        XFAOptionRecord range{"range", "%s"};
        XFAOptionRecord transform{"transform", "%s"};
    };

    Options options_;
    xqRef<XFADataTransformations> transformations_ = makeRef<XFADataTransformations>();
};
