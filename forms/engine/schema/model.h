#pragma once

#include "forms/engine/schema/declarations.h"
#include "forms/engine/xml/document.h"

// What one schema declares. Its nodes must not outlive it.
class xqASModelImpl : public xqASClass<19464, xqASNodeImpl> {
public:
    struct Options {
        xqAtom root; // the only global element to read; null for all
        bool loadsGlobalsOnly = false; // their names, and nothing of their content
        xqString baseLocation; // the folder in which other schemas are looked for
        bool importsSiblings = false; // the other schemas in the same element
        std::int64_t maxResolvedNodes = 100000; // the reading ends there, without an error
        bool loadsIdentityConstraints = true;
    } options;

    xqASModelImpl(xqAtom modelType, xqAtom rootName);
    xqAtom getTypeName() const override { return modelType_; }

    // "root", "load", "baseLoc", "importSiblings", "maxResolvedNodes" or "loadIdentityConstraints";
    // SchemaError::invalidOption for any other.
    void setOption(const xqString& name, const xqString& value);
    // `root="a" load='globals'`, or SchemaError::invalidOption.
    void parseOptions(const xqString& text);

    virtual void load(xqNodeImpl&) { } // one of no known language declares nothing
    // Its content are the global declarations. Null until the model is loaded.
    const xqASElementDeclaration& getRootElementDeclaration() const { return root_; }

protected:
    friend class xqASAppModelImpl;

    xqASElementDeclaration root_;
    xqDocument document_;

private:
    xqAtom modelType_;
};

using xqASModel = xqRef<xqASModelImpl>;

// Makes the models of one schema language.
class xqASModelFactoryImpl : public xqASClass<19465, xqObjImpl> {
public:
    xqASModelFactoryImpl(xqAtom modelType, xqAtom rootName)
        : modelType_(modelType)
        , rootName_(rootName)
    {
    }

    virtual bool accepts(const xqNodeImpl& node) const { return isRootName(node.getNodeName()); }
    virtual xqASModel createModel() const { return makeRef<xqASModelImpl>(modelType_, rootName_); }
    xqAtom getRootName() const { return rootName_; }
    bool isRootName(xqAtom name) const { return name == rootName_; }

private:
    xqAtom modelType_, rootName_;
};

// Offers XML to each of its factories, and keeps the models that they make. Those get its options.
class xqASAppModelImpl final : public xqASClass<19456, xqASModelImpl> {
public:
    xqASAppModelImpl();

    void addModelFactory(xqRef<xqASModelFactoryImpl> factory);
    void load(xqNodeImpl& node) override; // an element, or a document
    void load(xqNodeImpl& node, const xqString& options);
    xqASModelImpl* getModelByType(xqAtom modelType) const; // the first, or null

private:
    bool loadNode(xqNodeImpl& node);

    std::vector<xqRef<xqASModelFactoryImpl>> factories_;
    std::vector<xqASModel> models_;
};
