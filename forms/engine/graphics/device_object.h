#pragma once

#include "forms/engine/base/objects.h"

#include <vector>

class xqGfxDriver;

// What drivers draw with. They are told when it dies. Copies belong to no driver.
class xqGfxDevObj : public xqObj {
public:
    xqGfxDevObj() = default;
    xqGfxDevObj(const xqGfxDevObj&) { }
    xqGfxDevObj& operator=(const xqGfxDevObj&) { return *this; }
    ~xqGfxDevObj() override;

private:
    friend class xqGfxDriver;
    mutable std::vector<xqGfxDriver*> drivers_; // that use it now, or keep something for it
};
