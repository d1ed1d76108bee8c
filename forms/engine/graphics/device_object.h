#pragma once

#include "forms/engine/base/objects.h"

class xqGfxDriver;

// What a driver draws with. The driver is told when it dies. Copies belong to no driver.
class xqGfxDevObj : public xqObj {
public:
    xqGfxDevObj() = default;
    xqGfxDevObj(const xqGfxDevObj&) { }
    xqGfxDevObj& operator=(const xqGfxDevObj&) { return *this; }
    ~xqGfxDevObj() override;

private:
    friend class xqGfxDriver;
    mutable xqGfxDriver* driver_ = nullptr; // that uses it now, or keeps something for it
};
