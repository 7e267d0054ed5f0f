#include "Corvane/src/exchange/ExportKinds.h"
#include "Corvane/src/exchange/ExportUnits.h"
#include "yol/Error/warn.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectNames.h"

#include <set>

namespace yol {

namespace {

// Faces become fans of triangles around their first corner. Readers take the normals from the order of the corners.
class FacetWriter {
  public:
    explicit FacetWriter(const ZAQObject& settings)
        : numbers_(settings, std::chars_format::scientific), length_(ExportUnits(settings).ofCoordinates()) {
        addPoint(normalLine_, "facet normal", Triplet());
    }

    void write(ExportFile& file, const ShapeSet& faces, const TripletYOLVector& vertices) const {
        if (faces.getType() == ShapeType::Polygon)
            return file.writeItems(faces.size(), [&](std::string& text, size_t face) {
                for (size_t i = 0; i + 2 < faces.getVertices(face).size(); ++i)
                    addFacet(text, vertices, faces.getVertices(face), i);
            });
        file.writeItems(faces.size() * static_cast<size_t>(std::max(faces.getNumVertices() - 2, 0)),
                        [&](std::string& text, size_t i) {
                            addFacet(text, vertices, faces.getVertices(i % faces.size()), i / faces.size());
                        });
    }

  private:
    void addFacet(std::string& text, const TripletYOLVector& vertices, std::span<const int> face, size_t i) const {
        text += normalLine_;
        text += "outer loop\n";
        for (const int corner : {face[0], face[i + 1], face[i + 2]})
            addPoint(text, "vertex", vertices[corner]);
        text += "endloop\nendfacet\n";
    }

    void addPoint(std::string& text, const char* word, const Triplet& point) const {
        text += word;
        for (size_t c = 0; c < 3; ++c)
            numbers_.add(text += ' ', length_(point[c]));
        text += '\n';
    }

    NumberFormat numbers_;
    ExportConversion length_;
    std::string normalLine_;
};

} // namespace

void exportSTL(ExportFile& file, const ZAQObject& settings) {
    const std::vector<GeometricZAQObject*> locations = extractLocationList(settings.getValue("Location List"));
    GeometricZAQObject& surface = *locations.front();
    Names others;
    for (const GeometricZAQObject* location : std::span(locations).subspan(1))
        others.push_back(location->getName() == surface.getName() ? location->getPath() : location->getName());
    if (!others.empty())
        reportMissingInExport(
            UserMsg("An STL file holds one location, here '%1'. Not exported: %2\nA surface group joins them.")
                .arg(surface.getName())
                .arg(StringUtilities::vectorToString(others, ", ")));

    const FacetWriter facets(settings);
    const std::string solid =
        "solid " + StringUtilities::replaceSubstring(StringUtilities::simplifyWhitespace(surface.getName()), " ", "_") +
        "\n";
    file.write(solid);
    int faces = 0;
    std::set<std::string> cases;
    for (const Geometry* geometry : surface.getGeometry()) {
        for (const ShapeSet* set : geometry->getFaceSets())
            facets.write(file, *set, geometry->getVertices());
        faces += geometry->getNumFaces();
        const std::string home = PointsOfGeometry::findHomeDomain(*geometry); // none: a surface from a file
        if (geometry->getNumFaces() > 0 && !home.empty())
            cases.insert(StringUtilities::pathBaseName(getPathOfCase(home)));
    }
    file.write("end" + solid);
    if (faces == 0)
        reportMissingInExport(UserMsg("'%1' has no faces: the STL file is empty.").arg(surface.getName()));
    if (cases.size() > 1)
        warn(UserMsg("The STL file holds the faces of '%1' in several cases as one solid: %2\n"
                     "Choose the domains of one case for '%1' to have it alone.")
                 .arg(surface.getName())
                 .arg(StringUtilities::vectorToString({cases.begin(), cases.end()}, ", ")));
}

} // namespace yol
