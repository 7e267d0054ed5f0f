/*
 * Numbers the mesh cells along open outer faces and those in rows behind them, and links them
 * through their faces to what lies beyond: a cell, a contact, a periodic side, a mirror image or a
 * solid. The constructor lets a Builder fill the shared vectors, from which the find steps then
 * derive more. A cell gets its number when first asked for, so the order of calls shapes the
 * result: cells with open faces come first, then row after row, then those reached through solids.
 * Searches run in parallel, numbering in sequence.
 */
#include "Corvane/src/gradients/SideCells.h"

#include "Corvane/src/gradients/SolidsBehind.h"
#include "Corvane/src/sides/CentresNearSides.h"
#include "Corvane/src/sides/ElementRows.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace yol {

// Finds the cells from the open faces inwards, row by row.
class SideCells::Builder {
  public:
    // Reads the domains and the periodic nodes of `made`, which must be set by then; the latter is
    // dereferenced, so it can't be null even without periodic sides. `behind_` is built from
    // `faces_` and so has to be declared after it. It gets the open faces while there are none
    // yet, and is asked about them once they are filled in.
    Builder(SideCells& made, const JointFaces& contacts, const JointFaces& solids)
        : made_(made), contacts_(contacts), faces_(made.domains, contacts, solids, *made.periodic),
          behind_(faces_, made.opens, solids), meshes_(made.domains.size()) {
        for (const Domain& domain : made.domains)
            centres_.push_back(domain.mesh ? &CentresNearSides::of(*domain.mesh) : nullptr);
    }

    // Open faces keep the order of `faces_.getAll()`, so that one index serves for both and for
    // `facing`. Numbering their cells here, before any others, is what puts these at the front of
    // `cells`.
    void addOpenFaces() {
        std::vector<std::vector<int>> faceSets(meshes_.size());
        for (uint32_t m = 0; m < meshes_.size(); ++m)
            if (!faces_.of(m).empty()) {
                meshes_[m] = findSurroundings(m);
                faceSets[m] = faces_.outerOf(m).findFaceSets(*made_.domains[m].mesh);
            }
        const std::vector<uint32_t> facing = faces_.findFacing();
        for (const OpenFaces::Face& face : faces_.getAll()) {
            const auto size = float(made_.domains[face.mesh].shape.sizeAt(TripletD(face.middle)));
            made_.opens.push_back({numberOf(face.mesh, faces_.placeOf(face).element),
                                   face.number,
                                   facing[made_.opens.size()],
                                   faceSets[face.mesh][face.number],
                                   face.isBesideEdge,
                                   face.area * size,
                                   {},
                                   size});
        }
        // Cells are numbered as their first open face turns up, so the first face of cell k is met
        // just when `firstOpens` has k entries. With faces of the cells 0, 0, 1 the starts become
        // 0, 2 and, with the end added below, 3. The faces of a cell must follow each other, or
        // its range would take in those of others.
        made_.atSides = made_.cells.size();
        for (uint32_t i = 0; i < made_.opens.size(); ++i)
            if (made_.opens[i].cell == made_.firstOpens.size())
                made_.firstOpens.push_back(i);
        made_.firstOpens.push_back(uint32_t(made_.opens.size()));
        parallelFor(made_.opens.size(), 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                made_.opens[i].toMiddle = faces_.findWayTo(faces_.getAll()[i]);
        });
        for (const OpenFaces::Face& face : faces_.getClosed())
            made_.closed.push_back(face.area);
        made_.singles = faces_.getSingleCells();
        made_.corners = faces_.findCorners();
    }

    // The cells from `first` to `last` are one row. Linking them numbers the cells not met before,
    // which land behind `last` and so make up the next row. In a column of hexahedra the rows 0, 1
    // and 2 get links, the last of these numbers cell 3, and that one stays without.
    void addLinks() {
        size_t first = 0;
        for (int row = 0; row < rowsOfSplit; ++row) {
            const size_t last = made_.cells.size();
            std::vector<std::vector<Neighbour>> found(last - first);
            // Each task writes to its own cell and its own list. `cells` mustn't grow meanwhile,
            // as findNeighbours() holds a reference into it; hence the numbers are given in the
            // loop below.
            parallelFor(found.size(), 256, [&](size_t begin, size_t end) {
                for (size_t i = begin; i < end; ++i)
                    if (row < rows || isSplitInSolid(made_.cells[first + i]))
                        found[i] = findNeighbours(first + i);
            });
            for (size_t i = 0; i < found.size(); ++i) {
                // Set also for cells without links, as their start is the end of the cell before.
                made_.cells[first + i].links = uint32_t(made_.links.size());
                for (const Neighbour& neighbour : found[i]) {
                    made_.links.push_back(number(neighbour));
                    made_.isAslant |= made_.links.back().runsAslant();
                }
            }
            first = last;
        }
        // Cells numbered in the last row or later were never searched around: they have no links
        // and their volume stays 0.
        made_.balanced = first;
        addLinksIntoSolids();
        // linksOf() reads the start of the following cell too, so one more has to end the list.
        // All cells from `first` on start at the end of `links`, which gives them empty ranges.
        made_.cells.push_back({none, none});
        for (size_t i = first; i < made_.cells.size(); ++i)
            made_.cells[i].links = uint32_t(made_.links.size());
    }

  private:
    using Neighbour = SolidsBehind::Neighbour;
    static constexpr int rows = 3;        // from a side inwards: two that tell how much is made
    static constexpr int rowsOfSplit = 9; // in solids: of prisms and tetrahedra several reach as far
    struct Surroundings {
        ElementsAround around;
        std::vector<uint32_t> numbers; // of the cells, by element
    };

    bool isSplitInSolid(const Cell& cell) const {
        return made_.domains[cell.mesh].isSolid &&
               faces_.elementsOf(cell.mesh)[cell.element].getType() != ShapeType::Hexahedron;
    }

    Link number(const Neighbour& neighbour) {
        Link link = neighbour.link;
        link.cell = numberOf(neighbour.mesh, neighbour.element);
        return link;
    }

    // What findAround() gathers on one cell, without numbers, so that it can run in parallel.
    struct Surrounding {
        std::vector<Neighbour> cells{};
        std::vector<Triplet> outer{}; // the areas of the faces on the outside
        bool isComplete = true;       // whether each face has a neighbour, or lies there
    };

    // Sets the cell's volume when all that surrounds it is known.
    std::vector<Neighbour> findNeighbours(size_t number) {
        Cell& cell = made_.cells[number];
        const DomainGeometry& mesh = *made_.domains[cell.mesh].mesh;
        const Shape element = faces_.elementsOf(cell.mesh)[cell.element];
        auto [found, outer, isComplete] = findAround(cell);
        // An outer face with an opposite one is the end of a slice and needn't be open; each other
        // one must be. A cell in a single layer with one open face has 3 outer faces, 2 of them on
        // the slice, and 3 - 2 = 1 matches its one open face. Otherwise some flow would go
        // uncounted, and the volume stays 0, which isKnown() reports.
        const auto onSlice =
            std::ranges::count_if(outer, [&](const Triplet& area) { return OpenFaces::hasOpposite(area, outer); });
        cell.isSlice = onSlice > 0;
        cell.isTetrahedron = element.getType() == ShapeType::Tetrahedron;
        cell.isSplit = element.getType() != ShapeType::Hexahedron;
        isComplete &= outer.size() - size_t(onSlice) == (number < made_.atSides ? made_.opensOf(number).size() : 0);
        const TripletYOLVector& vertices = mesh.getVertices();
        // Ways are taken from the first node of the element, and the volume is scaled by the size
        // of the shape at the centre.
        const TripletD origin(vertices[size_t(nodesOf(element)[0])]);
        const TripletD centre = centres_[cell.mesh]->wayTo(cell.element, origin);
        cell.volume =
            isComplete
                ? float(std::abs(element.volume(vertices)) * made_.domains[cell.mesh].shape.sizeAt(origin + centre))
                : 0;
        return found;
    }

    // Goes through the faces and tries in turn the mesh itself, contacts, periodic sides and
    // closed faces; what is left counts as outer. Needs `around` to cover the nodes of the cell.
    // Once `isComplete` is false, later contacts and periodic sides are left out as well.
    Surrounding findAround(const Cell& cell) const {
        const DomainGeometry& mesh = *made_.domains[cell.mesh].mesh;
        const ElementsAround& around = meshes_[cell.mesh].around;
        const Shape element = faces_.elementsOf(cell.mesh)[cell.element];
        const TripletYOLVector& vertices = mesh.getVertices();
        const Revolution& shape = made_.domains[cell.mesh].shape;
        const TripletD origin(vertices[size_t(nodesOf(element)[0])]);
        const TripletD centre = centres_[cell.mesh]->wayTo(cell.element, origin);
        Surrounding surrounding;
        auto& [found, outer, isComplete] = surrounding;
        for (int side = 0; side < element.getNumFaces(); ++side) {
            const FacePolygon face(element, side, vertices);
            if (!face.hasArea())
                continue;
            // `toFace` leads from the centre of the cell to that of the face and decides which way
            // is outwards, as the order of the nodes might give either.
            const TripletD middle = face.centreOfArea(), toFace = middle - origin - centre,
                           area = outwards(face.areaVector(), toFace) * shape.sizeAt(middle);
            if (!(area.length() > 0)) // on the axis
                continue;
            const auto add = [&](uint32_t otherMesh, uint32_t other, const TripletD& there, double part,
                                 uint32_t turn = Turns::none) {
                // The face has to lie between both centres. With 1 to the face and 3 to the other
                // centre, measured across it, `inOwn` is 1/3. Outside 0 to 1, or undefined when
                // the way runs along the face, there is no link and the cell is incomplete.
                if (Link link = Link::make(there - centre, toFace, area, part); link.isThrough()) {
                    link.turn = turn;
                    found.push_back({otherMesh, other, link});
                } else
                    isComplete = false;
            };
            // Cells without height are skipped until one has some or the row ends, so that the
            // link joins two distinct centres.
            EndOfRow other = findBeyond({element, cell.element, side}, around);
            while (other.element && isWithoutHeight(other, vertices))
                other = findNextInRow(other, around);
            if (other.element) {
                add(cell.mesh, other.number, centres_[cell.mesh]->wayTo(other.number, origin), 1);
                continue;
            }
            const auto contacts = contacts_.getContacts(cell.mesh, cell.element, side);
            // One face may touch several others, each of which gets its part of the area: of 4,
            // parts of 0.5 give 2 each. The test comes before add() because `centres_` is null for
            // a domain without a mesh.
            for (const JointFaces::Contact& contact : contacts) {
                isComplete &= contact.moved == 0 && made_.domains[contact.otherMesh].mesh;
                if (isComplete)
                    add(contact.otherMesh, contact.otherElement,
                        centres_[contact.otherMesh]->wayTo(contact.otherElement, origin), double(contact.part));
            }
            const OuterFaces& faces = faces_.outerOf(cell.mesh);
            // A face in contact is neither periodic nor outer, even if its contacts couldn't be
            // used.
            if (!contacts.empty())
                continue;
            if (const PeriodicNodes::Face* periodic = made_.periodic->findFace(cell.mesh, {cell.element, side})) {
                isComplete &= made_.domains[periodic->otherMesh].mesh != nullptr;
                // The way goes on from the middle of this face as it does behind the other one,
                // turned to fit here, so both halves join up without regard to where the other
                // side lies.
                if (isComplete)
                    add(periodic->otherMesh, periodic->other.element, centre + toFace + findWayBehind(*periodic), 1,
                        periodic->turn);
            } else {
                // A face without a neighbour that isn't listed as outer either leaves the cell
                // incomplete.
                isComplete &= faces.find({cell.element, side}) < faces.size();
                // The cell is linked to its own mirror image: the way is twice the distance to the
                // face, along its normal. For `toFace` (1, 2, 0) and `area` (0, 4, 0) the factor
                // is 2 * 8 / 16 = 1, the way (0, 4, 0), and `inOwn` 8 / 16 = 0.5.
                if (faces_.isClosed(cell.mesh, {cell.element, side}))
                    add(cell.mesh, cell.element, centre + area * (2 * toFace.dot(area) / area.dot(area)), 1);
                else
                    outer.push_back(Triplet(area));
            }
        }
        return surrounding;
    }

    // Mesh generators leave some layers so: heat passes them at once.
    static bool isWithoutHeight(const EndOfRow& cell, const TripletYOLVector& vertices) {
        // The middles must be exactly equal; a cell without an opposite side counts as having
        // height.
        const int opposite = findOppositeSide(cell);
        const auto middleOf = [&](int side) { return FacePolygon(cell.element, side, vertices).mean(); };
        return opposite >= 0 && middleOf(opposite) == middleOf(cell.side);
    }

    // From the middle of a periodic side to that of the cell behind it.
    TripletD findWayBehind(const PeriodicNodes::Face& side) const {
        // The way is found in the other mesh, then turned into the directions on this side.
        const Shape element = faces_.elementsOf(side.otherMesh)[side.other.element];
        const TripletYOLVector& vertices = made_.domains[side.otherMesh].mesh->getVertices();
        const FacePolygon face(element, side.other.side, vertices);
        return made_.periodic->getTurns()[side.turn].direction(wayToCentre(element, vertices, face.centreOfArea()));
    }

    Surroundings findSurroundings(uint32_t m) const {
        const DomainGeometry& mesh = *made_.domains[m].mesh;
        ScratchList<char> isNear = makeScratchList(mesh.getVertices().size(), char(0));
        for (const OpenFaces::Face& face : faces_.of(m))
            for (const int node : nodesOf(faces_.cellOf(face)))
                isNear[size_t(node)] = 1;
        // One step for each row after the first, so that the neighbours of the last row are found
        // too.
        for (int row = 1; row < rowsOfSplit; ++row)
            isNear = addNeighbours(mesh, isNear);
        return {ElementsAround(mesh, isNear), std::vector<uint32_t>(mesh.getNumElements(), none)};
    }

    // Gives the cell its number, adding it to `cells` when it is new. This may move `cells` and
    // changes shared state, so it must not be called from parallel tasks or while a reference to a
    // cell is held.
    uint32_t numberOf(uint32_t mesh, uint32_t element) {
        if (meshes_[mesh].numbers.empty()) // none of its own faces is open
            meshes_[mesh] = {ElementsAround(*made_.domains[mesh].mesh,
                                            std::vector<char>(made_.domains[mesh].mesh->getVertices().size())),
                             std::vector<uint32_t>(made_.domains[mesh].mesh->getNumElements(), none)};
        uint32_t& number = meshes_[mesh].numbers[element];
        if (number == none) {
            number = uint32_t(made_.cells.size());
            made_.cells.push_back({mesh, element});
        }
        return number;
    }

    // Comes after the rows, since findSideways() replaces the surroundings that these are searched
    // with.
    void addLinksIntoSolids() {
        std::vector<std::vector<Neighbour>> found(made_.opens.size());
        std::vector<SolidsBehind::Next> nexts(found.size());
        parallelFor(found.size(), 256, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                found[i] = behind_.find(i);
                if (!found[i].empty())
                    nexts[i] = behind_.findNext(i);
            }
        });
        // Has to be complete before numberOf() is called below, which sets empty surroundings for
        // a mesh that had no numbers yet.
        const std::vector<std::vector<Sideway>> sideways = findSideways(nexts);
        std::map<SolidsBehind::JointPlace, uint32_t> joints;
        for (size_t i = 0; i < found.size(); ++i) {
            Open& open = made_.opens[i];
            // The starts are set before faces without links are left, to keep the ranges right:
            // for 0, 2 and 0 links they are 0, 0 and 2.
            open.intoSolids = uint32_t(made_.intoSolids.size());
            open.sideways = uint32_t(made_.sideways.size());
            open.beyond = nexts[i].open;
            for (const auto& [layer, neighbour] : sideways[i])
                made_.sideways.push_back({numberOf(layer.mesh, layer.element), number(neighbour)});
            if (found[i].empty())
                continue;
            // A place met before keeps its number, a new one gets the next. The joint counts as
            // matched as soon as one of its faces has a facing one.
            open.joint =
                joints.try_emplace(behind_.findPlace(i, found[i][0].mesh), uint32_t(joints.size())).first->second;
            made_.areMatched.resize(joints.size());
            made_.areMatched[open.joint] |= open.facing != none;
            for (const Neighbour& neighbour : found[i])
                made_.intoSolids.push_back(number(neighbour));
        }
    }

    struct Sideway {
        Cell layer;
        Neighbour neighbour;
    };
    // Finds what lies beside the layers behind each open face. These may be far from open faces,
    // so the nodes of all layers are marked first and each mesh gets surroundings for them, once,
    // before the parallel search.
    std::vector<std::vector<Sideway>> findSideways(const std::vector<SolidsBehind::Next>& nexts) {
        std::map<uint32_t, std::vector<char>> nodes; // of the layers, by mesh
        for (const SolidsBehind::Next& next : nexts)
            for (const auto& [mesh, element] : next.layers) {
                std::vector<char>& ofMesh = nodes[mesh];
                ofMesh.resize(made_.domains[mesh].mesh->getVertices().size());
                for (const int node : nodesOf(faces_.elementsOf(mesh)[element]))
                    ofMesh[size_t(node)] = 1;
            }
        for (const auto& [mesh, ofMesh] : nodes)
            meshes_[mesh].around = ElementsAround(*made_.domains[mesh].mesh, ofMesh);
        std::vector<std::vector<Sideway>> found(nexts.size());
        parallelFor(nodes.empty() ? 0 : found.size(), 256, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                for (const auto& [mesh, element] : nexts[i].layers)
                    for (const Neighbour& neighbour : findAround({mesh, element}).cells)
                        found[i].push_back({{mesh, element}, neighbour});
        });
        return found;
    }

    static TripletD outwards(const TripletD& area, const TripletD& way) { return area.dot(way) < 0 ? -area : area; }

    SideCells& made_;
    const JointFaces& contacts_;
    const OpenFaces faces_;
    const SolidsBehind behind_;
    std::vector<const CentresNearSides*> centres_; // null for domains that take no part
    std::vector<Surroundings> meshes_;
};

SideCells::SideCells(const std::vector<Domain>& domains, const JointFaces& contacts, const JointFaces& solids,
                     std::shared_ptr<const PeriodicNodes> periodic)
    : periodic(std::move(periodic)), domains(domains) {
    // The steps after the builder work on finished cells, links and open faces.
    Builder builder(*this, contacts, solids);
    builder.addOpenFaces();
    builder.addLinks();
    findTellers();
    findBesides();
    findRows();
    findBent();
}

// Gives 0 when either has no length, so that such a direction passes for none of the likenesses
// tested.
float SideCells::cosine(const Triplet& a, const Triplet& b) {
    const float lengths = a.length() * b.length();
    return lengths > 0 ? a.dot(b) / lengths : 0;
}

// For an arc that turns by an angle over a chord, the depth is about chord * angle / 8. A way of 1
// and a cosine of 0.5, thus 60 degrees, give 0.131, where a circle has 0.134. Rounding may lift
// the cosine above 1, for which acos() has no value.
float SideCells::findSag(float way, float bend) {
    return way * std::acos(std::min(bend, 1.f)) / 8;
}

// Takes the straightest link of the cell at the end, if its cosine exceeds `alike`: of 0.95 and
// 0.99 the latter, of 0.85 alone none, and then null. The way is first turned into that cell's
// directions, or rows would break off at periodic sides that turn. The result points into `links`.
const SideCells::Link* SideCells::findNext(const Link& link) const {
    const Link* best = nullptr;
    float straightest = alike;
    const Triplet way = turnInto(link, link.way);
    for (const Link& next : linksOf(link.cell))
        if (const float straight = cosine(way, next.way); straight > straightest) {
            straightest = straight;
            best = &next;
        }
    return best;
}

} // namespace yol
