/*
 * Reads variables as values in the elements of a mesh, and makes up for what the file lacks:
 * values at vertices become means in the elements, and velocities or densities of single phases
 * become one mean by their volume fractions. Whatever the source, the values pass through
 * DISetValues, by the name of the element set, into makeVariable, which refuses incomplete ones.
 * findOwners tells which phases have a quantity, and both functions for phases build on it.
 */
#include "Corvane/src/store/readInElements.h"

#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/ElementValues.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/VariableData/VariableNameUtils.h"

namespace yol {

// Means of what a mesh has at the vertices of each element.
static trovdi::DISetValues findMeans(const trovdi::DIFieldData& atVertices, const DomainGeometry& mesh) {
    // The components of a vertex lie side by side: with 3 of them, vertex 5 has entries 15 to 17.
    const auto components = size_t(atVertices.components);
    trovdi::DISetValues means{{}, atVertices.components};
    // Values that don't fit the mesh would be read beyond their end. The means stay without sets,
    // for which makeVariable gives null as soon as the mesh has one.
    if (atVertices.undefined || atVertices.values.size() != mesh.getVertices().size() * components)
        return means;
    for (const ShapeSet* set : mesh.getElementSets()) {
        FieldValues values(set->size() * components, 0.f);
        // Threads share no entry, as each element adds to its own alone. Values of 1, 2, 3 and 6
        // at four vertices add up as 0.25 + 0.5 + 0.75 + 1.5 = 3.
        parallelFor(set->size(), 1 << 12, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                for (const int vertex : set->getVertices(i))
                    for (size_t c = 0; c < components; ++c)
                        values[i * components + c] +=
                            atVertices.values[size_t(vertex) * components + c] / float(set->getVertices(i).size());
        });
        means.sets[Geometry::getElementSetName(set->getSetNumber())] = std::move(values);
    }
    return means;
}

// Null where a set of elements lacks values.
static std::unique_ptr<Variable> makeVariable(trovdi::DISetValues read, const DomainGeometry& mesh) {
    std::unique_ptr<Variable> variable;
    if (read.components == 3)
        variable = std::make_unique<VectorVariable>(VarType::Conservative, VarLocation::Element);
    else
        variable = std::make_unique<ScalarVariable>(VarType::Conservative, VarLocation::Element);
    for (const ShapeSet* set : mesh.getElementSets()) {
        const std::string name = Geometry::getElementSetName(set->getSetNumber());
        const auto values = read.sets.find(name);
        // A set that is missing or has another length makes the whole variable null, rather than
        // leaving it with gaps.
        if (values == read.sets.end() || values->second.size() != set->size() * size_t(read.components))
            return nullptr;
        const Variable::Description where{VarType::Conservative, VarLocation::Element, name};
        if (auto* vector = dynamic_cast<VectorVariable*>(variable.get())) {
            TripletYOLVector vectors;
            vectors.redefine(std::move(values->second));
            vector->setTripletValues(std::move(vectors), where);
        } else {
            static_cast<ScalarVariable&>(*variable).setFloatValues(FloatYOLVectorConcrete(std::move(values->second)),
                                                                   where);
        }
    }
    return variable;
}

std::unique_ptr<Variable> readInElements(const std::string& name, const DomainGeometry& mesh, TROVDIImp& results,
                                         int timestep, trovdi::DIFieldData* atVertices) {
    if (!results.hasVariable(name, mesh.getName()))
        return nullptr;
    try {
        const auto locations = static_cast<VarLocation>(results.getVariableLocationFlags(name));
        trovdi::DISetValues read;
        // Values in the elements come first where the file has both kinds. Then atVertices stays
        // as it was, so the caller can't take it as filled just because a variable came back.
        if (includes(locations, VarLocation::Element)) {
            read = results.readElementVariable(name, mesh.getName(), timestep);
        } else {
            trovdi::DIFieldData vertices = results.readVertexVariable(name, mesh.getName(), timestep);
            read = findMeans(vertices, mesh);
            // Moved after the means are made, which still read from it.
            if (atVertices)
                *atVertices = std::move(vertices);
        }
        return makeVariable(std::move(read), mesh);
    } catch (const trovdi::DIFailure&) { // who asks for these values themselves is told
        return nullptr;
    }
}

static const std::string atRest = " in Stn Frame";

// The ending for the frame is cut off first, then the quantity: "Water.Velocity in Stn Frame"
// becomes "Water.Velocity" and then "Water". A phase with its velocity in both frames appears once
// in the set. The dot in the ending keeps a name that merely ends in the same letters from
// matching.
std::set<std::string> findOwners(const std::string& quantity, const std::string& domain, const TROVDIImp& results) {
    const std::string ending = "." + quantity;
    std::set<std::string> owners;
    for (const auto& [name, info] : results.getVariableInfoMap()) {
        const std::string plain = name.ends_with(atRest) ? name.substr(0, name.size() - atRest.size()) : name;
        if ((plain == quantity || plain.ends_with(ending)) && results.hasVariable(name, domain))
            owners.insert(plain == quantity ? "" : plain.substr(0, plain.size() - ending.size()));
    }
    return owners;
}

std::vector<std::string> findPhasesThatPass(const DomainGeometry& mesh, TROVDIImp& results) {
    constexpr float spray = 0.001f; // of the space
    struct Phases : std::optional<std::vector<std::string>> {};
    // Kept with the mesh, so that the fractions are read once. Later calls get the same list, even
    // with other results.
    auto& known = mesh.getKept<Phases>();
    if (known)
        return *known;
    // Before the search, so that a mesh without such phases is known, too, and has an empty list.
    known.emplace();
    const std::set<std::string> owners = findOwners("Velocity", mesh.getName(), results);
    for (const std::string& phase : owners) {
        const auto isThere = [&](const auto& name) { return results.hasVariable(name, mesh.getName()); };
        // The empty name stands for the flow as a whole, which is no phase.
        if (phase.empty())
            continue;
        const auto share = readInElements(VariableNameUtils::findVolumeFraction(phase, isThere), mesh, results);
        const float most = share ? share->getMax(VarType::Conservative, VarLocation::Element) : 0;
        // A fraction of 0 everywhere may grow at another time, so the phase stays. One without a
        // fraction stays only if the flow as a whole has no velocity. A greatest fraction of
        // 0.0005 is told but too small, and that phase is left out.
        const bool mayComeLater = most == 0 && (share || !owners.contains(""));
        if (most > spray || mayComeLater)
            known->push_back(phase);
    }
    return *known;
}

std::unique_ptr<Variable> readMeanOfPhases(const std::string& quantity, const DomainGeometry& mesh, TROVDIImp& results,
                                           int timestep) {
    // Decides by the name what the values have to be; a phase whose values are of the other kind
    // is left out below.
    const int components = quantity.starts_with("Velocity") ? 3 : 1;
    struct Phase {
        std::unique_ptr<Variable> value, share; // the share may be missing
    };
    std::vector<Phase> phases;
    // Owners are sought without the frame, but the values are read with it. A phase that has the
    // quantity in another frame alone gives null there and doesn't take part.
    const std::string plain = quantity.substr(0, quantity.find(atRest));
    const std::set<std::string> owners = findOwners(plain, mesh.getName(), results);
    // The file has the quantity for the whole flow, so no mean is needed.
    if (owners.contains(""))
        return nullptr;
    for (const std::string& phase : owners)
        if (auto value = readInElements(phase + "." + quantity, mesh, results, timestep);
            value && value->isVector() == (components == 3)) {
            const std::string share = VariableNameUtils::findVolumeFraction(
                phase, [&](const auto& name) { return results.hasVariable(name, mesh.getName()); });
            phases.push_back({std::move(value), readInElements(share, mesh, results, timestep)});
        }
    if (phases.empty())
        return nullptr;
    // These phases share evenly what the others leave. With 0.3 told for one of three, the other
    // two get 0.7 / 2 = 0.35 each.
    const auto withoutShare = std::ranges::count_if(phases, [](const Phase& phase) { return !phase.share; });
    trovdi::DISetValues means{{}, components};
    for (const ShapeSet* set : mesh.getElementSets()) {
        const std::string name = Geometry::getElementSetName(set->getSetNumber());
        std::vector<std::pair<SetValues, SetValues>> values;
        for (const auto& [value, share] : phases)
            values.emplace_back(SetValues(*value, VarLocation::Element, name),
                                share ? SetValues(*share, VarLocation::Element, name) : SetValues());
        FieldValues sums(set->size() * size_t(components), 0.f);
        parallelFor(set->size(), 1 << 12, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                float rest = 1; // for those whose share isn't told
                for (const auto& [value, share] : values)
                    rest -= share.has(i) ? share[i].x() : 0;
                for (const auto& [value, share] : values) {
                    // Fractions that add up to more than 1 would leave a negative rest, which
                    // counts as 0.
                    const float part = share.has(i) ? share[i].x() : std::max(rest, 0.f) / float(withoutShare);
                    // With 0.3 at speed 2 and 0.7 at speed 10 the sum is 0.6 + 7 = 7.6. It isn't
                    // divided by the sum of the parts, so a phase without a value here counts as
                    // if it stood still.
                    for (size_t c = 0; c < size_t(components) && value.has(i) && part > 0; ++c)
                        sums[size_t(components) * i + c] += part * value[i][c];
                }
            }
        });
        means.sets[name] = std::move(sums);
    }
    return makeVariable(std::move(means), mesh);
}

} // namespace yol
