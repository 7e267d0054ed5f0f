#include "Corvane/src/store/ElementsBesideJoint.h"

#include "Corvane/src/store/Conductivities.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/isCgns.h"
#include "Corvane/src/store/JointFaces.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/SharedNodes.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

namespace yol {

static std::vector<float> readElements(const Variable& variable, VarType type, const ElementInterpolant& elements) {
    if (variable.isVector()) {
        TripletYOLVector vectors;
        elements.interpolate({&variable}, type, vectors);
        const float* const first = reinterpret_cast<const float*>(vectors.data());
        return {first, first + 3 * vectors.size()};
    }
    FloatYOLVectorConcrete scalars;
    elements.interpolate({&variable}, type, scalars);
    return {scalars.begin(), scalars.end()};
}

Interpolant::Source ElementsBesideJoint::findSource(const Variable& variable, VarType type,
                                                    std::vector<float>& memory) const {
    const size_t components = variable.isVector() ? 3 : 1;
    std::vector<float> none;
    const Source behind = ElementsBehindFaces::findSource(variable, type, none);
    if (behind.size == 0)
        return behind;
    memory.resize(size() * components);
    ElementsBehindFaces::gather({behind}, int(components), memory.data());
    mixWithOthers(variable, type, memory);
    return {memory.data(), components, size()};
}

void ElementsBesideJoint::gather(const std::vector<Source>& sources, int components, float* out) const {
    if (sources[0].size == 0)
        return ElementsBehindFaces::gather(sources, components, out);
    std::copy_n(sources[0].data, size() * size_t(components), out);
}

void ElementsBesideJoint::mixWithOthers(const Variable& variable, VarType type, std::vector<float>& values) const {
    TROVDIImp* results = OpenCases::getDI(variable.getDomain(), "");
    if (!results || !isCgns(*results))
        return;
    const std::vector<const DomainGeometry*> meshes = SharedNodes::findMeshes(*results);
    const auto own = std::ranges::find(meshes, variable.getDomain(), &DomainGeometry::getName);
    if (own == meshes.end())
        return;
    const auto mesh = size_t(own - meshes.begin());
    const std::string& name = variable.getName();
    const auto joints =
        JointFaces::find(meshes, SharedNodes::find(meshes, *results, name, SharedNodes::Common::values), *results);
    const Conductivities conductivities(meshes, *results, name);

    struct Beyond {
        std::vector<int> elements;
        std::vector<size_t> faces;
        std::vector<double> shares; // of the values there
    };
    std::map<uint32_t, Beyond> ofMeshes;
    for (size_t i = 0; i < size(); ++i)
        for (const JointFaces::Contact& contact : joints->getContacts(mesh, uint32_t(getElements()[i]), sides_[i])) {
            const double ratio = conductivities.findRatio({uint32_t(mesh), contact.node},
                                                          {contact.otherMesh, contact.otherNode}),
                         way = ratio * contact.way, ways = way + contact.otherWay;
            Beyond& beyond = ofMeshes[contact.otherMesh];
            beyond.elements.push_back(int(contact.otherElement));
            beyond.faces.push_back(i);
            beyond.shares.push_back(ways > 0 ? contact.part * way / ways : 0);
        }
    const std::vector<float> behind = values;
    for (auto& [otherMesh, beyond] : ofMeshes) {
        const std::string& domain = meshes[otherMesh]->getName();
        const Variable* other = DataStorage::instance()->getVariable(name, domain);
        if (!other || other->isVector() != variable.isVector())
            continue;
        const std::vector<float> there =
            readElements(*other, type, ElementInterpolant(domain, std::move(beyond.elements)));
        const size_t components = variable.isVector() ? 3 : 1;
        for (size_t i = 0; i < there.size(); ++i) {
            const size_t at = beyond.faces[i / components] * components + i % components;
            if (isDefined(behind[at]) && isDefined(there[i]))
                values[at] += float(beyond.shares[i / components] * (double(there[i]) - behind[at]));
        }
    }
}

} // namespace yol
