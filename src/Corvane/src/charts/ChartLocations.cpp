/*
 * Finds the geometry that a chart's lines run along, reads values on it, and orders its pieces for
 * drawing. getLocationParts turns names into parts, one for each object and domain that has
 * vertices. getPiecesInOrder returns runs of vertex indices that refer to a part by its place in
 * that list, so the list must keep its order as long as the pieces are used. A LocationPart gives
 * values in the user's units and, for each vertex, the kind of matter around it. Parts point to
 * objects and geometries and hold no copies of them.
 */
#include "Corvane/src/charts/ChartLocations.h"

#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/variables/PostGeometryVariableProvider.h"
#include "yol/DataHandling/VectorLengths.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/Interpolant.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Geometry/SegmentWalk.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"
#include "yol/ZAQCore/ObjectNames.h"

#include <deque>
#include <numeric>

namespace yol {

// --- Values

// In the units in which the values of a variable, or else of an expression, are given.
static Quantity getSourceUnit(const std::string& text) {
    // A name with base units of its own is not compiled. One without is tried as an expression,
    // and empty text has no units at all.
    if (std::string units = EngineUnitSystemHandler::instance()->getBaseUnitsForVariable(text);
        !units.empty() || text.empty())
        return {1, units};
    try {
        const ExpressionProgram program = ExpressionEvaluator::compile({text}, text);
        // The mark must travel with the unit, because it decides how a temperature converts: a
        // difference of 10 K is 10 C, but a temperature of 10 K is -263.15 C.
        return Quantity(1, program.resultUnits()).setMayBeTemperatureDifference(program.mayBeTemperatureDifference());
    } catch (const Error&) { // whoever asks for its values learns what is wrong with it
        return {};
    }
}

std::string getPreferredUnits(const std::string& text) {
    const EngineUnitSystemHandler& system = *EngineUnitSystemHandler::instance();
    const std::string own = system.getPreferredUnitsForVariable(text);
    return own.empty() ? system.inPreferredUnits(getSourceUnit(text)).getUnits() : own;
}

// The values must come in base units, as they are labelled so before the conversion. makeAbsolute
// works on them while they still are, so it has to stay ahead of convertTo.
static ChartValues inUserUnits(const std::string& variable, ChartNumbers values, bool isAbsolute) {
    ChartValues result{variable, UnitsConverter::instance().getBaseUnitsFromUnits(getSourceUnit(variable).getUnits()),
                       std::move(values)};
    if (isAbsolute)
        result.makeAbsolute();
    result.convertTo(getPreferredUnits(variable));
    return result;
}

std::optional<ChartValues> LocationPart::getValues(const std::string& name, const std::string& boundaryValues,
                                                   bool isAbsolute) const {
    // Coordinates are looked up in upper case, but the result gets back the name that was asked
    // for.
    const std::string known = name == "x" || name == "y" || name == "z" ? StringUtilities::toUpperCase(name) : name;
    const VarType type = Variable::getVarType(boundaryValues);
    const Variable* variable = geometry->getVariable(known);
    if (!variable || variable->resolve(type) == VarType::Current)
        return {};
    // A vector is charted by its lengths. They need a variable of their own, since source below is
    // only a reference.
    const FloatYOLVectorConcrete lengths =
        variable->isVector() ? getLengths(dynamic_cast<const VectorVariable&>(*variable).getTripletValues({type}))
                             : FloatYOLVectorConcrete();
    const FloatYOLVector& source =
        variable->isVector() ? lengths : dynamic_cast<const ScalarVariable&>(*variable).getFloatValues({type});
    // The caller pairs values with vertices by index, so a field of another size counts as not
    // available.
    if (source.size() != geometry->getVertices().size())
        return {};

    ChartNumbers values(source.size());
    // Each index writes only its own element, so the ranges can be copied side by side without a
    // lock.
    parallelFor(source.size(), 1 << 18, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            values[i] = source[i];
    });
    ChartValues result = inUserUnits(known, std::move(values), isAbsolute);
    result.name = name;
    return result;
}

std::optional<ChartValues> LocationPart::getValuesIn(VarLocation cells, const std::string& name,
                                                     bool isAbsolute) const {
    // Must live until the end, since both compile and evaluate work within it.
    const ExpressionScope scope(PointsOfGeometry::findHomeDomain(*geometry));
    PointsOfGeometry points(*geometry, cells);
    FieldValues values(points.size());
    try {
        const ExpressionProgram program =
            ExpressionEvaluator::compile({name}, "", PointsOfGeometry::findNamesOfDomains(*geometry, {name}));
        // evaluate reads from points, so all variables must be fetched before it. The first one
        // that can't be fetched ends the search, and the result is empty. Errors other than those
        // of expressions go on to the caller.
        if (!std::ranges::all_of(program.variables(), [&](const std::string& used) { return points.fetch(used); }))
            return {};
        ExpressionEvaluator::evaluate(program, points, values.data());
    } catch (const expressions::error&) { // the case lacks what it names
        return {};
    }
    return inUserUnits(name, {values.begin(), values.end()}, isAbsolute);
}

// LINE and PLANE count with whatever option they have, a POINT only with "XYZ" and a POLYLINE only
// with "From File".
static bool isAtGivenPlace(const ZAQObject& object) {
    static const std::map<std::string, std::string> optionOf = {{"POINT", "XYZ"}, {"POLYLINE", "From File"}};
    const std::string& type = object.getType();
    const auto option = optionOf.find(type);
    return type == "LINE" || type == "PLANE" ||
           (option != optionOf.end() && object.getValue("Option") == option->second);
}

// One entry for each vertex. Those for which nothing is found keep the default value of Matter, as
// do all of them when the object is not at a given place.
std::vector<Matter> LocationPart::getMatter() const {
    std::vector<Matter> matter(geometry->getVertices().size());
    if (!isAtGivenPlace(*object))
        return matter;
    const auto ofDomain = [](const std::string& path) {
        return PostGeometryVariableProvider::isSolid(path) ? Matter::Solid : Matter::Fluid;
    };
    const Interpolant* const places = geometry->getInterpolant();
    // Without an interpolant the part lies in one domain, which decides for all its vertices; if
    // the domain has no name, nothing is decided.
    if (!places) {
        if (!domain.empty())
            std::ranges::fill(matter, ofDomain(domain));
        return matter;
    }
    // Asks once for each domain instead of once for each vertex. The order is that of getDomains,
    // to which getDomainNumber refers; a negative number means no domain.
    std::vector<Matter> ofDomains;
    std::ranges::transform(places->getDomains(), std::back_inserter(ofDomains), ofDomain);
    for (size_t i = 0; i < matter.size(); ++i)
        if (const int number = places->getDomainNumber(i); number >= 0)
            matter[i] = ofDomains[size_t(number)];
    return matter;
}

// --- Parts

namespace {

std::vector<GeometricZAQObject*> findObjects(const std::string& nameOrPath, const std::string& kind) {
    std::vector<GeometricZAQObject*> objects;
    for (ZAQObject* object : findNamedInEachCase(nameOrPath, kind))
        if (auto* location = dynamic_cast<GeometricZAQObject*>(object))
            objects.push_back(location);
    // A group of domains is tried only when no object of that name is a location.
    return objects.empty() ? findDomainsOfGroup(nameOrPath) : objects;
}

// What lies across domains is in the case of the object's domains; with several cases it is kept by one of these.
bool isInCase(const GeometricZAQObject& object, const std::string& domain, const std::string& caseName) {
    const auto isOfCase = [&](const std::string& path) {
        // The slash keeps "Case 1" from matching the paths of "Case 10".
        return path.starts_with(OpenCases::getCasePath(caseName) + "/");
    };
    if (caseName.empty() || isOfCase(domain))
        return true;
    return domain.empty() && std::ranges::any_of(object.getAvailableDomainNameList(), isOfCase);
}

} // namespace

std::vector<LocationPart> getLocationParts(const std::string& locations, const std::string& caseName,
                                           const std::string& kind) {
    std::vector<LocationPart> parts;
    for (const std::string& name : StringUtilities::stringToVector(locations, ',')) {
        for (GeometricZAQObject* object : findObjects(name, kind)) {
            object->getGeometry(); // builds what is hidden
            // Parts of one object stay next to each other, on which getPiecesInOrder relies.
            // Domains of other cases and those without vertices are dropped.
            for (const std::string& domain : object->getDomainList()) {
                Geometry* geometry = isInCase(*object, domain, caseName) ? object->getGeometry(domain) : nullptr;
                if (geometry && geometry->getNumVertices() > 0)
                    parts.push_back({object, domain, geometry});
            }
        }
    }
    return parts;
}

bool existsAsLocation(const std::string& nameOrPath) {
    return !findObjects(nameOrPath, "geometry").empty();
}

// --- Pieces

namespace {

// Puts the pieces of one object end to end: first those that touch, then what is nearest to either end.
class PieceChain {
  public:
    using Pieces = std::deque<LocationPiece>;

    // Needs at least one piece, and all of them from the same object, since the first one decides
    // on object_.
    PieceChain(const std::vector<LocationPart>& parts, std::vector<LocationPiece> pieces)
        : parts_(parts), left_(std::move(pieces)), object_(*parts[left_.front().part].object) {
        for (const LocationPiece& piece : left_) {
            float length = 0;
            for (size_t i = 1; i < piece.vertices.size(); ++i)
                length += (at(piece, piece.vertices[i]) - at(piece, piece.vertices[i - 1])).length();
            // A ten-thousandth of the longest piece: with 2 m, ends up to 0.2 mm apart still
            // touch. If the pieces are single points it is 0, and only equal places touch.
            tolerance_ = std::max(tolerance_, 1e-4f * length);
        }
    }

    Pieces getInOrder() {
        const bool isBundle = left_.size() > 2000; // and too many for a search that takes their square
        // Comparing the first and last piece is enough, because addPieces adds them by rising
        // part.
        const bool isInOnePart = left_.front().part == left_.back().part;
        if (isBundle || (isInOnePart && (!isPolyline() || object_.getValue("Option") == "From File")))
            return {left_.begin(), left_.end()};
        // The default choice takes the first piece as it lies; its distance is not looked at
        // before a piece has been taken.
        Pieces chain = takeStrand({});
        while (!left_.empty()) {
            const Choice nearest = findNearest(chain);
            const Pieces strand = takeStrand(nearest);
            chain.insert(nearest.isBefore ? chain.begin() : chain.end(), strand.begin(), strand.end());
        }
        // Only now are the neighbours final, as strands may have been put in front. The first
        // piece has none before it.
        for (size_t i = 1; i < chain.size(); ++i)
            chain[i].followsBreak = isBrokenBetween(chain[i - 1], chain[i]);
        return chain;
    }

  private:
    // The order of the fields is the order of preference: the defaulted comparison looks at the
    // distance first, and among equals prefers a piece that is not turned, then one that goes to
    // the end, then the lower index.
    struct Choice {
        float distance = FLT_MAX;
        bool isTurned = false, isBefore = false;
        size_t index = 0;
        auto operator<=>(const Choice&) const = default;
    };

    bool isPolyline() const { return object_.getType() == "POLYLINE"; } // its pieces have no direction of their own
    Triplet at(const LocationPiece& piece, int vertex) const {
        return parts_[piece.part].geometry->getVertices()[size_t(vertex)];
    }
    Triplet startOf(const LocationPiece& piece) const { return at(piece, piece.vertices.front()); }
    Triplet endOf(const LocationPiece& piece) const { return at(piece, piece.vertices.back()); }

    Choice findNearest(const Pieces& chain) const {
        const Triplet head = startOf(chain.front()), tail = endOf(chain.back());
        Choice best;
        for (size_t i = 0; i < left_.size(); ++i) {
            const Triplet start = startOf(left_[i]), end = endOf(left_[i]);
            // To follow the chain a piece needs its start near the tail; to precede it, its end
            // near the head.
            best =
                std::min({best, {(start - tail).length(), false, false, i}, {(end - head).length(), false, true, i}});
            // A polyline's piece may also be turned, so its other end is tried at both places.
            if (isPolyline())
                best =
                    std::min({best, {(end - tail).length(), true, false, i}, {(start - head).length(), true, true, i}});
        }
        return best;
    }

    // That piece, with all that goes on from it without a gap.
    Pieces takeStrand(Choice choice) {
        Pieces strand;
        do {
            LocationPiece& piece = left_[choice.index];
            if (choice.isTurned)
                std::ranges::reverse(piece.vertices);
            strand.insert(choice.isBefore ? strand.begin() : strand.end(), std::move(piece));
            // Erasing ends the life of the reference and shifts the later indices, so the next
            // choice is searched afresh. With no pieces left its distance is FLT_MAX, which ends
            // the loop.
            left_.erase(left_.begin() + std::ptrdiff_t(choice.index));
            choice = findNearest(strand);
        } while (choice.distance <= tolerance_);
        return strand;
    }

    // Lines that are sampled in each domain, as those of turbomachinery, go on across the step to the next one.
    bool isBrokenBetween(const LocationPiece& before, const LocationPiece& after) const {
        if (isPolyline() || object_.getType() == "STREAMLINE")
            return (endOf(before) - startOf(after)).length() > tolerance_;
        // Pieces of a LINE are always apart. Other kinds break between two pieces of one part but
        // go on into the next part.
        return object_.getType() == "LINE" || before.part == after.part;
    }

    const std::vector<LocationPart>& parts_;
    std::vector<LocationPiece> left_;
    // Declared after left_, because members are initialised in this order and the constructor
    // reads the first piece from left_.
    const GeometricZAQObject& object_;
    float tolerance_ = 0;
};

void addPieces(const std::vector<LocationPart>& parts, size_t part, std::vector<LocationPiece>& pieces) {
    const Geometry& geometry = *parts[part].geometry;
    // With segments, each connected run becomes a piece. Without them, all vertices form one piece
    // in the order in which they are stored.
    if (!geometry.getLines().empty()) {
        for (std::vector<int>& run : SegmentWalk(geometry).getRuns())
            pieces.push_back({part, std::move(run)});
    } else if (parts[part].object->getType() != "LINE") { // else it only touches the domain
        pieces.push_back({part, std::vector<int>(geometry.getVertices().size())});
        std::iota(pieces.back().vertices.begin(), pieces.back().vertices.end(), 0);
    }
}

} // namespace

std::vector<LocationPiece> getPiecesInOrder(const std::vector<LocationPart>& parts) {
    std::vector<LocationPiece> all;
    // The inner loop moves part past all parts of one object, so each object gets a chain of its
    // own and the objects keep their order. Pieces hold indices into the whole list, not into the
    // object's share.
    for (size_t part = 0; part < parts.size();) {
        std::vector<LocationPiece> pieces;
        for (const GeometricZAQObject* object = parts[part].object; part < parts.size() && parts[part].object == object;
             ++part)
            addPieces(parts, part, pieces);
        if (!pieces.empty())
            std::ranges::move(PieceChain(parts, std::move(pieces)).getInOrder(), std::back_inserter(all));
    }
    return all;
}

} // namespace yol
