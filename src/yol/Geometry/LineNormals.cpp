#include "LineNormals.h"

#include "EveryTimestep.h"
#include "Geometry.h"

namespace yol {

const TripletYOLVector& getLineNormals(const Geometry& lines) {
    static const TripletYOLVector none;
    const auto* normals = lines.getNumFaces() > 0
                              ? nullptr
                              : dynamic_cast<const VectorVariable*>(lines.findVariable("Normal", VarLocation::Face));
    return normals ? normals->getTripletValues({VarType::Current, VarLocation::Face}) : none;
}

void setLineNormals(Geometry& lines, TripletYOLVector normals) {
    auto variable = std::make_unique<VectorVariable>(std::move(normals), VarType::Local, VarLocation::Face);
    variable->setName("Normal");
    variable->setTimestep(everyTimestep);
    lines.addVariable(std::move(variable), VarLocation::Face);
}

TripletYOLVector getNormalsAtVertices(const Geometry& lines) {
    const TripletYOLVector &vertices = lines.getVertices(), &ofLines = getLineNormals(lines);
    const IntYOLVector& ends = lines.getLines();
    TripletYOLVector normals(vertices.size());
    for (size_t i = 0; i < ofLines.size(); ++i)
        if (!ofLines[i].isUndefined()) {
            const auto from = static_cast<size_t>(ends[2 * i]), to = static_cast<size_t>(ends[2 * i + 1]);
            const double length = (vertices[to] - vertices[from]).length();
            normals[from] += ofLines[i] * length;
            normals[to] += ofLines[i] * length;
        }
    for (Triplet& normal : normals)
        if (normal.length() > 0)
            normal.normalize();
        else
            normal = Triplet::undefined();
    return normals;
}

} // namespace yol
