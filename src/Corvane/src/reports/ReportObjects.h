#pragma once

#include "yol/ZAQCore/ConvertibleObject.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

// REPORT and all below it. The options of a generated section make its tables anew.
class ReportZAQObject : public ZAQObjectClass<ReportZAQObject> {
  public:
    void calculate(const std::string& event) override;
    std::string setValue(const std::string& name, const std::string& value) override;
};

// TABLE, and its child TABLE CELLS, which has a parameter for each cell (see CellData.h).
class TableZAQObject : public ZAQObjectClass<TableZAQObject>, public ConvertibleObject {
  public:
    TableZAQObject();
    void calculate(const std::string& event) override; // a generated table fills itself
    // An empty value removes a cell; yol::data::error for a name or value that is no cell's.
    std::string setValue(const std::string& name, const std::string& value) override;
};

class TitlePageZAQObject : public ZAQObjectClass<TitlePageZAQObject>, public ConvertibleObject {
  public:
    TitlePageZAQObject();
};

// A heading and a text in HTML. Pictures that a file names beside itself are known by their full path from then on.
class CommentZAQObject : public ZAQObjectClass<CommentZAQObject>, public ConvertibleObject {
  public:
    CommentZAQObject();
    std::string setValue(const std::string& name, const std::string& value) override;
};

} // namespace yol
