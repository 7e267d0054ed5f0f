#include "CutLoops.h"

#include "ShapeTables.h"

namespace yol {
namespace {

template <class Faces>
void findLoops(const Faces& faces, const uint8_t* isInside, CutLoops& loops) {
    struct Step {
        Crossing from;
        Crossing to;
    };
    std::vector<Step> steps;
    for (const std::span<const LocalNode> face : faces) {
        const size_t count = face.size();
        for (size_t i = 0; i < count; ++i) {
            const LocalNode last = face[i], next = face[i + 1 < count ? i + 1 : 0];
            if (!isInside[last] || isInside[next])
                continue;
            size_t first = i; // back to where the run of inside nodes begins
            while (isInside[face[first]])
                first = first == 0 ? count - 1 : first - 1;
            steps.push_back({{next, last}, {face[first], face[first + 1 < count ? first + 1 : 0]}});
        }
    }
    while (!steps.empty()) {
        const Crossing start = steps.back().from;
        Crossing at = start;
        size_t size = 0;
        do {
            const auto step = std::find_if(steps.begin(), steps.end(), [&](const Step& s) { return s.from == at; });
            if (step == steps.end())
                break; // the faces of the element don't close
            loops.corners.push_back(at);
            ++size;
            at = step->to;
            steps.erase(step);
        } while (!(at == start) && size < 250);
        if (at == start && size >= 3)
            loops.sizes.push_back(static_cast<uint8_t>(size));
        else
            loops.corners.resize(loops.corners.size() - size);
    }
}

std::vector<CutLoops> makeTable(const ElementTable& shape) {
    std::vector<std::span<const LocalNode>> faces;
    for (int f = 0; f < shape.faces; ++f)
        faces.push_back(shape.face(f));
    std::vector<CutLoops> table(size_t{1} << shape.nodes);
    for (size_t number = 0; number < table.size(); ++number) {
        uint8_t isInside[8] = {};
        for (int node = 0; node < shape.nodes; ++node)
            isInside[node] = number >> node & 1;
        findLoops(faces, isInside, table[number]);
    }
    return table;
}

} // namespace

void findCutLoops(const Shape& element, const uint8_t* isInside, CutLoops& loops) {
    std::vector<std::span<const LocalNode>> faces;
    for (int f = 0; f < element.getNumFaces(); ++f)
        faces.push_back(element.getFace(f));
    findLoops(faces, isInside, loops);
}

const std::vector<CutLoops>& getCutTable(ShapeType type) {
    static const std::vector<CutLoops> tables[] = {makeTable(elementTables[0]), makeTable(elementTables[1]),
                                                   makeTable(elementTables[2]), makeTable(elementTables[3])};
    return tables[static_cast<size_t>(type) - static_cast<size_t>(ShapeType::Tetrahedron)];
}

} // namespace yol
