#include "forms/xfa/dom/storage/packet.h"

// Encrypted data is kept and saved, but nothing reads it yet.

XFANodeImpl* NewXFAEncryptedData(const XFANodeInit& init)
{
    return new XFANodeImpl({init.parent, init.model, init.xml, XFATag::EncryptedData});
}
