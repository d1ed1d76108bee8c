#pragma once

#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/data/transform/reshaping.h"

#include <deque>

class RecordStylesheet;

// Decides of each XML node whether it is data, of which kind and under which name, and makes its
// node. It keeps its own stack, so that it can stop behind a record and go on later, and so that no
// file is too deep for it.
class XFADataLoader {
public:
    explicit XFADataLoader(XFADataModelImpl& model);
    ~XFADataLoader();

    // For a whole packet or import: the window gets its records. The source is the file that the
    // XML came from, if any.
    void collectRecords(const xqString& source);
    // Each of these only says what is to be loaded.
    void begin(XFANodeImpl& parent, xqNodeImpl& xml);
    void beginChildren(XFANodeImpl& parent, xqElementImpl& element);
    void beginBesideData(xqElementImpl& element, const xqString& source);
    void beginContent(XFADataNodeImpl& node); // its attributes too
    // To the end, or forward only to the end of the next record. False when no record stopped it.
    bool run();
    void loadAttribute(XFANodeImpl& node, xqAttrImpl& attribute, DataGroupChain& chain);

private:
    // An element whose children are being loaded.
    struct Frame {
        enum class Kind { start, transparent, dissolved, packet, data };
        Kind kind;
        XFANodeImpl* node; // takes the children
        XFANode held; // that one, unless it is the model, which holds the loader
        xqNode xml;
        xqNode next; // the child to load
        DataGroupChain* chain = &ownChain; // of the frame that made `node`
        DataGroupChain ownChain;
        bool loadsOneChild = false;
        bool mayHoldRecords = false;
        bool loadsAttributes = false;
        bool isRecord = false;
    };
    struct Place;

    Frame& push(Frame::Kind kind, XFANodeImpl& node, xqNodeImpl* xml);
    void open(Frame& above, xqNodeImpl& xml);
    void openTransparent(Frame& above, xqElementImpl& element, Frame::Kind kind);
    Place findPlace(Frame& above, xqElementImpl& element);
    bool loadSecurityNode(XFANodeImpl& parent, xqElementImpl& element);
    void openElement(const Place& place, xqElement element,
        const XFADataTransformations::Effect& effect, xqAtom name);
    void openRecord(XFADataGroupImpl& group, xqElement& element, bool flattens);
    void loadAttributes(Frame& frame);
    void loadValue(XFANodeImpl& parent, xqNodeImpl& xml, DataGroupChain& chain);
    bool close();
    XFANodeImpl& ensureDataRoot(xqDocumentImpl& document);
    const XFADataTransformations::Effect& effectOn(const xqNodeImpl& xml) const;

    template <class Condition> void readUntil(const Condition& isEnough);
    void readEnoughOf(xqElementImpl& element);
    xqNodeImpl* siblingAfter(xqNodeImpl& xml);

    XFADataModelImpl& model_;
    std::deque<Frame> frames_;
    xqString source_;
    bool collectsRecords_ = false;
    xqDocument forwardDocument_; // when it is read forward only
    std::unique_ptr<RecordStylesheet> stylesheet_;
};
