/*
 * Keeps one record for each pair of namespace and written name, made when it is first asked for.
 * The lookups differ in their key and in what they check: invalid names get a record as well, with
 * the verdict stored in it, and only GetValidXMLName turns that into an error. It does so before
 * it looks at the prefix.
 */
#include "forms/engine/xml/xml_name.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/messages.h"
#include "forms/engine/locale/char_classes.h"
#include "forms/engine/xml/xml_error_ids.h"
#include "pellumo/api/ascii.h"

#include <unordered_map>

namespace {

struct NameKey {
    xqAtom namespaceURI; // no atom for plain names
    xqAtom qualifiedName;

    friend bool operator==(const NameKey&, const NameKey&) = default;
};

struct NameKeyHash {
    std::size_t operator()(const NameKey& key) const
    {
        // Without the factor, a name equal to its namespace would always hash to 0.
        return key.qualifiedName.hash() ^ key.namespaceURI.hash() * 31;
    }
};

bool isXMLName(xqAtom name)
{
    const xqString text(name);
    // A colon at the end would leave no local name. Elsewhere colons pass, so ":a" and "a:b:c"
    // count as names.
    if (text.isEmpty() || text.lastChar() == ':')
        return false;
    std::size_t position = 0;
    const char32_t first = text.nextCodePoint(position);
    if (first != ':' && first != '_' && !IsLetterOrMark(first))
        return false;
    while (position < text.length()) {
        const char32_t c = text.nextCodePoint(position);
        if (c != '-' && c != '.' && c != '_' && c != ':' && !IsAlphanumeric(c))
            return false;
    }
    return true;
}

XMLName makeName(const NameKey& key)
{
    const std::string_view text = key.qualifiedName.view();
    const std::size_t colon = text.find(':');
    // Even the empty namespace allows the split, and "a:b:c" becomes "a" and "b:c". Only a plain
    // name, which has no namespace atom, stays whole.
    const bool hasColon = colon != std::string_view::npos && key.namespaceURI;
    return {
        .namespaceURI = key.namespaceURI ? key.namespaceURI : ""_xa,
        .qualifiedName = key.qualifiedName,
        .localName = hasColon ? InternAtom(text.substr(colon + 1)) : key.qualifiedName,
        .prefix = hasColon ? InternAtom(text.substr(0, colon)) : ""_xa,
        .namespaceFamily = GetNamespaceFamily(key.namespaceURI),
        .isNamespaceDeclaration = text == "xmlns" || text.starts_with("xmlns:"),
        .isValid = isXMLName(key.qualifiedName),
    };
}

const XMLName* findOrMakeName(const NameKey& key)
{
    // Nodes of static objects may outlive anything, so the names are never taken down.
    static auto& names = *new std::unordered_map<NameKey, const XMLName, NameKeyHash>;
    if (const auto found = names.find(key); found != names.end())
        return &found->second;
    // The map may grow later without moving its elements, so pointers handed out before stay
    // valid.
    return &names.emplace(key, makeName(key)).first->second;
}

}

const XMLName* GetXMLName(xqAtom namespaceURI, xqAtom qualifiedName)
{
    if (!qualifiedName)
        ThrowEngineError(EngineError::internal);
    // No namespace and the empty one share a record this way, apart from that of the plain name,
    // whose key keeps the null atom.
    return findOrMakeName({namespaceURI ? namespaceURI : ""_xa, qualifiedName});
}

const XMLName* GetPlainXMLName(xqAtom name)
{
    return findOrMakeName({xqAtom(), name});
}

const XMLName* GetValidXMLName(xqAtom namespaceURI, xqAtom qualifiedName, bool isAttribute)
{
    const XMLName* name = GetXMLName(namespaceURI, qualifiedName);
    // Called for its exception alone, as the verdict is known.
    if (!name->isValid)
        IsValidXMLName(qualifiedName, true);
    CheckPrefixedName(*name, isAttribute);
    return name;
}

xqAtom GetNamespaceFamily(xqAtom namespaceURI)
{
    const std::string_view uri = namespaceURI.view();
    const std::size_t size = uri.size();
    // Takes just one digit on each side of the point: "x/2.8/" becomes "x/", while "x/2.10/" stays
    // as it is.
    const bool hasVersion = size >= 4 && uri[size - 1] == '/' && isASCIIDigit(uri[size - 2])
        && uri[size - 3] == '.' && isASCIIDigit(uri[size - 4]);
    return hasVersion ? InternAtom(uri.substr(0, size - 4)) : namespaceURI;
}

bool IsValidXMLName(xqAtom qualifiedName, bool throws)
{
    const bool isValid = isXMLName(qualifiedName);
    if (!isValid && (throws || qualifiedName.isEmpty()))
        ThrowEngineMessage(xqMessage(XMLError::invalidName, qualifiedName));
    return isValid;
}

void CheckPrefixedName(const XMLName& name, bool isAttribute)
{
    if (!name.isPrefixed() || !name.namespaceURI.isEmpty())
        return;
    // An attribute "xmlns:p" passes, in capitals too; an element of that name doesn't.
    if (!isAttribute || xqString(name.qualifiedName).compareNoCase("xmlns:", 6) != 0)
        ThrowEngineError(XMLError::unboundPrefix);
}
