#pragma once

#include "forms/xfa/dom/protos/protoable_node.h"

class XFAFormInstanceManagerImpl;

// What a form's subform or subform set knows of its place among its like.
class XFAInstance {
public:
    static XFAInstance* of(XFANodeImpl* node); // null for null, and for any other node

    XFAFormInstanceManagerImpl* getManager() const { return manager_; } // may be null
    std::size_t getPlace() const { return place_; } // 0 without one
    bool isMadeByLayout = false;

protected:
    ~XFAInstance() { leaveManager(); }
    void leaveManager();

private:
    friend class XFAFormInstanceManagerImpl;

    XFAFormInstanceManagerImpl* manager_ = nullptr;
    std::size_t place_ = 0;
};

// "_Row": stands right before the instances of "Row", and adds, moves and removes them with their
// data. Its peers hear 0 after each change.
//
// It raises XFAError::limitReached where "min" or "max" forbid a change,
// EngineError::indexOutOfRange for an index that is none, and XFAError::instancesAreFixed in a form
// that doesn't consume its data.
class XFAFormInstanceManagerImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(21509, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;
    ~XFAFormInstanceManagerImpl() override;

    // Each change is told before and after it, also when it fails. One that should have added an
    // instance then tells null.
    class InstanceListener {
    public:
        virtual ~InstanceListener() = default;
        virtual void willAddInstance() = 0;
        virtual void willRemoveInstance(XFANodeImpl& instance) = 0;
        virtual void willMoveInstance(XFANodeImpl& instance) = 0;
        virtual void didAddInstance(XFANodeImpl* instance) = 0;
        virtual void didRemoveInstance(XFANodeImpl& instance) = 0;
        virtual void didMoveInstance(XFANodeImpl& instance) = 0;
    };
    void setInstanceListener(InstanceListener* listener) { listener_ = listener; } // not owned
    InstanceListener* getInstanceListener() const { return listener_; }

    std::int32_t getMin();
    std::int32_t getMax(); // -1 for any number
    std::size_t getCount() const { return instances_.size(); }
    std::span<XFANodeImpl* const> getInstances() const { return instances_; }
    bool areInstancesOpen(); // nothing in them is closed to scripts

    void setInstances(std::int32_t count);
    // With `merges`, of data that nobody has yet. Null when its scripts have removed any;
    // XFAError::instanceBeingAdded from the "initialize" of another.
    XFANode insertInstance(std::int32_t index, bool merges = true);
    void removeInstance(std::int32_t index);
    // XFAError::cannotMoveData when the data can't follow.
    void moveInstance(std::int32_t from, std::int32_t to);

    // For the merge.

    void setTemplate(XFAProtoableNodeImpl& design, bool isScoped);
    XFAProtoableNodeImpl* getTemplate() const { return template_.get(); }
    bool isScoped() const { return isScoped_; } // as the merge was where it stands
    void addExistingInstance(XFANodeImpl& node);
    // As many as were saved, where that is allowed and no data decides. No events are fired.
    void restoreCount(std::size_t count);
    void setCountWithoutEvents(std::size_t count); // nothing when that isn't allowed
    void trimInstances(); // to "max"
    void keepEmpty(); // also in what is saved and exported

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    friend class XFAInstance;

    enum class Events : bool { no, yes };
    void requireChangeable();
    std::size_t requireIndex(std::int32_t index, std::size_t limit) const;
    std::uint16_t findPassedLimit(std::int64_t count); // the message about it; 0 when none is
    void resize(std::size_t count, Events events);
    XFANode addInstanceAt(std::size_t index, bool merges, Events events);
    void takeOut(std::size_t index);
    void move(std::size_t from, std::size_t to);
    void placeLastRowData();
    void moveInstanceData(std::size_t from, std::size_t to);
    void orderUsers(std::size_t index);
    void forgetInstance(std::size_t index);
    void forgetInstances();
    void renumber(std::size_t from, std::size_t end);
    XFANodeImpl* findNodeAfter(std::size_t count);
    void fireIndexChange(std::size_t from, std::size_t to);
    void noteChange();

    std::vector<XFANodeImpl*> instances_;
    XFAProtoableNode template_;
    InstanceListener* listener_ = nullptr;
    std::uint64_t foundOpenAt_ = 0; // the count of closings then
    bool isScoped_ = false;
    bool isInitializing_ = false;
    bool areAllSaved_ = false; // since its first change
};

using XFAFormInstanceManager = xqRef<XFAFormInstanceManagerImpl>;
