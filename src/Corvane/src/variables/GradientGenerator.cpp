#include "Corvane/src/variables/GradientGenerator.h"

#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/forMeshes.h"
#include "Corvane/src/store/isCgns.h"
#include "Corvane/src/store/LastUsed.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/ResGeometricZAQObject.h"
#include "Corvane/src/store/SharedNodes.h"
#include "Corvane/src/variables/CellBalances.h"
#include "Corvane/src/variables/ElementExpressions.h"
#include "Corvane/src/variables/GradientKernels.h"
#include "Corvane/src/variables/JointRims.h"
#include "Corvane/src/variables/MeshSides.h"
#include "Corvane/src/variables/PeriodicCopies.h"
#include "Corvane/src/variables/Plates.h"
#include "Corvane/src/variables/SectorCopies.h"
#include "Corvane/src/variables/SideSlopes.h"
#include "Corvane/src/variables/SlopesBetweenFlows.h"
#include "Corvane/src/variables/SlopesInCells.h"
#include "Corvane/src/variables/StickingFlow.h"
#include "Corvane/src/variables/VariableDimensions.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/DataInterfaceBase/DIJoints.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/ElementsInCut.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"

#include <cstdlib>
#include <mutex>
#include <ranges>

namespace yol {

namespace {

constexpr std::string_view gradientSuffix = ".Gradient";
const BoolFromEnvironment usesLeastSquares("LUMORA_GRADIENT_USE_LS");
const BoolFromEnvironment usesGreenGauss("LUMORA_GRADIENT_USE_GREEN");

// 0 to 2 for "….Gradient X" to "… Z", else -1.
int findComponent(const std::string& name) {
    const size_t size = name.size();
    const bool isComponent = size > 2 && name[size - 2] == ' ' && name.back() >= 'X' && name.back() <= 'Z' &&
                             std::string_view(name).substr(0, size - 2).ends_with(gradientSuffix);
    return isComponent ? name.back() - 'X' : -1;
}

bool usesFit(const TROVDIImp& results) {
    // Only such results have values in elements and on boundary faces that a fit can use.
    const bool isElementBased = results.getInterfaceType() == trovdi::DIInterfaceType::drelin;
    return usesLeastSquares || (!usesGreenGauss && isElementBased);
}

bool usesElementGradients() {
    return std::getenv("LUMORA_GRADIENT_ON_CELLS");
}

TripletYOLVector calculateInElements(const Variable& whole, int component, const DomainGeometry& mesh,
                                     TROVDIImp& results, JointSums& joints) {
    // Without values on boundaries the volumes of the outer vertices stay open.
    return usesFit(results) || whole.getFaceSetNames().empty()
               ? calcScalarGradientElementLS(whole, component, mesh, results, joints)
               : calcScalarGradientElement(whole, component, mesh, results);
}

// What it takes to go on with slopes to the sides of a mesh.
struct Sides {
    Sides(const DomainGeometry& mesh, const std::vector<int>& joints, MeshSides::Values values)
        : layers(mesh, joints, values),
          slopes(mesh, joints,
                 values == MeshSides::Values::atVertices ? SideSlopes::Values::atVertices
                                                         : SideSlopes::Values::inElements) {}
    void extend(TripletYOLVector& gradients, const Geometry& mesh, const SideSlopes::Reader& read,
                const std::vector<SideSlopes::FaceValue>& onFaces = {},
                const SideSlopes::VelocityReader& velocityIn = {}) const {
        layers.extend(gradients);
        slopes.extend(gradients, mesh, read, onFaces, velocityIn);
    }

    MeshSides layers;
    SideSlopes slopes;
};

// Those of the last meshes are kept: they take as long as a gradient.
struct KnownSides {
    uint64_t revision;
    std::weak_ptr<const Triplet> vertices; // go with the mesh
    std::vector<int> joints;               // others, once a neighbour is there or has gone
    MeshSides::Values values;
    std::shared_ptr<const Sides> sides;
};
std::mutex sidesMutex;
std::map<std::string, std::vector<KnownSides>> knownSides; // by domain

void forgetSidesOfGoneMeshes() {
    const std::lock_guard lock(sidesMutex);
    for (auto& [domain, ofDomain] : knownSides)
        std::erase_if(ofDomain, [](const KnownSides& each) { return each.vertices.expired(); });
}

std::shared_ptr<const Sides> findSides(const DomainGeometry& mesh, const std::vector<int>& joints,
                                       MeshSides::Values values) {
    const auto isSame = [&](const KnownSides& each) {
        return each.revision == mesh.getRevision() && each.joints == joints && each.values == values;
    };
    {
        const std::lock_guard lock(sidesMutex);
        std::vector<KnownSides>& ofDomain = knownSides[mesh.getName()];
        std::erase_if(ofDomain, [&](const KnownSides& each) { return each.revision != mesh.getRevision(); });
        if (const auto found = std::ranges::find_if(ofDomain, isSame); found != ofDomain.end())
            return found->sides;
    }
    const auto sides = std::make_shared<const Sides>(mesh, joints, values);
    const std::lock_guard lock(sidesMutex);
    knownSides[mesh.getName()].push_back({mesh.getRevision(), mesh.getVertices().memory(), joints, values, sides});
    return sides;
}

float valueAt(const FloatYOLVector& values, size_t node) {
    return node < values.size() ? values[node] : UNDEFINED;
}

void extendFromVertices(TripletYOLVector& gradients, const FloatYOLVector& values, const DomainGeometry& mesh,
                        const std::vector<int>& joints) {
    const auto read = [&](std::span<const uint32_t> numbers, std::span<float> found) {
        for (size_t i = 0; i < numbers.size(); ++i)
            found[i] = valueAt(values, numbers[i]);
    };
    findSides(mesh, joints, MeshSides::Values::atVertices)->extend(gradients, mesh, read);
}

// Gives the value in an element; undefined where there is none.
auto readElements(const Variable& variable, const DomainGeometry& mesh, size_t component = 0) {
    return [values = ElementValues(variable, mesh), component](const Shape& element) {
        return values.has(element) ? values[element][component] : UNDEFINED;
    };
}

// What a gradient is made of in one domain: values in the elements, or else at the vertices.
struct Source {
    Source(const std::string& variable, DomainGeometry& domain, TROVDIImp& results) : mesh(&domain) {
        // Through the mesh, because the source may be the user's own expression.
        scalar = dynamic_cast<const ScalarVariable*>(domain.getVariable(variable));
        hasValues = scalar && !scalar->isUndef(VarType::Current);
        if (!hasValues)
            return;
        component = scalar->getComponent();
        const std::string& name = scalar->isComponent() ? scalar->getVectorName() : scalar->getName();
        if (scalar->getElementSetNames().empty()) {
            // At the outer vertices, values that have come from the elements are too flat.
            evaluated = evaluateInElements(name, domain, results);
            inElements = evaluated.get();
            whole = name;
            if (!inElements) { // an expression of what this domain lacks is undefined everywhere
                const FloatYOLVector& values = scalar->getFloatValues();
                hasValues = std::ranges::any_of(std::views::iota(size_t{0}, values.size()),
                                                [&](size_t i) { return isDefined(values[i]); });
            }
        } else
            inElements = scalar->isComponent() ? DataStorage::instance()->getVariable(name, domain.getName()) : scalar;
        if (isInElementsAlone() && isCgns(results) && SharedNodes::isTemperature(variable, results) &&
            Geometry::getGeometryInfo()->variableExists("Velocity", domain.getName()))
            velocity = DataStorage::instance()->getVariable("Velocity", domain.getName());
        if (velocity && velocity->getElementSetNames().empty())
            velocity = nullptr;
    }

    TripletYOLVector calculate(TROVDIImp& results, JointSums& joints) const {
        if (!hasValues)
            return TripletYOLVector(mesh->getVertices().size(), Triplet::undefined());
        if (inElements)
            return calculateInElements(*inElements, component, *mesh, results, joints);
        const FloatYOLVector& values = scalar->getFloatValues();
        return usesFit(results)         ? calcScalarGradientVertexLS(values, *mesh)
               : usesElementGradients() ? calcScalarGradientCells(values, *mesh)
                                        : calcScalarGradientVertex(values, *mesh, joints);
    }

    void collectSamples(TROVDIImp& results, JointSums& joints) const {
        if (inElements && !joints.nodes.empty() && hasValues)
            yol::collectSamples(*inElements, component, *mesh, results, joints);
    }

    auto readElements() const { return yol::readElements(*inElements, *mesh, size_t(std::max(component, 0))); }

    // None where no flow carries the scalar.
    SideSlopes::VelocityReader readVelocity() const {
        if (!velocity)
            return {};
        return [elements = NumberedElements(*mesh), flow = ElementValues(*velocity, *mesh)](uint32_t number) {
            const Shape element = elements[number];
            return flow.has(element) ? flow[element] : Triplet::undefined();
        };
    }

    // Gives what the same flow has behind a side, turned, in each element. No turn: in the domain itself.
    auto readTurned(const std::optional<Turn>& turn, TROVDIImp& results) const {
        std::shared_ptr<const Variable> other =
            evaluated && turn ? evaluateTurned(whole, *mesh, results, *turn) : nullptr;
        const Variable& given = other ? *other : *inElements;
        return [other, turn = turn && !other && given.isVector() ? turn : std::nullopt,
                values = ElementValues(given, *mesh), place = size_t(std::max(component, 0))](const Shape& element) {
            const Triplet value = values.has(element) ? values[element] : Triplet::undefined();
            return (turn ? turn->value(value) : value)[place];
        };
    }
    void readTurned(const std::optional<Turn>& turn, TROVDIImp& results, std::span<float> values) const {
        const auto read = readTurned(turn, results);
        size_t first = 0;
        for (const ShapeSet* set : mesh->getElementSets()) {
            parallelFor(set->size(), 1 << 14, [&](size_t begin, size_t end) {
                for (size_t i = begin; i < end; ++i)
                    values[first + i] = read((*set)[i]);
            });
            first += set->size();
        }
    }

    void extend(TripletYOLVector& gradients, const std::vector<int>& joints, TROVDIImp& results) {
        if (!inElements)
            return extendFromVertices(gradients, scalar->getFloatValues(), *mesh, joints);
        const NumberedElements elements(*mesh);
        const auto valueIn = readElements();
        const auto read = [&](std::span<const uint32_t> numbers, std::span<float> found) {
            for (size_t i = 0; i < numbers.size(); ++i)
                found[i] = valueIn(elements[numbers[i]]);
        };
        onFaces = findFaceValues(elements, results);
        findSides(*mesh, joints, findValues())->extend(gradients, *mesh, read, onFaces, readVelocity());
    }

    std::vector<SideSlopes::FaceValue> findFaceValues(const NumberedElements& elements, TROVDIImp& results) const {
        std::vector<SideSlopes::FaceValue> found;
        if (inElements->getFaceSetNames().empty())
            return found;
        for (const BoundaryFaces& boundary : BoundaryFaces::find(*mesh, results)) {
            const SetValues values(*inElements, VarLocation::Face, boundary.getName());
            boundary.forAll([&](size_t i, const Shape& element, int side, const std::vector<size_t>&) {
                if (values.has(i))
                    found.push_back(
                        {elements.numberOf(element),
                         FacePolygon(element.getFace(side), element.getVertices(), mesh->getVertices().data())
                             .centreOfArea(),
                         values[i][size_t(std::max(component, 0))]});
            });
        }
        std::ranges::sort(found, {}, &SideSlopes::FaceValue::element);
        return found;
    }

    MeshSides::Values findValues() const {
        return !inElements                             ? MeshSides::Values::atVertices
               : inElements->getFaceSetNames().empty() ? MeshSides::Values::inElements
                                                       : MeshSides::Values::inElementsAndOnSides;
    }

    // That of which this is a component; null when it is another variable, or lies at the vertices.
    const VectorVariable* findVelocity() const {
        if (!isInElementsAlone() || !scalar->isComponent() ||
            scalar->getVectorName().find("elocity") == std::string::npos)
            return nullptr;
        return dynamic_cast<const VectorVariable*>(mesh->getVariable(scalar->getVectorName()));
    }

    bool isInElementsAlone() const { // nothing tells the values on sides
        return hasValues && findValues() == MeshSides::Values::inElements;
    }

    DomainGeometry* mesh;
    const ScalarVariable* scalar = nullptr; // null when the domain has no such variable
    bool hasValues = false;                 // anywhere: metal has no velocity
    const Variable* inElements = nullptr;
    const Variable* velocity = nullptr; // of the flow that carries a temperature
    std::unique_ptr<Variable> evaluated;
    std::string whole;                          // which that is of: a vector, where the scalar is a component of it
    std::vector<SideSlopes::FaceValue> onFaces; // known once the gradient has been extended
    int component = -1;
};

// Others have domains that overlap, or know no joints.
bool mayTouch(const TROVDIImp& results) {
    return isCgns(results);
}

// The domains that get their gradients together, as each of them alone has another one where they touch.
std::vector<DomainGeometry*> findTouching(DomainGeometry& mesh, TROVDIImp& results) {
    std::vector<DomainGeometry*> touching;
    const std::string& name = mesh.getName();
    if (mayTouch(results) && results.getDomainInfoMap().contains(name)) // not a copy of a domain
        for (const auto& [path, info] : results.getDomainInfoMap())
            if (path == name || ResGeometricZAQObject::findReady(path))
                touching.push_back(DataStorage::instance()->getDomainGeometry(path));
    std::erase(touching, nullptr);
    return touching.empty() ? std::vector{&mesh} : touching;
}

// What the elements of all domains make of a gradient where these touch.
class Joints {
  public:
    // Sums over values in elements and at vertices don't go together.
    Joints(const std::vector<DomainGeometry*>& meshes, TROVDIImp& results, const std::string& source,
           bool areSourcesAlike = true)
        : ofMeshes(meshes.size()) {
        if (mayTouch(results) && areSourcesAlike)
            shared_ = SharedNodes::find({meshes.begin(), meshes.end()}, results, source, SharedNodes::Common::slopes);
        for (size_t i = 0; shared_ && i < meshes.size(); ++i)
            ofMeshes[i].nodes = shared_->getVertices(i);
    }
    template <class Sum>
    void addUp(std::vector<Sum> JointSums::*sums) {
        std::vector<std::vector<Sum>*> all;
        for (JointSums& ofMesh : ofMeshes)
            all.push_back(&(ofMesh.*sums));
        if (shared_)
            shared_->addUp(all);
    }
    void writeTo(std::vector<TripletYOLVector>& gradients) {
        addUp(&JointSums::sums);
        for (size_t i = 0; i < ofMeshes.size(); ++i)
            for (size_t k = 0; k < ofMeshes[i].sums.size(); ++k)
                if (Triplet& gradient = gradients[i][size_t(ofMeshes[i].nodes[k])]; !gradient.isUndefined())
                    gradient = ofMeshes[i].sums[k].mean();
    }

    const std::shared_ptr<const SharedNodes>& getNodes() const { return shared_; } // may be null

    std::vector<JointSums> ofMeshes;

  private:
    std::shared_ptr<const SharedNodes> shared_;
};

// Finding them takes as long as a gradient: the last ones are kept while the meshes stay as they are.
const Plates& getPlates(const std::string& name, const std::vector<DomainGeometry*>& meshes,
                        const std::vector<std::unique_ptr<Source>>& sources, const Joints& joints, TROVDIImp& results) {
    using Nodes = std::shared_ptr<const SharedNodes>; // others, once a mesh is another
    auto& known = getKept<LastUsed<std::tuple<Nodes, Nodes, std::vector<char>>, Plates>>(meshes);
    const auto touching = SharedNodes::find({meshes.begin(), meshes.end()}, results, name, SharedNodes::Common::places);
    std::vector<char> mayBePlates;
    for (const auto& source : sources)
        mayBePlates.push_back(source && source->isInElementsAlone());
    return known.get({touching, joints.getNodes(), mayBePlates},
                     [&] { return findPlates(meshes, mayBePlates, joints.ofMeshes, *touching, results); });
}

void warnOfDomains(const std::string& variable, const UserMsg& text, const std::vector<std::string>& domains) {
    if (domains.empty() || !WarningsOnce::isNew("gradients: " + text.str() + variable))
        return;
    const std::string first = "'" + StringUtilities::pathBaseName(domains.front()) + "'";
    warn(UserMsg(text).arg(variable).arg(
        domains.size() == 1 ? first : UserMsg("%1 and %2 more").arg(first).arg(domains.size() - 1).str()));
}

// A single value in a cell doesn't tell how it changes from one side of a plate to the other, but what touches it may.
void completePlates(const std::string& name, const std::vector<DomainGeometry*>& meshes,
                    const std::vector<std::unique_ptr<Source>>& sources, const Joints& joints, TROVDIImp& results,
                    std::vector<TripletYOLVector>& gradients) {
    const auto mayHavePlate = [](const auto& source) { return source && source->isInElementsAlone(); };
    if (!mayTouch(results) || std::ranges::none_of(sources, mayHavePlate))
        return;
    const Plates& found = getPlates(name, meshes, sources, joints, results);
    warnOfDomains(name,
                  UserMsg("The gradient of '%1' is 0 across the thin parts of %2, and so are fluxes by it: from "
                          "one side to the other there is a single cell with one value."),
                  found.thinInParts);
    std::map<std::string, Plate> plates = found.byName;
    if (plates.empty())
        return;
    std::vector<ValuedDomain> domains(meshes.size());
    for (size_t i = 0; i < meshes.size(); ++i)
        if (sources[i] && sources[i]->inElements && sources[i]->hasValues)
            domains[i] = {
                meshes[i], &gradients[i], sources[i]->readElements(), plates.contains(meshes[i]->getName()), {}};
    for (auto& [domain, plate] : plates)
        domains[plate.mesh].touched = std::move(plate.touched);
    const auto shared = SharedNodes::find({meshes.begin(), meshes.end()}, results, name, SharedNodes::Common::values);
    for (size_t before = 0; before != plates.size() && !plates.empty();) { // one plate may tell the next
        before = plates.size();
        const std::vector<char> isKnown = takeSlopesAcrossPlates(domains, *shared);
        for (size_t i = 0; i < domains.size(); ++i)
            domains[i].isPlate = domains[i].isPlate && !isKnown[i];
        std::erase_if(plates, [&](const auto& plate) { return isKnown[plate.second.mesh] != 0; });
    }
    std::vector<std::string> left;
    for (const auto& [domain, plate] : plates)
        left.push_back(domain);
    warnOfDomains(name,
                  UserMsg("The gradient of '%1' is 0 across %2, and so are fluxes by it: from one side to the "
                          "other there is a single cell with one value."),
                  left);
}

// Finding them takes long: the last ones are kept while the meshes stay as they are. Null when there are none.
std::shared_ptr<const JointRims> findRims(const std::vector<DomainGeometry*>& meshes,
                                          const std::vector<bool>& haveValues, const Joints& joints) {
    using Nodes = std::shared_ptr<const SharedNodes>; // others, once a mesh is another
    if (!joints.getNodes())
        return nullptr;
    auto& known = getKept<LastUsed<std::pair<Nodes, std::vector<bool>>, std::shared_ptr<const JointRims>>>(meshes);
    const auto& rims = known.get({joints.getNodes(), haveValues}, [&] {
        std::vector<const DomainGeometry*> valued(meshes.begin(), meshes.end());
        for (size_t i = 0; i < meshes.size(); ++i)
            if (!haveValues[i])
                valued[i] = nullptr;
        return std::make_shared<const JointRims>(valued, *joints.getNodes());
    });
    return rims->empty() ? nullptr : rims;
}

// Goes on with the gradients to the sides of each domain, and where joints reach these, of all together.
template <class Own, class AtRims>
void extendTogether(const std::vector<DomainGeometry*>& meshes, const std::vector<bool>& haveValues,
                    const Joints& joints, std::vector<TripletYOLVector>& gradients, Own extendOwn,
                    AtRims extendAtRims) {
    const std::shared_ptr<const JointRims> rims = findRims(meshes, haveValues, joints);
    TripletYOLVector atRims = rims ? rims->collect(gradients) : TripletYOLVector();
    forMeshes(meshes, [&](size_t i) {
        if (haveValues[i])
            extendOwn(i);
    });
    if (!rims)
        return;
    extendAtRims(*rims, atRims);
    rims->spread(atRims, gradients);
}

void extendFromVerticesAtRims(const JointRims& rims, const std::vector<const FloatYOLVector*>& values,
                              TripletYOLVector& gradients) {
    const auto read = [&](std::span<const uint32_t> numbers, std::span<float> found) {
        for (size_t i = 0; i < numbers.size(); ++i) {
            const SharedNodes::Place& node = rims.getNodes()[numbers[i]];
            found[i] = valueAt(*values[node.mesh], node.vertex);
        }
    };
    findSides(rims.getMesh(), rims.getOpenNodes(), MeshSides::Values::atVertices)
        ->extend(gradients, rims.getMesh(), read);
}

struct PlaceOfElement {
    size_t domain;
    uint32_t number;            // among all of the domain
    const Turn* turn = nullptr; // of a copy
};

// In a mesh that is made of parts of the domains; findPlace(number) tells where one of its elements comes from.
template <class FindPlace>
SideSlopes::VelocityReader readVelocities(const std::vector<std::unique_ptr<Source>>& sources, FindPlace findPlace) {
    std::vector<SideSlopes::VelocityReader> ofDomains;
    for (const auto& source : sources)
        ofDomains.push_back(source ? source->readVelocity() : SideSlopes::VelocityReader());
    if (std::ranges::none_of(ofDomains, [](const auto& read) { return bool(read); }))
        return {};
    return [ofDomains = std::move(ofDomains), findPlace](uint32_t i) {
        const auto& [domain, number, turn] = findPlace(i);
        const Triplet velocity = ofDomains[domain] ? ofDomains[domain](number) : Triplet::undefined();
        return turn ? turn->value(velocity) : velocity;
    };
}

void extendFromElementsAtRims(const JointRims& rims, const std::vector<std::unique_ptr<Source>>& sources,
                              TripletYOLVector& gradients) {
    struct Domain {
        NumberedElements elements;
        std::function<float(const Shape&)> valueIn;
    };
    std::vector<Domain> domains(sources.size());
    std::vector<SideSlopes::FaceValue> onFaces;
    MeshSides::Values places = MeshSides::Values::inElements;
    for (uint32_t i = 0; i < rims.getElements().size(); ++i) {
        const auto& [domain, number] = rims.getElements()[i];
        const Source& source = *sources[domain];
        if (!domains[domain].valueIn) {
            domains[domain] = {NumberedElements(*source.mesh), source.readElements()};
            if (source.findValues() == MeshSides::Values::inElementsAndOnSides)
                places = source.findValues();
        }
        for (const auto& [element, place, value] :
             std::ranges::equal_range(source.onFaces, number, {}, &SideSlopes::FaceValue::element))
            onFaces.push_back({i, place, value});
    }
    const auto read = [&](std::span<const uint32_t> numbers, std::span<float> found) {
        for (size_t i = 0; i < numbers.size(); ++i) {
            const auto& [domain, number] = rims.getElements()[numbers[i]];
            found[i] = domains[domain].valueIn(domains[domain].elements[number]);
        }
    };
    const auto findPlace = [&](uint32_t i) {
        const auto& [domain, number] = rims.getElements()[i];
        return PlaceOfElement{domain, number};
    };
    findSides(rims.getMesh(), rims.getOpenNodes(), places)
        ->extend(gradients, rims.getMesh(), read, onFaces, readVelocities(sources, findPlace));
}

// Finding the sectors and making their copies takes as long as a gradient: the last ones are kept while the meshes stay
// as they are. Null when there are none.
std::shared_ptr<const SectorCopies> findCopies(const std::vector<DomainGeometry*>& meshes,
                                               const std::vector<std::unique_ptr<Source>>& sources,
                                               const Joints& joints, TROVDIImp& results) {
    using Revisions = std::vector<uint64_t>; // 0 for domains that have no part in it
    using Key = std::pair<Revisions, std::shared_ptr<const SharedNodes>>;
    Revisions revisions;
    for (size_t i = 0; i < meshes.size(); ++i)
        revisions.push_back(sources[i] && sources[i]->isInElementsAlone() ? meshes[i]->getRevision() : 0);
    if (!mayTouch(results) || std::ranges::count(revisions, 0u) == int64_t(revisions.size()))
        return nullptr;
    auto& known = getKept<LastUsed<Key, std::shared_ptr<const SectorCopies>>>(meshes);
    const auto& copies = known.get({revisions, joints.getNodes()}, [&] {
        const std::vector<const DomainGeometry*> all(meshes.begin(), meshes.end());
        std::vector<std::optional<ThinSector>> sectors = *ThinSector::find(all, results);
        for (size_t i = 0; i < meshes.size(); ++i)
            if (revisions[i] == 0)
                sectors[i].reset();
        return std::make_shared<const SectorCopies>(all, sectors, joints.getNodes().get());
    });
    return copies->empty() ? nullptr : copies;
}

// Gives the domains the gradients in a mesh of copies, from the values in its elements.
template <class Copies>
void calculateFrom(const Copies& copies, const std::vector<float>& values, const SideSlopes::VelocityReader& velocityIn,
                   std::vector<TripletYOLVector>& gradients) {
    TripletYOLVector slopes = calcScalarGradientElementLS(values, copies.getMesh());
    const auto read = [&](std::span<const uint32_t> numbers, std::span<float> found) {
        for (size_t i = 0; i < numbers.size(); ++i)
            found[i] = values[numbers[i]];
    };
    findSides(copies.getMesh(), copies.getOpenNodes(), MeshSides::Values::inElements)
        ->extend(slopes, copies.getMesh(), read, {}, velocityIn);
    copies.spread(slopes, gradients);
}

// The gradients in the domains that have copies.
void calculateWithCopies(const SectorCopies& copies, const std::vector<std::unique_ptr<Source>>& sources,
                         TROVDIImp& results, std::vector<TripletYOLVector>& gradients) {
    std::vector<float> values(copies.getMesh().getNumElements());
    for (const auto& [domain, turn, first] : copies.getParts())
        sources[domain]->readTurned(turn, results,
                                    std::span(values).subspan(first, sources[domain]->mesh->getNumElements()));
    const auto findPlace = [&](uint32_t i) {
        const auto behind = std::ranges::upper_bound(copies.getParts(), i, {}, &SectorCopies::Part::first);
        const auto& [domain, turn, first] = *std::prev(behind);
        return PlaceOfElement{domain, uint32_t(i - first), turn ? &*turn : nullptr};
    };
    calculateFrom(copies, values, readVelocities(sources, findPlace), gradients);
}

// Whether values are the same at both ends of periodic sides, as at the nodes of a flow that goes on there. Others
// jump.
bool goesOn(const PeriodicNodes& periodic, const std::vector<std::unique_ptr<Source>>& sources) {
    constexpr float rounding = 1e-6f, small = 0.01f; // beside what it changes by to the next node
    std::vector<std::optional<SetValues>> atNodes(sources.size());
    for (size_t i = 0; i < sources.size(); ++i)
        if (sources[i] && sources[i]->isInElementsAlone())
            atNodes[i].emplace(sources[i]->evaluated ? *sources[i]->scalar : *sources[i]->inElements,
                               VarLocation::Vertex, "All");
    size_t count = 0, same = 0;
    for (size_t i = 0; i < periodic.size(); ++i)
        for (const auto& [node, turn] : periodic.getCopies(i)) {
            const auto &own = atNodes[periodic[i].mesh], &other = atNodes[node.mesh];
            const std::optional<SharedNodes::Place> next = periodic.findNextInside(periodic[i]);
            if (!next || !own || !other || !own->has(periodic[i].vertex) || !other->has(node.vertex))
                continue;
            const Triplet value = (*own)[periodic[i].vertex], there = (*other)[node.vertex];
            const bool turns = sources[node.mesh]->inElements->isVector() && !sources[node.mesh]->evaluated;
            const Triplet way = value - (turns ? periodic.getTurns()[turn].value(there) : there);
            ++count;
            same += way.length() <= rounding * value.length() + small * ((*own)[next->vertex] - value).length();
        }
    return 2 * same > count;
}

// None where the values don't go on.
std::shared_ptr<const PeriodicNodes> findPeriodicNodes(const std::vector<DomainGeometry*>& meshes,
                                                       const std::vector<std::unique_ptr<Source>>& sources,
                                                       const Joints& joints, TROVDIImp& results) {
    static const auto none = std::make_shared<const PeriodicNodes>();
    const auto found = PeriodicNodes::find({meshes.begin(), meshes.end()}, results, joints.getNodes());
    return goesOn(*found, sources) ? found : none;
}

// Null when there are no periodic sides.
std::shared_ptr<const PeriodicCopies> findPeriodicCopies(const std::vector<DomainGeometry*>& meshes,
                                                         const std::vector<std::unique_ptr<Source>>& sources,
                                                         const Joints& joints, TROVDIImp& results) {
    using Nodes = std::shared_ptr<const PeriodicNodes>; // others, once a mesh is another
    using Key = std::pair<Nodes, std::vector<const DomainGeometry*>>;
    auto& known = getKept<LastUsed<Key, std::shared_ptr<const PeriodicCopies>>>(meshes);
    std::vector<const DomainGeometry*> valued(meshes.begin(), meshes.end());
    for (size_t i = 0; i < meshes.size(); ++i)
        if (!sources[i] || !sources[i]->isInElementsAlone())
            valued[i] = nullptr;
    if (!joints.getNodes() || std::ranges::count(valued, nullptr) == int64_t(valued.size()))
        return nullptr;
    const Nodes periodic = findPeriodicNodes(meshes, sources, joints, results);
    if (periodic->size() == 0)
        return nullptr;
    const auto& copies = known.get({periodic, valued}, [&] {
        std::vector<std::vector<int>> nodes(meshes.size());
        for (size_t i = 0; i < periodic->size(); ++i)
            nodes[(*periodic)[i].mesh].push_back(int((*periodic)[i].vertex));
        std::vector<const DomainGeometry*> thick = valued; // the copies of a single layer tell nothing new
        for (size_t i = 0; i < meshes.size(); ++i)
            if (valued[i] && isSingleLayer(*meshes[i], nodes[i]))
                thick[i] = nullptr;
        return std::make_shared<const PeriodicCopies>(thick, *joints.getNodes(), *periodic);
    });
    return copies->empty() ? nullptr : copies;
}

// The gradients at periodic sides, and around the axis where these meet.
void calculateAtPeriodicSides(const PeriodicCopies& copies, const std::vector<std::unique_ptr<Source>>& sources,
                              TROVDIImp& results, std::vector<TripletYOLVector>& gradients) {
    const std::vector<PeriodicCopies::Element>& elements = copies.getElements();
    std::vector<float> values(elements.size());
    for (size_t first = 0, last = 0; first < elements.size(); first = last) {
        const uint32_t number = elements[first].turn, domain = elements[first].domain;
        while (last < elements.size() && elements[last].turn == number && elements[last].domain == domain)
            ++last;
        const Source& source = *sources[domain];
        const NumberedElements ofDomain(*source.mesh);
        const auto read =
            source.readTurned(number == Turns::none ? std::nullopt : std::optional(copies.getTurns()[number]), results);
        parallelFor(last - first, 1 << 14, [&](size_t begin, size_t end) {
            for (size_t i = first + begin; i < first + end; ++i)
                values[i] = read(ofDomain[elements[i].number]);
        });
    }
    const auto findPlace = [&](uint32_t i) {
        return PlaceOfElement{elements[i].domain, elements[i].number, &copies.getTurns()[elements[i].turn]};
    };
    calculateFrom(copies, values, readVelocities(sources, findPlace), gradients);
}

using Components = std::array<const FloatYOLVector*, 3>;

// The gradients of three quantities in all domains that have them.
std::array<std::vector<TripletYOLVector>, 3>
calculateThree(const std::vector<Components>& sources, const std::vector<DomainGeometry*>& meshes, Joints& joints) {
    std::array<std::vector<TripletYOLVector>, 3> gradients;
    gradients.fill(std::vector<TripletYOLVector>(meshes.size()));
    std::array<std::vector<JointSums>, 3> ofComponents;
    ofComponents.fill(std::vector<JointSums>(meshes.size()));
    forMeshes(meshes, [&](size_t i) {
        std::array<JointSums, 3> atJoints;
        for (JointSums& ofMesh : atJoints)
            ofMesh.nodes = joints.ofMeshes[i].nodes;
        if (sources[i][0]) {
            std::array<TripletYOLVector, 3> made = calcScalarGradientsVertex(sources[i], *meshes[i], atJoints);
            for (size_t c = 0; c < 3; ++c)
                gradients[c][i] = std::move(made[c]);
        }
        for (size_t c = 0; c < 3; ++c)
            ofComponents[c][i] = std::move(atJoints[c]);
    });
    for (size_t c = 0; c < 3; ++c) {
        joints.ofMeshes = std::move(ofComponents[c]);
        joints.writeTo(gradients[c]);
    }
    return gradients;
}

// Those that belong to one variable.
struct Gradients {
    std::vector<TripletYOLVector> atVertices;      // of the domains
    std::vector<CellBalances::Slopes> corrected{}; // or none
    std::vector<TripletYOLVector> inCells{};       // of solids, or none
};

// The face sets of each domain through which nothing flows.
std::map<std::string, std::vector<int>> findSymmetry(TROVDIImp& results) {
    std::map<std::string, std::vector<int>> found;
    const auto& boundaries = results.getBoundaryGeometryInfoMap(false);
    for (const auto& [path, info] : results.getBoundaryInfoMap())
        if (const auto boundary = boundaries.find(path); info.type == "SYMMETRY" && boundary != boundaries.end())
            for (const auto& [domain, faceSets] : boundary->second.faceSets)
                found[domain].insert(found[domain].end(), faceSets.begin(), faceSets.end());
    return found;
}

// Empty where the results don't tell it in the elements.
std::function<float(const Shape&)> readConductivity(const DomainGeometry& mesh) {
    const Variable* conductivity = DataStorage::instance()->getVariable("ThermalConductivity", mesh.getName());
    if (!conductivity || conductivity->getElementSetNames().empty())
        return {};
    return readElements(*conductivity, mesh);
}

// What heat flows through the sides, the balances of the cells there tell better than the values around.
void balanceHeat(const std::string& name, const std::vector<DomainGeometry*>& meshes,
                 const std::vector<std::unique_ptr<Source>>& sources, const Joints& joints, TROVDIImp& results,
                 Gradients& gradients) {
    if (!joints.getNodes() || !SharedNodes::isTemperature(name, results))
        return;
    const std::map<std::string, std::string> solids = results.getJoints().solids;
    std::map<std::string, std::vector<int>> symmetry = findSymmetry(results);
    std::vector<CellBalances::Domain> domains(meshes.size());
    std::vector<CellBalances::Field> fields(meshes.size());
    for (size_t i = 0; i < meshes.size(); ++i) {
        const std::string& domain = meshes[i]->getName();
        if (!sources[i] || !sources[i]->isInElementsAlone())
            continue;
        domains[i] = {meshes[i], solids.contains(domain), std::move(symmetry[domain])};
        fields[i] = {sources[i]->readElements(), {}, &gradients.atVertices[i]};
        if (domains[i].isSolid)
            fields[i].conductivityIn = readConductivity(*meshes[i]);
        domains[i].hasConductivity = fields[i].conductivityIn != nullptr;
    }
    if (std::ranges::count(domains, nullptr, &CellBalances::Domain::mesh) == int64_t(domains.size()))
        return;
    using Nodes = std::shared_ptr<const SharedNodes>; // others, once a mesh is another
    using Key = std::tuple<Nodes, std::shared_ptr<const PeriodicNodes>, std::vector<CellBalances::Domain>>;
    auto& kept = getKept<LastUsed<Key, std::shared_ptr<const CellBalances>>>(meshes);
    const auto periodic = findPeriodicNodes(meshes, sources, joints, results);
    const auto& balances = kept.get({joints.getNodes(), periodic, domains}, [&] {
        const std::vector<const DomainGeometry*> all(meshes.begin(), meshes.end());
        const auto solids = SharedNodes::find(all, results, name, SharedNodes::Common::values);
        return std::make_shared<const CellBalances>(domains, *JointFaces::find(all, joints.getNodes(), results),
                                                    *JointFaces::find(all, solids, results), periodic);
    });
    gradients.corrected = balances->extend(fields);
    gradients.inCells.resize(meshes.size());
    for (size_t i = 0; i < meshes.size(); ++i)
        if (domains[i].isSolid)
            gradients.inCells[i] = findSlopesInCells({*meshes[i], fields[i].valueIn, fields[i].conductivityIn,
                                                      gradients.atVertices[i], gradients.corrected[i].onFaces});
    std::vector<std::string> unknown;
    for (size_t i = 0; i < meshes.size(); ++i)
        if (!gradients.corrected[i].areKnown)
            unknown.push_back(meshes[i]->getName());
    warnOfDomains(
        name,
        UserMsg("What flows through the walls of %2 by the gradient of '%1' may be far off: the values in its "
                "cells fit no balance of heat. Take it from the other side of its joints, or make its cells "
                "less flat."),
        unknown);
}

// As much heat leaves one flow as enters another that it touches. Where it passes from one to the other it carries far
// more than that.
void joinFlows(const std::string& name, const std::vector<DomainGeometry*>& meshes,
               const std::vector<std::unique_ptr<Source>>& sources, const Joints& joints, TROVDIImp& results,
               Gradients& gradients) {
    if (!joints.getNodes() || !SharedNodes::isTemperature(name, results))
        return;
    const std::vector<const DomainGeometry*> all(meshes.begin(), meshes.end());
    const UnlikeFlows unlike = UnlikeFlows::find(all, results, name);
    UnlikeFlows::Pairs pairs;
    std::ranges::set_difference(unlike.touching, unlike.passed, std::back_inserter(pairs));
    std::vector<TemperatureInFlow> flows(meshes.size());
    gradients.corrected.resize(meshes.size());
    gradients.inCells.resize(meshes.size());
    for (const auto& [i, other] : pairs)
        if (sources[i] && sources[i]->hasValues && sources[i]->inElements && !flows[i].mesh)
            if (const auto conductivityIn = readConductivity(*meshes[i]))
                flows[i] = {meshes[i], sources[i]->readElements(), conductivityIn, &gradients.atVertices[i],
                            &gradients.corrected[i].onFaces};
    if (!pairs.empty())
        joinSlopes(flows, pairs,
                   *JointFaces::find(all, SharedNodes::find(all, results, name, SharedNodes::Common::values), results));
}

// Carried on from the cells alone, the slope of a velocity isn't that on a wall to which the flow sticks.
void correctAtWalls(const std::vector<DomainGeometry*>& meshes, const std::vector<std::unique_ptr<Source>>& sources,
                    TROVDIImp& results, Gradients& gradients) {
    if (!isCgns(results))
        return;
    gradients.corrected.resize(meshes.size());
    gradients.inCells.resize(meshes.size());
    for (size_t i = 0; i < meshes.size(); ++i)
        if (const VectorVariable* velocity = sources[i] ? sources[i]->findVelocity() : nullptr)
            gradients.corrected[i].onFaces =
                stickToWalls({*meshes[i], *velocity, sources[i]->readElements(), gradients.atVertices[i]}, results);
}

// The gradients of a variable in those domains that need them and have it.
Gradients calculateTogether(const std::string& name, const std::vector<DomainGeometry*>& meshes,
                            const std::vector<bool>& isNeeded, TROVDIImp& results) {
    std::vector<std::unique_ptr<Source>> sources(meshes.size());
    for (size_t i = 0; i < meshes.size(); ++i) {
        if (isNeeded[i])
            sources[i] = std::make_unique<Source>(name, *meshes[i], results);
        if (sources[i] && !sources[i]->scalar)
            sources[i].reset();
    }
    const auto countOf = [&](bool inElements) {
        return std::ranges::count_if(sources, [&](const auto& source) {
            return source && source->hasValues && (source->inElements != nullptr) == inElements;
        });
    };
    std::vector<TripletYOLVector> gradients(meshes.size());
    Joints joints(meshes, results, name, countOf(true) == 0 || countOf(false) == 0);
    forMeshes(meshes, [&](size_t i) {
        if (sources[i])
            sources[i]->collectSamples(results, joints.ofMeshes[i]);
    });
    joints.addUp(&JointSums::samples);
    const bool isUsualMethod = !usesLeastSquares && !usesGreenGauss && !usesElementGradients();
    const std::shared_ptr<const SectorCopies> copies =
        isUsualMethod ? findCopies(meshes, sources, joints, results) : nullptr;
    forMeshes(meshes, [&](size_t i) {
        if (sources[i] && !(copies && copies->has(i)))
            gradients[i] = sources[i]->calculate(results, joints.ofMeshes[i]);
    });
    joints.writeTo(gradients);
    if (isUsualMethod) {
        std::vector<bool> haveValues(meshes.size());
        std::vector<const FloatYOLVector*> atVertices(meshes.size());
        for (size_t i = 0; i < meshes.size(); ++i) {
            haveValues[i] = !gradients[i].empty() && sources[i]->hasValues;
            if (haveValues[i] && !sources[i]->inElements)
                atVertices[i] = &sources[i]->scalar->getFloatValues();
        }
        extendTogether(
            meshes, haveValues, joints, gradients,
            [&](size_t i) { sources[i]->extend(gradients[i], joints.ofMeshes[i].nodes, results); },
            [&](const JointRims& rims, TripletYOLVector& slopes) {
                if (countOf(true) > 0)
                    extendFromElementsAtRims(rims, sources, slopes);
                else
                    extendFromVerticesAtRims(rims, atVertices, slopes);
            });
    }
    if (copies)
        calculateWithCopies(*copies, sources, results, gradients);
    if (const auto periodic = isUsualMethod ? findPeriodicCopies(meshes, sources, joints, results) : nullptr)
        calculateAtPeriodicSides(*periodic, sources, results, gradients);
    completePlates(name, meshes, sources, joints, results, gradients);
    Gradients all{std::move(gradients)};
    if (isUsualMethod) {
        balanceHeat(name, meshes, sources, joints, results, all);
        joinFlows(name, meshes, sources, joints, results, all);
        correctAtWalls(meshes, sources, results, all);
    }
    return all;
}

// Empty gradients belong to domains that have theirs, or have none.
void storeTogether(const std::string& name, const std::vector<DomainGeometry*>& meshes, Gradients made,
                   TROVDIImp& results) {
    std::vector<TripletYOLVector>& gradients = made.atVertices;
    if (mayTouch(results)) {
        std::vector<SharedNodes::Values> values(meshes.size());
        for (size_t i = 0; i < meshes.size(); ++i) {
            const Variable* stored =
                gradients[i].empty() && DataStorage::instance()->hasVariable(name, meshes[i]->getName())
                    ? DataStorage::instance()->getVariable(name, meshes[i]->getName())
                    : nullptr;
            if (const auto* vector = dynamic_cast<const VectorVariable*>(stored))
                values[i].given = &vector->getTripletValues();
            else if (!gradients[i].empty())
                values[i].made = &gradients[i];
        }
        SharedNodes::find({meshes.begin(), meshes.end()}, results, name, SharedNodes::Common::slopes)->unite(values);
    }
    for (size_t i = 0; i < meshes.size(); ++i) {
        if (gradients[i].empty())
            continue;
        auto variable = std::make_unique<VectorVariable>(std::move(gradients[i]), VarType::System);
        if (i < made.corrected.size())
            for (auto& [name, slopes] : {std::pair(OuterFaces::setName, &made.corrected[i].onFaces),
                                         std::pair(ElementsInCut::setName, &made.inCells[i])})
                if (!slopes->empty())
                    variable->editFaceValues(name) = std::move(*slopes);
        VariableUtilities::storeGenerated(name, meshes[i]->getName(), std::move(variable));
    }
}

} // namespace

std::string GradientGenerator::findSource(const std::string& name) {
    if (name.ends_with(gradientSuffix))
        return name.substr(0, name.size() - gradientSuffix.size());
    const GenericZAQObject* object = DataStorage::instance()->getVariableObject(name);
    return object && object->getValue("Recipe") == "Gradient" ? object->getValue("Variable to Gradient") : "";
}

bool GradientGenerator::canGenerateVariableInDomain(const std::string& name, const std::string& domain) const {
    const std::string source = findComponent(name) < 0 ? findSource(name) : findSource(name.substr(0, name.size() - 2));
    return !source.empty() && !dependsOnDifferences(source) &&
           Geometry::getGeometryInfo()->variableExists(
               source, SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain));
}

Variable* GradientGenerator::getVariable(const std::string& name, const std::string& domain) const {
    DataStorage& store = *DataStorage::instance();
    DomainGeometry* mesh = store.getDomainGeometry(domain);
    TROVDIImp* results = OpenCases::getDI(domain, "");
    if (!mesh || !results)
        return nullptr;
    if (const int component = findComponent(name); component >= 0) {
        const std::string whole = name.substr(0, name.size() - 2);
        const auto* vector = dynamic_cast<const VectorVariable*>(store.getVariable(whole, domain));
        return vector ? VariableUtilities::storeGenerated(name, domain,
                                                          std::make_unique<ScalarVariable>(*vector, component))
                      : nullptr;
    }
    if (!store.hasVariableObject(name))
        return nullptr;
    forgetSidesOfGoneMeshes();
    const std::vector<DomainGeometry*> meshes = findTouching(*mesh, *results);
    std::vector<bool> isNeeded;
    for (const DomainGeometry* each : meshes)
        isNeeded.push_back(each == mesh || !store.hasVariable(name, each->getName()));
    storeTogether(name, meshes, calculateTogether(findSource(name), meshes, isNeeded, *results), *results);
    return store.hasVariable(name, domain) ? store.getVariable(name, domain) : nullptr;
}

GradientGenerator::Slopes GradientGenerator::makeSlopes(const std::string& variable, const std::string& domain) {
    DomainGeometry* const mesh = DataStorage::instance()->getDomainGeometry(domain);
    TROVDIImp* const results = OpenCases::getDI(domain, "");
    if (!mesh || !results)
        return {};
    forgetSidesOfGoneMeshes();
    const std::vector<DomainGeometry*> meshes = findTouching(*mesh, *results);
    Gradients made = calculateTogether(variable, meshes, std::vector<bool>(meshes.size(), true), *results);
    Slopes slopes;
    for (size_t i = 0; i < meshes.size(); ++i)
        if (!made.atVertices[i].empty())
            slopes[meshes[i]->getName()] =
                std::make_unique<VectorVariable>(std::move(made.atVertices[i]), VarType::System);
    return slopes;
}

void GradientGenerator::prepareComponents(const std::string& vector, const std::string& domain) {
    DataStorage& store = *DataStorage::instance();
    DomainGeometry* mesh = store.getDomainGeometry(domain);
    TROVDIImp* results = OpenCases::getDI(domain, "");
    const auto components = VariableUtilities::getVectorComponentNames(vector);
    if (!mesh || !results || usesFit(*results) || usesGreenGauss || usesElementGradients() || components.size() != 3)
        return;
    if (mesh->getVariableSearchLocation() != VarLocation::Vertex) // expressions may be made of values in elements
        return;
    const auto gradientOf = [](const std::string& component) { return component + std::string(gradientSuffix); };
    const std::vector<DomainGeometry*> meshes = findTouching(*mesh, *results);
    std::vector<Components> sources(meshes.size());
    for (const auto& [index, component] : components)
        for (size_t i = 0; i < meshes.size(); ++i) {
            const std::string gradient = gradientOf(component);
            const auto* source = dynamic_cast<const ScalarVariable*>(meshes[i]->getVariable(component));
            if (!source || source->isUndef(VarType::Current) || !source->getElementSetNames().empty() ||
                store.hasVariable(gradient, meshes[i]->getName()) || !store.hasVariableObject(gradient))
                return;
            sources[i][static_cast<size_t>(index)] = &source->getFloatValues();
        }
    forgetSidesOfGoneMeshes();
    Joints joints(meshes, *results, vector);
    std::array<std::vector<TripletYOLVector>, 3> gradients = calculateThree(sources, meshes, joints);
    for (const auto& [index, component] : components) {
        const auto c = static_cast<size_t>(index);
        std::vector<const FloatYOLVector*> values;
        for (const Components& ofMesh : sources)
            values.push_back(ofMesh[c]);
        extendTogether(
            meshes, std::vector<bool>(meshes.size(), true), joints, gradients[c],
            [&](size_t i) { extendFromVertices(gradients[c][i], *values[i], *meshes[i], joints.ofMeshes[i].nodes); },
            [&](const JointRims& rims, TripletYOLVector& slopes) { extendFromVerticesAtRims(rims, values, slopes); });
        storeTogether(gradientOf(component), meshes, {std::move(gradients[c])}, *results);
    }
}

void GradientGenerator::createVelocityGradientVariables(const std::string& vector, bool keepsSettings) {
    const VariableZAQObject* velocity = VariableUtilities::findVariableObject(vector);
    if (!velocity || velocity->getBoolValue("Boundary Only"))
        return;
    const UnitDimensions dimensions = getGradientDimensions(vector);
    for (const auto& [index, component] : VariableUtilities::getVectorComponentNames(vector)) {
        const std::string name = component + std::string(gradientSuffix);
        if (!VariableUtilities::findVariableObject(name)) {
            trovdi::DIVariableInfo info;
            info.name = name;
            info.group = "Derived";
            info.type = 3;
            info.userLevel = "2";
            info.hybrid = velocity->getBoolValue("Has Hybrid Values");
            setDimensions(info, dimensions);
            info.description = "Derivative of " + component;
            info.ranges.isValid = false;
            VariableUtilities::Options options;
            options.keepsSettings = keepsSettings;
            options.canBeOverwritten = false;
            VariableUtilities::createVariableZAQObject(info, options);
        }
        VariableZAQObject* object = VariableUtilities::findVariableObject(name);
        object->setValue("Recipe", "Gradient");
        object->setValue("Variable", component);
        object->setValue("Velocity Names", vector);
    }
}

} // namespace yol
