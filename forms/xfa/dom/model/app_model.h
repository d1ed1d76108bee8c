#pragma once

#include "forms/xfa/dom/model/model_factory.h"

#include <functional>

// `xfa`: the root of one document. Its children are the models of the packets, and the packets
// that no factory knows.
class XFAAppModelImpl final : public XFAModelImpl {
public:
    XFA_CLASS_ID(29319, XFAModelImpl)

    XFAAppModelImpl(); // with "$event"; also: CreateXFAAppModel
    ~XFAAppModelImpl() override;

    // What the document's layer decides.
    struct Settings {
        XFAVersion targetVersion = newestXFAVersion;
        XFAOutputBelow outputBelow = XFAOutputBelow::warn;
        XFASourceAbove sourceAbove = XFASourceAbove::warn;
        XFASourceBelow sourceBelow = XFASourceBelow::update;
        bool recordsOriginalNamespace = true;
        bool checksRichTextVersion = false; // of what comes from other documents
        bool resolvesUseHref = true;
        bool holdsUseBack = false;
        // A fragment's copy is left out of what is saved, and its "usehref" stays.
        bool keepsReferences = false;
        // The template of the document that the node's "usehref" names, or null; the resolver keeps
        // it alive. Without it no other document is loaded.
        std::function<XFAModel(XFANodeImpl& node)> fragmentResolver;
        std::function<void()> beforeSave; // of any node
    } settings;

    // Each takes the place of the one for the same packet or language; the handler is copied.
    void addFactory(const XFAModelFactory& factory);
    void addScriptHandler(const XFAScriptHandler& handler);
    void addPseudoModel(xqAtom shortcut, const XFAPseudoModel& pseudoModel); // the first one counts
    void removePseudoModel(xqAtom shortcut);
    void releasePseudoModelDispatchers();

    // An empty packet for each factory, in place of all that it had.
    void newDocument();
    // The factory's model, of an empty packet if there was none.
    XFAModelImpl* ensureModel(XFAModelFactoryImpl& factory);

    void addCompatibilityFlags(XFACompatibilityFlags flags);
    void clearCompatibilityFlags();
    bool testCompatibilityFlags(XFACompatibilityFlags flags) const; // any of its own
    bool isCompatibilityFlagSet(XFACompatibilityFlag flag) override; // the template's

    XFAPseudoModelImpl* getPseudoModel(xqAtom shortcut) override;
    std::span<const XFAModelFactory> getFactories() override;
};

using XFAAppModel = xqRef<XFAAppModelImpl>;
