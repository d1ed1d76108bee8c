#pragma once

#include "forms/engine/schema/model.h"

#include <unordered_set>

// A schema of XML Schema, with those that it includes and imports. Its elements are known by their
// local names alone. What can't be read or found is passed over, and so is a declaration where it
// would hold itself.
class xqXSDModelImpl final : public xqASClass<19473, xqASModelImpl> {
public:
    xqXSDModelImpl();

    // The XML stays as it is. SchemaError::invalidElementName for an element with an impossible
    // name, cannotReadSchema without memory.
    void load(xqNodeImpl& schema) override;
    // Its target namespace, or one that it imports.
    bool isKnownNamespace(xqAtom uri) const { return namespaces_.contains(uri); }

private:
    std::unordered_set<xqAtom> namespaces_;
};

using xqXSDModel = xqRef<xqXSDModelImpl>;

class xqXSDModelFactoryImpl final : public xqASClass<19474, xqASModelFactoryImpl> {
public:
    xqXSDModelFactoryImpl();

    bool accepts(const xqNodeImpl& node) const override;
    xqASModel createModel() const override;
};

// Null for an element that is no schema.
xqXSDModel CreateSchemaModel(xqElementImpl& schema, const xqASModelImpl::Options& options = {});
