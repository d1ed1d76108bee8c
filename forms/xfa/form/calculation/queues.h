#pragma once

#include "forms/xfa/form/model/form_model.h"

#include <deque>
#include <functional>
#include <optional>
#include <set>
#include <unordered_map>

// The calculations and validations that are due, and the runs that work them off. In one run a node
// is validated eleven times at most, and calculated as often where it has become due through its
// own result or after an error: that ends scripts that read each other. A table in which each row
// reads the one above is settled, however long it is.
class XFAFormQueues {
public:
    explicit XFAFormQueues(XFAFormModelImpl& form);
    ~XFAFormQueues();

    void clear(); // with all that scripts have read
    // No calculation of these is due any more, until something that it reads changes again.
    void dropCalculations(const std::function<bool(const XFANodeImpl&)>& isDropped);
    bool runCalculations(bool all, XFAValidateService* handler, bool isForced);
    bool runValidations(
        XFAValidateService* handler, XFANodeImpl* root, XFADepth depth, bool isForced);
    bool isInRun() const { return depth_ > 0; }
    bool forcesCalculations() const { return forcesCalculations_; }
    bool forcesValidations() const { return forcesValidations_; }
    // The run's handler, else the form's service; may be null.
    std::shared_ptr<XFAValidateService> getHandler() const;

    // Collects the scripts of the container and all in it, the children first. Those of an
    // exclusion group's members are due only with the whole form's.
    void collectScripts(XFANodeImpl& node);
    // The same for what appears or goes, with no null test.
    void wake(XFANodeImpl& node);
    // True while it is inactive. Its scripts become due when what is around it is active again.
    bool mustWait(XFANodeImpl& node);
    // For what has just got a dispatcher. Its first validation has no null test.
    void addNewCalculation(XFANodeImpl& node) { calculations_.add(node); }
    void addNewValidation(XFANodeImpl& node) { newValidations_.emplace_back(&node); }
    // What has failed may need what comes later; false when it has had its turns.
    bool retryCalculation(XFANodeImpl& node);
    void addValidationStateChange(XFANodeImpl& node) { changedStates_.emplace_back(&node); }
    // Somebody has entered a value in place of a result. When nothing else is due, the field is
    // calculated again if he has entered that very result, or nothing.
    void addCorrection(XFANodeImpl& node);
    bool isCalculatingProperty = false; // for the message of what fails
    // Hears what a field would be if no signature locked it. May be null.
    std::function<void(XFANodeImpl& field, const xqString& result)> lockedResult;
    // Hears what a script has made of the present date or time; true where the field keeps its
    // value all the same. `calculateAgain` has the result at another time of calculations. May be
    // null.
    std::function<bool(XFANodeImpl& field, const xqString& result,
        const std::function<std::string()>& calculateAgain)>
        keepsFromToday;

    // A run of a script, of which the last one counts. While it lives, the dispatcher's node is due
    // again once something changes that it has read, in a way that matters to a script.
    class Reading {
    public:
        Reading(XFAFormQueues& queues, XFAScriptDispatcher& dispatcher);
        ~Reading();
        Reading(const Reading&) = delete;

        void add(XFAObjectImpl& source);

    private:
        friend class XFAFormQueues;
        // Each row of a table may read all others, so what was read has no more than the number.
        struct All {
            std::unordered_map<std::uint32_t, XFAScriptDispatcher*> present;
            std::uint32_t last = 0;
        };
        XFAFormQueues& queues_; // while the script runs
        const std::shared_ptr<All> all_;
        const std::uint32_t number_;
    };
    // Those whose scripts have read it when they ran last.
    std::vector<const XFANodeImpl*> getReaders(const XFANodeImpl& node);

private:
    // First turns are taken in the order in which they have become due. Calculations that are due
    // again wait for those, and then for what they read.
    class Queue {
    public:
        explicit Queue(bool followsReading)
            : followsReading_(followsReading)
        {
        }
        void add(XFANodeImpl& node, bool isRetry = false);
        // The entry that is running is due still, unless it asks for itself.
        bool admits(const XFANodeImpl& node, bool isRetry = false) const;
        bool isDue() const { return !first_.empty() || !again_.empty(); }
        // Runs the next entry. The queue may be cleared meanwhile.
        template <class Work> void runNext(const Work& run);
        void clear();
        void dropFinished();
        void drop(const std::function<bool(const XFANodeImpl&)>& isDropped);

        // What is due again, when its order has to be found anew; else nothing.
        std::vector<const XFANodeImpl*> getUnsorted() const;
        void sort(std::unordered_map<const XFANodeImpl*, std::size_t> numbers);

    private:
        struct Entry {
            XFANode node;
            std::optional<std::size_t> cause; // during whose turn it has become due
            bool isRetry;
        };
        struct Turns {
            std::uint32_t due = 0;
            std::uint32_t taken = 0;
        };
        bool isCausedBy(const XFANodeImpl& node) const;
        std::size_t numberOf(const Entry& entry) const;

        bool followsReading_;
        std::vector<Entry> entries_;
        std::deque<std::size_t> first_;
        std::set<std::pair<std::size_t, std::size_t>> again_; // by number, then by place
        std::optional<std::size_t> running_;
        std::unordered_map<const XFANodeImpl*, Turns> turns_;
        std::unordered_map<const XFANodeImpl*, std::size_t> numbers_;
        std::size_t turnsSinceSorted_ = 0;
        std::uint64_t generation_ = 0;
    };
    class Watch;
    class Waker;
    class Run;

    bool canQueue(XFANodeImpl& node, const Queue& queue, bool isRetry = false);
    void queueCalculations(XFANodeImpl& node);
    bool dispatch(XFAActivityCode activity, XFANodeImpl& node);
    bool calculate(XFANodeImpl& node);
    bool runPasses();
    void dropIdleCorrections();
    bool validateSubtree(XFANodeImpl& node, XFADepth depth);
    void sortCalculations();

    XFAFormModelImpl& form_;
    Queue calculations_{true}, validations_{false};
    std::vector<XFANode> newValidations_, changedStates_, corrections_;
    XFAValidateService* handler_ = nullptr;
    std::size_t depth_ = 0;
    std::size_t mergesInRun_ = 0;
    bool isRunning_ = false;
    bool isCollecting_ = false;
    bool forcesCalculations_ = false;
    bool forcesValidations_ = false;

    std::unordered_map<const xqPeerImpl*, xqRef<Watch>> watches_;
    xqRef<Waker> waker_;
    std::vector<const XFANodeImpl*>* readers_ = nullptr; // while listeners only say who they are
    std::shared_ptr<Reading::All> readings_ = std::make_shared<Reading::All>();
    std::uint64_t progress_ = 1; // grows whenever an entry leaves a queue
};
