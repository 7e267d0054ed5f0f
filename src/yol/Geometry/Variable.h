#pragma once

#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/Geometry/GeometryTypes.h"

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

namespace yol {

class VariableStore;
template <class List>
class VariableValues;

// The values of one quantity on one geometry. It may hold several kinds of values side by side (VarType), each at
// vertices, faces and elements. Reading never changes a variable; what writes is called edit… or set… and gives the
// values a new revision.
//
// Current is the global type. Without Hybrid values a variable answers with its Conservative ones; one that has only
// values of a kind of its own (Expression, Local, System), with these. Any other absent kind throws data::notFound.
class Variable {
  public:
    // Which values are meant. "All" are those of all vertices, of all faces in the order of the face sets, or of all
    // elements in the order of the element sets.
    struct Description {
        VarType type = VarType::Current;
        VarLocation location = VarLocation::Vertex;
        std::string set = "All";
    };

    virtual ~Variable();
    Variable& operator=(const Variable&) = delete;
    virtual std::unique_ptr<Variable> clone() const = 0;

    const std::string& getName() const { return name_; }
    void setName(const std::string& name) { name_ = name; }
    const std::string& getDomain() const { return domain_; }
    void setDomain(const std::string& domain) { domain_ = domain; }
    int getTimestep() const { return timestep_; }
    void setTimestep(int timestep) { timestep_ = timestep; }
    // A number of the process, new after each change of values.
    uint64_t getRevision() const;

    // The kind that "current" values are. At first the kind that was written first; a component has its own.
    VarType getGlobalType() const;
    void setGlobalType(VarType type);
    VarLocation getLocation() const { return location_; } // that it was made for
    virtual bool isVector() const = 0;

    // The kind that answers a request; Current when none does.
    VarType resolve(VarType type) const;
    // True when the kind is absent or has no defined vertex value.
    bool isUndef(VarType type) const;
    // Gives the kind `count` undefined vertex values, which take no memory until somebody asks for them.
    void makeUndef(VarType type, size_t count);

    // Over the defined values (vectors: their length); UNDEFINED when there are none. Kept until values change.
    float getMin(VarType type = VarType::Current, VarLocation location = VarLocation::Vertex) const;
    float getMax(VarType type = VarType::Current, VarLocation location = VarLocation::Vertex) const;
    float getSum(VarType type = VarType::Current, VarLocation location = VarLocation::Vertex) const;
    size_t getSize(VarType type = VarType::Current, VarLocation location = VarLocation::Vertex) const;

    std::set<VarType> getAllTypes(VarLocation location) const;
    std::vector<std::string> getElementSetNames() const; // sorted
    std::vector<std::string> getFaceSetNames() const;    // sorted
    // Each list that it holds: of one kind, at the vertices, or in a set of elements or faces.
    std::vector<Description> getLists() const;

    static VarType getVarType(const std::string& name); // "Conservative", "Hybrid"; anything else is Current
    static std::string getVarTypeName(VarType type);

  protected:
    Variable(std::shared_ptr<VariableStore> store, VarType type, VarLocation location);
    Variable(const Variable& o) = default;

    VarType typeToRead(VarType type) const; // throws data::notFound
    VarType typeToWrite(VarType type);
    virtual ValueSummary summariseValues(VarType type, VarLocation location) const = 0;

    std::shared_ptr<VariableStore> store_; // shared by a vector and its components

  private:
    ValueSummary summary(VarType type, VarLocation location) const;

    VarType globalType_;
    std::string name_;
    std::string domain_;
    int timestep_ = -1;
    VarLocation location_;
    struct Summary {
        uint64_t revision = 0;
        ValueSummary values;
    };
    mutable std::map<std::pair<VarType, VarLocation>, Summary> summaries_;
};

// A variable with three components at each place.
class VectorVariable : public Variable {
  public:
    explicit VectorVariable(VarType type = VarType::Current, VarLocation location = VarLocation::Vertex);
    VectorVariable(TripletYOLVector values, VarType type, VarLocation location = VarLocation::Vertex);
    std::unique_ptr<Variable> clone() const override;
    bool isVector() const override { return true; }

    const TripletYOLVector& getTripletValues(const Description& which = {}) const;
    // Empty when there are no values for the set.
    const TripletYOLVector& getElementValues(const std::string& set, VarType type = VarType::Current) const;
    const TripletYOLVector& getFaceValues(const std::string& set, VarType type = VarType::Current) const;

    // For writing. What is absent is created, empty.
    TripletYOLVector& editTripletValues(const Description& which = {});
    TripletYOLVector& editFaceValues(const std::string& set, VarType type = VarType::Current);
    void setTripletValues(TripletYOLVector values, const Description& which = {});
    // Changes every list of values: of all kinds, at vertices, faces and elements.
    void editAll(const std::function<void(TripletYOLVector&)>& change);
    // Makes the values of one kind a copy of those of another, and returns those at the vertices for writing.
    TripletYOLVector& getCopyOfValues(VarType from, VarType to);

  private:
    friend class ScalarVariable;
    VariableValues<TripletYOLVector>& values() const;
    ValueSummary summariseValues(VarType type, VarLocation location) const override;
};

// A variable with one number at each place. It may be one component of a vector variable; then both share the values.
class ScalarVariable : public Variable {
  public:
    explicit ScalarVariable(VarType type = VarType::Current, VarLocation location = VarLocation::Vertex);
    ScalarVariable(FloatYOLVectorConcrete values, VarType type, VarLocation location = VarLocation::Vertex);
    // One component (0 to 2) of a vector, or of a list of points such as the vertices of a mesh. No values are copied;
    // they live as long as the view.
    ScalarVariable(const VectorVariable& vector, int component);
    ScalarVariable(const TripletYOLVector& list, int component);
    std::unique_ptr<Variable> clone() const override; // a component becomes a variable of its own
    bool isVector() const override { return false; }

    bool isComponent() const { return component_ >= 0; }
    int getComponent() const { return component_; }
    const std::string& getVectorName() const { return vectorName_; } // of the vector that it is a component of

    // All as for vectors.
    const FloatYOLVector& getFloatValues(const Description& which = {}) const;
    const FloatYOLVector& getElementValues(const std::string& set, VarType type = VarType::Current) const;
    const FloatYOLVector& getFaceValues(const std::string& set, VarType type = VarType::Current) const;
    FloatYOLVector& editFloatValues(const Description& which = {});
    FloatYOLVector& editFaceValues(const std::string& set, VarType type = VarType::Current);
    void setFloatValues(FloatYOLVectorConcrete values, const Description& which = {});
    FloatYOLVector& getCopyOfValues(VarType from, VarType to);

  private:
    VariableValues<FloatYOLVectorConcrete>& values() const;
    VariableValues<TripletYOLVector>& vectorValues() const;
    FloatYOLVector& view(const TripletYOLVector& list, const Description& which) const;
    const FloatYOLVector& findSet(const Description& which) const;
    ValueSummary summariseValues(VarType type, VarLocation location) const override;

    int component_ = -1;
    std::string vectorName_;
    mutable std::map<std::tuple<VarType, VarLocation, std::string>, FloatYOLVectorComponent> views_;
};

} // namespace yol
