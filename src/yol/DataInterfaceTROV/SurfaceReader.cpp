/*
 * Offers the surfaces stored in a case: their descriptions, their faces and the values on them.
 * The constructor gives each surface a tag by its place in the list of names and enters it under
 * the same path in infos_ and tags_. Later calls turn the path back into the tag and ask the
 * OpenCase for the latest data sets at the timestep. The OpenCase is kept by reference and must
 * outlive the reader.
 */
#include "yol/DataInterfaceTROV/SurfaceReader.h"

#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/DataInterfaceTROV/FieldReader.h"

namespace yol {

namespace {

// Turns node numbers into vertices from 0, and checks them and the length of the list.
void takeFaces(trovdi::DISurfaceGeometry& surface, const std::string& where) {
    const size_t vertices = surface.coordinates.size() / 3;
    std::vector<int>& list = surface.connectivity;
    size_t at = 0;
    bool isGood = true;
    // A negative nodesPerFace means that a count precedes the nodes of each face. The list
    // 3,1,2,3,4,2,3,4,5 then holds a triangle and a quadrilateral and becomes 3,0,1,2,4,1,2,3,4:
    // the counts stay, the nodes drop by one.
    for (int face = 0; face < surface.faceCount && isGood; ++face) {
        int count = surface.nodesPerFace;
        if (count < 0)
            count = at < list.size() ? list[at++] : 0;
        // The position never passes the end of the list, so this subtraction can't wrap around.
        isGood = count > 0 && size_t(count) <= list.size() - at;
        for (int i = 0; i < count && isGood; ++i, ++at) {
            isGood = list[at] >= 1 && size_t(list[at]) <= vertices;
            --list[at];
        }
    }
    // Entries left over after the last face are as wrong as missing ones.
    if (!isGood || at != list.size())
        trovdi::failInconsistentMesh("R/SURF/KVXFC", where);
}

std::set<int> toSet(const std::vector<float>& numbers) {
    return {numbers.begin(), numbers.end()};
}

} // namespace

SurfaceReader::SurfaceReader(OpenCase& open) : open_(open) {
    const ResultsFile& file = open.surfacesFile();
    const std::vector<std::string> names = file.strings("R/SURF/NAME");
    for (size_t i = 0; i < names.size(); ++i) {
        // Tags count from 1, the index from 0: the first name belongs to "SF1".
        const std::string tag = "SF" + std::to_string(i + 1);
        const Settings settings = file.settings("R/SURF/INFO", tag);
        const std::string& path = open.names().path(names[i], TROVDIImp::resultsSurfaceName);
        tags_[path] = tag;
        trovdi::DIResultsSurfaceInfo& info = infos_[path];
        info.path = path;
        info.internalName = names[i];
        info.source = path;
        for (const float zone : settings.numbers("Zones"))
            for (const auto& [domain, number] : open.currentMesh().domains)
                if (number == int(zone))
                    info.domains.insert(domain);
        info.allDomains = info.domains;
        info.timesteps = toSet(settings.numbers("Steps"));
        info.changeTimesteps = toSet(settings.numbers("Changes At"));
        info.isTimeVarying = !info.changeTimesteps.empty();
        info.updatesGlobalRange = settings.flag("Updates Global Range");
    }
}

std::string SurfaceReader::tag(const std::string& surface) const {
    const auto found = tags_.find(surface);
    if (found == tags_.end())
        throw trovdi::DIFailure(trovdi::errorCode::notFound, "There is no surface " + surface + ".");
    return found->second;
}

trovdi::DISurfaceGeometry SurfaceReader::geometry(const std::string& surface, int timestep) const {
    const std::string where = tag(surface);
    trovdi::DISurfaceGeometry geometry;
    geometry.name = surface;
    // Without vertices so far the result carries just the name. Once there are vertices, missing
    // faces or sizes are an error.
    if (!open_.latest("R/SURF/CRD", where, timestep).set)
        return geometry; // the solver has written it later
    const auto get = [&](const char* what) {
        const OpenCase::Field field = open_.latest(what, where, timestep);
        if (!field.set)
            throw trovdi::DIFailure(trovdi::errorCode::notFound, "There are no faces in the file.");
        return field;
    };
    const OpenCase::Field vertices = get("R/SURF/CRD"), nodes = get("R/SURF/KVXFC"), size = get("R/SURF/SIZE");
    geometry.coordinates = vertices.file->file().floats(*vertices.set);
    open_.units().lengths().apply(geometry.coordinates);
    geometry.connectivity = nodes.file->file().integers(*nodes.set);
    const std::vector<int> counts = size.file->file().integers(*size.set);
    // Must come before the two entries are used: nodes per face, then the number of faces.
    // Coordinates come in threes.
    if (counts.size() != 2 || geometry.coordinates.size() % 3 != 0)
        trovdi::failInconsistentMesh("R/SURF/SIZE", where);
    geometry.nodesPerFace = counts[0];
    geometry.faceCount = counts[1];
    takeFaces(geometry, where);
    return geometry;
}

FieldValues SurfaceReader::values(const VariableCatalogue::Entry& variable, const std::string& surface,
                                  int timestep) const {
    const std::string where = tag(surface);
    const OpenCase::Field vertices = open_.latest("R/SURF/CRD", where, timestep);
    // The header tells the number of coordinates, so they needn't be read to count the vertices.
    const size_t count = vertices.set ? size_t(vertices.file->file().header(*vertices.set).size()) / 3 : 0;
    return readField(open_, variable, where, count, timestep);
}

} // namespace yol
