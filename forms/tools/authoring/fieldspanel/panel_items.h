#pragma once

#include "forms/host/values/text.h"
#include "forms/util/strings/form_string.h"
#include "pellumo/api/views.h"

#include <span>
#include <vector>

class CPDField;
class FieldsPanelController;

enum class PanelOperation { rename = 0, changeValue = 1, remove = 2 };

// Why an operation can't be done; the first two may come together.
enum PanelStatus : std::uint32_t {
    panelAllowed = 0,
    panelLocked = 1,
    panelOnNoPage = 2,
    panelNotApplicable = 4, // also for what belongs to a signed field
};

// What stands behind a node of the fields panel, and lives as long as that. Scripts may delete a
// field at any time, so an item looks its own up whenever it needs it.
class FieldPanelItem {
public:
    enum Kind { fieldKind = 1, groupKind = 2, radioKind = 3, pageKind = 4 };
    enum class StateChange { selection = 0, expansion = 1 };

    FieldPanelItem(FieldsPanelController& panel, TreeNode node)
        : panel(panel)
        , node(node)
    {
    }
    virtual ~FieldPanelItem() = default;
    FieldPanelItem(const FieldPanelItem&) = delete;
    FieldPanelItem& operator=(const FieldPanelItem&) = delete;

    ViewDoc getViewDoc() const;
    PDDoc getPDDoc() const;
    virtual Kind getKind() const = 0;
    virtual CAS::Text getLabel() = 0;
    virtual HostImage getIcon() = 0;
    virtual CPDField* getField() const { return nullptr; }
    virtual PDAnnot getAnnot() const { return nullptr; } // where it is one widget
    virtual std::vector<PDAnnot> getWidgets() const; // all that it stands for

    virtual PanelStatus checkOperation(PanelOperation operation, bool skipLockTest) = 0;
    virtual bool canRename() { return false; } // may offer to unlock
    virtual bool rename(const CAS::Text& /*label*/) { return false; }
    virtual void onNodeStateChanged(StateChange) { }
    virtual void activate() = 0;
    // Whether it stands for what is selected or has the focus. Pages and groups open for that.
    virtual bool revealIfSelected() { return false; }

    FieldsPanelController& panel;
    const TreeNode node;

protected:
    bool isExpanded() const;
    bool revealSelectedChild();
    void followSelection();
    bool canRenameField();
    bool renameField(const CAS::Text& label);
};

class FieldPanelPageItem final : public FieldPanelItem {
public:
    FieldPanelPageItem(FieldsPanelController& panel, TreeNode node, std::int32_t pageNumber)
        : FieldPanelItem(panel, node)
        , pageNumber_(pageNumber)
    {
    }

    Kind getKind() const override { return pageKind; }
    CAS::Text getLabel() override;
    HostImage getIcon() override;
    PanelStatus checkOperation(PanelOperation, bool) override { return panelNotApplicable; }
    void activate() override;
    bool revealIfSelected() override { return revealSelectedChild(); }

private:
    const std::int32_t pageNumber_; // from 1
};

// One widget, or with a null annotation a field that holds other fields.
class FieldPanelFieldItem : public FieldPanelItem {
public:
    FieldPanelFieldItem(
        FieldsPanelController& panel, TreeNode node, const CPDField& field, PDAnnot annotation);

    Kind getKind() const override { return fieldKind; }
    CAS::Text getLabel() override;
    HostImage getIcon() override;
    CPDField* getField() const override;
    PDAnnot getAnnot() const override { return annotation_; }
    PanelStatus checkOperation(PanelOperation operation, bool skipLockTest) override;
    bool canRename() override;
    bool rename(const CAS::Text& label) override { return renameField(label); }
    void onNodeStateChanged(StateChange change) override;
    void activate() override;
    bool revealIfSelected() override;

protected:
    PanelStatus checkWidgets(bool skipLockTest) const;

private:
    const FormString name_;
    const PDAnnot annotation_;
};

// A radio button; its label is its export value.
class FieldPanelRadioItem final : public FieldPanelFieldItem {
public:
    using FieldPanelFieldItem::FieldPanelFieldItem;

    Kind getKind() const override { return radioKind; }
    CAS::Text getLabel() override;
    PanelStatus checkOperation(PanelOperation operation, bool skipLockTest) override;
    bool rename(const CAS::Text& label) override;
};

// Holds the buttons of a radio field, or those of them that lie on one page.
class FieldPanelGroupItem final : public FieldPanelItem {
public:
    FieldPanelGroupItem(FieldsPanelController& panel, TreeNode node, const CPDField& field);

    Kind getKind() const override { return groupKind; }
    CAS::Text getLabel() override { return name_.toText(); }
    HostImage getIcon() override;
    CPDField* getField() const override;
    PanelStatus checkOperation(PanelOperation operation, bool skipLockTest) override;
    bool canRename() override { return canRenameField(); }
    bool rename(const CAS::Text& label) override { return renameField(label); }
    void onNodeStateChanged(StateChange change) override;
    void activate() override { }
    bool revealIfSelected() override { return revealSelectedChild(); }

private:
    const FormString name_;
};

// Whether the person may change the document's fields at all.
bool CanEditFieldsInPanel(ViewDoc view);
// In the place of what is selected there; the tree hears nothing of it. There is at least one.
void SelectWidgetsOnPages(ViewDoc view, std::span<const PDAnnot> widgets);
// Whether the node of a field that holds others was open when it was last seen.
bool WasFieldLeftOpen(const CPDField& field);
