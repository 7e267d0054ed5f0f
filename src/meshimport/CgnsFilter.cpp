/*
 * Converts the volume meshes of a CGNS file into a SourceMesh. takeModel picks one base out of the
 * command options, or none for the whole file, and its result goes to readCgns. There a CgnsFilter
 * reads zone after zone: each adds its vertices and becomes one volume, while named faces and
 * groups are looked up by name, so that zones can share them. What had to be changed or left out
 * is gathered on the way and told at the end.
 */
#include "meshimport/Filters.h"
#include "meshimport/Messages.h"
#include "yol/DataInterfaceBase/ElementFaces.h"
#include "yol/DataInterfaceCGNS/CgnsContents.h"
#include "yol/DataInterfaceCGNS/CgnsMesh.h"
#include "yol/DataInterfaceCGNS/CgnsOrientation.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <stdexcept>

namespace meshimport {

namespace {

using yol::CgnsZone;
using Patch = CgnsZone::Patch;
namespace shape = yol::cgnsShape;

// The reader tells left from right in single precision, which far from the origin would be lost.
std::vector<float> relativeToFirst(std::span<const double> xyz) {
    // Subtracts in double and rounds only the difference. At 1000000 floats are 0.0625 apart, so
    // 1000000.001 and 1000000.002 would become equal, while their difference of 0.001 survives.
    // xyz[i % 3] is the first vertex's coordinate on the same axis.
    std::vector<float> relative(xyz.size());
    for (size_t i = 0; i < xyz.size(); ++i)
        relative[i] = float(xyz[i] - xyz[i % 3]);
    return relative;
}

class CgnsFilter {
  public:
    explicit CgnsFilter(const yol::CgnsFile& file) : file_(file) { mesh_.zonesAreBlocks = true; }

    // Moves the mesh out at the end, so a filter serves for one reading; the && makes the caller
    // give it up.
    SourceMesh read(const yol::CgnsNode* base) && {
        yol::CgnsContents contents(file_, {.onlyBase = base});
        if (contents.cases.size() > 1)
            warn("The file has several bases with volumes, which by their standard are meshes of their own. All have "
                 "been\nconverted together; the option '-ig \"-model N\"' takes one of them, counted from 0.");
        if (contents.zones.empty())
            throw std::runtime_error((base ? "The base " + base->name + " of " : "") + file_.path() +
                                     " holds surfaces, but no volume mesh.");
        mesh_.units = contents.units[1];
        for (CgnsZone& zone : contents.zones)
            readZone(zone, contents.zones);
        warnOfChanges(contents);
        return std::move(mesh_);
    }

  private:
    void readZone(CgnsZone& zone, std::span<const CgnsZone> all) {
        const std::vector<yol::CgnsElementSet> sets = findElementSets(zone);
        if (std::ranges::count(sets, int(shape::polyhedron), &yol::CgnsElementSet::shape) > 0)
            throw std::runtime_error("The zone " + zone.name + " has polyhedra. Only tetrahedra, pyramids, wedges " +
                                     "and\nhexahedra can be imported.");
        for (const yol::CgnsSection& section : zone.sections)
            if (section.hasDimension(zone.dimension) && section.hasMoreThanCorners)
                higherOrder_.insert(section.name);
        // These have to go before readCgnsMesh gets the zone, because the loop below pairs
        // zone.patches with geometry.faceSets by index.
        std::erase_if(zone.patches, [](const Patch& patch) { return patch.source == Patch::Source::remainingFaces; });

        const int first =
            mesh_.addVertices(zone.readVertices<double>(file_, 0), "GridCoordinates of zone " + zone.name);
        // A view into mesh_.coordinates, valid until the next zone adds its vertices.
        const std::span xyz = std::span(mesh_.coordinates).subspan(3 * size_t(first));
        trovdi::DIDomainGeometry geometry = readCgnsMesh(file_, zone, all, sets, relativeToFirst(xyz));
        std::vector<std::vector<char>> isTurned; // the solver would refuse elements that are inside out
        for (trovdi::DIElementSet& set : geometry.elementSets)
            turned_ += std::ranges::count(isTurned.emplace_back(yol::turnSingleElements(set, xyz.data())), true);

        // The index that this zone gets from the push_back at the end; no volume may be added in
        // between.
        const int volume = int(mesh_.volumes.size());
        for (size_t patch = 0; patch < zone.patches.size(); ++patch) {
            std::vector<Face>& faces = mesh_.namedFaces[findName(zone, zone.patches[patch])].faces;
            const std::vector<int>& found = geometry.faceSets[patch].data;
            // Three numbers per face: element set, element and face within the element. The first
            // two count from 1, so 1, 5, 3 becomes set 0, element 4, local face 3.
            for (size_t i = 0; i < found.size(); i += 3) {
                Face& face = faces.emplace_back(Face{volume, found[i] - 1, found[i + 1] - 1, found[i + 2]});
                // Turning an element reorders its corners and with them its faces, so the local
                // number has to follow.
                if (isTurned[face.set][face.element])
                    face.local = yol::turnedFace(geometry.elementSets[face.set].shapeType, face.local);
            }
        }
        for (const std::string& family : zone.families)
            findGroup(family, 3).volumes.push_back(volume);
        // The element sets are moved away here, so this stays behind the faces, which still ask
        // for their shape.
        mesh_.volumes.push_back({zone.name, first, geometry.vertexCount, std::move(geometry.elementSets)});
    }

    // A condition goes on through all zones that have its name; a joint is its zone's own.
    int findName(const CgnsZone& zone, const Patch& patch) {
        const std::string name = patch.donorZone.empty() ? patch.name : zone.name + " " + patch.name;
        // The size is taken before the push_back, so it is the new entry's index. The families are
        // part of the key: the same name with other families makes a second entry.
        const auto [entry, isNew] = names_.try_emplace({name, patch.families}, int(mesh_.namedFaces.size()));
        if (!isNew)
            return entry->second;
        mesh_.namedFaces.push_back({.name = name, .joint = patch.isOneToOne && patch.periodicKind == 0 ? 0 : -1});
        // Done for new entries only, so a condition that spans zones enters its families' groups
        // once.
        for (const std::string& family : patch.families)
            findGroup(family, 2).namedFaces.push_back(entry->second);
        return entry->second;
    }

    // The dimension keeps volumes and faces of one family apart, in two groups of the same name.
    // The reference holds only until the next call, which may grow the list.
    SourceMesh::Group& findGroup(const std::string& family, int dimension) {
        const auto [entry, isNew] = groups_.try_emplace({family, dimension}, mesh_.groups.size());
        if (isNew)
            mesh_.groups.push_back({family});
        return mesh_.groups[entry->second];
    }

    void warnOfChanges(const yol::CgnsContents& contents) const {
        const auto list = [](const std::set<std::string>& names) {
            return yol::StringUtilities::setToString(names, ',');
        };
        if (!higherOrder_.empty())
            warn("Quadratic and higher elements keep only their corners: " + list(higherOrder_) + ".");
        if (turned_ > 0)
            warn(std::to_string(turned_) + " elements were inside out and have been turned.");
        if (contents.isTwoDimensional())
            warn("The mesh is two-dimensional. It has become one layer of cells.");
        // Each text is both the key in contents.omissions and part of the sentence, so it has to
        // match the reader's wording exactly.
        for (const char* const kind :
             {"links that lead nowhere", "zones without coordinates", "elements of an unknown kind",
              "boundary conditions without faces", "boundary conditions that reach beyond their zone"})
            if (const auto found = contents.omissions.find(kind); found != contents.omissions.end())
                warn(std::string("The file has ") + kind + ", which have been left out: " + list(found->second) + ".");
    }

    const yol::CgnsFile& file_;
    SourceMesh mesh_;
    std::map<std::pair<std::string, Names>, int> names_; // with their families
    std::map<std::pair<std::string, int>, size_t> groups_;
    std::set<std::string> higherOrder_;
    int64_t turned_ = 0;
};

} // namespace

// Takes the option and its number out of the list. Without the option the result is null, which
// readCgns takes as all bases.
const yol::CgnsNode* takeModel(const yol::CgnsFile& file, std::vector<std::string>& options) {
    const auto option = std::ranges::find(options, "-model");
    if (option == options.end())
        return nullptr;
    if (option + 1 == options.end())
        throw std::runtime_error("The option -model lacks the number of a model, counted from 0.");
    const std::string wanted = option[1];
    options.erase(option, option + 2);
    const std::vector<const yol::CgnsNode*> models = file.root().all("CGNSBase_t");
    // Compared as text, so 1 fits but 01 doesn't.
    for (size_t number = 0; number < models.size(); ++number)
        if (wanted == std::to_string(number))
            return models[number];
    throw std::runtime_error("The database has no model " + wanted + ". Its models have the numbers 0 to " +
                             std::to_string(int64_t(models.size()) - 1) + ".");
}

SourceMesh readCgns(const yol::CgnsFile& file, const yol::CgnsNode* base) {
    return CgnsFilter(file).read(base);
}

} // namespace meshimport
