/*
 * Holds a mesh with its vertices, lines, face and element sets, together with the interpolants and
 * variables that belong to it. What is derived from the mesh lies in a cache that is made on
 * demand; a change of vertices or faces here ends in a new revision and an empty cache. Boundary
 * faces can be computed from the element sets, and a geometry can follow a master, whose mesh it
 * takes over and moves by its own transformer. Interpolants are handed out by rank, and built at
 * the first request if there are none.
 */
#include "Geometry.h"

#include "ElementInterpolant.h"
#include "GeometryCache.h"
#include "LineNormals.h"
#include "ShapeTables.h"
#include "SideTable.h"
#include "ValueOwners.h"
#include "yol/DataHandling/SetNames.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Geometry/ElementLists.h"
#include "yol/Geometry/EveryTimestep.h"
#include "yol/Utilities/parallelFor.h"

#include <atomic>

namespace yol {

// Gives one list for each set, in the same order, so that a set's number in a result also counts
// in `sets`. The lists point into the sets, which must outlive them.
std::vector<ElementList> listElements(const std::vector<const ShapeSet*>& sets) {
    std::vector<ElementList> lists;
    for (const ShapeSet* set : sets) {
        ElementList& list = lists.emplace_back();
        // Sets of other shapes keep their place with a count of 0; leaving them out would shift
        // the numbers of those behind.
        list.count = isElement(set->getType()) ? set->size() : 0;
        if (isFixedElement(set->getType())) {
            // shapeTable gives a reference into elementTables, so the difference of the addresses
            // is the index there.
            list.table = static_cast<size_t>(&shapeTable(set->getType()) - elementTables);
            list.nodes = set->vertices();
            continue;
        }
        list.visitFaces = [set](size_t index, const ElementList::FaceVisitor& visit) {
            // Kept between calls to save allocations, one for each thread. The next face
            // overwrites it, so a visitor mustn't hold on to it.
            thread_local std::vector<int> vertices;
            const Shape element = (*set)[index];
            const int* const nodes = element.getVertices();
            for (int f = 0; f < element.getNumFaces(); ++f) {
                vertices.clear();
                for (const LocalNode corner : element.getFace(f))
                    vertices.push_back(nodes[corner]);
                visit(vertices);
            }
        };
    }
    return lists;
}

namespace {

// Counts through all geometries of the process, so that no two share a revision. The first is 1; 0
// is never given.
uint64_t newRevision() {
    static std::atomic<uint64_t> last{0};
    return ++last;
}

} // namespace

GeometryInfoInterface* Geometry::s_geometryInfo = nullptr;

Geometry::Geometry() : revision_(newRevision()) {}

// Sets and interpolants are cloned, so that changes to the copy don't reach the original. The
// cache, the master and the origins aren't copied, and the revision is a new one.
Geometry::Geometry(const Geometry& o)
    : name_(o.name_), domain_(o.domain_), revision_(newRevision()), vertices_(o.vertices_), lines_(o.lines_),
      transformer_(o.transformer_), elementSetNumbers_(o.elementSetNumbers_),
      hasElementSetNumbers_(o.hasElementSetNumbers_), hasFaceData_(o.hasFaceData_) {
    for (const NamedSet& set : o.faceSets_)
        faceSets_.push_back({set.name, set.set->clone()});
    for (const auto& [name, set] : o.elementSets_)
        elementSets_[name] = set->clone();
    for (const auto& interpolant : o.interpolants_)
        interpolants_.push_back(interpolant->clone());
    for (const auto& [key, variable] : o.variables_)
        if (variable->getTimestep() == everyTimestep)
            variables_[key] = variable->clone();
    if ((owners_ = ValueOwners::startFrom(o)))
        owners_->addAll(o);
}

Geometry::~Geometry() = default;

std::unique_ptr<Geometry> Geometry::newGeometry() const {
    return std::make_unique<Geometry>();
}

std::vector<std::string> Geometry::getParentDomains() const {
    const Interpolant* interpolant = getInterpolant();
    return interpolant ? interpolant->getDomains() : std::vector<std::string>();
}

// Moves the mesh and all that belongs to it out of `other`, which is left without them. Name and
// domain are only taken where this one has none; the transformer and the master stay those of this
// geometry.
void Geometry::takeOver(Geometry& other) {
    if (name_.empty())
        name_ = other.name_;
    if (domain_.empty())
        domain_ = other.domain_;
    vertices_ = std::move(other.vertices_);
    lines_ = std::move(other.lines_);
    faceSets_ = std::move(other.faceSets_);
    elementSets_ = std::move(other.elementSets_);
    interpolants_ = std::move(other.interpolants_);
    owners_ = std::move(other.owners_);
    elementSetNumbers_ = std::move(other.elementSetNumbers_);
    hasElementSetNumbers_ = other.hasElementSetNumbers_;
    // Has to come before the variables are moved: it erases those of type System, which would
    // otherwise hit the ones that just came with the new mesh.
    clearCache();
    variables_ = std::move(other.variables_);
    origins_ = std::move(other.origins_);
}

void Geometry::clearCache() {
    revision_ = newRevision();
    cache_.reset();
    // Variables of other types survive a change of the mesh.
    std::erase_if(variables_, [](const auto& entry) { return entry.second->getGlobalType() == VarType::System; });
}

Geometry::Cache& Geometry::cache() const {
    if (!cache_)
        cache_ = std::make_unique<Cache>();
    return *cache_;
}

// -------------------------------------------------------------------------------------------------------- Face sets

ShapeSet* Geometry::addFaceSet(const std::string& name, ShapeType type, size_t count) {
    return addFaceSet(name, std::make_unique<ShapeSet>(type, count));
}

ShapeSet* Geometry::addFaceSet(const std::string& name, std::unique_ptr<ShapeSet> set) {
    // The pointer is fetched before the set is moved away, as it is null afterwards.
    ShapeSet* const added = set.get();
    const auto known =
        std::find_if(faceSets_.begin(), faceSets_.end(), [&](const NamedSet& s) { return s.name == name; });
    // A set of a known name is replaced at its place, so the order of the sets stays. Pointers to
    // the former one must no longer be used.
    if (known != faceSets_.end())
        known->set = std::move(set);
    else
        faceSets_.push_back({name, std::move(set)});
    return added;
}

const ShapeSet* Geometry::getFaceSet(const std::string& name) const {
    for (const NamedSet& set : faceSets_)
        if (set.name == name)
            return set.set.get();
    return nullptr;
}

ShapeSet* Geometry::getFaceSet(const std::string& name) {
    // The cast only takes back the const that was added for the call: this object isn't const
    // here.
    return const_cast<ShapeSet*>(std::as_const(*this).getFaceSet(name));
}

std::vector<std::string> Geometry::getFaceSetNames() const {
    std::vector<std::string> names;
    for (const NamedSet& set : faceSets_)
        names.push_back(set.name);
    return names;
}

std::vector<const ShapeSet*> Geometry::getFaceSets() const {
    std::vector<const ShapeSet*> sets;
    for (const NamedSet& set : faceSets_)
        sets.push_back(set.set.get());
    return sets;
}

int Geometry::getNumFaces() const {
    size_t count = 0;
    for (const NamedSet& set : faceSets_)
        count += set.set->size();
    return static_cast<int>(count);
}

// ----------------------------------------------------------------------------------------------------- Element sets

std::string Geometry::getElementSetName(int index) {
    return elementSetName(index);
}

ShapeSet* Geometry::addElementSet(int index, ShapeType type, size_t count) {
    auto set = std::make_unique<ShapeSet>(type, count);
    ShapeSet* const added = set.get();
    // The number is stored in the set as well as in its name, and both come from the same index.
    added->setSetNumber(index);
    insertElementSet(getElementSetName(index), std::move(set));
    return added;
}

void Geometry::insertElementSet(const std::string& name, std::unique_ptr<ShapeSet> set) {
    elementSets_[name] = std::move(set);
}

const ShapeSet* Geometry::getElementSet(const std::string& name) const {
    const auto found = elementSets_.find(name);
    return found == elementSets_.end() ? nullptr : found->second.get();
}

ShapeSet* Geometry::getElementSet(const std::string& name) {
    return const_cast<ShapeSet*>(std::as_const(*this).getElementSet(name));
}

std::vector<std::string> Geometry::getElementSetNames() const {
    std::vector<std::string> names;
    for (const auto& [name, set] : elementSets_)
        names.push_back(name);
    return names;
}

// In the order of getElementSetNames, as both walk through the same map.
std::vector<const ShapeSet*> Geometry::getElementSets() const {
    std::vector<const ShapeSet*> sets;
    for (const auto& [name, set] : elementSets_)
        sets.push_back(set.get());
    return sets;
}

size_t Geometry::getNumElements() const {
    size_t count = 0;
    for (const auto& [name, set] : elementSets_)
        count += set->size();
    return count;
}

// Called for each face of a boundary: names of sets are made once.
Shape Geometry::getElement(int set, int element) const {
    static const std::vector<std::string> names = [] {
        std::vector<std::string> first(100);
        for (size_t i = 0; i < first.size(); ++i)
            first[i] = getElementSetName(static_cast<int>(i));
        return first;
    }();
    // Names for 0 to 99 are ready; those of other numbers are made at each call.
    const bool isKnown = set >= 0 && static_cast<size_t>(set) < names.size();
    const ShapeSet* found = getElementSet(isKnown ? names[static_cast<size_t>(set)] : getElementSetName(set));
    // An unknown set or a number out of range gives an empty Shape instead of an error, so callers
    // have to check for it.
    return found && element >= 0 && static_cast<size_t>(element) < found->size()
               ? (*found)[static_cast<size_t>(element)]
               : Shape();
}

// --------------------------------------------------------------------------------------------------------- Topology

bool Geometry::calculateFaces() {
    clearCache(); // first, so that the search tree makes room
    // listElements keeps this order, so `face.set` can be used as an index into `sets` below.
    const std::vector<const ShapeSet*> sets = getElementSets();
    const std::vector<ElementFace> faces = findOuterFaces(listElements(sets), vertices_.size());

    size_t counts[3] = {}; // triangles, quadrilaterals, others
    const auto kind = [](size_t nodes) { return nodes == 3 ? 0 : nodes == 4 ? 1 : 2; };
    // A first pass only counts, so that each set is made at its final size; the second fills them.
    // A single wedge gives 2 triangles, 3 quadrilaterals and no others.
    for (const ElementFace& face : faces)
        ++counts[kind((*sets[face.set])[face.element].getFace(face.face).size())];
    faceSets_.clear();
    // The order must be that of `kind`, whose answer is the index here. All three sets are made,
    // even if they are empty.
    ShapeSet* const made[] = {addFaceSet("TRI", ShapeType::Triangle, counts[0]),
                              addFaceSet("QUAD", ShapeType::Quadrilateral, counts[1]),
                              addFaceSet("POLYGON", ShapeType::Polygon, counts[2])};
    size_t next[3] = {};
    for (const ElementFace& face : faces) {
        const Shape element = (*sets[face.set])[face.element];
        const auto nodes = element.getFace(face.face);
        const int k = kind(nodes.size());
        // The next free place in the set of this kind.
        WritableShape copy = (*made[k])[next[k]++];
        // Polygons have no fixed number of corners, so it is set before these are filled in.
        copy.setNumVertices(static_cast<int>(nodes.size()));
        for (size_t i = 0; i < nodes.size(); ++i)
            copy.setVertex(static_cast<int>(i), element.getVertex(nodes[i]));
    }
    return !faces.empty();
}

void Geometry::getFreeEdges(YOLVector<Edge>& edges) const {
    edges.clear();
    const SideTable sides(getFaceSets());
    for (const Side& side : sides.getFreeSides())
        edges.emplace_back(side.first, side.second);
}

// ---------------------------------------------------------------------------------------------------- Moved copies

void Geometry::setMasterGeom(Geometry* master, bool dependent) {
    // Only a plain pointer is kept: the master must live as long as it is set here. Passing null
    // lets go of it and leaves the mesh as it is.
    master_ = master;
    dependent_ = dependent;
    if (!master_)
        return;
    // Assigned, not cloned as in the copy constructor. Later changes of the master's sets need
    // another call, while recomputeVerticesFromMasterGeometry fetches just the vertices.
    faceSets_ = master->faceSets_;
    elementSets_ = master->elementSets_;
    lines_ = master->lines_;
    hasFaceData_ = master->hasFaceData_;
    recomputeVerticesFromMasterGeometry();
}

// Makes the counterpart of this part, a cut for instance, in a moved copy of its domain, without
// interpolating anew: weights stay valid when mesh and part move together. Gives null where this
// can't be done.
std::unique_ptr<Geometry> Geometry::makeMovedPart(const Geometry& domainCopy) const {
    if (interpolants_.empty())
        return nullptr;
    const std::vector<Interpolant*> ranked = getInterpolants();
    // The best interpolant decides on the domain. If there are only some that getInterpolants
    // leaves out, such as those for faces, it is the first of all.
    const std::vector<std::string>& own = (ranked.empty() ? *interpolants_[0] : *ranked[0]).getDomains();
    // A part across several domains can't follow the motion of one of them.
    if (own.size() != 1)
        return nullptr;
    std::unique_ptr<Geometry> part = newGeometry();
    for (const auto& interpolant : interpolants_) {
        if (interpolant->getDomains() != own)
            continue; // the copy stands elsewhere among other domains
        part->interpolants_.push_back(interpolant->clone());
        part->interpolants_.back()->setDomain(domainCopy.getName());
    }
    part->setName(name_);
    part->setDomain(domainCopy.getName());
    part->vertices_ = vertices_;
    domainCopy.transformer_.transformVertices(part->vertices_);
    part->lines_ = lines_;
    if (TripletYOLVector normals = getLineNormals(*this); !normals.empty()) {
        // Normals are directions: they turn with the copy, but a translation mustn't change them.
        domainCopy.transformer_.transformDirections(normals);
        setLineNormals(*part, std::move(normals));
    }
    part->faceSets_ = faceSets_;
    part->elementSets_ = elementSets_;
    part->hasFaceData_ = hasFaceData_;
    return part;
}

// With `applyNow` the present vertices are moved, so a second call moves them once more. Otherwise
// the motion is only stored, for recomputeVerticesFromMasterGeometry or makeMovedPart.
void Geometry::setUpGeometryTransformer(const GeomTransformer& transformer, bool applyNow) {
    transformer_ = transformer;
    if (applyNow) {
        transformer_.transformVertices(vertices_);
        clearCache();
    }
}

void Geometry::recomputeVerticesFromMasterGeometry() {
    if (!master_)
        return;
    // Begins with the master's vertices each time, so that repeated calls don't add up their
    // motions.
    vertices_ = master_->vertices_;
    transformer_.transformVertices(vertices_);
    clearCache();
}

// ----------------------------------------------------------------------------------------------------- Interpolants

void Geometry::setInterpolant(std::unique_ptr<Interpolant> interpolant) {
    // Also with null, which leaves the geometry without interpolants.
    interpolants_.clear();
    addInterpolant(std::move(interpolant));
}

void Geometry::addInterpolant(std::unique_ptr<Interpolant> interpolant) {
    if (interpolant)
        interpolants_.push_back(std::move(interpolant));
}

Interpolant* Geometry::getInterpolant() const {
    const std::vector<Interpolant*> ranked = getInterpolants();
    return ranked.empty() ? nullptr : ranked.front();
}

std::vector<Interpolant*> Geometry::getInterpolants() const {
    std::vector<Interpolant*> ranked;
    for (const auto& interpolant : interpolants_)
        if (!interpolant->isForFaces() && interpolant->getName() != ElementInterpolant::name)
            ranked.push_back(interpolant.get());
    // Best rank first, and equal ones in the order in which they were added: ranks 1, 3, 3 give
    // the second, the third, then the first.
    std::stable_sort(ranked.begin(), ranked.end(), [](const Interpolant* a, const Interpolant* b) {
        return a->getQualityRank() > b->getQualityRank();
    });
    // The flag is only touched when nothing was found. It is set before building, so a build that
    // gives nothing isn't tried at every request, and the call of this method after a successful
    // one can't build again.
    if (!ranked.empty() || std::exchange(triedToBuildInterpolants_, true))
        return ranked;
    try {
        // Building on demand changes a geometry that is const to the caller.
        return const_cast<Geometry*>(this)->buildInterpolants() ? getInterpolants() : ranked;
    } catch (const Interrupt&) { // the next one who asks wants them all the same
        triedToBuildInterpolants_ = false;
        throw;
    }
}

void Geometry::setValueOwners(std::unique_ptr<ValueOwners> owners) {
    owners_ = std::move(owners);
}

// Lets others notice that this geometry is gone without owning it. The only lasting shared pointer
// is the member here, so the weak one expires with it. It holds the address of this object, which
// is why a copy makes its own.
std::weak_ptr<Geometry* const> Geometry::getHandle() const {
    if (!handle_)
        handle_ = std::make_shared<Geometry* const>(const_cast<Geometry*>(this));
    return handle_;
}

std::vector<Interpolant*> Geometry::getFaceInterpolants() const {
    std::vector<Interpolant*> forFaces;
    for (const auto& interpolant : interpolants_)
        if (interpolant->isForFaces())
            forFaces.push_back(interpolant.get());
    return forFaces;
}

// Searches all interpolants, also those for faces and others that getInterpolants leaves out, and
// never builds any.
Interpolant* Geometry::getInterpolant(const std::string& name) const {
    for (const auto& interpolant : interpolants_)
        if (interpolant->getName() == name)
            return interpolant.get();
    return nullptr;
}

} // namespace yol
