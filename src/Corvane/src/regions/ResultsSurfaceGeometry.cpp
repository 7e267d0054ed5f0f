/*
 * Gives values to the surfaces that the solver wrote. A request first tries the values stored for
 * the surface itself, with single components cut from their vector, then the base class, and
 * finally a list of undefined values if the results know the name. Vectors are turned along with
 * the surface before they are stored. Values per face are read as well where the file format has
 * them, and are brought into the order of the drawn faces.
 */
#include "Corvane/src/regions/ResultsSurfaceGeometry.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/isCgns.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/GeometryAPI.h"
#include "yol/Geometry/TurnedVectors.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

void ResultsSurfaceGeometry::registerType() {
    GeometryAPI::instance()->registerGeometry("ResultsSurfaceGeometry", std::make_unique<ResultsSurfaceGeometry>());
}

std::unique_ptr<Geometry> ResultsSurfaceGeometry::newGeometry() const {
    return std::make_unique<ResultsSurfaceGeometry>();
}

// Answers only with values of the surface itself, and null otherwise. A component counts as its
// own if its vector does, hence the call to itself with the name of the vector.
const Variable* ResultsSurfaceGeometry::getOwnVariable(const std::string& name) {
    const GenericZAQObject* object = DataStorage::instance()->getVariableObject(name);
    if (object && object->getValue("Recipe") == "Vector Component")
        return getOwnVariable(object->getValue("Variable")) ? getVariable(name) : nullptr;
    const Variable* stored = findVariable(name);
    // A stored variable may also have come from the domains around the surface. Only one marked as
    // local is taken; otherwise the file is asked.
    return stored && stored->getGlobalType() == VarType::Local ? stored : readVariable(name);
}

Variable* ResultsSurfaceGeometry::makeVariable(const std::string& name, bool isExpression, VarLocation location) {
    // Expressions and other locations than vertices go straight to the base class.
    if (!isExpression && location == VarLocation::Vertex) {
        if (Variable* component = makeComponent(name))
            return component;
        if (Variable* own = readVariable(name))
            return own;
    }
    Variable* other = Geometry::makeVariable(name, isExpression, location);
    // Undefined values are a last resort for vertices only. At other locations null is passed on.
    return other || location != VarLocation::Vertex ? other : makeUndefinedVariable(name);
}

Variable* ResultsSurfaceGeometry::makeComponent(const std::string& name) {
    const GenericZAQObject* object = DataStorage::instance()->getVariableObject(name);
    if (!object || object->getValue("Recipe") != "Vector Component")
        return nullptr;
    // Text that is no number gives 0 and is turned away by the check, like an index above 3. Null
    // lets the caller go on with the name as a plain variable.
    const int index = std::atoi(object->getValue("Component Index").c_str()); // from 1
    if (index < 1 || index > 3)
        return nullptr;
    const std::string vector = object->getValue("Variable");
    Variable* component = makeComponentVariable(vector, name, index - 1, VarLocation::Vertex);
    // If the vector has values on faces too, their component is made beside the other, so both
    // locations stay in step. The caller gets the one on vertices.
    if (hasVariable(vector, VarLocation::Face))
        makeComponentVariable(vector, name, index - 1, VarLocation::Face);
    return component;
}

Variable* ResultsSurfaceGeometry::readVariable(const std::string& name) {
    TROVDIImp* results = OpenCases::getShownResults(getDomain());
    if (!results)
        return nullptr;
    // A failure is no lack: values of the domains around the surface would hide the damage.
    trovdi::DIFieldData read = trovdi::readFor(
        UserMsg("Cannot read '%1' of the surface '%2':\n%3").arg(name).arg(StringUtilities::pathBaseName(getName())),
        [&] { return results->getSurfaceVariable(name, getName()); });
    // Only numbers and triplets that cover the vertices exactly are taken: 100 vertices need 100
    // or 300 values. Null then sends the caller on to other sources, whereas a failed read has
    // already thrown.
    if (read.undefined || (read.components != 1 && read.components != 3) ||
        read.values.size() != getVertices().size() * static_cast<size_t>(read.components))
        return nullptr;

    if (isCgns(*results))
        readFaceVariable(name);
    return keep(name, std::move(read.values), read.components, VarLocation::Vertex);
}

// Where the vertices have only the means of these.
void ResultsSurfaceGeometry::readFaceVariable(const std::string& name) {
    trovdi::DISetValues read = OpenCases::getDI(getDomain(), "")->readElementVariable(name, getName());
    const FieldValues& inFile = read.sets[getName()];
    const auto size = static_cast<size_t>(read.components);
    FieldValues values;
    // Picks the values by file number in the order of the drawn faces. For a vector, face 4 of the
    // file starts at 4 * 3 = 12.
    for (const int face : facesInFile_)
        if (const size_t at = static_cast<size_t>(face) * size; at < inFile.size())
            values.insert(values.end(), inFile.data() + at, inFile.data() + at + size);
    // Faces past the end of the file's list have added nothing, so the count falls short and no
    // face variable is stored. The vertex values remain usable without it.
    if (!values.empty() && values.size() == facesInFile_.size() * size)
        keep(name, std::move(values), read.components, VarLocation::Face);
}

Variable* ResultsSurfaceGeometry::keep(const std::string& name, FieldValues values, int components,
                                       VarLocation location) {
    Variable* variable = nullptr;
    if (components == 1) {
        variable = makeSystemVariable(name, FloatYOLVectorConcrete(std::move(values)), location, VarType::Local);
    } else {
        TripletYOLVector vectors;
        vectors.redefine(std::move(values));
        // Directions have to follow the vertices: first the rotation of the surface's own
        // placement, then that of the copied domain. Turns can't be swapped in general, so the
        // order must stay as it is when the surface is built and copied.
        turnVectors(name, vectors, [&](TripletYOLVector& list) {
            if (getTransformer().hasRotation())
                getTransformer().transformDirections(list);
            if (SupplementaryGeometryUtilities::isSupplementaryGeometryPath(getDomain()))
                DataStorage::instance()->getGeometry(getDomain())->getTransformer().transformDirections(list);
        });
        variable = makeSystemVariable(name, std::move(vectors), location, VarType::Local);
    }
    return variable;
}

// A variable of the results that has no values here.
Variable* ResultsSurfaceGeometry::makeUndefinedVariable(const std::string& name) {
    const TROVDIImp* results = OpenCases::getDI(getDomain(), "");
    // A name unknown to the results gives null, so a misspelt variable isn't mistaken for one that
    // merely has no values here.
    if (!results || !results->getVariableInfoMap().contains(name))
        return nullptr;
    const size_t count = getVertices().size();
    if (results->getVariableInfoMap().at(name).type == 1)
        return makeSystemVariable(name, FloatYOLVectorConcrete(std::vector<float>(count, UNDEFINED)),
                                  VarLocation::Vertex, VarType::Local);
    TripletYOLVector vectors;
    // Three numbers for each vertex, so the list has the length that a vector of the results would
    // have.
    vectors.redefine(std::vector<float>(3 * count, UNDEFINED));
    return makeSystemVariable(name, std::move(vectors), VarLocation::Vertex, VarType::Local);
}

bool ResultsSurfaceGeometry::buildInterpolants() {
    const auto* object = dynamic_cast<const GeometricZAQObject*>(ObjectDB::instance()->getObjectByPath(getName()));
    const bool isInCopy = SupplementaryGeometryUtilities::isSupplementaryGeometryPath(getDomain());
    // An original surface may touch several domains and takes its flow values from all that its
    // object lists. A copy has been moved, so only the copied domain around it fits; this is also
    // the choice if no object has the path.
    std::unique_ptr<ExternalInterpolant> interpolant = DomainGeometryBase::makeExternalInterpolant(
        getVertices(), object && !isInCopy ? object->getDomainNameList() : std::vector<std::string>{getDomain()});
    if (!interpolant)
        return false;
    setInterpolant(std::move(interpolant));
    return true;
}

} // namespace yol
