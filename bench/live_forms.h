/*
 * Writes an XFA template around the given content to the temporary folder, has a Python script
 * turn it into a dynamic PDF, opens that in a window and lets idle work run before the window is
 * handed to the caller.
 */
#pragma once

#include "bench/text_forms.h"
#include "pellumo/support/support.h"
#include "pellumo/view/input.h"
#include "pellumo/view/view.h"

#include <fstream>

// A dynamic XFA form on the screen, with what stands in its root subform. The name is its file's.
inline ViewDoc showLiveForm(const std::string& name, const std::string& content)
{
    const std::string file = std::filesystem::temp_directory_path() / name;
    // The stream is a temporary, so it is flushed and closed at the end of this statement, before
    // the script reads the file.
    std::ofstream(file + ".xdp")
        << "<xfa><template xmlns='http://www.xfa.org/schema/xfa-template/3.6/'>"
           "<subform name='form' layout='tb'><pageSet><pageArea>"
           "<contentArea w='7in' h='9in'/><medium short='8in' long='10in'/></pageArea></pageSet>"
        << content << "</subform></template></xfa>";
    const std::string command
        = "python3 resources/test-forms/xfa/to_pdf.py " + file + ".xdp " + file + ".pdf --dynamic";
    // Without the PDF there is nothing to show or measure, so a failed conversion ends the
    // program.
    if (std::system(command.c_str()) != 0)
        std::abort();

    using namespace pellumo;
    const Path path = support::createPath(
        support::getDefaultFileSystem(), internAtom("POSIXPath"), (file + ".pdf").c_str(), nullptr);
    const PDDoc document = model::openDoc(path, nullptr, nullptr, false);
    support::releasePath(nullptr, path);
    const ViewDoc shown = view::openDocWindow(document, nullptr);
    view::runIdle();
    return shown;
}
