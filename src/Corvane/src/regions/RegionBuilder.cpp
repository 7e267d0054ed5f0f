/*
 * Builds the geometry of boundaries, subdomains, primitives and composites out of the mesh of a
 * domain. findParts collects the numbers of sets, faces and elements; two more functions decide
 * which values the faces get and how vertices are parted. A RegionMesh then gathers the parts,
 * gives their nodes new numbers, and its finish makes a Geometry with interpolants that lead back
 * to the mesh. makeRegions does this for many regions, one mesh per task, and adds sharp edges and
 * surrounding domains after all tasks are done.
 */
#include "Corvane/src/regions/RegionBuilder.h"

#include "Corvane/src/regions/FaceLists.h"
#include "Corvane/src/regions/NodeNumbers.h"
#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/sides/ElementsBesideJoint.h"
#include "Corvane/src/sides/SharpEdges.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/isCgns.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/ValuesOfResults.h"
#include "yol/DataHandling/SetNames.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/ProgressReporting.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Geometry/ElementInterpolant.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Geometry/WaysAlongNormals.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <numeric>
#include <unordered_set>

namespace yol {

namespace {

// When set, boundaries of results with values on faces get no interpolant for these and rely on
// their vertices.
const BoolFromEnvironment usesNodesOnly("LUMORA_NODAL_DATA_ONLY");

// What a region consists of in one domain. Numbers count from 1.
struct Parts {
    // Positions in the face sets of the mesh, from 1. Zero is treated as corrupt, and numbers
    // beyond the sets are passed over.
    std::vector<int> faceSets;
    std::vector<int> elementSets;
    std::vector<int> faces;                // element set, element, local face
    std::map<int, std::set<int>> elements; // by element set
    bool isOnBoundary = false;             // of the domain
    bool empty() const { return faceSets.empty() && elementSets.empty() && faces.empty() && elements.empty(); }
};

void append(std::vector<int>& list, const std::set<int>& numbers) {
    list.insert(list.end(), numbers.begin(), numbers.end());
}

// The lists may name a domain more than once; the numbers of all its entries are joined.
void appendSets(const trovdi::DIDomainLists& lists, const std::string& domain, std::vector<int>& sets) {
    for (const auto& [name, numbers] : lists)
        if (name == domain)
            sets.insert(sets.end(), numbers.begin(), numbers.end());
}

// Adds to what parts already holds, as a composite calls this for each of its primitives. A
// primitive of another domain adds nothing.
void addPrimitive(TROVDIImp& results, const std::string& path, const std::string& domain, Parts& parts) {
    const auto found = results.getPrimitiveInfoMap().find(path);
    if (found == results.getPrimitiveInfoMap().end() || found->second.domain != domain)
        return;
    const trovdi::DIPrimitiveInfo& info = found->second;
    append(info.dimension == 3 ? parts.elementSets : parts.faceSets, info.setNumbers);
    // One primitive on the boundary is enough to mark the whole region. Volumes never set the
    // flag.
    parts.isOnBoundary |= info.dimension == 2 && (info.type & trovdi::DIRegionType::domainBoundary);
}

// A composite either lists primitives, which are looked up one by one, or has element or face
// lists of its own in the file.
void addComposite(TROVDIImp& results, const ZAQObject& region, const std::string& domain, Parts& parts) {
    if (region.getBoolValue("Has Primitives")) {
        for (const std::string& path : StringUtilities::stringToVector(region.getValue("Region List"), ','))
            addPrimitive(results, path, domain, parts);
        return;
    }
    const auto found = results.getCompositeInfoMap().find(region.getPath());
    if (found == results.getCompositeInfoMap().end())
        return;
    const trovdi::DICompositeInfo& info = found->second;
    const auto list = info.elementLists.find(domain);
    const std::vector<int> numbers = list == info.elementLists.end() ? std::vector<int>() : list->second;
    if (info.dimensions.contains(3)) {
        // The list holds pairs of element set and element: 2, 5, 2, 9, 3, 1 gives elements 5 and 9
        // of set 2 and element 1 of set 3. The set drops repeated pairs.
        for (size_t i = 0; i + 1 < numbers.size(); i += 2)
            parts.elements[numbers[i]].insert(numbers[i + 1]);
    } else {
        // Here the same list holds triples instead, which addFaces reads later. Whole face sets
        // can come in addition.
        parts.faces = numbers;
        appendSets(info.faceLists, domain, parts.faceSets);
    }
    parts.isOnBoundary = info.type & trovdi::DIRegionType::domainBoundary;
}

// An unknown path or a domain that the region does not reach gives empty parts, and makeRegions
// then builds nothing. The flag isOnBoundary does not count for that: a boundary has it even when
// no sets were found.
Parts findParts(TROVDIImp& results, const ZAQObject& region, const std::string& domain) {
    Parts parts;
    const std::string &type = region.getType(), &path = region.getPath();
    if (type == "BOUNDARY") {
        const auto& boundaries = results.getBoundaryGeometryInfoMap(false);
        if (const auto found = boundaries.find(path); found != boundaries.end())
            appendSets(found->second.faceSets, domain, parts.faceSets);
        parts.isOnBoundary = true;
    } else if (type == "SUBDOMAIN") {
        const auto& subdomains = results.getSubDomainGeometryInfoMap();
        if (const auto found = subdomains.find(path); found != subdomains.end() && found->second.domain == domain)
            parts.elementSets = found->second.elementSets;
    } else if (type.starts_with("PRIMITIVE")) {
        addPrimitive(results, path, domain, parts);
    } else {
        addComposite(results, region, domain, parts);
    }
    return parts;
}

// What a region's faces have besides the values at its vertices.
enum class FaceValues { none, own, ofElements, ofElementsOnBothSides };

// Chooses the interpolants that makeRegions adds beside the one for vertices. Results with values
// on faces offer them on boundaries only; in others a surface may look into the elements beside
// it, and a volume gets none.
FaceValues findFaceValues(const TROVDIImp& results, const DomainGeometry& mesh, const ZAQObject& region,
                          const Parts& parts) {
    if (hasValuesOnFaces(results))
        return region.getType() == "BOUNDARY" && !usesNodesOnly ? FaceValues::own : FaceValues::none;
    const std::string& domain = mesh.getName();
    const bool isSurface = parts.elementSets.empty() && parts.elements.empty();
    // Even if it has all else at its nodes.
    const bool hasSlopesOnFaces =
        results.mayBeSolid(domain) || (results.hasVariable("Temperature", domain) &&
                                       RegionBuilder::isMadeOf(region, domain, RegionUtilities::isWall));
    // Values at nodes suffice for a surface, unless it may belong to a solid or is a wall with
    // temperature.
    if (!isSurface || (mesh.getVariableSearchLocation() != VarLocation::Element && !hasSlopesOnFaces))
        return FaceValues::none;
    // An interface needs the elements of both its sides, any other surface those of one.
    return region.getValue("Boundary Type") == "INTERFACE" ? FaceValues::ofElementsOnBothSides : FaceValues::ofElements;
}

// Around the sharp edge of a body the flow separates, and its pressure jumps from one side to the other: there each
// side of a wall has vertices of its own. What the file has at its nodes is the solver's, and stays one value.
PartedSides findPartedSides(const TROVDIImp& results, const DomainGeometry& mesh, const ZAQObject& region,
                            FaceValues faceValues) {
    // The comparison relies on the order of FaceValues: both kinds that use elements stand at the
    // end. The same holds in makeRegions.
    const bool isInCells = faceValues >= FaceValues::ofElements &&
                           mesh.getVariableSearchLocation() == VarLocation::Element &&
                           !results.mayBeSolid(mesh.getName());
    return isInCells && RegionBuilder::isMadeOf(region, mesh.getName(), RegionUtilities::isWall)
               ? PartedSides::OfEdges
               : PartedSides::OfSheets;
}

// The way to the values that face-based results have on a boundary, and to those that are made there: see OuterFaces.
class OwnFaces : public FaceToFaceInterpolant {
  public:
    using FaceToFaceInterpolant::FaceToFaceInterpolant;
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<OwnFaces>(*this); }
    void addPlace(const OuterFaces::Face& place) { places_.push_back(place); } // in the order of the faces

  private:
    // Values that OuterFaces supplies are placed in memory, which the returned Source points into,
    // so the caller has to keep it as long as the Source. When there are none, the base class
    // finds them by set, element and face.
    Source findSource(const Variable& variable, VarType type, std::vector<float>& memory) const override {
        memory = OuterFaces::readValues(variable, places_.size(), [&](size_t i) { return places_[i]; });
        return memory.empty() ? FaceToFaceInterpolant::findSource(variable, type, memory)
                              : Source{memory.data(), variable.isVector() ? 3u : 1u, places_.size()};
    }

    // One entry for each face pushed to the base class, in the same order, since values are
    // matched to faces by position.
    std::vector<OuterFaces::Face> places_;
};

// Puts a region together, its faces first.
class RegionMesh {
  public:
    // The numbers are those of the mesh, and serve one region after the other.
    RegionMesh(DomainGeometry& mesh, const std::string& region, bool isOnBoundary, NodeNumbers& nodes)
        : mesh_(mesh), region_(region), isOnBoundary_(isOnBoundary), nodes_(nodes) {}

    void addFaceSets(const std::vector<int>& numbers);
    void addFaces(const std::vector<int>& triples, int faceSet = 0); // 0: of none
    void addElementSets(const std::vector<int>& numbers);
    void addElements(const std::map<int, std::set<int>>& elements);
    // To be called once, after all parts are added: it moves faces, elements and nodes out. The
    // origins of the faces stay, so both functions below can still be called after it.
    GeometryAutoPtr finish(PartedSides parted);
    std::unique_ptr<OwnFaces> makeFaceInterpolant() const;
    // Null when some faces lie between two elements.
    std::unique_ptr<ElementsBesideBoundary> findElementsBehind(bool isJoint) const;

  private:
    std::vector<int> countElements() const;
    void addVertexFaces(const std::vector<int>& quadruples);
    bool hasFace(int set, int element, int face);
    // Turns a node of the mesh into a vertex of the region. A node that the numbering does not
    // know means that the file is damaged, and ends the building with an error.
    int number(int node) {
        if (!nodes_.has(node))
            failCorrupt();
        return nodes_.number(node);
    }
    void insertElements(std::unique_ptr<ShapeSet> set);
    [[noreturn]] void failCorrupt(const CodePlace& place = CodePlace::current()) const {
        throw data::error(
            SystemMsg("Corrupt region face list for region '%1' in domain '%2'").arg(region_).arg(mesh_.getName()),
            place);
    }

    DomainGeometry& mesh_;
    // Only a reference, so the path must outlive the builder. makeRegions takes it from the region
    // object itself.
    const std::string& region_;
    bool isOnBoundary_;
    NodeNumbers& nodes_;
    std::vector<int> face_; // the one being read
    FaceLists faces_;
    // Entry i of a list belongs to face i of the same list in faces_, and faceSets_ runs parallel
    // to it. All three must grow together.
    std::array<std::vector<FaceToFaceInterpolant::Entry>, 3> origins_; // of the faces of each face set
    std::array<std::vector<int>, 3> faceSets_;                         // of the mesh, for each of these
    std::unordered_set<uint64_t> places_; // of the first faces of each list, as far as somebody had to know them
    // How many origins of each list have already been copied into places_.
    std::array<size_t, 3> placesOfList_ = {};
    // One such face set is enough for findElementsBehind to give nothing for the whole region.
    bool hasInnerFaces_ = false;
    std::vector<std::unique_ptr<ShapeSet>> elements_;
    std::vector<int> elementOrigins_; // counted through all sets of the mesh
};

// Sets that number their faces by vertices have no element to refer to, so their faces leave no
// origins.
void RegionMesh::addFaceSets(const std::vector<int>& numbers) {
    const std::vector<trovdi::DIFaceSet>& sets = mesh_.getDIFaceSetVec();
    for (const int number : numbers) {
        if (number == 0)
            failCorrupt();
        if (number < 0 || static_cast<size_t>(number) > sets.size())
            continue; // the file has no faces there
        const trovdi::DIFaceSet& set = sets[static_cast<size_t>(number) - 1];
        hasInnerFaces_ |= set.kind == trovdi::DIFaceSet::hasInnerFaces;
        set.kind == trovdi::DIFaceSet::vertexNumbered ? addVertexFaces(set.data) : addFaces(set.data, number);
    }
}

void RegionMesh::addVertexFaces(const std::vector<int>& quadruples) {
    for (size_t i = 0; i + 3 < quadruples.size(); i += 4) {
        face_.clear();
        // Each face takes four numbers, and a negative last one makes a triangle: 4, 7, 9, -1 has
        // the corners 4, 7 and 9.
        for (size_t k = 0; k < (quadruples[i + 3] < 0 ? 3u : 4u); ++k)
            face_.push_back(number(quadruples[i + k]));
        faces_.add(face_);
    }
}

// Brings places_ up to date before it looks. Each origin is entered once over all calls, so
// regions without shared faces do not pay for the set, and those with many do not fill it again
// and again.
bool RegionMesh::hasFace(int set, int element, int face) {
    for (size_t list = 0; list < origins_.size(); ++list)
        for (size_t& next = placesOfList_[list]; next < origins_[list].size(); ++next) {
            const auto& [itsSet, itsElement, itsFace] = origins_[list][next];
            places_.insert(DomainGeometryBase::placeOf(itsSet, itsElement, itsFace));
        }
    return places_.contains(DomainGeometryBase::placeOf(set, element, face));
}

void RegionMesh::addFaces(const std::vector<int>& triples, int faceSet) {
    // Nodes with a number below this were there before this call. A face with a newer node cannot
    // repeat one from an earlier call, which saves the costlier look into places_.
    const int nodesBefore = int(nodes_.nodes.size());
    const ShapeSet* set = nullptr;
    int setNumber = 0;
    for (size_t i = 0; i + 2 < triples.size(); i += 3) {
        throwWhenStopped(i / 3);
        // Triples of one element set usually follow each other, so the set is looked up only when
        // the number changes. As setNumber starts at 0, a first triple with set 0 leaves the
        // pointer null and is reported as corrupt.
        if (triples[i] != setNumber) {
            setNumber = triples[i];
            set = mesh_.getElementSet(setNumber - 1);
        }
        // From numbers that count from 1 to indices: the triple 2, 15, 3 means index 14 in the
        // second set, and its face 2. The checks must come before the element is read.
        const int element = triples[i + 1] - 1, face = triples[i + 2] - 1;
        if (!set || element < 0 || static_cast<size_t>(element) >= set->size() || face < 0)
            failCorrupt();
        const Shape shape = std::as_const(*set)[static_cast<size_t>(element)];
        if (face >= shape.getNumFaces())
            failCorrupt();
        const int* vertices = shape.getVertices();
        face_.clear();
        for (const LocalNode corner : shape.getFace(face))
            face_.push_back(number(vertices[corner]));
        // Conditions may have faces in common, and a family has each of these once.
        if (std::ranges::all_of(face_, [&](int node) { return node < nodesBefore; }) &&
            hasFace(setNumber - 1, element, face))
            continue;
        // A negative result names no list, and then no origin may be stored either, or the later
        // ones would move against their faces.
        if (const int list = faces_.add(face_); list >= 0) {
            origins_[static_cast<size_t>(list)].push_back({setNumber - 1, element, face});
            faceSets_[static_cast<size_t>(list)].push_back(faceSet);
        }
        // This writes to the mesh itself, not to the region. Regions of one mesh must therefore
        // not be built at the same time.
        if (isOnBoundary_)
            mesh_.setBoundaryFlag(setNumber - 1, element, face, region_);
    }
}

// Expects nodes of the mesh and overwrites them with vertices of the region, so it must get a set
// of its own, never one that the mesh still uses.
void RegionMesh::insertElements(std::unique_ptr<ShapeSet> set) {
    int* vertices = set->vertices();
    for (size_t i = 0; i < set->getNumVertexEntries(); ++i)
        vertices[i] = number(vertices[i]);
    elements_.push_back(std::move(set));
}

// Up to each set of the mesh.
std::vector<int> RegionMesh::countElements() const {
    // Sets of 100 and 50 elements give 0, 100, 150, so element index 7 of the second set is 107 in
    // the count through all sets. The last entry is the total.
    std::vector<int> counts{0};
    for (const ShapeSet* set : std::as_const(mesh_).getElementSets())
        counts.push_back(counts.back() + static_cast<int>(set->size()));
    return counts;
}

void RegionMesh::addElementSets(const std::vector<int>& numbers) {
    const std::vector<int> before = countElements();
    for (const int number : numbers)
        if (const ShapeSet* set = mesh_.getElementSet(number - 1)) {
            // The clone keeps the mesh intact when the nodes are renumbered. Its elements stay in
            // order, which is why the origins can simply be counted up; a number without a set
            // adds neither.
            insertElements(set->clone());
            for (int i = 0; i < static_cast<int>(set->size()); ++i)
                elementOrigins_.push_back(before[static_cast<size_t>(number) - 1] + i);
        }
}

void RegionMesh::addElements(const std::map<int, std::set<int>>& elements) {
    // Checked in advance, because the selection below would pass over a missing set without a
    // word.
    for (const auto& [number, chosen] : elements)
        if (!mesh_.getElementSet(number - 1))
            throw data::error(
                SystemMsg("Could not find element set %1 for domain %2.").arg(number).arg(mesh_.getName()));
    // The selection counts sets and elements from 0 and the lists from 1, hence the added ones.
    const GeometryAutoPtr part = SurfaceOps::selectElements(mesh_, [&](int set, int element) {
        const auto chosen = elements.find(set + 1);
        return chosen != elements.end() && chosen->second.contains(element + 1);
    });
    const auto* nodes = part ? dynamic_cast<const VertexInterpolant*>(part->getInterpolant()) : nullptr;
    if (!nodes)
        return;
    if (const auto* origins = dynamic_cast<const ElementInterpolant*>(part->getInterpolant(ElementInterpolant::name)))
        std::ranges::copy(origins->getElements(), std::back_inserter(elementOrigins_));
    for (const ShapeSet* set : part->getElementSets()) {
        std::unique_ptr<ShapeSet> inMesh = set->clone();
        // The selected part has vertex numbers of its own. Its interpolant leads them back to
        // nodes of the mesh, which insertElements needs to give them the numbers of this region.
        for (size_t i = 0; i < inMesh->getNumVertexEntries(); ++i)
            inMesh->vertices()[i] = nodes->getInternalData(static_cast<size_t>(inMesh->vertices()[i]));
        insertElements(std::move(inMesh));
    }
}

GeometryAutoPtr RegionMesh::finish(PartedSides parted) {
    const bool hasFaces = !faces_.empty();
    // Taken before the early return, since the numbering is shared with the regions that follow.
    // Entry i is the mesh node of vertex i.
    IntYOLVector nodes = nodes_.take();
    if (!hasFaces && elements_.empty())
        return nullptr;
    // A region with faces becomes a boundary geometry. One with elements only is a plain geometry,
    // whose faces are calculated below once the elements are in.
    GeometryAutoPtr region = GeometryAPI::instance()->newGeometry(hasFaces ? "BoundaryGeometry" : "");
    region->setName(region_);
    region->setDomain(mesh_.getName());
    TripletYOLVector& vertices = region->getVertices();
    vertices.resize(nodes.size());
    for (size_t i = 0; i < vertices.size(); ++i)
        vertices[i] = mesh_.getVertices()[static_cast<size_t>(nodes[i])];

    if (hasFaces)
        faces_.moveTo(*region);
    for (size_t i = 0; i < elements_.size(); ++i)
        region->insertElementSet(Geometry::getElementSetName(static_cast<int>(i)), std::move(elements_[i]));
    if (!hasFaces)
        region->calculateFaces();
    region->clearCache();
    // Parting adds copies of vertices at the end, and each copy takes the mesh node of its
    // original: with nodes 10, 11, 12 and a copy of vertex 1 the list becomes 10, 11, 12, 11. This
    // has to happen before the interpolant takes the nodes.
    if (elements_.empty())
        for (const int vertex : partCommonVertices(*region, parted))
            nodes.push_back(int(nodes[vertex]));

    auto interpolant = std::make_unique<VertexInterpolant>(mesh_.getName());
    interpolant->swapInternalData(nodes);
    region->addInterpolant(std::move(interpolant));
    // Only for results with values at elements; otherwise the vertices provide all that a volume
    // needs.
    if (!elements_.empty() && mesh_.getVariableSearchLocation() == VarLocation::Element)
        region->addInterpolant(std::make_unique<ElementInterpolant>(mesh_.getName(), std::move(elementOrigins_)));
    return region;
}

// Goes through the lists in the order of FaceLists::names, so that the places run parallel to the
// faces over all lists. A face is entered twice: by set, element and face for the base class, and
// by its element counted through all sets for OuterFaces.
std::unique_ptr<OwnFaces> RegionMesh::makeFaceInterpolant() const {
    const std::vector<int> before = countElements();
    auto interpolant = std::make_unique<OwnFaces>(mesh_.getName(), region_);
    for (size_t i = 0; i < origins_.size(); ++i) {
        const std::string name = faceSetName(region_, FaceLists::names[i]);
        interpolant->reserve({name}, {static_cast<int>(origins_[i].size())});
        for (const auto& [set, element, face] : origins_[i]) {
            interpolant->pushFace(name, set, element, face);
            interpolant->addPlace({uint32_t(before[size_t(set)] + element), face});
        }
    }
    return interpolant;
}

std::unique_ptr<ElementsBesideBoundary> RegionMesh::findElementsBehind(bool isJoint) const {
    if (hasInnerFaces_)
        return nullptr;
    // Elements are counted through all sets here, as ElementInterpolant has them, while the face
    // keeps its index within the element. The face set goes along, with 0 for faces that came
    // singly.
    const std::vector<int> before = countElements();
    std::vector<int> elements;
    std::vector<ElementsBesideBoundary::Place> places;
    for (size_t list = 0; list < origins_.size(); ++list)
        for (size_t i = 0; i < origins_[list].size(); ++i) {
            const auto& [set, element, face] = origins_[list][i];
            elements.push_back(before[static_cast<size_t>(set)] + element);
            places.push_back({face, faceSets_[list][i]});
        }
    if (isJoint)
        return std::make_unique<ElementsBesideJoint>(mesh_.getName(), std::move(elements), std::move(places));
    return std::make_unique<ElementsBesideBoundary>(mesh_.getName(), std::move(elements), std::move(places));
}

} // namespace

// The result of makeRegions has one entry for each one wanted, so there is a front even if it is
// null.
GeometryAutoPtr RegionBuilder::makeRegion(const ZAQObject& region, const std::string& domain) {
    return std::move(makeRegions({{&region, domain}}).front());
}

// The results stand in the order of the wanted pairs. An entry stays null when its domain has no
// open results or no mesh, or when the region has no parts there.
std::vector<GeometryAutoPtr>
RegionBuilder::makeRegions(const std::vector<std::pair<const ZAQObject*, std::string>>& wanted) {
    struct Work {
        size_t position; // among those wanted
        const std::string* path;
        Parts parts;
        FaceValues faceValues;
        PartedSides parted;
    };
    std::map<DomainGeometry*, std::vector<Work>> byMesh; // regions mark their faces there
    for (size_t i = 0; i < wanted.size(); ++i) {
        const auto& [region, domain] = wanted[i];
        TROVDIImp* results = OpenCases::getDI(domain, "");
        Parts parts = results ? findParts(*results, *region, domain) : Parts();
        // The mesh is asked for only when the region has something in this domain.
        DomainGeometry* mesh = parts.empty() ? nullptr : DataStorage::instance()->getDomainGeometry(domain);
        if (!mesh)
            continue;
        const FaceValues faceValues = findFaceValues(*results, *mesh, *region, parts);
        byMesh[mesh].push_back({i, &region->getPath(), std::move(parts), faceValues,
                                findPartedSides(*results, *mesh, *region, faceValues)});
    }
    // Has its full size before the tasks start. Each then writes to its own positions, and no lock
    // is needed.
    std::vector<GeometryAutoPtr> regions(wanted.size());
    const std::vector<std::pair<DomainGeometry*, std::vector<Work>>> meshes(byMesh.begin(), byMesh.end());
    // One task per mesh. Its regions follow one another, as they share the node numbers and mark
    // their faces in the mesh.
    parallelFor(meshes.size(), 1, [&](size_t m, size_t) {
        NodeNumbers nodes(meshes[m].first->getVertices().size());
        for (const auto& [position, path, parts, faceValues, parted] : meshes[m].second) {
            RegionMesh builder(*meshes[m].first, *path, parts.isOnBoundary, nodes);
            builder.addFaceSets(parts.faceSets);
            // Follows the face sets, so that a single face which these already brought is
            // recognised as a repeat.
            builder.addFaces(parts.faces);
            builder.addElementSets(parts.elementSets);
            if (!parts.elements.empty())
                builder.addElements(parts.elements);
            GeometryAutoPtr& geometry = regions[position] = builder.finish(parted);
            if (geometry && faceValues == FaceValues::own) {
                geometry->addInterpolant(builder.makeFaceInterpolant());
                geometry->setHasFaceData(true);
            }
            if (geometry && faceValues >= FaceValues::ofElements)
                geometry->addInterpolant(builder.findElementsBehind(faceValues == FaceValues::ofElementsOnBothSides));
        }
    });
    std::map<TROVDIImp*, std::vector<const DomainGeometry*>> haveEdges; // by case
    // Only meshes with at least one region that is parted at edges are collected, and they are
    // handed over together for each case.
    for (const auto& [mesh, work] : meshes)
        if (std::ranges::count(work, PartedSides::OfEdges, &Work::parted) > 0)
            haveEdges[OpenCases::getDI(mesh->getName(), "")].push_back(mesh);
    for (const auto& [results, ofCase] : haveEdges)
        findSharpEdges(ofCase, *results);
    // Waits until all regions exist, as it needs their final vertices, including those added by
    // parting.
    for (size_t i = 0; i < wanted.size(); ++i)
        if (regions[i])
            addSurroundingDomains(*wanted[i].first, *regions[i]);
    return regions;
}

// Gathers the face sets of a domain that none of the given boundaries uses, as one region named
// after the domain. Each boundary path must lead to an existing object.
GeometryAutoPtr RegionBuilder::makeUnnamedFaces(const std::string& domain, const std::vector<std::string>& boundaries) {
    TROVDIImp* results = OpenCases::getDI(domain, "");
    const bool mayHaveSome = results && isCgns(*results); // in others these lie within a domain
    DomainGeometry* mesh = mayHaveSome ? DataStorage::instance()->getDomainGeometry(domain) : nullptr;
    if (!mesh)
        return nullptr;
    // Begins with all numbers, from 1, and strikes out the named ones: of five sets with 1 and 3
    // in boundaries, 2, 4 and 5 remain.
    std::vector<int> unnamed(mesh->getDIFaceSetVec().size());
    std::iota(unnamed.begin(), unnamed.end(), 1);
    for (const std::string& path : boundaries)
        for (const int named : findParts(*results, *ObjectDB::instance()->getObjectByPath(path), domain).faceSets)
            std::erase(unnamed, named);
    // Also true when nothing remains, so a domain whose faces all have names gives null.
    if (std::ranges::all_of(unnamed, [&](int set) { return mesh->getDIFaceSetVec()[size_t(set) - 1].count == 0; }))
        return nullptr;
    NodeNumbers nodes(mesh->getVertices().size());
    // The flag is false, so these faces are not marked as a boundary in the mesh.
    RegionMesh builder(*mesh, domain, false, nodes);
    builder.addFaceSets(unnamed);
    return builder.finish(PartedSides::OfSheets);
}

// Finds the boundaries that share face sets with a region. It works on whole sets only: a region
// with single faces, or without face sets, gets the result in its initial state.
RegionBuilder::Boundaries RegionBuilder::findBoundaries(const ZAQObject& region, const std::string& domain) {
    Boundaries found;
    TROVDIImp* results = OpenCases::getDI(domain, "");
    const Parts parts = results ? findParts(*results, region, domain) : Parts();
    if (parts.faceSets.empty() || !parts.faces.empty())
        return found;
    std::set<int> left(parts.faceSets.begin(), parts.faceSets.end());
    // Kept beside the shrinking set, so that a set which two boundaries have in common is
    // recognised for both.
    const std::set<int> own = left;
    found.areParts = true;
    for (const std::string& path : results->getDomainInfoMap().at(domain).boundaries) {
        std::vector<int> sets;
        appendSets(results->getBoundaryGeometryInfoMap(false).at(path).faceSets, domain, sets);
        const auto shared = std::ranges::count_if(sets, [&](int set) { return own.contains(set); });
        if (shared == 0)
            continue;
        found.paths.push_back(path);
        // With the region's sets 1, 2, 3 and boundaries of 1, 2 and of 3, 4, both are listed and
        // nothing is left over, so haveAll is true. But the second reaches beyond the region with
        // set 4, and areParts becomes false.
        found.areParts &= size_t(shared) == sets.size();
        for (const int set : sets)
            left.erase(set);
    }
    found.haveAll = left.empty();
    found.areParts &= found.haveAll;
    return found;
}

// True when the boundaries cover the region completely and each of them is of the kind. One that
// merely overlaps the region counts too, as areParts is not asked for.
bool RegionBuilder::isMadeOf(const ZAQObject& region, const std::string& domain,
                             bool (*isKind)(const ZAQObject& boundary)) {
    if (!region.isA("region2d"))
        return false;
    if (region.getType() == "BOUNDARY")
        return isKind(region);
    const Boundaries boundaries = findBoundaries(region, domain);
    // haveAll comes only from a region with face sets, so at least one boundary is tested here.
    return boundaries.haveAll && std::ranges::all_of(boundaries.paths, [&](const std::string& path) {
               const ZAQObject* boundary = ObjectDB::instance()->getObjectByPath(path);
               return boundary && isKind(*boundary);
           });
}

// Lets an immersed surface take values from the domains around it. Candidates are the domains
// beside the region in its case, without its own and without those that are immersed themselves.
void RegionBuilder::addSurroundingDomains(const ZAQObject& region, Geometry& geometry) {
    if (!region.getBoolValue("Is Immersed Object") || geometry.getNumFaces() == 0)
        return;
    const std::set<std::string> own = StringUtilities::stringToSet(region.getValue("Domain List"), ',');
    std::vector<std::string> around;
    for (const ZAQObject* domain : ObjectDB::instance()->getObjectsByType(region.getParentPath(), "DOMAIN"))
        if (!own.contains(domain->getPath()) && !domain->getBoolValue("Is Immersed Object"))
            around.push_back(domain->getPath());
    if (around.empty())
        return;
    // May be null, and the geometry then stays as it was.
    if (std::unique_ptr<ExternalInterpolant> interpolant =
            DomainGeometryBase::makeExternalInterpolant(geometry.getVertices(), around)) {
        interpolant->setQualityRank(0);
        geometry.addInterpolant(std::move(interpolant));
    }
}

} // namespace yol
