#pragma once

#include "forms/document/workflow/state/idle_task.h"
#include "forms/host/values/text.h"
#include "forms/util/strings/form_string.h"
#include "pellumo/api/types.h"

#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

class DocFormState;
class FieldAdaptor;

// How a form's own buttons send it.
enum class SubmitKind : std::int16_t {
    none = 0,
    email = 1,
    url = 2,
    conflicting = 3, // to different places
    unknown = 4, // not examined yet
};

struct SubmitButton {
    FormString name; // full; null for a field without one
    CAS::Text target; // the e-mail address or the URL
};

// What walks over the fields of a form find.
class FieldSurvey {
public:
    explicit FieldSurvey(DocFormState& form)
        : form_{form}
    {
    }
    void reset(); // everything is examined anew

    bool hasFillableFields(bool rescan); // a form that people would want to fill in
    bool findFillableFields(); // looks again at a form that had none
    void assumeFillable() { found_.isFillable = true; }

    bool hasEmailSubmit(bool rescan);
    SubmitKind getSubmitKind(); // never `unknown`, unless the walk fails
    SubmitKind getKnownSubmitKind() const { return found_.submitKind; } // without a walk
    // The first counts; the others send to the same place.
    const std::vector<SubmitButton>& getSubmitButtons() const { return found_.submitButtons; }
    void clearSubmitTargets();

    void onPageViewShown();
    void onViewClosing() { examinationTask_.cancel(); }

private:
    enum WalkMode : unsigned { everything = 0, submitOnly = 1, again = 2 };
    bool walkFields(unsigned mode); // false when it ended early
    bool quickCountFields();
    bool examineSubmitButton(const FieldAdaptor& field, bool force);
    bool noteFillableField(const FieldAdaptor& field);
    bool countField(const FieldAdaptor& field);

    struct Findings {
        SubmitKind submitKind = SubmitKind::unknown;
        std::vector<SubmitButton> submitButtons;
        bool submitRescan = true; // the note of the distribution is to be looked at first

        std::optional<bool> isFillable;
        std::optional<bool> hasRequiredField; // one that can be filled in now

        std::uint32_t countedFields = 0; // on pages, without buttons
        std::uint32_t textFields = 0;
        std::uint32_t unsignedSignatureFields = 0;
    };

    DocFormState& form_;
    Findings found_;
    bool pageViewSeen_ = false;
    bool examinationIsPending_ = false; // until a page is shown
    IdleTask examinationTask_;
};
