#pragma once

#include "forms/engine/base/io/stream_file.h"

// A stream over memory of its own, for writing and reading back. Closing it drops the content.
class xqMemoryStreamFile : public xqStreamFile {
public:
    xqMemoryStreamFile();

    // The whole content, the position kept. The text has line feeds alone and none at its end;
    // without a character set it is what stands before the first 0.
    xqString getText();
    std::string_view getData(); // until the next change
    std::size_t getSize() { return getData().size(); }
};

// Reads the caller's bytes, which must outlive the stream. Writing raises
// EngineError::fileIsReadOnly.
class xqFixedMemoryStreamFile : public xqStreamFile {
public:
    explicit xqFixedMemoryStreamFile(std::string_view bytes);
};
