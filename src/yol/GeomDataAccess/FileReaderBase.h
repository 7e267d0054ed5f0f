#pragma once

#include "yol/DataHandling/FloatYOLVector.h"

#include <memory>
#include <string>
#include <utility>
#include <vector>

namespace yol {

class Interpolant;
class Variable;

// Reads a data file that belongs to one object: a surface or line with variables of its own.
class FileReaderBase {
  public:
    virtual ~FileReaderBase() = default;

    void initialize(const std::string& fileName, const std::string& objectPath); // reads what is needed at once
    // Deletes the variable objects that an earlier reading has made for this object.
    void deleteUserGeometryObjects() const;

    // The values at the object's vertices, through the interpolant when there is one; null when the file has no such
    // variable.
    virtual std::unique_ptr<Variable> getVariable(const std::string& name, const Interpolant* interpolant);
    virtual void generateZAQObjects() = 0; // variable objects with the object as their "Related Object"
    virtual std::vector<std::string> getVariableNames() const = 0;
    virtual std::pair<float, float> getRange(const std::string& name) const; // UNDEFINED where unknown

  protected:
    enum FileType { plain = 0, structuralSurface = 1 };

    virtual void doInitialize() = 0;
    virtual bool getVariableData(const std::string& name, FloatYOLVectorConcrete& values) = 0;
    virtual int getFileType() const { return plain; }

    const std::string& getFilename() const { return fileName_; }
    const std::string& getObjectName() const { return objectPath_; }

  private:
    std::string fileName_;
    std::string objectPath_;
};

} // namespace yol
