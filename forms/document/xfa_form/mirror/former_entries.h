#pragma once

#include "forms/document/xfa_form/mirror/own_value.h"
#include "forms/xfa/dom/node/node.h"
#include "pellumo/api/types.h"

#include <vector>

class XFAFormModelImpl;
class XFAReplacedValues;

// What people have entered into a form beside its data, where another program has changed these
// since: what the form was saved with no longer fits as a whole (`XFAFormState::outdatedForm`).

// Where the data still have what their picture has left of an entry, it is whole again. But not
// where somebody has typed just that since in another program, "13" in place of 12.75: the document
// that is being opened tells.
void CompleteShortXFAValues(XFAFormModelImpl& form, PDDoc opened);

// Fields that are bound to no data have their values back, in rows as long as there are as many as
// before. Returns the entries that have no place any more, by the names that people know.
std::vector<XFAOwnValue> KeepFormerXFAEntries(XFAFormModelImpl& form, XFANodeImpl& outdated);
// These alone, where the document's fields have the others.
std::vector<XFAOwnValue> FindXFAEntriesWithoutRow(XFAFormModelImpl& form, XFANodeImpl& outdated);

// What scripts had shown is shown, and what they had hidden is hidden. Rows keep that as long as
// there are as many as before.
void KeepFormerXFAParts(XFAFormModelImpl& form, XFANodeImpl& outdated);

// Amounts that somebody had corrected have what the data still say, in place of what the first
// calculation has `replaced` it by; true when others have to be calculated with them. The person is
// told of those whose row can't be found.
bool KeepFormerXFACorrections(PDDoc document, XFAFormModelImpl& form, XFANodeImpl& outdated,
    const XFAReplacedValues& replaced);

// The same where nobody has saved the form, and nobody knows any more which amounts were typed in
// another program: they may as well be old results of the server that the form is from. Those for
// which the form calculates nothing are kept, and returned; `tells` names the others.
std::vector<XFANode> KeepUncertainXFACorrections(
    PDDoc document, XFAFormModelImpl& form, const XFAReplacedValues& replaced, bool tells);
