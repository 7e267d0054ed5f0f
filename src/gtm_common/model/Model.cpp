/*
 * Merges surfaces of a model while keeping its topology, mesh and visuals in step. mergeRegions
 * sorts the surfaces into groups that can each become one, builds a replacement with face mesh and
 * visual for each group, and connects the replacements of two sides again by matching their
 * meshes. The three parts share one Topology, and a surface is added to and removed from all of
 * them together. The rest creates, combines and exchanges whole models.
 */
#include "gtm_common/model/Model.h"

#include "gtm_common/support/Debug.h"
#include "gtm_common/support/Program.h"
#include "gtm_common/support/ZaqNames.h"

namespace gtm {

namespace {

// Surfaces that can be one: those of a shell that are glued to the same shells, or connected to the same shell.
struct Group {
    const Shell* shell;
    std::set<const Shell*> gluedShells;
    const Shell* connectedShell;
    Regions surfaces = {};
    Regions partners = {};
};

std::vector<Group> groupSurfaces(const Regions& surfaces) {
    std::vector<Group> groups;
    std::set<const Region*> taken;
    for (Region* surface : surfaces) {
        Region* partner = surface->connectedNeighbour();
        // If both sides of a connection are listed they give one pair, as the first side met also
        // marks the other as taken.
        if (!taken.insert(surface).second)
            continue;
        taken.insert(partner);
        std::set<const Shell*> glued;
        for (const Region* const neighbour : surface->gluedNeighbours())
            glued.insert(neighbour->shell);
        const auto find = [&](const Region* own, const Region* other) {
            return std::ranges::find_if(groups, [&](const Group& group) {
                return group.shell == own->shell && group.gluedShells == glued &&
                       group.connectedShell == (other ? other->shell : nullptr);
            });
        };
        // Pairs listed in mixed order still share a group. After A1 connected to B1 has made the
        // group of shells A and B, B2 connected to A2 finds none for B and A, so the pair is
        // turned round and A2 joins A1.
        if (partner && find(surface, partner) == groups.end() && find(partner, surface) != groups.end())
            std::swap(surface, partner);
        const auto found = find(surface, partner);
        Group& group = found != groups.end()
                           ? *found
                           : groups.emplace_back(Group{surface->shell, glued, partner ? partner->shell : nullptr});
        group.surfaces.push_back(surface);
        if (partner)
            group.partners.push_back(partner);
    }
    return groups;
}

// The sources must not be empty and must lie in one shell, since the new surface takes the
// assembly and shell of the first.
FaceMesh& replaceSurfaces(Model& model, const std::string& name, const Regions& sources) {
    Region& surface = Region::create(model.manager(), zaqUnencodeName(name), 2);
    model.topology->addRegion(surface, model.topology->nameManager->makeUniqueName(name));
    surface.addToAssembly(*sources[0]->assembly);
    surface.addToShell(*sources[0]->shell);

    std::vector<FaceMesh*> meshes;
    for (const Region* const source : sources)
        meshes.push_back(model.mesh->faceMeshes.find(source));
    FaceMesh& mesh = model.mesh->addFaceMesh(surface);
    mesh.addFacesOf(meshes);
    model.representation->addVisual(mesh);

    for (Region* const source : sources) {
        // The gluings are taken over before the source that holds them is removed.
        for (Region* const neighbour : source->gluedNeighbours())
            surface.glueNeighbour(*neighbour);
        model.removeSurface(*source);
    }
    return mesh;
}

} // namespace

Model& Model::create(Object& repository) {
    StateManager& manager = repository.manager();
    Model& model = manager.create<Model>();
    model.repository = &repository;
    model.mesh = &manager.create<Mesh>();
    model.representation = &manager.create<Representation>();
    model.topology = model.mesh->topology = model.representation->topology = &Topology::create(manager);
    return model;
}

double Model::matchingTolerance() const {
    const std::string text = Program::readEnvironmentVariable("GTM_OVERRIDE_MATCHING_TOLERANCE").value_or("");
    double tolerance = 0;
    // Text without a number, a negative value, infinity and NaN leave the model's own tolerance in
    // force; 0 is accepted.
    if (std::sscanf(text.c_str(), "%le", &tolerance) != 1 || !isTolerance(tolerance))
        return relativeTolerance;
    std::printf("\nThe relative tolerance used in all mesh matching has been overridden\nby the environment variable "
                "GTM_OVERRIDE_MATCHING_TOLERANCE. The new\nvalue is\n           %le\n\n",
                tolerance);
    return tolerance;
}

void Model::combine(Model& other, const std::vector<Assembly*>& keepingNames) {
    topology->combine(*other.topology, keepingNames);
    representation->combine(*other.representation);
    mesh->combine(*other.mesh);
    other.destroy();
}

Regions Model::mergeRegions(const std::string& name, const Regions& surfaces) {
    const Routine routine("Model_modifyRegions", "Modify the underlying topology of a model.");
    const std::vector<Group> groups = groupSurfaces(surfaces);
    const size_t connected = std::ranges::count_if(groups, [](const Group& group) { return group.connectedShell; });
    routine.trace("No. of components with no direct connections = %d\n"
                  "No. of components with    direct connections = %d\n",
                  groups.size() - connected, connected);
    NameManager& names = *topology->nameManager;
    // A group makes one surface, or two if it is connected. One connected group gives 1 + 1 = 2
    // and needs a composite; a single unconnected one gives 1, and its surface is named directly.
    const std::string compositeName = groups.size() + connected > 1 ? names.makeUniqueName(name) : "";
    // Reserved before the surfaces are made, as each of them asks for a unique name based on the
    // same one.
    if (!compositeName.empty())
        names.reserveName(compositeName);

    Regions made;
    for (const Group& group : groups) {
        FaceMesh& own = replaceSurfaces(*this, name, group.surfaces);
        made.push_back(own.region);
        if (group.partners.empty())
            continue;
        FaceMesh& other = replaceSurfaces(*this, name, group.partners);
        made.push_back(other.region);
        // The replacements are joined only if their meshes match and the topology accepts the
        // connection. Otherwise the assembly is split and no interface map is added.
        std::optional<Match> match = matchFaceMeshes({&own, &other}, {}, matchingTolerance());
        if (match && own.region->connectNeighbour(*other.region))
            mesh->addInterfaceMap(std::move(*match));
        else
            topology->splitAssembly(*own.region);
    }
    if (!compositeName.empty())
        names.createCompositeName(Composite::unionOf(compositeName, namesOf(made)));
    return made;
}

void Model::removeSurface(Region& surface) {
    // Visual and mesh go first, because both are found by the region.
    representation->removeVisual(surface);
    mesh->removeSurface(surface);
    surface.remove();
}

void Model::exchange(Attributes& attributes) {
    attributes("topology", topology);
    attributes("representation", representation);
    attributes("mesh", mesh);
    attributes("repository", repository);
    std::vector<double> parameters{relativeTolerance};
    attributes("dParameters", parameters);
    // A missing, negative or non-finite value gives the default.
    relativeTolerance = parameters.empty() || !isTolerance(parameters[0]) ? defaultTolerance : parameters[0];
}

} // namespace gtm
