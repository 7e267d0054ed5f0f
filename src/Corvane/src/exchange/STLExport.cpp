/*
 * Writes the faces of one surface as a single text STL solid made of triangles. exportSTL picks
 * the surface, writes the opening line, passes the face sets of its geometries to FacetWriter and
 * closes the solid under the same name. FacetWriter cuts faces into triangles and converts
 * coordinates to the length unit of the export. What one solid can't show, such as further
 * locations or a mix of cases, goes into messages to the user.
 */
#include "Corvane/src/exchange/ExportKinds.h"
#include "Corvane/src/exchange/ExportUnits.h"
#include "yol/DataHandling/triangulate.h"
#include "yol/Error/warn.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectNames.h"

#include <set>

namespace yol {

namespace {

// Readers take the normals from the order of the corners.
class FacetWriter {
  public:
    explicit FacetWriter(const ZAQObject& settings)
        : numbers_(settings, std::chars_format::scientific), length_(ExportUnits(settings).ofCoordinates()) {
        addPoint(normalLine_, "facet normal", Triplet());
    }

    // Polygons can differ in their number of corners, so a face is one item there. In other sets
    // the faces share a corner count n, and each of the n - 2 triangles is an item.
    void write(ExportFile& file, const ShapeSet& faces, const TripletYOLVector& vertices) const {
        if (faces.getType() == ShapeType::Polygon)
            return file.writeItems(faces.size(), [&](std::string& text, size_t face) {
                for (const Triangle& triangle : cut(faces.getVertices(face), vertices))
                    addFacet(text, vertices, faces.getVertices(face), triangle);
            });
        // Without max, fewer than two corners would turn into a huge unsigned count.
        file.writeItems(faces.size() * static_cast<size_t>(std::max(faces.getNumVertices() - 2, 0)),
                        [&](std::string& text, size_t i) {
                            // Items take the first triangle of all faces, then the second: with 10
                            // quads, item 13 is triangle 1 of face 3, both counted from 0.
                            const std::span<const int> face = faces.getVertices(i % faces.size());
                            addFacet(text, vertices, face, cut(face, vertices)[i / faces.size()]);
                        });
    }

  private:
    using Triangle = std::array<uint32_t, 3>; // corners of a face

    // Returns a buffer of the thread that the next call on it overwrites, so use the result before
    // cutting another face. The triangles hold positions within the face, not vertex numbers.
    static const std::vector<Triangle>& cut(std::span<const int> face, const TripletYOLVector& vertices) {
        thread_local std::vector<Triplet> corners;
        thread_local std::vector<Triangle> triangles;
        corners.clear();
        for (const int vertex : face)
            corners.push_back(vertices[vertex]);
        triangulate(corners, triangles);
        return triangles;
    }

    void addFacet(std::string& text, const TripletYOLVector& vertices, std::span<const int> face,
                  const Triangle& triangle) const {
        text += normalLine_;
        text += "outer loop\n";
        for (const uint32_t corner : triangle)
            addPoint(text, "vertex", vertices[face[corner]]);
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
    // The order of this list can differ from that of the setting: the test with "Inlet, All
    // Around" gets All Around written.
    GeometricZAQObject& surface = *locations.front();
    Names others;
    // One with the same name as the surface is listed by its path, to tell them apart.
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
        // Geometries without faces add nothing to the solid, so their case does not count.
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
