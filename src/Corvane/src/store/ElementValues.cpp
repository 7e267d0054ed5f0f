#include "Corvane/src/store/ElementValues.h"

#include "Corvane/src/store/isCgns.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/FacePolygon.h"

namespace yol {

SetValues::SetValues(const Variable& variable, VarLocation location, const std::string& set)
    : isVector_(variable.isVector()) {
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
        sets_.resize(static_cast<size_t>(number) + 1);
        sets_.back() = SetValues(variable, VarLocation::Element, Geometry::getElementSetName(number));
    }
}

std::vector<BoundaryFaces> BoundaryFaces::find(const DomainGeometry& mesh, TROVDIImp& results) {
    std::vector<BoundaryFaces> found;
    if (isCgns(results))
        return found; // no values on faces, but thousands of boundaries
    const std::vector<trovdi::DIFaceSet>& sets = mesh.getDIFaceSetVec();
    const std::string& domain = mesh.getNameInFile();
    for (const auto& [boundary, geometry] : results.getBoundaryGeometryInfoMap(false)) {
        const auto part = std::find_if(geometry.faceSets.begin(), geometry.faceSets.end(),
                                       [&](const auto& entry) { return entry.first == domain; });
        const auto info = results.getBoundaryInfoMap().find(boundary);
        if (part == geometry.faceSets.end() || info == results.getBoundaryInfoMap().end())
            continue;
        const std::vector<std::string> names = results.getBoundaryFaceSetTypes(boundary);
        const std::vector<int>& numbers = part->second;
        for (size_t i = 0; i < std::min(numbers.size(), names.size()); ++i)
            if (numbers[i] >= 1 && static_cast<size_t>(numbers[i]) <= sets.size()) {
                BoundaryFaces& faces = found.emplace_back();
                faces.boundary_ = boundary;
                faces.type_ = info->second.type;
                faces.name_ = names[i];
                faces.mesh_ = &mesh;
                faces.faces_ = &sets[static_cast<size_t>(numbers[i]) - 1];
            }
    }
    return found;
}

const TripletYOLVector& ValuePoints::at(const Variable::Description& list) {
    if (list.location == VarLocation::Vertex)
        return mesh_.getVertices();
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
        middles_[name].share(mesh_.getElementCenters(), first, size);
        first += size;
    }
}

void ValuePoints::addFaces(const BoundaryFaces& faces) {
    TripletYOLVector& middles = middles_[faces.getName()];
    middles.resize(faces.size());
    faces.forAll([&](size_t i, const Shape& element, int side, const std::vector<size_t>&) {
        const FacePolygon face(element, side, mesh_.getVertices());
        middles[i] = Triplet(face.centreOfArea());
    });
}

} // namespace yol
