#pragma once

#include "yol/DataHandling/Triplet.h"
#include "yol/Geometry/GeometryTypes.h"
#include "yol/Units/UnitDimensions.h"

#include <map>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

// What geometry asks the engine for. All calls are made on the command thread.
namespace yol {

struct ElementFace;
class ExternalInterpolant;
class GeomTransformer;
class Geometry;
class TripletYOLVector;
class Variable;
class WaysInElements;

// Variables of domains, and what a variable's name stands for. See Geometry::setGeometryInfo.
class GeometryInfoInterface {
  public:
    virtual ~GeometryInfoInterface() = default;

    // One entry for each domain, null where it has no such variable. The list stays untouched for a variable that
    // belongs to an object.
    virtual void getDomainVariables(const std::string& name, std::vector<std::string> domains,
                                    std::vector<Variable*>& variables) const = 0;
    // Moved copies of domains have the values of the domain that they follow: puts its name in their place and returns
    // for each entry how vectors turn on the way, null for domains themselves. Copies that have values of their own
    // stay. Empty when nothing turns.
    virtual std::vector<const GeomTransformer*> followMasters(const std::string&, std::vector<std::string>&) const {
        return {};
    }
    // "Radius", "Theta" and others that must come from the geometry's own points. The variable is added to it, at this
    // location or at the vertices alone.
    virtual bool calculateVariableOnGeometry(const std::string& name, Geometry* geometry,
                                             VarLocation location) const = 0;
    virtual std::vector<std::string> getFluids(const std::string& domain) = 0;
    // Of the user's own variable: one for a scalar, three for a vector. None for others. He may have a formula for
    // results that lack a variable which others bring, so the answer depends on the domain (or the case). Without one:
    // what holds for all results.
    virtual std::vector<std::string> getVariableExpressions(const std::string& name,
                                                            const std::string& domain) const = 0;
    // Every question for a variable's values comes by here, so that who asks can follow their changes. When they are
    // made for it, the answer lives for as long as that takes.
    struct Origin {
        virtual ~Origin() = default;
        virtual bool isUnchanged() const = 0; // asked each time before the values are given out again
    };
    struct Making {
        virtual ~Making() = default;
        // What the values are made from, for those that no object of the engine answers for; else null.
        virtual std::unique_ptr<Origin> finish() { return nullptr; }
    };
    virtual void valuesRead(const std::string& /*variable*/) const {}
    virtual std::unique_ptr<Making> beginMaking(const std::string& /*variable*/) const { return nullptr; }
    // Over these cases, or else all, in base units; none for flows and the like, which have values on surfaces alone.
    virtual std::optional<std::pair<float, float>> getGlobalRange(const std::string& /*variable*/, bool /*isHybrid*/,
                                                                  const std::string& /*cases*/) const {
        return std::nullopt;
    }
    // Names of expressions that these domains don't agree on, as each rotor has a speed of its own. The values are in
    // base units and stand in the order of the domains.
    struct ValuesOfDomains {
        UnitDimensions dimensions;
        std::vector<float> values;
    };
    using NamesOfDomains = std::map<std::string, ValuesOfDomains>;
    virtual NamesOfDomains getNamesOfDomains(const std::vector<std::string>& /*domains*/) const { return {}; }
    virtual bool variableExists(const std::string& name, const std::string& domain) const = 0;
    virtual bool isExpression(const std::string& name) const = 0; // also true for an unknown word
    virtual std::string getVariableBaseUnits(const std::string& name) const = 0;
    virtual Geometry* getDomainGeometry(const std::string& domain) const = 0;
    virtual bool isGeometryWallBoundary(Geometry* geometry) = 0;
    // Elements count through all sets of the domain. Null for one that isn't known.
    virtual std::shared_ptr<const WaysInElements> findWays(const std::string& /*domain*/,
                                                           const std::vector<int>& /*elements*/,
                                                           const std::vector<Triplet>& /*ways*/) const {
        return nullptr;
    }
    // Through which of these outer faces of a domain the flow goes. Empty where that isn't known.
    virtual std::vector<char> findPassedSides(const std::string& /*domain*/,
                                              const std::vector<ElementFace>& /*sides*/) const {
        return {};
    }
    // The flow that the solver wrote for a boundary, now stored on the geometry; null when there is none.
    virtual Variable* getBoundaryFlow(const std::string& name, Geometry* geometry, VarLocation location) = 0;
};

// Makes variables that a geometry has neither itself nor from its domains: flows, forces. They are added to the
// geometry (Geometry::makeSystemVariable); null when it doesn't know the name.
class GeometryVariableProviderIF {
  public:
    virtual ~GeometryVariableProviderIF() = default;
    virtual Variable* getVariable(Geometry* geometry, const std::string& name, VarLocation location) = 0;
};

// Decides where the values of expressions lie on a geometry.
class VariableLocationProviderIF {
  public:
    virtual ~VariableLocationProviderIF() = default;
    virtual VarLocation getLocationForExpressions(const Geometry& geometry,
                                                  const std::vector<std::string>& expressions) = 0;
};

// Appends one point for each face, in the order of the face sets. Without one: the mean of the vertices.
class FaceCenterCalculator {
  public:
    virtual ~FaceCenterCalculator() = default;
    virtual void calculate(const Geometry& geometry, TripletYOLVector& centres) const = 0;
};

} // namespace yol
