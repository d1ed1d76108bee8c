#pragma once

#include "forms/engine/base/io/stream_file.h"

#include <memory>
#include <string>

// A compiled XSLT stylesheet, for any number of transformations. What it refers to is read from
// local files only where the stylesheet itself comes from one.
class xqCompiledStylesheet {
public:
    // What is wrong with the stylesheet is told by the first transformation.
    explicit xqCompiledStylesheet(xqStreamFile& stylesheet);
    ~xqCompiledStylesheet();

    // The whole input; the output is UTF-8 and ends with a line feed. Any failure raises
    // XMLError::transformationFailed with its code and text.
    void transform(xqStreamFile& input, xqStreamFile& output) const;
    // Just what the stylesheet makes.
    std::string transformToBytes(xqStreamFile& input) const;

private:
    struct Compiled;
    std::unique_ptr<Compiled> compiled_;
};

// What relative references of the stream's text belong to; empty for memory.
std::string GetStreamBaseURL(const xqStreamFile& stream);
