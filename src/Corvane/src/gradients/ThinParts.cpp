/*
 * Finds the slopes of temperature across the free sides of cells that are alone between them, by a
 * balance of heat for each cell or for a whole layer. findSlopes() chooses the way by the kind of
 * free face and by whether the cells look at each other squarely. The balances add up what comes
 * in through neighbours and joints, less what is stored, and add() turns what has to leave into a
 * slope. They read the slopes on the outer faces as they were before the correction, which is
 * applied to nodes and faces only once all slopes are found.
 */
#include "Corvane/src/gradients/ThinParts.h"

#include "Corvane/src/gradients/HeatThroughFace.h"
#include "Corvane/src/gradients/SlopesAcrossSides.h"
#include "Corvane/src/sides/FacesOfCells.h"
#include "Corvane/src/sides/NumberedElements.h"

#include <cmath>
#include <limits>
#include <map>

namespace yol {

namespace {

// Heat counts as positive into a cell in all the find functions, but as positive out of it in
// add(). Areas look out of their cell. Outer faces go by their number in outer_, cells by their
// number in faces_, and FacesOfCells::none as the next cell marks an outer face.
class CellsOfParts {
  public:
    CellsOfParts(const ThinParts& parts, const TripletYOLVector& onFaces)
        : parts_(parts), onFaces_(onFaces), outer_(OuterFaces::of(parts.mesh)), elements_(parts.mesh),
          faces_(parts.mesh) {}

    std::vector<OuterFaces::Slope> findSlopes() const {
        std::vector<OuterFaces::Slope> slopes;
        // Leaning cells have no balance of their own with their neighbours, but a whole layer has
        // one with its joints. Fins rule that out, so with them only the coats below are balanced.
        if (!faces_.areSquare() && parts_.free.ofFins.empty() && isLayer()) {
            leaveLayer(slopes);
            return slopes;
        }
        forFreeCells(parts_.free.ofCoats, [&](uint32_t cell, Numbers faces) { leaveEvenly(cell, faces, slopes); });
        if (!faces_.areSquare())
            return slopes;
        forFreeCells(parts_.free.ofFins, [&](uint32_t cell, Numbers faces) { leaveEvenly(cell, faces, slopes); });
        // Coats and fins are taken to make nothing, while rims also give off what they make. That
        // is read from cells farther inside, by flows between neighbours, so it needs square
        // cells.
        const std::map<uint32_t, double> made = findMadeInRims();
        forFreeCells(parts_.free.ofRims, [&](uint32_t cell, Numbers faces) {
            // A rim cell that findMadeInRims() didn't reach keeps its slopes.
            if (const auto own = made.find(cell); own != made.end())
                leaveAsBefore(findHeatInto(cell) + own->second * findVolume(cell), faces, slopes);
        });
        return slopes;
    }

  private:
    using Numbers = std::span<const uint32_t>; // of outer faces

    const FacesOfCells::Face& at(uint32_t face) const {
        return faces_.of(outer_[face].element)[size_t(outer_[face].side)];
    }
    static TripletD findNormal(const FacesOfCells::Face& face) {
        return TripletD(face.area) / double(face.area.length());
    }
    double findConductivity(uint32_t cell, const TripletD& normal) const {
        return HeatThroughFace(parts_.field.conductivityIn(elements_[cell]), normal).conductivity;
    }
    double findVolume(uint32_t cell) const {
        // By the divergence theorem: a cube of side 1 has six faces with 1 * 0.5 / 3 each, which
        // makes 1.
        double volume = 0;
        for (const FacesOfCells::Face& face : faces_.of(cell))
            volume += double(face.area.dot(face.toMiddle)) / 3;
        return volume;
    }

    // Calls visit(cell, its faces) for those behind some outer faces.
    void forFreeCells(Numbers faces, auto visit) const {
        // Takes runs of faces with the same cell, so the faces of a cell have to be next to each
        // other in the list. Otherwise it would be visited more than once, each time as if it had
        // fewer free faces, and its heat would leave several times.
        for (size_t first = 0, last = 0; first < faces.size(); first = last) {
            const uint32_t cell = outer_[faces[first]].element;
            while (last < faces.size() && outer_[faces[last]].element == cell)
                ++last;
            visit(cell, faces.subspan(first, last - first));
        }
    }
    bool isFree(uint32_t face) const {
        // The three lists have to be sorted for the binary searches.
        const auto& [ofFins, ofCoats, ofRims] = parts_.free;
        return std::ranges::binary_search(ofFins, face) || std::ranges::binary_search(ofCoats, face) ||
               std::ranges::binary_search(ofRims, face);
    }
    bool hasFree(uint32_t cell) const {
        for (int side = 0; side < int(faces_.of(cell).size()); ++side)
            if (faces_.of(cell)[size_t(side)].next == FacesOfCells::none && isFree(uint32_t(outer_.find({cell, side}))))
                return true;
        return false;
    }

    void add(uint32_t face, double heat, std::vector<OuterFaces::Slope>& slopes) const {
        // Heat that leaves makes the temperature fall outwards, hence the sign: 6 through an area
        // of 2 with a conductivity of 3 gives a slope of -1.
        const double conductivity = findConductivity(outer_[face].element, findNormal(at(face))),
                     slope = -heat / double(at(face).area.length()) / conductivity;
        // Balances that can't be told arrive here as NaN, and faces without area or conductivity
        // give no finite slope either. Such faces keep the slope that they have.
        if (std::isfinite(slope))
            slopes.push_back({outer_[face], slope, 1});
    }
    void leaveEvenly(uint32_t cell, Numbers faces, std::vector<OuterFaces::Slope>& slopes) const {
        // Each face passes as much by area: a heat of 8 leaves through areas of 1 and 3 as 2 and
        // 6.
        double area = 0;
        for (const uint32_t face : faces)
            area += double(at(face).area.length());
        const double heat = findHeatInto(cell);
        for (const uint32_t face : faces)
            add(face, heat * double(at(face).area.length()) / area, slopes);
    }
    // Whether all of its cells reach from one side to the other.
    bool isLayer() const {
        // A cell does so if two of its outer faces look in nearly opposite directions. One cell
        // without such a pair is enough to make the mesh no layer.
        const auto reachesThrough = [&](uint32_t cell) {
            const std::span<const FacesOfCells::Face> faces = faces_.of(cell);
            return std::ranges::any_of(faces, [&](const FacesOfCells::Face& one) {
                return one.next == FacesOfCells::none &&
                       std::ranges::any_of(faces, [&](const FacesOfCells::Face& other) {
                           return other.next == FacesOfCells::none &&
                                  SideCells::cosine(one.area, other.area) < -SideCells::alike;
                       });
            });
        };
        for (uint32_t cell = 0; cell < faces_.size(); ++cell)
            if (!reachesThrough(cell))
                return false;
        return true;
    }
    // Sums over all cells, which leaveLayer() compares to tell how the heat spreads.
    struct Layer {
        double heat = 0;                       // that comes in through its joints, and isn't stored
        double passing = 0, area = 0;          // through one joint and out of another
        double gained = 0, passingBetween = 0; // in the cells between other solids
    };
    Layer measureLayer() const {
        Layer layer;
        for (uint32_t cell = 0; cell < faces_.size(); ++cell) {
            double passing = 0;
            bool isBetween = true;
            const std::span<const FacesOfCells::Face> faces = faces_.of(cell);
            for (size_t side = 0; side < faces.size(); ++side) {
                if (faces[side].next != FacesOfCells::none)
                    continue;
                if (const auto number = uint32_t(outer_.find({cell, int(side)})); isFree(number))
                    isBetween = false;
                else {
                    // What passes a cell goes in through one joint and out of another, so it is
                    // met twice: 10 in and 10 out count as 10. The area is halved for the same
                    // reason.
                    passing += std::abs(findHeatThrough(number)) / 2;
                    layer.area += double(faces[side].area.length()) / 2;
                }
            }
            const double heat = findHeatInto(cell);
            layer.heat += heat;
            layer.passing += passing;
            // Without its sign, so that cells that gain don't make up for others that lose: this
            // shows heat that moves sideways in the layer.
            layer.gained += isBetween ? std::abs(heat) : 0;
            layer.passingBetween += isBetween ? passing : 0;
        }
        return layer;
    }
    // What a layer takes in through all joints leaves through its free faces. A good conductor spreads it, which its
    // cells between other solids tell: as much needn't come into these as leaves them. Else a coat passes on what comes
    // into each cell.
    void leaveLayer(std::vector<OuterFaces::Slope>& slopes) const {
        constexpr double little = 0.1;
        const Layer layer = measureLayer();
        double heat = layer.heat, area = 0;
        std::vector<uint32_t> left = parts_.free.ofRims;
        // With 100 passing the cells between solids, a gain of 25 means that the layer spreads
        // heat, and coats and rims share all of it evenly. With a gain of 5 each coat cell passes
        // on its own. Without cells between solids both sums are 0, and coats pass on their own,
        // too.
        if (layer.gained > little * layer.passingBetween)
            left.insert(left.end(), parts_.free.ofCoats.begin(), parts_.free.ofCoats.end());
        else
            forFreeCells(parts_.free.ofCoats, [&](uint32_t cell, Numbers faces) {
                leaveEvenly(cell, faces, slopes);
                // What the coats have passed on mustn't leave through the rims once more.
                heat -= findHeatInto(cell);
            });
        for (const uint32_t face : left)
            area += double(at(face).area.length());
        // More than through the joints doesn't pass a rim: it is made in the layer.
        if (parts_.free.ofCoats.empty() && std::abs(heat) / area > layer.passing / layer.area)
            return;
        for (const uint32_t face : left)
            add(face, heat / area * double(at(face).area.length()), slopes);
    }

    // In a corner each face has its part of what they are off by.
    void leaveAsBefore(double heat, Numbers faces, std::vector<OuterFaces::Slope>& slopes) const {
        // Flows count inwards, so adding them to the heat that has to leave gives what is still
        // lacking. If 10 has to leave and two faces let out 3 and 5, they are off by 2 and get
        // 0.75 and 1.25 of it: 3.75 and 6.25 leave, 10 in all.
        double off = heat, all = 0;
        for (const uint32_t face : faces) {
            off += findHeatThrough(face);
            all += std::abs(findHeatThrough(face));
        }
        for (const uint32_t face : faces) {
            // If nothing passed any of the faces before, there is nothing to share by, and each
            // gets the same part.
            const double before = findHeatThrough(face),
                         part = all > 0 ? std::abs(before) / all : 1 / double(faces.size());
            add(face, off * part - before, slopes);
        }
    }

    // By volume, as much as in the next cells farther inside. Those in corners have none of these beside them.
    std::map<uint32_t, double> findMadeInRims() const {
        // The first step reaches rim cells beside cells without free faces, the second those in
        // corners, by way of the rim cells found in the first.
        constexpr int steps = 2;
        std::map<uint32_t, double> made;
        for (int step = 0; step < steps; ++step) {
            // Looking only at the step before keeps the result independent of the order of the
            // cells.
            const std::map<uint32_t, double> before = made;
            forFreeCells(parts_.free.ofRims, [&](uint32_t cell, Numbers) {
                double sum = 0, count = 0;
                for (const FacesOfCells::Face& face : faces_.of(cell)) {
                    const auto known = before.find(face.next);
                    // A neighbour with free faces tells nothing until its own heat is found, as
                    // its balance lacks what leaves through these.
                    if (face.next == FacesOfCells::none || (known == before.end() && hasFree(face.next)))
                        continue;
                    // What a closed cell loses on balance it has to make: with -4 coming into a
                    // volume of 2, it makes 2 by volume.
                    sum += known != before.end() ? known->second : -findHeatInto(face.next) / findVolume(face.next);
                    ++count;
                }
                // A cell found in the first step keeps its value, even if more neighbours are
                // known in the second.
                if (count > 0 && !before.contains(cell))
                    made[cell] = sum / count;
            });
        }
        return made;
    }

    double findHeatThrough(uint32_t face) const { // inwards, as the slope there tells it
        // The slope points to where it is hotter, so along the outward area it brings heat in.
        return findConductivity(outer_[face].element, findNormal(at(face))) *
               TripletD(onFaces_[face]).dot(TripletD(at(face).area));
    }
    double findHeatFromNext(uint32_t cell, const FacesOfCells::Face& face) const {
        const TripletD normal = findNormal(face);
        // The way between both middles along the normal is split at the face, as each part has the
        // conductivity of its own cell.
        const double way = (faces_.getMiddleOf(face.next) - faces_.getMiddleOf(cell)).dot(normal),
                     inOwn = TripletD(face.toMiddle).dot(normal),
                     difference =
                         double(parts_.field.valueIn(elements_[face.next]) - parts_.field.valueIn(elements_[cell]));
        // Both parts resist in series: 0.5 at a conductivity of 1 and 0.5 at 0.25 make 2.5, so a
        // difference of 10 drives 8 through an area of 2.
        return double(face.area.length()) * difference /
               (inOwn / findConductivity(cell, normal) + (way - inOwn) / findConductivity(face.next, normal));
    }
    double findStored(uint32_t cell) const {
        const TemperatureInCells::Storage& stored = parts_.field.stored;
        return stored.isKnown ? double(stored.heatIn(elements_[cell]).now) * findVolume(cell) : 0;
    }
    // Through all faces but the free ones, and not stored there. Where cells don't look at each other squarely, their
    // values tell little of what flows between them: all together neither gain nor lose by that.
    double findHeatInto(uint32_t cell) const {
        // Heat that warms the cell doesn't have to leave it; a cell that cools down gives off more
        // than comes in.
        double heat = -findStored(cell);
        const std::span<const FacesOfCells::Face> faces = faces_.of(cell);
        for (size_t side = 0; side < faces.size(); ++side)
            if (faces[side].next != FacesOfCells::none)
                heat += faces_.areSquare() ? findHeatFromNext(cell, faces[side]) : 0;
            else if (const auto number = uint32_t(outer_.find({cell, int(side)})); !isFree(number))
                heat += number < onFaces_.size() ? findHeatThrough(number)
                                                 : std::numeric_limits<double>::quiet_NaN(); // it meets parts of others
        return heat;
    }

    const ThinParts& parts_;
    const TripletYOLVector& onFaces_;
    const OuterFaces& outer_;
    const NumberedElements elements_;
    const FacesOfCells faces_;
};

} // namespace

void balanceSingleCells(const ThinParts& parts, TripletYOLVector& atNodes, TripletYOLVector& onFaces) {
    // All slopes are found before correctAcross() starts to change `onFaces`, which the balances
    // read.
    correctAcross(CellsOfParts(parts, onFaces).findSlopes(), parts.mesh, atNodes, onFaces);
}

} // namespace yol
