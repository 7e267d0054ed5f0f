#include "Corvane/src/variables/MeshVariableGenerator.h"

#include "Corvane/src/results/DataStorage.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VertexSums.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

namespace yol {

namespace {

struct Largest {
    float value = UNDEFINED;
    void take(float other) {
        if (other != UNDEFINED && (value == UNDEFINED || other > value))
            value = other;
    }
    void operator+=(const Largest& o) { take(o.value); }
};

struct Smallest {
    float value = UNDEFINED;
    void take(float other) { value = std::min(value, other); }
    void operator+=(const Smallest& o) { take(o.value); }
};

struct VolumeRange {
    Smallest least;
    Largest most;
    void operator+=(const VolumeRange& o) {
        least += o.least;
        most += o.most;
    }
};

template <class Sum, class F>
FloatYOLVectorConcrete toValues(const SharedArray<Sum>& sums, F value) {
    FloatYOLVectorConcrete values(sums.size());
    for (size_t i = 0; i < sums.size(); ++i)
        values[i] = value(sums[i]);
    return values;
}

// Of each corner of a face, from the two edges that meet there.
float cornerAngle(const Triplet& a, const Triplet& b) {
    return std::acos(std::clamp(a.dot(b) / (a.length() * b.length()), -1.f, 1.f));
}
float edgeRatio(const Triplet& a, const Triplet& b) {
    const float la = a.length(), lb = b.length();
    return std::max(la, lb) / std::min(la, lb);
}
float longerEdge(const Triplet& a, const Triplet& b) {
    return std::max(a.length(), b.length());
}

template <class Extreme, class F>
FloatYOLVectorConcrete overCorners(const Geometry& mesh, F measure) {
    const TripletYOLVector& vertices = mesh.getVertices();
    const auto add = [&](const Shape& element, size_t, size_t, VertexSums<Extreme>& sums) {
        for (int f = 0; f < element.getNumFaces(); ++f) {
            const std::span<const LocalNode> face = element.getFace(f);
            const auto at = [&](size_t i) {
                return vertices[static_cast<size_t>(element.getVertex(face[i % face.size()]))];
            };
            for (size_t i = 0; i < face.size(); ++i) {
                const Triplet corner = at(i), next = at(i + 1) - corner, last = at(i + face.size() - 1) - corner;
                if (!corner.isUndefined() && next.length() > 0 && last.length() > 0)
                    sums[element.getVertex(face[i])].take(measure(next, last));
            }
        }
    };
    return toValues(sumAtVertices<Extreme>(mesh, add), [](const Extreme& sum) { return sum.value; });
}

FloatYOLVectorConcrete countElements(const Geometry& mesh) {
    const auto add = [](const Shape& element, size_t, size_t, VertexSums<int>& sums) {
        for (int i = 0; i < element.getNumVertices(); ++i)
            ++sums[element.getVertex(i)];
    };
    return toValues(sumAtVertices<int>(mesh, add), [](int count) { return static_cast<float>(count); });
}

FloatYOLVectorConcrete compareVolumes(const Geometry& mesh) {
    const auto add = [&](const Shape& element, size_t, size_t, VertexSums<VolumeRange>& sums) {
        const auto volume = static_cast<float>(element.volume(mesh.getVertices()));
        for (int i = 0; i < element.getNumVertices(); ++i) {
            VolumeRange& range = sums[element.getVertex(i)];
            range.least.take(volume);
            range.most.take(volume);
        }
    };
    return toValues(sumAtVertices<VolumeRange>(mesh, add), [](const VolumeRange& range) {
        return range.least.value == 0 ? UNDEFINED : range.most.value / range.least.value;
    });
}

struct Measure {
    size_t position; // in the data interface's list of system variables
    FloatYOLVectorConcrete (*compute)(const Geometry&);
};

constexpr Measure measures[] = {
    {10, [](const Geometry& mesh) { return overCorners<Largest>(mesh, cornerAngle); }},
    {11, [](const Geometry& mesh) { return overCorners<Smallest>(mesh, cornerAngle); }},
    {12, countElements},
    {13, [](const Geometry& mesh) { return overCorners<Largest>(mesh, edgeRatio); }},
    {14, compareVolumes},
    {15, [](const Geometry& mesh) { return overCorners<Largest>(mesh, longerEdge); }},
};

const Measure* findMeasure(const std::string& name) {
    for (const Measure& measure : measures)
        if (name == TROVDIImp::getSystemVarNameList()[measure.position])
            return &measure;
    return nullptr;
}

} // namespace

bool MeshVariableGenerator::canGenerateVariableInDomain(const std::string& name, const std::string&) const {
    return findMeasure(name) != nullptr;
}

Variable* MeshVariableGenerator::getVariable(const std::string& name, const std::string& domain) const {
    const Measure* measure = findMeasure(name);
    const Geometry* mesh = measure ? DataStorage::instance()->getGeometry(domain) : nullptr;
    return mesh ? VariableUtilities::storeGenerated(
                      name, domain, std::make_unique<ScalarVariable>(measure->compute(*mesh), VarType::System))
                : nullptr;
}

} // namespace yol
