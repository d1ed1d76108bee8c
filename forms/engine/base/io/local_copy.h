#pragma once

#include "forms/engine/base/io/file_id.h"

// The local file that stands for the name of an open stream. A temporary copy of an address is
// removed in the end.
class xqLocalCopy {
public:
    xqLocalCopy() = default;
    ~xqLocalCopy();
    xqLocalCopy(const xqLocalCopy&) = delete;
    xqLocalCopy& operator=(const xqLocalCopy&) = delete;

    // The name of the file to open; addresses are fetched. Raises 16654 without a protocol for them.
    xqString resolve(const xqFileId& file);
    // What is written to the temporary file goes to the address when the stream is closed.
    void prepareUpload(const xqFileId& address, const xqString& temporaryName);
    void upload();

private:
    xqString url_;
    xqString localPath_;
    bool isTemporary_ = false;
};
