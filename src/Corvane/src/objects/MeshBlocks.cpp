/*
 * Leaves out mesh faces where domains touch each other or themselves, so that what belongs
 * together appears as one body. openJoints(), Seams::open() and openBodies() each turn their input
 * into a list of Part, collect the open faces, sort them by place and flag those that have a
 * partner. openJoints() and openBodies() can also flag faces that merely overlap. The first
 * changes the geometries in place, the other two return reduced copies. Comparing has to be over
 * before faces are removed, since the lists point into the geometries.
 */
#include "Corvane/src/objects/MeshBlocks.h"

#include "Corvane/src/objects/PlaceOfCorners.h"
#include "Corvane/src/sides/SelfTouching.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/isCgns.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataHandling/FaceKey.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/BoxTree.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/ShapeWeights.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/ScratchList.h"

#include <map>
#include <optional>
#include <set>

namespace yol {

namespace {

// Faces of a mesh, told by their nodes.
class FaceKeys {
  public:
    void add(const Shape& element, int side) {
        nodes_.clear();
        for (const LocalNode node : element.getFace(side))
            nodes_.push_back(element.getVertex(node));
        keys_.push_back(makeFaceKey(nodes_));
    }
    // contains() searches by halves and needs the keys sorted: call this after the last add() and
    // before the first contains().
    void finish() { std::ranges::sort(keys_); }
    // Corners number the vertices of a surface, and nodes leads from these to the mesh: corners 0,
    // 1, 2 with nodes 7, 9, 4 give the key of 7, 9, 4. As nodes_ is used again for each face,
    // threads can't share one object.
    bool contains(std::span<const int> corners, const IntYOLVector& nodes) {
        nodes_.clear();
        for (const int corner : corners)
            nodes_.push_back(nodes[size_t(corner)]);
        return std::ranges::binary_search(keys_, makeFaceKey(nodes_));
    }

  private:
    std::vector<uint64_t> keys_;
    std::vector<int> nodes_; // of one face
};

// The corners are a view into a face set of the part's geometry, valid until that set changes. The
// number counts through all face sets of the part, skipped faces included, and is the index of the
// face in its flags.
struct Face : PlaceOfCorners {
    uint32_t part, number;
    std::span<const int> corners;
};

struct Part {
    const Geometry* geometry;
    const DomainGeometry* mesh;
    const std::set<int>* faceSets; // behind which this mesh goes on; null: any of them
    size_t body = 0;
};

// Whether the body may go on from a face of one into a face of the other.
using MayMeet = bool (*)(const Part&, const Part&);
bool meetAny(const Part&, const Part&) {
    return true;
}
// For the test of overlaps: a face lies on itself, and would always count as covered if its own
// geometry were allowed.
bool meetOther(const Part& part, const Part& other) {
    return part.geometry != other.geometry;
}
// Several sides may share a mesh; these don't open each other, even in the same body.
bool meetOtherOfBody(const Part& part, const Part& other) {
    return part.mesh != other.mesh && part.body == other.body;
}

FaceKeys findOpenFaces(const Part& part) {
    FaceKeys open;
    const std::vector<trovdi::DIFaceSet>& sets = part.mesh->getDIFaceSetVec();
    for (const int faceSet : *part.faceSets) {
        if (size_t(faceSet) > sets.size())
            continue; // the mesh of another timestep has it
        const trovdi::DIFaceSet& faces = sets[size_t(faceSet) - 1];
        for (size_t i = 0; i < size_t(faces.count); ++i)
            if (const auto [element, side] = part.mesh->getFace(faces, i); element)
                open.add(element, side);
    }
    open.finish();
    return open;
}

// Calls visit(number, corners) for the faces behind which the mesh goes on.
template <class F>
void forOpenFaces(const Part& part, F visit) {
    std::optional<FaceKeys> open;
    if (part.faceSets)
        open = findOpenFaces(part);
    // Without nodes, faces can't be looked up among the keys: a part with face sets but another
    // kind of interpolant has no open faces here, and so keeps them all.
    const auto* nodes = dynamic_cast<const VertexInterpolant*>(part.geometry->getInterpolant());
    uint32_t number = 0;
    for (const ShapeSet* set : part.geometry->getFaceSets())
        for (size_t i = 0; i < set->size(); ++i, ++number) {
            const std::span<const int> corners = set->getVertices(i);
            if (!open || (nodes && open->contains(corners, nodes->getNodes())))
                visit(number, corners);
        }
}

// Of many zones they are as many as a large surface has: each is written once, to its place.
ScratchList<Face> listOpenFaces(const std::vector<Part>& parts) {
    std::vector<std::vector<std::pair<uint32_t, std::span<const int>>>> ofParts(parts.size());
    parallelFor(parts.size(), 1, [&](size_t i, size_t) {
        forOpenFaces(parts[i],
                     [&](uint32_t number, std::span<const int> corners) { ofParts[i].emplace_back(number, corners); });
    });
    // Parts with 3, 0 and 5 faces give 0, 3, 3, 8. The last is the length of the list, and each
    // part fills a range of its own, so the threads need no lock.
    std::vector<size_t> firsts = {0};
    for (const auto& ofPart : ofParts)
        firsts.push_back(firsts.back() + ofPart.size());
    ScratchList<Face> all(firsts.back());
    parallelFor(parts.size(), 1, [&](size_t i, size_t) {
        const TripletYOLVector& vertices = parts[i].geometry->getVertices();
        for (size_t k = 0; const auto& [number, corners] : ofParts[i])
            all[firsts[i] + k++] = {PlaceOfCorners(corners, vertices), uint32_t(i), number, corners};
    });
    return all;
}

// By the number of the face, for each part.
using Flags = std::vector<std::vector<char>>;

void markSame(const std::vector<Part>& parts, const ScratchList<Face>& all, MayMeet mayMeet, Flags& isInside) {
    parallelFor(all.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Face& face = all[i];
            // A face is listed once, so no two threads write the same flag. As chars, the flags
            // are also separate bytes, which packed bools would not be.
            isInside[face.part][face.number] = hasOtherInPlace(all, i, [&](const Face& other) {
                return other.corners.size() == face.corners.size() && mayMeet(parts[face.part], parts[other.part]);
            });
        }
    });
}

// Where the faces on both sides don't match, each lies on several.
class FacesBeyond {
  public:
    // Each face gets its own copies of its corners, so that those of all parts fit into one set: a
    // quad takes vertices 0 to 3, a triangle after it 4 to 6. Element i of the set is faces[i],
    // which isCovered() relies on. The tree is made last, from the filled set. Parts and faces are
    // kept as references and must outlive this object.
    FacesBeyond(const std::vector<Part>& parts, const ScratchList<Face>& faces, MayMeet mayMeet)
        : parts_(parts), faces_(faces), mayMeet_(mayMeet), set_(ShapeType::Polygon, faces.size()) {
        for (size_t i = 0; i < faces.size(); ++i) {
            const TripletYOLVector& places = parts[faces[i].part].geometry->getVertices();
            WritableShape copy = set_[i];
            copy.setNumVertices(int(faces[i].corners.size()));
            for (size_t k = 0; k < faces[i].corners.size(); ++k) {
                copy.setVertex(int(k), int(vertices_.size()));
                vertices_.push_back(places[size_t(faces[i].corners[k])]);
            }
        }
        tree_.emplace(std::vector<const ShapeSet*>{&set_}, vertices_);
    }

    // Tests the centre and each corner, drawn in by a tenth: with a corner at 0 and the centre at
    // 5, the point is at 0.5. Different faces may cover these points, so a large face can lie on
    // several small ones, but one uncovered point keeps it.
    bool cover(size_t number) const {
        constexpr double inwards = 0.1;
        const Face& face = faces_[number];
        return isCovered(number, face.centre) && std::ranges::all_of(set_.getVertices(number), [&](int corner) {
                   const TripletD at(vertices_[size_t(corner)]);
                   return isCovered(number, at + (face.centre - at) * inwards);
               });
    }

  private:
    bool isCovered(size_t number, const TripletD& point) const {
        constexpr double gap = 0.1; // of the size of a face: that of rounded joints
        const Face& face = faces_[number];
        // With a face of size 20, the other may be 2 away. The search box grows by the same 2 to
        // each side, or the tree would pass over faces that are still within reach.
        const double reach = gap * face.size;
        float low[3], high[3];
        for (size_t c = 0; c < 3; ++c) {
            low[c] = float(point[c] - reach);
            high[c] = float(point[c] + reach);
        }
        bool isFound = false;
        std::vector<double> weights;
        tree_->visit([&](const Boxes& boxes) { return boxes.overlapping(low, high); },
                     [&](const BoxTree::Item& item) {
                         const Shape other = tree_->getShape(item);
                         double height = 0;
                         weights.resize(size_t(other.getNumVertices()));
                         // The set holds the tested face too, so mayMeet_ has to rule out its own
                         // part. Each item sets isFound anew: the search has to end at the first
                         // true, or a later miss would replace it.
                         isFound = mayMeet_(parts_[face.part], parts_[faces_[item.element].part]) &&
                                   findFaceWeights(other, point, vertices_.data(), weights.data(), height) <= gap &&
                                   std::abs(height) <= reach;
                         return isFound;
                     });
        return isFound;
    }

    const std::vector<Part>& parts_;
    const ScratchList<Face>& faces_;
    const MayMeet mayMeet_;
    ShapeSet set_;
    TripletYOLVector vertices_;
    std::optional<BoxTree> tree_;
};

// Marks the open faces that lie on each other, and returns the others.
ScratchList<Face> findSameFaces(const std::vector<Part>& parts, MayMeet mayMeet, Flags& isInside) {
    // All flags start as 0, and faces that aren't open keep that value and stay in the surface.
    isInside.resize(parts.size());
    for (size_t i = 0; i < parts.size(); ++i)
        isInside[i].resize(size_t(parts[i].geometry->getNumFaces()));
    ScratchList<Face> all = listOpenFaces(parts);
    // Partners are looked up in the sorted list, and both of a pair must still be there, so
    // matched faces are dropped only after markSame().
    sortByPlace(all);
    markSame(parts, all, mayMeet, isInside);
    std::erase_if(all, [&](const Face& face) { return isInside[face.part][face.number]; });
    return all;
}

void markCovered(const std::vector<Part>& parts, const ScratchList<Face>& faces, MayMeet mayMeet, Flags& isInside) {
    if (faces.empty())
        return;
    // Built only from faces that found no partner, so these can be covered just by one another.
    const FacesBeyond beyond(parts, faces, mayMeet);
    parallelFor(faces.size(), 256, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            isInside[faces[i].part][faces[i].number] = beyond.cover(i);
    });
}

void removeFaces(Geometry& part, const std::vector<char>& isRemoved) {
    size_t first = 0;
    for (const std::string& name : part.getFaceSetNames()) {
        // A copy, since its corners are still read after a new set is added under the same name.
        const ShapeSet before = *part.getFaceSet(name);
        // The flags of all sets follow each other: with sets of 4 and 3 faces, the second has
        // flags 4 to 6. The names must therefore come in the order in which forOpenFaces() goes
        // through the sets.
        const auto flags = std::span(isRemoved).subspan(first, before.size());
        first += before.size();
        ShapeSet& rest = *part.addFaceSet(name, before.getType(), static_cast<size_t>(std::ranges::count(flags, 0)));
        for (size_t i = 0, kept = 0; i < before.size(); ++i) {
            if (flags[i])
                continue;
            const std::span<const int> corners = before.getVertices(i);
            WritableShape copy = rest[kept++];
            copy.setNumVertices(static_cast<int>(corners.size()));
            for (size_t k = 0; k < corners.size(); ++k)
                copy.setVertex(static_cast<int>(k), corners[k]);
        }
    }
    // The vertices stay, even those without a face, so that corner numbers remain valid. What was
    // derived from the former faces has to go.
    part.clearCache();
}

// Null when it keeps all.
GeometryAutoPtr makeWithout(const std::vector<char>& isRemoved, const Geometry& part) {
    if (std::ranges::count(isRemoved, 1) == 0)
        return nullptr;
    auto rest = std::make_unique<Geometry>(part);
    removeFaces(*rest, isRemoved);
    return rest;
}

// By their domains.
std::map<std::string, std::set<int>> findOpenFaceSets(TROVDIImp& results) {
    std::map<std::string, std::set<int>> open;
    const trovdi::DIJoints joints = results.getJoints();
    // A single domain can only meet itself, so its face sets are left out if its mesh rules that
    // out. With several domains, or no mesh to ask, they are all taken, and the comparison of
    // places decides later.
    const bool isAlone = results.getDomainInfoMap().size() == 1;
    for (const auto& [domain, faceSet] : joints.faceSets)
        if (const DomainGeometry* mesh = isAlone ? DataStorage::instance()->getDomainGeometry(domain) : nullptr;
            !mesh || mayTouchItself(*mesh, joints))
            open[domain].insert(faceSet);
    for (const trovdi::DIJoints::Side& side : joints.sides)
        open[side.domain].insert(side.faceSet);
    const auto& boundaries = results.getBoundaryGeometryInfoMap(false);
    for (const trovdi::DIDomainInterfaceInfo& interface : results.getPeriodicInfo())
        for (const std::vector<std::string>& side : {interface.side1, interface.side2})
            for (const std::string& boundary : side)
                if (interface.isPeriodic && boundaries.contains(boundary)) // there copies of the domain go on
                    for (const auto& [domain, faceSets] : boundaries.at(boundary).faceSets)
                        open[domain].insert(faceSets.begin(), faceSets.end());
    return open;
}

} // namespace

bool isBlock(const std::string& path) {
    const std::string domain = SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(path);
    const TROVDIImp* results = OpenCases::getDI(domain, "");
    return results && isCgns(*results) && results->getDomainInfoMap().size() > 1 &&
           results->getDomainInfoMap().contains(domain);
}

void openJoints(const GeometricZAQObject& volume) {
    // Cases are kept apart, so that a face never matches one of another case in the same place.
    std::map<TROVDIImp*, std::vector<Geometry*>> cases;
    for (Geometry* part : volume.getGeometryInStorage())
        if (TROVDIImp* results = OpenCases::getDI(part->getDomain(), ""))
            cases[results].push_back(part);
    for (const auto& [results, geometries] : cases) {
        const std::map<std::string, std::set<int>> faceSets = findOpenFaceSets(*results);
        std::vector<Part> parts;
        // The same geometries as in parts, in the same order, because Part holds them const. Those
        // without open face sets or a mesh are in neither list and keep all faces.
        std::vector<Geometry*> ofParts;
        for (Geometry* geometry : geometries) {
            const std::string domain =
                SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(
                    geometry->getDomain());
            if (const auto open = faceSets.find(domain); open != faceSets.end())
                if (const DomainGeometry* mesh = DataStorage::instance()->getDomainGeometry(domain)) {
                    parts.push_back({geometry, mesh, &open->second});
                    ofParts.push_back(geometry);
                }
        }
        Flags isInside;
        // Exact partners come first, also within one geometry. Only the rest goes through the
        // costlier search for overlaps, and there just with other geometries.
        markCovered(parts, findSameFaces(parts, meetAny, isInside), meetOther, isInside);
        parallelFor(parts.size(), 1, [&](size_t i, size_t) {
            if (std::ranges::count(isInside[i], 1) > 0)
                removeFaces(*ofParts[i], isInside[i]);
        });
    }
}

// Where a file lists the joints of many blocks, reading them takes longer than drawing their outlines.
static bool mayHaveSeams(TROVDIImp& results) {
    const auto& boundaries = results.getBoundaryGeometryInfoMap(false);
    // Looks up the first boundary of a side only. An empty or unknown side gives an empty set, so
    // two such sides count as equal, and the joints are read after all.
    const auto domainsOf = [&](const std::vector<std::string>& side) {
        const auto found = side.empty() ? boundaries.end() : boundaries.find(side.front());
        return found == boundaries.end() ? std::set<std::string>() : found->second.domains;
    };
    const auto isOfOne = [&](const trovdi::DIDomainInterfaceInfo& joint) {
        return !joint.isPeriodic && domainsOf(joint.side1) == domainsOf(joint.side2);
    };
    const std::vector<trovdi::DIDomainInterfaceInfo>& joints = results.getPeriodicInfo();
    return joints.empty() || results.getDomainInfoMap().size() == 1 || std::ranges::any_of(joints, isOfOne);
}

Seams::Seams(const std::string& anyDomain) {
    TROVDIImp* results = OpenCases::getDI(anyDomain, "");
    // Then faceSets_ stays empty, and open() gives null for each surface.
    if (!results || !isCgns(*results) || !mayHaveSeams(*results))
        return;
    joints_ = results->getJoints();
    for (const auto& [domain, faceSet] : joints_.faceSets)
        faceSets_[domain].insert(faceSet);
    // Sides and pairs name the domain beyond, so joints between two different domains can be left
    // out here.
    for (const trovdi::DIJoints::Side& side : joints_.sides)
        if (side.otherDomain == side.domain)
            faceSets_[side.domain].insert(side.faceSet);
    for (const trovdi::DIJoints::Pairs& joint : joints_.pairs) // also where a whole ring is periodic
        if (joint.otherDomain == joint.domain)
            faceSets_[joint.domain].insert(joint.faceSet);
}

std::vector<GeometryAutoPtr> Seams::open(const DomainGeometry& mesh,
                                         const std::vector<const Geometry*>& surfaces) const {
    std::vector<GeometryAutoPtr> opened(surfaces.size());
    const auto seam = faceSets_.find(mesh.getName());
    if (seam == faceSets_.end() || !mayTouchItself(mesh, joints_))
        return opened;
    std::vector<Part> parts;
    // Leads from parts back to surfaces, as null ones have no part: for a, null, b it holds 0 and
    // 2, and the result of the second part goes to opened[2].
    std::vector<size_t> places;
    for (size_t i = 0; i < surfaces.size(); ++i)
        if (surfaces[i]) {
            parts.push_back({surfaces[i], &mesh, &seam->second});
            places.push_back(i);
        }
    Flags isInside;
    // The unmatched faces it returns are not used: at a seam only exact partners are left out,
    // which may be of the same surface.
    findSameFaces(parts, meetAny, isInside);
    for (size_t i = 0; i < parts.size(); ++i)
        opened[places[i]] = makeWithout(isInside[i], *parts[i].geometry);
    return opened;
}

std::vector<GeometryAutoPtr> openBodies(const std::vector<SideOfDomain>& sides) {
    std::vector<Part> parts;
    // Null instead of face sets: all faces of a side are compared.
    for (const SideOfDomain& side : sides)
        parts.push_back({side.faces, side.mesh, nullptr, side.body});
    Flags isInside;
    const ScratchList<Face> rest = findSameFaces(parts, meetOtherOfBody, isInside);
    // One unmatched face of a listed side starts the search for overlaps, which then takes in the
    // unmatched faces of all sides. If there is none, no tree is built, and unmatched faces of
    // other sides stay.
    if (std::ranges::any_of(rest, [&](const Face& face) { return sides[face.part].isListed; }))
        markCovered(parts, rest, meetOtherOfBody, isInside);
    std::vector<GeometryAutoPtr> opened(sides.size());
    parallelFor(sides.size(), 1, [&](size_t i, size_t) { opened[i] = makeWithout(isInside[i], *sides[i].faces); });
    return opened;
}

} // namespace yol
