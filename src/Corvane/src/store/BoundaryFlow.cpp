/*
 * Sums what flows through the faces of a boundary at the boundary's points: its faces when it has
 * face data, otherwise its vertices. The constructor picks the domain's face sets; read gets the
 * flow of each from the results and lets add put it into sums_, which become a scalar or vector
 * variable. Where the corners of a face belong is found by findPlaces at the first read that has
 * data, and kept for later ones. Since sums_ and the places are members, reads of one object must
 * not run at the same time.
 */
#include "Corvane/src/store/BoundaryFlow.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/SystemMsg.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

namespace {

constexpr size_t facesPerBlock = 1 << 13;

} // namespace

// Set numbers count from 1, so set 3 is all[2]; numbers out of range and sets without faces are
// dropped. The kept pointers lead into the mesh's list, which has to stay as it is while this
// object is used.
BoundaryFlow::BoundaryFlow(Geometry& boundary, DomainGeometry& mesh, TROVDIImp& results)
    : boundary_(boundary), mesh_(mesh), results_(results),
      location_(boundary.hasFaceData() ? VarLocation::Face : VarLocation::Vertex),
      size_(static_cast<size_t>(boundary.hasFaceData() ? boundary.getNumFaces() : boundary.getNumVertices())) {
    const std::vector<trovdi::DIFaceSet>& all = mesh.getDIFaceSetVec();
    for (const int number : findFaceSets())
        if (number >= 1 && static_cast<size_t>(number) <= all.size() && all[static_cast<size_t>(number) - 1].count > 0)
            faceSets_.push_back({&all[static_cast<size_t>(number) - 1], {}});
}

// Those of the domain that make up the boundary, from 1.
std::vector<int> BoundaryFlow::findFaceSets() const {
    const std::string name =
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(boundary_.getName());
    const std::string& domain = mesh_.getName();
    std::vector<int> sets;
    // Regions of another dimension or another domain add nothing, which matters for a composite
    // that spans several domains.
    const auto addPrimitive = [&](const std::string& region) {
        const auto primitive = results_.getPrimitiveInfoMap().find(region);
        if (primitive != results_.getPrimitiveInfoMap().end() && primitive->second.dimension == 2 &&
            primitive->second.domain == domain)
            sets.insert(sets.end(), primitive->second.setNumbers.begin(), primitive->second.setNumbers.end());
    };
    const auto& boundaries = results_.getBoundaryGeometryInfoMap(false);
    if (const auto boundary = boundaries.find(name); boundary != boundaries.end()) {
        for (const auto& [owner, numbers] : boundary->second.faceSets)
            if (owner == domain)
                sets.insert(sets.end(), numbers.begin(), numbers.end());
    } else if (const auto composite = results_.getCompositeInfoMap().find(name);
               composite != results_.getCompositeInfoMap().end())
        std::for_each(composite->second.primitives.begin(), composite->second.primitives.end(), addPrimitive);
    else
        addPrimitive(name);
    return sets;
}

std::unique_ptr<Variable> BoundaryFlow::read(trovdi::DIFlowType type, const std::string& phase, int coefficient) {
    sums_.clear();
    std::vector<float> shares;
    for (const FaceSet& set : faceSets_) {
        UserMsg purpose = UserMsg("Could not read flow data for boundary '%1':\n %2").arg(boundary_.getName());
        const std::optional<trovdi::DIFlowData> data = trovdi::readFor(
            purpose, [&] { return results_.readBoundaryFlow(type, phase, mesh_.getName(), *set.faces, coefficient); });
        if (!data)
            continue;
        const trovdi::DIFlowData& flow = *data;
        const size_t components = flow.isVector ? 3 : 1;
        // A vector flow at four corners has 12 values per face, so 10 faces need 120. add walks
        // through the values without a check of its own, so any other size has to end here.
        if (flow.valuesPerFace == 0 || static_cast<size_t>(flow.valuesPerFace) % components != 0 ||
            flow.values.size() != static_cast<size_t>(flow.valuesPerFace) * static_cast<size_t>(set.faces->count))
            throw data::error(purpose.arg(UserMsg("There are not as many values as faces.")));
        // Waits for data, because findPlaces throws for a boundary without the interpolant it
        // needs.
        if (!arePlacesKnown_)
            findPlaces();
        if (flow.isOfMixture && shares.empty())
            shares = readShares(phase);
        // New sums start at zero. For further sets with as many components the size stays, and so
        // does what was added.
        sums_.resize(size_ * components);
        add(set, flow, shares);
    }
    if (sums_.empty())
        return nullptr;
    std::vector<float> values(sums_.begin(), sums_.end());
    if (values.size() == size_)
        return std::make_unique<ScalarVariable>(std::move(values), VarType::Local, location_);
    TripletYOLVector vectors; // never spreads: those are made of the turned Fourier parts
    vectors.redefine(std::move(values));
    DataStorage& store = *DataStorage::instance();
    // Directions are turned as the domain asks, and then once more when the boundary belongs to a
    // copy, which is known by its master geometry.
    store.transformVectorDirections(mesh_.getName(), vectors);
    if (const Geometry* copy = store.getGeometry(boundary_.getDomain()); copy && copy->getMasterGeom())
        copy->getTransformer().transformDirections(vectors);
    return std::make_unique<VectorVariable>(std::move(vectors), VarType::Local, location_);
}

// value moves on with each corner, also past those without a place, so that it stays in step with
// the faces. When the points are faces, all places of a face are the same: corner values 1, 2, 3
// and 4 add up to 10 there. At vertices each goes to its own.
void BoundaryFlow::add(const FaceSet& set, const trovdi::DIFlowData& flow, const std::vector<float>& shares) {
    const size_t components = flow.isVector ? 3 : 1, corners = static_cast<size_t>(flow.valuesPerFace) / components;
    const float* value = flow.values.data();
    for (const Places& places : set.places)
        for (size_t corner = 0; corner < corners; ++corner, value += components) {
            const int place = corner < places.size() ? places[corner] : -1;
            if (place < 0)
                continue;
            const auto point = static_cast<size_t>(place);
            const double share = shares.empty() ? 1 : shares[point];
            for (size_t c = 0; c < components; ++c)
                sums_[point * components + c] += share * value[c];
        }
}

// The part of the volume that a phase has at each point of the boundary; nothing when the file doesn't tell.
std::vector<float> BoundaryFlow::readShares(const std::string& phase) const {
    const std::string name = DataStorage::instance()->findVolumeFraction(phase, boundary_.getDomain());
    const auto* fraction = dynamic_cast<const ScalarVariable*>(boundary_.getVariable(name, false, location_));
    if (!fraction)
        return {};
    const VarType type =
        fraction->resolve(VarType::Conservative) == VarType::Current ? VarType::Current : VarType::Conservative;
    const FloatYOLVector& values = fraction->getFloatValues({type, location_});
    std::vector<float> shares(size_);
    // Points with an undefined fraction, or beyond the values there are, have a share of 0 and so
    // get nothing.
    for (size_t i = 0; i < std::min(shares.size(), values.size()); ++i)
        shares[i] = values[i] == UNDEFINED ? 0 : values[i];
    return shares;
}

void BoundaryFlow::findPlaces() {
    // At vertices, -1 remains for the fourth corner of a triangle; faces that aren't found keep it
    // too. add skips those.
    for (FaceSet& set : faceSets_)
        set.places.assign(static_cast<size_t>(set.faces->count), Places{-1, -1, -1, -1});
    const auto* nodes = dynamic_cast<const VertexInterpolant*>(boundary_.getInterpolant());
    const auto* faces =
        dynamic_cast<const FaceToFaceInterpolant*>(boundary_.getInterpolant("Face To Face Interpolant"));
    if (location_ == VarLocation::Face ? !faces : !nodes)
        throw internal::nullPointer(SystemMsg("Boundary geometry %1 doesn't have an VertexInterpolant.")
                                        .arg(StringUtilities::pathBaseName(boundary_.getName())));
    location_ == VarLocation::Face ? findFaces(*faces) : findVertices(*nodes);
    // Set last: when the search throws, the next read starts it afresh.
    arePlacesKnown_ = true;
}

// Faces may share their vertices, or each may have its own.
void BoundaryFlow::findVertices(const VertexInterpolant& nodes) {
    struct Vertex {
        int node, vertex, face; // -1 while each node has one vertex
    };
    std::vector<Vertex> vertices; // a boundary has few of the domain's nodes
    vertices.reserve(nodes.size());
    for (size_t i = 0; i < nodes.size(); ++i)
        vertices.push_back({nodes.getInternalData(i), static_cast<int>(i), -1});
    std::ranges::sort(vertices, {}, &Vertex::node);
    // Two entries with one node mean that a node has several vertices. Then the list is made anew
    // with an entry for each corner of each face, the faces numbered through all sets, so that a
    // vertex can be told by node and face.
    if (std::ranges::adjacent_find(vertices, {}, &Vertex::node) != vertices.end()) {
        vertices.clear();
        int number = 0;
        for (const ShapeSet* set : std::as_const(boundary_).getFaceSets())
            for (size_t i = 0; i < set->size(); ++i, ++number)
                for (const int vertex : set->getVertices(i))
                    vertices.push_back({nodes.getInternalData(static_cast<size_t>(vertex)), vertex, number});
        std::ranges::sort(vertices, {}, [](const Vertex& v) { return std::pair(v.node, v.face); });
    }
    const auto findAll = [&](int node) { return std::ranges::equal_range(vertices, node, {}, &Vertex::node); };
    // Needs the order by node, then by face. With entries for node 7 in faces 2 and 5, face 5
    // gives the second one's vertex and face 3 gives -1. While each node has one vertex, all
    // entries have face -1 and are searched with that.
    const auto findVertex = [&](int node, int face) {
        const auto all = findAll(node);
        const auto own = std::ranges::lower_bound(all, face, {}, &Vertex::face);
        return own != all.end() && own->face == face ? own->vertex : -1;
    };
    // The blocks share the sorted list, which they only read, and write to the places of their own
    // faces.
    for (FaceSet& set : faceSets_)
        parallelFor(set.places.size(), facesPerBlock, [&](size_t begin, size_t end) {
            std::vector<int> corners;
            for (size_t i = begin; i < end; ++i) {
                const auto [element, side] = mesh_.getFace(*set.faces, i);
                if (!element)
                    throw data::error(
                        SystemMsg("Geometry data - corrupt face set data for domain %1.").arg(mesh_.getName()));
                corners.clear();
                for (const LocalNode corner : element.getFace(side))
                    corners.push_back(element.getVertex(corner));
                Places& places = set.places[i];
                const auto findPlaces = [&](int face) {
                    for (size_t corner = 0; corner < std::min(corners.size(), places.size()); ++corner)
                        places[corner] = findVertex(corners[corner], face);
                    return std::ranges::none_of(corners, [&](int node) { return findVertex(node, face) < 0; });
                };
                // Each boundary face at the first corner's node is tried until one has all
                // corners, so that these don't come from different faces. When none has, what the
                // last try found stays.
                for (const Vertex& first : findAll(corners.front()))
                    if (findPlaces(first.face))
                        break;
            }
        });
}

// The boundary has its triangles first, whatever the order in the file.
void BoundaryFlow::findFaces(const FaceToFaceInterpolant& faces) {
    using ElementFace = std::array<int, 3>; // set, element, side
    // The second number is the position among all faces, in the order of the face set names; it
    // becomes the index into the sums.
    std::vector<std::pair<ElementFace, int>> known;
    for (const std::string& name : boundary_.getFaceSetNames())
        for (const auto& [set, element, face] : faces.getFaceSetData(name))
            known.emplace_back(ElementFace{set, element, face}, static_cast<int>(known.size()));
    std::sort(known.begin(), known.end());
    for (FaceSet& set : faceSets_)
        parallelFor(set.places.size(), facesPerBlock, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const int* const face = &set.faces->data[3 * i];
                // The file's three numbers count from 1, those in known from 0: 1, 5, 2 becomes 0,
                // 4, 1. The 0 beside them is the least position, so the search ends at the first
                // entry of that face.
                const std::pair key(ElementFace{face[0] - 1, face[1] - 1, face[2] - 1}, 0);
                const auto found = std::lower_bound(known.begin(), known.end(), key);
                if (found != known.end() && found->first == key.first)
                    set.places[i].fill(found->second);
            }
        });
}

} // namespace yol
