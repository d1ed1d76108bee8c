#pragma once

#include "forms/host/dialogkit/dialog.h"
#include "forms/host/values/cab.h"

#include <span>

// What tells one parameter set from another.
struct ParamSetId {
    explicit ParamSetId(const CAS::Cab& set);
    bool operator==(const ParamSetId& other) const; // exactly

    CAS::Text name;
    CAS::Text symbology;
};

// Edits a copy of a set. It refuses the id of a built-in set, and asks before it takes that of
// another.
class CEditParamSet : public CPeluKWTDialog {
public:
    static constexpr std::uint32_t dialogId = 9040;

    CEditParamSet(const CAS::Cab& set, std::span<const ParamSetId> reservedIds,
        std::span<const ParamSetId> userIds);
    const CAS::Cab& getSet() const { return set_; }

    void initItems() override;
    void notify(Notifier notifier) override;
    bool onOK() override;
    void onDestroy() override { }

private:
    Atom getChosenSymbology() const;
    void showSymbologyGroup();
    Atom storeSymbology();
    void saveValues();

    CAS::Cab set_;
    std::span<const ParamSetId> reservedIds_;
    std::span<const ParamSetId> userIds_;
    Atom symbology_ = Atom::none; // whose items are shown
};

void ShowParamSetIsReserved(const ParamSetId& id);
bool AskToReplaceParamSet(const ParamSetId& id);
void ShowUnexpectedError(std::int32_t hostError);
void ShowUnexpectedError(const CAS::Text& reason);
