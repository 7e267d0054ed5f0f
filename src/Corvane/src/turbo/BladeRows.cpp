/*
 * Sorts the domains of a case into blade rows and tells which rows lie beside the main flow. The
 * constructor first sorts the joints between the meshes into cuts, planes, openings and sliding
 * joints, and then arrange() merges blocks that touch at cuts. Each row collects its walls and
 * ends, and from these and the joints the last two steps judge the flow. The joints are found
 * once, while arrange() may run again with the same domains. The queries only look up what it left
 * behind, and they also answer for domains it never saw.
 */
#include "Corvane/src/turbo/BladeRows.h"

#include "Corvane/src/objects/MeshBlocks.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/isCgns.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "Corvane/src/turbo/CTransformImp_XYZ2ART.h"
#include "yol/Exception/Exceptions.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <numeric>

namespace yol {

namespace {

// The order counts: Block reads the last two as outlines[2 + end], so that end 0 is the inlet and
// end 1 the outlet.
constexpr std::array outlines = {"Hub", "Shroud", "Inlet", "Outlet"};

// By the user.
bool isLeftOut(const ZAQObject& domain) {
    const std::set<std::string> ignored = StringUtilities::stringToSet(domain.getValue("Components to Ignore"), ',');
    // A domain with several components is left out only if the user ignores all of them; one that
    // remains keeps it in.
    return std::ranges::all_of(ComponentSettings::of(domain),
                               [&](const ComponentSettings& component) { return ignored.contains(component.name); });
}

// A domain with what tells whether it can be a row by itself.
struct Block {
    Block(const ZAQObject& domain, const CTransformImp_XYZ2ART& axis)
        : settings(ComponentSettings::of(domain).front()), isOut(isLeftOut(domain)),
          isWhole(std::ranges::none_of(outlines, [&](const char* kind) { return settings.getObjects(kind).empty(); })) {
        try {
            // The ends stay at their defaults unless all four outlines are there, so they mean
            // nothing without isWhole.
            for (const size_t end : {0, 1})
                if (isWhole)
                    ends[end] = findMiddle(settings.getGeometries(outlines[2 + end]), axis);
        } catch (const data::notFound&) { // which is told when the component is made
            isWhole = false;
        }
    }

    // Blocks behind each other touch where one ends and the other begins.
    bool isBeside(const Block& other) const {
        // Say this block runs from 0 to 1 along the axis. Another from 0 to 1 has its inlet 0
        // away, less than 1, and is beside it. One from 1 to 2 has its inlet 1 away from this
        // inlet but 0 from this outlet, so it is behind.
        const auto distance = [&](size_t own, size_t theirs) { return (other.ends[theirs] - ends[own]).length(); };
        return distance(0, 0) < std::min(distance(0, 1), distance(1, 0));
    }

    // Must stay declared before isWhole, whose initialiser reads it: members are initialised in
    // the order of their declaration.
    ComponentSettings settings;
    bool isOut;
    bool isWhole;
    std::array<MeridionalPoint, 2> ends; // of a whole one

  private:
    static MeridionalPoint findMiddle(const std::vector<const Geometry*>& surfaces, const CTransformImp_XYZ2ART& axis) {
        MeridionalPoint sum;
        size_t count = 0;
        for (const Geometry* surface : surfaces)
            for (const Triplet& vertex : surface->getVertices()) {
                // Averaged in the meridional plane, where the angle round the axis drops out.
                // Blocks side by side round the axis thus get nearly the same middle.
                sum = sum + axis.toMeridional(vertex);
                ++count;
            }
        // Without vertices the divisor is 1, so there is no division by zero.
        return sum * (1 / static_cast<double>(std::max<size_t>(count, 1)));
    }
};

bool isJoint(const std::string& region) {
    // A region without an object is no joint, so arrange() counts it as an outer end.
    const ZAQObject* object = ObjectDB::instance()->getObjectByPath(region);
    return object && object->getValue("Boundary Type") == "INTERFACE";
}

} // namespace

// A text that changes with the settings, the shape of the mesh or the user's choice. know()
// compares it with the stored one to see whether the rows are out of date. What is no block has an
// empty text, so it never looks changed.
static std::string describeBlock(const ZAQObject& domain) {
    if (!isBlock(domain.getPath()))
        return "";
    const DomainGeometry* mesh = DataStorage::instance()->getDomainGeometry(domain.getPath());
    return ComponentSettings::of(domain).front().describe() + std::to_string(mesh ? mesh->getShape() : 0) +
           (isLeftOut(domain) ? " ignored\n" : "\n");
}

BladeRows::BladeRows(const std::vector<const ZAQObject*>& domains, std::set<std::string> metal,
                     const CTransformImp_XYZ2ART& axis)
    : metal_(std::move(metal)) {
    // Needs metal_, which the initialiser has filled by now, and must come before arrange(), which
    // reads the joints.
    findJoints(domains, axis);
    arrange(domains, axis);
}

void BladeRows::findJoints(const std::vector<const ZAQObject*>& domains, const CTransformImp_XYZ2ART& axis) {
    std::vector<const DomainGeometry*> meshes;
    for (const ZAQObject* domain : domains)
        if (const std::string& path = domain->getPath(); isBlock(path) && !isMetal(path))
            if (const DomainGeometry* mesh = DataStorage::instance()->getDomainGeometry(path))
                meshes.push_back(mesh);
    // One mesh has nothing to touch, and with none meshes.front() below would be invalid.
    if (meshes.size() < 2)
        return;
    TROVDIImp& results = *OpenCases::getDI(meshes.front()->getName(), "");
    const BlockJoints joints = BlockJoints::find(meshes, results, axis);
    const std::vector<size_t> frames = StationaryFrame::findFrames(meshes, results);
    // A joint within one frame may lie inside a row, so it is a cut. Between two frames it always
    // separates rows, and arrange() never merges across it.
    for (const auto& [one, other] : joints.cuts)
        (frames[one] == frames[other] ? cuts_ : planes_).emplace(meshes[one]->getName(), meshes[other]->getName());
    for (const auto& [one, other] : joints.openings)
        openings_.emplace(meshes[one]->getName(), meshes[other]->getName());
    endsOfOpenings_ = joints.endsOfOpenings;
    // Comes last, since match() looks into the three sets filled above.
    findSlidingJoints(results);
}

void BladeRows::findSlidingJoints(TROVDIImp& results) {
    const auto& boundaries = results.getBoundaryGeometryInfoMap(false);
    const auto findDomains = [&](const Names& side) {
        std::set<std::string> found;
        for (const std::string& path : side)
            if (const auto boundary = boundaries.find(path); boundary != boundaries.end())
                found.insert(boundary->second.domains.begin(), boundary->second.domains.end());
        std::erase_if(found, [&](const std::string& domain) { return isMetal(domain); });
        return found;
    };
    // Only pairs that no matching mesh explains are kept. A pair may be stored in both orders,
    // which does no harm, as its rows end up in sets.
    for (const trovdi::DIDomainInterfaceInfo& joint : results.getPeriodicInfo())
        if (!joint.isPeriodic)
            for (const std::string& one : findDomains(joint.side1))
                for (const std::string& other : findDomains(joint.side2))
                    if (one != other && !match(one, other))
                        slidingJoints_.emplace(one, other);
}

bool BladeRows::match(const std::string& one, const std::string& other) const {
    // Each pair is stored in one order only, so both are tried.
    return std::ranges::any_of(std::array{&cuts_, &planes_, &openings_}, [&](const PathPairs* pairs) {
        return pairs->contains({one, other}) || pairs->contains({other, one});
    });
}

void BladeRows::arrange(const std::vector<const ZAQObject*>& domains, const CTransformImp_XYZ2ART& axis) {
    settings_.clear();
    rowOf_.clear();
    rows_.clear();
    std::set<std::string> touching;
    for (const auto& [one, other] : cuts_)
        touching.insert({one, other});
    std::map<std::string, Block> blocks;
    std::map<std::string, size_t> rows; // numbers that the blocks of one have in common
    for (const ZAQObject* domain : domains) {
        const std::string& path = domain->getPath();
        settings_[path] = describeBlock(*domain);
        // The size is taken before the insertion, so the domains start with 0, 1, 2 and so on,
        // each a row of its own.
        rows.emplace(path, rows.size());
        if (touching.contains(path))
            blocks.emplace(path, Block(*domain, axis));
    }
    // Starts with the planes; cuts that turn out to separate two rows are added below.
    PathPairs neighbours = planes_;
    for (const auto& cut : cuts_) {
        // Throws when a domain of a cut is not in the list, so a later call must pass all domains
        // that the joints were found for.
        const Block &one = blocks.at(cut.first), &other = blocks.at(cut.second);
        // Blocks stay apart if either is left out, or if both are whole and one is behind the
        // other. If one lacks an outline, it can't be a row by itself and is merged.
        if (one.isOut || other.isOut || (one.isWhole && other.isWhole && !one.isBeside(other))) {
            neighbours.insert(cut);
            continue;
        }
        // Copies, since the loop overwrites the numbers. With a, b and c at 0, 1 and 2, the cut
        // a-b makes b 0, and then b-c makes c 0 as well.
        const size_t first = rows.at(cut.first), last = rows.at(cut.second);
        for (auto& [path, row] : rows)
            if (row == last)
                row = first;
    }
    // Merging leaves gaps. This maps the numbers to indices of rows_ in the order of the domains:
    // 0, 0, 2 become 0, 0, 1.
    std::map<size_t, size_t> numbers;
    for (const ZAQObject* domain : domains) {
        const size_t row = numbers.emplace(rows.at(domain->getPath()), rows_.size()).first->second;
        rows_.resize(std::max(rows_.size(), row + 1));
        rows_[row].blocks.push_back(domain->getPath());
        // Blocks that are left out are never merged, so all blocks of a row agree here.
        rows_[row].isLeftOut = isLeftOut(*domain);
        rowOf_[domain->getPath()] = row;
        for (const ComponentSettings& settings : ComponentSettings::of(*domain)) {
            for (const char* kind : {"Hub", "Shroud", "Blade"})
                if (!settings.getObjects(kind).empty())
                    rows_[row].kinds.insert(kind);
            for (const char* kind : {"Inlet", "Outlet"})
                for (const std::string& region : settings.getObjects(kind)) {
                    const bool isOuter = !isJoint(region);
                    if (isOuter)
                        rows_[row].outerEnds.insert(kind);
                    // A joint whose other side is already known doesn't count as an end, or
                    // markWhatIsBesideFlow() would count it twice: as an end and as a neighbour.
                    if (isOuter || leadsOn(region, domain->getPath()))
                        rows_[row].ends.insert(kind);
                }
        }
    }
    // The map is sorted by path, so the description doesn't depend on the order of the domains.
    for (const auto& [path, text] : settings_)
        rows_[rowOf_[path]].description += text;
    markWhatIsBesideFlow(neighbours);
}

// Joints may be called inlet or outlet. Where the meshes match there, it is known what they are.
bool BladeRows::leadsOn(const std::string& joint, const std::string& domain) const {
    // The object exists: the caller asks only for regions that isJoint() has found to be joints.
    const Names opposite = StringUtilities::stringToVector(
        ObjectDB::instance()->getObjectByPath(joint)->getValue("Opposite Boundary List"), ',');
    const auto isKnown = [&](const std::string& other) { return isMetal(other) || match(domain, other); };
    // One known domain on the other side is enough to say no. With no opposite boundary listed,
    // the joint leads on.
    return !std::ranges::any_of(opposite, [&](const std::string& path) {
        const GeometricZAQObject* side = GeometricZAQObject::find(path);
        return side && std::ranges::any_of(side->getDomainNameList(), isKnown);
    });
}

// Air may pass through a wall on its way from one row to another, so there may be several flow paths.
void BladeRows::markWhatIsBesideFlow(const PathPairs& neighbours) {
    std::vector<std::set<size_t>> beside(rows_.size());
    std::vector<size_t> paths(rows_.size()); // of rows that the flow passes one after the other
    std::iota(paths.begin(), paths.end(), 0);
    for (const auto& [one, other] : neighbours)
        if (const size_t a = rowOf_[one], b = rowOf_[other]; a != b) {
            beside[a].insert(b);
            beside[b].insert(a);
            // The copies are needed: replace() takes its values by reference, and these would
            // change while it writes to the same vector.
            std::ranges::replace(paths, size_t(paths[a]), size_t(paths[b]));
        }
    // Starts from the finished paths, so that a network always holds whole paths. The numbers are
    // still indices of rows and can index the vectors below.
    std::vector<size_t> networks = paths; // of paths that openings join
    for (const auto& [one, other] : openings_)
        std::ranges::replace(networks, size_t(networks[rowOf_[one]]), size_t(networks[rowOf_[other]]));

    // In ascending order of strength, as std::max and < compare them below.
    enum Flow : uint8_t { none, throughRow, throughAll };  // as far as the ends are known
    std::vector<std::set<std::string>> ends(rows_.size()); // of each path
    std::vector<Flow> flows(rows_.size(), none), strongest = flows;
    for (size_t row = 0; row < rows_.size(); ++row) {
        ends[paths[row]].insert(rows_[row].ends.begin(), rows_[row].ends.end());
        // The flow passes a row that has two ways or more, such as one neighbour and an inlet. A
        // row with a single neighbour and no end is a dead end.
        if (beside[row].size() + rows_[row].ends.size() > 1)
            flows[paths[row]] = throughRow;
    }
    // A second loop, because the ends of a path are complete only after all its rows have been
    // seen.
    for (size_t row = 0; row < rows_.size(); ++row) {
        Flow& flow = flows[paths[row]];
        if (ends[paths[row]].size() > 1)
            flow = throughAll;
        strongest[networks[row]] = std::max(strongest[networks[row]], flow);
    }
    // A plenum with none beside a path with throughAll is marked. A path alone in its network
    // equals the strongest and never is.
    for (size_t row = 0; row < rows_.size(); ++row)
        rows_[row].isBesideFlow = flows[paths[row]] < strongest[networks[row]];
    markWhatSlidesBesideFlow(networks);
}

// A rotor's meshes may have turned on, so that none matches behind it. What joins nothing but wells there is one, too.
void BladeRows::markWhatSlidesBesideFlow(const std::vector<size_t>& networks) {
    std::map<size_t, std::set<std::string>> ends;
    for (size_t row = 0; row < rows_.size(); ++row)
        ends[networks[row]].insert(rows_[row].outerEnds.begin(), rows_[row].outerEnds.end());
    std::map<size_t, std::set<size_t>> behind; // the rows, by the network that slides on them
    // The results may name domains that were not passed to arrange(); such pairs are skipped.
    for (const auto& [one, other] : slidingJoints_)
        if (const auto a = rowOf_.find(one), b = rowOf_.find(other); a != rowOf_.end() && b != rowOf_.end())
            if (const size_t from = networks[a->second], to = networks[b->second]; from != to) {
                behind[from].insert(b->second);
                behind[to].insert(a->second);
            }
    // Marking one network may free the next: if B slides only on A, and C only on B, C can follow
    // once B is marked. It ends because flags are only ever set here, never cleared.
    for (bool mayFindMore = true; mayFindMore;) {
        mayFindMore = false;
        for (const auto& [network, others] : behind)
            if (ends[network].size() < 2 &&
                std::ranges::all_of(others, [&](size_t row) { return rows_[row].isBesideFlow; }))
                for (size_t row = 0; row < rows_.size(); ++row)
                    if (networks[row] == network && !rows_[row].isBesideFlow)
                        rows_[row].isBesideFlow = mayFindMore = true;
    }
}

bool BladeRows::know(const ZAQObject& domain) const {
    const auto known = settings_.find(domain.getPath());
    return known != settings_.end() && known->second == describeBlock(domain);
}

BladeRows::Names BladeRows::getBlocks(const std::string& domain) const {
    const auto row = rowOf_.find(domain);
    // An unknown domain counts as a row by itself.
    return row == rowOf_.end() ? Names{domain} : rows_[row->second].blocks;
}

bool BladeRows::has(const std::string& domain, const std::string& kind) const {
    const auto row = rowOf_.find(domain);
    return row != rowOf_.end() && rows_[row->second].kinds.contains(kind);
}

bool BladeRows::isOutside(const std::string& domain) const {
    const auto row = rowOf_.find(domain);
    return row != rowOf_.end() && !rows_[row->second].isBetweenWalls() && (isMetal(domain) || isCgns(domain));
}

bool BladeRows::isBesideFlow(const std::string& domain) const {
    const auto row = rowOf_.find(domain);
    return row != rowOf_.end() && rows_[row->second].isBesideFlow;
}

bool BladeRows::mayHaveWalls(const std::string& domain) const {
    const auto row = rowOf_.find(domain);
    return row != rowOf_.end() && !isMetal(domain) && !rows_[row->second].isBesideFlow && !rows_[row->second].isLeftOut;
}

std::string BladeRows::describe(const std::string& domain) const {
    const auto row = rowOf_.find(domain);
    return row == rowOf_.end() ? "" : rows_[row->second].description;
}

} // namespace yol
