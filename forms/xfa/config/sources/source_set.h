#pragma once

#include "forms/xfa/config/packets/packet_model.h"

// `$sourceSet`: describes databases and what is asked of them. Nothing here connects to one:
// connection strings, passwords and commands are texts that are saved again, and no more.
class XFASourceSetModelImpl final : public XFAPacketModelImpl {
public:
    XFA_CLASS_ID(32256, XFAPacketModelImpl)
    static const XFAPacketKind kind;

    explicit XFASourceSetModelImpl(const XFANodeInit& init)
        : XFAPacketModelImpl(init, kind)
    {
    }

    // Tells whether a connection may be opened. It is kept, and as none is opened, never asked.
    using DataSourceCallback = std::function<bool(
        const xqString& connectionText, const xqString& connectionName, bool asksUser)>;
    const DataSourceCallback& getDataSourceCallback() const { return callback_; }
    void setDataSourceCallback(DataSourceCallback callback) { callback_ = std::move(callback); }

private:
    DataSourceCallback callback_;
};

using XFASourceSetModel = xqRef<XFASourceSetModelImpl>;

class XFASourceSetModelFactoryImpl final : public XFAPacketFactoryImpl<XFASourceSetModelImpl> {
public:
    XFA_CLASS_ID(32257, XFAModelFactoryImpl)
};

const XFASchema& GetXFASourceSetSchema();
xqRef<XFASourceSetModelFactoryImpl> NewXFASourceSetModelFactory();
// Null when the document has none, and none is to be made.
XFASourceSetModelImpl* GetXFASourceSetModel(
    XFAAppModelImpl& appModel, XFACreate create = XFACreate::no);

// Raises XFAError::notApplicable at the first source that doesn't wait for a script to open it. The
// model may be null.
void OpenImmediateXFASources(XFASourceSetModelImpl* model);
