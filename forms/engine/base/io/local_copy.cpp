/*
 * Finds the local file for a name, fetching addresses through their protocol, and sends a written
 * temporary file back. resolve, fetch or prepareUpload records the address and the local name;
 * upload and the destructor work from these.
 */
#include "forms/engine/base/io/local_copy.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/engine/base/exceptions.h"
#include "forms/engine/base/io/protocol.h"
#include "forms/engine/base/io/url.h"

xqLocalCopy::~xqLocalCopy()
{
    if (!isTemporary_)
        return;
    try {
        xqFileId(localPath_).remove();
    } catch (...) {
    }
}

xqString xqLocalCopy::resolve(const xqFileId& file)
{
    url_ = file.getName();
    // A protocol found by name comes first, even for a "file:" address.
    if (url_.containsChar(':'))
        if (xqProtocol* protocol = LookupNamedProtocol(ParseUrl(url_).scheme))
            return fetch(*protocol, url_);
    if (IsFileUrl(url_))
        return localPath_ = CutFileUrl(url_);
    if (!url_.find("://"))
        return localPath_ = url_;
    if (xqProtocol* protocol = LookupProtocol(ParseUrl(url_).scheme))
        return fetch(*protocol, url_);
    ThrowEngineError(EngineError::unknownProtocol);
}

xqString xqLocalCopy::fetch(xqProtocol& protocol, const xqString& url)
{
    url_ = url;
    localPath_ = protocol.getLocalCopy(url);
    isRemote_ = true;
    // A protocol may answer with the very file that the address names.
    const xqString path = ParseUrl(url_).path;
    // Such a file must not be removed by the destructor. The name may come with or without the
    // root's slash, so both forms are compared.
    isTemporary_
        = localPath_.compareNoCase(path) != 0 && localPath_.compareNoCase(RestoreRoot(path)) != 0;
    return localPath_;
}

void xqLocalCopy::prepareUpload(const xqFileId& address, const xqString& temporaryName)
{
    url_ = address.getName();
    localPath_ = temporaryName;
    isRemote_ = isTemporary_ = true;
}

void xqLocalCopy::upload()
{
    if (!isRemote_)
        return;
    xqProtocol* protocol = LookupProtocol(ParseUrl(url_).scheme);
    if (!protocol)
        ThrowEngineError(EngineError::unknownProtocol);
    protocol->putFile(localPath_, url_);
}
