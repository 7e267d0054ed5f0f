/*
 * Publishes a reader through a static pointer from its construction to its destruction, and takes
 * ownership of the observers it is given.
 */
#include "Corvane/src/loading/DataReader.h"

#include "Corvane/src/loading/CaseObserver.h"

namespace yol {

static DataReader* theReader = nullptr;

DataReader* DataReader::instance() {
    return theReader;
}

DataReader::DataReader() {
    theReader = this;
}

DataReader::~DataReader() {
    theReader = nullptr;
}

void DataReader::addObserver(std::unique_ptr<CaseObserver> observer) {
    observers_.push_back(std::move(observer));
}

} // namespace yol
