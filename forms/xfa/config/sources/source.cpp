/*
 * Gives scripts the methods of a database source, each of which ends in an error, and works out
 * which form data its columns are bound to. Maps in the queries name a column and the id of a
 * `bind` element, whose reference leads to data in the current record. Methods that could change
 * that data are registered with a check on its permissions, which comes before the method itself.
 */
#include "forms/xfa/config/sources/source.h"

#include "forms/engine/base/engine_error_ids.h"
#include "forms/xfa/data/model/data_model.h"
#include "forms/xfa/dom/model/app_model.h"
#include "forms/xfa/dom/names/errors.h"
#include "forms/xfa/dom/names/xfa_error_ids.h"
#include "forms/xfa/dom/script/script_class.h"

namespace {

// Registers an operation together with the check on bound data. When the check fails, the script
// gets notAllowed and the operation is not reached; otherwise its own notApplicable follows.
template <auto operation> XFAScriptMethodRecord changing(const char* name, XFAVersion since = 10)
{
    return XFAScript::method<operation, &XFASourceImpl::checkBoundDataModifiable>(name, {since, 9});
}

}

// Has to throw on every path: callers with a return type have no return statement after it.
void XFASourceImpl::refuse(const char* operation) const
{
    ThrowXFAError(XFAError::notApplicable, {operation, getClassName().view(), ""});
}

std::vector<XFANode> XFASourceImpl::getMapNodes()
{
    std::vector<XFANode> maps;
    for (XFANodeImpl* command : children())
        if (command->getTag() == XFATag::command)
            for (XFANodeImpl* map : command->getElement(XFATag::query)->children())
                if (map->getTag() == XFATag::map)
                    maps.emplace_back(map);
    return maps;
}

const std::vector<XFASourceImpl::ColumnBinding>& XFASourceImpl::getColumnBindings()
{
    // Kept after the first call, so maps or binds that are changed later have no effect on this
    // list.
    if (bindings_)
        return *bindings_;
    std::vector<ColumnBinding> bindings;
    // The reference to a `bind` is written as "#x", so its first character is cut off to get the
    // id. A map whose id is not found is left out.
    for (const XFANode& map : getMapNodes())
        if (XFANodeImpl* bind
            = requireModel().getNodeById(FindAtom(map->getText(XFATag::bind).substring(1))))
            bindings.push_back({map->getText(XFATag::from), bind->getText(XFATag::ref)});
    // Ignores case, so "A" comes before "b". Equal columns stay in document order because the sort
    // is stable.
    std::ranges::stable_sort(bindings, [](const ColumnBinding& a, const ColumnBinding& b) {
        return a.column.compareNoCase(b.column) < 0;
    });
    return bindings_.emplace(std::move(bindings));
}

bool XFASourceImpl::checkBoundDataModifiable()
{
    if (!getAppModel())
        ThrowEngineError(EngineError::internal);
    const xqRef data(GetXFADataModel(*getAppModel(), XFADataModelCreation::inApplicationDocument));
    const auto& bindings = getColumnBindings();
    XFADataWindowImpl& window = data->getDataWindow();
    // Without a defined window there is no current record, and so nothing that could be protected:
    // the check passes.
    const XFANode record = window.isDefined() ? window.getRecord(0) : nullptr;
    return !record || std::ranges::all_of(bindings, [&](const ColumnBinding& binding) {
        // References are resolved from the record at each call. One that finds no data is no
        // obstacle, while a single protected node is enough to fail.
        const XFATree bound = record->resolveNode(binding.reference);
        return !bound || bound->checkAncestorPerms();
    });
}

const XFAScriptClass& XFASourceImpl::scriptClass()
{
    using XFAScript::method;
    constexpr XFASince always{10, 9};
    // `close`, `hasDataChanged`, `isEOF` and `isBOF` go without the check on bound data. `delete`
    // and `deleteRecord` share one method, so the error names "delete" for both.
    static const XFAScriptClass sourceClass{"source", &XFANodeImpl::scriptClass(), {},
        {
            changing<&XFASourceImpl::open>("open"),
            changing<&XFASourceImpl::next>("next"),
            changing<&XFASourceImpl::previous>("previous"),
            changing<&XFASourceImpl::first>("first"),
            changing<&XFASourceImpl::last>("last"),
            method<&XFASourceImpl::close>("close", always),
            changing<&XFASourceImpl::cancel>("cancel"),
            changing<&XFASourceImpl::cancelBatch>("cancelBatch"),
            changing<&XFASourceImpl::update>("update"),
            changing<&XFASourceImpl::updateBatch>("updateBatch"),
            changing<&XFASourceImpl::deleteRecord>("delete"),
            changing<&XFASourceImpl::deleteRecord>("deleteRecord", 28),
            changing<&XFASourceImpl::addNew>("addNew"),
            changing<&XFASourceImpl::resync>("resync"),
            changing<&XFASourceImpl::requery>("requery"),
            method<&XFASourceImpl::hasDataChanged>("hasDataChanged", always),
            method<&XFASourceImpl::isEOF>("isEOF", always),
            method<&XFASourceImpl::isBOF>("isBOF", always),
        }};
    return sourceClass;
}
