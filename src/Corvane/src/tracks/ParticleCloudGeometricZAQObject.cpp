/*
 * Shows a particle set of the results as a geometry of points without lines. On a "geometry" event
 * the old points are dropped, the variables of the set are announced as related to the object, and
 * the geometry is built again from a reduced choice of particles. That geometry keeps a function
 * with which it reads further variables from the results on demand. Rendering puts a symbol on
 * each kept particle and leaves the drawing to the functions shared with lines.
 */
#include "Corvane/src/tracks/ParticleCloudGeometricZAQObject.h"

#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/tracks/LineDrawing.h"
#include "Corvane/src/tracks/ParticleGeometry.h"
#include "Corvane/src/variables/RelatedVariables.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeometricZAQ/SymbolGeometricZAQObject.h"
#include "yol/Utilities/ReductionUtility.h"

namespace yol {

namespace {

// The reference belongs to the store of open cases. It is fetched again for each use here and not
// kept, so that a later read works on the results shown by then.
TROVDIImp& getResults(const std::string& domain) {
    TROVDIImp* results = OpenCases::getShownResults(domain);
    if (!results)
        throw internal::error(UserMsg("Domain '%1' not available.").arg(domain));
    return *results;
}

template <class F>
auto readParticles(const std::string& cloud, F read) {
    return trovdi::readFor(UserMsg("Cannot read the particles of '%1':\n%2").arg(cloud), read);
}

// A set that the results don't have gives an empty list, so callers treat it like a set without
// variables.
std::vector<trovdi::DIVariableInfo> getVariables(const TROVDIImp& results, const std::string& cloud) {
    const auto set = results.getParticleSetInfoMap().find(cloud);
    return set == results.getParticleSetInfoMap().end() ? std::vector<trovdi::DIVariableInfo>() : set->second.variables;
}

// A name that the set doesn't list returns no values, which ParticleGeometry takes as "no such
// variable". The reader is asked for listed names alone, so its failures are real ones.
NodeValues readVariable(const std::string& domain, const std::string& cloud, const std::string& name) {
    TROVDIImp& results = getResults(domain);
    if (std::ranges::count(getVariables(results, cloud), name, &trovdi::DIVariableInfo::name) == 0)
        return {};
    const trovdi::DIFieldData read = readParticles(cloud, [&] { return results.getParticleSetVariable(cloud, name); });
    return {{read.values.begin(), read.values.end()}, read.components};
}

} // namespace

ParticleCloudGeometricZAQObject::~ParticleCloudGeometricZAQObject() {
    if (!getPath().empty()) // else a prototype
        setRelatedVariables(*this, {});
}

void ParticleCloudGeometricZAQObject::calculate(const std::string& event) {
    if (event == "geometry") {
        // The old geometry has to go before getGeometry is called, as that should build the points
        // of the current results.
        deleteAllGeometry();
        describeVariables();
        getGeometry();
    }
    RegionGeometricZAQObject::calculate(event);
}

// A variable that the domains have as well stays theirs.
void ParticleCloudGeometricZAQObject::describeVariables() {
    if (getCurrentDomainName().empty())
        return;
    const TROVDIImp& results = getResults(getCurrentDomainName());
    std::vector<trovdi::DIVariableInfo> variables = getVariables(results, getPath());
    std::erase_if(variables,
                  [&](const auto& variable) { return results.getVariableInfoMap().contains(variable.name); });
    setRelatedVariables(*this, variables);
}

GeometryAutoPtr ParticleCloudGeometricZAQObject::buildGeometry(const std::string& domain) {
    // The set is not split by domain. Building it for the other domains too would draw the same
    // particles several times over.
    if (domain != getCurrentDomainName())
        return nullptr;
    TROVDIImp& results = getResults(domain);
    const std::vector<float> positions =
        readParticles(getPath(), [&] { return results.getParticleSetCoordinates(getPath()); });

    // A factor below 2 counts as 1, so 1.5 leaves out no more than 1 does.
    const float factor = getFloatValue("Reduction Factor");
    ReductionUtility reduction(getValue("Reduction or Max Number") != "Reduction", factor < 2 ? 1 : factor,
                               getIntValue("Maximum Number of Items"));
    const auto count = static_cast<int>(positions.size() / 3);
    reduction.initialize(count);
    // Both ends of a point are the same particle, so interpolation between them returns that
    // particle's own value. The indices refer to the full list, which lets later variables be read
    // whole and reduced in the same way.
    TrackLines kept;
    for (int particle = 0; particle < count; ++particle)
        if (reduction.useThisItem())
            kept.points.push_back({particle, particle});
    if (kept.points.empty())
        return nullptr;

    // Domain and name are captured by value because the geometry calls this long after
    // buildGeometry has returned. The results are looked up anew on each call.
    const auto readValues = [domain, cloud = getPath()](const std::string& name) {
        return readVariable(domain, cloud, name);
    };
    auto particles = std::make_unique<ParticleGeometry>(std::move(kept), positions, readValues, getDomainNameList());
    particles->setName(getPath());
    particles->setDomain(domain);
    return particles;
}

void ParticleCloudGeometricZAQObject::render() {
    drawInEachDomain(*this,
                     [this](const std::string& domain, Geometry& particles) { drawParticles(domain, particles); });
}

// The largest particle of the results is as large as a symbol.
void ParticleCloudGeometricZAQObject::drawParticles(const std::string& domain, Geometry& particles) {
    LineSymbols symbols{getValue("Symbol"), getFloatValue("Symbol Size") * SymbolGeometricZAQObject::getSymbolFactor()};
    for (size_t particle = 0; particle < particles.getVertices().size(); ++particle)
        symbols.places.push_back({particle, particle, 0});

    // Outside the condition because symbols.scales points to it until drawSymbols is done.
    FloatYOLVectorConcrete sizes;
    if (const std::string name = getValue("Variable");
        !getBoolValue("Normalized") && !name.empty() && particles.getVariable(name)) {
        sizes = getVertexValues(particles, name, VarType::Current);
        symbols.scales = &sizes;
        // With a largest value of 0.004 a particle of 0.001 is drawn at a quarter of the symbol
        // size. A range without positive values leaves the size undivided, which also avoids a
        // division by zero.
        if (const float largest = getVariableRangeForType("Global", name, VarType::Current, VarLocation::Vertex).second;
            largest > 0)
            symbols.size /= largest;
    }
    drawSymbols(*this, domain, symbols);
}

} // namespace yol
