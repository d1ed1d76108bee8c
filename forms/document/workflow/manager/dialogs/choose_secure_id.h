#pragma once

#include "forms/host/values/cab.h"

class DocFormState;

// Which of the person's digital IDs a form is certified with, or its responses encrypted for. The
// cabinet has them as script objects under "0", "1" and so on. The key of the chosen one as a
// number; -1 when there is none to choose, or the person cancels.
std::int32_t ChooseSecureID(const DocFormState& form, const CAS::Cab& identities, bool toEncrypt);
