#pragma once

#include "forms/xfa/dom/model/app_model.h"
#include "pellumo/api/types.h"

// The packets of the XFA form that a PDF file stores.
class piCosDocument {
public:
    explicit piCosDocument(CosDoc document);

    void loadPackets();
    XFAAppModelImpl* getAppModel() const { return appModel_.get(); } // null until they are loaded

private:
    XFAAppModel appModel_;
};
