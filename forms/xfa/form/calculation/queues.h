#pragma once

#include "forms/xfa/form/model/form_model.h"

#include <unordered_map>

// The calculations and validations that are due, and the runs that work them off. In one run a node
// is calculated eleven times at most, and validated as often: that ends scripts that read each
// other, and also cuts a long chain in which each reads the one behind it.
class XFAFormQueues {
public:
    explicit XFAFormQueues(XFAFormModelImpl& form);
    ~XFAFormQueues();

    void clear(); // with all that scripts have read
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
    // True while it is inactive. Its scripts become due when what is around it is active again.
    bool mustWait(XFANodeImpl& node);
    // For what has just got a dispatcher. Its first validation has no null test.
    void addNewCalculation(XFANodeImpl& node) { calculations_.add(node); }
    void addNewValidation(XFANodeImpl& node) { newValidations_.emplace_back(&node); }
    // What has failed may need what comes later; false when it has had its turns.
    bool retryCalculation(XFANodeImpl& node);
    void addValidationStateChange(XFANodeImpl& node) { changedStates_.emplace_back(&node); }
    bool isCalculatingProperty = false; // for the message of what fails

    // The listener hears of the changes of the object that matter to a script. It is linked once,
    // however often one reading names the object.
    void addDependency(xqPeerImpl& listener, XFAObjectImpl& source, std::uint64_t reading);
    std::uint64_t beginReading() { return ++readings_; }

private:
    class Queue {
    public:
        void add(XFANodeImpl& node);
        // The entry that is running is due still, unless it asks for itself.
        bool admits(const XFANodeImpl& node, bool isRetry = false) const;
        bool isDue() const { return position_ < entries_.size(); }
        // Runs the next entry. The queue may be cleared meanwhile.
        template <class Work> void runNext(const Work& run);
        void clear();
        void dropFinished();

    private:
        struct Turns {
            std::uint32_t due = 0;
            std::uint32_t taken = 0;
        };
        std::vector<XFANode> entries_;
        std::size_t position_ = 0;
        std::unordered_map<const XFANodeImpl*, Turns> turns_;
        std::uint64_t generation_ = 0;
    };
    class Watch;
    class Waker;
    class Run;

    bool canQueue(XFANodeImpl& node, const Queue& queue, bool isRetry = false);
    void queueCalculations(XFANodeImpl& node);
    void wake(XFANodeImpl& node);
    bool dispatch(XFAActivityCode activity, XFANodeImpl& node);
    bool calculate(XFANodeImpl& node);
    bool runPasses();
    bool validateSubtree(XFANodeImpl& node, XFADepth depth);

    XFAFormModelImpl& form_;
    Queue calculations_, validations_;
    std::vector<XFANode> newValidations_, changedStates_;
    XFAValidateService* handler_ = nullptr;
    std::size_t depth_ = 0;
    std::size_t mergesInRun_ = 0;
    bool isRunning_ = false;
    bool isCollecting_ = false;
    bool forcesCalculations_ = false;
    bool forcesValidations_ = false;

    std::unordered_map<const xqPeerImpl*, xqRef<Watch>> watches_;
    xqRef<Waker> waker_;
    std::uint64_t readings_ = 0;
    std::uint64_t progress_ = 1; // grows whenever an entry leaves a queue
};
