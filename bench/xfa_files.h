#pragma once

#include "bench/viewer.h"
#include "pellumo/view/input.h"

#include <fstream>

// PDFs with XFA forms, written in the root of a clone.

namespace pellumo {

// Both texts stand in the root subform, "form", whose pages have room for 20 rows of half an inch.
// The options are those of to_pdf.py: --dynamic for a form that is drawn live.
inline std::filesystem::path writeXFAForm(
    const std::string& content, const std::string& data, const std::string& options = "")
{
    static int count = 0;
    const std::string file = benchFolder() / std::to_string(++count);
    std::ofstream(file + ".xdp")
        << "<xfa><template xmlns='http://www.xfa.org/schema/xfa-template/3.6/'>"
           "<subform name='form' layout='tb'><pageSet><pageArea><contentArea x='0.5in' y='0.5in' "
           "w='7.5in' h='10in'/><medium stock='letter' short='8.5in' long='11in'/></pageArea>"
           "</pageSet>"
        << content
        << "</subform></template><xfa:datasets "
           "xmlns:xfa='http://www.xfa.org/schema/xfa-data/1.0/'><xfa:data><form>"
        << data << "</form></xfa:data></xfa:datasets></xfa>";
    const std::string command
        = "python3 resources/test-forms/xfa/to_pdf.py " + file + ".xdp " + file + ".pdf " + options;
    if (std::system(command.c_str()) != 0)
        std::abort();
    return file + ".pdf";
}

inline ViewDoc showLiveForm(const std::string& content, const std::string& data = "")
{
    const ViewDoc shown = showFile(writeXFAForm(content, data, "--dynamic"));
    view::runIdle(60);
    return shown;
}

}
