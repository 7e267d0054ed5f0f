#include "LineNormals.h"

#include "BoxTree.h"
#include "EveryTimestep.h"
#include "FacePolygon.h"
#include "Geometry.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

namespace {

// Thin faces, as a cut has them beside walls, are turned anywhere by the rounding of their corners.
bool hasDirection(const FacePolygon& face) {
    constexpr double accuracy = 1e-2;
    double longest = 0, farthest = 0;
    for (size_t i = 0; i < face.size(); ++i) {
        longest = std::max(longest, (face[i + 1 < face.size() ? i + 1 : 0] - face[i]).length());
        farthest = std::max(farthest, face[i].length());
    }
    return face.isDefined() && face.areaVector().length() * accuracy > longest * farthest * FLT_EPSILON;
}

// Of the faces around a place, by their area.
Triplet findMeanNormal(const std::vector<const Geometry*>& surfaces, const TripletD& place, double reach) {
    float low[3], high[3];
    for (size_t c = 0; c < 3; ++c) {
        low[c] = static_cast<float>(place[c] - reach);
        high[c] = static_cast<float>(place[c] + reach);
    }
    TripletD sum;
    for (const Geometry* surface : surfaces) {
        const BoxTree& tree = surface->getFaceTree();
        tree.visit([&](const Boxes& boxes) { return boxes.overlapping(low, high); },
                   [&](const BoxTree::Item& item) {
                       const FacePolygon face(tree.getShape(item), surface->getVertices());
                       const TripletD area = face.isDefined() ? face.areaVector() : TripletD();
                       sum += sum.dot(area) < 0 ? -area : area; // each domain may look at it from its own side
                       return false;
                   });
    }
    return sum.length() > 0 ? Triplet(sum * (1 / sum.length())) : Triplet::undefined();
}

// That of the face on which a line lies. A mean with its neighbours would miss how the surface bends, and the pressure
// all around a body would no longer cancel out.
Triplet findNormalAt(const std::vector<const Geometry*>& surfaces, const TripletD& place, double reach) {
    Triplet nearest = Triplet::undefined(), foot;
    double distance = DBL_MAX;
    std::vector<float> weights;
    for (const Geometry* surface : surfaces)
        if (const Shape face = surface->findNearestFaceAgainst({}, distance, Triplet(place), foot, weights).shape)
            if (const double way = (TripletD(foot) - place).length(); way < distance) {
                const FacePolygon corners(face, surface->getVertices());
                distance = way;
                nearest = hasDirection(corners) ? Triplet(corners.areaVector()) : Triplet::undefined();
            }
    return nearest.isUndefined() ? findMeanNormal(surfaces, place, reach) : nearest;
}

// findCut(segment, middle, half the length) tells how the surface stands there.
template <class F>
void measureAcrossEach(Geometry& lines, F findCut) {
    TripletYOLVector normals = getLineNormals(lines);
    const TripletYOLVector& vertices = lines.getVertices();
    const IntYOLVector& ends = lines.getLines();
    parallelFor(normals.size(), 1 << 8, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const TripletD from(vertices[static_cast<size_t>(ends[2 * i])]),
                to(vertices[static_cast<size_t>(ends[2 * i + 1])]);
            const Triplet cut = findCut(i, (from + to) * 0.5, (to - from).length() / 2);
            normals[i] = stretchAcross(cut, Triplet(to - from), normals[i]);
        }
    });
    if (!normals.empty())
        setLineNormals(lines, std::move(normals));
}

} // namespace

const TripletYOLVector& getLineNormals(const Geometry& lines) {
    static const TripletYOLVector none;
    const auto* normals = lines.getNumFaces() > 0
                              ? nullptr
                              : dynamic_cast<const VectorVariable*>(lines.findVariable("Normal", VarLocation::Face));
    return normals ? normals->getTripletValues({VarType::Current, VarLocation::Face}) : none;
}

void setLineNormals(Geometry& lines, TripletYOLVector normals) {
    auto variable = std::make_unique<VectorVariable>(std::move(normals), VarType::Local, VarLocation::Face);
    variable->setName("Normal");
    variable->setTimestep(everyTimestep);
    lines.addVariable(std::move(variable), VarLocation::Face);
}

Triplet stretchAcross(const Triplet& normalOfCut, const Triplet& along, const Triplet& normalOfFace) {
    constexpr double flattest = 1e-3; // the sine of an angle
    if (normalOfCut.isUndefined() || normalOfFace.isUndefined())
        return normalOfFace;
    const TripletD line(along), face(normalOfFace), across = TripletD(normalOfCut).cross(line);
    if (!(across.length() > 0))
        return normalOfFace;
    const TripletD upright = across * (1 / across.length()), toNext = line.cross(upright) * (1 / line.length());
    const double sine = face.cross(toNext).length();
    if (!(sine > flattest))
        return normalOfFace;
    // Within the cut it stands upright on the line, so that those all around a body add up to nothing. The face's own
    // normal is that of its middle, and a face may be twisted.
    return Triplet(upright * (upright.dot(face) < 0 ? -1 : 1) + toNext * (toNext.dot(face) / sine));
}

void measureAcross(const Triplet& normal, Geometry& lines) {
    measureAcrossEach(lines, [&](size_t, const TripletD&, double) { return normal; });
}

void measureAcross(const TripletYOLVector& normals, Geometry& lines) {
    measureAcrossEach(lines, [&](size_t segment, const TripletD&, double) { return normals[segment]; });
}

void measureAcross(const std::vector<const Geometry*>& surfaces, Geometry& lines) {
    for (const Geometry* surface : surfaces)
        surface->getFaceTree(); // made before many threads search it
    measureAcrossEach(
        lines, [&](size_t, const TripletD& middle, double reach) { return findNormalAt(surfaces, middle, reach); });
}

TripletYOLVector getMiddlesOfLines(const Geometry& lines) {
    const TripletYOLVector& vertices = lines.getVertices();
    const IntYOLVector& ends = lines.getLines();
    TripletYOLVector middles(ends.size() / 2);
    for (size_t i = 0; i < middles.size(); ++i)
        middles[i] =
            (vertices[static_cast<size_t>(ends[2 * i])] + vertices[static_cast<size_t>(ends[2 * i + 1])]) * 0.5f;
    return middles;
}

TripletYOLVector getNormalsAtVertices(const Geometry& lines) {
    const TripletYOLVector &vertices = lines.getVertices(), &ofLines = getLineNormals(lines);
    const IntYOLVector& ends = lines.getLines();
    TripletYOLVector normals(vertices.size());
    for (size_t i = 0; i < ofLines.size(); ++i)
        if (!ofLines[i].isUndefined()) {
            const auto from = static_cast<size_t>(ends[2 * i]), to = static_cast<size_t>(ends[2 * i + 1]);
            const double weight = (vertices[to] - vertices[from]).length() / ofLines[i].length();
            normals[from] += ofLines[i] * weight;
            normals[to] += ofLines[i] * weight;
        }
    for (Triplet& normal : normals)
        if (normal.length() > 0)
            normal.normalize();
        else
            normal = Triplet::undefined();
    return normals;
}

} // namespace yol
