#pragma once

#include "forms/document/xfa_form/mirror/entered_values.h"
#include "forms/engine/base/xq_string.h"
#include "forms/xfa/dom/node/node_ref.h"

#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

class XFAFormModelImpl;
class XFAFormNodes;

// What somebody has sent, while others read his form for it. Its scripts run, since they name the
// items of lists and fill what has no data; what they change of his answers is taken back.
class XFASentAnswers {
public:
    void remember(XFAFormModelImpl& form); // before any script runs
    // That scripts have removed. Answers with the new parts of the form, by those that are gone.
    using Partners = std::unordered_map<const XFANodeImpl*, XFANode>;
    Partners putRowsBack();
    void leaveRows(const XFANodeImpl& manager); // as the scripts have made them
    // With `fillsGaps`, what he has left empty may have a value now.
    void restore(bool fillsGaps);
    // His viewer has run no scripts: totals are those of what the form said before, and are
    // replaced.
    bool areTotalsOld = false;
    // What follows from the answers is another value than was sent, which is replaced as well.
    void replace(const XFANodeImpl& field);
    bool isReplaced(const XFANodeImpl& field) const { return replaced_.contains(&field); }
    bool has(const XFANodeImpl& field) const { return answered_.contains(&field); }
    using Values = std::vector<std::pair<XFANode, xqString>>;
    Values listReplacedTotals() const; // as they were sent; some may be the same now
    // What was answered in rows that are gone, since the form calculates how many there are.
    std::vector<XFAOwnValue> listRemoved() const;

private:
    bool isAnswered(const XFANodeImpl& part) const;
    void addOwnValues(XFAFormModelImpl& form, const XFAFormNodes& nodes);

    struct Rows {
        XFANode manager;
        std::vector<XFANode> instances;
    };
    std::vector<XFAEnteredValue> values_;
    std::vector<Rows> rows_;
    // What nobody can have answered, such as hidden prices, by the names of the fields.
    std::vector<std::pair<std::string, xqString>> ownValues_;
    std::unordered_set<const XFANodeImpl*> answered_; // not left empty, nor old totals
    std::unordered_set<const XFANodeImpl*> replaced_;
};
