#pragma once

#include "forms/engine/xml/query/xslt.h"
#include "forms/xfa/dom/storage/forward_load.h"

// What each record of a forward load goes through, and the file that tells what came of it.
class RecordStylesheet {
public:
    explicit RecordStylesheet(const XFAForwardLoad& load);
    ~RecordStylesheet(); // only then is the file whole

    bool isGiven() const { return static_cast<bool>(stylesheet_); }
    // The result stands in the record's place. Raises XMLError::invalidTransformation when there is
    // none.
    xqElement transform(xqElementImpl& record);

private:
    void writeResult(const xqNodeImpl& result);

    std::unique_ptr<xqCompiledStylesheet> stylesheet_;
    std::unique_ptr<xqStreamFile> debugOutput_;
};
