#pragma once

#include "forms/engine/base/io/file_id.h"

class xqProtocol;

// The local file that stands for the name of an open stream. A temporary copy of an address is
// removed in the end.
class xqLocalCopy {
public:
    xqLocalCopy() = default;
    ~xqLocalCopy();
    xqLocalCopy(const xqLocalCopy&) = delete;
    xqLocalCopy& operator=(const xqLocalCopy&) = delete;

    // The name of the local file; addresses are fetched, and paths from "file:" addresses start
    // behind the root's slash. Raises EngineError::unknownProtocol without a protocol for the
    // address.
    xqString resolve(const xqFileId& file);
    xqString fetch(xqProtocol& protocol, const xqString& url);
    // What is written to the temporary file goes to the address at the upload.
    void prepareUpload(const xqFileId& address, const xqString& temporaryName);
    bool isRemote() const { return isRemote_; }
    void upload(); // nothing for what was local all along

private:
    xqString url_;
    xqString localPath_;
    bool isRemote_ = false;
    bool isTemporary_ = false;
};
