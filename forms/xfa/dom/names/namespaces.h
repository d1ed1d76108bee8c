#pragma once

// The names of the namespaces in XFA's files. A packet's goes on with its version and a slash.
namespace XFANamespace {

inline constexpr char schemaBase[]
    = "http://www.xfa.org/schema/"; // also: GetXFASchemaNamespaceBase
inline constexpr char eventsBase[] = "http://www.xfa.org/schema/xfa-events/";
inline constexpr char events[] = "http://www.xfa.org/schema/xfa-events/1.0";
inline constexpr char templateBase[] = "http://www.xfa.org/schema/xfa-template/";
inline constexpr char data[]
    = "http://www.xfa.org/schema/xfa-data/1.0/"; // also: GetXFADataNamespaceAtom
inline constexpr char xliff[] = "urn:oasis:names:tc:xliff:document:1.1";

}
