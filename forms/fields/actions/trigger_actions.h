#pragma once

#include "pellumo/api/types.h"

#include <functional>
#include <vector>

// Actions of fields and widgets: what A, Dest and AA hold, chained through Next.

enum TriggerIndex {
    triggerMouseUp, // U: in A or Dest, unlike all others
    triggerMouseDown,
    triggerEnter,
    triggerExit,
    triggerFocus,
    triggerBlur,
    triggerKeystroke, // from here on the field's own
    triggerValidate,
    triggerCalculate,
    triggerFormat,
    triggerCount,
};
inline constexpr int firstAdditionalTrigger = triggerMouseDown;
inline constexpr int lastWidgetTrigger = triggerBlur;
inline constexpr int firstFieldTrigger = triggerKeystroke;
inline constexpr int lastFieldTrigger = triggerFormat;

// The key of each trigger: U D E X Fo Bl K V C F.
Atom TriggerAtom(int index);
bool IsFieldTrigger(Atom trigger); // no trigger of a widget

// Puts the plug-in's own show/hide action in front of the host's.
void InitFieldActions();

// The null action when there is none. `isWidget` tells that U stands in A or Dest.
PDAction GetTriggerAction(CosObj dictionary, Atom trigger, bool isWidget);
bool HasCalculation(CosObj field); // of its own
PDAction GetAnnotTriggerAction(PDAnnot annotation, Atom trigger);
void SetTriggerAction(CosObj dictionary, Atom trigger, PDAction action, bool isWidget);

// Calls the routine for each action of the chain, depth first, until it answers false; for one that
// several others lead to only once. A loop raises errParentLoop, too deep a nesting errBadForm.
using ActionRoutine = std::function<bool(PDAction action)>;
bool WalkActionChain(PDAction action, const ActionRoutine& routine);

// The actions of one trigger as a list that can be edited and written back.
class ActionList {
public:
    explicit ActionList(Atom trigger)
        : trigger_(trigger)
    {
    }
    Atom trigger() const { return trigger_; }
    std::size_t count() const { return actions_.size(); }
    PDAction at(std::size_t index) const; // the null action past the end
    int find(PDAction action) const; // -1 when it is not there
    bool insert(std::size_t position, PDAction action); // false when it is there already
    void remove(std::size_t index);
    void write(CosObj dictionary, bool isWidget); // nothing unless the list was changed

    // Empty, and never written back, when the stored chain can't be read.
    static ActionList collect(CosObj dictionary, Atom trigger, bool isWidget);

private:
    Atom trigger_;
    std::vector<PDAction> actions_;
    bool dirty_ = false;
    bool failed_ = false;
};
