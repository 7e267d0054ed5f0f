/*
 * Computes measures of swirling flow, such as vorticity, helicity and invariants, from the
 * velocity and its gradient at the vertices of a domain, and creates the variable objects that
 * offer them. The table of measures drives both halves. updateCaseVariables() makes an object per
 * row and notes in its case map which velocity each case has; getVariable() later finds the row by
 * name, reads that velocity back through findVelocity(), builds a tensor from the gradients of the
 * three components and lets the row's function fill the values. The two eigenvalues are computed
 * together and stored for the rows that build on them.
 */
#include "Corvane/src/variables/VortexCoreVariableGenerator.h"

#include "Corvane/src/sides/OuterFaces.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/variables/GradientGenerator.h"
#include "Corvane/src/variables/VariableDimensions.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "Corvane/src/variables/VelocityNameResolver.h"
#include "yol/DataHandling/TensorEigenizer.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/VariableData/DerivedDimensions.h"

#include <cstdlib>

namespace yol {

namespace {

// What the measures are computed from, at every vertex.
struct Flow {
    // Only references are held, so a Flow must not outlive the arrays and the tensor that
    // getVariable() collects for it.
    const TripletYOLVector& velocity;
    const TensorEigenizer& gradient;
    const FloatYOLVector& swirl; // imaginary and real eigenvalue, for measures that need them
    const FloatYOLVector& real;
    size_t size;
};

// One row of the table below. A row with neither function is taken for one of the two eigenvalues
// by getVariable(), so any other row needs one of them.
struct Measure {
    const char* name;   // behind "Velocity."
    const char* method; // under which it is offered for vortex cores; "" when it isn't
    const char* isoLevel;
    int derivatives;  // how many derivatives of the velocity are multiplied in it
    bool hasVelocity; // and the velocity itself
    bool needsSwirl;
    // Plain function pointers: the lambdas in the table can become such only because they capture
    // nothing, and what they need comes in through the Flow.
    FloatYOLVectorConcrete (*scalar)(const Flow&); // one of these two; neither for the eigenvalues themselves
    TripletYOLVector (*vector)(const Flow&);
    const char* description;
};

// The tensor's functions write into an array that is there already. This makes one with a value
// per vertex, lets fill write to it and returns it, so that a row of the table needs a single
// expression.
template <class F>
FloatYOLVectorConcrete scalars(const Flow& flow, F fill) {
    FloatYOLVectorConcrete values(flow.size);
    fill(values);
    return values;
}
template <class F>
TripletYOLVector vectors(const Flow& flow, F fill) {
    TripletYOLVector values(flow.size);
    fill(values);
    return values;
}

// A function of its own, since two rows use it: "Helicity" as it is and "Absolute Helicity"
// without the sign.
FloatYOLVectorConcrete helicity(const Flow& flow) {
    return scalars(flow, [&](FloatYOLVector& out) { flow.gradient.getHelicity(flow.velocity, out); });
}

// Some names are spelled again further down: "Swirling Strength", "Real Eigenvalue" and "Curl" in
// getVariable(), "Divergence" in describe(). Whoever renames a row must change them there, too.
const Measure measures[] = {
    {"Swirling Strength", "Swirling Strength", "1.0", 1, false, true, nullptr, nullptr,
     "Imaginary part of the complex eigenvalues of velocity gradient tensor.        It is positive if and only if the "
     "discriminant is positive and        its value represents the strength of swirling motion around local centers."},
    {"Swirling Discriminant", "Swirling Discriminant", "6.0", 6, false, false,
     [](const Flow& flow) { return scalars(flow, [&](auto& out) { flow.gradient.getDiscrim(out); }); }, nullptr,
     "Discriminant with the complex eigenvalues of velocity gradient tensor.        The positive values indicate "
     "existence of swirling local flow pattern."},
    {"Lambda 2", "Lambda 2-Criterion", "-2.0", 2, false, false,
     [](const Flow& flow) { return scalars(flow, [&](auto& out) { flow.gradient.get2ndEValSymmTT(out); }); }, nullptr,
     "The second eigen value of the symmetric square of velocity gradient tensor."},
    {"Real Eigenvalue", "", "1.0", 1, false, true, nullptr, nullptr,
     "Real eigenvalue of velocity gradient tensor when it has complex eigenvalues."},
    {"Invariant Q", "Q-Criterion", "2.0", 2, false, false,
     [](const Flow& flow) { return scalars(flow, [&](auto& out) { flow.gradient.getInvariantQ(out); }); }, nullptr,
     "The second invariant of velocity gradient tensor. It could include regions        without local swirling motion "
     "and exclude regions with local swirling motion"},
    {"Divergence", "", "1.0", 1, false, false,
     [](const Flow& flow) { return scalars(flow, [&](auto& out) { flow.gradient.getDivergence(out); }); }, nullptr,
     "Divergence, or the first Invariant of velocity gradient tensor."},
    {"Curl", "Vorticity", "1.0", 1, false, false, nullptr,
     [](const Flow& flow) { return vectors(flow, [&](auto& out) { flow.gradient.getVorticity(out); }); },
     "Curl of velocity vector."},
    {"Helicity", "", "1.0", 1, true, false, helicity, nullptr, "Dot product of velocity and vorticity."},
    {"Absolute Helicity", "Absolute Helicity", "1.0", 1, true, false,
     [](const Flow& flow) {
         FloatYOLVectorConcrete values = helicity(flow);
         // The sign tells whether velocity and vorticity point the same way or against each other;
         // without it one iso level catches both.
         for (float& value : values)
             value = std::abs(value);
         return values;
     },
     nullptr, "Absolute value of dot product of velocity and vorticity."},
    {"Swirling Normal", "", "1.0", 1, false, true, nullptr,
     [](const Flow& flow) {
         return vectors(flow, [&](auto& out) { flow.gradient.getSwirlNormal(flow.swirl, flow.real, out); });
     },
     "Direction is normal of swirling plane spanned by real and imaginary parts        of complex eigen vectors of "
     "velocity gradient tensor, magnitude is swirling strength."},
    {"Swirling Vector", "", "1.0", 1, false, true, nullptr,
     [](const Flow& flow) {
         return vectors(flow, [&](auto& out) { flow.gradient.getEVecReal(flow.swirl, flow.real, out); });
     },
     "Direction is real eigen vector, magnitude is swirling strength."},
    {"Stretched Swirling Strength", "", "1.0", 1, false, true,
     [](const Flow& flow) {
         return scalars(flow, [&](auto& out) { flow.gradient.getSwirlStretchRate(flow.swirl, flow.real, out); });
     },
     nullptr, "Swirling strength times dot product of real eigenvector and normal of swirling plane."},
    {"Normal Eigen Helicity", "Eigen Helicity", "1.0", 1, false, true,
     [](const Flow& flow) {
         return scalars(flow, [&](auto& out) { flow.gradient.getNormEigenHelicity(flow.swirl, flow.real, out); });
     },
     nullptr,
     "Dot product of vorticity and normal of swirling plane spanned by        real and imaginary parts of complex "
     "eigen-vectors of velocity gradient tensor."},
    {"Real Eigen Helicity", "Real Eigen Helicity", "1.0", 1, false, true,
     [](const Flow& flow) {
         return scalars(flow, [&](auto& out) { flow.gradient.getRealEigenHelicity(flow.swirl, flow.real, out); });
     },
     nullptr, "Dot product of vorticity and real eigenvector of velocity gradient tensor."},
};

constexpr std::string_view velocityDot = "Velocity.";

struct Found {
    const Measure* measure = nullptr;
    std::string prefix; // "Water." for that of a phase
};

Found find(const std::string& name) {
    for (const Measure& measure : measures) {
        // "Water.Velocity.Curl" ends with ".Velocity.Curl", so its first 19 - 13 = 6 characters,
        // "Water.", are the prefix. The dot in front is required: "MyVelocity.Curl" is no match.
        // For "Velocity.Curl" itself the prefix is empty.
        const std::string known = std::string(velocityDot) + measure.name;
        if (name == known || name.ends_with("." + known))
            return {&measure, name.substr(0, name.size() - known.size())};
    }
    return {};
}

std::string findVelocity(const std::string& name, const std::string& prefix, const std::string& domain) {
    const GenericZAQObject* object = DataStorage::instance()->getVariableObject(name);
    const std::string caseMap = object ? object->getValue("Velocity Names Case Map") : "";
    const TROVDIImp* results = OpenCases::getDI(domain, "");
    if (caseMap.empty() || !results)
        return prefix + "Velocity";
    // The map holds whole names, such as "Water.velocity", because createObjects() enters them so.
    // Hence no prefix is added here, unlike in the fallback above.
    return VelocityNameResolver(caseMap).getVelocityName(results->getCaseName());
}

const VectorVariable* findGradient(const std::string& name, const std::string& domain) {
    // Setting the environment variable, even to nothing, bypasses the store and asks the generator
    // directly. The cast gives null both for a missing gradient and for one that isn't a vector,
    // and callers have to test for it.
    Variable* gradient = std::getenv("RECOMPUTE_VEL_GRADIENT") ? GradientGenerator().getVariable(name, domain)
                                                               : DataStorage::instance()->getVariable(name, domain);
    return dynamic_cast<const VectorVariable*>(gradient);
}

// Where each component has slopes of its own on the outer faces, as on walls, the vorticity has, too: else empty.
TripletYOLVector findVorticityOnFaces(const VectorVariable* const (&gradients)[3]) {
    const auto onFaces = [&](size_t c) -> const TripletYOLVector& {
        return gradients[c]->getFaceValues(OuterFaces::setName);
    };
    // The three slopes are combined face by face, so their numbers must agree. When no component
    // has values on the faces, all sizes are 0 and the result is empty as well, which the caller
    // takes for "none".
    const size_t size = onFaces(0).size();
    if (onFaces(1).size() != size || onFaces(2).size() != size)
        return {};
    TripletYOLVector vorticity(size);
    TensorEigenizer(size, onFaces(0), onFaces(1), onFaces(2)).getVorticity(vorticity);
    return vorticity;
}

} // namespace

bool VortexCoreVariableGenerator::canGenerateVariableInDomain(const std::string& name,
                                                              const std::string& domain) const {
    // Only the name and the existence of the velocity are checked, the latter in the master
    // geometry when the domain is a supplementary one. Gradients aren't tried here, so
    // getVariable() may still return null after a yes.
    const Found found = find(name);
    return found.measure &&
           Geometry::getGeometryInfo()->variableExists(
               findVelocity(name, found.prefix, domain),
               SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain));
}

Variable* VortexCoreVariableGenerator::getVariable(const std::string& name, const std::string& domain) const {
    // Null is returned for an unknown name, a domain without mesh, or missing gradients or
    // eigenvalues. A missing velocity and values that don't fit the vertices throw instead.
    const auto [measure, prefix] = find(name);
    DataStorage& store = *DataStorage::instance();
    const Geometry* mesh = measure ? store.getGeometry(domain) : nullptr;
    if (!mesh)
        return nullptr;
    // Both eigenvalues are found together, once for all measures that need them.
    const std::string swirlName = prefix + "Velocity.Swirling Strength", realName = prefix + "Velocity.Real Eigenvalue";
    const bool isEigenvalue = !measure->scalar && !measure->vector;
    const auto findEigenvalues = [&](const std::string& which) {
        return dynamic_cast<const ScalarVariable*>(store.getVariable(which, domain));
    };
    // Asking the store can lead back into this method for an eigenvalue; isEigenvalue keeps that
    // inner call from asking again. It happens before any reference to values is taken, since
    // making variables may move them. Later lines use both eigenvalues without another test.
    if (measure->needsSwirl && !isEigenvalue && (!findEigenvalues(swirlName) || !findEigenvalues(realName)))
        return nullptr;
    const std::string velocityName = findVelocity(name, prefix, domain);
    GradientGenerator::prepareComponents(velocityName, domain);
    // Values may move while gradients are made: the velocity is read after them.
    const VectorVariable* gradients[3];
    // The index from the map puts each gradient in the place of its component, whatever order the
    // names come in. One missing gradient ends the attempt, as the tensor needs all three.
    for (const auto& [index, component] : VariableUtilities::getVectorComponentNames(velocityName))
        if (!(gradients[index] = findGradient(component + ".Gradient", domain)))
            return nullptr;
    const auto* velocity = dynamic_cast<const VectorVariable*>(store.getVariable(velocityName, domain));
    // The gradients were just made from this velocity, so its absence here is an internal error
    // and not an ordinary "cannot be generated".
    if (!velocity)
        throw internal::badParam(SystemMsg("Cannot find variable %1 in domain geometry.").arg(velocityName));

    const size_t size = mesh->getVertices().size();
    const TripletYOLVector& speeds = velocity->getTripletValues();
    const bool isVorticity = std::string_view(measure->name) == "Curl"; // on a wall it tells the friction
    std::vector<const TripletYOLVector*> slopes;
    for (const VectorVariable* gradient : gradients)
        slopes.push_back(&gradient->getTripletValues());
    TripletYOLVector shown[3];
    // Measures other than the vorticity use the slopes that are shown on walls. They are written
    // into copies and the pointers turned to these, so the stored gradients keep their own values
    // for others. If findShownOnWalls() gives nothing, the pointers stay as they are.
    if (const auto* own = dynamic_cast<const DomainGeometry*>(mesh); own && !isVorticity) {
        const auto& onWalls = GradientGenerator::findShownOnWalls(velocityName, *own, slopes);
        for (size_t i = 0; i < onWalls.size(); ++i) {
            shown[i] = *slopes[i];
            SlopesOnWalls::write(onWalls[i], shown[i]);
            slopes[i] = &shown[i];
        }
    }
    // Velocity and slopes are read with the same vertex index, so each needs exactly one entry per
    // vertex. Values that lie elsewhere, such as one per element, generally differ in number and
    // end here.
    if (speeds.size() != size || slopes[0]->size() != size || slopes[1]->size() != size || slopes[2]->size() != size)
        throw data::notFound(UserMsg("Cannot create vortex core variable,as %1 data is not available for all "
                                     "components of %2")
                                 .arg(Variable::getVarTypeName(velocity->getGlobalType()))
                                 .arg(name));
    const TensorEigenizer tensor(size, *slopes[0], *slopes[1], *slopes[2]);
    if (isEigenvalue) {
        FloatYOLVectorConcrete swirl(size), real(size);
        tensor.getSwirlStrength(swirl, real);
        // The arrays are moved into the new variables and mustn't be read after this.
        const auto keep = [&](const std::string& which, FloatYOLVectorConcrete& values) {
            return VariableUtilities::storeGenerated(
                which, domain, std::make_unique<ScalarVariable>(std::move(values), VarType::System));
        };
        Variable* const kept[] = {keep(swirlName, swirl), keep(realName, real)};
        // The comparison serves as index: false is 0, the swirling strength, and true is 1, the
        // real eigenvalue. Both are stored by then, whichever was asked for, so the other needs no
        // second computation.
        return kept[name == realName];
    }
    // Gives the references in the Flow something to refer to when a row needs no eigenvalues. It
    // must live as long as the Flow does.
    const FloatYOLVectorConcrete none;
    const FloatYOLVector& swirl = measure->needsSwirl ? findEigenvalues(swirlName)->getFloatValues() : none;
    const FloatYOLVector& real = measure->needsSwirl ? findEigenvalues(realName)->getFloatValues() : none;
    const Flow flow{speeds, tensor, swirl, real, size};
    std::unique_ptr<Variable> values;
    if (measure->vector) {
        auto vector = std::make_unique<VectorVariable>(measure->vector(flow), VarType::System);
        // In the table, "Curl" is the only vector without needsSwirl, so only it gets vorticity on
        // the outer faces. A new vector row without needsSwirl would get the same face values,
        // whatever it measures.
        if (TripletYOLVector onFaces = findVorticityOnFaces(gradients); !measure->needsSwirl && !onFaces.empty())
            vector->editFaceValues(OuterFaces::setName) = std::move(onFaces);
        values = std::move(vector);
    } else
        values = std::make_unique<ScalarVariable>(measure->scalar(flow), VarType::System);
    return VariableUtilities::storeGenerated(name, domain, std::move(values));
}

// --- Objects

static UnitDimensions findDimensionsOf(const Measure& measure, const UnitDimensions& velocity,
                                       const UnitDimensions& length) {
    // Each derivative counts as velocity by length. "Invariant Q" has 2, which gives velocity² /
    // length², or 1/s². "Helicity" has 1 and the velocity itself: velocity² / length, or m/s².
    const auto derivatives = static_cast<float>(measure.derivatives);
    return multiply(multiply({}, velocity, derivatives + (measure.hasVelocity ? 1 : 0)), length, -derivatives);
}

std::optional<UnitDimensions> VortexCoreVariableGenerator::findDimensions(const std::string& name,
                                                                          const UnitDimensions& velocity,
                                                                          const UnitDimensions& length) const {
    // The prefix of a phase makes no difference to the dimensions. Names that aren't in the table
    // give no value, as opposed to empty dimensions.
    const Measure* measure = find(name).measure;
    return measure ? std::optional(findDimensionsOf(*measure, velocity, length)) : std::nullopt;
}

namespace {

trovdi::DIVariableInfo describe(const Measure& measure, const std::string& name, const std::string& velocity) {
    trovdi::DIVariableInfo info;
    info.name = name;
    info.group = std::string_view(measure.name) == "Divergence" ? "Derived" : "Derived/Vortex Core";
    // The eigenvalue rows have no function at all and so come out as scalars, which they are.
    info.type = measure.vector ? 3 : 1;
    info.userLevel = "2";
    info.description = measure.description;
    // No values have been computed at this point, so there is no range to tell.
    info.ranges.isValid = false;
    setDimensions(info, findDimensionsOf(measure, getDimensions(velocity), getLengthDimensions()));
    return info;
}

void createObjects(const std::string& phase, const std::string& velocity, const std::string& caseName,
                   bool keepsSettings) {
    const VariableZAQObject* object = VariableUtilities::findVariableObject(velocity);
    // The tensor is built from the gradients of three components, so a velocity without all of
    // them gets no measures.
    if (!object || object->getComponentObjects().size() != 3)
        return;
    GradientGenerator::createVelocityGradientVariables(velocity, keepsSettings);
    const std::string prefix = phase.empty() ? "" : phase + ".";
    VariableUtilities::Options options;
    options.keepsSettings = keepsSettings;
    options.canBeOverwritten = false;
    for (const Measure& measure : measures) {
        const std::string name = prefix + std::string(velocityDot) + measure.name;
        const VariableZAQObject* known = VariableUtilities::findVariableObject(name);
        // An object that is there already has its map extended, not replaced. After Case a with
        // "Velocity" and Case b with "velocity", the map is "Velocity:Case a;velocity:Case b" and
        // the names are "Velocity,velocity", while the object is still "Velocity.Curl".
        VelocityNameResolver names(known ? known->getValue("Velocity Names Case Map") : "");
        names.addVariable(velocity, caseName);
        if (!known)
            VariableUtilities::createVariableZAQObject(describe(measure, name, velocity), options);
        // Looked up again, because known is still null for an object that was only just created.
        VariableZAQObject& made = *VariableUtilities::findVariableObject(name);
        made.setValue("Velocity Names", names.getVelocityNames());
        made.setValue("Velocity Names Case Map", names.getCaseMap());
        // Iso level and method are starting values. Setting them again with each further case
        // would undo what has been changed on the object since.
        if (known)
            continue;
        made.setValue("Iso Level Index", measure.isoLevel);
        if (*measure.method)
            made.setValue("Method Name", prefix + measure.method);
    }
}

} // namespace

void updateCaseVariables(bool keepsSettings, const std::string& caseName, const TROVDIImp& results) {
    const auto& variables = results.getVariableInfoMap();
    // Whatever the spelling in the results, the measures are named with "Velocity.":
    // "Water.velocity" of the phase "Water" leads to "Water.Velocity.Curl". A case that has
    // several spellings is entered under each, and VelocityNameResolver chooses among them.
    for (const char* velocity : {"Velocity", "velocity", "VELOCITY", "Velocities", "velocities", "VELOCITIES"}) {
        if (variables.contains(velocity))
            createObjects("", velocity, caseName, keepsSettings);
        for (const std::string& phase : results.getPhases(1, ""))
            if (const std::string name = phase + "." + velocity; variables.contains(name))
                createObjects(phase, name, caseName, keepsSettings);
    }
}

} // namespace yol
