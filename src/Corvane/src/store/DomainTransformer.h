#pragma once

#include "yol/DataInterfaceBase/DIMotionInfo.h"
#include "yol/DataInterfaceBase/DIVariableInfo.h"
#include "yol/Geometry/GeomTransformer.h"

#include <map>
#include <set>
#include <string>

namespace yol {

class TROVDIImp;

// Where a results file places a domain.
struct DomainTransformData {
    GeomTransformer transformer;
    trovdi::DITransformInfo info;
};

// Places domains as their results file says, a rotor turned to its position at the current timestep for example. It
// knows for each domain the placement that the current timestep asks for, read when it is first needed, and the one
// that the stored mesh has (its stored placement).
class DomainTransformer {
  public:
    // The movement that a record describes, for parts of the results other than domains.
    static GeomTransformer makeTransformer(const trovdi::DITransformInfo& info);

    // --- The placement that the current timestep asks for. False: there is none, and nothing changes
    DomainTransformData getCurrentTransformer(const std::string& domain);
    bool transformPointList(const std::string& domain, TripletYOLVector& points);
    bool transformVectorDirections(const std::string& domain, TripletYOLVector& vectors);
    // Results hold the values of a vector variable in the position in which the domain was computed.
    void turnFromFile(const trovdi::DIVariableInfo& variable, const std::string& domain, TripletYOLVector& values);
    void turnToFile(const trovdi::DIVariableInfo& variable, const std::string& domain, TripletYOLVector& values);

    // --- The placement of the stored mesh
    DomainTransformData getTransform(const std::string& domain) const;

    // The meshes now stand where the current timestep asks for. No domains: all.
    void applyPendingTransforms(const std::set<std::string>& domains);
    void clearTransforms(const std::set<std::string>& domains); // forgets them; no domains: all

  private:
    const DomainTransformData* findCurrent(const std::string& domain);
    void readCurrent(const std::string& domain, TROVDIImp& results);
    void appendUserTransform(const std::string& domain, const TROVDIImp& results);

    std::map<std::string, DomainTransformData> pending_;
    std::map<std::string, DomainTransformData> active_;
    std::set<std::string> isRead_; // domains whose placement at the current timestep is known
};

} // namespace yol
