/*
 * Brings values onto faces that were picked from several other surfaces. Each part first
 * interpolates onto all of its own faces, the results are joined in the order of the parts, and
 * every face here then picks its value by its number in that joined list. Domains are joined
 * likewise, and matched by name between the parts and the whole. The functions at the end look
 * through such nested interpolants to tell what kind of values a geometry has.
 */
#include "FacesOfParts.h"

#include "yol/Geometry/ElementInterpolant.h"
#include "yol/Geometry/ElementsInCut.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

FacesOfParts::FacesOfParts(std::vector<std::unique_ptr<Interpolant>> parts, std::vector<int> faces)
    : Interpolant("Faces Of Parts Interpolant"), parts_(std::move(parts)), faces_(std::move(faces)) {
    // The union of the parts' domains, in the order of first appearance: parts with {a, b} and {b,
    // c} give {a, b, c}. Variables are passed in this order, and domain numbers count in it.
    for (const auto& part : parts_)
        for (const std::string& domain : part->getDomains())
            if (std::ranges::find(domains_, domain) == domains_.end())
                domains_.push_back(domain);
    // The first part speaks for the whole, so there must be at least one.
    setQualityRank(parts_.front()->getQualityRank());
}

FacesOfParts::FacesOfParts(const FacesOfParts& o) : Interpolant(o), faces_(o.faces_) {
    for (const auto& part : o.parts_)
        parts_.push_back(part->clone());
}

// Domains are matched by name between this list and those of the parts, so both have to be renamed
// together.
void FacesOfParts::changeMeshes(const Rename& rename) {
    Interpolant::changeMeshes(rename);
    for (const auto& part : parts_)
        part->changeMeshes(rename);
}

void FacesOfParts::showWholeElements() {
    for (const auto& part : parts_)
        part->showWholeElements();
}

void FacesOfParts::getInternalData(size_t face, HybridInterpolantData& data, std::string& domain) const {
    data = {}; // faces, not nodes
    // A face without a value has a negative number; it gets the first domain, so that there is a
    // name at all.
    domain = domains_[size_t(std::max(getDomainNumber(face), 0))];
}

// The size of the list for a domain that isn't in it. Callers ask for domains of the parts, which
// the constructor has put there.
int FacesOfParts::findNumber(const std::string& domain) const {
    return int(std::ranges::find(domains_, domain) - domains_.begin());
}

int FacesOfParts::getDomainNumber(size_t face) const {
    if (faces_[face] < 0)
        return -1;
    auto origin = static_cast<size_t>(faces_[face]);
    auto part = parts_.begin();
    // Turns the number through all parts into a part and a face of it. With parts of 4 and 3
    // faces, 5 becomes face 1 of the second. Nothing stops the loop after the last part, so
    // numbers must be below the sum of the sizes.
    for (; origin >= (*part)->size(); ++part)
        origin -= (*part)->size();
    const int number = (*part)->getDomainNumber(origin);
    // The part counts its own domains, so its number is translated by way of the name.
    return number < 0 ? number : findNumber((*part)->getDomains()[size_t(number)]);
}

std::vector<float> FacesOfParts::readParts(const std::vector<const Variable*>& perDomain, VarType type,
                                           int components) const {
    std::vector<float> ofParts;
    for (const auto& part : parts_) {
        std::vector<const Variable*> ofPart;
        // A part expects its variables in the order of its own domains, not in that of the whole.
        for (const std::string& domain : part->getDomains())
            ofPart.push_back(perDomain[size_t(findNumber(domain))]);
        if (components == 3) {
            TripletYOLVector values;
            part->interpolate(ofPart, type, values);
            // Takes the triplets as a plain run of floats, three for each, as the joined list
            // needs them.
            const float* const first = reinterpret_cast<const float*>(values.data());
            ofParts.insert(ofParts.end(), first, first + 3 * values.size());
        } else {
            FloatYOLVectorConcrete values;
            part->interpolate(ofPart, type, values);
            ofParts.insert(ofParts.end(), values.begin(), values.end());
        }
    }
    return ofParts;
}

void FacesOfParts::fill(const std::vector<const Variable*>& perDomain, VarType type, int components, float* out) const {
    const std::vector<float> ofParts = readParts(perDomain, type, components);
    const auto step = static_cast<size_t>(components);
    gather({{ofParts.data(), step, ofParts.size() / step}}, components, out);
}

void FacesOfParts::gather(const std::vector<Source>& sources, int components, float* out) const {
    const Source& values = sources[0];
    const auto step = static_cast<size_t>(components);
    parallelFor(faces_.size(), 1 << 14, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            // A face without a value has -1, which becomes the largest size_t here. It fails the
            // comparison with the size below and so gets UNDEFINED, without a check of its own.
            const auto face = static_cast<size_t>(faces_[i]);
            for (size_t c = 0; c < step; ++c)
                out[i * step + c] = face < values.size ? values.data[face * values.stride + c] : UNDEFINED;
        }
    });
}

static bool hasValuesOf(const Geometry& geometry, bool (*areOfKind)(const Interpolant& toFaces)) {
    // A lambda can't name itself, so it is handed on as `self` to descend into parts that are made
    // of parts. A single face without an origin, or a single part of another kind, makes the
    // answer false for the whole.
    const auto areAll = [&](const auto& self, const Interpolant& toFaces) -> bool {
        const auto* whole = dynamic_cast<const FacesOfParts*>(&toFaces);
        return whole ? whole->hasAllFaces() &&
                           std::ranges::all_of(whole->getParts(), [&](const auto& part) { return self(self, *part); })
                     : areOfKind(toFaces);
    };
    // One suitable interpolant is enough; without any for faces the answer is false.
    return std::ranges::any_of(geometry.getFaceInterpolants(),
                               [&](const Interpolant* toFaces) { return areAll(areAll, *toFaces); });
}

static bool areOfBoundary(const Interpolant& toFaces) {
    return dynamic_cast<const FaceToFaceInterpolant*>(&toFaces) || dynamic_cast<const ElementsBehindFaces*>(&toFaces);
}

bool hasValuesOfBoundaryFaces(const Geometry& geometry) {
    return hasValuesOf(geometry, areOfBoundary);
}

bool hasValuesOfFacesOrElements(const Geometry& geometry) {
    return hasValuesOf(geometry, [](const Interpolant& toFaces) {
        return areOfBoundary(toFaces) || dynamic_cast<const ElementsInCut*>(&toFaces);
    });
}

static std::vector<std::string> findVariablesKeptAtCorners(const Interpolant& toFaces) {
    if (const auto* cut = dynamic_cast<const ElementsInCut*>(&toFaces))
        return cut->getKeptAtCorners();
    const auto* whole = dynamic_cast<const FacesOfParts*>(&toFaces);
    if (!whole)
        return {};
    std::vector<std::string> common = findVariablesKeptAtCorners(*whole->getParts().front());
    // Leaves what all parts share: {p, T} and {p} give {p}. A part that is no isosurface has an
    // empty list and so empties the result. The first part is compared with itself too, which
    // changes nothing.
    for (const auto& part : whole->getParts())
        std::erase_if(common, [others = findVariablesKeptAtCorners(*part)](const std::string& variable) {
            return std::ranges::count(others, variable) == 0;
        });
    return common;
}

std::vector<std::string> findVariablesKeptAtCorners(const Geometry& geometry) {
    const std::vector<Interpolant*> toFaces = geometry.getFaceInterpolants();
    return toFaces.empty() ? std::vector<std::string>() : findVariablesKeptAtCorners(*toFaces.front());
}

} // namespace yol
