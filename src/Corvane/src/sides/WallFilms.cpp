#include "Corvane/src/sides/WallFilms.h"

#include "Corvane/src/sides/ConductionToWall.h"
#include "Corvane/src/sides/findNodesAtWalls.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/JointFaces.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/sides/Resistance.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/sides/SlopesBesideNodes.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/findInFile.h"
#include "Corvane/src/store/ValuesOfResults.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

namespace {

using Contact = JointFaces::Contact;
using Meshes = std::vector<const DomainGeometry*>;

// What touches there.
enum class Pairing { metalAndFluid, metals };

// The faces on which a mesh touches others.
struct Touching {
    Touching(const DomainGeometry& mesh, std::vector<Contact> faces, bool isMetal)
        : contacts(std::move(faces)), beside(mesh, JointFaces::markNodes(mesh, contacts)), haveSlopes(contacts.size()) {
        parallelFor(contacts.size(), 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                haveSlopes[i] = beside.hasOthersBehind(contacts[i].element, contacts[i].side);
        });
        if (!isMetal)
            return;
        std::vector<ConductionToWall::Face> ofMetal;
        for (const Contact& contact : contacts)
            ofMetal.push_back({contact.element, contact.side});
        conduction.emplace(mesh, ofMetal);
    }

    std::vector<Contact> contacts; // in the order of their elements and sides
    SlopesBesideNodes beside;
    std::vector<char> haveSlopes;               // not through a single layer
    std::optional<ConductionToWall> conduction; // of a metal
};
using AllTouching = std::vector<std::shared_ptr<const Touching>>; // of the meshes; null for none

// Null for what is no temperature, and where no metal touches anything.
std::shared_ptr<const SharedNodes> findCommonNodes(const Meshes& meshes, const std::string& variable,
                                                   TROVDIImp& results) {
    const auto isMetal = [&](const DomainGeometry* mesh) { return results.mayBeSolid(mesh->getName()); };
    return meshes.size() > 1 && std::ranges::any_of(meshes, isMetal) && SharedNodes::isTemperature(variable, results)
               ? SharedNodes::find(meshes, results, variable, SharedNodes::Common::heat)
               : nullptr;
}

AllTouching findTouching(const Meshes& meshes, const JointFaces& all, const TROVDIImp& results, Pairing pairing) {
    const auto isMetal = [&](size_t mesh) { return results.mayBeSolid(meshes[mesh]->getName()); };
    const auto isWanted = [&](size_t mesh, const Contact& contact) {
        return pairing == Pairing::metals ? isMetal(mesh) && isMetal(contact.otherMesh) && mesh != contact.otherMesh
                                          : isMetal(mesh) != isMetal(contact.otherMesh);
    };
    AllTouching touching(meshes.size());
    for (size_t mesh = 0; mesh < meshes.size(); ++mesh) {
        std::vector<Contact> contacts;
        std::ranges::copy_if(all.getContacts(mesh), std::back_inserter(contacts),
                             [&](const Contact& contact) { return isWanted(mesh, contact); });
        if (!contacts.empty())
            touching[mesh] = std::make_shared<const Touching>(*meshes[mesh], std::move(contacts), isMetal(mesh));
    }
    return touching;
}

AllTouching findTouching(const Meshes& meshes, const std::shared_ptr<const SharedNodes>& shared,
                         const TROVDIImp& results, JointFaces::Kind kind, Pairing pairing = Pairing::metalAndFluid) {
    using Key = std::tuple<std::shared_ptr<const SharedNodes>, JointFaces::Kind, Pairing>;
    return getKept<LastUsed<Key, AllTouching, 4>>(meshes).get({shared, kind, pairing}, [&] {
        return findTouching(meshes, *JointFaces::find(meshes, shared, results, kind), results, pairing);
    });
}

// What the element behind a face tells.
struct Behind {
    double temperature = 0;      // in its middle
    double below = 0;            // as deep, straight below the middle of the face
    double atFace = 0;           // as it goes on to that of the face
    double bend = 0;             // how much of that the slope in the element doesn't tell
    std::optional<double> slope; // straight through the face; none where nothing tells it, as in a single layer
    bool isHeatWhole = false;    // that of a metal has what its last cell makes
    double conductivity = 0;     // 0 where the results don't tell
    double area = 0;             // 0 without a temperature
    Triplet middle;              // of the face
    Triplet slopeAlong;          // of the temperature along it
};

// One mesh of a joint.
struct Side {
    Side(const DomainGeometry& mesh, const Touching& touching, const Variable& temperature, bool isMetal)
        : isMetal(isMetal), contacts(touching.contacts), behind(contacts.size()) {
        const NumberedElements elements(mesh);
        const ElementValues temperatures(temperature, mesh);
        const ConductivityOfDomain conductivities(mesh);
        const std::vector<Triplet> slopes = touching.beside.find(temperature);
        parallelFor(contacts.size(), 1 << 12, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const Contact& contact = contacts[i];
                const Shape element = elements[contact.element];
                if (!temperatures.has(element))
                    continue;
                const FacePolygon face(element, contact.side, mesh.getVertices());
                const TripletD normal = face.normal().value_or(TripletD()), middle = face.centreOfArea(),
                               slope(slopes[touching.beside.findPosition(contact.element)]),
                               way = wayToCentre(element, mesh.getVertices(), middle);
                Behind& known = behind[i];
                known.temperature = temperatures[element].x();
                known.below = known.temperature + slope.dot(normal * way.dot(normal) - way);
                known.atFace = known.temperature - slope.dot(way);
                if (touching.haveSlopes[i])
                    known.slope = slope.dot(normal);
                if (known.slope && touching.conduction) {
                    known.bend = touching.conduction->findBend(i, temperatures, conductivities, Triplet(slope));
                    known.atFace += known.bend;
                    *known.slope -= known.bend / way.dot(normal);
                    known.isHeatWhole = touching.conduction->tellsBend(i);
                }
                if (conductivities.isKnown() && conductivities.has(element))
                    known.conductivity = double(conductivities.findAcross(element, Triplet(normal)));
                known.area = face.areaVector().length() * double(contact.part);
                known.middle = Triplet(middle);
                known.slopeAlong = Triplet(slope - normal * slope.dot(normal));
            }
        });
    }

    // Of an element that another one touches; with the area 0 where it has no temperature.
    const Behind& findBeyond(const Contact& other, uint32_t mesh) const {
        const auto faces = std::ranges::equal_range(contacts, other.otherElement, {}, &Contact::element);
        auto face = std::ranges::find_if(
            faces, [&](const Contact& each) { return each.otherMesh == mesh && each.otherElement == other.element; });
        if (face == faces.end()) // where faces don't match, they may tell of it from one side alone
            face = faces.begin();
        static const Behind nothing;
        return face == faces.end() ? nothing : behind[size_t(face - contacts.begin())];
    }

    bool isMetal;
    const std::vector<Contact>& contacts;
    std::vector<Behind> behind; // the contacts
};
using Sides = std::vector<std::optional<Side>>; // of the meshes; none without contacts or temperatures

// The heat that a fluid takes from its walls; null where the results don't have it.
const Variable* findHeatFlux(const std::string& fluid, const TROVDIImp& results) {
    return findInFile("HeatFlux", fluid, results);
}

class HeatFlux {
  public:
    HeatFlux(const DomainGeometry& fluid, const TROVDIImp& results) : elements_(fluid) {
        if (const Variable* values = findHeatFlux(fluid.getName(), results))
            values_.emplace(*values, fluid);
    }
    double findSize(uint32_t element) const { // solvers count either way
        const Shape shape = elements_[element];
        return values_ && values_->has(shape) ? std::abs(double((*values_)[shape].x())) : 0;
    }

  private:
    NumberedElements elements_;
    std::optional<ElementValues> values_;
};

// A single layer of metal tells no slope across itself. The heat that the fluid takes does; else at least as much flows
// as the fluid conducts at rest.
void completeSingleLayers(uint32_t mesh, const Meshes& meshes, Sides& sides, const TROVDIImp& results) {
    Side& metal = *sides[mesh];
    std::map<uint32_t, HeatFlux> intoFluids;
    for (size_t i = 0; i < metal.contacts.size(); ++i) {
        const Contact& contact = metal.contacts[i];
        Behind& behind = metal.behind[i];
        if (behind.slope || behind.conductivity <= 0 || !sides[contact.otherMesh])
            continue;
        const HeatFlux& heat =
            intoFluids.try_emplace(contact.otherMesh, *meshes[contact.otherMesh], results).first->second;
        const Behind& fluid = sides[contact.otherMesh]->findBeyond(contact, mesh);
        const double flow = behind.conductivity / double(contact.way), // of heat, for each kelvin
            ownFlow = fluid.conductivity / double(contact.otherWay),
                     difference = fluid.temperature - behind.temperature,
                     known = heat.findSize(contact.otherElement) / flow;
        if (known > 0 && known < std::abs(difference)) {
            behind.slope = std::copysign(known, difference) / double(contact.way);
            behind.isHeatWhole = true;
        }
        behind.atFace += behind.slope ? *behind.slope * double(contact.way) : difference * ownFlow / (flow + ownFlow);
    }
}

// One or two layers don't tell the heat at their face, but that of another metal beside them comes from there.
void takeHeatOfOthers(uint32_t mesh, Sides& metals) {
    for (size_t i = 0; i < metals[mesh]->contacts.size(); ++i) {
        const Contact& contact = metals[mesh]->contacts[i];
        Behind& behind = metals[mesh]->behind[i];
        if (behind.isHeatWhole)
            continue;
        behind.slope.reset();
        if (!metals[contact.otherMesh] || behind.conductivity <= 0)
            continue;
        const Behind& other = metals[contact.otherMesh]->findBeyond(contact, mesh);
        if (!other.isHeatWhole || other.conductivity <= 0)
            continue;
        behind.slope = -*other.slope * other.conductivity / behind.conductivity;
        behind.atFace = behind.below + *behind.slope * double(contact.way);
    }
}

// Who tells the temperature of the wall.
enum class Teller {
    bothSides,     // they conduct the same heat
    metal,         // it conducts other heat, as where radiation comes, too; the fluid gets to the wall within its cells
    metalUnderFilm // which these don't resolve
};

// Beside a face, or as means.
struct Temperatures {
    double area = 0;
    double fluid = 0, atWall = 0; // in the fluid's element, and where its slope leads
    double byMetal = 0;           // of the wall, as the metal alone tells it
    double byBoth = 0;            // of the wall, if both conduct the same heat
    double conducted = 0;         // how far the fluid's is above the wall's if it conducts the heat of the metal

    void mix(const Temperatures& other) {
        area += other.area;
        for (double Temperatures::*each : {&Temperatures::fluid, &Temperatures::atWall, &Temperatures::byMetal,
                                           &Temperatures::byBoth, &Temperatures::conducted})
            this->*each += (other.*each - this->*each) * other.area / area;
    }
};

// From the middles of the fluid's elements to a temperature that the wall may have, by areas.
struct WayToWall {
    double whole = 0, beyondSlope = 0; // the latter from where the fluid's slopes lead

    void add(const Temperatures& there, double wall) {
        whole += there.area * std::abs(wall - there.fluid);
        beyondSlope += there.area * std::abs(wall - there.atWall);
    }
    bool isResolved() const { return beyondSlope < whole / 3; }
    bool isPartlyResolved() const { return beyondSlope < whole * 2 / 3; }
};

// Between both sides, over the whole joint with a metal.
class Comparison {
  public:
    void add(const Contact& contact, const Behind& fluid, const Behind& metal) {
        if (metal.conductivity <= 0 || (!metal.slope && fluid.conductivity <= 0))
            return;
        isHeatWhole_ = isHeatWhole_ && metal.isHeatWhole;
        Temperatures there{fluid.area, fluid.temperature, fluid.atFace, metal.atFace, fluid.temperature};
        if (fluid.conductivity > 0) {
            const double ofFluid = fluid.conductivity / double(contact.way),
                         ofMetal = metal.conductivity / double(contact.otherWay);
            there.byBoth = (fluid.temperature * ofFluid + metal.temperature * ofMetal) / (ofFluid + ofMetal);
            there.conducted = metal.conductivity * metal.slope.value_or(0) / ofFluid;
        }
        if (contact.moved == 0)
            compare(there);
        else
            besideCopies_.mix(there);
    }
    // However steep the temperature is in the fluid: what counts is whether that conducts the heat of the metal.
    Teller findTeller() {
        compare(std::exchange(besideCopies_, {}));
        constexpr double alike = 1.1, roughlyAlike = 1.5, leastOfFilm = 2.5, rounding = 1e-6;
        const bool mayHaveMore = !isHeatWhole_ && conducted_ < byMetal_.whole;
        if (byMetal_.whole <= rounding * temperatures_ || isConducted(alike) || (mayHaveMore && byBoth_.isResolved()))
            return Teller::bothSides;
        if (!byMetal_.isResolved()) { // a few cells across a fin tell its heat roughly, but a film carries far more
            const bool mayConduct = byMetal_.isPartlyResolved() && conducted_ < leastOfFilm * byMetal_.whole;
            return mayConduct ? Teller::bothSides : Teller::metalUnderFilm;
        }
        const bool isOtherHeat = byBoth_.whole > 0 && !isConducted(roughlyAlike); // as far as the fluid's is known
        return isOtherHeat ? Teller::metal : Teller::bothSides;
    }

  private:
    void compare(const Temperatures& there) {
        byMetal_.add(there, there.byMetal);
        byBoth_.add(there, there.byBoth);
        conducted_ += std::copysign(there.area, there.fluid - there.byMetal) * there.conducted;
        temperatures_ += there.area * std::abs(there.fluid);
    }
    bool isConducted(double factor) const {
        return byMetal_.whole < factor * conducted_ && conducted_ < factor * byMetal_.whole;
    }

    Temperatures besideCopies_; // of the metal, which may lie elsewhere in a pattern of the flow: their means compare
    WayToWall byMetal_, byBoth_;
    double conducted_ = 0; // as much of the way as the heat of the metal takes if nothing flows
    bool isHeatWhole_ = true;
    double temperatures_ = 0;
};

Sides findSides(const Meshes& meshes, const std::vector<const Variable*>& temperatures, const AllTouching& touching,
                TROVDIImp& results, Pairing pairing = Pairing::metalAndFluid) {
    Sides sides(meshes.size());
    for (size_t mesh = 0; mesh < meshes.size(); ++mesh)
        if (touching[mesh] && temperatures[mesh])
            sides[mesh].emplace(*meshes[mesh], *touching[mesh], *temperatures[mesh],
                                results.mayBeSolid(meshes[mesh]->getName()));
    for (uint32_t mesh = 0; mesh < meshes.size(); ++mesh)
        if (sides[mesh] && pairing == Pairing::metals)
            takeHeatOfOthers(mesh, sides);
        else if (sides[mesh] && sides[mesh]->isMetal)
            completeSingleLayers(mesh, meshes, sides, results);
    return sides;
}

// Calls visit(mesh, contact, what is behind it, what is beyond) where both sides have temperatures.
template <class F>
void forContacts(const Sides& sides, F visit) {
    for (uint32_t mesh = 0; mesh < sides.size(); ++mesh)
        for (size_t i = 0; sides[mesh] && i < sides[mesh]->contacts.size(); ++i) {
            const Contact& contact = sides[mesh]->contacts[i];
            const Behind& own = sides[mesh]->behind[i];
            if (!sides[contact.otherMesh] || own.area == 0)
                continue;
            const Behind& other = sides[contact.otherMesh]->findBeyond(contact, mesh);
            if (other.area > 0)
                visit(mesh, contact, own, other);
        }
}

using Tellers = std::map<std::pair<uint32_t, uint32_t>, Teller>; // by both meshes, in both orders

Tellers findTellers(const Sides& sides) {
    std::map<std::pair<uint32_t, uint32_t>, Comparison> joints;
    forContacts(sides, [&](uint32_t mesh, const Contact& contact, const Behind& own, const Behind& metal) {
        if (!sides[mesh]->isMetal)
            joints[{mesh, contact.otherMesh}].add(contact, own, metal);
    });
    Tellers tellers;
    for (auto& [both, comparison] : joints)
        tellers[both] = tellers[{both.second, both.first}] = comparison.findTeller();
    return tellers;
}

Resistance::Half halfOf(const Behind& metal, double outwards) {
    return {outwards * (metal.below - metal.atFace), -outwards * metal.bend,
            -outwards * *metal.slope * metal.conductivity};
}

WallFilms::Pairs findResisting(const Sides& metals) {
    std::map<std::pair<uint32_t, uint32_t>, Resistance> joints;
    forContacts(metals, [&](uint32_t mesh, const Contact& contact, const Behind& own, const Behind& other) {
        if (own.slope && other.slope)
            joints[{mesh, contact.otherMesh}].add(own.area, own.atFace - other.atFace,
                                                  {{halfOf(own, 1), halfOf(other, -1)}});
    });
    WallFilms::Pairs resisting; // in the order of the joints
    for (const auto& [both, resistance] : joints)
        if (const auto other = joints.find({both.second, both.first});
            resistance.isClearBetweenMaterials() && other != joints.end() && other->second.isClearBetweenMaterials())
            resisting.push_back(both);
    return resisting;
}

WallFilms::Slope findSlopeAtWall(const Contact& contact, const Behind& fluid, const Behind& metal, Teller teller) {
    const double ratio = fluid.conductivity / metal.conductivity, way = double(contact.way);
    const bool isWallKnown = metal.slope && teller != Teller::bothSides;
    return {{contact.element, contact.side},
            double(contact.part),
            isWallKnown ? (metal.atFace - fluid.below) / way
                        : (metal.below - fluid.below) / (way + double(contact.otherWay) * ratio),
            (metal.below - fluid.below) / way,
            double(contact.otherWay) * ratio / way,
            std::abs(metal.temperature) * double(std::numeric_limits<float>::epsilon()) /
                (double(contact.otherWay) * ratio),
            contact.otherMesh,
            {contact.otherElement, contact.otherSide},
            1 / ratio};
}

// Where both conduct. A joint may run on within a mesh: there is no wall then.
void addSlopeAtWall(const Meshes& meshes, uint32_t fluid, const Contact& contact, const Behind& own,
                    const Behind& metal, Teller teller, std::vector<WallFilms::Slope>& slopes) {
    if (own.conductivity > 0 && metal.conductivity > 0 &&
        OuterFaces::of(*meshes[fluid]).has({contact.element, contact.side}) &&
        OuterFaces::of(*meshes[contact.otherMesh]).has({contact.otherElement, contact.otherSide}))
        slopes.push_back(findSlopeAtWall(contact, own, metal, teller));
}

} // namespace

WallFilms::WallFilms(const Meshes& meshes, const std::vector<const Variable*>& temperatures, TROVDIImp& results)
    : meshes_(meshes) {
    auto found = std::make_shared<Found>(meshes.size());
    found_ = found;
    const auto any = std::ranges::find_if(temperatures, [](const Variable* each) { return each != nullptr; });
    const auto shared = any == temperatures.end() ? nullptr : findCommonNodes(meshes, (*any)->getName(), results);
    if (!shared)
        return;
    const auto findThose = [&](Pairing pairing) {
        return findTouching(meshes, shared, results, JointFaces::Kind::open, pairing);
    };
    // Where a copy of the metal lies there, its own place and directions are others.
    const auto addFace = [&](uint32_t mesh, const Contact& contact, const Behind& own, const Behind& metal,
                             bool isFluidUnderFilm) {
        const Triplet slope = contact.moved == 0 ? metal.slopeAlong : Triplet();
        const float temperature = float(metal.atFace) + slope.dot(own.middle - metal.middle);
        found->faces[mesh].push_back(
            {contact.element, contact.side, {temperature, contact.part}, own.middle, slope, isFluidUnderFilm});
    };

    const AllTouching besideFluids = findThose(Pairing::metalAndFluid);
    const Sides sides = findSides(meshes, temperatures, besideFluids, results);
    const Tellers tellers = findTellers(sides);
    for (const auto& [both, teller] : tellers)
        if (teller == Teller::metalUnderFilm)
            pairs_.push_back(both);
    forContacts(sides, [&](uint32_t mesh, const Contact& contact, const Behind& own, const Behind& other) {
        const auto teller = tellers.find({mesh, contact.otherMesh});
        if (teller == tellers.end())
            return;
        const bool isMetal = sides[mesh]->isMetal;
        if (!isMetal)
            addSlopeAtWall(meshes, mesh, contact, own, other, teller->second, found->slopes[mesh]);
        if (teller->second != Teller::bothSides)
            addFace(mesh, contact, own, isMetal ? own : other, !isMetal && teller->second == Teller::metalUnderFilm);
    });

    const AllTouching amongMetals = findThose(Pairing::metals);
    const Sides metals = findSides(meshes, temperatures, amongMetals, results, Pairing::metals);
    const Pairs resisting = findResisting(metals);
    forContacts(metals, [&](uint32_t mesh, const Contact& contact, const Behind& own, const Behind&) {
        if (std::ranges::binary_search(resisting, std::pair(mesh, contact.otherMesh)))
            addFace(mesh, contact, own, own, false);
    });
    pairs_.insert(pairs_.end(), resisting.begin(), resisting.end());
    std::ranges::sort(pairs_);
    for (std::vector<Face>& faces : found->faces)
        std::ranges::stable_sort(faces, {}, &Face::getPlace);
}

// Null where there are none in elements.
static std::vector<const Variable*> findTemperatures(const Meshes& meshes, const std::string& variable) {
    std::vector<const Variable*> temperatures(meshes.size());
    for (size_t i = 0; i < meshes.size(); ++i)
        if (const Variable* values = DataStorage::instance()->getVariable(variable, meshes[i]->getName());
            values && !values->getElementSetNames().empty())
            temperatures[i] = values;
    return temperatures;
}

WallFilms WallFilms::find(const Meshes& meshes, const std::string& variable, TROVDIImp& results) {
    const std::shared_ptr<const SharedNodes> shared = findCommonNodes(meshes, variable, results);
    if (!shared)
        return {meshes, std::vector<const Variable*>(meshes.size()), results};
    const std::vector<const Variable*> temperatures = findTemperatures(meshes, variable);
    std::vector<uint64_t> revisions; // of what tells them
    for (size_t i = 0; i < meshes.size(); ++i) {
        const std::string& domain = meshes[i]->getName();
        const auto add = [&](const Variable* values) { revisions.push_back(values ? values->getRevision() : 0); };
        add(temperatures[i]);
        for (const Variable* conductivity : ConductivityOfDomain::findVariables(domain))
            add(temperatures[i] ? conductivity : nullptr);
        add(temperatures[i] && !results.mayBeSolid(domain) ? findHeatFlux(domain, results) : nullptr);
    }
    using Key = std::pair<std::shared_ptr<const SharedNodes>, std::vector<uint64_t>>;
    auto& known = getKept<LastUsed<Key, WallFilms>>(meshes);
    return known.get({shared, revisions}, [&] { return WallFilms(meshes, temperatures, results); });
}

std::vector<std::vector<WallFilms::Slope>>
WallFilms::findSlopesAtWalls(const Meshes& meshes, const std::string& variable, TROVDIImp& results) {
    std::vector<std::vector<Slope>> slopes(meshes.size());
    const auto isSolid = [&](const DomainGeometry* mesh) { return results.mayBeSolid(mesh->getName()); };
    if (hasValuesOnFaces(results) || !SharedNodes::isTemperature(variable, results) ||
        std::ranges::none_of(meshes, isSolid))
        return slopes;
    const AllTouching touching =
        findTouching(meshes, findNodesAtWalls(meshes, variable, results), results, JointFaces::Kind::wall);
    const Sides sides = findSides(meshes, findTemperatures(meshes, variable), touching, results);
    forContacts(sides, [&](uint32_t mesh, const Contact& contact, const Behind& own, const Behind& metal) {
        if (!sides[mesh]->isMetal)
            addSlopeAtWall(meshes, mesh, contact, own, metal, Teller::bothSides, slopes[mesh]);
    });
    return slopes;
}

WallFilms::Wall WallFilms::findOnFace(size_t mesh, uint32_t element, int side) const {
    Wall wall;
    for (const Face& face :
         std::ranges::equal_range(found_->faces[mesh], std::pair(element, side), {}, &Face::getPlace)) {
        wall.part += face.wall.part;
        wall.temperature += (face.wall.temperature - wall.temperature) * face.wall.part / wall.part;
    }
    return wall;
}

template <class F>
std::unordered_map<int, float> WallFilms::findAtNodesOf(size_t mesh, F isWanted) const {
    if (found_->faces[mesh].empty())
        return {};
    std::unordered_map<int, Wall> means;
    const NumberedElements elements(*meshes_[mesh]);
    for (const Face& face : found_->faces[mesh]) {
        if (!isWanted(face))
            continue;
        const Shape element = elements[face.element];
        for (const LocalNode node : element.getFace(face.side)) {
            const int vertex = element.getVertex(node);
            const float there =
                face.wall.temperature + face.slope.dot(meshes_[mesh]->getVertices()[size_t(vertex)] - face.middle);
            Wall& mean = means[vertex];
            mean.part += face.wall.part;
            mean.temperature += (there - mean.temperature) * face.wall.part / mean.part;
        }
    }
    std::unordered_map<int, float> temperatures;
    for (const auto& [node, mean] : means)
        temperatures.emplace(node, mean.temperature);
    return temperatures;
}

std::unordered_map<int, float> WallFilms::findAtNodes(size_t mesh) const {
    return findAtNodesOf(mesh, [](const Face&) { return true; });
}

std::unordered_map<int, float> WallFilms::findInMesh(size_t mesh) const {
    return findAtNodesOf(mesh, [](const Face& face) { return !face.isFluidUnderFilm; });
}

} // namespace yol
