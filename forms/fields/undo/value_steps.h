#pragma once

#include "forms/util/values/cos_obj_shadow.h"
#include "forms/xfa/dom/node/node.h"
#include "pellumo/api/types.h"

#include <cstdint>
#include <memory>
#include <string_view>
#include <unordered_set>
#include <utility>
#include <vector>

class CPDField;
class CWidget;

// What scripts make of other fields while a person changes one, or presses a button, is taken back
// with that, in one step. An XFA form calculates its results again by itself.

// The values that fields had before, with what scripts show, offer or lock for them.
class FormerValues {
public:
    // Of one field, the first value counts.
    void keep(CPDField& field);
    void keep(XFANodeImpl& part, XFATag attribute);
    void keepOlder(const FormerValues& older);
    // Its value is kept elsewhere, and doesn't come here any more.
    void leaveOut(CosObj field);
    void leaveOutAllBut(CosObj field);
    // Nothing that was kept or still changes can be put back.
    void giveUp();
    // Fields that are as before are forgotten; all of them when none has another value.
    void dropUnchanged();

    std::size_t count() const { return values_.size(); }
    CPDField* firstField() const;

    // Whether an entry that people could have made has another value now, or none.
    bool hasLostEntry() const;
    bool canRestore() const; // any of them
    // Puts them back, and keeps those that they replace.
    void restore(ViewDoc view);

    bool isRecorded = false; // in the undo list
    bool hasCalculated = false; // the results are among the values
    bool isOfKeystrokes = false; // in an edit that goes on

private:
    struct Value {
        CosObj field;
        std::uint32_t widget; // by which the field is found again
        CosObjShadow value, richValue, indices, options, icon;
        std::uint32_t flags = 0;
        std::vector<std::pair<std::uint32_t, std::uint32_t>> widgetFlags; // by widget
        std::uint64_t rowMove; // since then the field may show another row

        void restoreState(CPDField& field, const Value& present) const; // all but the value
        CWidget* findWidget() const; // null when it is gone, or another row's
    };
    static Value read(CPDField& field);
    struct XFAPart {
        XFANode node;
        XFATag attribute;
        XFAAttribute value; // null where the template's counts
    };

    std::vector<Value> values_;
    std::vector<XFAPart> xfaParts_; // in the order in which they have changed, some more than once
    std::unordered_set<CosObj> known_;
    bool isGivenUp_ = false;
};

// While one lives, changes of values belong to the edit that is recorded meanwhile.
class ValueStep {
public:
    enum Kind {
        gesture, // what it changes without an edit is a step as well
        command, // the same, unless it is part of something larger
        leaving, // the focus leaves a field
        entering, // it comes to one
        commit, // of an edit, which may be part of any of these
    };
    ValueStep(ViewDoc view, Kind kind);
    // The focus leaves that field, or comes to it. What its scripts change belongs to its edit,
    // which may be in the undo list already. Without one it is a step when an entry is lost.
    ValueStep(ViewDoc view, Kind kind, CPDField& field);
    ~ValueStep();
    ValueStep(const ValueStep&) = delete;
    ValueStep& operator=(const ValueStep&) = delete;

    // What the click has changed with which the field's edit began; null for nothing.
    static std::shared_ptr<FormerValues> takeEntry(CPDField& field);

    // Where changes go now; null when nobody keeps them.
    static std::shared_ptr<FormerValues>& current();

private:
    void finishAction(const std::shared_ptr<FormerValues>& changed);
    void finishLeaving(const std::shared_ptr<FormerValues>& changed);
    void finishEntering(const std::shared_ptr<FormerValues>& changed);

    ViewDoc view_;
    Kind kind_;
    CosObj field_ = nullptr; // which is left or entered
    bool isPart_;
    std::shared_ptr<FormerValues> outer_;
};

// The same for one keystroke of an edit that goes on: it belongs to the edit once that is recorded.
class KeystrokeStep {
public:
    explicit KeystrokeStep(CPDField& field);
    ~KeystrokeStep();
    KeystrokeStep(const KeystrokeStep&) = delete;
    KeystrokeStep& operator=(const KeystrokeStep&) = delete;

    // What the keystrokes in the field have changed since the last time; null for nothing.
    static std::shared_ptr<FormerValues> take(CPDField& field);

private:
    std::shared_ptr<FormerValues> outer_;
};

// While one lives, nothing is kept.
class UnkeptValues {
public:
    UnkeptValues();
    ~UnkeptValues();
    UnkeptValues(const UnkeptValues&) = delete;
    UnkeptValues& operator=(const UnkeptValues&) = delete;

private:
    std::shared_ptr<FormerValues> outer_;
};

// To be called before the value of a field changes.
void KeepFormerValue(CPDField& field);
// To be called before a script changes anything else of a field.
void KeepFormerState(CPDField& field);
// To be called before a script changes that property of an XFA form: what it shows or locks there
// is kept.
void KeepFormerXFAState(XFAObjectImpl& object, std::string_view property);
// What is a step itself has all former values.
void DropFormerValues();
// To be called before rows of an XFA form come, go or change places: those that follow belong to
// other fields then, and a step can't put rows back.
void DropValuesOfRows();
// To be called before fields are calculated.
void NoteCalculation();

// Since the program started. A step that is older than the last calculation that none has kept, as
// after an import, can't put its results back: they have to be calculated again.
struct ValueCounts {
    std::uint64_t changes = 0;
    std::uint64_t unkeptCalculations = 0;
};
const ValueCounts& GetValueCounts();
