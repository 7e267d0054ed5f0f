// The force of a fluid on a surface for which the solver wrote none: pressure, momentum of the flow through it, and on
// walls the shear.

#include "Corvane/src/formulas/DimensionsInCase.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/ValuesOfResults.h"
#include "Corvane/src/variables/FacesBeside.h"
#include "Corvane/src/variables/Friction.h"
#include "Corvane/src/variables/PostGeometryVariableProvider.h"
#include "Corvane/src/variables/ShareOfFlow.h"
#include "Corvane/src/variables/SkinsOfResults.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/LineNormals.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Geometry/SurfaceBends.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/VariableData/DerivedDimensions.h"
#include "yol/VariableData/VariableDefStoreBase.h"
#include "yol/VariableData/VariableNameUtils.h"

#include <functional>
#include <map>

namespace yol {

namespace {

[[noreturn]] void failWithout(const std::string& variable, const CodePlace& place = CodePlace::current()) {
    throw data::notFound(UserMsg("Cannot calculate force. Variable '%1' does not exist.").arg(variable), place);
}

bool exists(const std::string& name, const std::string& domain) {
    return Geometry::getGeometryInfo()->variableExists(name, domain);
}

// A vector or a scalar at the points of the surface; false when there is none.
struct Field {
    const Variable* variable = nullptr;
    const FloatYOLVector* scalars = nullptr;
    const TripletYOLVector* vectors = nullptr;

    explicit operator bool() const { return variable != nullptr; }
    size_t size() const { return scalars ? scalars->size() : vectors ? vectors->size() : 0; }
};

// Conservative values, since forces must balance; others only when there are none.
Field readField(const Variable* variable, VarLocation location) {
    Field field{variable, nullptr, nullptr};
    if (!variable)
        return field;
    VarType type = VarType::Conservative;
    if (variable->resolve(type) == VarType::Current) {
        warn(UserMsg("Variable '%1' does not have Conservative values for the\ncalculation of force/torque.")
                 .arg(variable->getName()));
        type = VarType::Current;
    }
    if (const auto* vector = dynamic_cast<const VectorVariable*>(variable))
        field.vectors = &vector->getTripletValues({type, location});
    else
        field.scalars = &static_cast<const ScalarVariable*>(variable)->getFloatValues({type, location});
    return field;
}

bool hasDefinedValue(const Field& field) {
    for (size_t i = 0; field.scalars && i < field.scalars->size(); ++i)
        if ((*field.scalars)[i] != UNDEFINED)
            return true;
    return false;
}

// A quantity of one phase, or of the mixture when the phase has none of its own.
struct PhaseVariable {
    std::string name;
    bool isOfMixture = false; // only the phase's share of it counts
};

// In which domain each point of a surface lies, as the way of its vertices numbers them; a face goes with its first
// corner that is in any.
std::vector<int> findDomainNumbers(const Geometry& geometry, const Interpolant& ways, VarLocation location) {
    std::vector<int> numbers;
    if (location == VarLocation::Vertex)
        for (size_t i = 0; i < geometry.getVertices().size(); ++i)
            numbers.push_back(ways.getDomainNumber(i));
    else
        for (const ShapeSet* set : geometry.getFaceSets())
            for (size_t face = 0; face < set->size(); ++face) {
                int number = -1;
                for (const int corner : set->getVertices(face))
                    if (number < 0)
                        number = ways.getDomainNumber(size_t(corner));
                numbers.push_back(number);
            }
    return numbers;
}

// The points of a surface at which forces act.
struct SurfacePoints {
    VarLocation location;
    const TripletYOLVector& areaVectors;
    const FloatYOLVector& areas;
    const TripletYOLVector& normals;
    bool haveOwnPressure; // that of the solver for this surface, not that of a domain
};

struct Friction {
    std::vector<float> shares; // how much of it counts at each point, less than 0 to turn it; empty for all
    bool isOfSurface = false;  // the solver wrote it there, so it counts whatever flows through
};

class SurfaceForce {
  public:
    SurfaceForce(Geometry& geometry, const SurfacePoints& points, bool isWall, const Friction& friction)
        : values_(geometry, points.location), isAtFaces_(points.location == VarLocation::Face),
          location_(points.location), areaVectors_(points.areaVectors), areas_(points.areas), normals_(points.normals),
          forces_(areaVectors_.size(), Triplet::undefined()), friction_(friction), isOnWall_(isWall) {
        const Interpolant* const ways = PostGeometryVariableProvider::getFlowInterpolant(geometry);
        if (ways != geometry.getInterpolant())
            side_ = -1;
        if (ways && !points.haveOwnPressure)
            domainNumbers_ = findDomainNumbers(geometry, *ways, location_);
    }

    void addDomain(const std::string& domain, int number, const std::string& fluid) {
        domain_ = domain;
        number_ = number;
        results_ = OpenCases::getDI(domain, "");
        if (!results_)
            throw data::invalid(SystemMsg("DataReader cannot be found!"));
        isWall_ = isOnWall_;
        isNamed_ = !fluid.empty();
        if (PostGeometryVariableProvider::isSolid(domain)) // beside the fluid
            return;
        phases_ = isNamed_ ? std::vector{fluid} : DataStorage::instance()->getPhases(1, domain);
        if (phases_.empty())
            phases_ = {""}; // files that don't name their fluid
        for (const std::string& phase : phases_)
            addPhase(phase);
    }

    bool isOfDomains() const { return !domainNumbers_.empty(); }
    TripletYOLVector take() { return std::move(forces_); }

  private:
    bool isShared() const { return isNamed_ || phases_.size() > 1; }

    // Making one variable may replace another: all are made before the first is read.
    const Variable* find(const std::string& name) const { return name.empty() ? nullptr : values_.find(name); }

    std::string choosePressure(double& offset) const {
        const std::string setting = results_->getSetting("include pref in forces");
        const bool includesReference = !setting.empty() && StringUtilities::isTrue(setting);
        const double reference = CaseObjects::getReferencePressure(domain_);
        const bool areWhole = hasWholePressures(*results_);
        const bool hasPressure = exists("Pressure", domain_) && find("Pressure");
        const Variable* absolute = exists("Absolute Pressure", domain_) ? find("Absolute Pressure") : nullptr;
        // Where nothing tells what the pressures are relative to, absolute ones would press with all of the air.
        const bool isRelative = hasPressure && reference == 0 && !includesReference &&
                                hasDefinedValue(readField(find("Pressure"), location_));
        if (absolute && !isRelative && hasDefinedValue(readField(absolute, location_))) {
            offset = includesReference && !areWhole ? 0 : -reference;
            return "Absolute Pressure";
        }
        if (!hasPressure)
            failWithout("Pressure");
        offset = areWhole ? -reference : includesReference ? reference : 0;
        return "Pressure";
    }

    std::string chooseVolumeFraction(const std::string& phase) const {
        const auto isThere = [this](const std::string& name) { return exists(name, domain_) && find(name); };
        const std::string name = VariableNameUtils::findVolumeFraction(phase, isThere);
        if (!isThere(name))
            failWithout(name);
        return name;
    }

    PhaseVariable choose(const std::string& prefix, const std::string& quantity) const {
        if (isKnownIn(prefix + quantity, domain_) && find(prefix + quantity))
            return {prefix + quantity, prefix.empty() && isShared()};
        for (const std::string& phase : phases_)
            if (const std::string name = phase + "." + quantity; isKnownIn(name, domain_) && find(name))
                return {name};
        if (exists(quantity, domain_) && find(quantity))
            return {quantity, isShared()};
        return {};
    }

    std::string getUnits(const UnitDimensions& dimensions) const {
        return UnitsConverter::instance().getResultUnits(dimensions, false);
    }

    // Incompressible solvers divide both by the density, and normalised results have no units for either.
    bool fitsPressure(const std::string& friction) const {
        const auto dimensions = findDimensionsInFile(*results_, friction);
        return !dimensions || dimensions == findDimensionsInFile(*results_, "Surface Stress");
    }

    // Some solvers tell the density beside a pressure that they have divided by it.
    void requireOneUnit(const std::string& flow, const std::string& velocity) const {
        const auto ofFlow = findDimensionsInFile(*results_, flow),
                   ofVelocity = findDimensionsInFile(*results_, velocity),
                   force = findDimensionsInFile(*results_, "Force");
        if (ofFlow && ofVelocity && force && !(multiply(*ofFlow, *ofVelocity) == *force))
            throw data::invalid(
                UserMsg("The force of a flow through a surface is made of its pressure and its momentum. "
                        "In '%1' these have different units: [%2] and [%3]. 'areaInt_x(Pressure)' and "
                        "'massFlowInt(Velocity u)' give each of them.")
                    .arg(results_->getCaseName())
                    .arg(getUnits(*force))
                    .arg(getUnits(multiply(*ofFlow, *ofVelocity))));
    }

    struct ShearName {
        std::string stress;
        bool isOfMixture;
        std::string velocity; // of what rubs
    };

    // One, or where the results tell it of each phase alone, all that belong to the prefix.
    std::vector<ShearName> chooseShears(const std::string& prefix) const {
        const auto isVector = [this](const std::string& name) {
            return dynamic_cast<const VectorVariable*>(find(name)) != nullptr;
        };
        std::vector<ShearName> ofPhases;
        for (const std::string& name : findFrictionsOfPhases(domain_))
            if (name.starts_with(prefix) && fitsPressure(name) && isVector(name))
                ofPhases.push_back({name, false, choose(name.substr(0, name.rfind('.') + 1), "Velocity").name});
        if (!prefix.empty() && !ofPhases.empty())
            return ofPhases;
        for (const std::string& name : findFrictions(domain_)) {
            const PhaseVariable friction = choose(prefix, name);
            if (!friction.name.empty() && fitsPressure(friction.name) &&
                (name == "Wall Shear" || isVector(friction.name)))
                return {{friction.name, friction.isOfMixture, choose(prefix, "Velocity").name}};
        }
        return ofPhases;
    }

    // What a turning domain sees tells how the flow rubs along its walls, but not what momentum it carries.
    static std::string findAtRest(const std::string& velocity, const std::string& domain) {
        const std::string atRest = velocity + " in Stn Frame";
        return exists(atRest, domain) ? atRest : velocity;
    }

    // A fluid that passes the surface, and how fast it is as somebody at rest sees it.
    template <class T>
    struct Carrier {
        T flow, velocity;
    };

    void warnOfUnnamedFluids() const {
        const std::string share = findShareOfFlow(domain_);
        if (!share.empty() && WarningsOnce::isNew("momentum beside " + share + domain_))
            warn(UserMsg("'%1' is the share of one among several fluids. Forces on what they pass leave out the "
                         "momentum of the others: it counts where their variables are called 'Sand.Density', "
                         "'Sand.VolumeFraction', 'Sand.VelocityX' and so on.")
                     .arg(share));
    }

    // Fluids that only the names of their variables tell apart have one pressure, but each its own momentum.
    std::vector<Carrier<std::string>> chooseCarriers(const std::string& prefix) const {
        std::vector<std::string> prefixes = {prefix};
        if (prefix.empty()) {
            prefixes = findFlows(domain_);
            if (prefixes.size() == 1)
                warnOfUnnamedFluids();
            for (std::string& fluid : prefixes)
                if (!fluid.empty()) {
                    chooseVolumeFraction(fluid); // without which all of the space would count for each
                    fluid += ".";
                }
        }
        std::vector<Carrier<std::string>> carriers;
        for (const std::string& own : prefixes) {
            const std::string flow = own + "Mass Flow", velocity = choose(own, "Velocity").name;
            if (find(flow))
                requireOneUnit(flow, velocity);
            carriers.push_back({flow, findAtRest(velocity, domain_)});
            find(carriers.back().velocity);
        }
        return carriers;
    }

    // None where nothing tells what passes.
    std::vector<Carrier<Field>> readCarriers(const std::vector<Carrier<std::string>>& names) const {
        std::vector<Carrier<Field>> carriers;
        for (const auto& [flow, velocity] : names)
            if (const Field amount = readField(find(flow), location_); hasDefinedValue(amount)) {
                carriers.push_back({amount, readField(find(velocity), location_)});
                if (!carriers.back().velocity.vectors)
                    failWithout("Velocity");
            }
        return carriers;
    }

    struct Shear {
        Field stress, velocity; // the latter gives a number its direction
        bool isShared;          // only the phase's share of it counts
    };

    std::vector<Shear> readShears(const std::vector<ShearName>& names) const {
        std::vector<Shear> shears;
        for (const auto& [name, isOfMixture, velocityName] : names) {
            Shear shear{readField(find(name), location_), {}, isOfMixture};
            if (!shear.stress)
                continue;
            if (!isAtFaces_ && name.ends_with("Wall Shear")) // the solver tells it for the area that the phase has
                shear.isShared = true;
            if (shear.stress.scalars)
                shear.velocity = readField(find(velocityName), location_);
            if (shear.stress.scalars && !shear.velocity.vectors)
                failWithout("Velocity");
            if (isWall_ && shear.stress.vectors && !name.ends_with("Wall Shear"))
                compareWithFlow(shear.stress, readField(find(velocityName), location_));
            shears.push_back(shear);
        }
        return shears;
    }

    bool isOfSurfaceFile() const {
        const Geometry* mesh = DataStorage::instance()->getGeometry(domain_);
        return mesh && mesh->getNumElements() == 0;
    }

    // What carries momentum through the surface. Results without velocities still press on it, as on a wall.
    std::vector<Carrier<std::string>> findCarriers(const std::string& prefix) {
        std::vector<Carrier<std::string>> carriers;
        if (!isWall_)
            carriers = chooseCarriers(prefix);
        for (const auto& [flow, velocity] : carriers)
            if (!find(flow)) {
                if (side_ > 0 && !isOfSurfaceFile())
                    failWithout(flow);
                isWall_ = true;
            }
        return carriers;
    }

    void requireOneSize(const std::vector<Field>& fields) const {
        for (const Field& field : fields)
            if (field && field.size() != forces_.size())
                throw internal::error(SystemMsg("Data consistency failure."));
    }

    void addPhase(const std::string& phase) {
        const std::string prefix = isShared() ? phase + "." : "";
        const std::vector<Carrier<std::string>> carrierNames = findCarriers(prefix);
        double offset = 0;
        const std::string pressureName = choosePressure(offset);
        const std::string fractionName = isShared() ? chooseVolumeFraction(phase) : "";
        const std::vector<ShearName> shearNames = chooseShears(prefix);

        const std::vector<Carrier<Field>> carriers =
            isWall_ ? std::vector<Carrier<Field>>() : readCarriers(carrierNames);
        isWall_ = carriers.empty();
        const Field pressure = readField(find(pressureName), location_);
        const Field fraction = readField(find(fractionName), location_);
        const std::vector<Shear> shears =
            isWall_ || friction_.isOfSurface ? readShears(shearNames) : std::vector<Shear>();
        if (isWall_ && shears.empty())
            tellOfFrictionLeftOut(prefix);
        std::vector<Field> fields = {pressure, fraction};
        for (const auto& [flow, velocity] : carriers)
            fields.insert(fields.end(), {flow, velocity});
        for (const Shear& shear : shears)
            fields.insert(fields.end(), {shear.stress, shear.velocity});
        requireOneSize(fields);

        const bool isInVolume = !isOfSurfaceFile() && !domainNumbers_.empty();
        const bool isFlat = isAtFaces_ && results_->isSecondForceComponentZero(domain_);
        for (size_t i = 0; i < forces_.size(); ++i) {
            const float p = (*pressure.scalars)[i];
            const auto isKnown = [i](const Carrier<Field>& each) {
                return (*each.flow.scalars)[i] != UNDEFINED && !(*each.velocity.vectors)[i].isUndefined();
            };
            if ((isInVolume && domainNumbers_[i] != number_) || p == UNDEFINED || areaVectors_[i].isUndefined() ||
                (!isWall_ && std::ranges::none_of(carriers, isKnown)))
                continue;
            const double share = fraction ? (*fraction.scalars)[i] : 1;
            Triplet force = areaVectors_[i] * (side_ * (offset + p) * share);
            for (const Carrier<Field>& each : carriers)
                if (isKnown(each)) // what flows of a phase is its share already
                    force -= (*each.velocity.vectors)[i] * (*each.flow.scalars)[i];
            for (const Shear& shear : shears)
                force += shearAt(i, shear.stress, shear.velocity) * (shear.isShared ? share : 1) *
                         (friction_.shares.empty() ? 1 : friction_.shares[i]);
            if (isFlat)
                force.setY(0);
            forces_[i] = forces_[i].isUndefined() ? force : forces_[i] + force;
        }
    }

    void tellOfFrictionLeftOut(const std::string& prefix) const {
        for (const std::string& name : findFrictions(domain_)) {
            const Variable* const friction = find(choose(prefix, name).name);
            if (!friction || !(friction->getMax() > 0))
                continue;
            if (!fitsPressure(friction->getName()))
                return warn(
                    UserMsg("'%1' has other units than the pressure, [%2] and [%3]: forces and torques leave it "
                            "out.")
                        .arg(name)
                        .arg(getUnits(*findDimensionsInFile(*results_, friction->getName())))
                        .arg(getUnits(*findDimensionsInFile(*results_, "Surface Stress"))));
            return warn(UserMsg("'%1' tells how strong the friction is, but not where it points. Forces and torques "
                                "leave it out: they take its components along X, Y and Z.")
                            .arg(name));
        }
    }

    // 1 where the friction points along a flow all over the surface, -1 where it points against it.
    double findShareAlong(const TripletYOLVector& flow, const TripletYOLVector& friction) const {
        double along = 0, whole = 0;
        for (size_t i = 0; i < std::min(flow.size(), friction.size()); ++i) {
            if (friction[i].isUndefined() || flow[i].isUndefined() || !isDefined(areas_[i]))
                continue;
            along += double(areas_[i]) * friction[i].dot(flow[i]);
            whole += double(areas_[i]) * friction[i].length() * flow[i].length();
        }
        return whole > 0 ? along / whole : 0;
    }

    // By how much it is faster than the wall, for each length away from that. Empty where nothing tells it.
    TripletYOLVector findFlowPastWall(const std::string& velocity) const {
        TripletYOLVector flow(areas_.size());
        for (int c = 0; c < 3; ++c) {
            const Field slope = readField(
                find(VariableDefStoreBase::instance()->getVarComponentName(velocity, c) + ".Gradient"), location_);
            if (!slope.vectors || slope.size() != flow.size())
                return {};
            for (size_t i = 0; i < flow.size(); ++i) {
                const Triplet& there = (*slope.vectors)[i];
                const double way = friction_.shares.empty() || friction_.shares[i] >= 0 ? -side_ : side_;
                flow[i][size_t(c)] = there.isUndefined() ? 0 : float(way * there.dot(normals_[i]));
            }
        }
        return flow;
    }

    // Some solvers write how the wall rubs the flow. Beside one that moves, such as a road, the flow may be slower than
    // that: finding this takes long, so it comes last. A surface may have the velocity of its own body, and no flow.
    void compareWithFlow(const Field& friction, const Field& velocity) const {
        constexpr double opposite = -0.5;
        const std::string& name = friction.variable->getName();
        const bool isStandard = name.find("SkinFriction") != std::string::npos;
        if (!velocity.vectors || (isStandard && velocity.variable->getGlobalType() == VarType::Local) ||
            findShareAlong(*velocity.vectors, *friction.vectors) >= opposite ||
            findShareAlong(findFlowPastWall(velocity.variable->getName()), *friction.vectors) > -opposite)
            return;
        warn(UserMsg("'%1' points against the flow beside the wall. If the wall stands still, the results tell how "
                     "it rubs the flow, and the friction in forces and torques has the wrong sign: subtract it "
                     "twice, as in 'force_x()@Wall - 2 * areaInt(%2)@Wall'.")
                 .arg(name)
                 .arg(VariableDefStoreBase::instance()->getVarComponentName(name, 0)));
    }

    Triplet shearAt(size_t i, const Field& shear, const Field& velocity) const {
        if (shear.vectors)
            return (*shear.vectors)[i].isUndefined() ? Triplet() : (*shear.vectors)[i] * areas_[i];
        const float amount = (*shear.scalars)[i];
        Triplet direction = (*velocity.vectors)[i];
        if (amount == UNDEFINED || direction.isUndefined())
            return {};
        direction -= normals_[i] * direction.dot(normals_[i]);
        direction.normalize();
        return direction * (double(areas_[i]) * amount);
    }

    mutable PointsOfGeometry values_; // files may have pressure in cells and friction at the nodes
    const bool isAtFaces_;
    const VarLocation location_;
    const TripletYOLVector& areaVectors_;
    const FloatYOLVector& areas_;
    const TripletYOLVector& normals_;
    std::vector<int> domainNumbers_; // of the points; none without a way to domains
    TripletYOLVector forces_;
    const Friction& friction_;
    const bool isOnWall_;
    double side_ = 1; // -1: the fluid is on the other side of an immersed body's faces

    std::string domain_;
    int number_ = 0;
    TROVDIImp* results_ = nullptr;
    bool isWall_ = false;
    bool isNamed_ = false;
    std::vector<std::string> phases_;
};

TripletYOLVector addUpDomains(SurfaceForce&& force, const Geometry& geometry, const std::string& fluid) {
    const Interpolant* source = PostGeometryVariableProvider::getFlowInterpolant(geometry);
    std::vector<std::string> domains = source ? source->getDomains() : std::vector<std::string>();
    if (domains.empty())
        domains = {geometry.getDomain()};
    if (!force.isOfDomains()) // one tells the fluid
        domains = {
            *std::ranges::find_if_not(domains.begin(), domains.end() - 1, PostGeometryVariableProvider::isSolid)};
    for (size_t i = 0; i < domains.size(); ++i)
        force.addDomain(domains[i], static_cast<int>(i), fluid);
    return force.take();
}

// How far a point beside a face lies from the round wall that its corners are on.
double findDistance(const Triplet& point, const Shape& face, const std::vector<float>& weights,
                    const TripletYOLVector& vertices, const std::vector<Bend>& bends) {
    double height = 0;
    for (int i = 0; i < face.getNumVertices(); ++i) {
        const auto corner = static_cast<size_t>(face.getVertex(i));
        height += weights[static_cast<size_t>(i)] * bends[corner].getHeight(point - vertices[corner]);
    }
    return std::abs(height);
}

// Normals of the faces on which the points lie; undefined elsewhere.
TripletYOLVector findNormalsUnder(const TripletYOLVector& points, const Geometry& boundary) {
    TripletYOLVector normals(points.size(), Triplet::undefined());
    const TripletYOLVector& vertices = boundary.getVertices();
    std::vector<float> weights;
    std::vector<Bend> bends; // made when one is needed
    for (size_t i = 0; i < points.size(); ++i) {
        Triplet place, normal;
        const Shape face = boundary.findNearestFace(points[i], place, weights).shape;
        if (!face || !face.getNormal(vertices, normal))
            continue;
        const double size = face.lengthScale(vertices), rounding = 0.01 * size, mostBulge = 0.1 * size;
        const Triplet offset = points[i] - place;
        double distance = offset.length();
        if (distance >= rounding && distance < mostBulge && normal.cross(offset).length() < rounding) {
            if (bends.empty())
                bends = findBends(boundary);
            distance = findDistance(points[i], face, weights, vertices, bends);
        }
        if (distance < rounding)
            normals[i] = normal;
    }
    return normals;
}

// Where several boundaries meet, the one counts on which most of the points lie.
TripletYOLVector findNormalsUnder(const TripletYOLVector& points, const std::vector<std::string>& domains) {
    std::multimap<ptrdiff_t, TripletYOLVector> found; // by number of points elsewhere
    for (const std::string& domain : domains)
        for (const Geometry* boundary : DataStorage::instance()->getDomainBoundaryGeometries(domain))
            if (boundary && boundary->getNumFaces() > 0) {
                TripletYOLVector normals = findNormalsUnder(points, *boundary);
                const ptrdiff_t elsewhere = std::count_if(normals.begin(), normals.end(),
                                                          [](const Triplet& normal) { return normal.isUndefined(); });
                found.emplace(elsewhere, std::move(normals));
            }
    TripletYOLVector best(points.size(), Triplet::undefined());
    for (const auto& [elsewhere, normals] : found)
        for (size_t i = 0; i < best.size(); ++i)
            if (best[i].isUndefined())
                best[i] = normals[i];
    return best;
}

// The normal of the plane in which all points lie; undefined when there is none, or when one line goes through all.
Triplet findCommonPlane(const TripletYOLVector& points) {
    constexpr double accuracy = 1e-4; // of their distance: files have few digits
    TripletD along, normal;
    for (const Triplet& point : points)
        if (const TripletD way = TripletD(point) - TripletD(points[0]); way.length() > along.length())
            along = way;
    for (const Triplet& point : points)
        if (const TripletD area = along.cross(TripletD(point) - TripletD(points[0])); area.length() > normal.length())
            normal = area;
    const double size = along.length();
    if (!(normal.length() > 100 * accuracy * size * size))
        return Triplet::undefined();
    normal *= 1 / normal.length();
    const bool isFlat = std::ranges::all_of(points, [&](const Triplet& point) {
        return std::abs(normal.dot(TripletD(point) - TripletD(points[0]))) <= accuracy * size;
    });
    return isFlat ? Triplet(normal) : Triplet::undefined();
}

// A line from a file may be a section, all around a body and in one plane. As on such a cut, its width counts across
// that plane; along other lines it is that of the faces.
void measureAcrossSection(const Geometry& line, TripletYOLVector& normals) {
    const Triplet cut = findCommonPlane(line.getVertices());
    if (cut.isUndefined())
        return;
    constexpr double open = 0.1; // of the whole: what looks to one side, as only the top of a wing does
    TripletYOLVector stretched = normals;
    TripletD sum;
    double whole = 0;
    for (size_t i = 0; i < normals.size(); ++i) {
        if (normals[i].isUndefined())
            continue;
        const auto end = [&](size_t k) { return line.getVertices()[static_cast<size_t>(line.getLines()[k])]; };
        const Triplet along = end(2 * i + 1) - end(2 * i);
        stretched[i] = stretchAcross(cut, along, normals[i]);
        const TripletD normal(stretched[i]), upright(cut);
        sum += (normal - upright * normal.dot(upright)) * along.length();
        whole += along.length();
    }
    if (sum.length() <= open * whole)
        normals = std::move(stretched);
}

// For each segment of a line, by its middle. A line on faces knows them; others are looked up.
TripletYOLVector findNormalsUnder(const Geometry& line, const TripletYOLVector& middles) {
    TripletYOLVector normals = getLineNormals(line);
    if (!normals.empty())
        return normals;
    normals = findNormalsUnder(middles, line.getParentDomains());
    measureAcrossSection(line, normals);
    return normals;
}

// The surface under a line, for each of its vertices: the mean normal of the segments that meet there, and how much of
// its area lies below a part of the line. The middle of a segment lies on one face, a vertex often on an edge between
// two.
struct SurfaceUnderLine {
    TripletYOLVector areaVectors, normals;
    FloatYOLVectorConcrete areas;
    TripletYOLVector ofSegments; // their normals

    explicit SurfaceUnderLine(const Geometry& line)
        : areaVectors(line.getVertices().size()), normals(areaVectors.size()), areas(areaVectors.size()) {
        const TripletYOLVector& vertices = line.getVertices();
        const IntYOLVector& ends = line.getLines();
        const auto end = [&](size_t i) { return static_cast<size_t>(ends[i]); };
        TripletYOLVector middles;
        for (size_t i = 0; i + 1 < ends.size(); i += 2)
            middles.push_back((vertices[end(i)] + vertices[end(i + 1)]) * 0.5f);
        ofSegments = findNormalsUnder(line, middles);
        const TripletYOLVector& found = ofSegments;
        for (size_t i = 0; i < found.size(); ++i)
            for (const size_t vertex : {end(2 * i), end(2 * i + 1)}) {
                const float length = line.getVertexLengths()[vertex];
                if (found[i].isUndefined() || !(length > 0))
                    continue;
                const float part = (vertices[end(2 * i)] - vertices[end(2 * i + 1)]).length() / 2 / length;
                areaVectors[vertex] += found[i] * part;
                areas[vertex] += part * found[i].length();
            }
        for (size_t i = 0; i < areas.size(); ++i) {
            if (areas[i] == 0)
                areaVectors[i] = Triplet::undefined();
            else
                normals[i] = areaVectors[i];
            normals[i].normalize();
        }
    }
};

// The segments that meet at those vertices of a line where it ends or where the surface has an edge.
std::map<size_t, std::vector<size_t>> findSegmentsAtEdges(const Geometry& line, const TripletYOLVector& normals) {
    constexpr float sharpest = 0.766f; // the cosine of 40 degrees: other surfaces are round
    const IntYOLVector& ends = line.getLines();
    std::vector<std::vector<size_t>> segments(line.getVertices().size());
    for (size_t i = 0; i < ends.size(); ++i)
        segments[size_t(ends[i])].push_back(i / 2);
    std::map<size_t, std::vector<size_t>> atEdges;
    for (size_t vertex = 0; vertex < segments.size(); ++vertex) {
        const std::vector<size_t>& own = segments[vertex];
        const auto isSmooth = [&] {
            const Triplet &a = normals[own[0]], &b = normals[own[1]];
            return a.dot(b) >= sharpest * a.length() * b.length();
        };
        const auto hasNormal = [&](size_t segment) { return !normals[segment].isUndefined(); };
        if (!own.empty() && std::ranges::all_of(own, hasNormal) && !(own.size() == 2 && isSmooth()))
            atEdges.emplace(vertex, own);
    }
    return atEdges;
}

// What presses on the faces of walls, for each area.
class StressOnFaces {
  public:
    using FindForces = std::function<TripletYOLVector(Geometry& wall)>; // on its faces
    StressOnFaces(const std::vector<Geometry*>& walls, FindForces findForces)
        : walls_(walls), faces_(walls), forces_(walls.size()), findForces_(std::move(findForces)) {}

    // On the face that looks this way, within a distance. Undefined where there is none.
    Triplet get(const Triplet& point, Triplet normal, double distance) {
        normal.normalize();
        const FaceOfSeveral found = faces_.find(point, normal, distance, distance);
        if (found.surface < 0)
            return Triplet::undefined();
        const auto wall = size_t(found.surface), face = size_t(found.face);
        if (forces_[wall].empty())
            forces_[wall] = findForces_(*walls_[wall]);
        const Triplet& force = forces_[wall][face];
        return force.isUndefined() ? force : force * (1 / double{walls_[wall]->getFaceAreas()[face]});
    }

  private:
    const std::vector<Geometry*>& walls_;
    const FacesBeside faces_;
    std::vector<TripletYOLVector> forces_; // made when one is needed
    const FindForces findForces_;
};

// The vertices at edges have the mean of faces that look different ways: at the rim of a sail, that of both sides.
// There each segment counts with the face below it, as in the force on the whole wall.
void takeFacesAtEdges(const Geometry& line, const TripletYOLVector& normals, StressOnFaces& faces,
                      TripletYOLVector& stresses) {
    const TripletYOLVector& vertices = line.getVertices();
    const IntYOLVector& ends = line.getLines();
    for (const auto& [vertex, segments] : findSegmentsAtEdges(line, normals)) {
        Triplet sum;
        for (const size_t segment : segments) {
            const Triplet from = vertices[size_t(ends[2 * segment])], to = vertices[size_t(ends[2 * segment + 1])];
            const double length = (to - from).length();
            const Triplet stress = faces.get((from + to) * 0.5, normals[segment], 0.1 * length);
            if (stress.isUndefined()) {
                sum = stress;
                break;
            }
            sum += stress * (normals[segment].length() * length / 2 / line.getVertexLengths()[vertex]);
        }
        if (!sum.isUndefined())
            stresses[vertex] = sum;
    }
}

// Pressure acts along the normals, on a surface of the results even where these lead into the flow. The force there is
// what the surface does to the flow, so friction must turn, too.
std::vector<float> findSharesOfFriction(Geometry& geometry, VarLocation location) {
    const std::vector<float> slips = PostGeometryVariableProvider::findSharesOnSymmetry(geometry, location);
    std::vector<float> shares = PostGeometryVariableProvider::findWaysOutOfFlow(geometry, location);
    if (shares.empty())
        shares.assign(slips.size(), 1);
    for (size_t i = 0; i < slips.size(); ++i)
        shares[i] *= 1 - slips[i];
    return shares;
}

} // namespace

TripletYOLVector PostGeometryVariableProvider::calculateApproximateForce(Geometry& geometry, const std::string& fluid,
                                                                         VarLocation location) {
    const bool isAtFaces = location == VarLocation::Face;
    const bool hasPressure = isMadeOf(geometry, hasOwnPressure);
    const SurfacePoints points =
        isAtFaces ? SurfacePoints{location, geometry.getFaceAreaVectors(), geometry.getFaceAreas(),
                                  geometry.getFaceNormals(), hasPressure}
                  : SurfacePoints{VarLocation::Vertex, geometry.getVertexAreaVectors(), geometry.getVertexAreas(),
                                  geometry.getVertexNormals(), hasPressure};
    const Friction friction{findSharesOfFriction(geometry, location), isMadeOf(geometry, hasOwnFriction)};
    TripletYOLVector forces =
        addUpDomains(SurfaceForce(geometry, points, isWallSurface(geometry), friction), geometry, fluid);
    if (const std::vector<char> areOnWalls = findPointsOnWalls(geometry, location); !areOnWalls.empty()) {
        const TripletYOLVector ofWalls = addUpDomains(SurfaceForce(geometry, points, true, friction), geometry, fluid);
        for (size_t i = 0; i < forces.size(); ++i)
            if (areOnWalls[i])
                forces[i] = ofWalls[i];
    }
    return forces;
}

TripletYOLVector PostGeometryVariableProvider::calculateSurfaceStress(Geometry& line, const std::string& fluid) {
    const SurfaceUnderLine surface(line);
    const SurfacePoints points{VarLocation::Vertex, surface.areaVectors, surface.areas, surface.normals,
                               isMadeOf(line, hasOwnPressure)};
    const Friction friction{findSharesOfFriction(line, VarLocation::Vertex)};
    TripletYOLVector stresses = addUpDomains(SurfaceForce(line, points, true, friction), line, fluid);
    if (const std::vector<Geometry*> walls = findWallsPressedByCells(line); !walls.empty()) {
        StressOnFaces faces(walls,
                            [&](Geometry& wall) { return calculateApproximateForce(wall, fluid, VarLocation::Face); });
        takeFacesAtEdges(line, surface.ofSegments, faces, stresses);
    }
    return stresses;
}

} // namespace yol
