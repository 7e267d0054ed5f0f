/*
 * Brings values at vertices, elements and boundary faces into one form, together with the points
 * where they lie. SetValues only points into the lists of a variable, so it is good for as long as
 * the variable keeps them. BoundaryFaces::find sorts the faces of a boundary by type once and
 * leaves the result with the mesh, to which the returned objects point. ValuePoints builds on it
 * and fills its lists when a place other than vertices is first asked for.
 */
#include "Corvane/src/store/ElementValues.h"

#include "Corvane/src/store/ValuesOfResults.h"
#include "yol/DataHandling/SetNames.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/FacePolygon.h"

namespace yol {

SetValues::SetValues(const Variable& variable, VarLocation location, const std::string& set)
    : isVector_(variable.isVector()) {
    // Any location other than these two is read as faces.
    const bool atElements = location == VarLocation::Element, atVertices = location == VarLocation::Vertex;
    const Variable::Description vertices{VarType::Conservative, VarLocation::Vertex, set};
    const auto read = [&](const auto& values, const float* data, size_t stride) {
        data_ = data;
        stride_ = stride;
        size_ = values.size();
    };
    if (isVector_) {
        const auto& vector = static_cast<const VectorVariable&>(variable);
        const TripletYOLVector& values = atVertices   ? vector.getTripletValues(vertices)
                                         : atElements ? vector.getElementValues(set, VarType::Conservative)
                                                      : vector.getFaceValues(set, VarType::Conservative);
        // The stride counts floats: vector i begins at 3 * i, which requires a Triplet to be three
        // floats and nothing else.
        read(values, reinterpret_cast<const float*>(values.data()), 3);
    } else {
        const auto& scalar = static_cast<const ScalarVariable&>(variable);
        const FloatYOLVector& values = atVertices   ? scalar.getFloatValues(vertices)
                                       : atElements ? scalar.getElementValues(set, VarType::Conservative)
                                                    : scalar.getFaceValues(set, VarType::Conservative);
        read(values, values.data(), values.stride());
    }
}

ElementValues::ElementValues(const Variable& variable, const DomainGeometry& mesh) {
    for (const ShapeSet* set : mesh.getElementSets()) {
        const int number = set->getSetNumber();
        // Sets must come with rising numbers, as a lower one after a higher one would cut the list
        // short. Numbers 1 and 3 leave 0 and 2 as empty entries, for which has() is false.
        sets_.resize(static_cast<size_t>(number) + 1);
        sets_.back() = SetValues(variable, VarLocation::Element, Geometry::getElementSetName(number));
    }
}

namespace {

// The faces of each type that a boundary has in a domain, through all its face sets there: as results have their
// values.
using FacesByType = std::map<std::string, trovdi::DIFaceSet>; // by their plain names

FacesByType sortFaces(const std::vector<int>& faceSets, const DomainGeometry& mesh) {
    FacesByType byType;
    const std::vector<trovdi::DIFaceSet>& sets = mesh.getDIFaceSetVec();
    for (const int number : faceSets) {
        // Face sets are numbered from 1; numbers that the mesh doesn't have are passed over.
        if (number < 1 || static_cast<size_t>(number) > sets.size())
            continue;
        const trovdi::DIFaceSet& set = sets[static_cast<size_t>(number) - 1];
        trovdi::DIFaceSet* alike = nullptr;
        size_t corners = 0;
        for (size_t i = 0; i < static_cast<size_t>(set.count); ++i) {
            const auto [element, side] = mesh.getFace(set, i);
            if (!element)
                continue;
            // The map is searched only when the number of corners changes. It starts at 0, so the
            // first face of a set always sets alike.
            if (const size_t own = element.getFace(side).size(); std::exchange(corners, own) != own)
                alike = &byType[faceTypeName(own)];
            // A face takes three numbers: face 2 has those from 6 to 8. Faces without an element
            // were left out above, so positions in the new list count only the others.
            alike->data.insert(alike->data.end(), &set.data[3 * i], &set.data[3 * i] + 3);
            ++alike->count;
        }
    }
    return byType;
}

struct FacesOfBoundaries : std::map<std::string, FacesByType> {};

} // namespace

std::vector<BoundaryFaces> BoundaryFaces::find(const DomainGeometry& mesh, TROVDIImp& results) {
    std::vector<BoundaryFaces> found;
    if (!hasValuesOnFaces(results))
        return found;
    const std::string& domain = mesh.getNameInFile();
    // The objects returned keep pointers into this map. Entries of a std::map stay where they are
    // when others are added, so later calls don't disturb them.
    auto& known = mesh.getKept<FacesOfBoundaries>();
    for (const auto& [boundary, geometry] : results.getBoundaryGeometryInfoMap(false)) {
        const auto part = std::ranges::find(geometry.faceSets, domain, [](const auto& entry) { return entry.first; });
        const auto info = results.getBoundaryInfoMap().find(boundary);
        if (part == geometry.faceSets.end() || info == results.getBoundaryInfoMap().end())
            continue;
        // Comes after the checks, so boundaries outside this domain leave no empty entry behind.
        const auto [sorted, isNew] = known.try_emplace(boundary);
        if (isNew)
            sorted->second = sortFaces(part->second, mesh);
        for (const auto& [type, ofType] : sorted->second) {
            BoundaryFaces& faces = found.emplace_back();
            faces.boundary_ = boundary;
            faces.type_ = info->second.type;
            faces.name_ = faceSetName(boundary, type);
            faces.mesh_ = &mesh;
            faces.faces_ = &ofType;
        }
    }
    return found;
}

const TripletYOLVector& ValuePoints::at(const Variable::Description& list) {
    if (list.location == VarLocation::Vertex)
        return mesh_.getVertices();
    // The first request fills in all sets, of elements and of faces. A name that none of them has
    // gets an empty list.
    if (middles_.empty()) {
        addElements();
        for (const BoundaryFaces& faces : BoundaryFaces::find(mesh_, results_))
            addFaces(faces);
    }
    return middles_[list.set];
}

void ValuePoints::addElements() {
    size_t first = 0;
    for (const std::string& name : mesh_.getElementSetNames()) {
        const size_t size = mesh_.getElementSet(name)->size();
        // Each set takes its stretch of the common list of centres, so the names must come in the
        // order of that list: sets of 10 and 5 begin at 0 and 10.
        middles_[name].share(mesh_.getElementCenters(), first, size);
        first += size;
    }
}

void ValuePoints::addFaces(const BoundaryFaces& faces) {
    TripletYOLVector& middles = middles_[faces.getName()];
    // Sized for all faces, as forAll passes over those without an element but keeps their numbers,
    // and i must match the position of the value.
    middles.resize(faces.size());
    faces.forAll([&](size_t i, const Shape& element, int side, const std::vector<size_t>&) {
        const FacePolygon face(element, side, mesh_.getVertices());
        middles[i] = Triplet(face.centreOfArea());
    });
}

} // namespace yol
