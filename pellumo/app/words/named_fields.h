#pragma once

#include "pellumo/api/types.h"
#include "pellumo/core/errors.h"
#include "pellumo/ui/dialogs.h"

#include <string>
#include <vector>

class CPDField;

// The fields that words name. What the person can't have is a Refusal.

namespace pellumo {

// Damage is reported once; after that there is what can be read.
template <class Read> void readPastDamage(const Read& read)
{
    if (const std::int32_t damage = catchError(read)) {
        read();
        ui::reportError(damage);
    }
}

CPDField* lookUpField(ViewDoc document, const std::string& name); // null when there is none
CPDField* requireField(ViewDoc document, const std::string& name);
void refuseReadOnly(ViewDoc document, CPDField* field, const std::string& name);
void requireFillingIn(ViewDoc document); // the document may forbid it altogether

// The widgets that people can see; at least one.
std::vector<PDAnnot> shownWidgets(ViewDoc document, CPDField* field, const std::string& name);
PDAnnot firstWidget(ViewDoc document, CPDField* field, const std::string& name);

// By its export value, which is what a person sees, or else by its state.
std::vector<PDAnnot>::const_iterator findButton(
    CPDField* field, const std::vector<PDAnnot>& widgets, const std::string& wanted);

}
