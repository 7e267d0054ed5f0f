/*
 * Shows a file's results with the pieces of each body joined into one domain. The constructor
 * fills places_, which leads from the path of a piece to its body, and then builds the lists of
 * domains and boundaries with it. Later requests look there first: a domain that is no piece is
 * left to the file's results, while for a body the readers of nodes, elements and given values go
 * through its pieces and put what they find where the body's numbering has it. Joints are
 * translated by the same tables.
 */
#include "Corvane/src/sides/ResultsOfBodies.h"

#include "yol/DataHandling/SetNames.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>

namespace yol {

// The casts to references throw std::bad_cast if one of the four interfaces is missing, so canShow
// has to be asked before. The places hold plain pointers into the bodies and the shared pointers
// aren't kept: the caller must keep the bodies alive for as long as this object is used.
ResultsOfBodies::ResultsOfBodies(TROVDIImp& results, const std::vector<std::shared_ptr<WholeBody>>& bodies)
    : results_(results), rinds_(dynamic_cast<trovdi::DIRindSource&>(results)),
      gases_(dynamic_cast<trovdi::DIGasSource&>(results)), given_(dynamic_cast<trovdi::DIGivenSource&>(results)),
      untold_(dynamic_cast<trovdi::DIUntoldBoundaries&>(results)), domains_(results.getDomainInfoMap()) {
    for (const std::shared_ptr<WholeBody>& body : bodies)
        for (const WholeBody::Piece& piece : body->getPieces()) {
            places_[piece.domain] = {body.get(), &piece};
            if (piece.domain == body->getDomain())
                continue;
            // merge moves over only what the body doesn't have yet, and the rest goes with the
            // entry of the piece, so erasing has to come second. The piece that gives the body its
            // path is passed over above, or the body would lose its own entry.
            domains_.at(body->getDomain()).boundaries.merge(domains_.at(piece.domain).boundaries);
            domains_.erase(piece.domain);
        }
    for (const auto& [path, ofFile] : results.getBoundaryGeometryInfoMap(false)) {
        trovdi::DIBoundaryGeometryInfo& boundary = boundaryGeometries_[path];
        boundary.name = ofFile.name;
        for (const auto& [domain, faceSets] : ofFile.faceSets) {
            const std::string& own = findName(domain);
            if (boundary.domains.insert(own).second)
                boundary.faceSets.emplace_back(own, std::vector<int>());
            std::vector<int>& all =
                std::ranges::find(boundary.faceSets, own, [](const auto& e) { return e.first; })->second;
            // Several pieces can lead to one face set of the body, which is listed once: if set 2
            // of one piece and set 1 of another are both set 5 of the body, the second 5 is
            // dropped.
            for (const int faceSet : faceSets)
                if (const int here = findFaceSet(domain, faceSet); std::ranges::find(all, here) == all.end())
                    all.push_back(here);
        }
    }
}

bool ResultsOfBodies::canShow(TROVDIImp& results) {
    return dynamic_cast<trovdi::DIRindSource*>(&results) && dynamic_cast<trovdi::DIGasSource*>(&results) &&
           dynamic_cast<trovdi::DIGivenSource*>(&results) && dynamic_cast<trovdi::DIUntoldBoundaries*>(&results);
}

// A domain that is no piece gets a Place with two null pointers, so testing body is enough before
// piece is used.
ResultsOfBodies::Place ResultsOfBodies::find(const std::string& domain) const {
    const auto found = places_.find(domain);
    return found == places_.end() ? Place() : found->second;
}

const std::string& ResultsOfBodies::findName(const std::string& domain) const {
    const Place place = find(domain);
    return place.body ? place.body->getDomain() : domain;
}

// Face sets count from 1 but the list of the piece from 0, so a piece must not be asked for face
// set 0. Other domains keep their number.
int ResultsOfBodies::findFaceSet(const std::string& domain, int faceSet) const {
    const Place place = find(domain);
    return place.body ? place.piece->faceSets[size_t(faceSet) - 1] : faceSet;
}

std::vector<std::string> ResultsOfBodies::getDomainNames() const {
    std::vector<std::string> names = results_.getDomainNames();
    // Keeps the file's order, which the map doesn't have; the names that drop out are those of
    // pieces whose entries went into their body.
    std::erase_if(names, [&](const std::string& name) { return !domains_.contains(name); });
    return names;
}

trovdi::DIMeshSize ResultsOfBodies::getDomainMeshInfo(const std::string& domain) const {
    const WholeBody* const body = find(domain).body;
    if (!body)
        return results_.getDomainMeshInfo(domain);
    trovdi::DIMeshSize size{body->getMesh().getNumVertices(), int(body->getMesh().getNumElements()), {}};
    for (int set = 1; set <= int(body->getSizes().size()); ++set)
        size.elementSets.insert(set);
    return size;
}

trovdi::DIJoints ResultsOfBodies::getJoints() const {
    trovdi::DIJoints joints = results_.getJoints();
    const auto isWithin = [&](const std::string& domain, const std::string& other) {
        return find(domain).body && find(domain).body == find(other).body;
    };
    const auto follow = [&](std::string& domain, int& faceSet) {
        // The face set has to be translated before the name, since its number means something only
        // together with the file's own path.
        faceSet = findFaceSet(domain, faceSet);
        domain = findName(domain);
    };
    // Other joints within a body are now its inside. Periodic ones stay, as their two sides lie
    // apart even if both belong to the same body. This has to happen while the pairs still have
    // the file's names.
    std::erase_if(joints.pairs, [&](const trovdi::DIJoints::Pairs& pairs) {
        return !pairs.isPeriodic && isWithin(pairs.domain, pairs.otherDomain);
    });
    for (trovdi::DIJoints::Pairs& pairs : joints.pairs) {
        // Both places are looked up before any name changes: the body's path is also that of one
        // piece, so a later search would find that piece and its list of nodes, whichever piece
        // the pairs came from.
        const Place own = find(pairs.domain), other = find(pairs.otherDomain);
        for (auto& [node, otherNode] : pairs.vertices) {
            if (own.body)
                node = own.piece->nodes[size_t(node)];
            if (other.body)
                otherNode = other.piece->nodes[size_t(otherNode)];
        }
        follow(pairs.domain, pairs.faceSet);
        pairs.otherDomain = findName(pairs.otherDomain);
    }
    std::erase_if(joints.sides, [&](const auto& side) { return isWithin(side.domain, side.otherDomain); });
    for (trovdi::DIJoints::Side& side : joints.sides) {
        follow(side.domain, side.faceSet);
        side.otherDomain = findName(side.otherDomain);
    }
    // Asked after follow, so the number is one of the body's face sets. One without faces has
    // nothing left to show, and its entry is dropped from both lists.
    const auto isEmpty = [&](const std::pair<std::string, int>& side) {
        const WholeBody* const body = find(side.first).body;
        return body && body->getMesh().getDIFaceSetVec()[size_t(side.second) - 1].count == 0;
    };
    for (std::vector<std::pair<std::string, int>>* sides : {&joints.faceSets, &joints.walls}) {
        for (auto& [domain, faceSet] : *sides)
            follow(domain, faceSet);
        std::erase_if(*sides, isEmpty);
    }
    std::erase_if(joints.blocks, [&](const auto& block) { return find(block.first).body != nullptr; });
    std::erase_if(joints.unnamed, [&](const std::string& domain) { return find(domain).body != nullptr; });
    // A body made of solid pieces keeps the entry under its own path; those of its other pieces
    // have no domain here any more.
    std::erase_if(joints.solids, [&](const auto& solid) { return !domains_.contains(solid.first); });
    return joints;
}

namespace {

// Puts the values of a piece into the list of the whole, which has room for `size`. findPlace(i) tells where each lies.
// What is no number has been told of each piece.
template <class List, class F>
void put(const List& values, int components, size_t size, F findPlace, List& whole) {
    const auto count = size_t(components);
    // The first piece that has values makes room for the whole body. Places that no piece fills
    // stay undefined, and where pieces share a node the one put last counts.
    if (whole.empty())
        whole.assign(size * count, trovdi::undefined);
    parallelFor(values.size() / count, 1 << 16, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            std::transform(&values[i * count], &values[i * count] + count, &whole[findPlace(i) * count],
                           [](float value) { return std::isfinite(value) ? value : trovdi::undefined; });
    });
}

// The same for one at the nodes.
template <class List>
void putAtNodes(const List& values, int components, const WholeBody& body, const WholeBody::Piece& piece, List& whole) {
    put(
        values, components, body.getMesh().getVertices().size(), [&](size_t i) { return size_t(piece.nodes[i]); },
        whole);
}

} // namespace

std::optional<std::vector<float>> ResultsOfBodies::readVertexCoordinates(const std::string& domain) {
    const WholeBody* const body = find(domain).body;
    if (!body)
        return results_.readVertexCoordinates(domain);
    // Coordinates are all or nothing: one piece that can't be read, or that has other than three
    // numbers for each of its nodes, leaves the body without any.
    std::vector<float> whole;
    for (const WholeBody::Piece& piece : body->getPieces())
        if (const std::optional<std::vector<float>> read = results_.readVertexCoordinates(piece.domain);
            read && read->size() == 3 * piece.nodes.size())
            putAtNodes(*read, 3, *body, piece, whole);
        else
            return std::nullopt;
    return whole;
}

trovdi::DIFieldData ResultsOfBodies::readVertexVariable(const std::string& name, const std::string& domain,
                                                        int timestep) {
    const WholeBody* const body = find(domain).body;
    if (!body)
        return results_.readVertexVariable(name, domain, timestep);
    trovdi::DIFieldData whole;
    for (const WholeBody::Piece& piece : body->getPieces()) {
        const trovdi::DIFieldData read = results_.readVertexVariable(name, piece.domain, timestep);
        whole.components = read.components;
        // Unlike coordinates, a variable may be missing in some pieces: those are skipped, and
        // their nodes stay undefined unless another piece shares them.
        if (!read.undefined && read.values.size() == piece.nodes.size() * size_t(read.components))
            putAtNodes(read.values, read.components, *body, piece, whole.values);
    }
    // If no piece had fitting values the list is still empty, and the answer becomes a single
    // undefined value with the flag set.
    whole.undefined = whole.values.empty();
    if (whole.undefined)
        whole.values = {trovdi::undefined};
    return whole;
}

trovdi::DISetValues ResultsOfBodies::readElementVariable(const std::string& name, const std::string& domain,
                                                         int timestep) {
    const WholeBody* const body = find(domain).body;
    if (!body)
        return results_.readElementVariable(name, domain, timestep);
    trovdi::DISetValues whole;
    for (const WholeBody::Piece& piece : body->getPieces()) {
        const trovdi::DISetValues read = results_.readElementVariable(name, piece.domain, timestep);
        whole.components = read.components;
        // Each set of a piece fills a run within a set of the body: with begin at 1000, its
        // element 3 goes to place 1003. A set that is missing or has the wrong number of values is
        // passed over.
        for (const WholeBody::Elements& set : piece.elements)
            if (const auto values = read.sets.find(elementSetName(set.setNumber));
                values != read.sets.end() && values->second.size() == set.count * size_t(read.components))
                put(
                    values->second, read.components, body->getSizes()[set.set], [&](size_t i) { return set.begin + i; },
                    whole.sets[elementSetName(int(set.set))]);
    }
    return whole;
}

trovdi::DIRindValues ResultsOfBodies::readRind(const std::string& variable, const std::string& domain,
                                               const std::set<std::string>& neighbours) const {
    std::set<std::string> inFile = neighbours;
    // The caller names neighbours by body, but the file knows pieces. If pieces A and B form body
    // A, a request for neighbour A asks the file for A and B.
    for (const auto& [path, place] : places_)
        if (neighbours.contains(place.body->getDomain()))
            inFile.insert(path);
    return find(domain).body ? trovdi::DIRindValues() : rinds_.readRind(variable, domain, inFile);
}

// One number for all pieces, or one for each place in them.
trovdi::DIGivenValues ResultsOfBodies::readGiven(const std::string& variable, const std::string& domain,
                                                 int faceSet) const {
    const WholeBody* const body = find(domain).body;
    if (!body)
        return given_.readGiven(variable, domain, faceSet);
    trovdi::DIGivenValues whole;
    for (const WholeBody::Piece& piece : body->getPieces())
        for (size_t i = 0; i < piece.faceSets.size(); ++i) {
            // Goes the opposite way to findFaceSet: looks for all face sets of the piece that
            // became the wanted one, and i + 1 is then the number to ask the file for.
            if (piece.faceSets[i] != faceSet)
                continue;
            trovdi::DIGivenValues own = given_.readGiven(variable, piece.domain, int(i) + 1);
            for (std::vector<int>& place : own.places)
                for (int& node : place)
                    node = piece.nodes[size_t(node)];
            if (whole.values.empty()) {
                whole = std::move(own);
                continue;
            }
            // A piece without values adds nothing, nor does one that repeats the same number: 300
            // and 300 remain a single 300.
            if (own.values.empty() || (own.places.empty() && own.values == whole.values))
                continue;
            // 300 for one piece and 310 for another, with no places, can't be told as one answer,
            // and neither can a single number beside a list by place. So nothing is given at all.
            if (own.places.empty() || whole.places.empty())
                return {};
            std::ranges::copy(own.values, std::back_inserter(whole.values));
            std::ranges::move(own.places, std::back_inserter(whole.places));
        }
    return whole;
}

} // namespace yol
