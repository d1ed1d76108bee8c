#pragma once

#include "forms/engine/base/io/memory_stream.h"
#include "forms/engine/xml/io/xml_loader.h"
#include "forms/engine/xml/io/xml_writer.h"
#include "forms/engine/xml/query/xpath.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <sstream>

inline xqDocument parse(std::string_view text)
{
    xqFixedMemoryStreamFile stream(text);
    return LoadXML(stream);
}

inline std::string save(xqDocumentImpl& document)
{
    xqMemoryStreamFile stream;
    SaveXML(document, stream, nullptr, {.writesKept = true});
    return std::string(stream.getData());
}

inline std::vector<xqNode> selectAll(const xqDocument& document, const std::string& expression)
{
    return document->getXPathEvaluator().evaluate(xqString(expression), *document)->getNodes();
}

// The first element of that local name.
inline xqElement named(const xqDocument& document, const std::string& name)
{
    return asElement(selectAll(document, "//*[local-name()='" + name + "']").at(0).get());
}

// A folder in which other programs run.
class Workbench {
public:
    Workbench()
    {
        std::string name = std::filesystem::temp_directory_path() / "pellumo-security-XXXXXX";
        folder = mkdtemp(name.data());
    }
    ~Workbench() { std::filesystem::remove_all(folder); }

    void write(const std::string& name, std::string_view bytes) const
    {
        std::ofstream(folder / name, std::ios::binary) << bytes;
    }
    std::string read(const std::string& name) const
    {
        return (std::ostringstream() << std::ifstream(folder / name, std::ios::binary).rdbuf())
            .str();
    }

    struct Outcome {
        bool succeeded;
        std::string output;
        std::string errors;
    };
    Outcome run(const std::string& command) const
    {
        const int status = std::system(
            ("cd " + folder.string() + " && { " + command + "; } >output 2>errors").c_str());
        return {status == 0, read("output"), read("errors")};
    }

    std::filesystem::path folder;
};
