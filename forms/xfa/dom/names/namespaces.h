#pragma once

#include "forms/engine/xml/vocabularies.h"

// The names of the namespaces in XFA's files. A packet's goes on with its version and a slash.
namespace XFANamespace {

inline constexpr auto& schemaBase = xfaSchemaNamespaceBase;
inline constexpr char eventsBase[] = "http://www.xfa.org/schema/xfa-events/";
inline constexpr char events[] = "http://www.xfa.org/schema/xfa-events/1.0";
inline constexpr char templateBase[] = "http://www.xfa.org/schema/xfa-template/";
inline constexpr char formBase[] = "http://www.xfa.org/schema/xfa-form/";
inline constexpr char configBase[] = "http://www.xfa.org/schema/xci/";
inline constexpr char deviceBase[] = "http://www.xfa.org/schema/xdc/";
inline constexpr char localeSetBase[] = "http://www.xfa.org/schema/xfa-locale-set/";
inline constexpr char connectionSetBase[] = "http://www.xfa.org/schema/xfa-connection-set/";
inline constexpr char sourceSetBase[] = "http://www.xfa.org/schema/xfa-source-set/";
inline constexpr char dataBase[] = "http://www.xfa.org/schema/xfa-data/";
inline constexpr char data[] = "http://www.xfa.org/schema/xfa-data/1.0/";
inline constexpr char legacyData[] = "http://www.xfa.com/schema/xfa-data";
inline constexpr auto& dataDescription = dataDescriptionNamespace;
inline constexpr char packageBase[] = "http://www.xfa.org/schema/xfa-package/";
inline constexpr char xmlPackage[] = "urn:pellumo:xml-package:1.0";
inline constexpr char serverContext[] = "urn:pellumo:server-context:1.0";
inline constexpr char xfdfTransition[] = "http://ns.adobe.com/xfdf-transition/";
inline constexpr char xdp[] = "http://ns.adobe.com/xdp/";
inline constexpr char xdpPDF[] = "http://ns.adobe.com/xdp/pdf/";
inline constexpr char xsltDebug[] = "http://www.xfa.org/schema/xfa-xslt-debug/1.0/";
inline constexpr char xhtml[] = "http://www.w3.org/1999/xhtml";
inline constexpr char svg[] = "http://www.w3.org/2000/svg";
inline constexpr char xliff[] = "urn:oasis:names:tc:xliff:document:1.1";

}
