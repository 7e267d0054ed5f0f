#include "Corvane/src/turbo/BladeRows.h"

#include "Corvane/src/objects/MeshBlocks.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/SharedNodes.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "Corvane/src/turbo/CTransformImp_XYZ2ART.h"
#include "yol/Exception/Exceptions.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <numeric>

namespace yol {

namespace {

constexpr std::array outlines = {"Hub", "Shroud", "Inlet", "Outlet"};

// A domain with what tells whether it can be a row by itself.
struct Block {
    Block(const ZAQObject& domain, const CTransformImp_XYZ2ART& axis)
        : settings(ComponentSettings::of(domain).front()),
          isWhole(std::ranges::none_of(outlines, [&](const char* kind) { return settings.getObjects(kind).empty(); })) {
        try {
            for (const size_t end : {0, 1})
                if (isWhole)
                    ends[end] = findMiddle(settings.getGeometries(outlines[2 + end]), axis);
        } catch (const data::notFound&) { // which is told when the component is made
            isWhole = false;
        }
    }

    // Blocks behind each other touch where one ends and the other begins.
    bool isBeside(const Block& other) const {
        const auto distance = [&](size_t own, size_t theirs) { return (other.ends[theirs] - ends[own]).length(); };
        return distance(0, 0) < std::min(distance(0, 1), distance(1, 0));
    }

    ComponentSettings settings;
    bool isWhole;
    std::array<MeridionalPoint, 2> ends; // of a whole one

  private:
    static MeridionalPoint findMiddle(const std::vector<const Geometry*>& surfaces, const CTransformImp_XYZ2ART& axis) {
        MeridionalPoint sum;
        size_t count = 0;
        for (const Geometry* surface : surfaces)
            for (const Triplet& vertex : surface->getVertices()) {
                sum = sum + axis.toMeridional(vertex);
                ++count;
            }
        return sum * (1 / static_cast<double>(std::max<size_t>(count, 1)));
    }
};

// Pairs of meshes that have nodes in common, and move alike.
std::set<std::pair<size_t, size_t>> findTouching(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results) {
    const auto nodes = SharedNodes::find(meshes, results, "", SharedNodes::Common::places);
    const std::vector<size_t> frames = StationaryFrame::findFrames(meshes, results);
    std::set<std::pair<size_t, size_t>> touching;
    for (size_t group = 0; group < nodes->size(); ++group)
        for (const auto& [mesh, node] : (*nodes)[group])
            if (const size_t first = (*nodes)[group].front().mesh; mesh != first && frames[mesh] == frames[first])
                touching.emplace(first, mesh);
    return touching;
}

} // namespace

static std::string describeBlock(const ZAQObject& domain) {
    if (!isBlock(domain.getPath()))
        return "";
    const DomainGeometry* mesh = DataStorage::instance()->getDomainGeometry(domain.getPath());
    return ComponentSettings::of(domain).front().describe() + std::to_string(mesh ? mesh->getShape() : 0) + "\n";
}

BladeRows::BladeRows(const std::vector<const ZAQObject*>& domains, std::set<std::string> metal,
                     const CTransformImp_XYZ2ART& axis)
    : metal_(std::move(metal)) {
    std::vector<Block> blocks;
    std::vector<const DomainGeometry*> meshes;
    for (const ZAQObject* domain : domains) {
        const std::string& path = domain->getPath();
        settings_[path] = describeBlock(*domain);
        const bool mayShareRow = isBlock(path) && !isMetal(path);
        const DomainGeometry* mesh = mayShareRow ? DataStorage::instance()->getDomainGeometry(path) : nullptr;
        if (!mesh)
            continue;
        blocks.emplace_back(*domain, axis);
        meshes.push_back(mesh);
    }
    std::vector<size_t> rows(blocks.size()); // the number of the first block in the row of each
    std::iota(rows.begin(), rows.end(), 0);
    if (blocks.size() > 1)
        for (const auto& [one, other] : findTouching(meshes, *OpenCases::getDI(meshes.front()->getName(), "")))
            if (!blocks[one].isWhole || !blocks[other].isWhole || blocks[one].isBeside(blocks[other])) {
                const auto [first, last] = std::minmax(rows[one], rows[other]);
                std::ranges::replace(rows, size_t(last), size_t(first));
            }
    std::map<size_t, size_t> numbers; // of the rows, by their first blocks
    for (size_t i = 0; i < blocks.size(); ++i) {
        const size_t row = numbers.emplace(rows[i], rows_.size()).first->second;
        rows_.resize(std::max(rows_.size(), row + 1));
        rows_[row].blocks.push_back(meshes[i]->getName());
        rowOf_[meshes[i]->getName()] = row;
    }
    for (const auto& [path, text] : settings_) {
        if (rowOf_.emplace(path, rows_.size()).second)
            rows_.push_back({{path}, "", {}});
        rows_[rowOf_[path]].description += text;
    }
    for (const ZAQObject* domain : domains)
        for (const ComponentSettings& settings : ComponentSettings::of(*domain))
            for (const char* kind : {"Hub", "Shroud", "Blade"})
                if (!settings.getObjects(kind).empty())
                    rows_[rowOf_[domain->getPath()]].kinds.insert(kind);
}

bool BladeRows::know(const ZAQObject& domain) const {
    const auto known = settings_.find(domain.getPath());
    return known != settings_.end() && known->second == describeBlock(domain);
}

BladeRows::Names BladeRows::getBlocks(const std::string& domain) const {
    const auto row = rowOf_.find(domain);
    return row == rowOf_.end() ? Names{domain} : rows_[row->second].blocks;
}

bool BladeRows::has(const std::string& domain, const std::string& kind) const {
    const auto row = rowOf_.find(domain);
    return row != rowOf_.end() && rows_[row->second].kinds.contains(kind);
}

bool BladeRows::isOutside(const std::string& domain) const {
    const auto row = rowOf_.find(domain);
    return row != rowOf_.end() && !rows_[row->second].isBetweenWalls() &&
           (isMetal(domain) || (isBlock(domain) && std::ranges::any_of(rows_, &Row::isBetweenWalls)));
}

std::string BladeRows::describe(const std::string& domain) const {
    const auto row = rowOf_.find(domain);
    return row == rowOf_.end() ? "" : rows_[row->second].description;
}

} // namespace yol
