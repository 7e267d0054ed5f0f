#include "Corvane/src/charts/ChartLocations.h"

#include "Corvane/src/regions/PostObjectExpander.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/DerivedGeometry.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"

#include <deque>
#include <numeric>

namespace yol {

// --- Values

static std::string getBaseUnits(const std::string& text) {
    if (std::string units = EngineUnitSystemHandler::instance()->getBaseUnitsForVariable(text); !units.empty() || text.empty())
        return units;
    try {
        return UnitsConverter::instance().getBaseUnitName(ExpressionEvaluator::getDimensions(text, text));
    } catch (const Error&) { // whoever asks for its values learns what is wrong with it
        return "";
    }
}

std::string getPreferredUnits(const std::string& text) {
    const EngineUnitSystemHandler& system = *EngineUnitSystemHandler::instance();
    const std::string own = system.getPreferredUnitsForVariable(text), base = getBaseUnits(text);
    return !own.empty() || base.empty() ? own : system.getPreferredUnitsFromUnits(base);
}

std::optional<ChartValues> LocationPart::getValues(const std::string& name, const std::string& boundaryValues,
                                                   bool isAbsolute) const {
    const std::string known = name == "x" || name == "y" || name == "z" ? StringUtilities::toUpperCase(name) : name;
    const VarType type = boundaryValues == "Hybrid" ? VarType::Hybrid : VarType::Conservative;
    const Variable* variable = geometry->getVariable(known);
    if (!variable || variable->resolve(type) == VarType::Current)
        return {};
    const FloatYOLVectorConcrete lengths =
        variable->isVector() ? getLengths(dynamic_cast<const VectorVariable&>(*variable).getTripletValues({type}))
                             : FloatYOLVectorConcrete();
    const FloatYOLVector& source =
        variable->isVector() ? lengths : dynamic_cast<const ScalarVariable&>(*variable).getFloatValues({type});
    if (source.size() != geometry->getVertices().size())
        return {};

    ChartValues result{name, getBaseUnits(known), std::vector<float>(source.size())};
    for (size_t i = 0; i < source.size(); ++i)
        result.values[i] = source[i];
    if (isAbsolute)
        result.makeAbsolute();
    result.convertTo(getPreferredUnits(known));
    return result;
}

// --- Parts

namespace {

// Regions of one name may be in several cases. In each, and outside of them, the first of that name counts.
std::vector<GeometricZAQObject*> findObjects(const std::string& nameOrPath) {
    std::vector<GeometricZAQObject*> objects;
    std::set<std::string> parents;
    for (ZAQObject* object : getObjectsByNameOrPath(nameOrPath)) {
        auto* location = dynamic_cast<GeometricZAQObject*>(object);
        if (location && location->getParentPath().empty())
            return {location};
        if (location && parents.insert(location->getParentPath()).second)
            objects.push_back(location);
        if (object->getType() == "DOMAIN GROUP") {
            for (const std::string& member : StringUtilities::stringToVector(object->getValue("Member List"), ','))
                std::ranges::copy(findObjects(member), std::back_inserter(objects));
        }
    }
    return objects;
}

std::shared_ptr<Geometry> borrowed(Geometry* geometry) {
    return {geometry, [](Geometry*) {}};
}

// Sampled points take their values from the first domain that holds them, of whichever case. These take them from the
// given domains.
std::shared_ptr<Geometry> sampleAgain(const Geometry& sampled, const Names& domains) {
    std::unique_ptr<Interpolant> places = DomainGeometryBase::makeExternalInterpolant(sampled.getVertices(), domains, false, true);
    if (!places)
        return nullptr;
    auto copy = std::make_shared<Geometry>(sampled);
    copy->setDomain(places->getDomains().front()); // expressions are those of its case
    copy->setInterpolant(std::move(places));
    for (const Variable* own : getOwnVariables(sampled))
        copy->addVariable(own->clone());
    return copy;
}

std::shared_ptr<Geometry> findInCase(GeometricZAQObject& object, Geometry& geometry, const std::string& domain,
                                     const std::string& caseName) {
    const auto isInCase = [&](const std::string& path) { return path.starts_with(OpenCases::getCasePath(caseName) + "/"); };
    if (caseName.empty() || isInCase(domain))
        return borrowed(&geometry);
    if (!domain.empty())
        return nullptr;
    Names domains = SupplementaryGeometryUtilities::getAllAvailableDomainGeometryPaths(object.getAvailableDomainNameList(), false);
    if (std::erase_if(domains, std::not_fn(isInCase)) == 0)
        return borrowed(&geometry);
    return domains.empty() ? nullptr : sampleAgain(geometry, domains);
}

} // namespace

std::vector<LocationPart> getLocationParts(const std::string& locations, const std::string& caseName) {
    std::vector<LocationPart> parts;
    for (const std::string& name : StringUtilities::stringToVector(locations, ',')) {
        for (GeometricZAQObject* object : findObjects(name)) {
            object->getGeometry(); // builds what is hidden
            const Names domains = object->getType() == "DOMAIN"
                                      ? SupplementaryGeometryUtilities::getAllDomainGeometryPaths(object->getPath(), false)
                                      : object->getDomainList();
            for (const std::string& domain : domains) {
                Geometry* geometry = object->getGeometry(domain);
                if (!geometry || geometry->getNumVertices() == 0)
                    continue;
                if (std::shared_ptr<Geometry> ofCase = findInCase(*object, *geometry, domain, caseName))
                    parts.push_back({object, domain, std::move(ofCase)});
            }
        }
    }
    return parts;
}

bool existsAsLocation(const std::string& nameOrPath) {
    return !findObjects(nameOrPath).empty();
}

// --- Pieces

namespace {

// Joins segments, in whichever order and direction they are listed, into runs of vertices.
class SegmentWalk {
  public:
    explicit SegmentWalk(const Geometry& geometry)
        : ends_(geometry.getLines()), segmentsAt_(geometry.getVertices().size()), isUsed_(ends_.size() / 2) {
        for (size_t end = 0; end < 2 * isUsed_.size(); ++end)
            segmentsAt_[size_t(ends_[end])].push_back(end / 2);
    }

    std::vector<std::vector<int>> getRuns() {
        std::vector<std::vector<int>> runs;
        for (size_t segment = 0; segment < isUsed_.size(); ++segment) {
            if (isUsed_[segment])
                continue;
            isUsed_[segment] = true;
            const std::vector<int> ahead = walkFrom(ends_[2 * segment + 1]), behind = walkFrom(ends_[2 * segment]);
            std::vector<int>& run = runs.emplace_back(behind.rbegin(), behind.rend());
            run.insert(run.end(), ahead.begin(), ahead.end());
        }
        return runs;
    }

  private:
    // Up to an end or a fork.
    std::vector<int> walkFrom(int vertex) {
        std::vector<int> vertices{vertex};
        while (segmentsAt_[size_t(vertex)].size() == 2) {
            const std::vector<size_t>& pair = segmentsAt_[size_t(vertex)];
            const size_t next = isUsed_[pair[0]] ? pair[1] : pair[0];
            if (isUsed_[next])
                break;
            isUsed_[next] = true;
            vertex = ends_[2 * next] == vertex ? ends_[2 * next + 1] : ends_[2 * next];
            vertices.push_back(vertex);
        }
        return vertices;
    }

    const IntYOLVector& ends_;
    std::vector<std::vector<size_t>> segmentsAt_;
    std::vector<bool> isUsed_;
};

// Puts the pieces of one object end to end, always the nearest one next.
class PieceChain {
  public:
    PieceChain(const std::vector<LocationPart>& parts, std::vector<LocationPiece> pieces)
        : parts_(parts), left_(std::move(pieces)), type_(parts[left_.front().part].object->getType()) {
        for (const LocationPiece& piece : left_) {
            for (size_t i = 1; i < piece.vertices.size(); ++i)
                tolerance_ += 1e-5f * (at(piece, piece.vertices[i]) - at(piece, piece.vertices[i - 1])).length();
        }
    }

    std::deque<LocationPiece> getInOrder() {
        std::deque<LocationPiece> chain;
        // The search is quadratic, and so many pieces are no line but a bundle of them.
        const bool keepsOrder = parts_[left_.front().part].object->getValue("Option") == "From File" || left_.size() > 2000 ||
                                (type_ != "POLYLINE" && left_.front().part == left_.back().part);
        if (keepsOrder)
            return {left_.begin(), left_.end()};
        chain.push_back(take(0));
        while (!left_.empty())
            attachNearest(chain);
        for (size_t i = 1; i < chain.size(); ++i)
            chain[i].followsBreak = isBrokenBetween(chain[i - 1], chain[i]);
        return chain;
    }

  private:
    Triplet at(const LocationPiece& piece, int vertex) const { return parts_[piece.part].geometry->getVertices()[size_t(vertex)]; }
    Triplet startOf(const LocationPiece& piece) const { return at(piece, piece.vertices.front()); }
    Triplet endOf(const LocationPiece& piece) const { return at(piece, piece.vertices.back()); }

    LocationPiece take(size_t index) {
        LocationPiece piece = std::move(left_[index]);
        left_.erase(left_.begin() + std::ptrdiff_t(index));
        return piece;
    }

    // The pieces of a polyline have no direction of their own.
    void attachNearest(std::deque<LocationPiece>& chain) {
        struct Choice {
            float distance;
            bool isTurned, isBefore;
            size_t index;
            auto operator<=>(const Choice&) const = default;
        } best{FLT_MAX, false, false, 0};
        for (size_t i = 0; i < left_.size(); ++i) {
            const Triplet start = startOf(left_[i]), end = endOf(left_[i]);
            const Triplet head = startOf(chain.front()), tail = endOf(chain.back());
            best = std::min({best, {(start - tail).length(), false, false, i}, {(end - head).length(), false, true, i}});
            if (type_ == "POLYLINE")
                best = std::min({best, {(end - tail).length(), true, false, i}, {(start - head).length(), true, true, i}});
        }
        LocationPiece piece = take(best.index);
        if (best.isTurned)
            std::ranges::reverse(piece.vertices);
        chain.insert(best.isBefore ? chain.begin() : chain.end(), std::move(piece));
    }

    // Lines that are sampled in each domain, as those of turbomachinery, go on across the step to the next one.
    bool isBrokenBetween(const LocationPiece& before, const LocationPiece& after) const {
        if (type_ == "POLYLINE" || type_ == "STREAMLINE")
            return (endOf(before) - startOf(after)).length() > tolerance_;
        return type_ == "LINE" || before.part == after.part;
    }

    const std::vector<LocationPart>& parts_;
    std::vector<LocationPiece> left_;
    std::string type_;
    float tolerance_ = 0;
};

void addPieces(const std::vector<LocationPart>& parts, size_t part, std::vector<LocationPiece>& pieces) {
    const Geometry& geometry = *parts[part].geometry;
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
    for (size_t part = 0; part < parts.size();) {
        std::vector<LocationPiece> pieces;
        for (const GeometricZAQObject* object = parts[part].object; part < parts.size() && parts[part].object == object; ++part)
            addPieces(parts, part, pieces);
        if (!pieces.empty())
            std::ranges::move(PieceChain(parts, std::move(pieces)).getInOrder(), std::back_inserter(all));
    }
    return all;
}

} // namespace yol
