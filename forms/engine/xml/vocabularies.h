#pragma once

// Namespaces of the layers above that the engine knows, too.

inline constexpr char xfaSchemaNamespaceBase[] = "http://www.xfa.org/schema/";
inline constexpr char dataDescriptionNamespace[] = "http://ns.adobe.com/data-description/";
inline constexpr char dublinCoreNamespace[] = "http://purl.org/dc/elements/1.1/";
