#pragma once

#include "forms/engine/base/xq_string.h"

// Which tool wrote a form. It goes with every step of loading.
class XFACreatorInfo {
public:
    XFACreatorInfo() = default;
    XFACreatorInfo(const xqString& creatorId, const xqString& creatorVersion);

    std::int32_t getCreatorCode() const { return code_; } // 0 for a tool that is not known
    const xqString& getCreatorId() const { return id_; }
    const xqString& getCreatorVersion() const { return version_; }
    std::int64_t getBuild() const { return build_; } // the version's third number

private:
    std::int32_t code_ = 0;
    xqString id_;
    xqString version_;
    std::int64_t build_ = 0;
};
