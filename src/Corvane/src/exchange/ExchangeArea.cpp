#include "Corvane/src/exchange/ExchangeArea.h"

#include "Corvane/src/commands/Actions.h"
#include "Corvane/src/exchange/ExportExecutor.h"
#include "Corvane/src/exchange/ImportExecutor.h"

namespace yol {

void registerExchange() {
    addAction({"export"}, new ExportExecutor);
    addAction({"import"}, new ImportExecutor);
}

} // namespace yol
