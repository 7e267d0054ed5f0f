#pragma once

#include "Corvane/src/sides/EvenInflow.h"
#include "Corvane/src/sides/OpeningNodes.h"
#include "Corvane/src/sides/RowsBehindFaces.h"
#include "Corvane/src/sides/SurfaceMeans.h"
#include "yol/Geometry/ElementInterpolant.h"

#include <map>
#include <optional>
#include <set>

namespace yol {

class DomainGeometry;
class SharedNodes;
class TROVDIImp;

// Each face of a boundary has the value of the element behind it, brought along the boundary to the face's middle. The
// boundary may go on in other domains.
class ElementsBesideBoundary : public ElementsBehindFaces {
  public:
    struct Place {
        int side; // of the element: the face
        int faceSet;
    };
    // The elements count through all sets of the domain. Values jump between face sets.
    ElementsBesideBoundary(const std::string& domain, std::vector<int> elements, std::vector<Place> places)
        : ElementsBehindFaces(domain, std::move(elements)),
          places_(std::make_shared<const std::vector<Place>>(std::move(places))) {}
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<ElementsBesideBoundary>(*this); }
    // Those behind all faces of some sets, which the mesh keeps.
    static std::shared_ptr<const ElementsBesideBoundary> find(const DomainGeometry& mesh,
                                                              const std::set<int>& faceSets);

    // How much more flows through each face than the product of its density, velocity and volume fraction tells, in
    // kg/(m^2 s) along each axis: up to an opening the flow goes on as one quantity. Empty where both are the same. The
    // last may be null.
    TripletYOLVector compareFlow(const Variable& density, const Variable& velocity,
                                 const Variable* volumeFraction) const;

    // The nodes on faces through which the flow enters or leaves the results. Null for none, and for variables that
    // don't go on from the elements.
    std::shared_ptr<const OpeningNodes> findOpeningNodes(const Variable& variable) const;
    // How a variable changes from the elements to the faces that the flow passes: one number for each, or x y z. Empty
    // where nothing does.
    std::vector<float> findChangesToOpenings(const Variable& variable, VarType type) const;

  protected:
    void gather(const std::vector<Source>& sources, int components, float* out) const override;
    Source findSource(const Variable& variable, VarType type, std::vector<float>& memory) const override;
    // Turns the values of the elements into those of the faces.
    virtual void bringToFaces(const Variable& variable, VarType type, std::vector<float>& values) const;

    const std::vector<Place>& getPlaces() const { return *places_; }
    // Through the passed ones of the face sets the flow goes.
    std::vector<SurfaceMeans::Face> findFaces(const DomainGeometry& mesh, const std::set<int>& passed) const;
    std::vector<SurfaceMeans::Corner> findCorners(const DomainGeometry& mesh) const;
    std::set<int> findFaceSets() const;

    using ElementsOfDomains = std::vector<std::pair<std::string, std::vector<int>>>;
    struct Surface {
        std::optional<SurfaceMeans> means;          // none when all have their values at their middles
        ElementsOfDomains next;                     // those behind the faces that follow the own ones there
        std::optional<RowsBehindFaces> rows;        // none where the flow passes no face
        std::optional<RowsBehindFaces> rowsToWalls; // where these lean
        std::vector<Triplet> waysToWalls;           // straight from the elements; none where the flow passes
        std::vector<Triplet> waysToMiddles;         // of the faces there
        OpeningFaces openings;
        std::map<int, OpeningFaces>
            eachOpening; // the same ones by their face sets: what flows in and out differs there
    };
    std::shared_ptr<const Surface> getSurface(const Variable& variable) const; // null where there is nothing to do
    // On the last way to the walls, the pressure of a fluid at rest goes on, and the surface between two fluids. Finds
    // the surface of the faces if none is given. Tells whether anything goes on.
    bool goOnToWalls(const Variable& variable, std::vector<float>& values,
                     std::shared_ptr<const Surface> surface = nullptr) const;

    std::shared_ptr<const std::vector<Place>> places_; // copies know that they are for the same faces

  private:
    using Meshes = std::vector<const DomainGeometry*>;
    using Changes = std::vector<RowsBehindFaces::Change>; // none where nothing changes
    // With what a fluid comes in, where the solver was told that, or it is alike everywhere. For each face, undefined
    // elsewhere and where it leaves; empty where nothing is known.
    std::vector<float> findGiven(const Variable& variable, VarType type, const Surface& surface) const;
    struct Inflow { // behind the faces of a set through which something comes in
        std::vector<EvenInflow::Cell> values, speeds;
    };
    std::map<int, Inflow> listInflow(const Variable& variable, VarType type, const Surface& surface) const;
    // By face set.
    std::map<int, float> findEvenInflow(const Variable& variable, VarType type, const Surface& surface) const;
    std::vector<float> findByTemperature(const Variable& variable, VarType type, const Surface& surface) const;
    void fitToDensity(const Variable& velocity, const std::shared_ptr<const Surface>& surface,
                      std::vector<float>& values) const;
    void takeGiven(const Variable& variable, VarType type, const std::shared_ptr<const Surface>& surface,
                   std::vector<float>& values) const;
    void goOnToFaces(const Variable& variable, VarType type, const std::shared_ptr<const Surface>& surface,
                     std::vector<float>& values) const; // as the elements tell
    TripletYOLVector compareFlowInRows(const Variable& density, const Variable& velocity,
                                       const Variable* volumeFraction,
                                       const std::shared_ptr<const Surface>& surface) const;
    Changes findChanges(const Variable& variable, VarType type, const std::optional<RowsBehindFaces>& rows,
                        const std::vector<float>& values) const;
    std::vector<QuantityKind> findKinds(const Variable& variable, const std::optional<RowsBehindFaces>& rows) const;
    std::vector<double> findSharesOnWay(const Variable& variable, VarType type,
                                        const std::shared_ptr<const Surface>& surface, const Changes& changes) const;
    OpeningFaces listOpenings(const DomainGeometry& mesh, const std::set<int>& passed, TROVDIImp& results) const;
    void followRows(const Variable& variable, VarType type, const Surface& surface, const std::vector<float>& behind,
                    std::vector<float>& values) const;
    // Through openings flows what the cells behind them pass on, if the variable is what flows.
    void balance(const Variable& variable, VarType type, const std::shared_ptr<const Surface>& surface,
                 const std::vector<float>& behind, std::vector<float>& values) const;
    void bringAlong(const Variable& variable, VarType type, const Surface& surface, std::vector<float>& values) const;
    RowsBehindFaces findRows(const DomainGeometry& mesh, const Meshes& meshes, const SharedNodes& shared,
                             const std::vector<SurfaceMeans::Face>& faces, const std::set<int>& passed,
                             TROVDIImp& results) const;
    std::optional<RowsBehindFaces> findRowsToWalls(const DomainGeometry& mesh,
                                                   const std::vector<SurfaceMeans::Face>& faces,
                                                   const std::set<int>& passed) const;
    void addWaysToWalls(const DomainGeometry& mesh, const std::vector<SurfaceMeans::Face>& faces,
                        const std::set<int>& passed, Surface& surface) const;
    Surface findSurface(const DomainGeometry& mesh, const Meshes& meshes, const SharedNodes& shared,
                        const std::set<int>& passed, TROVDIImp& results) const;
    // Where the boundary goes on in other domains than this one.
    ElementsOfDomains addNextFaces(uint32_t own, const Meshes& meshes, const SharedNodes& shared,
                                   const std::set<int>& passed, TROVDIImp& results,
                                   std::vector<SurfaceMeans::Face>& faces,
                                   std::vector<SurfaceMeans::Corner>& corners) const;
};

} // namespace yol
