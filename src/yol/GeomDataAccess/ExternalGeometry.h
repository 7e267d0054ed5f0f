#pragma once

#include "yol/GeomDataAccess/FileReaderBase.h"
#include "yol/Geometry/Geometry.h"

namespace yol {

// A surface or line that comes from a file of its own, with the variables of that file. Others are taken from the
// domains in which it lies.
class ExternalGeometry : public Geometry {
  public:
    static void registerType(); // as "ExternalGeometry"

    std::unique_ptr<Geometry> newGeometry() const override;
    void registerFileReader(std::unique_ptr<FileReaderBase> reader) { reader_ = std::move(reader); }
    FileReaderBase* getFileReader() const { return reader_.get(); }

    Variable* getVariable(const std::string& name, bool isExpression = false,
                          VarLocation location = VarLocation::Vertex) override;

  private:
    std::unique_ptr<FileReaderBase> reader_;
};

} // namespace yol
