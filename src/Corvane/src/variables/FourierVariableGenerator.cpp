/*
 * Adds up the coefficients of a variable at the current phase and stores the sum as a variable of
 * the domain. They are read from the master domain, while the domain itself may be a transformed
 * copy, so vectors need turning. getVariable() relies on what canGenerateVariableInDomain() checks
 * and dereferences the same lookups without asking again. Its steps have a fixed order: collect
 * the parts, turn those of a spread, add them up, add the boundary values, and only then turn
 * other vectors.
 */
#include "Corvane/src/variables/FourierVariableGenerator.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/FourierSeries.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/TurnedVectors.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/GenericZAQObject.h"

namespace yol {

namespace {

std::string getMaster(const std::string& domain) {
    return SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain);
}

// Coefficients of vectors stand in the file's own directions.
void turn(Variable& variable, const std::string& domain) {
    auto* vector = dynamic_cast<VectorVariable*>(&variable);
    if (!vector)
        return;
    DataStorage& store = *DataStorage::instance();
    const Geometry* mesh = store.getGeometry(domain);
    // The step for the master comes first, then the copy's own transformation. Turns about
    // different axes give another result when swapped.
    vector->editAll([&](TripletYOLVector& values) {
        store.transformVectorDirections(getMaster(domain), values);
        if (mesh && mesh->getMasterGeom())
            mesh->getTransformer().transformDirections(values);
    });
}

// Boundaries have values of their own where all coefficients have some.
void addHybridValues(Variable& variable, const FourierSeries& series, const std::vector<const Variable*>& parts) {
    const bool isKnown = std::all_of(parts.begin(), parts.end(), [](const Variable* part) {
        return part->getAllTypes(VarLocation::Vertex).contains(VarType::Hybrid);
    });
    if (!isKnown)
        return;
    const Variable::Description hybrid{VarType::Hybrid, VarLocation::Vertex};
    const std::unique_ptr<Variable> sum = series.add(parts, hybrid);
    // The sum is gone at the end of this function, so scalars get a copy of its values. It is made
    // of the same parts as the variable, so the casts find the same kind.
    if (auto* scalar = dynamic_cast<ScalarVariable*>(&variable))
        scalar->setFloatValues(FloatYOLVectorConcrete(static_cast<ScalarVariable&>(*sum).getFloatValues(hybrid)),
                               hybrid);
    else
        static_cast<VectorVariable&>(variable).setTripletValues(
            static_cast<VectorVariable&>(*sum).getTripletValues(hybrid), hybrid);
}

} // namespace

bool FourierVariableGenerator::canGenerateVariableInDomain(const std::string& name, const std::string& domain) const {
    const GenericZAQObject* object = DataStorage::instance()->getVariableObject(name);
    const TROVDIImp* results =
        object && object->getValue("Recipe") == "Fourier Coefficients" ? OpenCases::getDI(domain, "") : nullptr;
    return results && results->isTBRDomain(getMaster(domain));
}

Variable* FourierVariableGenerator::getVariable(const std::string& name, const std::string& domain) const {
    DataStorage& store = *DataStorage::instance();
    const std::string master = getMaster(domain);
    const TROVDIImp& results = *OpenCases::getDI(domain, "");
    const std::set<std::string> chosen =
        StringUtilities::stringToSet(store.getVariableObject(name)->getValue("Fourier Coefficient List"), ',');
    // An empty list means all coefficients. If it names only "Pressure A1", "Pressure A0" is still
    // used, provided that the file has it.
    const auto isUsed = [&](const std::string& coefficient) { // the mean always is
        return results.getVariableInfoMap().contains(coefficient) &&
               (chosen.empty() || chosen.contains(coefficient) || coefficient.ends_with(" A0"));
    };
    const FourierSeries series(results.getTBRInfoMap().at(master), name, results.getCurrentPhase(),
                               SupplementaryGeometryUtilities::getInstance(domain), isUsed);
    std::vector<const Variable*> parts;
    for (const std::string& coefficient : series.getCoefficients())
        parts.push_back(store.getVariable(coefficient, master));
    // A single missing coefficient is enough to give up, as the sum of the rest would look like a
    // complete result.
    if (parts.empty() || std::find(parts.begin(), parts.end(), nullptr) != parts.end())
        throw data::notFound(UserMsg("Unable to compute variable %1").arg(name));

    // A spread cannot be turned; what it is made of can.
    const bool turnsParts = isSpread(name) && parts.front()->isVector();
    // Owns the turned copies, to which `parts` points until the boundary values are added. The
    // originals come from the store and stay as they are.
    std::vector<std::unique_ptr<Variable>> turned;
    // Half a turn about z would make a spread of (2, 3, 0) into (-2, -3, 0), and no spread is
    // negative.
    if (turnsParts)
        for (const Variable*& part : parts) {
            turn(*turned.emplace_back(part->clone()), domain);
            part = turned.back().get();
        }
    std::unique_ptr<Variable> variable = series.add(parts, {VarType::Conservative, VarLocation::Vertex});
    addHybridValues(*variable, series, parts);
    // Comes after the boundary values, so that editAll() reaches these as well.
    if (!turnsParts)
        turn(*variable, domain);
    return VariableUtilities::storeGenerated(name, domain, std::move(variable));
}

} // namespace yol
