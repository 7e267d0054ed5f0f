#pragma once

#include "Corvane/src/gradients/MeshSides.h"
#include "Corvane/src/gradients/SideSlopes.h"
#include "Corvane/src/gradients/SlopesOnWalls.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/sides/Turn.h"
#include "Corvane/src/store/ElementValues.h"

#include <optional>

namespace yol {

struct JointSums;

// Gives the value in an element; undefined where there is none.
class ValueInElement {
  public:
    // `turn`: of a flow that is the same elsewhere.
    ValueInElement(const Variable& variable, const DomainGeometry& mesh, int component = 0,
                   const std::optional<Turn>& turn = std::nullopt)
        : values_(variable, mesh), component_(size_t(std::max(component, 0))), turn_(turn) {}
    // Keeps the variable.
    ValueInElement(std::shared_ptr<const Variable> variable, const DomainGeometry& mesh, int component)
        : ValueInElement(*variable, mesh, component) {
        kept_ = std::move(variable);
    }
    float operator()(const Shape& element) const {
        if (!values_.has(element))
            return UNDEFINED;
        const Triplet value = values_[element];
        return (turn_ ? turn_->value(value) : value)[component_];
    }

  private:
    ElementValues values_;
    size_t component_;
    std::optional<Turn> turn_;
    std::shared_ptr<const Variable> kept_;
};

// Whether a variable is one that spreads from place to place, and that flows carry along: a temperature, a share or a
// concentration.
bool maySpread(const std::string& variable, const TROVDIImp& results);

// What the results have in a domain: in its elements, or else at the nodes alone. Null where they don't.
const Variable* findAt(bool isInElements, const std::string& name, const DomainGeometry& mesh);

// What a gradient is made of in one domain: values in the elements, or else at the vertices.
struct GradientSource {
    GradientSource(const std::string& variable, DomainGeometry& domain, TROVDIImp& results);

    // The gradients at the vertices, by what lies around them.
    TripletYOLVector calculate(TROVDIImp& results, JointSums& joints) const;
    void collectSamples(TROVDIImp& results, JointSums& joints) const;
    // Goes on with them to the sides of the mesh, but for walls that have values of their own.
    void extend(TripletYOLVector& gradients, const std::vector<int>& joints) const;

    // Those of the walls themselves on these, whatever is shown.
    const FloatYOLVector& getAtVertices() const { return evened_ ? *evened_ : scalar->getFloatValues({onWalls_}); }
    // What the slopes off the walls follow from.
    const FloatYOLVector& getOffWalls() const { return slopesOnWalls ? shown_->getFloatValues() : getAtVertices(); }
    ValueInElement readElements() const { return {*inElements, *mesh, component}; }
    // What the same flow has behind a side. No turn: in the domain itself.
    ValueInElement readTurned(const std::optional<Turn>& turn, TROVDIImp& results) const;

    MeshSides::Values findValues() const;
    bool isInElementsAlone() const { // nothing tells the values on sides
        return hasValues && findValues() == MeshSides::Values::inElements;
    }

    DomainGeometry* mesh;
    const ScalarVariable* scalar = nullptr; // null when the domain has no such variable
    bool hasValues = false;                 // anywhere: metal has no velocity
    bool spreads = false;                   // from cell to cell and through walls, and flows carry it along
    const Variable* inElements = nullptr;
    // Of the flow that may carry the scalar.
    const Variable *velocity = nullptr, *density = nullptr, *viscosity = nullptr;
    std::unique_ptr<Variable> evaluated, ofPhases;
    std::string whole;                          // which that is of: a vector, where the scalar is a component of it
    std::vector<SideSlopes::FaceValue> onFaces; // that the results have there
    int component = -1;
    std::shared_ptr<const SlopesOnWalls> slopesOnWalls; // of a flow whose walls have others than those that are shown

  private:
    void findValuesOfWalls(const std::string& variable, TROVDIImp& results);
    void findCarrier(const std::string& phase, TROVDIImp& results);
    // Where some faces of a solid have none, as in joints, the balances of its cells tell more than the rest of them.
    void findValuesOnFaces(TROVDIImp& results);

    VarType onWalls_ = VarType::Hybrid;
    const ScalarVariable* shown_ = nullptr;
    std::unique_ptr<Variable> madeWithWalls_, withoutFaces_;
    std::optional<FloatYOLVectorConcrete> evened_; // at the rims of inlets
};

} // namespace yol
