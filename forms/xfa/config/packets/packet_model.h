#pragma once

#include "forms/xfa/dom/model/app_model.h"

// What tells one kind of small packet from another.
struct XFAPacketKind {
    XFATag tag; // whose name is the model's, and behind "$" its shortcut
    const char* namespaceBase;
    const char* currentVersion; // of new packets: "2.8"
    XFAVersion highestVersion;
    const XFASchema& (*getSchema)();
    // The version of the namespace that is written beside a template of that version. Null for a
    // packet that keeps its own.
    XFAVersion (*versionBeside)(XFAVersion);

    // The namespace of new packets.
    xqAtom getNamespace() const;
    xqAtom getShortcut() const;
    xqElement newPacketElement(xqElementImpl& parent) const;
};

class XFAPacketModelImpl : public XFAModelImpl {
public:
    XFAPacketModelImpl(const XFANodeInit& init, const XFAPacketKind& kind);

    // Its nodes can be found by their ids, and have their prototypes.
    void loadPacket(xqElementImpl& packet, const XFACreatorInfo& creator) override;
    void loadNode(XFANodeImpl& parent, xqNodeImpl& xml, const XFACreatorInfo& creator) override;

    xqAtom getNS() override;
    xqAtom getBaseNS() override { return namespaceBase_; }
    xqAtom getCurrentNS() override { return kind_.getNamespace(); }
    XFAVersion getHighestVersion() override { return kind_.highestVersion; }

protected:
    // May log XFAError::unknownAttribute.
    void checkAttributeName(XFANodeImpl& node, const xqAttrImpl& attribute);
    // Offers the mapper the text of each element that the test takes for a reference.
    void mapReferences(
        ReferenceMapper& mapper, bool (*isReference)(XFANodeImpl& element, const xqString& text));

private:
    const XFAPacketKind& kind_;
    xqAtom namespaceBase_;
};

// For a model class with a `kind`.
template <class ModelClass> class XFAPacketFactoryImpl : public XFAModelFactoryImpl {
public:
    using Model = ModelClass;

    XFAPacketFactoryImpl()
        : XFAModelFactoryImpl(
            Model::kind.tag, GetXFATagAtom(Model::kind.tag), Model::kind.getShortcut())
    {
    }
    XFAModel createModel(XFAAppModelImpl& appModel, xqElementImpl& packet) override
    {
        return makeRef<Model>(XFANodeInit{&appModel, nullptr, &packet});
    }
    xqElement newPacketElement(xqElementImpl& parent) override
    {
        return Model::kind.newPacketElement(parent);
    }
};

enum class XFACreate : bool { no, yes };
enum class XFAAmongSeveral : bool { first, last };

// Null when the document has no such model, and none is to be made.
template <class Factory>
typename Factory::Model* GetXFAPacketModel(
    XFAAppModelImpl& appModel, XFACreate create, XFAAmongSeveral which)
{
    typename Factory::Model* found = nullptr;
    for (XFANodeImpl* child : appModel.children())
        if (auto* model = castObject<typename Factory::Model>(child);
            model && (!found || which == XFAAmongSeveral::last))
            found = model;
    if (found || create == XFACreate::no)
        return found;
    const XFAModel made = appModel.ensureModel(*makeRef<Factory>());
    appModel.notifyPeers(XFANotification::childAdded, made->getClassName(), made.get());
    return GetXFAPacketModel<Factory>(appModel, XFACreate::no, which);
}
