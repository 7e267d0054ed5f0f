/*
 * Holds a structural surface model and brings the values of a boundary to its nodes. mapOnto comes
 * first: it settles the boundary, the case and the interpolant that the other steps build on.
 * Values are asked for through makeVariable, which tries the model's own variables and loads, then
 * those of the boundary, and leaves the rest to the base class. Interpolated values are corrected
 * at edges and, where nodes lie off the boundary, completed from the elements. Corners and edge
 * nodes are found when first needed and kept, and goesOnFrom lets a later model take them over
 * together with the mapping.
 */
#include "Corvane/src/structure/VorynGeometry.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/OwnCases.h"
#include "Corvane/src/structure/FacesApart.h"
#include "Corvane/src/structure/LoadedPart.h"
#include "Corvane/src/structure/ModelFiles.h"
#include "Corvane/src/structure/WallLoads.h"
#include "Corvane/src/variables/GeomVariableUtils.h"
#include "Corvane/src/variables/GroupVariables.h"
#include "Corvane/src/variables/PostGeometryVariableProvider.h"
#include "Corvane/src/variables/SkinsOfResults.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectNames.h"

namespace yol {

namespace {

// Whether elements that have a side in common look the same way.
bool isOriented(const Geometry& surface) {
    // The key has the smaller node number first, so both elements at a side find the same entry.
    // Triangles 1-2-3 and 2-1-4 run along side 1-2 in opposite directions, which gives 1 and 1:
    // they look the same way. Triangles 1-2-3 and 1-2-4 give 2 and 0: they don't.
    std::map<std::pair<int, int>, std::pair<int, int>> sides; // how many run along it, and how many back
    for (const ShapeSet* set : surface.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i) {
            const std::span<const int> nodes = set->getVertices(i);
            for (size_t k = 0; k < nodes.size(); ++k) {
                // The remainder closes the outline: in a quadrilateral, k = 3 joins the last node
                // to the first.
                const int from = nodes[k], to = nodes[(k + 1) % nodes.size()];
                auto& [along, back] = sides[std::minmax(from, to)];
                ++(from < to ? along : back);
            }
        }
    return std::ranges::none_of(sides, [](const auto& side) { // where more meet, some have to
        const auto [along, back] = side.second;
        // A side with a single element lies at the rim and says nothing, so a sum of 1 is passed
        // over.
        return along + back == 2 && along != back;
    });
}

GeometricZAQObject& getObject(const std::string& path) {
    GeometricZAQObject* object = GeometricZAQObject::find(path);
    if (!object)
        throw data::invalid(UserMsg("Object not found: %1.").arg(path));
    return *object;
}

} // namespace

// Takes the lists out of the model instead of copying them, apart from the corners of the faces,
// which are copied into the face sets. A kind of face without elements gets no set.
VorynGeometry::VorynGeometry(StructuralModel model) : nodeNumbers_(std::move(model.nodeNumbers)) {
    getVertices().swap(model.vertices);
    const auto addFaces = [this](const char* name, ShapeType type, StructuralModel::Faces& faces) {
        if (faces.elementNumbers.empty())
            return;
        // The set is sized by the number of elements, so faces.vertices has to hold three node
        // indices per triangle or four per quadrilateral.
        ShapeSet* set = addFaceSet(name, type, faces.elementNumbers.size());
        std::ranges::copy(faces.vertices, set->vertices());
        // Comes last, since the numbers are moved away and their count is needed above.
        set->setNums(std::move(faces.elementNumbers));
    };
    addFaces("TRI", ShapeType::Triangle, model.triangles);
    addFaces("QUAD", ShapeType::Quadrilateral, model.quadrilaterals);
}

VorynGeometry* VorynGeometry::find(GeometricZAQObject& surface) {
    // Has the surface build its geometry first if need be, so this may read the model file. Null
    // means that the result is no structural model.
    surface.computeObjectGeometry();
    for (Geometry* geometry : surface.getGeometry())
        if (auto* structural = dynamic_cast<VorynGeometry*>(geometry))
            return structural;
    return nullptr;
}

GeometricZAQObject& VorynGeometry::getSurface() const {
    // The surface is looked up by its path at each call, so one that no longer exists leads to an
    // error and not to a stale pointer.
    return getObject(getName());
}

// --- The way from the boundary

GeometricZAQObject* VorynGeometry::findBoundary(const GeometricZAQObject& surface) {
    const std::string parameter = "Associated Boundary", name = surface.getValue(parameter);
    if (!surface.getBoolValue("Associated Boundary Specified") || name.empty())
        return nullptr;
    Names unknown;
    // One name may stand for an object in each of several cases. The names that can't be resolved
    // are collected in "unknown" and not looked at; the caller reports the missing boundary.
    const std::vector<ZAQObject*> named = surface.getValueAsObjects(parameter, unknown);
    if (named.empty())
        return nullptr;
    // Prefers the object in the case of the loads: if cases A and B both have the named wall and
    // the loads are those of B, the wall of B is taken. If none is in that case, the first one
    // serves.
    const std::string own = OpenCases::getCasePath(findCaseOfLoads(surface));
    const auto ofCase =
        std::ranges::find(named, own, [](const ZAQObject* object) { return getPathOfCase(object->getPath()); });
    return dynamic_cast<GeometricZAQObject*>(ofCase == named.end() ? named.front() : *ofCase);
}

int VorynGeometry::mapOnto(GeometricZAQObject& boundary) {
    boundary_ = boundary.getPath();
    // Has to be known before getPartsOf() is called, which leaves out the parts of other cases.
    case_ = OpenCases::getCasePath(findCaseOfLoads(getSurface()));
    // If the boundary has no domain in the case of the loads, the case of its first domain takes
    // over; otherwise its parts would be dropped as those of another case. Without domains the
    // case is empty.
    if (const Names domains = boundary.getDomainNameList(); std::ranges::count(domains, case_, getPathOfCase) == 0)
        case_ = domains.empty() ? "" : getPathOfCase(domains.front()); // no other has it
    mapping_ = std::make_shared<SurfaceMapping>(getVertices(), getPartsOf(boundary),
                                                SurfaceMapping::Options::fromPreferences(), this);
    // A negative number marks a node that found no place on the boundary. One such node is enough
    // to clear the flag, and takeFromBoundary() then fills gaps from the elements.
    reachesAllNodes_ = true;
    for (size_t i = 0; i < nodeNumbers_.size(); ++i)
        reachesAllNodes_ &= mapping_->interpolant.getDomainNumber(i) >= 0;
    return mapping_->successPercentage;
}

// Of its nodes, its elements and the corners of these.
static std::vector<int> listNumbers(const VorynGeometry& model) {
    // One flat list is enough to compare two models: it differs as soon as a node number, an
    // element number, a corner or their order does. Positions aren't in it and are compared
    // separately.
    std::vector<int> numbers = model.getNodeNumbers();
    for (const ShapeSet* set : model.getFaceSets())
        for (size_t i = 0; i < set->size(); ++i) {
            numbers.push_back(set->getNum(i));
            std::ranges::copy(set->getVertices(i), std::back_inserter(numbers));
        }
    return numbers;
}

// None for a cut through a boundary: at another timestep it may have as many vertices, in other places.
static std::vector<int> listMeshNodes(const std::vector<Geometry*>& boundaries) {
    std::vector<int> nodes;
    for (const Geometry* boundary : boundaries) {
        const auto* const own = dynamic_cast<const VertexInterpolant*>(boundary->getInterpolant());
        // A single boundary without such an interpolant empties the whole list. A partial one
        // could make different meshes look alike, whereas goesOnFrom() takes an empty list as a
        // no.
        if (!own)
            return {};
        std::ranges::copy(own->getNodes(), std::back_inserter(nodes));
    }
    return nodes;
}

// Tells whether the same model lies on the same mesh, which has merely moved, and if so takes over
// the earlier mapping. Otherwise the fresh mapping stays, and the caller treats the model as new.
bool VorynGeometry::goesOnFrom(const VorynGeometry& before) {
    const bool isSameModel = boundary_ == before.boundary_ && case_ == before.case_ &&
                             std::ranges::equal(getVertices(), before.getVertices()) &&
                             listNumbers(*this) == listNumbers(before);
    // A better fit wins over the earlier one: 80 % before and 95 % now means a new start, while
    // equal percentages let the old mapping go on.
    if (!isSameModel || before.getSuccessPercentage() < getSuccessPercentage() || !before.corners_)
        return false;
    const std::vector<Geometry*> boundaries = getBoundaries();
    nodesUnderCorners_ = listMeshNodes(boundaries);
    // The same mesh nodes in the same order show that the boundary wasn't meshed anew, and
    // follow() then has to accept where they are now.
    if (nodesUnderCorners_.empty() || nodesUnderCorners_ != before.nodesUnderCorners_ ||
        !before.corners_->follow(boundaries))
        return false;
    // Once is enough: the next blade may come to stand where the model does.
    if (!before.isOfMovingPart_ && !before.corners_->hasLeft(*this))
        return false;
    // Passes from model to model, so once the boundary has left the model, later builds skip the
    // question whether it has.
    isOfMovingPart_ = true;
    // These belong together, as they all describe the position in which the earlier model was
    // mapped. Taking over just some of them would mix two positions.
    mapping_ = before.mapping_;
    reachesAllNodes_ = before.reachesAllNodes_;
    nodesAtEdges_ = before.nodesAtEdges_;
    corners_ = before.corners_;
    cornersInFlow_ = before.cornersInFlow_;
    return true;
}

GeometricZAQObject& VorynGeometry::getBoundary() const {
    if (!isMapped())
        throw data::invalid(UserMsg("'%1' has no loads: that takes surface elements and an associated boundary.")
                                .arg(getSurface().getName()));
    // Kept as a path and looked up at each call, so a boundary that has been deleted leads to an
    // error.
    return getObject(boundary_);
}

bool VorynGeometry::isInOtherCase(const std::string& domain) const {
    const std::string path = getPathOfCase(domain);
    // A domain without a case in its path counts as belonging here. If case_ is empty, domains
    // that have a case are taken as those of another.
    return !path.empty() && path != case_;
}

Names VorynGeometry::getDomainsOfBoundary() const {
    Names domains = getBoundary().getDomainNameList();
    std::erase_if(domains, [this](const std::string& domain) { return isInOtherCase(domain); });
    return domains;
}

std::vector<Geometry*> VorynGeometry::getPartsOf(GeometricZAQObject& boundary) const {
    std::vector<Geometry*> parts = boundary.getGeometry();
    std::erase_if(parts, [this](const Geometry* part) { return isInOtherCase(part->getDomain()); });
    return parts;
}

std::vector<Geometry*> VorynGeometry::getBoundaries() const {
    std::vector<Geometry*> boundaries;
    for (Geometry* part : getPartsOfBoundary())
        std::ranges::copy(findBoundariesUnder(*part), std::back_inserter(boundaries));
    return boundaries;
}

const ElementCorners& VorynGeometry::getCorners() const {
    // Looked up at each call, because the boundaries may have moved or been replaced since the
    // corners were found.
    const std::vector<Geometry*> boundaries = getBoundaries();
    // Corners that can follow the boundaries are kept; otherwise they are found anew where the
    // model lies now. The warnings below thus come with new corners and aren't repeated by later
    // calls.
    if (!corners_ || !corners_->follow(boundaries)) {
        corners_ = std::make_shared<ElementCorners>(*this, boundaries);
        // Recorded together with the corners, so that goesOnFrom() of a later model can tell
        // whether its boundaries have the same nodes.
        nodesUnderCorners_ = listMeshNodes(boundaries);
        std::ranges::for_each(boundaries, [](Geometry* boundary) { warnOfUntoldFlowSide(*boundary); });
        // With two sides, the way an element looks decides which side loads it, so neighbours that
        // look in opposite directions take loads from different sides.
        if (corners_->getAreas().hasTwoSides() && !isOriented(*this))
            warn(UserMsg("Neighbouring elements of %1 look both ways, so they don't bear the loads of the same side of "
                         "'%2'. Turn them in the structural model.")
                     .arg(getSurface().getName())
                     .arg(getBoundary().getName()));
    }
    return *corners_;
}

const ElementCorners& VorynGeometry::getCornersInFlow() const {
    std::vector<Geometry*> inFlow = getBoundaries();
    // Moves the solid parts to the end and keeps the order within both groups, so repeated calls
    // hand follow() the same sequence. From fluid 1, solid 1, fluid 2 come fluid 1 and fluid 2 in
    // the flow, and solid 1 behind.
    const auto metal = std::ranges::stable_partition(
        inFlow, [](const Geometry* part) { return !PostGeometryVariableProvider::isSolid(part->getDomain()); });
    // Copied before the erase below, which makes the range "metal" invalid.
    const std::vector<Geometry*> behind(metal.begin(), metal.end());
    inFlow.erase(metal.begin(), metal.end());
    // With one kind alone there is nothing to tell apart, and the general corners serve.
    if (behind.empty() || inFlow.empty())
        return getCorners();
    if (!cornersInFlow_ || !cornersInFlow_->follow(inFlow))
        cornersInFlow_ = std::make_shared<ElementCorners>(*this, inFlow, behind);
    return *cornersInFlow_;
}

// The order is that of the domain numbers in the interpolant, so getDomainNumber() can be used as
// an index. A domain without a part keeps its place as null; leaving it out would shift the later
// ones.
std::vector<Geometry*> VorynGeometry::getMappedParts() const {
    const std::vector<Geometry*> all = getPartsOfBoundary();
    std::vector<Geometry*> parts;
    for (const std::string& domain : mapping_->interpolant.getDomains()) {
        const auto part = std::ranges::find(all, domain, &Geometry::getDomain);
        parts.push_back(part == all.end() ? nullptr : *part);
    }
    return parts;
}

// Interpolates from the vertices of the parts to the nodes. The function is asked once per part
// that exists; missing parts pass null on to the interpolant. The result may be null, and the
// callers deal with that.
std::unique_ptr<Variable> VorynGeometry::map(const std::function<const Variable*(Geometry&)>& getValues) const {
    std::vector<const Variable*> values;
    for (Geometry* part : getMappedParts())
        values.push_back(part ? getValues(*part) : nullptr);
    std::unique_ptr<Variable> atNodes = mapping_->interpolant.interpolate(values);
    // At an edge, the values of the elements that meet there replace the interpolated ones. Asking
    // for the nodes here also fills the list that takeSides() reads.
    if (atNodes && std::ranges::count(getNodesAtEdges(), 1) > 0)
        takeSides(getValues, *atNodes);
    return atNodes;
}

// Those that take values from an edge of the boundary, or from one of its ends.
const std::vector<char>& VorynGeometry::getNodesAtEdges() const {
    if (!nodesAtEdges_.empty())
        return nodesAtEdges_;
    // One list per part with a flag for each of its vertices, empty for a part that is missing.
    std::vector<std::vector<char>> edges;
    for (const Geometry* part : getMappedParts())
        edges.push_back(part ? findEdges(*part) : std::vector<char>());
    nodesAtEdges_.resize(nodeNumbers_.size());
    HybridInterpolantData corners;
    // Nodes that found no place on the boundary are skipped and keep the 0 from the resize.
    for (size_t node = 0; node < nodesAtEdges_.size(); ++node)
        if (const int part = mapping_->interpolant.getDomainNumber(node); part >= 0 && !edges[size_t(part)].empty()) {
            mapping_->interpolant.getInternalData(node, corners);
            // A corner with weight 0 adds nothing to the value, so it doesn't count: with weights
            // 0.5, 0.5 and 0, a third corner on an edge leaves the node unmarked.
            for (size_t c = 0; c < corners.nodes.size(); ++c)
                nodesAtEdges_[node] |= corners.weights[c] != 0 && edges[size_t(part)][size_t(corners.nodes[c])];
        }
    return nodesAtEdges_;
}

void VorynGeometry::takeSides(const std::function<const Variable*(Geometry&)>& getValues, Variable& atNodes) const {
    const std::set<VarType> types = atNodes.getAllTypes(VarLocation::Vertex);
    const int components = atNodes.isVector() ? 3 : 1;
    // The order set here is the order in which the lists are read back below. A vector with two
    // types gives six lists, the first three for the components of the first type; a scalar gives
    // two.
    const auto listValues = [&](Geometry& part) { // of each type, one component after the other
        const Variable* const values = getValues(part);
        ElementCorners::Lists lists;
        for (const VarType type : types) {
            // If a part lacks a type, it still gives lists, filled with UNDEFINED, so the number
            // of lists is the same for all parts.
            const TripletYOLVector* const vectors = GeomVariableUtils::getVectors(values, type);
            const FloatYOLVector* const scalars = GeomVariableUtils::getScalars(values, type);
            for (int c = 0; c < components; ++c)
                lists.push_back(vectors   ? FloatYOLVectorConcrete(FloatYOLVectorComponent(*vectors, c))
                                : scalars ? FloatYOLVectorConcrete(*scalars)
                                          : FloatYOLVectorConcrete(part.getVertices().size(), UNDEFINED));
        }
        return lists;
    };
    const ElementCorners::Lists ofElements = getCorners().averageAtNodes(listValues);
    auto next = ofElements.begin();
    // Uses up one list per call, so it has to be called once for each type and component, in the
    // order of the lists, even if no node changes. Where the elements give no value, the
    // interpolated one stays.
    const auto replace = [&](auto getValue) {
        for (size_t node = 0; node < next->size(); ++node)
            if (nodesAtEdges_[node] && isDefined((*next)[node]))
                getValue(node) = (*next)[node];
        ++next;
    };
    // A set is sorted, so this loop meets the types in the same order as the one that made the
    // lists.
    for (const VarType type : types)
        if (auto* const vector = dynamic_cast<VectorVariable*>(&atNodes)) {
            TripletYOLVector& list = vector->editTripletValues({type});
            for (size_t c = 0; c < 3; ++c)
                replace([&](size_t node) -> float& { return list[node][c]; });
        } else {
            FloatYOLVector& list = static_cast<ScalarVariable&>(atNodes).editFloatValues({type});
            replace([&](size_t node) -> float& { return list[node]; });
        }
}

// Plots on the surface need the way to the nodes of the domains.
bool VorynGeometry::buildInterpolants() {
    if (!isMapped())
        return false;
    const std::vector<Geometry*> parts = getMappedParts();
    // Joins two ways into one: from a node to vertices of the part, and from these to nodes of the
    // domain. The weights are multiplied. A vertex with weight 0.5 that lies halfway between two
    // mesh nodes adds 0.25 for each of them.
    auto toDomains = std::make_unique<HybridInterpolant>();
    HybridInterpolantData corners, corner, nodes;
    std::string domain;
    for (size_t i = 0; i < nodeNumbers_.size(); ++i) {
        const int part = mapping_->interpolant.getDomainNumber(i);
        const Interpolant* way = part >= 0 && parts[part] ? parts[part]->getInterpolant() : nullptr;
        mapping_->interpolant.getInternalData(i, corners);
        // The object is used again for each node, so what the last one left has to go.
        nodes.nodes.clear();
        nodes.weights.clear();
        for (size_t c = 0; way && c < corners.nodes.size(); ++c) {
            way->getInternalData(corners.nodes[c], corner, domain);
            for (float& weight : corner.weights)
                weight *= corners.weights[c];
            nodes += corner;
        }
        // A node without a way is pushed too, with an empty list, so that the entries keep the
        // order of the nodes.
        toDomains->pushVertex(nodes, domain);
    }
    setInterpolant(std::move(toDomains));
    return true;
}

// --- Variables

bool VorynGeometry::isGeometric(const std::string& variable) {
    static const std::set<std::string> names = {"X",
                                                "Y",
                                                "Z",
                                                "Area",
                                                "Length",
                                                "Volume",
                                                "Normal",
                                                "Normal X",
                                                "Normal Y",
                                                "Normal Z",
                                                "Maximum Face Angle",
                                                "Minimum Face Angle",
                                                "Edge Length Ratio",
                                                "Connectivity Number",
                                                "Element Volume Ratio"};
    // Values of these describe the geometry they are asked for. Taken from the boundary they would
    // describe that instead, so makeVariable() leaves them to the base class. Names such as "Area
    // Vector X" are recognised by how they begin or end.
    return names.contains(variable) || variable.starts_with("Area Vector ") || variable.ends_with("Mass Flow");
}

Variable* VorynGeometry::makeVariable(const std::string& name, bool isExpression, VarLocation location) {
    // Expressions and values on faces or elements are left to the base class; what follows makes
    // values at nodes.
    if (isExpression || includes(location, VarLocation::FaceAndElement))
        return Geometry::makeVariable(name, isExpression, location);
    // Describes the variable in the domain that the model belongs to. It may be null, for a
    // variable unknown there, and the conditions below allow for that.
    const GenericZAQObject* object =
        DataStorage::instance()->getVariableObjectIn(PointsOfGeometry::findHomeDomain(*this), name);
    // The vector is made as a whole and the component taken from it. The recipe counts from 1 and
    // the code from 0, so index 3 becomes 2.
    if (isMapped() && object && object->getValue("Recipe") == "Vector Component")
        return makeComponentVariable(object->getValue("Variable"), name, object->getIntValue("Component Index") - 1,
                                     VarLocation::Vertex);
    // Tried first, so a load of the surface comes before a variable of the boundary with the same
    // name.
    std::unique_ptr<Variable> own = makeOwnVariable(name);
    if (!own && isMapped() && object && object->isA("fundamental-variable") && !isGeometric(name))
        own = takeFromBoundary(name);
    if (!own)
        return Geometry::makeVariable(name, isExpression, location);
    // The functions that make the values leave the name open, so it is set here before the
    // variable is stored.
    own->setName(name);
    return addVariable(std::move(own), VarLocation::Vertex);
}

namespace {

// Calls change(value, mean) for each node, with all kinds of values.
template <class Change>
void compare(Variable& values, const Variable& means, Change change) {
    // "change" also gets the index of the node, as its first argument. Both variables have to be
    // of the same kind, scalar or vector, and as long as each other, since the kind is asked of
    // "values" alone. The means are read without a type, so one list of them serves for each type
    // of the values.
    const auto compareLists = [&](auto& own, const auto& others) {
        for (size_t i = 0; i < own.size(); ++i)
            change(i, own[i], others[i]);
    };
    for (const VarType type : values.getAllTypes(VarLocation::Vertex))
        if (auto* vector = dynamic_cast<VectorVariable*>(&values))
            compareLists(vector->editTripletValues({type}),
                         static_cast<const VectorVariable&>(means).getTripletValues());
        else
            compareLists(static_cast<ScalarVariable&>(values).editFloatValues({type}),
                         static_cast<const ScalarVariable&>(means).getFloatValues());
}

// The two overloads let the same lambda handle scalars and vectors.
bool hasValue(float value) {
    return isDefined(value);
}
bool hasValue(const Triplet& value) {
    return !value.isUndefined();
}

} // namespace

// An element that lies half on the boundary bears loads, so its nodes have them too; others have none.
std::unique_ptr<Variable> VorynGeometry::takeLoad(const WallLoad& load) {
    // Without such a part there is nothing to correct, and the load is calculated at the nodes
    // directly.
    const std::unique_ptr<LoadedPart> part = LoadedPart::make(*this);
    if (!part)
        return load.calculate(*this);
    // Calculated on the elements and then brought to their nodes, so a node off the boundary gets
    // a value if one of its elements bears the load.
    std::unique_ptr<Variable> means = part->bringToNodes(*load.calculateOnElements(*this));
    if (mapping_->interpolant.getDomains().empty()) // no node lies near the boundary
        return means;
    std::unique_ptr<Variable> values = load.calculate(*this);
    // Nodes that may keep an interpolated value although no element gives them one. The search
    // below needs this list to be sorted.
    const std::vector<int>& loose = corners_->getLooseNodes();
    compare(*values, *means, [&](size_t node, auto& value, const auto& mean) {
        // With value 5 and mean 4, the 5 stays. An undefined value with mean 3 becomes 3. With
        // value 5 and no mean, a loose node keeps the 5, while another one becomes undefined,
        // since no element around it bears a load.
        if (!hasValue(value) || (!hasValue(mean) && !std::ranges::binary_search(loose, int(node))))
            value = mean;
    });
    return values;
}

std::unique_ptr<Variable> VorynGeometry::takeFromBoundary(const std::string& name) {
    std::unique_ptr<Variable> values = map([&](Geometry& part) { return part.getVariable(name); });
    // If the mapping reaches all nodes there are no gaps to fill, and the means aren't worked out.
    const std::unique_ptr<LoadedPart> part = reachesAllNodes_ ? nullptr : LoadedPart::make(*this);
    std::unique_ptr<Variable> means = part ? part->averageAtNodes(name) : nullptr;
    // Either may be missing: the one that exists is the result, or null if neither does.
    if (!values || !means)
        return values ? std::move(values) : std::move(means);
    // Fills gaps and changes nothing else. Unlike in takeLoad(), a node keeps its interpolated
    // value even where no element gives a mean.
    compare(*values, *means, [](size_t, auto& value, const auto& mean) {
        if (!hasValue(value))
            value = mean;
    });
    return values;
}

// Null means that the name isn't one of these, and makeVariable() goes on looking.
std::unique_ptr<Variable> VorynGeometry::makeOwnVariable(const std::string& name) {
    const std::string onSurface = " on " + StringUtilities::pathBaseName(getName());
    // Needs no mapping, so it is there for models without a boundary too.
    if (name == "Node Number" + onSurface)
        return std::make_unique<ScalarVariable>(std::vector<float>(nodeNumbers_.begin(), nodeNumbers_.end()),
                                                VarType::Local);
    if (!isMapped())
        return nullptr;
    for (const WallLoad& load : getWallLoads())
        if (name == load.name + onSurface)
            return takeLoad(load);
    // A name with something before the dot, such as "Air.Force", is accepted too; calculateForce()
    // gets the whole name.
    if (name == "Force" || name.ends_with(".Force"))
        return calculateForce(*this, name);
    return nullptr;
}

} // namespace yol
