/*
 * Keeps texts by path and number in one store, which find reads and put writes without checks of
 * their own. The public getters and setters check the arguments first; those for extended
 * properties also need a parser and load the properties document beforehand where that is still to
 * be done. An update copies the whole store, so that abandoning it is a plain move back.
 */
#include "forms/package/property_store.h"

#include "forms/package/package.h"
#include "forms/package/package_exception.h"
#include "forms/package/utf8_text.h"

#include <utility>

namespace pkg {
namespace {

// The numbers 0 to 2 belong to entries, so 1 passes for "a.txt" and throws badArgument for "/".
void requireBasic(std::string_view path, std::int32_t id)
{
    const bool isOfEntry = id >= kPkgPropDate && id <= kPkgPropExtra && path != "/";
    if (!isOfEntry && id != kPkgPropComment)
        throw PackageException(PackageError::badArgument);
}

void requireExtended(std::string_view path, std::int32_t id)
{
    if (id < kPkgPropDateTime || id > kPkgPropMacCreator || path == "/")
        throw PackageException(PackageError::badArgument);
}

}

std::string PkgPropertyMgr::find(std::string_view path, std::int32_t id, bool* isChanged) const
{
    const auto properties = store_.byPath.find(path);
    if (properties == store_.byPath.end())
        return {};
    const auto found = properties->second.find(id);
    if (found == properties->second.end())
        return {};
    if (isChanged)
        *isChanged = found->second.isChanged;
    return found->second.value;
}

void PkgPropertyMgr::put(std::string_view path, std::int32_t id, std::string value, bool isChanged)
{
    auto properties = store_.byPath.find(path);
    if (properties == store_.byPath.end())
        properties = store_.byPath.try_emplace(std::string(path)).first;
    properties->second[id] = {isChanged, std::move(value)};
}

std::string PkgPropertyMgr::getProperty(
    std::string_view path, std::int32_t id, bool* isChanged) const
{
    requireBasic(path, id);
    return find(path, id, isChanged);
}

void PkgPropertyMgr::setProperty(
    std::string_view path, std::int32_t id, std::string value, bool fromArchive)
{
    requireBasic(path, id);
    put(path, id, std::move(value), !fromArchive);
}

std::string PkgPropertyMgr::getExtendedProperty(
    std::string_view path, std::int32_t id, bool* isChanged)
{
    if (!package_.getXMLParser())
        throw PackageException(PackageError::unsupported);
    requireExtended(path, id);
    if (!store_.isLoaded)
        loadDocument();
    return find(path, id, isChanged);
}

void PkgPropertyMgr::setExtendedProperty(
    std::string_view path, std::int32_t id, std::string value, bool fromDocument)
{
    if (!package_.getXMLParser())
        throw PackageException(PackageError::unsupported);
    if (!inUpdate_ && !fromDocument)
        throw PackageException(PackageError::notInUpdate);
    requireExtended(path, id);
    if (!isXMLText(path) || !isXMLText(value))
        throw PackageException(PackageError::badArgument);
    // A client's value has to come after the document's, which would otherwise replace it when the
    // document is loaded later. A value from the document must not start the loading again.
    if (!store_.isLoaded && !fromDocument)
        loadDocument();
    put(path, id, std::move(value), true);
}

void PkgPropertyMgr::beginUpdate()
{
    // The copy has isLoaded, too: a document first loaded during the update counts as not loaded
    // once that is abandoned.
    snapshot_ = store_;
    inUpdate_ = true;
}

void PkgPropertyMgr::endUpdate()
{
    snapshot_ = {};
    inUpdate_ = false;
}

// Needs a beginUpdate before it: without one the snapshot is empty, and so would be the store.
void PkgPropertyMgr::abandonUpdate()
{
    store_ = std::move(snapshot_);
    endUpdate();
}

}
