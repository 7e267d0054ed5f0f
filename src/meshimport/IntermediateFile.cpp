/*
 * Writes a mesh and its topology as the data sets of one file, and removes the file again if that
 * fails. `writeIntermediateFile` makes the topology, separates shared vertices again unless the
 * zones are blocks, prints counts if asked, and then writes volumes, surfaces and composites in
 * turn. The volumes come first because they yield the number of each volume's first element set,
 * with which the surfaces turn set numbers within a volume into numbers within the file. Ownership
 * is passed around as lists of starts, which begin with 0 and have one entry more than there are
 * owners.
 */
#include "meshimport/IntermediateFile.h"

#include "io/DataSetWriter.h"
#include "meshimport/Messages.h"
#include "meshimport/Topology.h"
#include "yol/Utilities/parallelFor.h"

#include <filesystem>
#include <iostream>
#include <numeric>

namespace meshimport {

namespace {

namespace fs = std::filesystem;
using solverfile::DataSetWriter;
using Numbers = std::vector<int>;

// Things 0, 1, 2 ... of which each owner has those from its start up to the next one's.
void writeRanges(DataSetWriter& file, const std::string& thingsAndOwners, const Numbers& starts) {
    // The starts {0, 2, 5} give the things 0 to 4, of which owner 0 has 0 and 1, and owner 1 has
    // 2, 3 and 4. The list needs at least its leading 0, since the last entry is the count of
    // things.
    Numbers things(starts.back());
    std::iota(things.begin(), things.end(), 0);
    file.write({"GTM/K" + thingsAndOwners}, things);
    file.write({"GTM/IP" + thingsAndOwners}, starts);
}

// Returns the number of each volume's first element set.
Numbers writeVolumes(DataSetWriter& file, SourceMesh& mesh, const Topology& topology) {
    Numbers starts{0}, priorities;
    for (SourceMesh::Volume& volume : mesh.volumes) {
        for (trovdi::DIElementSet& set : volume.sets) {
            // Sets are numbered from 1 within their volume and from 0 in the file. If the volumes
            // before have 3 sets, set 1 of this one becomes ES3.
            const std::string where = "ES" + std::to_string(starts.back() + set.number - 1);
            // The connectivity is moved out to save a copy, so the mesh can't be used for its
            // elements after this.
            Numbers vertices = std::move(set.connectivity);
            yol::parallelFor(vertices.size(), 1 << 16, [&](size_t begin, size_t end) {
                // Connectivity counts from 1 within the volume, `sharedVertices` from 0 over the
                // whole mesh. With a first vertex of 100, node 1 looks up entry 100, and what is
                // written is the vertex that stands for it.
                for (size_t i = begin; i < end; ++i)
                    vertices[i] = topology.sharedVertices[volume.firstVertex + vertices[i] - 1];
            });
            file.write({"GTM/TYPE", where}, set.shapeType);
            file.write({"GTM/KVXPE", where}, vertices, set.stride);
        }
        starts.push_back(starts.back() + int(volume.sets.size()));
        priorities.push_back(volume.priority);
    }
    file.write({"GTM/NVL"}, int(mesh.volumes.size()));
    file.writeStrings({"GTM/CLBVL"}, topology.volumeNames);
    file.write({"GTM/KPRVL"}, priorities);
    file.write({"GTM/NES"}, starts.back());
    writeRanges(file, "ESVL", starts);
    return starts;
}

// One face set for each element set that the surface lies on. Returns the number of the next.
int writeFaceSets(DataSetWriter& file, const std::vector<Face>& faces, const Numbers& firstSets, int number) {
    // A new face set begins where the set number changes, so the faces must be of one volume and
    // ordered by set. Faces of the sets 0, 0 and 2 with `number` 4 make FS4 and FS5, and 6 is
    // returned.
    for (auto face = faces.begin(); face != faces.end(); ++number) {
        const Face first = *face;
        Numbers elements, localFaces;
        for (; face != faces.end() && face->set == first.set; ++face) {
            elements.push_back(face->element);
            localFaces.push_back(face->local);
        }
        const std::string where = "FS" + std::to_string(number);
        // This is the number that `writeVolumes` put into the name of the element set, as
        // `Face::set` counts from 0.
        file.write({"GTM/ES", where}, firstSets[first.volume] + first.set);
        file.write({"GTM/KPEPF", where}, elements);
        file.write({"GTM/KRFPF", where}, localFaces);
    }
    return number;
}

void writeSurfaces(DataSetWriter& file, const Topology& topology, const Numbers& firstSets) {
    Names names;
    // `firstSets` has one entry more than there are volumes, which is just the length that
    // `shells` needs as a list of starts.
    Numbers starts{0}, neighbours, priorities, shells(firstSets.size(), 0);
    for (const Topology::Surface& surface : topology.surfaces) {
        names.push_back(surface.name);
        neighbours.push_back(surface.neighbour);
        priorities.push_back(surface.priority);
        starts.push_back(writeFaceSets(file, surface.faces, firstSets, starts.back()));
        // The count goes one place beyond its volume, so that the sums below become starts: 3
        // surfaces and 1 surface give {0, 3, 1} and then {0, 3, 4}. This needs surfaces that have
        // faces and are ordered by volume.
        ++shells[surface.faces[0].volume + 1];
    }
    std::partial_sum(shells.begin(), shells.end(), shells.begin());
    file.write({"GTM/NSF"}, int(names.size()));
    file.writeStrings({"GTM/CLBSF"}, names);
    file.write({"GTM/KSFSF"}, neighbours);
    file.write({"GTM/KPRSF"}, priorities);
    file.write({"GTM/NFS"}, starts.back());
    writeRanges(file, "FSSF", starts);
    writeRanges(file, "SFVL", shells);
    if (!topology.contacts.empty())
        file.write({"GTM/CONTACT"}, topology.contacts);
}

void writeComposites(DataSetWriter& file, const Topology& topology) {
    Names names, members;
    Numbers starts{0};
    for (const Topology::Composite& composite : topology.composites) {
        names.push_back(composite.name);
        members.insert(members.end(), composite.members.begin(), composite.members.end());
        starts.push_back(int(members.size()));
    }
    // The count is written even if it is 0; the lists are left out then.
    file.write({"GTM/NCN"}, int(names.size()));
    if (names.empty())
        return;
    file.writeStrings({"GTM/CLBCN"}, names);
    file.writeStrings({"GTM/CNMCN"}, members);
    file.write({"GTM/IPNMCN"}, starts);
}

void write(const std::string& path, SourceMesh& mesh, const Topology& topology) {
    DataSetWriter file(path, {'l'}); // it is read once, at once: not worth compressing
    file.write({"GTM/CRDVX"}, mesh.coordinates, 3);
    if (!mesh.units.empty())
        file.writeCharacters({"GTM/UNITS"}, mesh.units);
    // The argument is evaluated before the call, so the element sets are written before the face
    // sets that refer to them.
    writeSurfaces(file, topology, writeVolumes(file, mesh, topology));
    writeComposites(file, topology);
    if (!mesh.regionMap.empty())
        file.writeStrings({"GTM/ATLAS/PRIMARY"}, mesh.regionMap);
    if (!mesh.projectionFile.empty())
        file.copyFrom(mesh.projectionFile, [](const solverfile::DataSetName& name) {
            return name.what.starts_with("M/MESHTOCAD/") || name.what == "G/CNAMDB";
        });
    // Closing here keeps it within the caller's try block, so an exception from it also removes
    // the file.
    file.close();
}

// The two sides of a joint then lie exactly on each other, and the converter pairs their vertices by position.
void keepOwnVertices(SourceMesh& mesh, Topology& topology) {
    // The exchange hands out the vertex that stood for this one and puts its own number back. If
    // entry 7 was 3, vertex 7 moves to the position of vertex 3 and entry 7 becomes 7.
    for (size_t vertex = 0; vertex < topology.sharedVertices.size(); ++vertex)
        std::ranges::copy(mesh.position(std::exchange(topology.sharedVertices[vertex], int(vertex))),
                          &mesh.coordinates[3 * vertex]);
}

void printCounts(const SourceMesh& mesh, const Topology& topology) {
    // A vertex is merged if another stands for it. The entries {0, 1, 1, 3} have one such vertex,
    // so 3 are printed.
    size_t merged = 0;
    for (int vertex = 0; vertex < std::ssize(topology.sharedVertices); ++vertex)
        merged += topology.sharedVertices[vertex] != vertex;
    std::cout << topology.sharedVertices.size() - merged << " vertices\n";
    for (size_t volume = 0; volume < mesh.volumes.size(); ++volume) {
        int64_t elements = 0;
        for (const trovdi::DIElementSet& set : mesh.volumes[volume].sets)
            elements += set.count;
        std::cout << "Volume " << asLine(topology.volumeNames[volume]) << ": " << elements << " elements\n";
    }
    for (const Topology::Surface& surface : topology.surfaces)
        std::cout << "Surface " << asLine(surface.name) << ": " << surface.faces.size() << " faces\n";
    std::cout << topology.composites.size() << " composite names" << std::endl;
}

} // namespace

void checkFiles(const std::string& source, const std::string& target) {
    // With an error code these calls return false instead of throwing, so a target that doesn't
    // exist yet passes.
    std::error_code error;
    if (!fs::is_regular_file(source, error))
        throw std::runtime_error("There is no file " + source + ".");
    // This compares the files and not the spelling of the paths, so links are found too. Without
    // it the source would be deleted, as the target is removed before it is written.
    if (fs::equivalent(source, target, error))
        throw std::runtime_error("The intermediate file must not be the source, " + source + ".");
}

// The mesh is taken by value because its coordinates may be moved and its connectivity is used up.
void writeIntermediateFile(const std::string& path, SourceMesh mesh, bool printsCounts) {
    Topology topology = makeTopology(mesh);
    if (!mesh.zonesAreBlocks)
        keepOwnVertices(mesh, topology);
    // This comes before the old file is removed, so a mesh without elements leaves that file as it
    // was.
    if (topology.surfaces.empty())
        throw std::runtime_error("The mesh has no elements.");
    if (printsCounts)
        printCounts(mesh, topology);
    // Only a regular file is removed, not a device or a directory. The error code keeps a failed
    // removal from throwing, which would hide the exception that is on its way in the handler
    // below.
    const auto removeFile = [&] {
        if (std::error_code error; fs::is_regular_file(path, error))
            fs::remove(path, error);
    };
    removeFile();
    try {
        write(path, mesh, topology);
    } catch (...) {
        removeFile();
        throw;
    }
}

} // namespace meshimport
