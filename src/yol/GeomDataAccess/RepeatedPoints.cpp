/*
 * Tells for each part which of its vertices another part already has in the same place, so that a
 * shared point can be counted once. PointsOfParts first derives a reach from the size of the
 * coordinates, then collects the vertices where boxes of the same case overlap, sorts them into
 * cells and pairs those that lie within the reach. Its constructor has to take these steps in that
 * order, as each uses the result of the one before. findRepeatedPoints then picks one owner for
 * each group of joined vertices.
 */
#include "yol/GeomDataAccess/RepeatedPoints.h"

#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Geometry/SharedVertices.h"
#include "yol/ZAQCore/ObjectNames.h"

#include <tbb/parallel_sort.h>

#include <bit>
#include <map>

namespace yol {

namespace {

struct Point {
    SharedVertices::Place vertex;
    Triplet place;
};

// Finds the vertices of other parts that lie in the place of one.
class PointsOfParts {
  public:
    explicit PointsOfParts(const std::vector<Geometry*>& parts) : parts_(parts) {
        std::map<std::string, size_t> cases;
        for (Geometry* part : parts) {
            const std::string path = getPathOfCase(PointsOfGeometry::findHomeDomain(*part));
            // Numbers the cases as they first appear: parts of the cases A, B and A get 0, 1 and
            // 0. Parts with different numbers are never joined, even where they coincide.
            cases_.push_back(cases.try_emplace(path, cases.size()).first->second);
            const Extents& box = part->getExtents();
            // One reach serves all parts and follows the largest coordinate: 5 gives 0.00001.
            // Parts without vertices are left out.
            for (size_t c = 0; c < 3 && !part->getVertices().empty(); ++c)
                reach_ = std::max({reach_, rounding * std::fabs(box.min[c]), rounding * std::fabs(box.max[c])});
        }
        collect();
        sortIntoCells();
    }

    SharedVertices findShared() const {
        // A list for each block of entries lets the threads write without locks: 4097 entries make
        // two. Joined in order, the pairs do not depend on which thread was faster.
        std::vector<std::vector<SharedVertices::Pair>> found((entries_.size() + grain - 1) / grain);
        parallelFor(entries_.size(), grain, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (entries_[i].isHome)
                    findBeside(i, found[begin / grain]);
        });
        std::vector<SharedVertices::Pair> pairs;
        for (const auto& some : found)
            pairs.insert(pairs.end(), some.begin(), some.end());
        return SharedVertices(pairs, parts_.size());
    }

  private:
    static constexpr float rounding = 2e-6f; // of coordinates, also of copies that were turned
    static constexpr size_t grain = 1 << 12;

    struct Entry {
        uint64_t cell;
        uint32_t point;
        bool isHome; // else it only lies near the cell
        // Sorts by cell and then by point. Points are numbered part after part, so within a cell
        // those of one part follow each other, and findBeside depends on that.
        auto operator<=>(const Entry&) const = default;
    };

    // Where the boxes of others overlap that of a part.
    std::vector<Extents> findSeams(size_t part) const {
        const Extents& own = parts_[part]->getExtents();
        std::vector<Extents> seams;
        for (size_t other = 0; other < parts_.size(); ++other) {
            if (other == part || cases_[other] != cases_[part] || parts_[other]->getVertices().empty())
                continue;
            const Extents& box = parts_[other]->getExtents();
            Extents seam;
            bool isEmpty = false;
            for (size_t c = 0; c < 3; ++c) {
                // Widened by the reach, or else parts that merely touch could miss each other
                // through rounding. Boxes from 0 to 1 and from 1 to 2 leave a thin seam around 1.
                seam.min[c] = std::max(own.min[c], box.min[c]) - reach_;
                seam.max[c] = std::min(own.max[c], box.max[c]) + reach_;
                isEmpty |= !(seam.min[c] <= seam.max[c]);
            }
            if (!isEmpty)
                seams.push_back(seam);
        }
        return seams;
    }

    void collect() {
        std::vector<std::vector<Point>> ofParts(parts_.size());
        // With a grain of 1 each call is for a single part, so the end of the block is not needed.
        parallelFor(parts_.size(), 1, [&](size_t p, size_t) {
            const std::vector<Extents> seams = findSeams(p);
            const TripletYOLVector& vertices = std::as_const(*parts_[p]).getVertices();
            const auto isWithin = [](const Triplet& point, const Extents& box) {
                return point.x() >= box.min.x() && point.x() <= box.max.x() && point.y() >= box.min.y() &&
                       point.y() <= box.max.y() && point.z() >= box.min.z() && point.z() <= box.max.z();
            };
            for (size_t v = 0; v < vertices.size() && !seams.empty(); ++v)
                if (std::ranges::any_of(seams, [&](const Extents& seam) { return isWithin(vertices[v], seam); }))
                    ofParts[p].push_back({{uint32_t(p), uint32_t(v)}, vertices[v]});
        });
        // Appended in the order of the parts, which keeps the points of each part together.
        for (const std::vector<Point>& points : ofParts)
            points_.insert(points_.end(), points.begin(), points.end());
    }

    // Cells are much larger than the reach, so few points lie near a second one.
    void sortIntoCells() {
        // The lower limit avoids a division by zero where all coordinates are 0.
        const double size = 32 * std::max(double(reach_), 1e-30);
        std::vector<std::vector<Entry>> blocks((points_.size() + grain - 1) / grain);
        parallelFor(points_.size(), grain, [&](size_t begin, size_t end) {
            std::vector<Entry>& entries = blocks[begin / grain];
            for (size_t i = begin; i < end; ++i) {
                std::array<double, 3> home, next;
                for (size_t c = 0; c < 3; ++c) {
                    constexpr double shift = 0.3819; // round coordinates shall not lie between cells
                    const double at = double(points_[i].place[c]) / size + shift, nearby = double(reach_) / size;
                    home[c] = std::floor(at);
                    // The neighbouring cell if its border is within the reach, or else the home
                    // cell again. The reach is 1/32 of a cell: 5.02 gives 4, 5.98 gives 6 and 5.5
                    // gives 5. Both borders cannot be that near at once.
                    next[c] = std::floor(at - nearby) < home[c] ? home[c] - 1 : std::floor(at + nearby);
                }
                // Each bit takes the next cell instead of the home cell along one axis.
                // Combinations in which that changes nothing are skipped, so a point gets one
                // entry deep inside a cell, two near one side and eight near a corner. Any point
                // within the reach of another therefore has an entry in the other's home cell.
                for (unsigned corner = 0; corner < 8; ++corner) {
                    uint64_t cell = 0;
                    bool isNew = true;
                    for (size_t c = 0; c < 3; ++c) {
                        const bool isNext = corner >> c & 1;
                        isNew &= !isNext || next[c] != home[c];
                        // Different cells may get the same number. That costs some comparisons but
                        // joins nothing wrongly, as findBeside measures the distance.
                        cell = (cell ^ std::bit_cast<uint64_t>(isNext ? next[c] : home[c])) * 0x9e3779b97f4a7c15u;
                        cell ^= cell >> 32;
                    }
                    if (isNew)
                        entries.push_back({cell, uint32_t(i), corner == 0});
                }
            }
        });
        for (const std::vector<Entry>& block : blocks)
            entries_.insert(entries_.end(), block.begin(), block.end());
        tbb::parallel_sort(entries_.begin(), entries_.end());
    }

    // Of each other part the nearest, for the first cells at a wall may be hardly thicker than the reach.
    void findBeside(size_t home, std::vector<SharedVertices::Pair>& pairs) const {
        const Point& own = points_[entries_[home].point];
        // The entry may stand anywhere in its cell, so the search first goes back to where the
        // cell begins.
        size_t i = home;
        while (i > 0 && entries_[i - 1].cell == entries_[home].cell)
            --i;
        const Point* nearest = nullptr;
        float distance = reach_;
        // Closes the run of one part: notes its nearest vertex, if there was one within the reach,
        // and starts afresh. It is called once more after the loop, for the last part has no
        // successor to trigger it.
        const auto finish = [&] {
            if (nearest)
                pairs.emplace_back(own.vertex, nearest->vertex);
            nearest = nullptr;
            distance = reach_;
        };
        for (uint32_t part = own.vertex.mesh; i < entries_.size() && entries_[i].cell == entries_[home].cell; ++i) {
            const Point& other = points_[entries_[i].point];
            if (other.vertex.mesh != part)
                finish();
            part = other.vertex.mesh;
            if (part == own.vertex.mesh || cases_[part] != cases_[own.vertex.mesh])
                continue;
            if (const float apart = (other.place - own.place).length(); apart <= distance) {
                nearest = &other;
                distance = apart;
            }
        }
        finish();
    }

    // Refers to the caller's list, which must outlive this object.
    const std::vector<Geometry*>& parts_;
    std::vector<size_t> cases_; // of the parts
    float reach_ = 0;
    std::vector<Point> points_; // that may lie in a joint
    std::vector<Entry> entries_;
};

} // namespace

std::vector<std::vector<int>> findRepeatedPoints(const std::vector<Geometry*>& parts) {
    std::vector<std::vector<int>> repeated(parts.size());
    if (parts.size() < 2)
        return repeated;
    const SharedVertices shared = PointsOfParts(parts).findShared();
    for (size_t group = 0; group < shared.size(); ++group) { // each in the order of the parts
        const auto countOf = [&](uint32_t part) {
            return std::ranges::count(shared[group], part, &SharedVertices::Place::mesh);
        };
        // The part with the most vertices in the group keeps them all, and on a tie the one that
        // comes first. If parts 0 and 2 have one vertex there and part 1 has two, part 1 is the
        // owner, and the vertices of 0 and 2 are listed as repeated.
        uint32_t owner = shared[group].front().mesh;
        for (const auto& [part, vertex] : shared[group])
            if (countOf(part) > countOf(owner))
                owner = part;
        for (const auto& [part, vertex] : shared[group])
            if (part != owner)
                repeated[part].push_back(int(vertex));
    }
    return repeated;
}

} // namespace yol
