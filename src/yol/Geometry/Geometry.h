#pragma once

#include "yol/DataHandling/YOLVector.h"
#include "yol/Geometry/Edge.h"
#include "yol/Geometry/GeometryInterfaces.h"
#include "yol/Geometry/GeometrySearch.h"
#include "yol/Geometry/GeomTransformer.h"
#include "yol/Geometry/Interpolant.h"
#include "yol/Geometry/ShapeSet.h"
#include "yol/Geometry/Variable.h"

#include <functional>
#include <map>
#include <memory>
#include <set>

namespace yol {

class BoxTree;
class ValueOwners;
struct ElementFace;
struct RoundSides;

// A mesh part in one domain: a domain itself, a region, a cut, a line or a cloud of points. It holds vertices, lines,
// faces and elements, knows how its points come from the nodes of domains, and keeps the variables asked for.
//
//     GeometryAutoPtr plane = GeometryAPI::instance()->newGeometry();
//     GeometryIntersector::intersectWithGeometry(plane.get(), domain->getName(), domain, normal, distance);
//     const Variable* pressure = plane->getVariable("Pressure", false);
//
// Everything counts from 0. One thread, the command thread, changes a geometry; finished ones may be searched by many.
class Geometry {
  public:
    Geometry();
    // Vertices, lines, sets and interpolants; neither variables nor anything computed.
    Geometry(const Geometry& o);
    Geometry& operator=(const Geometry&) = delete;
    virtual ~Geometry();
    virtual std::unique_ptr<Geometry> newGeometry() const; // an empty one of the same class

    const std::string& getName() const { return name_; } // path of the object that it belongs to
    void setName(const std::string& name) { name_ = name; }
    const std::string& getDomain() const { return domain_; } // path of its domain, may be empty
    void setDomain(const std::string& domain) { domain_ = domain; }
    std::vector<std::string> getParentDomains() const; // the domains that its values come from

    // A number of the process, new for each geometry and after each clearCache(): tells who must draw or cut again.
    uint64_t getRevision() const { return revision_; }
    // To be called after vertices, lines or sets changed: drops all that was computed from them.
    void clearCache();

    // --- Vertices, lines, faces, elements

    TripletYOLVector& getVertices() { return vertices_; }
    const TripletYOLVector& getVertices() const { return vertices_; }
    int getNumVertices() const { return static_cast<int>(vertices_.size()); }
    IntYOLVector& getLines() { return lines_; } // pairs of vertices, one for each segment
    const IntYOLVector& getLines() const { return lines_; }

    // Face sets keep the order in which they were added: "TRI", "QUAD", then others; face values follow it. All faces
    // of a set have the same number of nodes, except in "POLYGON". Missing sets are null; an equal name is replaced.
    ShapeSet* addFaceSet(const std::string& name, ShapeType type, size_t count);
    ShapeSet* addFaceSet(const std::string& name, std::unique_ptr<ShapeSet> set);
    ShapeSet* getFaceSet(const std::string& name);
    const ShapeSet* getFaceSet(const std::string& name) const;
    std::vector<std::string> getFaceSetNames() const;
    int getNumFaces() const;

    // Element sets go by their index and the name that follows from it.
    ShapeSet* addElementSet(int index, ShapeType type, size_t count);
    void insertElementSet(const std::string& name, std::unique_ptr<ShapeSet> set);
    ShapeSet* getElementSet(int index) { return getElementSet(getElementSetName(index)); }
    ShapeSet* getElementSet(const std::string& name);
    const ShapeSet* getElementSet(const std::string& name) const;
    std::vector<std::string> getElementSetNames() const;
    int getNumElementSets() const { return static_cast<int>(elementSets_.size()); }
    size_t getNumElements() const;
    std::vector<const ShapeSet*> getElementSets() const; // in index order
    std::vector<const ShapeSet*> getFaceSets() const;    // in order
    Shape getElement(int set, int element) const;        // none when it doesn't exist
    static std::string getElementSetName(int index);

    // Puts the outer faces of the elements into "TRI", "QUAD" and "POLYGON"; false when there are none.
    bool calculateFaces();
    // The sides that only one face has, running as in that face.
    void getFreeEdges(YOLVector<Edge>& edges) const;

    // --- Computed at the first request, kept until clearCache()

    const TripletYOLVector& getFaceCenters() const;
    const TripletYOLVector& getFaceNormals() const;
    const TripletYOLVector& getFaceAreaVectors() const;
    const FloatYOLVector& getFaceAreas() const;
    const TripletYOLVector& getVertexNormals() const;
    const TripletYOLVector& getVertexAreaVectors() const;
    void setVertexAreaVectors(TripletYOLVector vectors); // of a bent surface that is known better than by its faces
    const FloatYOLVector& getVertexAreas() const;
    const FloatYOLVector& getVertexVolumes() const; // shares of the elements at a vertex
    const FloatYOLVector& getVertexLengths() const; // half the length of the lines that meet there
    const TripletYOLVector& getElementCenters() const;
    const FloatYOLVector& getElementVolumes() const;
    const std::vector<ElementFace>& getOuterFaces() const; // of the elements
    const RoundSides& getRoundSides() const;               // of the elements
    const Extents& getExtents() const;
    bool hasUndefinedVertices() const;

    // --- Places

    // The element that holds the point, with a weight for each of its nodes.
    shapeIndex findElement(const Triplet& point, std::vector<float>& weights, const GeometrySearchInfo& info) const;
    // The same for many points that lie near each other: calls take(point's number, element, weights) for those that
    // lie in an element.
    void findElements(std::span<const Triplet> points,
                      const std::function<void(size_t, const shapeIndex&, const std::vector<float>&)>& take) const;
    std::vector<shapeIndex> findAllElementsNear(const Triplet& point) const; // nearest first
    // For a point outside: the element whose border is nearest, within a distance, and the weights there.
    shapeIndex findNearestElement(const Triplet& point, double distance, std::vector<float>& weights) const;
    // The same with the nearest place, which the weights hit but roughly on a twisted side.
    shapeIndex findNearestElement(const Triplet& point, double distance, Triplet& place,
                                  std::vector<float>& weights) const;
    // The face nearest to the point, the nearest place on it and the weights there.
    shapeIndex findNearestFace(const Triplet& point, Triplet& place, std::vector<float>& weights) const;
    // The same among those within a distance whose normals point against a direction (of length 1), not only across it.
    shapeIndex findNearestFaceAgainst(const Triplet& direction, double distance, const Triplet& point, Triplet& place,
                                      std::vector<float>& weights) const;
    // The outer faces of elements, or without these the faces, that lie within a distance of a place, as their nodes.
    std::vector<std::vector<int>> findSidesAt(const Triplet& place, double distance) const;
    // Makes the search tree now, before many threads search.
    void prepareSearch() const;
    const BoxTree& getElementTree() const;
    const BoxTree& getFaceTree() const;
    // The way from the point along an unbounded line, or around an axis, to the nearest face that is not at the point.
    bool intersectFacesWithLine(const Triplet& point, const Triplet& direction, Triplet& translation) const;
    bool intersectFacesWithCircle(const Triplet& point, const Triplet& axisFrom, const Triplet& axisTo,
                                  double& angle) const; // radian, from -pi to pi

    // --- Moved copies. They have their master's sets. A dependent one is its master in another place and shares its
    // scalar values; the shape of an independent one may change.

    void setMasterGeom(Geometry* master, bool dependent);
    Geometry* getMasterGeom() const { return master_; }
    bool isDependentSupplementaryGeom() const { return master_ && dependent_; }
    bool isIndependentSupplementaryGeom() const { return master_ && !dependent_; }
    void setUpGeometryTransformer(const GeomTransformer& transformer, bool applyNow = false);
    GeomTransformer& getTransformer() { return transformer_; }
    const GeomTransformer& getTransformer() const { return transformer_; }
    void recomputeVerticesFromMasterGeometry();
    // A part of a domain, as it is in a moved copy of that domain. It shares the sets and goes its own way otherwise.
    // Null when its values come from several; those that a body takes from domains around it are to be found anew.
    std::unique_ptr<Geometry> makeMovedPart(const Geometry& domainCopy) const;

    // For domains that belong to several turbo components: the element set in which each vertex lies. Cuts fill it when
    // the flag is set.
    void setVertESNumFlag(bool has) { hasElementSetNumbers_ = has; }
    bool hasVertDomainESNum() const { return hasElementSetNumbers_; }
    std::vector<int>& getVertDomainESNumVec() { return elementSetNumbers_; }
    const std::vector<int>& getVertDomainESNumVec() const { return elementSetNumbers_; }

    // --- Variables

    // A variable on this geometry: stored, its own ("X", "Area", "Normal", …), provided by the engine, interpolated
    // from its domains, or an expression. Null when there is none. Making one may run commands and replace others: hold
    // no values across this call. The flag says that the name is known to be an expression, and never read from a file.
    Variable* getVariable(const std::string& name, bool isExpression = false,
                          VarLocation location = VarLocation::Vertex);
    VectorVariable* getVectorVariable(const std::string& name, bool isExpression = false,
                                      VarLocation location = VarLocation::Vertex);
    Variable* findVariable(const std::string& name, VarLocation location = VarLocation::Vertex) const; // stored ones
    bool hasVariable(const std::string& name, VarLocation location = VarLocation::Vertex) const;
    std::vector<const Variable*> getStoredVariables(VarType type) const; // at vertices, of this global type
    // Replaces one of the same name at that location.
    Variable* addVariable(std::unique_ptr<Variable> variable, VarLocation location = VarLocation::Own);
    void deleteVariable(const std::string& name);
    void deleteAllVariables();
    // One component (0 to 2) of a vector variable, which is made when it isn't there yet. Null when there is none.
    ScalarVariable* makeComponentVariable(const std::string& vector, const std::string& name, int component,
                                          VarLocation location);
    // Values of the kind System, or another one.
    Variable* makeSystemVariable(const std::string& name, FloatYOLVectorConcrete values, VarLocation location,
                                 VarType type = VarType::System);
    Variable* makeSystemVariable(const std::string& name, TripletYOLVector values, VarLocation location,
                                 VarType type = VarType::System);
    virtual VarLocation getVariableSearchLocation() const { return VarLocation::Vertex; }
    void setHasFaceData(bool has) { hasFaceData_ = has; }
    bool hasFaceData() const { return hasFaceData_; }

    static void setGeometryInfo(GeometryInfoInterface* info) { s_geometryInfo = info; } // not owned
    static GeometryInfoInterface* getGeometryInfo() { return s_geometryInfo; }

    // --- Where values come from

    void setInterpolant(std::unique_ptr<Interpolant> interpolant); // replaces all
    void addInterpolant(std::unique_ptr<Interpolant> interpolant);
    // Those for vertices, best first: where one leads to no value the next may. When there is none, buildInterpolants()
    // is asked once.
    std::vector<Interpolant*> getInterpolants() const;
    Interpolant* getInterpolant() const; // the best
    Interpolant* getInterpolant(const std::string& name) const;
    std::vector<Interpolant*> getFaceInterpolants() const; // those that bring values onto faces
    bool hasInterpolant(const std::string& name) const { return getInterpolant(name) != nullptr; }
    virtual bool buildInterpolants() { return false; }

    // Values that no domain has, made when somebody asks; what is made of this geometry asks too (ValueOwners).
    virtual bool hasOwnValues() const { return false; }
    virtual const Variable* getOwnVariable(const std::string& /*name*/) { return nullptr; }
    void setValueOwners(std::unique_ptr<ValueOwners> owners);
    const ValueOwners* getValueOwners() const { return owners_.get(); }
    std::weak_ptr<Geometry* const> getHandle() const; // expires with the geometry

  protected:
    // Becomes what the other one is, vertices, sets, interpolants and variables; name and domain are kept if set.
    void takeOver(Geometry& other);
    // The quantities that this geometry computes itself, step 2 of getVariable. Null for other names.
    virtual std::unique_ptr<Variable> makeFundamentalVariable(const std::string& name, VarLocation location);
    // Domains answer with the data store's variable itself, which they neither copy nor own.
    virtual bool isDomain() const { return false; }
    // The ways to a variable that isn't stored, in the order in which they are tried.
    virtual Variable* makeVariable(const std::string& name, bool isExpression, VarLocation location);

  private:
    struct Cache;
    struct NamedSet {
        std::string name;
        std::shared_ptr<ShapeSet> set;
    };
    Variable* findUnchanged(const std::string& name, VarLocation location);
    Variable* moveMasterVariable(const std::string& name, VarLocation location);
    Variable* takeFromOwners(const std::string& name);
    Variable* makeCommonVariable(const std::string& name, VarLocation location);
    Variable* interpolateVariable(const std::string& name, VarLocation location);
    Variable* evaluateExpression(const std::string& name, VarLocation location);
    const TripletYOLVector& getPoints(VarLocation location) const;
    Cache& cache() const;
    void computeVertexAreas() const;

    std::string name_;
    std::string domain_;
    uint64_t revision_;
    TripletYOLVector vertices_;
    IntYOLVector lines_;
    std::vector<NamedSet> faceSets_;
    std::map<std::string, std::shared_ptr<ShapeSet>> elementSets_;
    std::vector<std::unique_ptr<Interpolant>> interpolants_;
    mutable bool triedToBuildInterpolants_ = false;
    std::unique_ptr<ValueOwners> owners_;
    mutable std::shared_ptr<Geometry* const> handle_;
    using VariableKey = std::pair<std::string, VarLocation>;
    std::map<VariableKey, std::unique_ptr<Variable>> variables_;
    std::map<VariableKey, std::unique_ptr<GeometryInfoInterface::Origin>> origins_; // of some of them
    std::set<VariableKey> beingMade_;

    Geometry* master_ = nullptr;
    bool dependent_ = false;
    GeomTransformer transformer_;
    std::vector<int> elementSetNumbers_;
    bool hasElementSetNumbers_ = false;
    bool hasFaceData_ = false;
    mutable std::unique_ptr<Cache> cache_;

    static GeometryInfoInterface* s_geometryInfo;
};

} // namespace yol
