#pragma once

#include "forms/xfa/dom/protos/protoable_node.h"

// `source`: the records of a database, for scripts. There is no database behind it, so each
// operation on records raises XFAError::notApplicable with its own name.
class XFASourceImpl final : public XFAProtoableNodeImpl {
public:
    XFA_CLASS_ID(32270, XFAProtoableNodeImpl)

    using XFAProtoableNodeImpl::XFAProtoableNodeImpl;

    void open() { refuse("open"); }
    void close() { refuse("close"); }
    void first() { refuse("first"); }
    void last() { refuse("last"); }
    void next() { refuse("next"); }
    void previous() { refuse("previous"); }
    void addNew() { refuse("addNew"); }
    void deleteRecord() { refuse("delete"); }
    void cancel() { refuse("cancel"); }
    void cancelBatch() { refuse("cancelBatch"); }
    void update() { refuse("update"); }
    void updateBatch() { refuse("updateBatch"); }
    void resync() { refuse("resync"); }
    void requery() { refuse("requery"); }
    bool hasDataChanged() { refuse("hasDataChanged"); }
    bool isBOF() { refuse("isBOF"); }
    bool isEOF() { refuse("isEOF"); }
    std::vector<xqString> getColumnData(const xqString& /* column */) { refuse("getColumnData"); }

    // False when a column is bound to data of the current record that scripts may not change.
    bool checkBoundDataModifiable();

    struct ColumnBinding {
        xqString column, reference;
    };
    // By their columns, whatever the case. As they were when they were first asked for.
    const std::vector<ColumnBinding>& getColumnBindings();
    std::vector<XFANode> getMapNodes(); // of all its commands

    static const XFAScriptClass& scriptClass();
    const XFAScriptClass& getScriptClass() const override { return scriptClass(); }

private:
    [[noreturn]] void refuse(const char* operation) const;

    std::optional<std::vector<ColumnBinding>> bindings_;
};

using XFASource = xqRef<XFASourceImpl>;
