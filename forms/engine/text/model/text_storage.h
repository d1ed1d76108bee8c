/*
 * Gives access to one shared instance with the default attributes and a spare range and position.
 * The instance is built at the first call of get() and serves all threads. The spares are handed
 * out by reference, so whoever fills one replaces what the previous user left there.
 */
#pragma once

#include "forms/engine/markup/markup_attr.h"
#include "forms/engine/text/attr/text_attr.h"
#include "forms/engine/text/model/range.h"

// What all texts share. Nothing in it keeps a stream or a document's services.
class xqTextTLS {
public:
    static xqTextTLS& get()
    {
        static xqTextTLS storage;
        return storage;
    }

    const xqTextAttr& getDefaultAttr() const { return GetScratchTextAttr(false); }
    const xqTextAttr& getFullDefaultAttr() const { return GetScratchTextAttr(true); }
    const xqMarkupXHTMLAttr& getXHTMLAttr() const { return GetXHTMLMarkupAttr(); }
    const xqMarkupRtfAttr& getRtfAttr() const { return GetRtfMarkupAttr(); }
    xqTextRange& getSpareRange() { return spareRange_; }
    xqTextPosn& getSparePosn() { return sparePosn_; }
    void setSparePosn(const xqTextPosnBase& position) { sparePosn_ = position; }

private:
    xqTextRange spareRange_;
    xqTextPosn sparePosn_;
};
