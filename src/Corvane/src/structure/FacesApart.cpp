/*
 * Copies a surface so that no two faces share a vertex, which lets values jump across an edge, and
 * separately marks the vertices where they may do so. takeApart picks the kind of copy, then fills
 * in faces, interpolants and vertex areas. Corner i, counted face after face, is vertex i of the
 * copy; geometry, interpolants and values all rest on this numbering. Values come later, through
 * makeVariable of the copy: those on faces go on to the corners by slopes found on the uncut
 * surface, and forces are shared out by pressure.
 */
#include "Corvane/src/structure/FacesApart.h"

#include "Corvane/src/regions/BoundaryGeometry.h"
#include "Corvane/src/regions/RegionBuilder.h"
#include "Corvane/src/regions/ResultsSurfaceGeometry.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/structure/ForcesAtCorners.h"
#include "Corvane/src/structure/VorynGeometry.h"
#include "Corvane/src/variables/GroupVariables.h"
#include "Corvane/src/variables/isPressedByCells.h"
#include "Corvane/src/variables/SkinsOfResults.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/copyNumbers.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/FacesOfParts.h"
#include "yol/Geometry/PlacesOnFaces.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Geometry/SlopesOnFaces.h"
#include "yol/Geometry/SurfaceGroupGeometry.h"
#include "yol/Geometry/ValueOwners.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <numeric>

namespace yol {

namespace {

// The corners of all faces of a surface, one face after the other.
class CornersOfFaces {
  public:
    // The vertices are copied, but the faces keep the shared numbering of the whole surface. The
    // slopes need it to tell which faces touch: with vertices apart, no face would have a
    // neighbour.
    explicit CornersOfFaces(const Geometry& surface)
        : surface_(std::make_shared<TripletYOLVector>(surface.getVertices()), listFaces(surface)) {}

    const std::vector<int>& getVertices() const { return surface_.nodes; } // of the surface, for each corner

    // By the values on the faces.
    std::vector<float> find(const Variable& onFaces, VarType type) {
        return getSlopes().findAtCorners(copyNumbers(onFaces, {type, VarLocation::Face}), onFaces.isVector() ? 3 : 1,
                                         findQuantityKind(onFaces.getName(), onFaces.isVector()));
    }
    // Forces that the corners of each face share evenly; `areas`: theirs.
    void shareByPressure(TripletYOLVector& forces, const TripletYOLVector& areas) {
        yol::shareByPressure(surface_, getSlopes(), areas, forces);
    }
    // By those at the vertices.
    std::vector<float> pick(const Variable& atVertices) const {
        const size_t components = atVertices.isVector() ? 3 : 1;
        const std::vector<float> values = copyNumbers(atVertices, {});
        // Components lie side by side: the y value of vertex 4 is number 4 * 3 + 1 = 13. A vertex
        // that three faces share is picked three times, once for each of their corners.
        std::vector<float> picked;
        for (const int vertex : getVertices())
            for (size_t c = 0; c < components; ++c)
                picked.push_back(values[size_t(vertex) * components + c]);
        return picked;
    }

  private:
    // The slopes are found for all faces at the first call and kept for later variables. That call
    // fills slopes_ without a lock, so it mustn't run in two threads at once.
    const SlopesOnFaces& getSlopes() {
        if (!slopes_) {
            std::vector<int> all(surface_.size());
            std::iota(all.begin(), all.end(), 0);
            slopes_.emplace(surface_, std::move(all));
        }
        return *slopes_;
    }

    FacesOfSurface surface_;
    std::optional<SlopesOnFaces> slopes_; // made when they are needed
};

// What the solver wrote for the corners themselves stays as it is.
void shareForce(Variable* made, Geometry& apart, CornersOfFaces& corners) {
    // Null may come in: the cast then gives null too, and the name isn't read. "Film.Force" counts
    // as a force, "Forces" doesn't.
    auto* const force = dynamic_cast<VectorVariable*>(made);
    const bool isForce = force && (made->getName() == "Force" || made->getName().ends_with(".Force"));
    // The areas are those that takeApart has set, one for each corner and in the order of
    // corners_. Both lists have to agree in this, or a corner would get the force of another.
    if (isForce && made->getGlobalType() == VarType::System && isPressedByCells(apart))
        corners.shareByPressure(force->editTripletValues(), apart.getVertexAreaVectors());
}

// What the results have in their cells, or on the faces of a surface, counts at the corners of a boundary or a clip as
// on its faces. Others stay as they are, as those of a wall under a film.
template <class Surface>
class PartApart : public Surface {
  public:
    // corners_ is taken from the whole surface, as this one has no faces yet.
    explicit PartApart(const Geometry& whole) : corners_(whole) {}

  protected:
    Variable* makeVariable(const std::string& name, bool isExpression, VarLocation location) override {
        Variable* const made = Surface::makeVariable(name, isExpression, location);
        shareForce(made, *this, corners_);
        // What the base class made stays for expressions, for places other than vertices, for
        // surfaces with face data, and for variables that are geometric or its own. The rest may
        // be replaced by what the faces have.
        if (!made || isExpression || location != VarLocation::Vertex || this->hasFaceData() || !isField(name) ||
            this->getOwnVariable(name))
            return made;
        // The values at the vertices are looked up again once those of the faces have been
        // fetched. If the faces have no defined minimum, there is nothing to carry to the corners.
        const Variable* const onFaces = this->getVariable(name, false, VarLocation::Face);
        Variable* const atVertices = this->findVariable(name);
        if (onFaces && atVertices && isDefined(onFaces->getMin(VarType::Current, VarLocation::Face)) &&
            !isOfWall(*onFaces))
            take(*onFaces, *atVertices);
        return atVertices;
    }

  private:
    // A name for which no object is found counts as no field, so the caller leaves its values
    // alone.
    bool isField(const std::string& name) const {
        const GenericZAQObject* const object =
            DataStorage::instance()->getVariableObjectIn(PointsOfGeometry::findHomeDomain(*this), name);
        return object && object->isA("fundamental-variable") && !VorynGeometry::isGeometric(name);
    }

    // Whether a clip takes it from the vertices of a boundary, which know more than the cells.
    bool isOfWall(const Variable& onFaces) const {
        const ValueOwners* const owners = this->getValueOwners();
        return owners && onFaces.getGlobalType() != VarType::Local && owners->getVariable(onFaces.getName()).variable;
    }

    void take(const Variable& onFaces, Variable& atVertices) {
        for (const VarType type : atVertices.getAllTypes(VarLocation::Vertex)) {
            // Each type that the vertices have is first resolved to one of the face variable,
            // since the two needn't have the same.
            const std::vector<float> values = corners_.find(onFaces, onFaces.resolve(type));
            // A corner for which nothing was found keeps its earlier value. With vectors this is
            // decided for each component: number 7 is component 7 % 3 = 1 of corner 7 / 3 = 2.
            const auto replace = [&](float& value, size_t i) { value = isDefined(values[i]) ? values[i] : value; };
            if (auto* vector = dynamic_cast<VectorVariable*>(&atVertices)) {
                TripletYOLVector& list = vector->editTripletValues({type});
                for (size_t i = 0; i < values.size(); ++i)
                    replace(list[i / 3][i % 3], i);
            } else {
                FloatYOLVector& list = static_cast<ScalarVariable&>(atVertices).editFloatValues({type});
                for (size_t i = 0; i < values.size(); ++i)
                    replace(list[i], i);
            }
        }
    }

    CornersOfFaces corners_;
};

// Variables that the original holds itself are copied from there, face by face or corner by
// corner. Others go the way of the base class, with forces shared by pressure afterwards. The
// original is kept as a reference and has to outlive this.
class SkinApart : public ResultsSurfaceGeometry {
  public:
    explicit SkinApart(ResultsSurfaceGeometry& whole) : whole_(whole), corners_(whole) {
        findFlowSide(whole); // may look at the whole case
        if (const std::optional<double> share = whole.getShareInBody())
            setShareInBody(*share);
    }
    // The original tells whether the name is its own, but the variable comes from this copy, since
    // the vertices of the original are numbered differently.
    const Variable* getOwnVariable(const std::string& name) override {
        return whole_.getOwnVariable(name) ? getVariable(name) : nullptr;
    }

  protected:
    Variable* makeVariable(const std::string& name, bool isExpression, VarLocation location) override {
        const Variable* const own = isExpression ? nullptr : whole_.getOwnVariable(name);
        if (!own) {
            Variable* const made = ResultsSurfaceGeometry::makeVariable(name, isExpression, location);
            shareForce(made, *this, corners_);
            return made;
        }
        // The values on the faces can be cloned unchanged because both surfaces have the same
        // faces in the same order. This is done for a request at the vertices too, so that the
        // means of the faces are there as well.
        const Variable* const onFaces = whole_.findVariable(name, VarLocation::Face);
        Variable* const copy = onFaces ? addVariable(onFaces->clone(), VarLocation::Face) : nullptr;
        if (location != VarLocation::Vertex)
            return copy ? copy : ResultsSurfaceGeometry::makeVariable(name, isExpression, location);
        // Values on faces come first and go on to the corners by their slopes. Without them each
        // corner takes the value of its old vertex, and then nothing jumps at an edge.
        std::vector<float> values = onFaces ? corners_.find(*onFaces, VarType::Current) : corners_.pick(*own);
        if (!own->isVector())
            return makeSystemVariable(name, FloatYOLVectorConcrete(std::move(values)), location, VarType::Local);
        TripletYOLVector vectors;
        vectors.redefine(std::move(values));
        return makeSystemVariable(name, std::move(vectors), location, VarType::Local);
    }

  private:
    ResultsSurfaceGeometry& whole_;
    CornersOfFaces corners_;
};

// Adds a new vertex for each corner. Faces (5, 7, 9) and (7, 11, 9) become (0, 1, 2) and (3, 4,
// 5), with the places of 7 and 9 stored twice. Sets keep name, type and size, so the number of a
// face stays the same. `apart` must come without vertices, or the numbers would no longer be those
// of the corners.
void addFaces(const Geometry& whole, Geometry& apart) {
    TripletYOLVector& vertices = apart.getVertices();
    for (const std::string& name : whole.getFaceSetNames()) {
        const ShapeSet& from = *whole.getFaceSet(name);
        ShapeSet& to = *apart.addFaceSet(name, from.getType(), from.size());
        for (size_t i = 0; i < from.size(); ++i) {
            const std::span<const int> corners = from.getVertices(i);
            WritableShape face = to[i];
            face.setNumVertices(static_cast<int>(corners.size()));
            for (size_t k = 0; k < corners.size(); ++k) {
                face.setVertex(static_cast<int>(k), static_cast<int>(vertices.size()));
                vertices.push_back(whole.getVertices()[static_cast<size_t>(corners[k])]);
            }
        }
    }
}

// The ways of the whole surface to the domains, and to those that have values of their own.
void addInterpolants(const Geometry& whole, Geometry& apart) {
    // Entry i is the old vertex behind new vertex i. This holds as long as listFaces goes through
    // the faces in the order in which addFaces copied them.
    std::vector<int> corners;
    for (const std::span<const int> face : listFaces(whole))
        corners.insert(corners.end(), face.begin(), face.end());
    const Interpolant* const way = whole.getInterpolant();
    // Data of nodes can be copied for each corner. Another interpolant is wrapped instead: a
    // corner becomes a mixture of one old vertex with weight 1, which leaves its value as it was.
    if (const auto* nodes = dynamic_cast<const VertexInterpolant*>(way)) {
        auto own = std::make_unique<VertexInterpolant>(nodes->getDomains().front());
        for (const int corner : corners)
            own->pushVertex(nodes->getInternalData(static_cast<size_t>(corner)));
        apart.addInterpolant(std::move(own));
    } else if (way) {
        auto own = std::make_unique<HybridInterpolant>();
        constexpr double itself = 1;
        // A reference, since the address of the entry is passed on as a list of one vertex.
        for (const int& corner : corners)
            own->pushMixture(*way, {&corner, 1}, {&itself, 1});
        apart.addInterpolant(std::move(own));
    }
    // These count faces, not vertices, and so need no new numbers.
    for (const Interpolant* toFaces : whole.getFaceInterpolants())
        apart.addInterpolant(toFaces->clone());
    if (!whole.hasOwnValues() && whole.getValueOwners()) {
        // Corner i has the sources from offsets[i] up to offsets[i + 1]. With 0, 1, 2 and so on
        // that is one source, its old vertex, with weight 1. The additional offset closes the last
        // corner.
        std::vector<size_t> offsets(corners.size() + 1);
        std::iota(offsets.begin(), offsets.end(), 0);
        auto own = std::make_unique<ValueOwners>();
        own->add(whole, offsets, corners, std::vector<double>(corners.size(), 1));
        apart.setValueOwners(std::move(own));
    }
}

// What each corner has of its face's area, along the normal of the whole face: pressure is upright on that, though the
// corners needn't lie in one plane.
TripletYOLVector findUprightAreas(const Geometry& apart) {
    TripletYOLVector areas(apart.getVertices().size());
    for (const ShapeSet* set : apart.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i) {
            const FacePolygon face((*set)[i], apart.getVertices());
            // A face without a normal gives its corners zero areas. Otherwise the part across the
            // normal is dropped: with normal (0, 0, 1), a weight of (0.1, 0, 2) becomes (0, 0, 2).
            // The areas of a face are then parallel, which shareByPressure needs to keep its force
            // unchanged.
            const TripletD normal = face.normal().value_or(TripletD());
            const std::span<const int> corners = set->getVertices(i);
            for (size_t k = 0; k < corners.size(); ++k)
                areas[static_cast<size_t>(corners[k])] = Triplet(normal * normal.dot(face.weight(k)));
        }
    return areas;
}

// The order of the tests matters: a surface of the results is recognised first, then a clip,
// whatever interpolants these have. Anything else needs an interpolant to nodes and mustn't be a
// group, or the result is null.
std::unique_ptr<Geometry> makeEmpty(Geometry& surface) {
    if (auto* const skin = dynamic_cast<ResultsSurfaceGeometry*>(&surface))
        return std::make_unique<SkinApart>(*skin);
    if (!findClipped(surface).empty())
        return std::make_unique<PartApart<Geometry>>(surface);
    const bool isOfNodes = dynamic_cast<const VertexInterpolant*>(surface.getInterpolant());
    if (!isOfNodes || dynamic_cast<const SurfaceGroupGeometry*>(&surface))
        return nullptr;
    if (dynamic_cast<const BoundaryGeometry*>(&surface))
        return std::make_unique<PartApart<BoundaryGeometry>>(surface);
    return surface.newGeometry();
}

} // namespace

std::unique_ptr<Geometry> takeApart(Geometry& surface) {
    std::unique_ptr<Geometry> apart = makeEmpty(surface);
    if (!apart)
        return nullptr;
    apart->setName(surface.getName());
    apart->setDomain(surface.getDomain());
    addFaces(surface, *apart);
    addInterpolants(surface, *apart);
    apart->setHasFaceData(surface.hasFaceData());
    if (const ZAQObject* region = ObjectDB::instance()->getObjectByPath(surface.getName());
        region && region->hasParam("Is Immersed Object"))
        RegionBuilder::addSurroundingDomains(*region, *apart);
    // Found from the new faces, so addFaces has to come first. They must be set before a force is
    // asked for, because shareForce reads them while it makes the variable.
    apart->setVertexAreaVectors(findUprightAreas(*apart));
    return apart;
}

std::vector<char> findEdges(const Geometry& surface) {
    const bool hasValuesOnFaces = dynamic_cast<const ResultsSurfaceGeometry*>(&surface) || surface.getValueOwners() ||
                                  (!surface.hasFaceData() && hasValuesOfFacesOrElements(surface));
    if (!hasValuesOnFaces)
        return {};
    constexpr float sharpest = 0.766f; // the cosine of 40 degrees: other walls are round
    std::vector<char> areAtEdges(surface.getVertices().size());
    std::vector<const Triplet*> first(areAtEdges.size()); // normals
    // Moves on by one for each face, so the normals have to be in the order of listFaces.
    const Triplet* normal = surface.getFaceNormals().data();
    for (const std::span<const int> face : listFaces(surface)) {
        for (const int vertex : face) {
            // Each face is compared with the first one met at the vertex, not with its neighbour.
            // Normals turned by 0, 30 and 60 degrees mark it at the third face: cos 30 = 0.87
            // passes, cos 60 = 0.5 doesn't.
            const Triplet*& known = first[size_t(vertex)];
            known = known ? known : normal;
            areAtEdges[size_t(vertex)] |= known->dot(*normal) < sharpest;
        }
        ++normal;
    }
    // At a free edge there is no second face to compare with, so the normals alone could leave its
    // vertices at 0.
    YOLVector<Edge> ends;
    surface.getFreeEdges(ends);
    for (const Edge& end : ends)
        areAtEdges[size_t(end.firstVertex())] = areAtEdges[size_t(end.secondVertex())] = true;
    return areAtEdges;
}

} // namespace yol
