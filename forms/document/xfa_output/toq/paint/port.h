#pragma once

#include "forms/engine/base/exceptions.h"
#include "pellumo/api/framework_error.h"
#include "pellumo/api/graphics_manager.h"

#include <memory>

// The interfaces of the host's graphics manager: `Toq().port.Fill(port)`.
struct TOQInterfaces {
    const TOQBaseInterface& base;
    const TOQPortInterface& port;
    const TOQPaintInterface& paint;
    const TOQImageInterface& image;
};

bool HasGraphicsManager();
const TOQInterfaces& Toq(); // for whoever has a port, or has asked

// Holds one reference of an object of the graphics manager.
struct TOQRelease {
    void operator()(TOQObject object) const { Toq().base.Release(object); }
};
template <class Record> using TOQRef = std::unique_ptr<Record, TOQRelease>;

// The state that a port has now holds again at the end of the scope.
class TOQGSaveGuard {
public:
    explicit TOQGSaveGuard(TOQPort port)
        : port_(port)
    {
        Toq().port.GSave(port_);
    }
    ~TOQGSaveGuard() { Toq().port.GRestore(port_); }
    TOQGSaveGuard(const TOQGSaveGuard&) = delete;

private:
    TOQPort port_;
};

// Errors of the graphics manager become the engine's.
template <class Paint> auto PaintWithToq(Paint paint)
{
    try {
        return paint();
    } catch (const NEF_T_NMT::CNEFError& error) {
        throw xqExFull(0, xqString(error.what()));
    }
}
