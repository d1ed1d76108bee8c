#pragma once

#include "forms/engine/base/io/file_id.h"

#include <optional>

class XFAService {
public:
    virtual ~XFAService() = default;
    // XFAError::unknownOption for an option that it doesn't have.
    virtual void setOption(const xqString& name, const xqString& value, bool isFixed = false);
};

// Where the files are looked for that a configuration names.
struct XFAUriPath {
    xqString firstPath;
    xqString secondPath;

    // Nothing when there is no such file.
    std::optional<xqFileId> resolve(const xqString& name) const;
};
