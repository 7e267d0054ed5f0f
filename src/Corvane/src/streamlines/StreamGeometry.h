#pragma once

#include "Corvane/src/streamlines/StreamPoints.h"
#include "yol/Geometry/Geometry.h"

namespace yol {

// The streamlines of one object in one domain. Besides the variables of the domain they have their own, which are named
// after the object: "Time on Streamline 1".
class StreamGeometry : public Geometry {
  public:
    static std::string getTimeName(const std::string& object) { return "Time on " + object; }
    static std::string getNumberName(const std::string& object) { return "Streamline Number on " + object; }
    static constexpr const char* velocityName = "stream-velocity - internal";

    // Lines through a domain, whose nodes the points are made of.
    StreamGeometry(const StreamParts& parts, const std::string& object, const std::string& domain);
    // Lines on a surface, whose vertices the points are made of.
    StreamGeometry(const StreamParts& parts, const std::string& object, const Geometry& surface);

    void simplify(); // makes one segment of those that run straight on; the vertices stay

    // Which way ribbons and symbols face at each vertex of the lines of an object: at first as `initial` says, then as
    // the fluid turns, through all domains. Not on surfaces.
    static void findDirections(const std::vector<StreamGeometry*>& domains, const Triplet& initial);
    VectorVariable* getDirections() const; // null when there are none

  protected:
    // Its own values stay when the object forgets those of the domain.
    std::unique_ptr<Variable> makeFundamentalVariable(const std::string& name, VarLocation location) override;

  private:
    std::string getDirectionName() const { return "Vorticity Direction on " + object_ + " - internal"; }
    void takeValues(const StreamParts& parts, const std::vector<size_t>& firstPoints);

    std::string object_;
    FloatYOLVectorConcrete times_, numbers_;
    FloatYOLVectorConcrete angles_; // in degrees, by which the fluid turns about the line at a vertex; not on surfaces
    TripletYOLVector velocities_;
};

} // namespace yol
