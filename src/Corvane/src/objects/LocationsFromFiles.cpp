// Lines and surfaces that files hold.
#include "Corvane/src/objects/FinerTriangles.h"
#include "Corvane/src/objects/FlatDrawing.h"
#include "Corvane/src/objects/SurfaceFiles.h"
#include "Corvane/src/objects/UserLocations.h"
#include "Corvane/src/regions/DrawnGeometry.h"
#include "Corvane/src/variables/RelatedVariables.h"
#include "yol/DataInterfaceBase/DIVariableInfo.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/SurfaceBends.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/ZAQCore/FilesRead.h"

namespace yol {

namespace {

std::string getInputFile(const GeometricZAQObject& object) {
    const std::string file = object.getValue("Input File");
    if (file.empty())
        refuse(object, "no file is given.");
    // Noted before it is read, so a file that then can't be read is noted, too.
    FilesRead::note(file);
    return file;
}

// Whatever goes wrong there is told without results, too.
GeometryAutoPtr readInput(const std::function<GeometryAutoPtr()>& read) {
    // An Error is thrown again as a file error with its text, type and place. Other exceptions
    // pass through unchanged.
    try {
        return read();
    } catch (const Error& error) {
        throw file::error(error.getText(), error.getErrorType(), error.getPlace());
    }
}

// The variables that came with the file, as objects that can be chosen and have a range.
void showVariables(const GeometricZAQObject& object, const Geometry& geometry,
                   const std::vector<FileVariable>& variables) {
    // Each variable in the list must still have its values in the geometry, since findVariable is
    // used without a test. That is why readFile empties the list when it deletes them.
    std::vector<trovdi::DIVariableInfo> infos;
    for (const FileVariable& variable : variables) {
        trovdi::DIVariableInfo& info = infos.emplace_back();
        info.name = variable.name;
        info.group = "User Defined";
        info.units = variable.units;
        const UnitDimensions dimensions = UnitsConverter::instance().dimsFromUnits(variable.units);
        for (int i = 0; i < UnitDimensions::count; ++i)
            info.dimensions[i] = dimensions.getValue(i);
        const Variable* values = geometry.findVariable(variable.name);
        info.ranges.isValid = isDefined(values->getMin());
        info.ranges.min = values->getMin();
        info.ranges.max = values->getMax();
    }
    setRelatedVariables(object, infos);
}

GeometryAutoPtr readFile(GeometricZAQObject& object) {
    const std::string file = getInputFile(object);
    std::vector<FileVariable> variables;
    GeometryAutoPtr geometry =
        readInput([&] { return readDataFile(file, object.getValue("Input Block"), object.getName(), variables); });
    // The exchange leaves the list empty while the loop runs over its former content.
    // showVariables then gets no variables instead of names whose values are gone.
    if (!object.getBoolValue("Add Local Variable"))
        for (const FileVariable& variable : std::exchange(variables, {})) {
            geometry->findVariable(variable.name)->setTimestep(0); // else it would stay
            geometry->deleteVariable(variable.name);
        }
    showVariables(object, *geometry, variables);
    return geometry;
}

template <class Drawn>
void keepDrawing(GeometricZAQObject& surface, const std::shared_ptr<const Geometry>& drawing) {
    // To be called after setSampledGeometry, since it wraps the parts that are in storage. Each is
    // moved into a Drawn that replaces it, and all share the one drawing, which lives as long as
    // the last of them. Domains without geometry are skipped.
    for (const std::string& domain : surface.getDomainList())
        if (Geometry* const part = surface.getGeometryInStorage(domain))
            surface.setGeometry(domain, std::make_unique<Drawn>(std::move(*part), drawing));
}

} // namespace

void readPolyline(GeometricZAQObject& line) {
    GeometryAutoPtr geometry = readFile(line);
    // Four points without lines give the pairs 0-1, 1-2 and 2-3. A single point gives none.
    if (geometry->getLines().empty()) // points alone follow each other
        for (int i = 1; i < geometry->getNumVertices(); ++i)
            geometry->getLines().insert(geometry->getLines().end(), {i - 1, i});
    // The old geometry goes only after the file was read, so a failed read leaves it in place.
    line.deleteAllGeometry();
    setSampledGeometry(line, std::move(geometry));
}

// Its points are those of the file, which may hold values for them.
void readSurface(GeometricZAQObject& surface) {
    constexpr int many = 250000; // hardly any mesh has more there, and the look takes long
    GeometryAutoPtr geometry = readFile(surface);
    if (geometry->getNumFaces() == 0)
        refuse(surface, "its file has no faces.");
    // The cheap count is tested first and spares the comparison with the meshes. A surface with
    // 250000 points or more gets no warning, however coarse it is.
    if (geometry->getNumVertices() < many && isCoarserThan(findMeshes(surface), *geometry))
        warn(
            UserMsg("%1 has values at the points of its file alone. These lie further apart than those of the mesh, so "
                    "averages over it miss what is between them.")
                .arg(surface.getName()));
    surface.deleteAllGeometry();
    setSampledGeometry(surface, std::move(geometry));
}

void readTriangles(GeometricZAQObject& surface) {
    const std::string file = getInputFile(surface);
    // Shared, because the parts of several domains keep it after this function has ended.
    const std::shared_ptr<const Geometry> drawn =
        readInput([&] { return readStlFile(file, surface.getValue("File Units")); });
    surface.deleteAllGeometry();
    // The kind of drawing kept here decides later how walls are cut: intersectBoundaries asks a
    // FlatDrawing for its lines, while a bent surface goes by its points. A flat one is also cut
    // off beyond the meshes, where a bent one keeps points with undefined values.
    if (isFlat(*drawn)) { // as a plane
        setSampledGeometry(surface, makeAsFineAs(findMeshes(surface), *drawn), Beyond::CutOffBesideRest);
        return keepDrawing<FlatDrawing>(surface, drawn);
    }
    constexpr int finerAtRim = 4;
    // The raw pointer serves just this call; keepDrawing then shares the ownership.
    setSampledGeometry(surface, makeAsFineAs(findMeshes(surface), *drawn, finerAtRim), Beyond::Undefined, drawn.get());
    keepDrawing<DrawnGeometry>(surface, drawn);
}

} // namespace yol
