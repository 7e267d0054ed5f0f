/*
 * Registers the queries about results and those about objects in one call.
 */
#include "Corvane/src/queries/QueriesArea.h"

#include "Corvane/src/queries/Queries.h"

namespace yol {

void registerQueries() {
    registerResultsQueries();
    registerObjectQueries();
}

} // namespace yol
