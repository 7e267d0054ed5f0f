#include "Corvane/src/objects/MeshBlocks.h"

#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

#include <tbb/parallel_sort.h>

namespace yol {

namespace {

struct Face {
    double order = 0; // faces at one place have nearly the same
    TripletD centre;
    double reach = 0; // of what rounding does to it
    uint32_t part = 0, number = 0;
    size_t corners = 0;
};

std::vector<Face> listFaces(const std::vector<Geometry*>& parts) {
    constexpr double rounding = 1e-4;
    const TripletD direction(0.5417, 0.6113, 0.5769); // across no rows of a mesh
    std::vector<Face> all;
    for (size_t part = 0; part < parts.size(); ++part) {
        const TripletYOLVector& vertices = std::as_const(*parts[part]).getVertices();
        uint32_t number = 0;
        for (const ShapeSet* set : std::as_const(*parts[part]).getFaceSets())
            for (size_t i = 0; i < set->size(); ++i) {
                const std::span<const int> corners = set->getVertices(i);
                TripletD sum;
                for (const int corner : corners)
                    sum += TripletD(vertices[corner]);
                const TripletD centre = sum * (1.0 / static_cast<double>(corners.size()));
                const double size = (TripletD(vertices[corners[0]]) - centre).length();
                all.push_back({direction.dot(centre), centre,
                               rounding * size + 4 * double(FLT_EPSILON) * centre.length(), static_cast<uint32_t>(part),
                               number++, corners.size()});
            }
    }
    tbb::parallel_sort(all, [](const Face& a, const Face& b) { return a.order < b.order; });
    return all;
}

// By the number of the face, for each part.
std::vector<std::vector<char>> findShared(const std::vector<Geometry*>& parts) {
    std::vector<std::vector<char>> shared;
    for (const Geometry* part : parts)
        shared.emplace_back(static_cast<size_t>(part->getNumFaces()));
    const std::vector<Face> all = listFaces(parts);
    parallelFor(all.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Face& face = all[i];
            const auto isSame = [&](const Face& other) {
                return other.part != face.part && other.corners == face.corners &&
                       (other.centre - face.centre).length() <= face.reach + other.reach;
            };
            const auto isNear = [&](size_t other) { return std::abs(all[other].order - face.order) <= 2 * face.reach; };
            bool isShared = false;
            for (size_t k = i; k-- > 0 && !isShared && isNear(k);)
                isShared = isSame(all[k]);
            for (size_t k = i + 1; k < all.size() && !isShared && isNear(k); ++k)
                isShared = isSame(all[k]);
            shared[face.part][face.number] = isShared;
        }
    });
    return shared;
}

void removeFaces(Geometry& part, const std::vector<char>& isRemoved) {
    size_t first = 0;
    for (const std::string& name : part.getFaceSetNames()) {
        const ShapeSet before = *part.getFaceSet(name);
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
    part.clearCache();
}

} // namespace

bool isBlock(const std::string& path) {
    const std::string domain = SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(path);
    const TROVDIImp* results = OpenCases::getDI(domain, "");
    return results && results->getInterfaceType() == trovdi::DIInterfaceType::cgns &&
           results->getDomainInfoMap().size() > 1 && results->getDomainInfoMap().contains(domain);
}

void openJoints(const GeometricZAQObject& volume) {
    std::vector<Geometry*> parts = volume.getGeometryInStorage();
    std::erase_if(parts, [](const Geometry* part) { return !isBlock(part->getDomain()); });
    const std::vector<std::vector<char>> shared = findShared(parts);
    parallelFor(parts.size(), 1, [&](size_t i, size_t) {
        if (std::ranges::count(shared[i], 1) > 0)
            removeFaces(*parts[i], shared[i]);
    });
}

} // namespace yol
