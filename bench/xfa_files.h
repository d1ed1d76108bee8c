#pragma once

#include "bench/text_forms.h"
#include "pellumo/support/support.h"
#include "pellumo/view/view.h"

#include <fstream>

// A PDF with that XFA form, in a temporary folder. Both texts stand in the root subform, "form".
inline std::filesystem::path writeXFAForm(
    const std::string& name, const std::string& content, const std::string& data)
{
    const std::string path = std::filesystem::temp_directory_path() / name;
    std::ofstream(path + ".xdp")
        << "<xfa><template xmlns='http://www.xfa.org/schema/xfa-template/3.6/'><subform "
           "name='form'>"
        << content
        << "</subform></template><xfa:datasets "
           "xmlns:xfa='http://www.xfa.org/schema/xfa-data/1.0/'><xfa:data><form>"
        << data << "</form></xfa:data></xfa:datasets></xfa>";
    const std::string command
        = "python3 resources/test-forms/xfa/to_pdf.py " + path + ".xdp " + path + ".pdf";
    if (std::system(command.c_str()) != 0)
        std::abort();
    return path + ".pdf";
}

inline ViewDoc showFile(const std::filesystem::path& file)
{
    const Path path = pellumo::support::createPath(pellumo::support::getDefaultFileSystem(),
        pellumo::internAtom("POSIXPath"), file.c_str(), nullptr);
    const PDDoc document = pellumo::model::openDoc(path, nullptr, nullptr, false);
    pellumo::support::releasePath(nullptr, path);
    return pellumo::view::openDocWindow(document, nullptr);
}
