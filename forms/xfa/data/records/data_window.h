#pragma once

#include "forms/xfa/data/nodes/data_group.h"
#include "forms/xfa/data/records/record_filter.h"

// `$dataWindow`: the records of the data, which are the groups at one depth of its XML, and which
// of them is the current one. Of data that is read forward only, it loads those that are asked for
// and drops the older ones; a record keeps its number all the same.
//
// Its peers hear "record" when another one is current, and the empty text when all are forgotten.
class XFADataWindowImpl final : public XFAObjectImpl {
public:
    XFA_CLASS_ID(29192, XFAObjectImpl)

    static constexpr std::uint64_t unlimited = UINT32_MAX;
    struct Extent {
        std::uint64_t before = unlimited;
        std::uint64_t after = unlimited;
    };

    XFADataWindowImpl();
    ~XFADataWindowImpl() override;

    // Each collects the records anew where they have changed. Without a current record the first
    // four raise XFAError::noCurrentRecord, and for an offset outside the window noRecordHere.
    std::uint64_t getRecordsBefore();
    std::uint64_t getRecordsAfter();
    XFADataGroupImpl* getRecord(std::int32_t offset); // null for one that was dropped
    std::uint64_t getRecordOrdinal(std::int32_t offset);
    std::uint64_t getCurrentRecordNumber();
    bool isDefined(); // there is a current record
    bool hasRecord(std::int32_t offset);
    // Past the end, no record is current. XFAError::recordGone for one that was dropped.
    void gotoRecord(std::uint64_t index);
    void moveCurrentRecord(std::int32_t offset);
    bool isRecordGroup(XFADataGroupImpl& group) const;
    bool isRecordDepth(const xqNodeImpl& element) const;
    std::size_t getRecordDepth() const { return state_.recordDepth; } // 0 while there is no data

    // For the model and its loader.

    struct Record {
        XFADataGroup group;
        std::uint64_t ordinal;
    };
    // All that it knows of one load, which an import that fails brings back.
    struct State {
        xqElement dataElement;
        xqAtom recordName;
        std::size_t recordLevel = 1;
        std::size_t recordDepth = 0;
        Extent extent;
        std::vector<Record> records;
        std::uint64_t current = 0;
        std::uint64_t nextOrdinal = 0;
        bool isCollected = false;
        bool isIncremental = false;
        bool hasCurrent = false;
    };
    State takeState() { return std::exchange(state_, {}); }
    void restoreState(State state) { state_ = std::move(state); }

    // Loading begins at that element. Logs XFAError::noRecords when no element has the name of the
    // records.
    void initialise(XFADataModelImpl& model, xqElementImpl& element, std::size_t recordLevel,
        xqAtom recordName, Extent extent);
    void detach();
    xqElementImpl* getDataElement() const { return state_.dataElement.get(); }
    // The same records stand at another depth now, somewhere inside that element.
    void setDataElement(xqElementImpl& element);
    void setFilter(XFARecordRangeFilter filter) { filter_ = std::move(filter); }
    void addRecord(XFADataGroupImpl& group);
    bool removeRecord(XFADataGroupImpl& group);
    void resetAfterLoad(); // the first record is current
    void reset(); // they are collected anew, unless they are read forward only
    void forget(); // the data is gone
    // A group has come, or is about to go.
    void nodeChanged(XFADataGroupImpl& group);
    void nodeLeaves(XFADataGroupImpl& group);
    void noteLoadedInto(XFANodeImpl& node);

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    bool isDataElement(const xqNodeImpl& xml) const;
    const xqNodeImpl* findDataElement() const;
    bool hasRecordName(const xqNodeImpl& xml) const;
    bool computeRecordDepth();
    bool affectsRecords(XFADataGroupImpl& group);
    void ensureRecords();
    void collectRecords(XFANodeImpl& node);
    void clearRecords();
    void setPosition(std::uint64_t index);
    void loadUntil(std::uint64_t count);
    const Record& recordAt(std::int32_t offset);

    XFADataModelImpl* model_ = nullptr;
    XFARecordRangeFilter filter_;
    State state_;
};

using XFADataWindow = xqRef<XFADataWindowImpl>;

class XFADataWindowPseudoModelImpl final : public XFAPseudoModelImpl {
public:
    explicit XFADataWindowPseudoModelImpl(XFADataWindowImpl& window);

    XFAObjectImpl& getScriptThis() override { return *window_; }
    XFAObject getTarget() override { return window_; }

private:
    XFADataWindow window_;
};

// `$record`: stands for the current record, and while there is none for itself.
class XFARecordPseudoModelImpl final : public XFAPseudoModelImpl {
public:
    explicit XFARecordPseudoModelImpl(XFADataWindowImpl& window);

    XFAObjectImpl& getScriptThis() override;
    XFAObject getTarget() override { return &getScriptThis(); }

private:
    XFADataWindow window_;
};
