/*
 * Supplies values for particle tracks that came with the results. A request goes through
 * getVariable(), which looks at stored variables first, then at those of the particles in the
 * results file, and leaves the rest to the base class. What is read covers all nodes of a domain,
 * so collectValues() picks the drawn ones and adjusts the cut ends of tracks. The lines, track
 * list, node ranges and end weights must be filled in before a variable is asked for, since the
 * values are laid out by them.
 */
#include "Corvane/src/regions/ResGeometry.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/Geometry/GeometryAPI.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

// "ZN2" is domain 2 in the lists of particle data; -1 for a name without a number.
int getDomainNumber(const TROVDIImp& results, const std::string& domain) {
    // Whitespace goes first, so "ZN 2" gives 2 as well. The first two characters are skipped
    // without a look at them, and a name of two characters or less gives -1.
    const std::string name = StringUtilities::removeWhitespace(results.getDomainSolverName(domain));
    int number = -1;
    return name.size() > 2 && StringUtilities::toNumber(name.substr(2), number) ? number : -1;
}

// Some variables belong to the tracks of one object, or of one material.
void checkRelation(const ZAQObject& variable, const std::string& path) {
    // A variable without related objects fits all tracks, and one that lists this path fits too.
    const std::string related = variable.getValue("Related Object");
    if (related.empty() || StringUtilities::isInList(related, path))
        return;
    const ZAQObject* tracks = ObjectDB::instance()->getObjectByPath(path);
    // The second way to fit is by material: for a variable "Water.Diameter" the tracks must have
    // "Water" as their "Track Material". If no object has this path, the variable is refused as
    // well.
    if (!tracks || tracks->getValue("Track Material") != StringUtilities::splitString(variable.getName(), '.').first)
        throw data::error(
            "ResGeometry", "getVariable",
            UserMsg("Cannot get variable '%1' for unrelated object '%2'.").arg(variable.getName()).arg(path));
}

} // namespace

void ResGeometry::registerType() {
    GeometryAPI::instance()->registerGeometry("ResGeometry", std::make_unique<ResGeometry>());
}

std::unique_ptr<Geometry> ResGeometry::newGeometry() const {
    return std::make_unique<ResGeometry>();
}

bool ResGeometry::buildInterpolants() {
    std::unique_ptr<ExternalInterpolant> interpolant =
        DomainGeometryBase::makeExternalInterpolant(getVertices(), {getDomain()}, false, true);
    if (!interpolant)
        return false;
    setInterpolant(std::move(interpolant));
    return true;
}

// The order matters: a stored variable spares the file, expressions go straight to the base class,
// and the particles' own values come before those of the flow around them.
Variable* ResGeometry::getVariable(const std::string& name, bool isExpression, VarLocation) {
    if (Variable* stored = findVariable(name))
        return stored;
    if (isExpression)
        return Geometry::getVariable(name, true);
    if (const GenericZAQObject* object = DataStorage::instance()->getVariableObject(name)) {
        // Throws for a variable of other tracks before anything is read, so it can't fall through
        // to the values of the flow.
        checkRelation(*object, getName());
        const std::string vector = object->getValue("Variable");
        // The component is cut from the vector only if the particles have that vector. "Component
        // Index" counts from 1 and the call from 0, so "3" becomes 2. Otherwise the name itself is
        // tried below, and then the base class.
        if (object->getValue("Recipe") == "Vector Component" && readVariable(vector))
            return makeComponentVariable(vector, name, std::atoi(object->getValue("Component Index").c_str()) - 1,
                                         VarLocation::Vertex);
    }
    Variable* own = readVariable(name);
    return own ? own : Geometry::getVariable(name);
}

// Null means that the particles don't have this variable, and the caller looks elsewhere. A
// variable that is listed but can't be read throws instead, so that flow values don't take its
// place.
Variable* ResGeometry::readVariable(const std::string& name) {
    if (Variable* stored = findVariable(name))
        return stored;
    TROVDIImp* results = OpenCases::getDI(getDomain(), "");
    const int number = results ? getDomainNumber(*results, getDomain()) : -1;
    if (number < 0)
        return nullptr;
    for (const auto& [path, tracks] : results->getParticleTrackInfoMap()) {
        // With single numbering there is one list for all domains, at place 0. Otherwise the
        // number from the solver name is the place, and track sets with shorter lists are passed
        // over.
        const size_t domain = tracks.singleNumbering ? 0 : static_cast<size_t>(number);
        if (domain >= tracks.variables.size())
            continue;
        for (const trovdi::DIVariableInfo& variable : tracks.variables[domain]) {
            if (variable.name != name)
                continue;
            std::vector<float> ofNodes;
            if (const int code =
                    results->readParticleTrackVariable(getDomain(), variable.solverName, variable.type, ofNodes);
                code != 0)
                throw data::error("ResGeometry", "getVariable",
                                  UserMsg("Cannot read '%1' of the particle tracks:\n%2")
                                      .arg(name)
                                      .arg(OpenCases::getErrorText(*results, code)));
            std::vector<float> values = collectValues(tracks, domain, variable, ofNodes);
            // The type doubles as the number of components: 1 is stored as single numbers,
            // anything else as triplets.
            if (variable.type == 1)
                return makeSystemVariable(name, FloatYOLVectorConcrete(std::move(values)), VarLocation::Vertex,
                                          VarType::Local);
            TripletYOLVector vectors;
            vectors.redefine(std::move(values));
            return makeSystemVariable(name, std::move(vectors), VarLocation::Vertex, VarType::Local);
        }
    }
    return nullptr;
}

// Goes through the drawn tracks and their nodes in order and appends the components of a node side
// by side. The result has to line up with the vertices of the lines, so a change of this order
// would move values to wrong points.
std::vector<float> ResGeometry::collectValues(const trovdi::DIParticleTrackInfo& tracks, size_t domain,
                                              const trovdi::DIVariableInfo& variable,
                                              const std::vector<float>& ofNodes) const {
    const int components = variable.type;
    const bool isTravelTime = variable.name.ends_with("Particle Traveling Time");
    std::vector<float> values;
    const auto read = [&](int node, int component) { // nodes count from 1
        // Place 0 of the list is not used. Component 1 of node 2 in a vector is at 3 * (2 - 1) + 1
        // + 1 = 5. Node numbers below 1 and places past the end give an undefined value.
        const size_t place =
            static_cast<size_t>(components) * (static_cast<size_t>(node) - 1) + 1 + static_cast<size_t>(component);
        return node > 0 && place < ofNodes.size() ? ofNodes[place] : UNDEFINED;
    };
    // A share of 0.25 between 10 and 20 gives 0.75 * 10 + 0.25 * 20 = 12.5. If one of the two is
    // undefined, so is the result.
    const auto mix = [](float from, float to, float share) {
        return isDefined(from) && isDefined(to) ? (1 - share) * from + share * to : UNDEFINED;
    };
    for (const int track : getTrackList()) {
        const auto t = static_cast<size_t>(track);
        if (domain >= tracks.nodes.size() || t >= tracks.nodes[domain].size() || t >= getTopologyRanges().size())
            continue;
        const std::vector<int>& nodes = tracks.nodes[domain][t];
        const auto [first, last] = getTopologyRanges()[t];
        const PTEndWeightsType ends = t < getEndWeights().size() ? getEndWeights()[t] : PTEndWeightsType();
        for (size_t i = 0; i < nodes.size(); ++i) {
            const int node = nodes[i];
            // Both ends of the range belong to the drawn part of the track.
            if (node < first || node > last)
                continue;
            for (int c = 0; c < components; ++c) {
                float value = read(node, c);
                // A track may begin or end between two nodes. The start is moved from its node
                // towards the next by the start weight; the end is reached from the node before,
                // so an end weight of 1 is the end node itself. Without a neighbour the value of
                // the node stays.
                if (node == ends.startNode && i + 1 < nodes.size())
                    value = mix(value, read(nodes[i + 1], c), ends.startWeight);
                if (node == ends.endNode && i > 0)
                    value = mix(read(nodes[i - 1], c), value, ends.endWeight);
                // Travel times are shifted by the offset of their track. Undefined values are left
                // out, because a subtraction would make them look like real ones.
                if (isTravelTime && isDefined(value) && t < tracks.travelTimeOffsets.size())
                    value -= tracks.travelTimeOffsets[t];
                values.push_back(value);
            }
        }
    }
    return values;
}

} // namespace yol
