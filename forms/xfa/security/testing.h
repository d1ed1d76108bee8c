#pragma once

#include "forms/engine/base/base64.h"
#include "forms/engine/base/testing.h"
#include "forms/xfa/security/pki/host_pki.h"
#include "forms/xfa/security/xml/testing.h"
#include "pellumo/security/testing.h"
#include "pellumo/testing/plugin_test.h"

// The host's PKI with a person at it, and xmlsec1 beside the keys.
struct SecurityTest : pellumo::PluginTest {
    const pellumo::Workbench& bench = pellumo::keys();
    pellumo::KeyHolder person;
    piXFAPellumoPKI pki;

    // What it writes for the file; a failure unless it succeeds.
    std::string xmlsec(const std::string& arguments, std::string_view file) const
    {
        bench.write("in.xml", file);
        const auto outcome = bench.run("xmlsec1 " + arguments + " in.xml");
        EXPECT_TRUE(outcome.succeeded) << arguments << "\n" << outcome.errors << file;
        return outcome.output;
    }
    xqString certificate(const std::string& name) const
    {
        return EncodeBase64(bench.read(name + ".cer"), true);
    }
};

// With its first occurrence replaced, which must be there.
inline std::string replaced(std::string text, std::string_view part, std::string_view with)
{
    return text.replace(text.find(part), part.size(), with);
}

// The file without one element or attribute, for each of those that the expression selects.
inline std::vector<std::pair<std::string, std::string>> withEachMissing(
    const std::string& file, const std::string& expression)
{
    std::vector<std::pair<std::string, std::string>> files;
    const std::size_t count = selectAll(parse(file), expression).size();
    for (std::size_t i = 0; i < count; ++i) {
        const xqDocument document = parse(file);
        const xqNode node = selectAll(document, expression)[i];
        if (auto* attribute = castObject<xqAttrImpl>(node.get()))
            attribute->getOwnerElement()->removeAttributeNode(attribute);
        else
            node->getParentNode()->removeChild(node.get());
        files.emplace_back(node->getNodeName().view(), save(*document));
    }
    return files;
}
