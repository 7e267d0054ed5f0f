/*
 * Reads a mesh of one of several kinds and merges it into a repository's model. importMesh splits
 * a request into parts; each part is read into a new model of its own, is completed and named
 * there, and only then is combined with the existing model. Another database skips the reading
 * step, as the repository imports it itself. One outer transaction spans the parts, so a failure
 * in a later part also ends the work of the earlier ones.
 */
#include "gtm_common/import/Import.h"

#include "gtm_common/import/ImportedMesh.h"
#include "gtm_common/import/ImportPrograms.h"
#include "gtm_common/support/Debug.h"

namespace gtm {

namespace {

// A model of its own, not yet part of the database's.
struct Imported {
    Model* model = nullptr;
    std::vector<Assembly*> namedAssemblies;
};

// Each call creates another Model, so the second attempt of importDefinitionFile does not add to
// what the first one had half read.
Imported importByType(const Model& target, const ImportRequest& request, double tolerance) {
    const Routine routine("ImportedMesh_import", "Import a mesh into a GTM database.");
    routine.trace("File type        = %s\nFilename         = %s\nGeneric  options = %s\nSpecific options = %s\n"
                  "Units            = %s\n",
                  request.type, request.fileName, request.genericOptions, request.specificOptions, request.units);
    Imported imported;
    target.manager().transact([&] {
        imported.model = &Model::create(*target.repository);
        imported.model->relativeTolerance = tolerance;
        ImportedMesh mesh(*imported.model, request.units);
        if (request.type == "GTM_DIRECT")
            importFromDef(mesh, DefFile(request.fileName));
        else if (request.type == "GTM_INTERMEDIATE")
            importFromGMO(mesh, DefFile(request.fileName));
        else if (request.type == "GTM_PARTIAL_WQDB")
            importFromWQDB(mesh, request);
        else
            importUsingPandrel(mesh, request);
        // Must come last, as it purges and names what the reader above has gathered. The
        // ImportedMesh ends with this block; the model and the assembly pointers are used beyond
        // it.
        imported.namedAssemblies = mesh.completeModel();
    });
    return imported;
}

// The filter does without some data sets that the direct reader needs. A file with wrong numbers stays refused.
Imported importDefinitionFile(const Model& target, ImportRequest request, double tolerance) {
    std::string reason = "it can not be read directly";
    try {
        return importByType(target, request, tolerance);
    } catch (const NeedsImportFilter& need) {
        reason = need.reason;
    } catch (const Failure& failure) {
        if (failure.code != GTM_U_UNABLE_TO_READ_DATASET && failure.code != GTM_I_INTERNAL_ERROR)
            throw;
    }
    std::printf("%s is left to the import filter: %s.\n", request.fileName.c_str(), reason.c_str());
    // With this type importByType falls through to importUsingPandrel, which then asks for
    // "ImportDef.exe".
    request.type = "Def";
    return importByType(target, request, tolerance);
}

Imported importFromFile(const Model& target, const ImportRequest& request) {
    const double tolerance = target.matchingTolerance();
    try {
        return request.type == "GTM_DIRECT" ? importDefinitionFile(target, request, tolerance)
                                            : importByType(target, request, tolerance);
    } catch (const Failure& failure) {
        // Such a failure has the right code already, and its more exact message would be lost by
        // wrapping it again.
        if (failure.code == GTM_U_UNABLE_TO_IMPORT_MESH)
            throw;
        fail(GTM_U_UNABLE_TO_IMPORT_MESH, "Model_importFromFile",
             "Unable to import the requested mesh:\nType             = \"%s\".\nFile             = \"%s\".\nGeneric  "
             "options = \"%s\".\nSpecific options = \"%s\".\n",
             request.type, request.fileName, request.genericOptions, request.specificOptions);
    }
}

// One request for each model of a simulation database that is wanted.
std::vector<ImportRequest> splitIntoModels(ImportRequest request) {
    if (!request.type.starts_with("GTM_WQDB"))
        return {request};
    request.type = "GTM_PARTIAL_WQDB";
    // The space keeps the end of one option string and the start of the other from forming a
    // "-model" together. If a model has been chosen, the database is not queried for its number of
    // models.
    if ((request.genericOptions + " " + request.specificOptions).find("-model") != std::string::npos)
        return {request};
    std::vector<ImportRequest> requests(countModelsOfWQDB(request.fileName), request);
    // Models count from 0: three of them give "-model 0", "-model 1" and "-model 2". A count of
    // zero gives no requests, and nothing is imported.
    for (size_t model = 0; model < requests.size(); ++model)
        requests[model].genericOptions += format(" -model %d", model);
    return requests;
}

void addMesh(Repository& repository, const ImportRequest& request, std::vector<Assembly*>& assemblies) {
    Imported imported;
    if (request.type == "GTM") {
        imported.model = &repository.importDatabase(request.fileName);
        imported.namedAssemblies = imported.model->topology->assemblies;
    } else {
        imported = importFromFile(repository.model(), request);
    }
    // importMesh returns these pointers after the merge, so combine has to keep the assembly
    // objects alive.
    std::ranges::copy(imported.model->topology->assemblies, std::back_inserter(assemblies));
    try {
        repository.model().combine(*imported.model, imported.namedAssemblies);
    } catch (const Failure&) {
        fail(GTM_I_INTERNAL_ERROR, "Model_importMesh", "Unable to combine the imported model with the existing one.\n");
    }
}

} // namespace

std::vector<Assembly*> importMesh(Repository& repository, const ImportRequest& request) {
    std::vector<Assembly*> assemblies;
    repository.manager().transact([&] {
        for (const ImportRequest& part : splitIntoModels(request))
            addMesh(repository, part, assemblies);
    });
    return assemblies;
}

} // namespace gtm
