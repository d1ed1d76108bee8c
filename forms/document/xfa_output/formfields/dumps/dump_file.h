#pragma once

#include "forms/util/strings/form_string.h"
#include "pellumo/api/cos.h"

#include <fstream>
#include <string>

// A text file to which each dump adds a section. Nothing is written where it can't be opened.
class DumpFile {
public:
    DumpFile(const std::string& name, const std::string& header);

    std::ofstream& text() { return text_; }
    DumpFile& indent(std::size_t depth);
    DumpFile& writeCosObjLine(CosObj object); // by which two dumps tell whether it is the same
    DumpFile& writeFixed(Fixed number);

private:
    std::ofstream text_;
};

std::string ToDumpText(const FormString& text); // in UTF-8
