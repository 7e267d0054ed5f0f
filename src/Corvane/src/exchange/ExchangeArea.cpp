/*
 * Makes the export and import actions known to the command layer, and registers a query by which
 * the availability of an external export option can be asked for and answered as a truth value.
 */
#include "Corvane/src/exchange/ExchangeArea.h"

#include "Corvane/src/commands/Actions.h"
#include "Corvane/src/commands/IQHCorvane.h"
#include "Corvane/src/exchange/ExportExecutor.h"
#include "Corvane/src/exchange/ExportKinds.h"
#include "Corvane/src/exchange/ImportExecutor.h"

namespace yol {

void registerExchange() {
    addAction({"export"}, new ExportExecutor);
    addAction({"import"}, new ImportExecutor);
    IQHCorvane::registerQueryFunction("is option available for external export", [](const std::string& option) {
        return IQHCorvane::truth(isExternalExportOptionAvailable(option));
    });
}

} // namespace yol
