/*
 * Puts surfaces together part by part, appending vertices, lines and faces and shifting vertex
 * numbers by those already there. What ties a part to its domain can't be joined at once, so
 * addPart only collects it: interpolants by rank, value owners, line normals and values on faces.
 * finish turns these into interpolants of the whole group and empties most of the lists, so it
 * runs once, after the last part. Faces are grouped by set name and not by part, which is why runs
 * of faces are recorded to lead back to the parts.
 */
#include "SurfaceGroupGeometry.h"

#include "DerivedGeometry.h"
#include "ElementsInCut.h"
#include "FacesOfParts.h"
#include "LineNormals.h"

namespace yol {
namespace {

// All parts are regions, or all are cuts, of the same domain: their interpolants join end to end.
template <class T, class Push>
std::unique_ptr<Interpolant> joinEqual(const std::vector<std::unique_ptr<Interpolant>>& parts, Push push) {
    std::unique_ptr<T> joined;
    for (const auto& interpolant : parts) {
        const auto* part = dynamic_cast<const T*>(interpolant.get());
        // A part without an interpolant fails the cast too, so one such part makes the whole
        // attempt return null. Entries are copied without an offset, which needs equal domains.
        if (!part || (joined && joined->getDomains() != part->getDomains()))
            return nullptr;
        if (!joined)
            joined = std::make_unique<T>(part->getDomains().front());
        for (size_t i = 0; i < part->size(); ++i)
            push(*joined, *part, i);
    }
    return joined;
}

} // namespace

void SurfaceGroupGeometry::addPart(const Geometry& part) {
    partNames_.push_back(part.getName());
    // Pushes one entry to firstFaces_ for each part, with values or without, so that the list can
    // be indexed by part.
    addFaceValues(part);
    const int first = getNumVertices();
    size_t firstFace = 0;
    for (const Triplet& vertex : part.getVertices())
        getVertices().push_back(vertex);
    const TripletYOLVector& lineNormals = getLineNormals(part);
    for (size_t i = 0; i < part.getLines().size() / 2; ++i)
        lineNormals_.push_back(getLineNormal(lineNormals, i));
    for (const int vertex : part.getLines())
        getLines().push_back(first + vertex);
    for (const std::string& name : part.getFaceSetNames()) {
        const ShapeSet& from = *part.getFaceSet(name);
        ShapeSet* to = getFaceSet(name);
        if (!to)
            to = addFaceSet(name, from.getType(), 0);
        // The run begins at the face's number within its part, counted through the part's sets,
        // not at its place in the group.
        facesOfSets_[name].push_back({partNames_.size() - 1, firstFace, from.size()});
        firstFace += from.size();
        const size_t begin = to->size();
        to->resize(begin + from.size());
        for (size_t i = 0; i < from.size(); ++i) {
            const std::span<const int> nodes = from.getVertices(i);
            WritableShape face = (*to)[begin + i];
            face.setNumVertices(static_cast<int>(nodes.size()));
            for (size_t k = 0; k < nodes.size(); ++k)
                face.setVertex(static_cast<int>(k), first + nodes[k]);
        }
    }
    ends_.push_back(getVertices().size());
    const std::vector<Interpolant*> ways = part.getInterpolants();
    ways_.resize(std::max(ways_.size(), ways.size()));
    for (size_t i = 0; i < ways.size(); ++i) {
        // Earlier parts that had fewer interpolants get null here, so that the position in the
        // list stays the number of the part.
        ways_[i].resize(ends_.size());
        ways_[i].back() = ways[i]->clone();
    }
    // Owners may start at a later part. The vertices before it are then entered without one, to
    // keep the count in step.
    if (!owners_ && (owners_ = ValueOwners::startFrom(part)))
        owners_->addOwnerless(static_cast<size_t>(first));
    if (owners_)
        owners_->addAll(part);
    setHasFaceData(hasFaceData() || part.hasFaceData());
}

void SurfaceGroupGeometry::addFaceValues(const Geometry& part) {
    const std::vector<Interpolant*> toFaces = part.getFaceInterpolants();
    // Values count only if there is one for each face and they come from the same domain as those
    // taken before.
    const bool hasValues = !toFaces.empty() && toFaces.front()->size() == static_cast<size_t>(part.getNumFaces()) &&
                           (faceValues_.empty() || faceValues_.front()->getDomains() == toFaces.front()->getDomains());
    // With parts of 10 faces, of 4 without values and of 5, the entries are 0, -1 and 10.
    firstFaces_.push_back(hasValues ? numFacesWithValues_ : -1);
    if (hasValues) {
        faceValues_.push_back(toFaces.front()->clone());
        numFacesWithValues_ += part.getNumFaces();
    }
}

size_t SurfaceGroupGeometry::getPartOf(int vertex) const {
    // Ends are exclusive: with ends 4 and 9, vertex 3 is in part 0 and vertex 4 in part 1. A part
    // without vertices is skipped, as its end equals the one before.
    return static_cast<size_t>(std::ranges::upper_bound(ends_, static_cast<size_t>(vertex)) - ends_.begin());
}

std::vector<SurfaceGroupGeometry::FaceRun> SurfaceGroupGeometry::getFaceRuns() const {
    std::vector<FaceRun> runs;
    for (const std::string& name : getFaceSetNames())
        runs.insert(runs.end(), facesOfSets_.at(name).begin(), facesOfSets_.at(name).end());
    return runs;
}

std::unique_ptr<Interpolant> SurfaceGroupGeometry::join(const WaysOfParts& ways) const {
    if (auto nodes = joinEqual<VertexInterpolant>(
            ways, [](auto& to, const auto& from, size_t i) { to.pushVertex(from.getInternalData(i)); }))
        return nodes;
    if (auto edges = joinEqual<EdgeInterpolant>(ways, [](auto& to, const auto& from, size_t i) {
            const EdgeInterpolant::Entry& e = from.getInternalData(i);
            to.pushVertex(e.first, e.second, e.share);
        }))
        return edges;
    // For parts of different kinds, or where one has none. Vertices without a way still get an
    // empty entry, else the entries after them would belong to the wrong vertices.
    auto mixed = std::make_unique<HybridInterpolant>();
    size_t vertex = 0;
    for (size_t part = 0; part < ends_.size(); ++part)
        for (size_t i = 0; vertex < ends_[part]; ++i, ++vertex) {
            HybridInterpolantData data;
            std::string domain;
            if (part < ways.size() && ways[part])
                ways[part]->getInternalData(i, data, domain);
            mixed->pushVertex(data, domain);
        }
    return mixed;
}

void SurfaceGroupGeometry::finish() {
    // Even when no part has an interpolant, the group gets one, with empty entries.
    ways_.resize(std::max(ways_.size(), size_t(1)));
    int rank = 1;
    for (WaysOfParts& ways : ways_) {
        ways.resize(ends_.size());
        std::unique_ptr<Interpolant> joined = join(ways);
        // The parts' first interpolants get rank 1, their second 0, then -1 and so on.
        joined->setQualityRank(rank--);
        addInterpolant(std::move(joined));
    }
    ways_.clear();
    setValueOwners(std::move(owners_));
    if (getNumFaces() == 0 && !std::ranges::all_of(lineNormals_, &Triplet::isUndefined))
        setLineNormals(*this, std::move(lineNormals_));
    if (!faceValues_.empty()) {
        std::vector<int> origins;
        // For each face of the group, its position in the joined face values: a run from face 3 of
        // a part whose values begin at 10 starts with 13.
        for (const FaceRun& run : getFaceRuns())
            for (size_t i = run.begin; i < run.begin + run.count; ++i)
                origins.push_back(firstFaces_[run.part] < 0 ? -1 : firstFaces_[run.part] + static_cast<int>(i));
        const auto isOfSampled = [](const std::unique_ptr<Interpolant>& toFaces) {
            const auto* elements = dynamic_cast<const ElementsInCut*>(toFaces.get());
            return elements && elements->isOfSampled();
        };
        // One look-up over the whole group can replace the parts' own only if each face has values
        // and all come from sampled cuts.
        if (std::ranges::all_of(faceValues_, isOfSampled) && std::ranges::count(origins, -1) == 0)
            addInterpolant(dynamic_cast<const ElementsInCut&>(*faceValues_.front()).lookUpAgain(*this));
        else
            addInterpolant(std::make_unique<FacesOfParts>(std::move(faceValues_), std::move(origins)));
    }
    clearCache();
}

// Values are placed by counting vertices, so the parts must be those given to addPart, in the same
// order. Only scalars are carried, and the timestep is that of the last part that has the
// variable.
void SurfaceGroupGeometry::carryOwnVariables(const std::vector<const Geometry*>& parts) {
    std::map<std::string, std::vector<float>> values;
    std::map<std::string, int> timesteps;
    size_t first = 0;
    for (const Geometry* part : parts) {
        for (const Variable* variable : getOwnVariables(*part))
            if (const auto* scalar = dynamic_cast<const ScalarVariable*>(variable)) {
                timesteps[variable->getName()] = variable->getTimestep();
                std::vector<float>& list = values[variable->getName()];
                // Fills the gap left by parts without this variable: with parts of 4, 3 and 5
                // vertices and none in the second, the list grows from 4 to 7 before the third
                // adds its 5.
                list.resize(first, UNDEFINED);
                const FloatYOLVector& own = scalar->getFloatValues();
                for (size_t i = 0; i < part->getVertices().size(); ++i)
                    list.push_back(own[i]);
            }
        first += part->getVertices().size();
    }
    for (auto& [name, list] : values) {
        // The last parts may lack the variable too; the list must still reach the group's last
        // vertex.
        list.resize(first, UNDEFINED);
        auto variable = std::make_unique<ScalarVariable>(std::move(list), VarType::Local);
        variable->setName(name);
        variable->setTimestep(timesteps[name]);
        addVariable(std::move(variable), VarLocation::Vertex);
    }
}

} // namespace yol
