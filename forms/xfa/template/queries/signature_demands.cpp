#include "forms/xfa/template/queries/signature_demands.h"

// Who states demands and no type means them: the type that holds then is that of forms from before
// there were any.
bool TakesSignatureDemands(XFANodeImpl& widget)
{
    return widget.getTag() == XFATag::signature
        && (!widget.isPropertySpecified(XFATag::type)
            || widget.getEnum<XFASignatureType>(XFATag::type) == XFASignatureType::PDF1_6);
}
