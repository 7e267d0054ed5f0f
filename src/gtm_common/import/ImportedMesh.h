#pragma once

#include "gtm_common/database/DefFile.h"
#include "gtm_common/model/Model.h"

namespace gtm {

// A mesh on its way from a file into an empty model. The reader of each kind of file makes the regions and their links,
// then the meshes; completeModel() names them.
class ImportedMesh {
  public:
    struct NamedRegions {
        std::string name;
        Regions regions;
    };
    // The elements of one set, as the solver's files have them.
    struct Elements {
        int type;
        std::vector<int> vertices;
    };

    ImportedMesh(Model& model, std::string units) : model(model), defaultUnits(std::move(units)) {}

    // Reading what both kinds of file have. Lists of regions are in the order of the file's numbers.

    void readRegionMap(const DefFile& file, const DataSetName& name);
    static void readPriorities(const DefFile& file, const DataSetName& name, const Regions& regions);
    // Each surface must bound one volume.
    static void readShells(const DefFile& file, const std::string& prefix, int base, const Regions& volumes,
                           const Regions& surfaces);
    static std::vector<double> readCoordinates(const DefFile& file, const DataSetName& name);
    static int elementType(const DefFile& file, const DataSetName& name, int code);
    // Vertices count from `base` in the file, from 0 in the result.
    static Elements readElements(const DefFile& file, const DataSetName& name, int type, int base, size_t vertexCount);
    static int localFace(const DefFile& file, const DataSetName& name, const ElementSet& set, int solverFace);

    // Gives a volume the vertices that its elements use, and their sets in this order.
    ElementMesh& addElementMesh(Region& volume, std::vector<Elements> sets, std::span<const double> coordinates,
                                const std::string& units);
    // The file's number, from 0, of each vertex of a volume, or in a surface's layout.
    const Array<int>& fileVerticesOf(const ElementMesh& mesh) const { return fileVertices_.at(&mesh); }
    Array<int> fileVerticesOf(const FaceMesh& mesh) const;
    // By the file's numbers, when both sides use the same vertices.
    std::optional<Match> matchSharedVertices(const FaceMeshPair& sides) const;

    // Returns the assemblies that have a name from the file.
    std::vector<Assembly*> completeModel();

    Model& model;
    const std::string defaultUnits;
    Regions regions;
    bool hasRegionMap = false;
    std::vector<Composite> composites;       // of the names in the file
    std::vector<NamedRegions> assemblyNames; // kept free in the name manager meanwhile

  private:
    void purgeEmptyRegions();
    void nameRegions();
    std::vector<Assembly*> restoreAssemblyNames();
    void addImportedComposites();
    void warnOfNumberedNames(const Names& compositeNames) const;

    std::unordered_map<const ElementMesh*, Array<int>> fileVertices_;
    Array<int> localVertices_; // while an element mesh is made: by the file's numbers
    std::set<std::string> purgedNames_;
    Names compositeNames_; // kept free in the name manager until the composites are made
};

// The direct reader leaves this definition file to the import filter.
struct NeedsImportFilter : Failure {
    explicit NeedsImportFilter(std::string reason) : Failure(GTM_U_UNABLE_TO_IMPORT_MESH), reason(std::move(reason)) {}
    std::string reason;
};

void importFromDef(ImportedMesh& mesh, const DefFile& file);
void importFromGMO(ImportedMesh& mesh, const DefFile& file);

} // namespace gtm
