#pragma once

#include "forms/engine/xml/element.h"
#include "forms/xfa/dom/model/app_model.h"

// Whether XML can be meant for a form: something right in the record bears a name that the form's
// template or its present data know. What is empty can be, and a web page never is.
bool MayBeDataOfForm(XFAAppModelImpl& form, const xqElementImpl& record);
