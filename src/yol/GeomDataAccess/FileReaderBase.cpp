/*
 * Holds the common part of reading a data file for one object, while derived readers supply the
 * values. initialize must come first: it sets the object path by which variable objects are later
 * chosen for deletion.
 */
#include "yol/GeomDataAccess/FileReaderBase.h"

#include "yol/Geometry/Interpolant.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

void FileReaderBase::initialize(const std::string& fileName, const std::string& objectPath) {
    fileName_ = fileName;
    objectPath_ = objectPath;
    // Comes last, so that derived readers can already ask for the file name and object path.
    doInitialize();
}

void FileReaderBase::deleteUserGeometryObjects() const {
    for (const ZAQObject* object : ObjectDB::instance()->getAllObjectsByCategory("variable"))
        if (object->getValue("Related Object") == objectPath_)
            ObjectDB::instance()->deleteObject(object->getPath());
}

std::unique_ptr<Variable> FileReaderBase::getVariable(const std::string& name, const Interpolant* interpolant) {
    FloatYOLVectorConcrete values;
    if (!getVariableData(name, values))
        return nullptr;
    std::unique_ptr<Variable> variable =
        std::make_unique<ScalarVariable>(std::move(values), VarType::Local, VarLocation::Vertex);
    if (interpolant)
        variable = interpolant->interpolate({variable.get()});
    // Set after the interpolation, which puts another variable in place of the first.
    variable->setName(name);
    variable->setGlobalType(VarType::Local);
    return variable;
}

std::pair<float, float> FileReaderBase::getRange(const std::string&) const {
    return {UNDEFINED, UNDEFINED};
}

} // namespace yol
