#include "Corvane/src/turbo/BlockJoints.h"

#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/turbo/CTransformImp_XYZ2ART.h"
#include "yol/DataHandling/FaceKey.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Utilities/parallelFor.h"

#include <map>
#include <numeric>
#include <unordered_map>

namespace yol {

namespace {

// What the results say of a face. Walls at metal may be named as joints only, or not at all.
enum class Kind : uint8_t { unknown, wall, inlet, outlet, inletOrOutlet, sideOfSector };

bool isOpen(Kind kind) {
    return kind >= Kind::inlet;
}

// An outer face with a side or more at which blocks touch. Their common nodes have numbers for all of them.
struct Face {
    uint32_t mesh;
    Kind kind;
    bool isRound; // as hub, shroud, inlet and outlet are: it doesn't face round the axis
    TripletD centre;
    TripletD area;                // along the axis, outwards from it and round it
    std::vector<int64_t> corners; // the common numbers; -1 where it has none
};

struct Side {
    std::pair<int64_t, int64_t> ends; // the lower one first
    uint32_t face;
    TripletD middle, along; // from end to end
};

// Through these the flow can pass a block.
struct Ways {
    double inlets = 0, outlets = 0, others = 0; // areas
    TripletD sumOfOthers;                       // of their vectors

    void add(const Face& face, double sign = 1) {
        const double area = sign * face.area.length();
        if (face.kind == Kind::inlet || face.kind == Kind::inletOrOutlet)
            inlets += area;
        if (face.kind == Kind::outlet || face.kind == Kind::inletOrOutlet)
            outlets += area;
        if (face.kind == Kind::unknown || face.kind == Kind::sideOfSector) {
            others += area;
            sumOfOthers += face.area * sign;
        }
    }
    void add(const Ways& more) {
        inlets += more.inlets;
        outlets += more.outlets;
        others += more.others;
        sumOfOthers += more.sumOfOthers;
    }
};

using KindOfSet = std::pair<int, Kind>; // by the number of a face set

std::map<std::string, std::vector<KindOfSet>> findKindsOfSets(TROVDIImp& results) {
    static const std::map<std::string, Kind> kinds = {
        {"WALL", Kind::wall},          {"INLET", Kind::inlet},           {"OUTLET", Kind::outlet},
        {"OPEN", Kind::inletOrOutlet}, {"SYMMETRY", Kind::sideOfSector}, {"PERIODIC", Kind::sideOfSector}};
    std::map<std::string, std::vector<KindOfSet>> ofDomains;
    const auto& boundaries = results.getBoundaryInfoMap();
    for (const auto& [path, parts] : results.getBoundaryGeometryInfoMap(false)) {
        const auto boundary = boundaries.find(path);
        const auto kind = boundary == boundaries.end() || boundary->second.isUnknown
                              ? kinds.end()
                              : kinds.find(boundary->second.type);
        if (kind == kinds.end())
            continue;
        for (const auto& [domain, faceSets] : parts.faceSets)
            for (const int number : faceSets)
                ofDomains[domain].emplace_back(number, kind->second);
    }
    return ofDomains;
}

using KindOfFace = std::unordered_map<uint64_t, Kind>;

KindOfFace findKinds(const DomainGeometry& mesh, const std::vector<KindOfSet>& faceSets) {
    KindOfFace found;
    for (const auto& [number, kind] : faceSets)
        forFaces(mesh, {number},
                 [&](const auto&, std::vector<int>& nodes) { found.emplace(makeFaceKey(nodes), kind); });
    return found;
}

// Blocks that are one flow path for certain. Others open into them flush with an edge.
class Parts {
  public:
    Parts(const std::vector<Ways>& waysOfMeshes, const BlockJoints::Pairs& cuts)
        : numbers_(waysOfMeshes.size()), parts_(waysOfMeshes.size()) {
        std::iota(numbers_.begin(), numbers_.end(), 0);
        for (const auto& [one, other] : cuts)
            if (numbers_[one] != numbers_[other])
                std::ranges::replace(numbers_, size_t(numbers_[one]), size_t(numbers_[other]));
        for (size_t mesh = 0; mesh < waysOfMeshes.size(); ++mesh)
            parts_[numbers_[mesh]].ways.add(waysOfMeshes[mesh]);
    }
    void join(const Face& face, const Face& partner) {
        const size_t one = numbers_[face.mesh], other = numbers_[partner.mesh];
        if (one == other)
            return;
        parts_[one].ways.add(face);
        parts_[one].neighbours.insert(other);
        parts_[other].ways.add(partner);
        parts_[other].neighbours.insert(one);
    }
    // Does one of them lie beside the flow that passes the other?
    bool isBranch(const std::pair<size_t, size_t>& meshes) const {
        const Part &one = parts_[numbers_[meshes.first]], &other = parts_[numbers_[meshes.second]];
        return one.isBranchOf(other.ways) || other.isBranchOf(one.ways);
    }

  private:
    struct Part {
        Ways ways;
        std::set<size_t> neighbours;

        // It may have a small inlet of its own, or a small outlet. Its joints face one side: the gap over a blade has
        // them all round.
        bool isBranchOf(const Ways& flow) const {
            constexpr double small = 0.1, oneSide = 0.9;
            return neighbours.size() == 1 && ways.sumOfOthers.length() > oneSide * ways.others &&
                   (ways.inlets <= 0 || ways.outlets <= 0) && flow.inlets + flow.outlets > 0 &&
                   ways.inlets <= small * flow.inlets && ways.outlets <= small * flow.outlets;
        }
    };

    std::vector<size_t> numbers_; // of the part of each mesh
    std::vector<Part> parts_;
};

class Surfaces {
  public:
    Surfaces(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results, const CTransformImp_XYZ2ART& axis)
        : axis_(axis), nodes_(SharedNodes::find(meshes, results, "", SharedNodes::Common::places)) {
        std::vector<std::vector<Face>> faces(meshes.size());
        std::vector<std::vector<Side>> sides(meshes.size());
        ways_.resize(meshes.size());
        std::map<std::string, std::vector<KindOfSet>> kinds = findKindsOfSets(results);
        for (const DomainGeometry* mesh : meshes)
            kinds[mesh->getName()]; // before many threads ask
        parallelFor(meshes.size(), 1, [&](size_t mesh, size_t) {
            if (!nodes_->getVertices(mesh).empty())
                addFaces(uint32_t(mesh), *meshes[mesh], findKinds(*meshes[mesh], kinds.at(meshes[mesh]->getName())),
                         faces[mesh], sides[mesh]);
        });
        for (size_t mesh = 0; mesh < meshes.size(); ++mesh) {
            for (Side& side : sides[mesh])
                side.face += uint32_t(faces_.size());
            sides_.insert(sides_.end(), sides[mesh].begin(), sides[mesh].end());
            std::ranges::move(faces[mesh], std::back_inserter(faces_));
        }
        std::ranges::sort(sides_, {}, [](const Side& side) { return std::tie(side.ends, side.face); });
        matchFaces();
        followJoints();
    }

    BlockJoints findJoints() {
        BlockJoints joints;
        std::vector<uint32_t> joined; // a face of each two
        std::set<std::pair<size_t, size_t>> matched;
        for (uint32_t face = 0; face < faces_.size(); ++face)
            if (isJoint(face) && faces_[face].mesh < faces_[partners_[face]].mesh) {
                joined.push_back(face);
                matched.insert(pairAt(face));
                if (!liesInWall(findPatch(face)))
                    joints.cuts.insert(pairAt(face));
            }
        for (uint32_t face = 0; face < faces_.size(); ++face)
            if (!isJoint(face) && faces_[face].kind != Kind::wall)
                for (const uint32_t mesh : findMeshesBehind(faces_[face]))
                    if (const std::pair<size_t, size_t> pair = std::minmax(mesh, faces_[face].mesh);
                        !matched.contains(pair))
                        joints.cuts.insert(pair);
        Parts parts(ways_, joints.cuts);
        for (const uint32_t face : joined)
            if (const uint32_t patch = findPatch(face); liesInWall(patch) && isCut(patch))
                parts.join(faces_[face], faces_[partners_[face]]);
        std::set<uint32_t> openings; // patches
        for (const uint32_t face : joined) {
            const uint32_t patch = findPatch(face);
            const bool isOpening = liesInWall(patch) && (!isCut(patch) || parts.isBranch(pairAt(face)));
            (isOpening ? joints.openings : joints.cuts).insert(pairAt(face));
            if (isOpening && openings.insert(patch).second)
                joints.endsOfOpenings.push_back(rims_.at(patch).inWall.ends);
        }
        std::erase_if(joints.openings, [&](const auto& pair) { return joints.cuts.contains(pair); });
        return joints;
    }

  private:
    // Sides of a patch of joints, as the meridional plane shows them.
    struct Part {
        double length = 0;
        BlockJoints::Ends ends; // the points farthest from each other

        void add(const Part& more) {
            if (length == 0)
                ends = more.ends;
            for (const MeridionalPoint& point : more.ends)
                for (const size_t end : {0, 1})
                    if ((point - ends[1 - end]).length() > (ends[1] - ends[0]).length())
                        ends[end] = point;
            length += more.length;
        }
    };
    struct Rim {
        Part inWall;   // where the patch lies flush in a wall
        Part crossing; // where a wall, an inlet, an outlet or another joint runs on behind it
    };

    void addFaces(uint32_t mesh, const DomainGeometry& geometry, const KindOfFace& kinds, std::vector<Face>& faces,
                  std::vector<Side>& sides) {
        constexpr double round = 0.2; // of a normal's part round the axis: facets and fillets have some
        const TripletYOLVector& vertices = geometry.getVertices();
        std::vector<int> nodes;
        Face face{mesh, Kind::unknown, false, {}, {}, {}};
        for (const auto& [element, number] : geometry.getOuterSides()) {
            nodes.clear();
            face.corners.clear();
            face.centre = {};
            for (const LocalNode node : element.getFace(number)) {
                nodes.push_back(element.getVertex(node));
                face.corners.push_back(nodes_->findGroup({mesh, uint32_t(nodes.back())}));
                face.centre += TripletD(vertices[nodes.back()]);
            }
            const size_t count = nodes.size();
            face.centre = face.centre * (1.0 / double(count));
            const size_t before = sides.size();
            for (size_t i = 0; i < count; ++i) {
                const size_t next = (i + 1) % count;
                if (face.corners[i] < 0 || face.corners[next] < 0 || face.corners[i] == face.corners[next])
                    continue;
                const TripletD from(vertices[nodes[i]]), to(vertices[nodes[next]]);
                sides.push_back({std::minmax({face.corners[i], face.corners[next]}), uint32_t(faces.size()),
                                 (from + to) * 0.5, to - from});
            }
            const auto kind = kinds.find(makeFaceKey(nodes));
            face.kind = kind == kinds.end() ? Kind::unknown : kind->second;
            if (sides.size() == before && face.kind == Kind::wall)
                continue;
            const TripletD area(element.getAreaVectorForFace(number, vertices));
            const Triplet centre(face.centre);
            face.area = {area.dot(TripletD(axis_.getAxisUnitVector())),
                         area.dot(TripletD(axis_.getRadialDirection(centre))),
                         area.dot(TripletD(axis_.getThetaDirection(centre)))};
            face.isRound = std::abs(face.area.z()) < round * area.length();
            ways_[mesh].add(face);
            if (sides.size() == before)
                continue;
            faces.push_back(face);
        }
    }

    std::pair<size_t, size_t> pairAt(uint32_t face) const { return {faces_[face].mesh, faces_[partners_[face]].mesh}; }

    // Gives each face that of another block in its place, else itself.
    void matchFaces() {
        partners_.resize(faces_.size());
        std::iota(partners_.begin(), partners_.end(), 0);
        patches_ = partners_;
        std::unordered_map<uint64_t, uint32_t> waiting;
        for (uint32_t face = 0; face < faces_.size(); ++face) {
            if (faces_[face].kind == Kind::wall ||
                std::ranges::find(faces_[face].corners, -1) != faces_[face].corners.end())
                continue;
            const auto [other, isFirst] = waiting.emplace(makeFaceKey(faces_[face].corners), face);
            if (isFirst)
                continue;
            partners_[face] = other->second;
            partners_[other->second] = face;
            unite(face, other->second);
            for (const uint32_t joint : {face, other->second})
                ways_[faces_[joint].mesh].add(faces_[joint], -1);
            waiting.erase(other);
        }
    }
    bool isJoint(uint32_t face) const { return partners_[face] != face; }

    uint32_t findPatch(uint32_t face) {
        while (patches_[face] != face)
            face = patches_[face] = patches_[patches_[face]];
        return face;
    }
    void unite(uint32_t face, uint32_t other) { patches_[findPatch(face)] = findPatch(other); }

    // Of the surfaces that meet at a side, those two are one that bend least there.
    void followJoints() {
        struct AtRim {
            uint32_t face;
            Part Rim::*kind;
            Part part;
        };
        std::vector<AtRim> found;
        std::vector<std::pair<uint32_t, TripletD>> sheets; // a face of each, with the way into it
        for (size_t begin = 0, end = 0; begin < sides_.size(); begin = end) {
            sheets.clear();
            bool hasJoint = false;
            for (; end < sides_.size() && sides_[end].ends == sides_[begin].ends; ++end) {
                const uint32_t face = sides_[end].face;
                if (isJoint(face) && partners_[face] < face)
                    continue;
                const TripletD& along = sides_[end].along;
                const TripletD way = faces_[face].centre - sides_[end].middle;
                const TripletD inwards = way - along * (way.dot(along) / along.dot(along));
                sheets.emplace_back(face, inwards * (1 / std::max(inwards.length(), DBL_MIN)));
                hasJoint |= isJoint(face);
            }
            if (!hasJoint)
                continue;
            const TripletD &middle = sides_[begin].middle, &along = sides_[begin].along;
            const Part part{
                along.length(),
                {axis_.toMeridional(Triplet(middle - along * 0.5)), axis_.toMeridional(Triplet(middle + along * 0.5))}};
            if (sheets.size() == 2 && isJoint(sheets[0].first) && isJoint(sheets[1].first))
                unite(sheets[0].first, sheets[1].first);
            if (sheets.size() < 3) // the faces on both sides don't match
                continue;
            constexpr double flat = -0.7; // the cosine between the ways into both
            bool isCrossed = false;       // by what the other sheets end at
            for (double least = 1; sheets.size() > 1; least = flat) {
                const auto [one, other, cosine] = findFlattest(sheets);
                if (cosine > least)
                    break;
                const uint32_t a = sheets[one].first, b = sheets[other].first;
                if (isJoint(a) && isJoint(b))
                    unite(a, b);
                else if (isJoint(a) ? !isOpen(faces_[b].kind) : isJoint(b) && !isOpen(faces_[a].kind))
                    found.push_back({isJoint(a) ? a : b, &Rim::inWall, part});
                if (faces_[a].isRound && faces_[b].isRound && isJoint(a) == isJoint(b) &&
                    (isOpen(faces_[a].kind) ? isOpen(faces_[b].kind) : faces_[a].kind == faces_[b].kind))
                    isCrossed = true;
                sheets.erase(sheets.begin() + ptrdiff_t(other));
                sheets.erase(sheets.begin() + ptrdiff_t(one));
            }
            for (const auto& [face, way] : sheets)
                if (isCrossed && isJoint(face))
                    found.push_back({face, &Rim::crossing, part});
        }
        for (const auto& [face, kind, part] : found)
            (rims_[findPatch(face)].*kind).add(part);
    }

    struct Bend {
        size_t one, other; // the lower one first
        double cosine;
    };
    static Bend findFlattest(const std::vector<std::pair<uint32_t, TripletD>>& sheets) {
        Bend flattest{0, 1, DBL_MAX};
        for (size_t i = 0; i < sheets.size(); ++i)
            for (size_t k = i + 1; k < sheets.size(); ++k)
                if (const double cosine = sheets[i].second.dot(sheets[k].second); cosine < flattest.cosine)
                    flattest = {i, k, cosine};
        return flattest;
    }

    bool liesInWall(uint32_t patch) const {
        const auto found = rims_.find(patch);
        return found != rims_.end() && found->second.inWall.length > 0;
    }

    // Of a patch that lies in a wall. A block above a blade has its tip for a floor: there the joint does so, too, but
    // not all round. And a plane between two rows may go on through the gap in their hub.
    bool isCut(uint32_t patch) const {
        constexpr double least = 0.1;
        const auto& [inWall, crossing] = rims_.at(patch);
        return crossing.length >= least * (crossing.length + inWall.length);
    }

    // Of several faces in place of this one only the corners are common.
    std::vector<uint32_t> findMeshesBehind(const Face& face) const {
        std::vector<uint32_t> behind;
        for (size_t i = 0; i < face.corners.size(); ++i) {
            if (face.corners[i] < 0)
                return {};
            std::vector<uint32_t> meshes;
            for (const auto& [mesh, node] : (*nodes_)[size_t(face.corners[i])])
                if (mesh != face.mesh && (i == 0 || std::ranges::find(behind, mesh) != behind.end()))
                    meshes.push_back(mesh);
            behind = std::move(meshes);
        }
        return behind;
    }

    const CTransformImp_XYZ2ART& axis_;
    std::shared_ptr<const SharedNodes> nodes_;
    std::vector<Face> faces_;
    std::vector<Ways> ways_; // of each mesh, but for joints
    std::vector<Side> sides_;
    std::vector<uint32_t> partners_;
    std::vector<uint32_t> patches_; // faces that are one surface lead to the same one
    std::unordered_map<uint32_t, Rim> rims_;
};

} // namespace

BlockJoints BlockJoints::find(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results,
                              const CTransformImp_XYZ2ART& axis) {
    return Surfaces(meshes, results, axis).findJoints();
}

} // namespace yol
