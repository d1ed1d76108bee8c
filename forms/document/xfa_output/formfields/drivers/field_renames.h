#pragma once

#include "forms/util/strings/form_string.h"
#include "forms/xfa/layout/nodes/layout_node.h"
#include "pellumo/api/types.h"

#include <functional>

class CPDField;
class CPDFieldTree;

// Fields whose objects have moved in the form, as when a row comes in between: each wants a name
// that another field may still have. They get their names when all of them are known.
class FieldRenames {
public:
    // The field of that widget is to have the name, and stands for the node.
    void add(CosObj widget, const FormString& name, XFALayoutNodeImpl& node);
    // One under which a new field waits for its own; no field ever had it.
    FormString makeTemporaryName(CPDFieldTree& tree);

    // `bind` is told of each field that has its name now, and `refuse` of each name that can't be
    // had: the widget is gone then.
    struct Listener {
        std::function<void(CPDField&, XFALayoutNodeImpl&)> bind;
        std::function<void(const FormString& name)> refuse;
    };
    void resolve(CPDFieldTree& tree, const Listener& listener);

private:
    struct Rename {
        CosObj widget;
        FormString name;
        XFALayoutNode node;
    };
    bool rename(CPDFieldTree& tree, const Rename& entry, const Listener& listener);

    std::vector<Rename> entries_;
    std::uint32_t lastName_ = 0;
};
