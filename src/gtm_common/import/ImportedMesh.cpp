/*
 * Collects what the readers take from a file into one model, and then settles the names. The read
 * functions check a data set and turn its numbers into positions from 0; addElementMesh then gives
 * each volume its own compact vertices and remembers their numbers in the file, by which faces can
 * be matched later. When all is read, completeModel drops empty surfaces, names the regions, then
 * the assemblies, and last the composites. That order matters, because an assembly name that fits
 * no assembly becomes a composite, and composites refer to regions by their original names.
 */
#include "gtm_common/import/ImportedMesh.h"

#include "gtm_common/support/Debug.h"
#include "gtm_common/support/ZaqNames.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"

namespace gtm {

namespace {

// Marks a vertex that the current volume does not use. It has to be negative, since 0 is a valid
// local number.
constexpr int unused = -1;

// Of composites with one name the first counts.
void dropRepeatedComposites(std::vector<Composite>& composites) {
    // The members of the first definition of each name, against which later ones are compared.
    std::map<std::string, Names> first;
    std::string ignored;
    const auto list = [](int number, const std::string& name, const Names& members) {
        std::string text = format("[%d] %s\n", number, name);
        for (const std::string& member : members)
            text += "   " + member + "\n";
        return text;
    };
    std::erase_if(composites, [&](const Composite& composite) {
        const Names& members = composite.lists[0];
        const auto [earlier, isFirst] = first.emplace(composite.name, members);
        const Names& known = earlier->second;
        // A repetition that adds no member is dropped in silence. After "A" with p and q, another
        // "A" with only q goes unmentioned, but one with q and r is listed in the warning.
        if (!isFirst &&
            !std::ranges::all_of(members, [&](const auto& name) { return std::ranges::count(known, name); }))
            ignored += list(1, composite.name, known) + list(2, composite.name, members) + "\n";
        return !isFirst;
    });
    if (!ignored.empty())
        publish(GTM_W_INVALID_INPUT_IGNORED, "NameManager_addImportedComposites",
                "One or more imported composite name has more than one definition.\nThe second definition of the name "
                "has been ignored:\n\n%s",
                ignored);
}

} // namespace

// A map that can not be read costs only the composite names, not the import. hasRegionMap tells
// that the file has the data set, and stays true even then.
void ImportedMesh::readRegionMap(const DefFile& file, const DataSetName& name) {
    hasRegionMap = file.has(name);
    try {
        if (hasRegionMap)
            model.topology->nameManager->importPrimaryMap(splitLines(joinLines(file.readStrings(name))));
    } catch (const Failure&) {
        publish(
            GTM_W_INVALID_RESULT_IGNORED, "ImportedMesh_readRegionMap",
            "Unable to restore composite names from the primary region map.\nComposite names will be unavailable.\n");
    }
}

void ImportedMesh::readPriorities(const DefFile& file, const DataSetName& name, const Regions& regions) {
    // A missing data set, or one with another length than the regions, leaves the priorities as
    // they are.
    const std::vector<int> priorities = file.has(name) ? file.readInts(name) : std::vector<int>();
    for (size_t i = 0; i < regions.size() && priorities.size() == regions.size(); ++i)
        regions[i]->priority = priorities[i];
}

// Gives each volume its bounding surfaces, and refuses the file unless each surface is used
// exactly once. A surface between two volumes must therefore be there as two regions, one for each
// side.
void ImportedMesh::readShells(const DefFile& file, const std::string& prefix, int base, const Regions& volumes,
                              const Regions& surfaces) {
    const DataSetName name{prefix + "KSFVL"};
    const Lists shells = file.readLists(name, {prefix + "IPSFVL"}, volumes.size(), base, std::ssize(surfaces));
    std::vector<int> uses(surfaces.size());
    for (size_t volume = 0; volume < volumes.size(); ++volume) {
        Regions around;
        for (const int surface : shells[volume]) {
            around.push_back(surfaces[surface]);
            ++uses[surface];
        }
        volumes[volume]->setBoundingRegions(around);
    }
    for (size_t i = 0; i < surfaces.size(); ++i)
        if (uses[i] != 1)
            file.refuse(name, format("The surface \"%s\" bounds %s.", surfaces[i]->displayName(),
                                     uses[i] == 0 ? "no volume" : "more than one volume"));
}

std::vector<double> ImportedMesh::readCoordinates(const DefFile& file, const DataSetName& anyTime) {
    const DataSetName name = file.latest(anyTime);
    std::vector<double> coordinates = file.readDoubles(name);
    // An empty data set passes. Later code relies on whole triples, as it takes vertex v from
    // position 3 * v.
    if (coordinates.size() % 3 != 0 || !std::ranges::all_of(coordinates, isSoundCoordinate))
        file.refuse(name, "The data set does not hold three finite numbers for each vertex.");
    return coordinates;
}

int ImportedMesh::elementType(const DefFile& file, const DataSetName& name, int code) {
    const std::optional<int> type = ElementTopology::typeOfSolverCode(code);
    // refuse must not return, as the type is read without a further check below. The same holds
    // for localFace.
    if (!type)
        file.refuse(name, format("The element type %d is not recognised.", code));
    return *type;
}

ImportedMesh::Elements ImportedMesh::readElements(const DefFile& file, const DataSetName& name, int type, int base,
                                                  size_t vertexCount) {
    // The accepted range moves with the base: with base 1 and 10 vertices the file may use 1 to
    // 10, which become 0 to 9 below. Checking first means that the subtraction can give no index
    // outside the coordinates.
    Elements elements{type, file.readNumbers(name, base, static_cast<int>(vertexCount) - 1 + base)};
    if (elements.vertices.size() % ElementTopology::of(type).vertexCount() != 0)
        file.refuse(name,
                    format("The vertices do not make whole elements of type %s.", ElementTopology::of(type).name));
    yol::parallelFor(elements.vertices.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            elements.vertices[i] -= base;
    });
    return elements;
}

// The local number of a face is its place in the solver's list. If that were 4, 2, 3, 1, the
// solver's face 4 would be local face 0.
int ImportedMesh::localFace(const DefFile& file, const DataSetName& name, const ElementSet& set, int solverFace) {
    const std::vector<int>& faces = set.topology().solverFace;
    const auto found = std::ranges::find(faces, solverFace);
    if (found == faces.end())
        file.refuse(name, format("An element of type %s has no face %d.", set.topology().name, solverFace));
    return static_cast<int>(found - faces.begin());
}

// Makes the mesh of one volume from its element sets. The vertex numbers must be positions in the
// coordinates, as readElements leaves them. localVertices_ maps them to local numbers; it is kept
// between calls to save filling it for each volume, and all its entries must be unused at the
// start.
ElementMesh& ImportedMesh::addElementMesh(Region& volume, std::vector<Elements> sets,
                                          std::span<const double> coordinates, const std::string& units) {
    localVertices_.resize(std::max(localVertices_.size(), coordinates.size() / 3), unused);
    Array<int> used;
    // Marking with 0 lets each vertex enter the list once, however many elements share it. The
    // real local number replaces the mark below.
    for (const Elements& set : sets)
        for (const int vertex : set.vertices)
            if (std::exchange(localVertices_[vertex], 0) == unused)
                used.push_back(vertex);
    // Both ways give the used vertices in ascending order. With 1,600,000 entries, up to 99,999
    // used vertices are sorted; from 100,000 on the whole table is scanned, which finds the same
    // vertices by their marks.
    if (used.size() < localVertices_.size() / 16) {
        std::ranges::sort(used);
    } else { // looking at all is faster
        used.clear();
        for (int vertex = 0; vertex < std::ssize(localVertices_); ++vertex)
            if (localVertices_[vertex] != unused)
                used.push_back(vertex);
    }

    Array<double> own(3 * used.size());
    // Threads write to separate entries, because no vertex is in the list twice.
    yol::parallelFor(used.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            localVertices_[used[i]] = static_cast<int>(i);
            std::copy_n(&coordinates[3 * static_cast<size_t>(used[i])], 3, &own[3 * i]);
        }
    });
    ElementMesh& mesh = model.mesh->addElementMesh(volume, Vertices::create(model.manager(), std::move(own), units));

    for (Elements& set : sets) {
        // Moved out of the set, so that the file's numbers are freed after each set and not held
        // for all sets at once.
        const std::vector<int> solverOrder = std::move(set.vertices),
                               &places = ElementTopology::of(set.type).solverVertex;
        Array<int> vertices(solverOrder.size());
        // The grain is a multiple of the element's vertex count, because the loop takes each range
        // to begin with the first vertex of an element. With places 0, 2, 1 the element at
        // position 3 gets its vertices from 3, 5 and 4 of the solver's order.
        yol::parallelFor(vertices.size(), grain * places.size(), [&](size_t begin, size_t end) {
            for (size_t first = begin; first < end; first += places.size())
                for (size_t k = 0; k < places.size(); ++k)
                    vertices[first + k] = localVertices_[solverOrder[first + places[k]]];
        });
        mesh.addElementSet(set.type, std::move(vertices));
    }
    // Brings back the state that the next volume needs, touching only the entries that were
    // changed. It must come before the list is moved away.
    for (const int vertex : used)
        localVertices_[vertex] = unused;
    // Position i holds the number in the file of local vertex i, which fileVerticesOf looks up.
    fileVertices_[&mesh] = std::move(used);
    return mesh;
}

// The layout counts vertices within the element mesh, so the numbers of two volumes can not be
// compared until they are translated. If a volume uses file vertices 5, 9 and 12, its local vertex
// 1 becomes 9.
Array<int> ImportedMesh::fileVerticesOf(const FaceMesh& mesh) const {
    const Array<int>& numbers = fileVerticesOf(*mesh.elementMesh);
    Array<int> vertices = mesh.layout().vertices;
    for (int& vertex : vertices)
        vertex = numbers[vertex];
    return vertices;
}

// Two sides match if their vertices have the same numbers in the file, in whatever order; no
// coordinates are compared here. The numbers of both sides must come from one numbering. Without a
// permutation there is no match.
std::optional<Match> ImportedMesh::matchSharedVertices(const FaceMeshPair& sides) const {
    std::optional<Array<int>> map = findArrayPermutation(fileVerticesOf(*sides[0]), fileVerticesOf(*sides[1]));
    return map ? calculateFaceMap(sides, std::move(*map)) : std::nullopt;
}

std::vector<Assembly*> ImportedMesh::completeModel() {
    const Routine routine("ImportedMesh_new", "Create a new imported mesh.");
    purgeEmptyRegions();

    // Until they are named, assemblies must not take the name of anything else.
    size_t longest = 0;
    for (const Region* const region : regions)
        longest = std::max(longest, zaqEncodeName(region->baseName).size());
    for (const Composite& composite : composites)
        longest = std::max(longest, zaqEncodeName(composite.name).size());
    // One letter longer than the longest encoded name of a region or composite, so it can equal
    // none of them: if the longest has 5 letters, this is "zzzzzz".
    if (!composites.empty() || !assemblyNames.empty())
        model.topology->nameManager->defaultAssemblyName = std::string(longest + 1, 'z');

    nameRegions();
    const std::vector<Assembly*> named = restoreAssemblyNames();
    addImportedComposites();
    // Only after the purge, so that no empty surface gets a visual.
    for (const Region* const surface : model.mesh->faceMeshes.keys())
        model.representation->addVisual(*model.mesh->faceMeshes.find(surface));

    routine.trace("Number of regions    = %d\nNumber of 3D regions = %d\nNumber of 2D regions = %d\n", regions.size(),
                  model.topology->regions[3].size(), model.topology->regions[2].size());
    for (const Region* const region : regions)
        routine.trace("  %s %dd \"%s\"\n", region->uuid(), region->dimensionality, region->name);
    routine.trace("Number of composite names = %d\n", composites.size());
    for (const Composite& composite : composites)
        routine.trace("  \"%s\" = \"%s\" [%d]\n", composite.name,
                      yol::StringUtilities::vectorToString(composite.lists[0], "\" + \""), composite.lists[0].size());
    routine.trace("m_haveRegionAtlas = %d\nNumber of recovered assemblies = %d\n", hasRegionMap, named.size());
    for (const Assembly* const assembly : named)
        routine.trace("  %s\n", assembly->name);
    return named;
}

void ImportedMesh::purgeEmptyRegions() {
    for (Region* const region : regions)
        if (const FaceMesh* const mesh = model.mesh->faceMeshes.find(region); mesh && mesh->size() == 0) {
            // Remembered for addImportedComposites, where a composite may still list the surface
            // as a member.
            purgedNames_.insert(region->baseName);
            model.removeSurface(*region);
        }
    // Done after the loop, which still walks the list. The removed regions are asked whether they
    // are alive, so the objects themselves must still be readable here.
    std::erase_if(regions, std::not_fn(&Region::isAlive));
}

// Names may become equal in the command language. Those that need no change stay as they are, the others get numbers.
void ImportedMesh::nameRegions() {
    NameManager& names = *model.topology->nameManager;
    std::set<std::string> regionNames;
    for (const Region* const region : regions)
        regionNames.insert(region->baseName);
    // Composite names that the encoding leaves alone are reserved before any region is named.
    // Otherwise a region whose encoded name is the same could take one first. Empty composites and
    // those that share a region's name are passed over, as they are dropped later. Only
    // reservations that succeeded are noted, to be released again.
    for (const Composite& composite : composites)
        if (!composite.lists[0].empty() && !regionNames.contains(composite.name) && isKeptByZaq(composite.name) &&
            names.reserveName(zaqEncodeName(composite.name)))
            compositeNames_.push_back(zaqEncodeName(composite.name));

    // Names are handed out in this order, so it decides which of several rivals keeps its name.
    // Regions with the same original name stay in the order they had.
    std::ranges::stable_sort(regions, {}, [](const Region* region) -> const std::string& { return region->baseName; });
    model.topology->buildAssemblies(regions);
    for (Region* const region : regions)
        names.restoreOriginalName(*region);
}

// Finds for each recorded name the assembly that has exactly the recorded regions. If a name was
// recorded for a and b but the assembly also holds c, it becomes a composite of a and b. So does a
// second name for an assembly that has been named already.
std::vector<Assembly*> ImportedMesh::restoreAssemblyNames() {
    const Routine routine("ImportedMesh_restoreAssemblyNames", "Restore imported assembly names.");
    NameManager& names = *model.topology->nameManager;
    std::vector<Assembly*> named;
    for (auto& [name, members] : assemblyNames) {
        names.removeName(name);
        // Purged surfaces would spoil the comparison, as the assembly is compared with the members
        // that are left.
        std::erase_if(members, std::not_fn(&Region::isAlive));
        Assembly* const assembly = members.empty() ? nullptr : members[0]->assembly;
        if (assembly && !std::ranges::count(named, assembly) && !zaqEncodeName(name).empty() &&
            sortedByName(assembly->regions) == sortedByName(members)) {
            names.changeAssemblyName(*assembly, zaqEncodeName(name));
            named.push_back(assembly);
            routine.trace("Identified assembly \"%s\" [status = %d]\n", name, 1);
            continue;
        }
        Names memberNames;
        // Original names, as in the composites of the file; addImportedComposites translates both
        // kinds through one map.
        for (const Region* const member : members)
            memberNames.push_back(member->baseName);
        composites.push_back(Composite::unionOf(name, memberNames));
    }
    return named;
}

void ImportedMesh::addImportedComposites() {
    std::map<std::string, std::string> renamed;
    // If regions share an original name, the first one stands for it.
    for (const Region* const region : regions)
        renamed.emplace(region->baseName, region->name);
    dropRepeatedComposites(composites);
    // Comes before the check for empty composites, since a composite may lose its last member
    // here. A purged name stays a member if a living region has the same name.
    for (Composite& composite : composites)
        std::erase_if(composite.lists[0], [&](const std::string& member) {
            return isBlank(member) || (purgedNames_.contains(member) && !renamed.contains(member));
        });

    std::string clashes;
    std::erase_if(composites, [&](const Composite& composite) {
        const auto region = renamed.find(composite.name);
        // An empty composite goes, and so does one whose encoded name is empty. One named like a
        // region goes too, with a warning unless it has that region as its only member and thus
        // adds nothing.
        if (composite.lists[0].empty() || region == renamed.end())
            return composite.lists[0].empty() || zaqEncodeName(composite.name).empty();
        if (composite.lists[0] != Names{composite.name})
            clashes += composite.name + "\n";
        return true;
    });
    if (!clashes.empty())
        publish(GTM_W_INVALID_INPUT_IGNORED, "NameManager_addImportedComposites",
                "One or more imported composite names have been ignored as\nthey clash with an imported primitive "
                "name:\n\n%s",
                clashes);

    // The reserved names are released just before the composites ask for them, or they would find
    // their own names taken.
    for (const std::string& name : compositeNames_)
        model.topology->nameManager->removeName(name);
    // Names that the encoding leaves alone come first, and so have the first choice over names
    // that only become equal to them.
    std::ranges::stable_partition(composites, isKeptByZaq, &Composite::name);
    Names wanted;
    for (const Composite& composite : composites)
        wanted.push_back(zaqEncodeName(composite.name));
    // Has to follow the order of composites, as warnOfNumberedNames pairs the two lists by
    // position.
    const Names given = model.topology->nameManager->addComposites(composites, wanted, std::move(renamed));
    warnOfNumberedNames(given);
}

void ImportedMesh::warnOfNumberedNames(const Names& compositeNames) const {
    std::string list;
    const auto compare = [&](const std::string& original, const std::string& name) {
        // A name changed by the encoding alone is not listed. One that is encoded as "wall" but
        // ended up as "wall2" is.
        if (const std::string encoded = zaqEncodeName(original); !encoded.empty() && encoded != name)
            list += format("  \"%s\" is \"%s\"\n", original, name);
    };
    for (const Region* const region : regions)
        compare(region->baseName, region->name);
    for (size_t i = 0; i < composites.size(); ++i)
        compare(composites[i].name, compositeNames[i]);
    if (!list.empty())
        publish(GTM_W_INVALID_INPUT_IGNORED, "NameManager_createUniqueRegionName",
                "Some names of the mesh are taken in the command language, and have got a\nnumber there:\n\n%s", list);
}

} // namespace gtm
