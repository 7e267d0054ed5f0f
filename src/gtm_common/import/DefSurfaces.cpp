/*
 * Turns lists of element faces, kept per surface in faces_, into face meshes that each lie on one
 * volume. The lists come in through setFaces zone by zone, addJoints then adds a connected pair of
 * surfaces where two volumes of the zone touch without one, and makeFaceMeshes comes last. It
 * first cuts the surfaces that reach over several volumes, together with their connected sides,
 * and then builds the meshes from what faces_ holds. New surfaces are appended to the region list
 * of the imported mesh, and composites, assemblies, priorities and glued links are carried over to
 * the pieces.
 */
#include "gtm_common/import/DefSurfaces.h"

#include "gtm_common/mesh/PointMatching.h"

namespace gtm {

namespace {

Region& volumeOf(const ElementFace& face) {
    return *face.set->elementMesh->region;
}

Face verticesOf(const ElementFace& face) {
    return face.set->face(face.element, face.localFace);
}

// Of faces of one volume. `smallest` becomes the least distance between a centre and a corner.
Array<Point> centresOf(const Array<ElementFace>& faces, double& smallest) {
    // Metres for both sides, so that centres from two meshes can be compared. The list must not be
    // empty, since its first face gives the mesh.
    const Vertices::Positions positions(*faces[0].set->elementMesh->vertices, "m");
    Array<Point> centres;
    for (const ElementFace& face : faces) {
        const Face corners = verticesOf(face);
        Point& centre = centres.emplace_back(Point{});
        for (int k = 0; k < cornerCount(corners); ++k)
            centre = centre + positions[corners[k]] * (1.0 / cornerCount(corners));
        smallest = std::min(smallest, length(positions[corners[0]] - centre));
    }
    return centres;
}

std::vector<Array<ElementFace>> piecesByVolume(const Array<ElementFace>& faces) {
    std::vector<Array<ElementFace>> pieces;
    for (const ElementFace& face : faces) {
        // A new piece gets its first face at once, so some[0] exists for each piece in the search.
        // Pieces come in the order in which their volumes first appear.
        const auto piece =
            std::ranges::find(pieces, &volumeOf(face), [](const auto& some) { return &volumeOf(some[0]); });
        (piece == pieces.end() ? pieces.emplace_back() : *piece).push_back(face);
    }
    return pieces;
}

// The faces of the other side that lie on each of these pieces; nothing unless all do.
std::vector<Array<ElementFace>> piecesOpposite(const std::vector<Array<ElementFace>>& pieces,
                                               const std::vector<Array<ElementFace>>& otherSide) {
    double size = HUGE_VAL;
    std::array<Array<Point>, 2> centres;
    Array<ElementFace> candidates;
    for (const Array<ElementFace>& piece : pieces)
        std::ranges::copy(centresOf(piece, size), std::back_inserter(centres[0]));
    for (const Array<ElementFace>& piece : otherSide) {
        std::ranges::copy(centresOf(piece, size), std::back_inserter(centres[1]));
        std::ranges::copy(piece, std::back_inserter(candidates));
    }
    // The tolerance is a tenth of the least distance found on either side: 2 mm gives 0.2 mm. The
    // candidates are in the order of centres[1], so the index of a partner also finds its face.
    const std::optional<Array<int>> partners = matchVertices(centres[0], centres[1], 0.1 * size);
    std::vector<Array<ElementFace>> opposite(partners ? pieces.size() : 0);
    // The counter runs on from piece to piece, as centres[0] holds their centres one after
    // another. With pieces of 3 and 2 faces, the second takes partners 3 and 4.
    for (size_t piece = 0, next = 0; piece < opposite.size(); ++piece)
        while (opposite[piece].size() < pieces[piece].size())
            opposite[piece].push_back(candidates[(*partners)[next++]]);
    return opposite;
}

} // namespace

void DefSurfaces::addJoints(const Regions& volumes) {
    if (volumes.size() < 2)
        return;
    const auto meshOf = [&](const Region* volume) -> ElementMesh& {
        return *imported_.model.mesh->elementMeshes.find(volume);
    };
    Array<int> users; // volumes at each of the file's vertices
    for (const Region* const volume : volumes)
        for (const size_t vertex : imported_.fileVerticesOf(meshOf(volume))) {
            users.resize(std::max(users.size(), vertex + 1), 0);
            ++users[vertex];
        }
    // The file's numbers of a face's vertices, if other volumes have them all.
    const auto sharedVertices = [&](const ElementFace& face, const Array<int>& numbers) -> std::optional<Face> {
        Face key = verticesOf(face);
        for (int& vertex : std::span(key).first(cornerCount(key)))
            if (vertex = numbers[vertex]; users[vertex] < 2)
                return {};
        // Sorted, because the two volumes at a face list its corners in different orders: 7 3 9 8
        // and 3 7 8 9 both give 3 7 8 9.
        std::ranges::sort(key);
        return key;
    };

    std::map<Face, std::vector<ElementFace>> shared;
    for (const Region* const volume : volumes) {
        const Array<int>& numbers = imported_.fileVerticesOf(meshOf(volume));
        for (ElementSet* const set : meshOf(volume).elementSets) {
            const std::span<const int> vertices = set->vertices();
            for (size_t element = 0, count = set->topology().vertexCount(); element * count < vertices.size();
                 ++element) {
                // An element without a shared vertex cannot have a shared face, so its faces are
                // not looked up.
                if (std::ranges::none_of(vertices.subspan(element * count, count),
                                         [&](int v) { return users[numbers[v]] > 1; }))
                    continue;
                for (ElementFace face{set, int(element), 0}; face.localFace < set->topology().faceCount();
                     ++face.localFace)
                    if (const std::optional<Face> key = sharedVertices(face, numbers))
                        shared[*key].push_back(face);
            }
        }
    }
    // Faces that a surface already covers are taken out, and one covered side is enough to drop
    // both. So setFaces must have been called for the zone's surfaces before.
    for (const Region* const volume : volumes)
        for (const Region* const surface : volume->boundingRegions())
            for (const ElementFace& face : faces_[surface])
                if (const auto key = sharedVertices(face, imported_.fileVerticesOf(*face.set->elementMesh)))
                    shared.erase(*key);

    std::map<std::pair<std::string, std::string>, std::array<Array<ElementFace>, 2>> joints;
    // Two faces of the same volume are an inner face of it and make no joint. The volumes were
    // gone through in order, so faces[0] is from the earlier one: a pair of volumes has one entry,
    // and faces at the same index of its two lists lie on each other.
    for (const auto& [key, faces] : shared)
        if (faces.size() == 2 && &volumeOf(faces[0]) != &volumeOf(faces[1]))
            for (const int side : {0, 1})
                joints[{volumeOf(faces[0]).baseName, volumeOf(faces[1]).baseName}][side].push_back(faces[side]);
    for (auto& [names, sides] : joints)
        addSurface(names.first + " Joint", std::move(sides[0]))
            .connectNeighbour(addSurface(names.second + " Joint", std::move(sides[1])));
}

void DefSurfaces::makeFaceMeshes() {
    // The pieces added by a cut get their turn too, but lie on one volume by then and stay as they
    // are. A surface that was cut has no faces left and is passed over in the same way.
    for (size_t i = 0; i < imported_.regions.size(); ++i) // the list grows
        if (Region& region = *imported_.regions[i]; region.dimensionality == 2)
            splitAtVolumes(region);
    // The meshes wait until the cuts are done, since a cut can also empty a surface that comes
    // earlier in the list.
    for (Region* const surface : imported_.regions) {
        if (surface->dimensionality != 2)
            continue;
        FaceMesh& mesh = imported_.model.mesh->addFaceMesh(*surface);
        for (ElementSet* const set : mesh.elementMesh->elementSets) {
            Array<int> elements, localFaces;
            for (const ElementFace& face : faces_[surface])
                if (face.set == set) {
                    elements.push_back(face.element);
                    localFaces.push_back(face.localFace);
                }
            mesh.addFaceSet(*set, std::move(elements), std::move(localFaces));
        }
    }
}

void DefSurfaces::splitAtVolumes(Region& surface) {
    Pieces pieces = piecesByVolume(faces_[&surface]);
    if (pieces.size() < 2)
        return;
    // The neighbour is fetched before the link is undone, and the opposite pieces are found before
    // split empties the lists. If the sides do not match face by face, the new pieces stay
    // unconnected and the other surface is not cut here.
    Region* const other = surface.connectedNeighbour();
    surface.unconnectNeighbour();
    Pieces opposite = other ? piecesOpposite(pieces, piecesByVolume(faces_[other])) : Pieces();
    const Regions own = split(surface, std::move(pieces));
    const Regions others = opposite.empty() ? Regions() : split(*other, std::move(opposite));
    for (size_t i = 0; i < others.size(); ++i) {
        own[i]->connectNeighbour(*others[i]);
        // This piece faces one volume but may itself lie on several. Cutting it also cuts own[i]
        // to match, and the recursion ends there, because the parts of own[i] lie on one volume.
        splitAtVolumes(*others[i]);
    }
}

// A surface "Wall" on two volumes becomes "Wall 1" and "Wall 2", and "Wall" becomes their
// composite. A composite that already names "Wall" thus still stands for the same faces.
Regions DefSurfaces::split(Region& surface, Pieces pieces) {
    const std::string name = surface.baseName;
    Regions made;
    for (Array<ElementFace>& faces : pieces)
        made.push_back(&addSurface(format("%s %d", name, made.size() + 1), std::move(faces)));
    for (ImportedMesh::NamedRegions& named : imported_.assemblyNames)
        if (std::erase(named.regions, &surface))
            std::ranges::copy(made, std::back_inserter(named.regions));
    // An object of the physics can share its name with the one surface it consists of. Its
    // composite gives way to the new one, so that the name has one meaning.
    std::erase_if(imported_.composites, [&](const Composite& composite) { return composite.name == name; });
    imported_.composites.push_back(Composite::unionOf(name, namesOf(made)));
    // The connection is not copied here; splitAtVolumes links each piece to its own partner.
    for (Region* const piece : made) {
        piece->priority = surface.priority;
        for (Region* const neighbour : surface.gluedNeighbours())
            piece->glueNeighbour(*neighbour);
    }
    faces_[&surface].clear(); // it goes with the other empty surfaces
    surface.baseName.clear();
    return made;
}

// Needs at least one face, as the volume of the first gives the shell that the surface joins. If
// other faces lie on other volumes, the surface must still go through splitAtVolumes.
Region& DefSurfaces::addSurface(const std::string& name, Array<ElementFace> faces) {
    Region& surface = Region::create(imported_.model.manager(), unusedName(name), 2);
    surface.addToShell(*volumeOf(faces[0]).boundary->shells[0]);
    setFaces(surface, std::move(faces));
    return *imported_.regions.emplace_back(&surface);
}

// Tries "Joint", "Joint 2", "Joint 3" and so on against regions and composites alike. A piece that
// wants "Wall 2" when that is taken becomes "Wall 2 2".
std::string DefSurfaces::unusedName(const std::string& name) const {
    std::string unused = name;
    for (int number = 2; std::ranges::count(imported_.regions, unused, &Region::baseName) ||
                         std::ranges::count(imported_.composites, unused, &Composite::name);
         ++number)
        unused = format("%s %d", name, number);
    return unused;
}

} // namespace gtm
