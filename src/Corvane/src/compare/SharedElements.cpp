/*
 * Finds the value that the other case has at the middle of each element of a domain, and adds up
 * the differences weighted by element volumes. One wrapper of a variable in a domain reads the own
 * side, and another one is made for each source domain of the other case. The sources are tried in
 * turn and fill a list with one entry for each own element; an entry once defined is kept, so
 * their order matters. Parallel threads do the searching, and a serial pass at the end makes the
 * sums from the list.
 */
#include "Corvane/src/compare/SharedElements.h"

#include "Corvane/src/compare/DomainInOthers.h"
#include "Corvane/src/compare/SeparateFlows.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/variables/ElementExpressions.h"
#include "Corvane/src/variables/GradientGenerator.h"
#include "yol/Expressions/ExpressionInterfaces.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/GeometrySearch.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

namespace {

constexpr size_t elementsInBlock = 1 << 9;

// A variable in a domain.
class ValuesInDomain {
  public:
    // A variable that is missing or not a scalar ends the constructor early, so isKnown() is to be
    // asked before values are read.
    ValuesInDomain(const std::string& variable, const std::string& domain)
        : mesh_(*DataStorage::instance()->getDomainGeometry(domain)) {
        const auto* const values = dynamic_cast<const ScalarVariable*>(mesh_.getVariable(variable));
        if (!values)
            return;
        // Only a variable that names no element sets is evaluated here. The result stays in made_,
        // because inElements_ points into its data and holds no copy.
        made_ = values->getElementSetNames().empty()
                    ? evaluateInElements(variable, mesh_, *OpenCases::getDI(domain, ""))
                    : nullptr;
        atNodes_ = getColumn(*values, VarLocation::Vertex);
        inElements_ = getColumn(made_ ? dynamic_cast<const ScalarVariable&>(*made_) : *values, VarLocation::Element);
        for (const ShapeSet* set : mesh_.getElementSets())
            firsts_.push_back(firsts_.back() + set->size());
    }
    DomainGeometry& getMesh() const { return mesh_; }
    bool isKnown() const { return atNodes_.count == mesh_.getVertices().size(); }
    bool isInElements() const { return inElements_.count == mesh_.getNumElements(); }
    // Only a pointer is kept, so the slopes must outlive this object. Without them findAt() gives
    // the plain value of the element.
    void setSlopes(const Variable& slopes) {
        slopes_ = &dynamic_cast<const VectorVariable&>(slopes).getTripletValues();
    }

    // `number`: counted through all sets.
    float getMean(size_t number, const Shape& element) const {
        const float part = 1.f / float(element.getNumVertices());
        return isInElements() ? getInElement(number) : mix(element, [part](size_t) { return part; });
    }
    // At a place that was found in an element, with weights for its nodes.
    float findAt(const Triplet& place, const shapeIndex& found, const std::vector<float>& weights) const {
        if (!isInElements())
            return mix(found.shape, [&](size_t corner) { return weights[corner]; });
        // With sets of 10 and 5 elements firsts_ is 0, 10, 15, so index 3 in the second set
        // becomes 10 + 3 = 13.
        const size_t element = firsts_[size_t(found.first)] + size_t(found.second);
        const Triplet way = place - mesh_.getElementCenters()[element];
        const float own = getInElement(element), part = 1.f / float(weights.size());
        float change = 0; // by the mean of the slopes at both ends of the way
        // Each slope counts with the mean of its weight at the place and the equal share at the
        // middle. With four nodes and the place on one of them, that is 0.625 there and 0.125 at
        // the other three, together 1. An undefined slope adds nothing.
        for (size_t k = 0; slopes_ && k < weights.size(); ++k)
            if (const Triplet& slope = (*slopes_)[size_t(found.shape.getVertex(int(k)))]; !slope.isUndefined())
                change += slope.dot(way) * (weights[k] + part) / 2;
        return isDefined(own) ? own + change : UNDEFINED;
    }

  private:
    static ExpressionColumn getColumn(const ScalarVariable& values, VarLocation location) {
        const FloatYOLVector& list = values.getFloatValues({VarType::Current, location});
        return {list.data(), list.stride(), list.size()};
    }
    float getInElement(size_t number) const { return inElements_.data[number * inElements_.stride]; }
    // One undefined node makes the result undefined, even if its weight is 0.
    template <class F>
    float mix(const Shape& element, F weightOf) const {
        float sum = 0;
        for (int k = 0; k < element.getNumVertices(); ++k) {
            const float value = atNodes_.data[size_t(element.getVertex(k)) * atNodes_.stride];
            if (!isDefined(value))
                return UNDEFINED;
            sum += weightOf(size_t(k)) * value;
        }
        return sum;
    }

    DomainGeometry& mesh_;
    std::unique_ptr<Variable> made_; // of a formula
    ExpressionColumn atNodes_, inElements_;
    std::vector<size_t> firsts_{0}; // by set: the number of its first element
    const TripletYOLVector* slopes_ = nullptr;
};

// By element: the flow in which it lies. Empty when nothing keeps flows apart.
std::vector<int> listFlowsOfElements(const DomainGeometry& mesh, const SeparateFlows& flows) {
    // The first node speaks for its whole element, and the list counts through all sets as
    // getMean() does.
    const std::span<const int> ofNodes = flows.getFlows(mesh.getName());
    std::vector<int> ofElements;
    for (const ShapeSet* set : mesh.getElementSets())
        for (size_t i = 0; i < set->size() && !ofNodes.empty(); ++i)
            ofElements.push_back(ofNodes[size_t(set->getVertices(i)[0])]);
    return ofElements;
}

} // namespace

SharedVolume compareElements(const std::string& variable, const std::string& domain, DomainInOthers& there) {
    const ValuesInDomain own(variable, domain);
    if (!own.isKnown()) // as the pressure of a solid
        return {};
    const DomainGeometry& mesh = own.getMesh();
    // Held to the end, since the spans taken from it in the loop below do not own their numbers.
    const std::shared_ptr<const SeparateFlows> flows = SeparateFlows::find();
    const std::vector<int> ownFlows = listFlowsOfElements(mesh, *flows);
    const TripletYOLVector& middles = mesh.getElementCenters();
    // Middles behind a moved boundary are not searched for, so their volume ends up as missing.
    const std::vector<char> areBehind = there.findBoundaries().moved.findThoseBehind(middles);
    std::vector<float> theirs(middles.size(), UNDEFINED);
    GradientGenerator::Slopes slopes;
    for (const std::string& path : there.getSources()) {
        ValuesInDomain others(variable, path);
        if (!others.isKnown())
            continue;
        if (others.isInElements() && !slopes.contains(path)) // else a domain that touches it has brought them along
            slopes.merge(GradientGenerator::makeSlopes(variable, path));
        // A source without slopes still takes part, with the plain values of its elements or those
        // mixed from its nodes.
        if (const auto known = slopes.find(path); known != slopes.end())
            others.setSlopes(*known->second);
        const std::span<const int> theirFlows = flows->getFlows(path);
        others.getMesh().prepareSearch(); // before many threads search
        others.getMesh().getElementCenters();
        // Each thread writes only the entries of its own block, so the list needs no lock.
        parallelFor(theirs.size(), elementsInBlock, [&](size_t begin, size_t end) {
            const GeometrySearchInfo last;
            std::vector<float> weights;
            for (size_t i = begin; i < end; ++i) {
                if (areBehind[i] || isDefined(theirs[i]))
                    continue;
                const shapeIndex found = others.getMesh().findElement(middles[i], weights, last);
                // Flows 2 and 3 are apart and leave the entry undefined for the next source to
                // try. A flow of -1 on either side is accepted, as is a domain without listed
                // flows.
                if (found.isValid() && (ownFlows.empty() || theirFlows.empty() ||
                                        !areApart(ownFlows[i], theirFlows[size_t(found.shape.getVertex(0))])))
                    theirs[i] = others.findAt(middles[i], found, weights);
            }
        });
    }
    // The difference stays a sum over volumes: 3 in a volume of 2 and -1 in a volume of 1 make 5,
    // which is to be divided by the shared volume of 3 for a mean.
    SharedVolume shared;
    // Makes it Case:1 minus the other one, whichever side asks. With a volume of 2, and 5 in
    // Case:1 against 3, one side adds 1 * 2 * (5 - 3) = 4 and the other one -1 * 2 * (3 - 5) = 4.
    const double sign = comparedCaseAliasOfPath(domain) == "Case:1" ? 1 : -1;
    size_t i = 0;
    for (const ShapeSet* set : mesh.getElementSets())
        for (size_t k = 0; k < set->size(); ++k, ++i) {
            const float value = own.getMean(i, (*set)[k]);
            const double volume = mesh.getElementVolumes()[i];
            // An element without a value of its own counts neither as shared nor as missing.
            if (!isDefined(value))
                continue;
            (isDefined(theirs[i]) ? shared.volume : shared.missing) += volume;
            if (isDefined(theirs[i]))
                shared.difference += sign * volume * (double(value) - double(theirs[i]));
        }
    // Holds only if nothing at all is shared: a solid with a volume of 1 shared and 9 missing
    // keeps the 9.
    if (shared.volume == 0 && isSolid(domain)) // the other design may have air in the place of a part
        shared.missing = 0;
    return shared;
}

} // namespace yol
