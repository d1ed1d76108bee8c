/*
 * Builds XMP packets for the tests and brings results into a form that is easy to compare.
 */
#pragma once

#include "forms/xfa/xmp/toolkit/namespaces.h"
#include "forms/xfa/xmp/xmp_wrapper.h"

#include <string>

using Cases = std::initializer_list<std::pair<std::string, std::string>>;

// Short names for the namespaces that the tests pass to property().
inline const xqString dc = XMPWrapper::DublinCoreNamespace();
inline const xqString desc = XMPWrapper::PromotedDescNamespace();

// The standard namespaces have unusual prefixes here, and "u" is unknown.
inline std::string packetOf(const std::string& properties, const std::string& attributes = {})
{
    using namespace XMPNamespace;
    // The attributes land on the rdf:Description itself, where RDF allows simple properties in
    // short form.
    return std::string{"<x:xmpmeta xmlns:x='"} + meta + "'><rdf:RDF xmlns:rdf='" + rdf
        + "' xmlns:d='" + dublinCore + "' xmlns:b='" + basic + "' xmlns:m='" + mediaManagement
        + "' xmlns:p='" + promotedDesc + "' xmlns:u='urn:u'><rdf:Description rdf:about='' "
        + attributes + ">" + properties + "</rdf:Description></rdf:RDF></x:xmpmeta>";
}

// On one line, with apostrophes.
inline std::string plain(xqString rdf)
{
    return rdf.replaceAll("\n", "").replaceAll("\"", "'").c_str();
}

// The preset "missing" is there to tell an absent property from an empty one.
inline std::string property(const XMPWrapper& xmp, const xqString& ns, const xqString& path)
{
    xqString value = "missing";
    xmp.GetProperty(ns, path, value);
    return value.c_str();
}
