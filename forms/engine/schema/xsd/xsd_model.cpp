/*
 * Loads a schema element into a model in two steps: XSDComposition gathers the schemas that belong
 * together, then XSDReader turns them into declarations under one root. CreateSchemaModel reaches
 * this through a generic loader that is given a single factory.
 */
#include "forms/engine/schema/xsd/xsd_model.h"

#include "forms/engine/base/exceptions.h"
#include "forms/engine/schema/schema_error_ids.h"
#include "forms/engine/schema/xsd/xsd_reader.h"

xqXSDModelImpl::xqXSDModelImpl()
    : xqASClass("XMLSchemaModel"_xa, "schema"_xa)
{
}

// The try covers the whole body, so memory that runs out in either step ends in the same error as
// a node that is no element.
void xqXSDModelImpl::load(xqNodeImpl& schema)
try {
    if (!schema.isElement())
        ThrowEngineError(SchemaError::cannotReadSchema);
    const XSDComposition composition(*asElement(&schema), options);
    root_ = XSDReader(*this, composition).loadSchema();
    namespaces_ = composition.getNamespaces();
} catch (const std::bad_alloc&) {
    ThrowEngineError(SchemaError::cannotReadSchema);
}

xqXSDModelFactoryImpl::xqXSDModelFactoryImpl()
    : xqASClass("XMLSchemaModel"_xa, "schema"_xa)
{
}

bool xqXSDModelFactoryImpl::accepts(const xqNodeImpl& node) const
{
    return node.isElement() && isRootName(node.getLocalName());
}

xqASModel xqXSDModelFactoryImpl::createModel() const
{
    return makeRef<xqXSDModelImpl>();
}

xqXSDModel CreateSchemaModel(xqElementImpl& schema, const xqASModelImpl::Options& options)
{
    const auto loader = makeRef<xqASAppModelImpl>();
    loader->addModelFactory(makeRef<xqXSDModelFactoryImpl>());
    // The options have to be in place before load, which does the reading.
    loader->options = options;
    loader->load(schema);
    return castObject<xqXSDModelImpl>(loader->getModelByType("XMLSchemaModel"_xa));
}
