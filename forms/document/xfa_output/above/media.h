#pragma once

#include "pellumo/api/types.h"

#include <memory>

class XFAExObjectHandler;
class XFAFieldImpl;

// Through which scripts of the form talk to the SWF content that the annotation plays in the place
// of the field. forms/document/xfa_form/ answers.
std::shared_ptr<XFAExObjectHandler> MakeSWFHandler(PDAnnot annotation, XFAFieldImpl& field);
