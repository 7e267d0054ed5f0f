#include "yol/GeomDataAccess/SampledSurface.h"

#include "yol/ApplicationSupport/Preferences.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/Geometry/DerivedGeometry.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace yol {

namespace {

// The faces of a curved side lie inside of the curve, by up to a tenth of their length.
constexpr float mostBulge = 0.1f;
constexpr float reachOfBulges = 1; // in percent of the domain

// Tells which points belong to the domains.
class Domains {
  public:
    explicit Domains(const std::vector<std::string>& paths) {
        for (const std::string& path : paths)
            if (const Geometry* mesh = DataStorageBase::instance()->getGeometry(path))
                meshes_.push_back(mesh);
    }

    // `inside` is what locate() has found. The normals are those of the surface; without them no side counts as curved.
    std::vector<char> hold(const TripletYOLVector& points, const TripletYOLVector& normals,
                           const ExternalInterpolant* inside) const {
        std::vector<char> isHeld(points.size());
        const std::vector<Bulging> curved = normals.empty() ? std::vector<Bulging>() : findBulging();
        parallelFor(points.size(), 256, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                isHeld[i] =
                    (inside && inside->getDomainNumber(i) >= 0) || std::ranges::any_of(curved, [&](const Bulging& one) {
                        return one.holds(points[i]) && isOverBulge(*one.mesh, points[i], normals[i]);
                    });
        });
        return isHeld;
    }

    using Outside = ExternalInterpolant::Outside;
    std::unique_ptr<ExternalInterpolant> locate(const TripletYOLVector& points, float tolerance,
                                                Outside outside = Outside::Undefined) const {
        return ExternalInterpolant::make(points, meshes_, outside, tolerance);
    }

  private:
    static float getReach(const Geometry& mesh) { return mesh.getExtents().diagonal() * reachOfBulges / 100; }

    // A mesh with the room that it and the bulges around it take.
    struct Bulging {
        const Geometry* mesh;
        Triplet min, max;
        bool holds(const Triplet& p) const {
            return p.x() >= min.x() && p.x() <= max.x() && p.y() >= min.y() && p.y() <= max.y() && p.z() >= min.z() &&
                   p.z() <= max.z();
        }
    };

    std::vector<Bulging> findBulging() const {
        std::vector<Bulging> found;
        for (const Geometry* mesh : meshes_)
            if (const Extents& extents = mesh->getExtents(); !extents.min.isUndefined()) {
                const Triplet reach(getReach(*mesh));
                found.push_back({mesh, extents.min - reach, extents.max + reach});
            }
        return found;
    }

    static bool isOverBulge(const Geometry& mesh, const Triplet& point, const Triplet& normal) {
        std::vector<float> weights;
        const shapeIndex found = mesh.findNearestElement(point, getReach(mesh), weights);
        if (!found.isValid())
            return false;
        const Shape& element = found.shape;
        const auto node = [&](int i) { return mesh.getVertices()[size_t(element.getVertex(i))]; };
        Triplet place(0, 0, 0);
        float size = 0;
        for (int i = 0; i < element.getNumVertices(); ++i) {
            place += node(i) * weights[size_t(i)];
            size = std::max(size, (node(i) - node(0)).length());
        }
        const Triplet way = point - place;
        const double height = way.dot(normal) / normal.dot(normal); // in lengths of the normal
        if (!(way.length() < mostBulge * size && std::abs(height) * normal.length() > 0.9f * way.length()))
            return false;
        // Straight below it there must be mesh: beside the end of a curved side there is none.
        constexpr double deeper = 1.25;
        return mesh.findElement(point - normal * (deeper * height), weights, {}).isValid();
    }

    std::vector<const Geometry*> meshes_;
};

// A side of a face that leads out of the domains.
struct Exit {
    int inside, outside;
    double share = 0; // of the way that lies inside
};

class Trimmer {
  public:
    Trimmer(const Geometry& surface, const Domains& domains, bool isFlat, float tolerance)
        : surface_(surface), domains_(domains),
          normals_(isFlat ? TripletYOLVector() : TripletYOLVector(surface.getVertexAreaVectors())),
          places_(domains.locate(surface.getVertices(), tolerance)),
          isInside_(domains.hold(surface.getVertices(), normals_, places_.get())) {}

    bool isWhole() const {
        return std::ranges::all_of(isInside_, [](char isInside) { return isInside; });
    }

    // Of the vertices, as the tolerance alone gives them.
    std::unique_ptr<ExternalInterpolant> takePlaces() { return std::move(places_); }

    std::unique_ptr<Geometry> trim() {
        findExits();
        DerivedGeometry result(surface_);
        int number = 0;
        for (const ShapeSet* set : surface_.getFaceSets())
            for (size_t f = 0; f < set->size(); ++f, ++number) {
                std::vector<int> rest;
                forSides(set->getVertices(f), [&](int from, int to) {
                    if (isInside_[size_t(from)])
                        rest.push_back(result.addVertex(from));
                    if (isInside_[size_t(from)] != isInside_[size_t(to)]) {
                        const Exit& exit = exits_[numbers_.at(std::minmax(from, to))];
                        rest.push_back(result.addOnEdge(exit.inside, exit.outside, exit.share));
                    }
                });
                if (rest.size() > 2)
                    result.addFace(std::move(rest), number, set->getNum(f));
            }
        return result.finish();
    }

  private:
    template <class Take>
    static void forSides(std::span<const int> corners, Take take) {
        for (size_t i = 0; i < corners.size(); ++i)
            take(corners[i], corners[(i + 1) % corners.size()]);
    }

    void findExits() {
        for (const ShapeSet* set : surface_.getFaceSets())
            for (size_t f = 0; f < set->size(); ++f)
                forSides(set->getVertices(f), [&](int from, int to) {
                    if (isInside_[size_t(from)] != isInside_[size_t(to)] &&
                        numbers_.emplace(std::minmax(from, to), exits_.size()).second)
                        exits_.push_back(isInside_[size_t(from)] ? Exit{from, to} : Exit{to, from});
                });
        for (double step = 0.5; step > 1e-5 && !exits_.empty(); step /= 2) {
            TripletYOLVector points, normals;
            for (const Exit& exit : exits_) {
                const auto between = [&](const TripletYOLVector& values) {
                    const Triplet &start = values[size_t(exit.inside)], &end = values[size_t(exit.outside)];
                    return start + (end - start) * static_cast<float>(exit.share + step);
                };
                points.push_back(between(surface_.getVertices()));
                if (!normals_.empty())
                    normals.push_back(between(normals_));
            }
            const std::vector<char> isInside = domains_.hold(points, normals, domains_.locate(points, 0).get());
            for (size_t i = 0; i < exits_.size(); ++i)
                exits_[i].share += isInside[i] ? step : 0;
        }
    }

    const Geometry& surface_;
    const Domains& domains_;
    const TripletYOLVector normals_;
    std::unique_ptr<ExternalInterpolant> places_;
    const std::vector<char> isInside_;              // vertices
    std::map<std::pair<int, int>, size_t> numbers_; // of exits
    std::vector<Exit> exits_;
};

float getTolerance() {
    return Preferences::instance()->getFloatValue("Interpolation Tolerance");
}

} // namespace

std::unique_ptr<ExternalInterpolant> locateInDomains(const TripletYOLVector& points,
                                                     const std::vector<std::string>& domains) {
    return Domains(domains).locate(points, getTolerance(), ExternalInterpolant::Outside::AtCurvedSides);
}

bool isFlat(const Geometry& surface) {
    const TripletYOLVector& areas = surface.getFaceAreaVectors();
    return areas.empty() || std::ranges::all_of(areas, [&](const Triplet& area) {
               return area.dot(areas[0]) > 0.9999f * area.length() * areas[0].length();
           });
}

GeometryAutoPtr keepInDomains(const Geometry& surface, const std::vector<std::string>& domains) {
    const Domains known(domains);
    const float tolerance = getTolerance();
    const bool flat = isFlat(surface);
    Trimmer trimmer(surface, known, flat, tolerance);
    const bool isWhole = trimmer.isWhole();
    GeometryAutoPtr part = isWhole ? std::make_unique<Geometry>(surface) : trimmer.trim();
    auto places = isWhole && flat
                      ? trimmer.takePlaces()
                      : known.locate(part->getVertices(), flat ? tolerance : std::max(tolerance, reachOfBulges));
    if (!places || part->getNumFaces() == 0)
        return nullptr;
    part->setInterpolant(std::move(places));
    return part;
}

} // namespace yol
