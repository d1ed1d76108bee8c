/*
 * Holds the template grammar as a constant table of rows, and turns it into one schema object when
 * it is first asked for. Later calls get the same object. The schema belongs to the template
 * namespace and has the SVG schema as its base.
 */
#include "forms/xfa/template/grammar/template_schema.h"

#include "forms/xfa/dom/kinds/manifest.h"
#include "forms/xfa/dom/names/common_texts.h"
#include "forms/xfa/dom/names/namespaces.h"
#include "forms/xfa/template/containers/draw.h"
#include "forms/xfa/template/containers/excl_group.h"
#include "forms/xfa/template/containers/occur.h"
#include "forms/xfa/template/containers/page_area.h"
#include "forms/xfa/template/containers/subform.h"
#include "forms/xfa/template/content/ex_data.h"
#include "forms/xfa/template/content/image.h"
#include "forms/xfa/template/content/items.h"
#include "forms/xfa/template/content/numbers.h"
#include "forms/xfa/template/content/value.h"
#include "forms/xfa/template/fields/field.h"
#include "forms/xfa/template/model/template_model.h"
#include "forms/xfa/template/properties/bindings.h"
#include "forms/xfa/template/properties/border.h"
#include "forms/xfa/template/properties/caption.h"
#include "forms/xfa/template/properties/color.h"
#include "forms/xfa/template/properties/event.h"
#include "forms/xfa/template/properties/ex_object.h"
#include "forms/xfa/template/properties/margin.h"
#include "forms/xfa/template/properties/picture.h"
#include "forms/xfa/template/properties/rotate.h"
#include "forms/xfa/template/properties/traverse.h"
#include "forms/xfa/template/properties/widgets.h"
#include "forms/xfa/template/svg/svg_nodes.h"

namespace {

using namespace XFAGrammar;
using enum XFATag;

// Pairs the text of a default with the function that makes a value from it. It is constexpr so
// that it can stand in a constant table.
constexpr Default angle(const char* degrees)
{
    return {degrees, CreateXFARotate};
}

// Both lists are pasted into this initializer, so they may hold nothing but rows, and they can use
// the names that the using lines above bring in.
constexpr Row rows[] = {
#include "forms/xfa/template/grammar/layout_rows.inc"

#include "forms/xfa/template/grammar/content_rows.inc"
};

}

xqAtom GetXFATemplateNamespaceURI()
{
    static const xqAtom uri = InternAtom(std::string(XFANamespace::templateBase) + "3.6/");
    return uri;
}

const XFASchema& GetTemplateSchema()
{
    // The inner static outlives the lambda, so the reference to it stays valid. The outer one
    // makes the filling run once, even if several threads call first at the same time.
    static const XFASchema& schema = []() -> const XFASchema& {
        static XFASchema made(GetXFATemplateNamespaceURI());
        made.setBaseSchema(&SVGSchema::getSchema());
        made.addRows(rows);
        return made;
    }();
    return schema;
}
