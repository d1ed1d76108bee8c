#pragma once

#include "forms/engine/base/xq_string.h"
#include "forms/util/strings/form_string.h"
#include "pellumo/api/types.h"

#include <map>
#include <string>
#include <utility>
#include <vector>

class ImportMisfits;

// Amounts that somebody has put in the place of what a form in XFA calculates. They hold for his
// entries, and not for those of others that come in.
class XFACorrections {
public:
    explicit XFACorrections(PDDoc document); // before any value is set

    // Those whose amounts would be others now are calculated again, and so are those for which the
    // data have another amount. All are noted.
    void dropOutdated(
        ImportMisfits& misfits, const std::map<std::u16string, FormString>& givenAmounts) const;

private:
    PDDoc document_;
    std::vector<std::pair<FormString, xqString>> results_; // by field, in place of which they stand
};
