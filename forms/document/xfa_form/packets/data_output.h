#pragma once

#include "forms/engine/base/io/stream_file.h"
#include "forms/xfa/dom/model/app_model.h"

#include <functional>

// The texts in which a form's packets and data leave it, or come back.

// The converter's name; empty where the text stays UTF-8.
xqString NormaliseXDPEncodingName(const xqString& name);
// Servers of old forms know some encodings by other names.
void SetXDPEncoding(xqStreamFile& stream, const xqString& name, bool isOldForm = false);

// What the form's own stylesheet for its data makes of the text. False, with nothing written, when
// it has none.
bool WriteTransformedData(XFAAppModelImpl& appModel, xqStreamFile& output,
    const std::function<void(xqStreamFile&)>& write);
// The data as the form wants them: through its stylesheet where it has one.
xqDocument ReadTransformedData(XFAAppModelImpl& appModel, xqStreamFile& input);
