// Where the variables of a geometry come from.

#include "Geometry.h"
#include "GeometryAPI.h"
#include "GeometryCache.h"
#include "LineNormals.h"
#include "PointsOfGeometry.h"
#include "ValueOwners.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/Expressions/Scanner.h"
#include "yol/Geometry/ElementInterpolant.h"
#include "yol/Geometry/EveryTimestep.h"
#include "yol/Geometry/TurnedVectors.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {
namespace {

// A word that nobody knows also passes for an expression. It must not be looked up as a variable again.
bool isNothingButItself(const std::string& name, const ExpressionProgram& program) {
    // Just the list of variables is compared, so an expression X with the text "X * 2" counts as
    // well.
    const std::vector<std::string> variables = program.variables();
    return variables.size() == 1 && variables[0] == name;
}

// Results define expressions of their own, which other cases lack.
bool isKnownElsewhere(const std::vector<std::string>& texts, const std::string& name) {
    const ExpressionScope anyDomain("");
    const ExpressionCases allCases("");
    try {
        // What matters is whether this throws; the program itself is dropped. Exceptions of other
        // kinds pass through to the caller.
        ExpressionEvaluator::compile(texts, name);
        return true;
    } catch (const expressions::error&) {
        return false;
    }
}

// "phase-1.Velocity" is one where the results have such a phase.
bool isSingleWord(const std::string& text) {
    // Text with none of these characters needs no scan. The minus in "phase-1.Velocity" leads to
    // the scanner, which decides whether the whole reads as one name.
    if (text.find_first_of("+-*/()^[]@!|&<>=,") == std::string::npos)
        return true;
    const std::vector<expressions::Token> tokens = expressions::scan(text);
    return tokens.size() == 2 && tokens[0].kind == expressions::Token::name;
}

// Vectors that were read in the masters of moved copies.
void turnWithDomains(const std::string& name, VectorVariable& vectors, const Interpolant& interpolant,
                     const std::vector<const GeomTransformer*>& turns) {
    turnVectors(name, vectors, [&](TripletYOLVector& list) {
        // A single domain turns the whole list at once. Otherwise the domain number of each point
        // picks its entry in turns, so turns must follow the order of the interpolant's domains. A
        // null entry or a negative number leaves the vector as it is.
        if (turns.size() == 1 && turns[0])
            return turns[0]->transformDirections(list);
        parallelFor(list.size(), 1 << 14, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (const int domain = interpolant.getDomainNumber(i); domain >= 0)
                    if (const GeomTransformer* turn = turns[static_cast<size_t>(domain)])
                        list[i] = turn->transformDirection(list[i]);
        });
    });
}

std::vector<size_t> findGaps(const Variable& variable, VarLocation location) {
    std::vector<size_t> gaps;
    const auto find = [&](const auto& values, auto isMissing) {
        for (size_t i = 0; i < values.size(); ++i)
            if (isMissing(values[i]))
                gaps.push_back(i);
    };
    if (const auto* vector = dynamic_cast<const VectorVariable*>(&variable))
        find(vector->getTripletValues({VarType::Current, location}), [](const Triplet& v) { return v.isUndefined(); });
    else
        find(static_cast<const ScalarVariable&>(variable).getFloatValues({VarType::Current, location}),
             [](float v) { return !isDefined(v); });
    return gaps;
}

// Fills the given points in each type of values that the target holds there. The points must be
// valid positions in the target; where the source is shorter, the target keeps what it has.
// Between a scalar and a vector nothing is copied.
void copyPoints(const Variable& from, Variable& to, const std::vector<size_t>& points, VarLocation location) {
    if (from.isVector() != to.isVector())
        return;
    for (const VarType type : to.getAllTypes(location)) {
        // Where the source resolves the type to its current values, those are read in its place.
        const Variable::Description source{from.resolve(type) == VarType::Current ? VarType::Current : type, location};
        const auto copy = [&](const auto& values, auto& target) {
            for (const size_t i : points)
                if (i < values.size())
                    target[i] = values[i];
        };
        if (auto* vector = dynamic_cast<VectorVariable*>(&to))
            copy(static_cast<const VectorVariable&>(from).getTripletValues(source),
                 vector->editTripletValues({type, location}));
        else
            copy(static_cast<const ScalarVariable&>(from).getFloatValues(source),
                 static_cast<ScalarVariable&>(to).editFloatValues({type, location}));
    }
}

TripletYOLVector shared(const TripletYOLVector& list) {
    TripletYOLVector same;
    same.share(list, 0, list.size());
    return same;
}

} // namespace

// Returns stored values if they are still good and makes them otherwise. The result may belong to
// this geometry, to its master or to a domain, so callers must not delete it. Null means that the
// variable does not exist here.
Variable* Geometry::getVariable(const std::string& name, bool isExpression, VarLocation location) {
    if (location == VarLocation::Own)
        location = VarLocation::Vertex;
    if (s_geometryInfo)
        s_geometryInfo->valuesRead(name);
    if (Variable* stored = findUnchanged(name, location))
        return stored;
    // Making a variable may ask for others through this same method. If A is made from B and B
    // from A, the second request for A at the same location ends here with null instead of
    // recursing forever.
    const auto [place, isNew] = beingMade_.insert({name, location});
    if (!isNew)
        return nullptr; // it asks for itself
    // Takes the name out again on each way out, also when an expression throws; otherwise the
    // variable would count as being made from then on and never be found. It holds a copy of the
    // key, because erase destroys the entry.
    struct End {
        decltype(beingMade_)& names;
        const std::pair<std::string, VarLocation> name;
        ~End() { names.erase(name); }
    } end{beingMade_, *place};
    const auto making = s_geometryInfo ? s_geometryInfo->beginMaking(name) : nullptr;
    Variable* const made = makeVariable(name, isExpression, location);
    // An origin is noted only for what is stored here under this key. A scalar handed on from the
    // master is not, and its own geometry looks after it.
    if (auto origin = making ? making->finish() : nullptr; origin && hasVariable(name, location))
        origins_[{name, location}] = std::move(origin);
    return made;
}

// Values whose origin has changed go; others stay until somebody deletes them.
Variable* Geometry::findUnchanged(const std::string& name, VarLocation location) {
    // The variable goes first, since its key is read from the entry of origins_ that is erased
    // next. Pointers handed out earlier to this variable end here. Without an entry in origins_
    // the stored values are taken as they are.
    if (const auto origin = origins_.find({name, location});
        origin != origins_.end() && !origin->second->isUnchanged()) {
        variables_.erase(origin->first);
        origins_.erase(origin);
    }
    return findVariable(name, location);
}

// The first source that has the variable wins, so the order matters. Coordinates, normals and
// areas come before the master, because a moved copy has its own points. A moved copy that is no
// domain then relies on its master alone and does not go on to expressions.
Variable* Geometry::makeVariable(const std::string& name, bool isExpression, VarLocation location) {
    if (!isExpression) {
        // The engine knows what touches the surface.
        if (name == "Normal" && location == VarLocation::Vertex && s_geometryInfo && getNumFaces() > 0 &&
            s_geometryInfo->calculateVariableOnGeometry(name, this, location))
            return findVariable(name, location);
        if (std::unique_ptr<Variable> own = makeFundamentalVariable(name, location)) {
            own->setName(name);
            return addVariable(std::move(own), location);
        }
        if (isDependentSupplementaryGeom() && !isDomain())
            return moveMasterVariable(name, location);
        if (Variable* own = owners_ && location == VarLocation::Vertex ? takeFromOwners(name) : nullptr)
            return own;
        if (Variable* common = makeCommonVariable(name, location))
            return common;
    }
    return evaluateExpression(name, location);
}

// From the points themselves, from what flows through them, or from the domains around.
Variable* Geometry::makeCommonVariable(const std::string& name, VarLocation location) {
    // The engine stores its result in this geometry, so it is looked up afterwards; if nothing is
    // there, the next source is asked.
    if (s_geometryInfo && !isDomain() && s_geometryInfo->calculateVariableOnGeometry(name, this, location))
        if (Variable* calculated = findVariable(name, location))
            return calculated;
    if (GeometryVariableProviderIF* provider = GeometryAPI::instance()->getVariableProvider())
        if (Variable* provided = provider->getVariable(this, name, location))
            return provided;
    return interpolateVariable(name, location);
}

VectorVariable* Geometry::getVectorVariable(const std::string& name, bool isExpression, VarLocation location) {
    return dynamic_cast<VectorVariable*>(getVariable(name, isExpression, location));
}

// ------------------------------------------------------------------------------------------------- Stored variables

Variable* Geometry::findVariable(const std::string& name, VarLocation location) const {
    const auto found = variables_.find({name, location});
    return found == variables_.end() ? nullptr : found->second.get();
}

bool Geometry::hasVariable(const std::string& name, VarLocation location) const {
    return findVariable(name, location) != nullptr;
}

std::vector<const Variable*> Geometry::getStoredVariables(VarType type) const {
    std::vector<const Variable*> found;
    for (const auto& [key, variable] : variables_)
        if (key.second == VarLocation::Vertex && variable->getGlobalType() == type)
            found.push_back(variable.get());
    return found;
}

// Takes ownership and files the variable under its name, so the name must be set before. A
// variable already there is destroyed, and pointers to it with it. Own becomes the variable's own
// location, or the vertices if that is Own as well.
Variable* Geometry::addVariable(std::unique_ptr<Variable> variable, VarLocation location) {
    if (!variable)
        return nullptr;
    if (location == VarLocation::Own)
        location = variable->getLocation() == VarLocation::Own ? VarLocation::Vertex : variable->getLocation();
    if (variable->getDomain().empty())
        variable->setDomain(domain_);
    std::unique_ptr<Variable>& place = variables_[{variable->getName(), location}];
    place = std::move(variable);
    return place.get();
}

// Values for every timestep stay here, too, as the faces under a line do: a load deletes the object "Normal".
void Geometry::deleteVariable(const std::string& name) {
    std::erase_if(variables_, [&](const auto& entry) {
        return entry.first.first == name && entry.second->getTimestep() != everyTimestep;
    });
    // The origin goes even where the values for every timestep stay. findUnchanged then has
    // nothing to compare and keeps returning them.
    std::erase_if(origins_, [&](const auto& entry) { return entry.first.first == name; });
}

void Geometry::deleteAllVariables() {
    std::erase_if(variables_, [](const auto& entry) { return entry.second->getTimestep() != everyTimestep; });
    origins_.clear();
}

Variable* Geometry::makeSystemVariable(const std::string& name, FloatYOLVectorConcrete values, VarLocation location,
                                       VarType type) {
    auto variable = std::make_unique<ScalarVariable>(std::move(values), type, location);
    variable->setName(name);
    return addVariable(std::move(variable), location);
}

Variable* Geometry::makeSystemVariable(const std::string& name, TripletYOLVector values, VarLocation location,
                                       VarType type) {
    auto variable = std::make_unique<VectorVariable>(std::move(values), type, location);
    variable->setName(name);
    return addVariable(std::move(variable), location);
}

// Makes the whole vector first if need be, which is then stored, too. Null when there is no such
// vector or the name belongs to a scalar.
ScalarVariable* Geometry::makeComponentVariable(const std::string& vector, const std::string& name, int component,
                                                VarLocation location) {
    const VectorVariable* whole = getVectorVariable(vector, false, location);
    if (!whole)
        return nullptr;
    auto part = std::make_unique<ScalarVariable>(*whole, component);
    part->setName(name);
    return static_cast<ScalarVariable*>(addVariable(std::move(part), location));
}

// ------------------------------------------------------------------------------------------- The geometry's own ones

const TripletYOLVector& Geometry::getPoints(VarLocation location) const {
    return location == VarLocation::Face      ? getFaceCenters()
           : location == VarLocation::Element ? getElementCenters()
                                              : vertices_;
}

std::unique_ptr<Variable> Geometry::makeFundamentalVariable(const std::string& name, VarLocation location) {
    const auto scalar = [&](const FloatYOLVector& values) {
        return std::make_unique<ScalarVariable>(FloatYOLVectorConcrete(values), VarType::System, location);
    };
    const auto vector = [&](const TripletYOLVector& values) {
        return std::make_unique<VectorVariable>(shared(values), VarType::System, location);
    };
    const auto component = [&](const TripletYOLVector& values, char axis) -> std::unique_ptr<Variable> {
        if (location == VarLocation::Vertex)
            return std::make_unique<ScalarVariable>(values, axis - 'X');
        return std::make_unique<ScalarVariable>(*vector(values), axis - 'X');
    };
    const auto isAxis = [](char c) { return c >= 'X' && c <= 'Z'; };
    const bool atFaces = location == VarLocation::Face, atElements = location == VarLocation::Element;

    // A domain has coordinates of its own making at its elements only; elsewhere null sends
    // makeVariable on to the next source. The letter gives the component: 'Y' - 'X' is 1.
    if (name.size() == 1 && isAxis(name[0]))
        return isDomain() && !atElements ? nullptr : component(getPoints(location), name[0]);
    if (name == "Normal" && !atElements && getNumFaces() == 0 && !lines_.empty())
        return std::make_unique<VectorVariable>(getNormalsAtVertices(*this), VarType::System, location);
    if (name == "Normal" && !atElements)
        return vector(atFaces ? getFaceNormals() : getVertexNormals());
    // At the vertices this goes through getVectorVariable, so that the components agree with the
    // stored "Normal", also where the engine calculated it. "Normal Z" has its axis at position 7.
    if (name.size() == 8 && name.starts_with("Normal ") && isAxis(name[7]) && !atElements)
        return component(atFaces ? getFaceNormals() : getVectorVariable("Normal")->getTripletValues(), name[7]);
    if (name == "Area" && !atElements)
        return scalar(atFaces ? getFaceAreas() : getVertexAreas());
    if (name == "Length" && location == VarLocation::Vertex)
        return scalar(getVertexLengths());
    if (name == "Volume" && !atFaces)
        return scalar(atElements ? getElementVolumes() : getVertexVolumes());
    if (name == "Element Volume Inverse" && atElements) {
        // Inverts a copy, so that the volumes of the geometry stay as they are. A volume of 4
        // becomes 0.25, and 0 becomes undefined instead of infinite.
        FloatYOLVectorConcrete inverse(getElementVolumes());
        for (float& volume : inverse)
            volume = volume == 0 ? UNDEFINED : 1 / volume;
        return std::make_unique<ScalarVariable>(std::move(inverse), VarType::System, location);
    }
    return nullptr;
}

// ------------------------------------------------------------------------------------------- From masters and domains

// A moved copy shares scalars with its master; vectors are turned with it.
Variable* Geometry::moveMasterVariable(const std::string& name, VarLocation location) {
    Variable* source = master_->getVariable(name, false, location);
    if (!source)
        return nullptr;
    const auto turn = [&](TripletYOLVector& list) { transformer_.transformDirections(list); };
    if (const auto* scalar = dynamic_cast<const ScalarVariable*>(source)) {
        // A component changes when its vector turns: if a quarter turn takes (1, 0, 0) to (0, 1,
        // 0), the X component goes from 1 to 0. So it is taken from the turned vector and not from
        // the master's scalar.
        if (scalar->isComponent() && !scalar->getVectorName().empty())
            return makeComponentVariable(scalar->getVectorName(), name, scalar->getComponent(), location);
        warnOfUnturned(name, turn);
        return source;
    }
    // Turning works in place, so it needs a copy; the master's own vectors must stay unturned.
    std::unique_ptr<Variable> copy = source->clone();
    turnVectors(name, static_cast<VectorVariable&>(*copy), turn);
    copy->setName(name);
    return addVariable(std::move(copy), location);
}

Variable* Geometry::takeFromOwners(const std::string& name) {
    ValueOwners::Found found = owners_->getVariable(name);
    if (!found.variable)
        return nullptr;
    // Points for which the owners have no value get it from the usual sources. makeCommonVariable
    // may store its result under this same key, so the values must be copied before addVariable
    // below replaces it.
    if (!found.otherPoints.empty())
        if (const Variable* common = makeCommonVariable(name, VarLocation::Vertex))
            copyPoints(*common, *found.variable, found.otherPoints, VarLocation::Vertex);
    found.variable->setName(name);
    return addVariable(std::move(found.variable), VarLocation::Vertex);
}

Variable* Geometry::interpolateVariable(const std::string& name, VarLocation location) {
    if (!s_geometryInfo)
        return nullptr;
    // A domain gets its own values from the engine. They are returned without being stored here.
    if (isDomain()) {
        std::vector<Variable*> found;
        s_geometryInfo->getDomainVariables(name, {name_}, found);
        const auto* scalar = found.empty() ? nullptr : dynamic_cast<const ScalarVariable*>(found[0]);
        if (isDependentSupplementaryGeom() && scalar && !scalar->isComponent())
            warnOfUnturned(name, [&](TripletYOLVector& list) { transformer_.transformDirections(list); });
        return found.empty() ? nullptr : found[0];
    }

    std::vector<Interpolant*> ways = location == VarLocation::Face ? getFaceInterpolants() : getInterpolants();
    if (Interpolant* toElements = location == VarLocation::Element ? getInterpolant(ElementInterpolant::name) : nullptr)
        ways = {toElements};
    std::unique_ptr<Variable> values;
    for (const Interpolant* interpolant : ways) {
        // The first interpolant that finds the variable gives all values. Later ones fill just the
        // points still undefined, and the loop ends when there are none left.
        const std::vector<size_t> gaps = values ? findGaps(*values, location) : std::vector<size_t>();
        if (values && gaps.empty())
            break;
        std::vector<std::string> domains = interpolant->getDomains();
        const std::vector<const GeomTransformer*> turns = s_geometryInfo->followMasters(name, domains);
        std::vector<Variable*> found;
        s_geometryInfo->getDomainVariables(name, domains, found);
        const auto first = std::ranges::find_if(found, [](const Variable* v) { return v != nullptr; });
        if (first == found.end())
            continue;
        const auto* scalar = dynamic_cast<const ScalarVariable*>(*first);
        // The vector is interpolated and turned as a whole and then split, so that its components
        // fit together. If that vector cannot be made, the scalar is interpolated by itself.
        if (!values && scalar && scalar->isComponent() && !scalar->getVectorName().empty())
            if (Variable* part =
                    makeComponentVariable(scalar->getVectorName(), name, scalar->getComponent(), location)) {
                if (part->getAllTypes(location).contains(scalar->getGlobalType()))
                    part->setGlobalType(scalar->getGlobalType());
                return part;
            }
        std::unique_ptr<Variable> next = interpolant->interpolate({found.begin(), found.end()});
        // Each interpolant has its own domains and turns, so its vectors must be turned before
        // they are merged with those of the others.
        if (auto* vector = dynamic_cast<VectorVariable*>(next.get()); vector && !turns.empty())
            turnWithDomains(name, *vector, *interpolant, turns);
        if (values)
            copyPoints(*next, *values, gaps, location);
        else
            values = std::move(next);
    }
    if (!values)
        return nullptr;
    values->setName(name);
    return addVariable(std::move(values), location);
}

// ------------------------------------------------------------------------------------------------------- Expressions

Variable* Geometry::evaluateExpression(const std::string& name, VarLocation location) {
    if (!s_geometryInfo)
        return nullptr;
    const std::string domain = PointsOfGeometry::findHomeDomain(*this);
    // One text gives a scalar and three give a vector. With another number there is no definition,
    // and the name itself must be an expression, such as "Pressure * 2".
    std::vector<std::string> texts = s_geometryInfo->getVariableExpressions(name, domain);
    if (texts.size() != 1 && texts.size() != 3) {
        if (!s_geometryInfo->isExpression(name))
            return nullptr;
        texts = {name};
    }

    const ExpressionScope scope(domain);
    const std::map<std::string, UnitDimensions> ofDomains = PointsOfGeometry::findNamesOfDomains(*this, texts);
    std::optional<ExpressionProgram> program;
    try {
        program = ExpressionEvaluator::compile(texts, name, ofDomains);
    } catch (const expressions::error&) {
        // An unknown word is a variable that is missing here and gives null, as does a text that
        // compiles outside this domain. What remains is a real mistake in the expression, and its
        // error goes to the caller.
        if (texts[0] == name && isSingleWord(name) && ExpressionEvaluator::getExpressionsUsed(name).empty())
            return nullptr;
        if (isKnownElsewhere(texts, name))
            return nullptr;
        throw;
    }
    // Fetching the name would only lead back here, unless the domains know it.
    if (!ofDomains.contains(name) && isNothingButItself(name, *program))
        return nullptr;

    PointsOfGeometry points(*this, location);
    // Fetches what the program reads before any value is calculated, and stops at the first
    // variable that is missing.
    if (!std::ranges::all_of(program->variables(), [&](const std::string& used) { return points.fetch(used); }))
        return nullptr; // the domain lacks what it is made of, and so it lacks this
    const size_t size = points.size();
    if (texts.size() == 3) {
        // The three components share one vector and therefore one unit.
        if (!(program->dimensions(0) == program->dimensions(1) && program->dimensions(0) == program->dimensions(2)))
            throw expressions::error(UserMsg("The components of vector variable '%1' have different units.").arg(name));
        TripletYOLVector values(size);
        // The vectors are written as plain floats, three for each point, so 10 points take 30
        // values. This relies on a Triplet being exactly three floats without padding.
        ExpressionEvaluator::evaluate(*program, points, reinterpret_cast<float*>(values.data()));
        return makeSystemVariable(name, std::move(values), location, VarType::Expression);
    }
    FloatYOLVectorConcrete values(size);
    ExpressionEvaluator::evaluate(*program, points, values.data());
    return makeSystemVariable(name, std::move(values), location, VarType::Expression);
}

} // namespace yol
