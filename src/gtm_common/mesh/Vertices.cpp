/*
 * Removes, converts and exchanges the positions of a mesh's vertices. The coordinates stay as they
 * are stored; a point gets its transform and its units when Positions is indexed. A single
 * exchange function serves saving and restoring, with the transform passing through plain lists of
 * numbers.
 */
#include "gtm_common/mesh/Vertices.h"

#include "gtm_common/units/Units.h"

namespace gtm {

namespace {

// The lists are filled from the transform, exchanged and turned back into one, so both directions
// share this code. If matrix, shift or units are missing, there is no transform.
void exchangeTransform(Attributes& attributes, std::optional<AffineTransform>& transform, std::string& units) {
    std::vector<double> matrix, shift;
    if (transform) {
        for (const Point& row : transform->rows)
            matrix.insert(matrix.end(), row.begin(), row.end());
        shift.assign(transform->shift.begin(), transform->shift.end());
    }
    attributes.optional("transform - A", matrix);
    attributes.optional("transform - v", shift);
    attributes.optional("transform - units", units);
    transform.reset();
    if (matrix.empty() || shift.empty() || units.empty())
        return;
    if (matrix.size() != 9 || !std::ranges::all_of(matrix, isSoundCoordinate))
        attributes.refuse("transform - A");
    if (shift.size() != 3 || !std::ranges::all_of(shift, isSoundCoordinate))
        attributes.refuse("transform - v");
    transform = {{Point::at(&matrix[0]), Point::at(&matrix[3]), Point::at(&matrix[6])}, Point::at(shift.data())};
}

} // namespace

void Vertices::remove() {
    xyz->release();
    destroy();
}

Vertices::Positions::Positions(const Vertices& vertices, const std::string& units)
    : vertices_(vertices), floats_(vertices.xyz->data.array<float>()), doubles_(vertices.xyz->data.array<double>()),
      transform_(vertices.transform), factor_(Units::getConversionFactor(vertices.units, units)) {
    // The transform acts on stored coordinates, so its shift has to be in their units: 2 m becomes
    // 2000 where they are in mm. Only this copy changes.
    if (transform_)
        transform_->shift = transform_->shift * Units::getConversionFactor(vertices.transformUnits, vertices.units);
}

void Vertices::exchange(Attributes& attributes) {
    exchangeTransform(attributes, transform, transformUnits);
    attributes("units", units);
    attributes("noOfVertices", storedCount);
    attributes("xyz", xyz);
    attributes.optional("splitVertices", splitVertices);
    if (attributes.isRestoring())
        return;
    int dimensionality = 3;
    int precision = xyz && xyz->data.holds<float>() ? 1 : 2;
    attributes("dimensionality", dimensionality);
    attributes("precision", precision);
}

} // namespace gtm
