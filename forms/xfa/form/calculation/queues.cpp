/*
 * Finds out which scripts of a form a change makes due, and runs them until nothing is left or a
 * limit stops them. A Reading enters its number in the Watch of each object added to it. When such
 * an object changes, its Watch looks up the readings still present and collectScripts() queues
 * their nodes for calculation and validation. runCalculations() drains both queues through
 * runPasses(), calculations first, so that validations see calculated values. Nodes in inactive
 * containers are passed over until the Waker hears that the container has appeared.
 */
#include "forms/xfa/form/calculation/queues.h"

#include "forms/engine/base/at_end.h"
#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/dom/events/event_manager.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/queries/node_paths.h"
#include "forms/xfa/form/calculation/reading_order.h"
#include "forms/xfa/form/calculation/script_dispatchers.h"
#include "forms/xfa/form/events/form_events.h"
#include "forms/xfa/form/merge/form_merge.h"
#include "forms/xfa/form/model/scoped.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/model/template_scripts.h"

#include <unordered_set>

namespace {

// Bounds the turns of a node that keeps causing itself or keeps failing, and also the merges
// within one run.
constexpr std::uint32_t mostTurns = 11;

bool canHaveTests(const XFANodeImpl& node)
{
    const XFATag tag = node.getTag();
    return tag == XFATag::field || tag == XFATag::exclGroup || tag == XFATag::subform;
}

// Looks at the node's own presence, not at that of its containers, and asks first whether the node
// can have the attribute.
bool isItselfInactive(XFANodeImpl& node)
{
    return node.isValidAttribute(XFATag::presence)
        && node.getEnum<XFAPresence>(XFATag::presence) == XFAPresence::inactive;
}

bool hasCalculation(XFANodeImpl& node)
{
    return PeekXFAPath(&node, {XFATag::calculate, XFATag::script});
}

bool hasTests(XFANodeImpl& node)
{
    XFANodeImpl* validate = node.peekElement(XFATag::validate);
    // A barcode field counts even without a validate element, as its content is tested by the kind
    // of barcode.
    return IsTestEnabled(validate, XFATag::nullTest)
        || (IsTestEnabled(validate, XFATag::scriptTest) && validate->peekElement(XFATag::script))
        || (IsTestEnabled(validate, XFATag::formatTest) && validate->peekElement(XFATag::picture))
        || (node.getTag() == XFATag::field && GetXFATag(PeekXFAWidget(node)) == XFATag::barcode);
}

// Switches the handler's null test off, if there is one.
class WithoutNullTest {
public:
    // before_ is read from the member handler_, not from the parameter that was moved from, so
    // handler_ has to be declared first.
    explicit WithoutNullTest(std::shared_ptr<XFAValidateService> handler)
        : handler_(std::move(handler))
        , before_(handler_ && std::exchange(handler_->nullTestEnabled, false))
    {
    }
    ~WithoutNullTest()
    {
        if (handler_)
            handler_->nullTestEnabled = before_;
    }

private:
    std::shared_ptr<XFAValidateService> handler_;
    bool before_;
};

}

// Stands between an object and all the scripts that have read it. Every row may have read the
// table, and shouldn't be visited for what is of no matter to scripts, nor while it is due anyway.
class XFAFormQueues::Watch final : public xqPeerImpl {
public:
    Watch(XFAFormQueues& queues, XFAObjectImpl& source)
        : queues_(&queues)
        , isData_(source.getTag() == XFATag::dataValue || source.getTag() == XFATag::dataGroup
              || source.getTag() == XFATag::dataModel)
    {
        source.addPeer(this);
    }
    // The watch may still be a peer of its source afterwards, but it passes nothing on.
    void end() { queues_ = nullptr; }

    void peerNotify(xqPeerImpl& source, std::uint32_t event, const xqString& argument,
        xqObjImpl* object) override
    {
        const auto isContent = [](xqObjImpl* changed) {
            const auto* node = castObject<XFANodeImpl>(changed);
            return node && node->isContentNode();
        };
        // A variable has no container of its own that would tell of it.
        const bool matters = isData_ || isContent(object) || (event == 0 && argument != "Dirtied")
            || (event == XFANotification::valueChanged && isContent(&source));
        // Exchanging toldAt_ for the current progress_ lets just the first change between two
        // steps through. runPasses() raises progress_ after each turn, so a change made by the
        // next script is told again.
        if (matters && queues_ && std::exchange(toldAt_, queues_->progress_) != queues_->progress_)
            tellReaders();
    }
    void peerDetached(xqPeerImpl& source) override
    {
        // Erasing the entry drops a reference to this watch, so held keeps it alive until the
        // method is done.
        if (const xqRef held(this); queues_)
            std::exchange(queues_, nullptr)->watches_.erase(&source);
    }

    // Once, however often one reading names the object.
    void addReader(std::uint32_t reading)
    {
        // The new reader hasn't been told of anything, so a change within the same step has to go
        // out again.
        toldAt_ = 0;
        if (!readers_.empty() && readers_.back() == reading)
            return;
        // Numbers of finished readings are left out when the list is full, and the limit then
        // becomes twice what remains. Of 16 readers with 10 present, 10 stay and the next limit is
        // 20; with 5 present it stays 16. So the sweeps cost little for each reader added.
        if (readers_.size() >= mostReaders_) {
            const auto& present = queues_->readings_->present;
            std::erase_if(readers_, [&](std::uint32_t each) { return !present.contains(each); });
            mostReaders_ = std::max(leastReaders, 2 * readers_.size());
        }
        readers_.push_back(reading);
    }

    void tellReaders()
    {
        const xqRef held(this);
        const auto& present = queues_->readings_->present;
        for (const std::uint32_t reader : readers_)
            if (const auto found = present.find(reader); found != present.end())
                if (XFANodeImpl* const node = found->second->getOwnerNode();
                    XFAFormModelImpl::of(node) == &queues_->form_)
                    queues_->collectScripts(*node);
    }

private:
    static constexpr std::size_t leastReaders = 16;

    XFAFormQueues* queues_;
    bool isData_;
    std::uint64_t toldAt_ = 0;
    std::vector<std::uint32_t> readers_; // also some that have read other things since
    std::size_t mostReaders_ = leastReaders; // before these are left out
};

// Listens to the inactive containers in which a script was passed over. They may have none of their
// own that would hear of their presence.
class XFAFormQueues::Waker final : public xqPeerImpl {
public:
    explicit Waker(XFAFormQueues& queues)
        : queues_(queues)
    {
    }
    void waitFor(XFANodeImpl& container)
    {
        // However many scripts wait for a container, the waker becomes its peer once.
        if (containers_.insert(&container).second)
            container.addPeer(this);
    }

    void peerNotify(
        xqPeerImpl& source, std::uint32_t event, const xqString& argument, xqObjImpl*) override
    {
        auto& container = static_cast<XFANodeImpl&>(source);
        if (event != XFANotification::attributeChanged || argument != "presence"
            || isItselfInactive(container))
            return;
        // Forgets the container before waking it, as wake() may come back to waitFor() with the
        // next inactive container further out. With B in A and both inactive, B's appearance only
        // moves the wait on to A.
        containers_.erase(&source);
        container.removePeer(this);
        queues_.wake(container);
    }
    void peerDetached(xqPeerImpl& source) override { containers_.erase(&source); }

private:
    XFAFormQueues& queues_;
    std::unordered_set<const xqPeerImpl*> containers_;
};

// Only the outermost tells the person anything.
class XFAFormQueues::Run {
public:
    // depth_ has raised the count before the body runs, so the outermost run sees 1 here.
    Run(XFAFormQueues& queues, XFAValidateService* handler)
        : queues_(queues)
        , form_(&queues.form_)
        , nesting_(queues.form_.events())
        , operation_(queues.form_.merge())
        , depth_(queues.depth_, queues.depth_ + 1)
        , handler_(queues.handler_, handler)
    {
        if (queues.depth_ > 1)
            return;
        queues.changedStates_.clear();
        if (handler) {
            handler->resetFailureCount();
            handler->clearMessages();
        }
    }

    // Has to be called, as the destructor reports nothing: a run that an exception ends stays
    // silent.
    void end()
    {
        if (queues_.depth_ > 1)
            return;
        if (queues_.handler_)
            queues_.handler_->reportMessages();
        // The list is taken out first because the scripts of the events may change states again.
        // What they add is dropped below without events of its own.
        for (const XFANode& node : std::exchange(queues_.changedStates_, {}))
            form_->events().fireValidationState(*node);
        queues_.changedStates_.clear();
    }

private:
    XFAFormQueues& queues_;
    XFAFormModel form_;
    XFAFormEvents::Nesting nesting_;
    XFAFormMerge::Operation operation_;
    Scoped<std::size_t> depth_;
    Scoped<XFAValidateService*> handler_;
};

// First turns are taken in the order of arrival. Where the queue follows readings, repeated turns
// and retries go to again_, which is sorted by number. The entry also keeps the place of the one
// running now as its cause; places stay valid while entries_ grows, pointers into it wouldn't.
void XFAFormQueues::Queue::add(XFANodeImpl& node, bool isRetry)
{
    Turns& turns = turns_[&node];
    const bool isAgain = followsReading_ && (isRetry || turns.taken > 0);
    ++turns.due;
    entries_.push_back({&node, running_, isRetry});
    const std::size_t place = entries_.size() - 1;
    if (isAgain)
        again_.emplace(numberOf(entries_.back()), place);
    else
        first_.push_back(place);
}

// What has failed may need anything else that is due.
std::size_t XFAFormQueues::Queue::numberOf(const Entry& entry) const
{
    if (entry.isRetry)
        return std::numeric_limits<std::size_t>::max();
    // A node that hasn't been numbered yet gets 0 and comes before the numbered ones.
    const auto known = numbers_.find(entry.node.get());
    return known == numbers_.end() ? 0 : known->second;
}

// Follows the causes back from the running entry. Finding the node there means that its own
// earlier turn has led to this change, so it is part of a circle.
bool XFAFormQueues::Queue::isCausedBy(const XFANodeImpl& node) const
{
    for (std::optional<std::size_t> cause = running_; cause; cause = entries_[*cause].cause)
        if (entries_[*cause].node == &node)
            return true;
    return false;
}

// A node that is already due isn't taken twice. Its running turn still counts as due, so a script
// can't queue its own node by what it writes, except as a retry. A retry in the 10th turn sees 9 +
// 1 < 11 and is admitted; in the 11th, 10 + 1 is not. In the queue that follows readings, a node
// outside its own chain of causes may go beyond the limit, which long tables need.
bool XFAFormQueues::Queue::admits(const XFANodeImpl& node, bool isRetry) const
{
    const auto found = turns_.find(&node);
    if (found == turns_.end())
        return true;
    const std::uint32_t running = isRetry && running_ && entries_[*running_].node == &node;
    return found->second.due == running
        && (found->second.taken + running < mostTurns
            || (followsReading_ && !isRetry && !isCausedBy(node)));
}

template <class Work> void XFAFormQueues::Queue::runNext(const Work& run)
{
    const std::size_t place = first_.empty() ? again_.begin()->second : first_.front();
    if (first_.empty())
        again_.erase(again_.begin());
    else
        first_.pop_front();
    // Copied out of entries_, because the script may add entries and move them, or clear the
    // queue.
    const XFANode node = entries_[place].node;
    running_ = place;
    const AtEnd advance([&, generation = generation_] {
        // If the script has led to clear(), the turns and places belong to a new generation and
        // mustn't be touched.
        if (generation != generation_)
            return;
        Turns& turns = turns_[node.get()];
        --turns.due;
        ++turns.taken;
        ++turnsSinceSorted_;
        running_.reset();
    });
    run(*node);
}

// The generation survives the reset and goes up, which is how runNext() notices it.
void XFAFormQueues::Queue::clear()
{
    const std::uint64_t next = generation_ + 1;
    *this = Queue(followsReading_);
    generation_ = next;
}

// If the sizes are equal, the entries are all still waiting for a first turn, and there is nothing
// to drop.
void XFAFormQueues::Queue::dropFinished()
{
    if (entries_.size() != first_.size())
        drop([](const XFANodeImpl&) { return false; });
}

// Rebuilds the queue from what waits, so those nodes start with no turns taken and no cause, and a
// retry becomes an ordinary entry. The places are collected and the entries moved out before
// clear() empties both.
void XFAFormQueues::Queue::drop(const std::function<bool(const XFANodeImpl&)>& isDropped)
{
    std::vector<std::size_t> places(first_.begin(), first_.end());
    for (const auto& waiting : again_)
        places.push_back(waiting.second);
    const std::vector<Entry> entries = std::move(entries_);
    clear();
    for (const std::size_t place : places)
        if (!isDropped(*entries[place].node))
            add(*entries[place].node);
}

// Scripts may read other things each time. Sorting as often as there were turns for what was sorted
// costs no more than these.
std::vector<const XFANodeImpl*> XFAFormQueues::Queue::getUnsorted() const
{
    std::vector<const XFANodeImpl*> nodes;
    // After 50 nodes have been numbered, 50 turns must pass before the next sorting. At first
    // numbers_ is empty and the condition holds at once.
    if (first_.empty() && again_.size() > 1 && turnsSinceSorted_ >= numbers_.size())
        for (const auto& waiting : again_)
            nodes.push_back(entries_[waiting.second].node.get());
    return nodes;
}

void XFAFormQueues::Queue::sort(std::unordered_map<const XFANodeImpl*, std::size_t> numbers)
{
    numbers_ = std::move(numbers);
    turnsSinceSorted_ = 0;
    // The numbers are keys of again_, so its entries have to be entered anew.
    for (const auto& waiting : std::exchange(again_, {}))
        again_.emplace(numberOf(entries_[waiting.second]), waiting.second);
}

XFAFormQueues::XFAFormQueues(XFAFormModelImpl& form)
    : form_(form)
    , waker_(makeRef<Waker>(*this))
{
}

XFAFormQueues::~XFAFormQueues()
{
    clear();
}

void XFAFormQueues::clear()
{
    // The watches are cut off before they are let go, since a source may still notify one that
    // outlives its entry.
    for (const auto& watch : watches_)
        watch.second->end();
    watches_ = decltype(watches_)();
    calculations_.clear();
    validations_.clear();
    newValidations_.clear();
    corrections_.clear();
    // Counts as a merge in the current run, which runPasses() uses to stop scripts that merge over
    // and over.
    ++mergesInRun_;
}

void XFAFormQueues::dropCalculations(const std::function<bool(const XFANodeImpl&)>& isDropped)
{
    calculations_.drop(isDropped);
}

// Each reading gets a new number, so what a script read in an earlier run stops counting once that
// run's reading is gone, without a search through the watches.
XFAFormQueues::Reading::Reading(XFAFormQueues& queues, XFAScriptDispatcher& dispatcher)
    : queues_(queues)
    , all_(queues.readings_)
    , number_(++all_->last)
{
    all_->present.emplace(number_, &dispatcher);
}

XFAFormQueues::Reading::~Reading()
{
    all_->present.erase(number_);
}

void XFAFormQueues::Reading::add(XFAObjectImpl& source)
{
    if (source.isKindOf(XFAListImpl::classId))
        return; // tells of nothing
    xqRef<Watch>& watch = queues_.watches_[&source];
    if (!watch)
        watch = makeRef<Watch>(queues_, source);
    watch->addReader(number_);
}

// The shared pointer made from handler_ shares ownership with an empty one and so won't delete the
// handler. Without a handler of the run, the form's own service is used.
std::shared_ptr<XFAValidateService> XFAFormQueues::getHandler() const
{
    // A run's handler is its caller's.
    return handler_ ? std::shared_ptr<XFAValidateService>(std::shared_ptr<void>(), handler_)
                    : form_.getValidateService();
}

// Registers with the nearest inactive container around the node. If there is none, the node itself
// is the inactive one, and the waker isn't asked to listen to it.
bool XFAFormQueues::mustWait(XFANodeImpl& node)
{
    if (!form_.isInactive(node))
        return false;
    XFANodeImpl* around = node.getParent();
    while (around && !isItselfInactive(*around))
        around = around->getParent();
    if (around)
        waker_->waitFor(*around);
    return true;
}

// What appears is like what is new: nobody has had the chance to fill it in.
void XFAFormQueues::wake(XFANodeImpl& node)
{
    if (HasMergedChildren(node))
        for (XFANodeImpl* child : node.children())
            wake(*child);
    queueCalculations(node);
    // Goes to the new validations, which runPasses() runs with the null test off.
    if (canHaveTests(node) && hasTests(node) && canQueue(node, validations_))
        addNewValidation(node);
}

// mustWait() stands last because it may register with the waker, which should happen just for
// nodes that would otherwise be queued. Collecting the whole form skips the count of turns, as the
// queues have just been emptied.
bool XFAFormQueues::canQueue(XFANodeImpl& node, const Queue& queue, bool isRetry)
{
    return node.getParent() && node.getModel() == &form_
        && (isCollecting_ || queue.admits(node, isRetry)) && !mustWait(node);
}

// Meant for a calculation that has failed in its turn. False means that no further turn will come,
// for instance because the 11 are used up.
bool XFAFormQueues::retryCalculation(XFANodeImpl& node)
{
    if (!canQueue(node, calculations_, true) || !hasCalculation(node))
        return false;
    calculations_.add(node, true);
    return true;
}

// While readers_ is set, collectScripts() notes the nodes instead of queueing them, so the way a
// change takes can be followed without a change.
std::vector<const XFANodeImpl*> XFAFormQueues::getReaders(const XFANodeImpl& node)
{
    std::vector<const XFANodeImpl*> readers;
    const Scoped asking(readers_, &readers);
    if (const auto found = watches_.find(&node); found != watches_.end())
        found->second->tellReaders();
    return readers;
}

void XFAFormQueues::sortCalculations()
{
    if (const auto nodes = calculations_.getUnsorted(); !nodes.empty())
        calculations_.sort(NumberInReadingOrder(
            nodes, [this](const XFANodeImpl& node) { return getReaders(node); }));
}

void XFAFormQueues::collectScripts(XFANodeImpl& node)
{
    if (readers_)
        return readers_->push_back(&node);
    // Members come before their container. A group that is queued because of its own reading
    // leaves its members out; they are visited when the whole form is collected.
    if (HasMergedChildren(node) && (isCollecting_ || node.getTag() != XFATag::exclGroup))
        for (XFANodeImpl* child : node.children())
            collectScripts(*child);
    queueCalculations(node);
    if (canHaveTests(node) && hasTests(node) && canQueue(node, validations_))
        validations_.add(node);
}

void XFAFormQueues::queueCalculations(XFANodeImpl& node)
{
    const bool isDraw = node.getTag() == XFATag::draw;
    if ((!isDraw && !canHaveTests(node)) || node.getModel() != &form_)
        return;
    // One entry for each script: a field with a calculation and two calculated properties is
    // queued three times. A draw has no calculation of its own, just properties.
    std::size_t count = !isDraw && hasCalculation(node);
    for (std::size_t i = 0;
         XFANodeImpl* property = GetTemplateProperty(node, XFATag::calcProperty, i); ++i)
        count += property->getChildByTag(XFATag::script, 0) != nullptr;
    // Asked once before the loop, as after the first entry the node is due and would be refused.
    if (count > 0 && canQueue(node, calculations_))
        while (count-- > 0)
            calculations_.add(node);
}

bool XFAFormQueues::dispatch(XFAActivityCode activity, XFANodeImpl& node)
{
    // An earlier script may have taken the node out of the form while it was waiting.
    return node.getModel() == &form_ && form_.events().dispatch(activity, node);
}

// An exception becomes a warning of the form, so one failing node doesn't end the run for the
// others.
bool XFAFormQueues::calculate(XFANodeImpl& node)
{
    try {
        return dispatch(XFAActivityCode::calculate, node);
    } catch (const xqExFull& error) {
        const xqString cause = error.getMessageText();
        form_.addError(MakeXFAError(XFAError::notApplicable,
            {isCalculatingProperty ? "calcProperty" : "calculate", node.getSOMExpression(),
                cause.isEmpty() ? cause : xqString(". ").append(cause)},
            xfaWarning));
        return false;
    }
}

void XFAFormQueues::addCorrection(XFANodeImpl& node)
{
    if (hasCalculation(node) && std::ranges::count(corrections_, XFANode(&node)) == 0)
        corrections_.emplace_back(&node);
}

void XFAFormQueues::dropIdleCorrections()
{
    // A value that is marked as overridden but doesn't correct the result is given back to its
    // calculation, which is then queued. The list is taken out first, so that additions made
    // meanwhile go into a new one.
    for (const XFANode& node : std::exchange(corrections_, {}))
        if (node->getModel() == &form_ && IsXFAResultOverridden(*node)
            && !CorrectsXFAResult(*node)) {
            ResumeXFACalculation(*node);
            collectScripts(*node);
        }
}

bool XFAFormQueues::runPasses()
{
    bool hasRun = false;
    // A script that merges anew brings itself back, without the count of its turns.
    const auto drain = [&](Queue& queue, const auto& run) {
        // Remembers whether there was work before the loop uses it up, as the caller needs another
        // pass if there was.
        const bool isDue = queue.isDue() && mergesInRun_ < mostTurns;
        while (queue.isDue() && mergesInRun_ < mostTurns) {
            sortCalculations();
            queue.runNext([&](XFANodeImpl& node) { hasRun |= run(node); });
            // Lets the watches tell of changes again that come from the next script.
            ++progress_;
        }
        return isDue;
    };
    const auto validate
        = [&](XFANodeImpl& node) { return dispatch(XFAActivityCode::validate, node); };

    // Goes round until a pass finds nothing due: validations may change values that calculations
    // have read. What is switched off stays in its queue and doesn't keep the loop going.
    for (bool goesOn = true; goesOn;) {
        goesOn = form_.areCalculationsEnabled()
            && drain(calculations_, [&](XFANodeImpl& node) { return calculate(node); });
        if (form_.areCalculationsEnabled())
            dropIdleCorrections();
        if (form_.areValidationsEnabled()) {
            const WithoutNullTest lenient(getHandler());
            for (const XFANode& node : std::exchange(newValidations_, {}))
                hasRun |= validate(*node);
        }
        if (form_.areValidationsEnabled())
            goesOn |= drain(validations_, validate);
        // What the first validations have changed or made.
        goesOn |= mergesInRun_ < mostTurns
            && ((calculations_.isDue() && form_.areCalculationsEnabled())
                || (!newValidations_.empty() && form_.areValidationsEnabled()));
    }
    return hasRun;
}

bool XFAFormQueues::runCalculations(bool all, XFAValidateService* handler, bool isForced)
{
    // A script that asks for a run within a run gets none; what it has changed is queued and
    // handled by the run under way.
    if (isRunning_)
        return false;
    // Scripts may let go of the form or its application model, so both are held until the end.
    const XFAModel held[] = {&form_, form_.getAppModel()};
    const Scoped running(isRunning_, true), forced(forcesCalculations_, isForced);
    if (all) {
        calculations_.clear();
        validations_.clear();
        newValidations_.clear();
        // Without this, a watch that has told its readers in the current step would keep silent,
        // although the queues they were put into have just been emptied.
        ++progress_;
        const Scoped collecting(isCollecting_, true);
        collectScripts(form_);
    }
    mergesInRun_ = 0;

    Run run(*this, handler);
    bool hasRun = false;
    {
        // What was switched off, or has become due at the very end, waits for the next run.
        const AtEnd dropFinished([&] {
            // Done after the messages and state events, so that what these scripts have queued
            // starts the next run with a fresh count of turns.
            calculations_.dropFinished();
            validations_.dropFinished();
            ++progress_;
        });
        hasRun = runPasses();
        run.end();
    }
    // The caller's handler has reported by now, so what the events below validate goes to the
    // form's own service. isRunning_ is still set and keeps them from starting another calculation
    // run.
    const Scoped none(handler_, nullptr);
    hasRun |= form_.fireReady(all);
    if (XFAEventManager* events = form_.getEventManager())
        hasRun |= events->dispatchEvent(events->getEventId("overlay"_xq), &form_);
    return hasRun;
}

bool XFAFormQueues::runValidations(
    XFAValidateService* handler, XFANodeImpl* root, XFADepth depth, bool isForced)
{
    if (!root)
        ThrowEngineError(EngineError::internal);
    // Keeps the root alive even if a script removes it.
    const XFANode held(root);
    Run run(*this, handler);
    const Scoped forced(forcesValidations_, isForced);
    const bool hasRun = form_.areValidationsEnabled() && validateSubtree(*root, depth);
    run.end();
    return hasRun;
}

bool XFAFormQueues::validateSubtree(XFANodeImpl& node, XFADepth depth)
{
    bool hasRun = false;
    if (HasMergedChildren(node) && depth == XFADepth::deep) {
        const XFAFormEvents::Level level(form_.events());
        // Works on a snapshot, since the scripts may add or remove children.
        for (const XFANode& child : node.children().snapshot())
            hasRun |= validateSubtree(*child, depth);
    }
    // The node's own dispatch stands before hasRun; the other way round, a child that has run
    // would keep its container from being validated.
    return (canHaveTests(node) && dispatch(XFAActivityCode::validate, node)) || hasRun;
}
