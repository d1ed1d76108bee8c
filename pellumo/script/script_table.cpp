#include "pellumo/core/tables.h"
#include "pellumo/script/script.h"

#define PELU_TABLE_TYPE ESHFTTable
#define PELU_ENTRIES "pellumo/api/entries/ESHFT.def"
#include "pellumo/core/table_builder.inc"

namespace pellumo {

void installScriptTable()
{
    TableBuilder<ESHFTTable> table{256};
    table.set(ESHFT.enterContext, script::enterContext);
    table.set(ESHFT.exitContext, script::exitContext);
    table.set(ESHFT.getPrivateData, script::getPrivateData);
    table.set(ESHFT.getObjectContext, script::getObjectContext);
    table.set(ESHFT.newScopeObject, script::newScopeObject);
    table.set(ESHFT.releaseScopeObject, script::releaseScopeObject);
    table.set(ESHFT.clearPendingException, script::clearPendingException);
    table.set(ESHFT.getDocObject, script::getDocObject);
    table.set(ESHFT.setContextEvent, script::setContextEvent);
    table.set(ESHFT.resetDocObjects, script::resetDocObjects);
    table.set(ESHFT.setPropertyFlag, script::setPropertyFlag);
}

}
