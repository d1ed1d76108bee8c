#pragma once

#include "forms/engine/base/exceptions.h"
#include "forms/xfa/dom/node/node.h"

#include <memory>

class XFAConnectionSetModelImpl;

// Carries out the connections of one kind. Each model has a copy of its own.
class XFAConnectionSetProxy {
public:
    virtual ~XFAConnectionSetProxy() = default;

    virtual std::unique_ptr<XFAConnectionSetProxy> clone() const = 0;
    virtual bool handlesClass(XFATag tag) const = 0;
    virtual bool execute(XFANodeImpl& connection, bool remerges) = 0; // whether it succeeded

    // What was wrong with the last answer, which scripts ask for by other ways. Without messages
    // where nothing was.
    xqExFull refusal;

    // The model that holds this copy; null for any other.
    XFAConnectionSetModelImpl* getOwner() const { return owner_; }

protected:
    XFAConnectionSetProxy() = default;
    XFAConnectionSetProxy(const XFAConnectionSetProxy&) { }

private:
    friend class XFAConnectionSetModelImpl;
    XFAConnectionSetModelImpl* owner_ = nullptr;
};
