#pragma once

#include "yol/Error/ErrorMsg.h"
#include "yol/ZAQCore/ConvertibleObject.h"

#include <optional>
#include <string>

namespace yol {

// A table as HTML, text or XML, from its first row and column that have a cell; and the lines of a CSV file as the
// command text that makes a table.
class TableConverter : public StateConverterIF {
  public:
    TableConverter() = default;
    explicit TableConverter(std::string separator) : separator_(std::move(separator)) {} // instead of the table's own
    void convert(DataConversionInfo& info) override;

  private:
    std::optional<std::string> separator_;
};

// The query "table values, PATH, A1, B2": for each cell that is named, or else for all, a line with its name, what it
// shows and why it fails. Tabs stand between the three, and the texts are in the safe form.
std::string answerTableValues(const std::string& pathAndCells);

// Why a cell can't be computed; none when it can, or isn't there.
std::optional<ErrorMsg> checkCell(const std::string& tablePath, const std::string& cell);

} // namespace yol
