// A variable shown as a cloud: each domain is sampled on a regular grid, which the viewer draws in slices.
#include "Corvane/src/objects/LocationBuilders.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/DomainCutter.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeometricZAQ/ColourMapZAQObject.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Viewer/GraphicObject.h"

namespace yol {

namespace {

// Each face knows its slice: the number of the axis across it times this, plus that of the slice.
constexpr int slicesPerAxis = 1000;

struct Grid {
    Triplet origin;
    float spacing = 0;
    int points[3] = {};

    Grid(const Extents& box, int cells) : origin(box.min) {
        const Triplet size = box.max - box.min;
        spacing = std::max({size.x(), size.y(), size.z()}) / static_cast<float>(cells);
        for (int axis = 0; axis < 3; ++axis)
            points[axis] = std::min(cells, static_cast<int>(std::ceil(size[axis] / spacing - 1e-4f))) + 1;
    }
    int number(const std::array<int, 3>& place) const {
        return place[0] + points[0] * (place[1] + points[1] * place[2]);
    }
    template <class F>
    void forPoints(F fn) const {
        std::array<int, 3> p{};
        for (p[2] = 0; p[2] < points[2]; ++p[2])
            for (p[1] = 0; p[1] < points[1]; ++p[1])
                for (p[0] = 0; p[0] < points[0]; ++p[0])
                    fn(p);
    }
};

// The squares between the points of each slice, where all corners lie in the domain.
void addSlices(Geometry& result, const Grid& grid, const ExternalInterpolant& places) {
    std::vector<int> corners, slices;
    for (int axis = 0; axis < 3; ++axis) {
        const int u = (axis + 1) % 3, v = (axis + 2) % 3;
        for (int slice = 0; slice < grid.points[axis]; ++slice)
            for (int j = 0; j + 1 < grid.points[v]; ++j)
                for (int i = 0; i + 1 < grid.points[u]; ++i) {
                    const auto at = [&](int di, int dj) {
                        std::array<int, 3> place{};
                        place[axis] = slice;
                        place[u] = i + di;
                        place[v] = j + dj;
                        return grid.number(place);
                    };
                    const std::array face{at(0, 0), at(1, 0), at(1, 1), at(0, 1)};
                    if (std::ranges::any_of(face, [&](int point) { return places.getDomainNumber(point) < 0; }))
                        continue;
                    corners.insert(corners.end(), face.begin(), face.end());
                    slices.push_back(axis * slicesPerAxis + slice);
                }
    }
    ShapeSet* set = result.addFaceSet("QUAD", ShapeType::Quadrilateral, slices.size());
    std::ranges::copy(corners, set->vertices());
    set->setNums(std::move(slices));
}

GraphicObject::VolumeSlices countSlices(const Geometry& geometry) {
    GraphicObject::VolumeSlices slices;
    const ShapeSet& faces = *geometry.getFaceSet("QUAD");
    for (size_t i = 0; i < faces.size(); ++i) {
        if (i == 0 || faces.getNum(i) != faces.getNum(i - 1)) {
            const int axis = faces.getNum(i) / slicesPerAxis;
            slices.directions.emplace_back(axis == 0, axis == 1, axis == 2);
            slices.faceCounts.push_back(0);
        }
        ++slices.faceCounts.back();
    }
    return slices;
}

// How much light passes each point of a slice, so that a cloud of one density looks the same at every resolution.
FloatYOLVectorConcrete getTransparencies(GeometricZAQObject& object, Geometry& geometry) {
    const std::string name = object.getValue("Variable");
    if (const VariableZAQObject* variable = VariableUtilities::findVariableObject(name);
        variable && variable->isSurfaceOnlyVariable())
        throw data::invalid("VolumeRendering", "draw",
                            UserMsg("%1: '%2' has values on surfaces only.").arg(object.getName()).arg(name));
    const VarType type = Variable::getVarType(object.getValue("Variable Boundary Values"));
    const std::string rangeKind = object.getValue("Volume Rendering Range");
    const auto [min, max] =
        rangeKind == "User Specified"
            ? std::pair{object.getFloatValue("Volume Rendering Min"), object.getFloatValue("Volume Rendering Max")}
            : object.getVariableRangeForType(rangeKind, name, type, VarLocation::Vertex);
    const bool isLogarithmic = object.getValue("Volume Rendering Scale") == "Logarithmic" && min > 0 && max > 0;
    const ColourMap& map =
        ColourMapZAQObject::getColourMapZAQObject(object.getValue("Transparency Colour Map"))->getColourMap();
    const double opacity = 1 - std::clamp(object.getFloatValue("Transparency"), 0.f, 1.f);
    constexpr double slicesOfFullOpacity = 10; // of a cloud whose density is that of the colour map
    const double perSlice = slicesOfFullOpacity / object.getIntValue("Volume Resolution");

    FloatYOLVectorConcrete transparencies = getVertexValues(geometry, name, type);
    for (float& value : transparencies) {
        if (!isDefined(value)) {
            value = 1;
            continue;
        }
        const float part = isLogarithmic ? std::log(std::max(value, min) / min) / std::log(max / min)
                           : max != min  ? (value - min) / (max - min)
                                         : 0.5f;
        const double density = opacity * map.getColourAt(std::clamp(part, 0.f, 1.f)).opacity;
        value = static_cast<float>(std::pow(1 - density, perSlice));
    }
    return transparencies;
}

} // namespace

void buildVolumeRendering(GeometricZAQObject& volume) {
    const int cells = volume.getIntValue("Volume Resolution");
    if (cells < 2 || cells > 255)
        throw data::invalid("VolumeRendering", "build",
                            UserMsg("%1: 'Volume Resolution' must be from 2 to 255.").arg(volume.getName()));
    buildForEachDomain(volume, [&](GeometryAutoPtr& result, const std::string& path, const Geometry& mesh) {
        const Grid grid(mesh.getExtents(), cells);
        grid.forPoints([&](const std::array<int, 3>& p) {
            result->getVertices().push_back(grid.origin + Triplet(p[0], p[1], p[2]) * double(grid.spacing));
        });
        std::unique_ptr<ExternalInterpolant> places =
            DomainGeometryBase::makeExternalInterpolant(result->getVertices(), {path}, false, true);
        if (!places) {
            result = nullptr;
            return;
        }
        addSlices(*result, grid, *places);
        result->addInterpolant(std::move(places));
    });
}

void drawVolumeRendering(GeometricZAQObject& volume) {
    volume.purgeFromViewer();
    if (!volume.isVisible(true))
        return;
    volume.getGeometry();
    if (volume.getColourMode() == "Use Plot Variable" &&
        volume.getValue("Volume Rendering Range") == "User Specified") {
        volume.setValueWithoutPending("Range", "User Specified");
        volume.setValueWithoutPending("Min", volume.getValue("Volume Rendering Min"));
        volume.setValueWithoutPending("Max", volume.getValue("Volume Rendering Max"));
    }
    for (const std::string& domain : volume.getDomainList()) {
        Geometry* geometry = volume.getGeometryInStorage(domain);
        ScalarVariable transparency(getTransparencies(volume, *geometry), VarType::Local);
        GraphicObject graphic;
        graphic.setPath(volume.getPath());
        graphic.setDomain(domain);
        graphic.setGeometry(geometry);
        volume.applyColours(graphic, domain);
        volume.applyRenderParameters(graphic);
        graphic.setTransparency("0"); // the points bring their own
        GraphicObject::VolumeSlices slices = countSlices(*geometry);
        slices.transparency = &transparency;
        graphic.setVolumeSlices(slices);
        volume.draw(&graphic);
    }
}

} // namespace yol
