// The data store's meshes follow the timestep: moving vertices, rotors turned to their place.

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/DomainTransformer.h"
#include "Corvane/src/store/FourierSeries.h"
#include "Corvane/src/store/LooseValues.h"
#include "Corvane/src/store/NoNumbers.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/ResGeometricZAQObject.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

constexpr const char* displacementName = "Total Mesh Displacement";
const Variable::Description atVertices{VarType::Conservative, VarLocation::Vertex};

// The vertices that a file gives for the present timestep, in its own frame. False: they don't move.
bool readVertices(TROVDIImp& results, const std::string& domain, const DomainGeometry& mesh,
                  TripletYOLVector& vertices) {
    const size_t count = mesh.getVertices().size();
    std::optional<std::vector<float>> coordinates = results.readVertexCoordinates(domain);
    if (!coordinates)
        return false;
    // The file gives a flat list with three floats for each vertex, so a mesh of 100 vertices
    // needs 300 of them. The length is checked before the list becomes triplets, since its places
    // are matched with the mesh's vertices by number alone.
    if (coordinates->size() != 3 * count)
        throw data::invalid(SystemMsg("Number of Vertices in TRN file (%1) does not match expected (%2).")
                                .arg(coordinates->size())
                                .arg(3 * count));
    vertices.redefine(std::move(*coordinates));
    drawInLooseVertices(vertices, mesh);
    return true;
}

// Of a vibrating domain, at a phase of the period, in the file's directions. Null when the file doesn't tell it.
std::unique_ptr<VectorVariable> makeDisplacement(const TROVDIImp& results, const std::string& domain, float phase,
                                                 int passage) {
    // The series knows the names of the coefficients it needs; through the lambda it can ask which
    // of them the results have.
    const FourierSeries series(
        results.getTBRInfoMap().at(domain), displacementName, phase, passage,
        [&](const std::string& coefficient) { return results.getVariableInfoMap().contains(coefficient); });
    std::vector<const Variable*> parts;
    for (const std::string& coefficient : series.getCoefficients())
        parts.push_back(DataStorage::instance()->getVariable(coefficient, domain));
    const auto isKnown = [](const Variable* part) { return part && !part->isUndef(VarType::Conservative); };
    // A single coefficient that is missing or undefined spoils the whole sum, so no sum is made
    // then.
    if (parts.empty() || !std::all_of(parts.begin(), parts.end(), isKnown))
        return nullptr;
    std::unique_ptr<Variable> sum = series.add(parts, atVertices);
    // The sum is released only when it is a vector. Otherwise the first pointer keeps it and frees
    // it on return.
    return std::unique_ptr<VectorVariable>(sum->isVector() ? static_cast<VectorVariable*>(sum.release()) : nullptr);
}

// Call this only after the mesh has its new vertices, since the regions follow what it holds now.
// Objects of the category that are of another class are passed over.
void moveRegions(const Geometry& mesh) {
    for (ZAQObject* object : ObjectDB::instance()->getAllObjectsByCategory("domain-geometry-dependent"))
        if (auto* region = dynamic_cast<ResGeometricZAQObject*>(object))
            region->followMesh(mesh);
}

} // namespace

// Expects the path of a domain, not of a copy, and its results must be open, since the pointer is
// used at once.
bool DataStorage::vibrates(const std::string& domain) {
    const auto& rows = OpenCases::getDI(domain, "")->getTBRInfoMap();
    const auto row = rows.find(domain);
    return row != rows.end() && row->second.variables.contains(displacementName);
}

// Expects vertices that are already placed, and adds the way from the phase they show to the
// current one. True means that a displacement was added, even if it came to nothing. On false the
// vertices are as they were.
bool DataStorage::followVibration(const std::string& path, TripletYOLVector& vertices) {
    const std::string domain = SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(path);
    if (!vibrates(domain))
        return false;
    const TROVDIImp& results = *OpenCases::getDI(domain, "");
    const float phase = results.getCurrentPhase();
    const int passage = SupplementaryGeometryUtilities::getInstance(path);
    const auto now = makeDisplacement(results, domain, phase, passage);
    // The displacement that the vertices contain already. Those of a copy come from the master's
    // mesh, which has been moved to the current phase as passage 0, so only the difference between
    // the passages is left to add. The master's own come from the file, at the phase of its mesh.
    const auto before = makeDisplacement(results, domain, passage ? phase : results.getMeshPhase(), 0);
    if (!now || !before || now->getTripletValues(atVertices).size() != vertices.size()) {
        ErrorReporter::instance().reportError(
            data::notFound(UserMsg("The mesh of domain '%1' stands still: its results lack the coefficients of '%2'.")
                               .arg(StringUtilities::pathBaseName(path))
                               .arg(displacementName)));
        return false;
    }
    TripletYOLVector way = now->getTripletValues(atVertices);
    const TripletYOLVector& start = before->getTripletValues(atVertices);
    const auto forAll = [&](auto change) {
        parallelFor(way.size(), 1 << 16, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                change(i);
        });
    };
    // Where either displacement is undefined there is no difference to take; a default triplet
    // stands in, so that no undefined one is added to a place.
    forAll([&](size_t i) { way[i] = way[i].isUndefined() || start[i].isUndefined() ? Triplet() : way[i] - start[i]; });
    // The differences are still in the file's directions, while the vertices have been placed.
    // They must be turned after the subtraction and before the sum.
    transformVectorDirections(path, way);
    forAll([&](size_t i) { vertices[i] += way[i]; });
    return true;
}

void DataStorage::updateDomainVertices(const std::string& caseName, const std::set<std::string>& domains,
                                       std::set<std::string>& moved, std::set<std::string>& reread) {
    TROVDIImp* results = OpenCases::getDI("", caseName);
    if (!results)
        return;
    for (const auto& [domain, info] : results->getDomainInfoMap()) {
        auto* mesh = ResGeometricZAQObject::findReady(domain) && (domains.empty() || domains.contains(domain))
                         ? dynamic_cast<DomainGeometry*>(getGeometryInStorage(domain))
                         : nullptr;
        if (!mesh)
            continue;
        TripletYOLVector& shown = mesh->getVertices();
        DomainTransformer& transformer = *getDomainTransformer();
        const DomainTransformData before = transformer.getTransform(domain);
        // A new placement alone is reason enough to go on, even if the file has no vertices for
        // this timestep.
        const bool isPlacedAnew = !(before.transformer == transformer.getCurrentTransformer(domain).transformer);
        TripletYOLVector vertices, &ofFile = mesh->getVerticesOfFile();
        const bool isRead = readVertices(*results, domain, *mesh, vertices);
        if (isRead)
            NoNumbers::warnOfPlaces(domain, NoNumbers::countPlaces(*mesh, vertices), vertices.size());
        if (!isRead && !isPlacedAnew)
            continue;
        // An empty list of the file's vertices means that the shown ones are just those, so they
        // serve for the comparison.
        const TripletYOLVector& until = ofFile.empty() ? shown : ofFile;
        const bool isReshaped = isRead && !std::equal(vertices.begin(), vertices.end(), until.begin(), until.end());
        if (!isRead) {
            // The transformation below must start from the file's vertices; applied to placed
            // ones, it would add the new rotation to the old. So the shown ones are kept here
            // before they are first replaced.
            if (ofFile.empty())
                ofFile = shown;
            vertices = ofFile;
        } else if (isPlacedAnew || !ofFile.empty())
            ofFile = vertices;
        transformer.transformPointList(domain, vertices);
        const bool isVibrating = followVibration(domain, vertices); // copies move even when the domain stands still
        if (!isPlacedAnew && !isVibrating && std::equal(vertices.begin(), vertices.end(), shown.begin(), shown.end()))
            continue; // a file may repeat them at every timestep
        // From here on the mesh holds the new vertices. What follows, the cache, the regions and
        // the copies, depends on that.
        shown.swap(vertices);
        transformer.applyPendingTransforms({domain});
        mesh->clearCache();
        if (isReshaped)
            mesh->noteOtherShape();
        (isPlacedAnew ? moved : reread).insert(domain);
        moveRegions(*mesh);
        // Copies come last, since they are computed from the master's new vertices. That
        // overwrites the vibration of their own passage, so it is added again before their regions
        // follow.
        for (const std::string& path : SupplementaryGeometryUtilities::getAllDomainGeometryPaths(domain, false))
            if (Geometry* copy = path == domain ? nullptr : getGeometryInStorage(path)) {
                copy->recomputeVerticesFromMasterGeometry();
                followVibration(path, copy->getVertices());
                moveRegions(*copy);
            }
    }
}

} // namespace yol
