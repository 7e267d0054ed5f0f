/*
 * Makes a smaller surface from a structural one, a group or a plot on it: what its elements have
 * on the flow boundary, without what lies beside that. makePartWith decides by the surface and the
 * variables whether such a part is wanted, and gives null if not. Faces shrink to their covered
 * share or vanish, and for each new vertex its origin is noted. Variables are made later by
 * picking from the source with these notes: LoadedPart goes by element, LoadedPlot by vertex. So
 * the notes must stay in step with the vertices.
 */
#include "Corvane/src/structure/LoadedPart.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/structure/VorynGeometry.h"
#include "Corvane/src/structure/WallLoads.h"
#include "Corvane/src/variables/GroupVariables.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/GeomDataAccess/VariableSources.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Geometry/SurfaceGroupGeometry.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

// Of its own shape, or of other variables, as any geometry makes it.
bool isMadeHere(const std::string& variable, const std::string& domain, bool isExpression, VarLocation location) {
    // True keeps both makeVariable methods from picking values. Geometric variables have to be
    // found anew on the shrunken faces, and formulas are left to the base class.
    return isExpression || location != VarLocation::Vertex || VorynGeometry::isGeometric(variable) ||
           !Geometry::getGeometryInfo()->getVariableExpressions(variable, domain).empty();
}

// Itself or, as a formula, something that it takes.
bool takes(const std::string& variable, const std::string& domain, bool (*isWanted)(const std::string& name)) {
    return std::ranges::any_of(findVariableSources({variable}, domain), isWanted);
}

// One source that isn't geometric is enough. Where all variables are purely geometric,
// makePartWith gives no part.
bool isFromBoundary(const std::string& variable, const std::string& domain) {
    return takes(variable, domain, [](const std::string& name) { return !VorynGeometry::isGeometric(name); });
}

// Forces have been added up for each node.
bool isOfNodes(const std::string& variable, const std::string& domain) {
    // Names that merely begin with "Force" match, and so does "Film.Force". A single match makes
    // makePartWith return null, since a sum for a whole node can't be cut down to the share of a
    // face.
    return takes(variable, domain, [](const std::string& name) {
        return name.starts_with("Node Number on ") || name.starts_with("Force") || name.find(".Force") != name.npos;
    });
}

// Adds the faces of a surface in another size: place(number, polygon) gives the share of their area and the middle of
// that. take(number, corner) is called for each vertex that comes from it.
struct PartOfFace {
    double share;
    TripletD middle;
};
template <class Place, class Take>
void addFaces(const Geometry& from, Geometry& to, Place place, Take take) {
    // Counts through all sets and also counts the faces that are left out, so it stays the index
    // into lists such as the covers.
    size_t number = 0;
    for (const std::string& name : from.getFaceSetNames()) {
        const ShapeSet& faces = *from.getFaceSet(name);
        std::vector<std::vector<int>> added;
        for (size_t i = 0; i < faces.size(); ++i, ++number) {
            const FacePolygon polygon(faces[i], from.getVertices());
            const PartOfFace part = place(number, polygon);
            // Nothing has been added for such a face yet, and take isn't called, so vertices and
            // notes stay in step.
            if (part.share <= 0 || !polygon.isDefined())
                continue;
            std::vector<int>& corners = added.emplace_back();
            for (size_t k = 0; k < polygon.size(); ++k) {
                corners.push_back(static_cast<int>(to.getVertices().size()));
                // Area goes with the square of length, hence the root: a share of 0.25 halves the
                // distances from the mean. With a share of 1 and the polygon's own mean as the
                // middle, the face stays where it is.
                to.getVertices().push_back(
                    Triplet(part.middle + (polygon[k] - polygon.mean()) * std::sqrt(part.share)));
                take(number, static_cast<size_t>(faces.getVertices(i)[k]));
            }
        }
        // The faces were gathered first because a set needs its size when it is made, and that is
        // known just now. A set that has lost all its faces isn't made at all.
        if (added.empty())
            continue;
        ShapeSet& set = *to.addFaceSet(name, faces.getType(), added.size());
        for (size_t i = 0; i < added.size(); ++i) {
            WritableShape face = set[i];
            face.setNumVertices(static_cast<int>(added[i].size()));
            for (size_t k = 0; k < added[i].size(); ++k)
                face.setVertex(static_cast<int>(k), added[i][k]);
        }
    }
}

// Value i of the result is the one at places[i], and a place may occur several times. What isn't a
// vector is cast to a scalar variable without a test, so `from` must be one of these two.
std::unique_ptr<Variable> pick(const Variable& from, const std::vector<size_t>& places) {
    const auto pickFrom = [&](const auto& values, auto picked) {
        for (size_t i = 0; i < places.size(); ++i)
            picked[i] = values[places[i]];
        return picked;
    };
    if (const auto* vector = dynamic_cast<const VectorVariable*>(&from))
        return std::make_unique<VectorVariable>(pickFrom(vector->getTripletValues(), TripletYOLVector(places.size())),
                                                VarType::Local);
    return std::make_unique<ScalarVariable>(
        pickFrom(static_cast<const ScalarVariable&>(from).getFloatValues(), FloatYOLVectorConcrete(places.size())),
        VarType::Local);
}

// A plot on structural surfaces, or a group of them, without what lies beside their boundaries.
class LoadedPlot : public Geometry {
  public:
    // `covers` needs an entry for each face of the plot, in the order of its sets. It tells how
    // much of a face is covered but not where, so each face shrinks about its own mean. The second
    // callback runs once for each new vertex, which makes entry i of vertices_ the origin of
    // vertex i.
    LoadedPlot(Geometry& plot, const std::vector<float>& covers) : plot_(plot), partsOfGroup_(findPartsOfGroup(plot)) {
        setName(plot.getName());
        setDomain(PointsOfGeometry::findHomeDomain(plot));
        // Joined values have to fit the vertex numbers of the plot, to which vertices_ refers. So
        // the group gets all its vertices, though no faces.
        if (!partsOfGroup_.empty())
            group_.getVertices() = plot.getVertices();
        addFaces(
            plot, *this,
            [&](size_t face, const FacePolygon& polygon) {
                return PartOfFace{covers[face], polygon.mean()};
            },
            [&](size_t, size_t vertex) { vertices_.push_back(vertex); });
    }

  protected:
    Variable* makeVariable(const std::string& name, bool isExpression, VarLocation location) override {
        // Null for what is made here; otherwise the plot's own variable or, for a group, those of
        // its parts joined into one. If that finds nothing, the base class has its turn.
        const Variable* values = isMadeHere(name, getDomain(), isExpression, location) ? nullptr
                                 : partsOfGroup_.empty()                               ? plot_.getVariable(name)
                                                         : joinVariables(group_, partsOfGroup_, name, location);
        if (!values)
            return Geometry::makeVariable(name, isExpression, location);
        std::unique_ptr<Variable> own = pick(*values, vertices_);
        own->setName(name);
        return addVariable(std::move(own), location);
    }

  private:
    Geometry& plot_;
    std::vector<size_t> vertices_; // of the plot
    std::vector<Geometry*> partsOfGroup_;
    Geometry group_; // for the values of its parts, which know best where they have some
};

// --- Of plots and groups

std::vector<float> getCovers(const VorynGeometry& model) {
    std::vector<float> covers(static_cast<size_t>(model.getNumFaces()));
    const ElementAreas& areas = model.getCorners().getAreas();
    // An element that counts as whole gets 1 without a look at its cover, and so keeps its size.
    for (size_t element = 0; element < covers.size(); ++element)
        covers[element] = areas.isWhole(element) ? 1 : areas.getCover(element);
    return covers;
}

// Null means that there is nothing to leave out: no geometry or one of another kind, a model that
// isn't mapped, or one whose elements are all whole. The corners are read after isMapped has been
// asked.
VorynGeometry* findModelBeyondBoundary(Geometry* geometry) {
    auto* model = dynamic_cast<VorynGeometry*>(geometry);
    return model && model->isMapped() && !model->getCorners().getAreas().areAllWhole() ? model : nullptr;
}

// One for each face; none when all of them count as a whole.
std::vector<float> findCoversOfGroup(const SurfaceGroupGeometry& group) {
    const std::vector<Geometry*> parts = findPartsOfGroup(group);
    if (std::ranges::none_of(parts, findModelBeyondBoundary))
        return {};
    // Parts without anything to leave out get 1 for each face. These lists follow the faces of the
    // parts; the runs below bring them into the order of the group.
    std::vector<std::vector<float>> ofParts;
    for (Geometry* part : parts) {
        const VorynGeometry* model = findModelBeyondBoundary(part);
        ofParts.push_back(model ? getCovers(*model) : std::vector<float>(size_t(part->getNumFaces()), 1));
    }
    std::vector<float> covers;
    // A run with begin 10 and count 5 copies the shares of faces 10 to 14 of its part.
    for (const auto& [part, begin, count] : group.getFaceRuns())
        covers.insert(covers.end(), ofParts[part].begin() + long(begin), ofParts[part].begin() + long(begin + count));
    return covers;
}

// The structural surface that a plot lies on; null when it lies on others too.
VorynGeometry* findModelOfPlot(const Geometry& plot) {
    // The name of the plot serves as the path of its object. With no location or more than one the
    // result is null, and makePartWith then leaves the plot as it is.
    const auto* object = dynamic_cast<const GenericZAQObject*>(ObjectDB::instance()->getObjectByPath(plot.getName()));
    Names missing;
    const std::vector<ZAQObject*> locations = object && object->hasParam("Location List")
                                                  ? object->getValueAsObjects("Location List", missing)
                                                  : std::vector<ZAQObject*>();
    auto* surface = locations.size() == 1 ? dynamic_cast<GeometricZAQObject*>(locations.front()) : nullptr;
    return surface && surface->getValue("Option") == "VORYN" ? findModelBeyondBoundary(VorynGeometry::find(*surface))
                                                             : nullptr;
}

// The faces of a plot needn't be those of the elements, so each takes the share of the element
// nearest to its centroid.
std::vector<float> findCoversOfPlot(const Geometry& plot, const VorynGeometry& model) {
    std::map<const ShapeSet*, size_t> firsts; // element of each set
    size_t count = 0;
    for (const ShapeSet* set : model.getFaceSets()) {
        // With sets of 100 and 50 faces, the second starts at 100, and its face 7 is element 107
        // in the list of covers.
        firsts[set] = count;
        count += set->size();
    }
    const std::vector<float> ofElements = getCovers(model);
    model.getFaceTree(); // before many threads search
    std::vector<float> covers(static_cast<size_t>(plot.getNumFaces()));
    size_t first = 0;
    for (const ShapeSet* set : plot.getFaceSets()) {
        parallelFor(set->size(), 1 << 10, [&](size_t begin, size_t end) {
            std::vector<float> weights;
            for (size_t i = begin; i < end; ++i) {
                Triplet place;
                const Shape element =
                    model.findNearestFace((*set)[i].calcCentroid(plot.getVertices()), place, weights).shape;
                // Where no element is found, the share is 0 and addFaces drops the face. The map
                // is just read here, and each thread writes the entries of its own faces.
                covers[first + i] = element ? ofElements[firsts.at(element.getSet()) + element.getIndex()] : 0;
            }
        });
        first += set->size();
    }
    return covers;
}

} // namespace

std::unique_ptr<Geometry> makePartWith(Geometry& surface, const std::vector<std::string>& variables) {
    auto* model = dynamic_cast<VorynGeometry*>(&surface);
    const auto* group = dynamic_cast<const SurfaceGroupGeometry*>(&surface);
    const VorynGeometry* modelOfPlot = model || group ? nullptr : findModelOfPlot(surface);
    if (!model && !group && !modelOfPlot) // most surfaces
        return nullptr;
    const std::string domain = PointsOfGeometry::findHomeDomain(surface);
    const auto isAny = [&](bool (*isKind)(const std::string& variable, const std::string& domain)) {
        return std::ranges::any_of(variables, [&](const std::string& name) { return isKind(name, domain); });
    };
    // One geometry has to serve all the variables. So one from the boundary is enough to want the
    // part, and one that belongs to nodes is enough to rule it out.
    if (!isAny(isFromBoundary) || isAny(isOfNodes))
        return nullptr;
    if (model)
        return LoadedPart::make(*model);
    const std::vector<float> covers = group ? findCoversOfGroup(*group) : findCoversOfPlot(surface, *modelOfPlot);
    // The list is empty for a group whose parts all count as whole.
    return covers.empty() ? nullptr : std::make_unique<LoadedPlot>(surface, covers);
}

// Tests what the constructor takes for granted: that the model is mapped and that some element
// isn't whole.
std::unique_ptr<LoadedPart> LoadedPart::make(VorynGeometry& surface) {
    return findModelBeyondBoundary(&surface) ? std::make_unique<LoadedPart>(surface) : nullptr;
}

// A partly covered element shrinks and also moves to the middle of its covered area, while a whole
// one stays in place. Each new vertex gets an entry in both lists: the element whose value it
// takes, and the node to which bringToNodes adds that value.
LoadedPart::LoadedPart(VorynGeometry& surface) : surface_(surface) {
    setName(surface.getName());
    setDomain(PointsOfGeometry::findHomeDomain(surface));
    const ElementAreas& areas = surface.getCorners().getAreas();
    addFaces(
        surface, *this,
        [&](size_t element, const FacePolygon& polygon) {
            return areas.isWhole(element) ? PartOfFace{1, polygon.mean()}
                                          : PartOfFace{areas.getCover(element), TripletD(areas.getMiddle(element))};
        },
        [&](size_t element, size_t node) {
            elements_.push_back(element);
            nodes_.push_back(node);
        });
}

Variable* LoadedPart::makeVariable(const std::string& name, bool isExpression, VarLocation location) {
    if (isMadeHere(name, getDomain(), isExpression, location))
        return Geometry::makeVariable(name, isExpression, location);
    const GenericZAQObject* object = DataStorage::instance()->getVariableObject(name);
    // A component is cut out of its vector instead of being looked up by its own name. The object
    // counts from 1, so index 3 becomes 2, the z component.
    if (object && object->getValue("Recipe") == "Vector Component")
        return makeComponentVariable(object->getValue("Variable"), name, object->getIntValue("Component Index") - 1,
                                     location);
    // Null when the boundary has nothing under this name; then the base class tries.
    std::unique_ptr<Variable> values = takeFromBoundary(name);
    if (!values)
        return Geometry::makeVariable(name, isExpression, location);
    values->setName(name);
    return addVariable(std::move(values), location);
}

// A load is recognised by its name, " on " and the name of the surface together. Other names are
// averaged over the elements. Either way elements_ repeats the value of an element at all corners
// of its face, so it is constant there.
std::unique_ptr<Variable> LoadedPart::takeFromBoundary(const std::string& name) {
    for (const WallLoad& load : getWallLoads())
        if (name == load.name + (" on " + surface_.getSurface().getName()))
            return pick(*load.calculateOnElements(surface_), elements_);
    const std::unique_ptr<Variable> means = averageOnElements(surface_, name);
    return means ? pick(*means, elements_) : nullptr;
}

// Weights each value with the vertex area on this smaller surface, so an element counts by its
// covered part. A node with 2 on an area of 3 and 6 on an area of 1 gets (6 + 6) / 4 = 3. The
// result has an entry for each node of the whole model.
std::unique_ptr<Variable> LoadedPart::bringToNodes(const Variable& onElements) const {
    const FloatYOLVector& areas = getVertexAreas();
    const auto* vector = dynamic_cast<const VectorVariable*>(&onElements);
    const auto* scalar = dynamic_cast<const ScalarVariable*>(&onElements);
    std::vector<WeightedSumD> sums(surface_.getVertices().size());
    for (size_t i = 0; i < nodes_.size(); ++i) {
        // A scalar travels as the first component of a triplet, so that both kinds can use the
        // same sums. It is taken out again at the end.
        const Triplet value =
            vector ? vector->getTripletValues()[elements_[i]] : Triplet(scalar->getFloatValues()[elements_[i]], 0, 0);
        // An element without a value adds no area either, or it would pull the mean towards zero.
        if (!value.isUndefined())
            sums[nodes_[i]] += {TripletD(value), areas[i]};
    }
    TripletYOLVector means(sums.size());
    std::ranges::transform(sums, means.begin(), &WeightedSumD::mean);
    if (vector)
        return std::make_unique<VectorVariable>(std::move(means), VarType::Local);
    return std::make_unique<ScalarVariable>(FloatYOLVectorConcrete(FloatYOLVectorComponent(means, 0)), VarType::Local);
}

// Goes by way of the elements: first a mean for each, then from these to the nodes. Null when the
// first step finds nothing.
std::unique_ptr<Variable> LoadedPart::averageAtNodes(const std::string& boundaryVariable) const {
    const std::unique_ptr<Variable> means = averageOnElements(surface_, boundaryVariable);
    return means ? bringToNodes(*means) : nullptr;
}

} // namespace yol
