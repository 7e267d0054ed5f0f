#pragma once

#include "Corvane/src/structure/ElementCorners.h"
#include "yol/Geometry/Geometry.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

class GeometricZAQObject;
class LoadedPart;
struct StructuralModel;
struct WallLoad;

// The geometry of a structural surface: the nodes and elements of the structural solver's model under their numbers.
//
//     USER SURFACE: Blade
//       Option = VORYN
//       Input File = blade.cdb
//       Associated Boundary Specified = On
//       Associated Boundary = Blade Wall
//     END
//
// It has the variable "Node Number on Blade". With a boundary its values are those of that boundary, and it has the
// loads of WallLoads.h too, such as "Stress on Blade"; without one they come from the domains around it.
class VorynGeometry : public Geometry {
  public:
    explicit VorynGeometry(StructuralModel model);
    static VorynGeometry* find(GeometricZAQObject& surface); // builds it; null for other objects

    const std::vector<int>& getNodeNumbers() const { return nodeNumbers_; } // of the vertices
    GeometricZAQObject& getSurface() const;                                 // the object that it belongs to

    // The boundary that the surface names, in the case whose loads it bears. Null when there is none.
    static GeometricZAQObject* findBoundary(const GeometricZAQObject& surface);

    int mapOnto(GeometricZAQObject& boundary); // returns the percentage of nodes that found a face
    bool isMapped() const { return mapping_ != nullptr; }
    int getSuccessPercentage() const { return mapping_ ? mapping_->successPercentage : 0; }
    // Of a model that was mapped anew where it stands, because the mesh has moved or other cases have come: has the
    // boundary gone away from where the model was made before? Then it belongs to a part that moves. It takes the faces
    // from before, and with them their loads, as its own directions tell them.
    bool goesOnFrom(const VorynGeometry& before);
    bool isOfMovingPart() const { return isOfMovingPart_; }
    bool isOfCase(const std::string& path) const { return case_ == path; } // that has the boundary
    GeometricZAQObject& getBoundary() const;                               // throws data::invalid without one
    // Only those in the case whose loads the surface bears: a group of the user's has parts in each.
    Names getDomainsOfBoundary() const;
    std::vector<Geometry*> getPartsOfBoundary() const { return getPartsOf(getBoundary()); }

    const ElementCorners& getCorners() const;
    const ElementCorners& getCornersInFlow() const; // forces come from there, even if the boundary has metal parts too
    // Brings values from the vertices of the boundary's parts to the nodes. Null when no part has any. At an edge, a
    // node has the mean of the sides on which its elements lie.
    std::unique_ptr<Variable> map(const std::function<const Variable*(Geometry& part)>& getValues) const;

    std::unique_ptr<Variable> takeFromBoundary(const std::string& name); // null when that hasn't got it

    // What the surface has by its own shape, whatever the boundary has under that name.
    static bool isGeometric(const std::string& variable);

    bool buildInterpolants() override;

  protected:
    Variable* makeVariable(const std::string& name, bool isExpression, VarLocation location) override;

  private:
    std::unique_ptr<Variable> makeOwnVariable(const std::string& name);
    std::unique_ptr<Variable> takeLoad(const WallLoad& load);
    bool isInOtherCase(const std::string& domain) const;
    std::vector<Geometry*> getPartsOf(GeometricZAQObject& boundary) const;
    std::vector<Geometry*> getBoundaries() const;
    std::vector<Geometry*> getMappedParts() const; // in the order of the mapping; null for those that are gone
    const std::vector<char>& getNodesAtEdges() const;
    void takeSides(const std::function<const Variable*(Geometry& part)>& getValues, Variable& atNodes) const;

    std::vector<int> nodeNumbers_;
    std::string boundary_, case_;                   // paths
    std::shared_ptr<const SurfaceMapping> mapping_; // as the corners, that of the model that this one goes on from
    mutable std::vector<char> nodesAtEdges_;        // made when one is needed
    bool reachesAllNodes_ = false;                  // the mapping
    bool isOfMovingPart_ = false;
    mutable std::shared_ptr<ElementCorners> corners_, cornersInFlow_; // the second if they differ
    mutable std::vector<int> nodesUnderCorners_;                      // of the mesh; none where it is cut
};

} // namespace yol
