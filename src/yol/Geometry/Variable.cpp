/*
 * Finds and changes the values of a variable, which lie in a store that a vector and its
 * components share, so that a write through one shows in the others. A request names a kind, a
 * location and a set: resolve and typeToRead pick the kind that answers a reader, typeToWrite the
 * one that a writer fills, and the store hands out the list. Writing stamps the store with a new
 * revision, and kept summaries count only while that number stands. A scalar either owns lists of
 * floats or looks at one component of a vector's triplets.
 */
#include "Variable.h"

#include "VariableStore.h"
#include "yol/Error/UserMsg.h"

#include <atomic>

namespace yol {
namespace {

// Means a whole location instead of one named set. VariableValues::list and the default of
// Description spell the word out themselves, so all three must stay alike.
const std::string all = "All";

// getVarTypeName uses the number of a VarType as index, so the order here must follow that
// enumeration.
constexpr const char* typeNames[] = {"Conservative", "Hybrid", "Expression", "Local", "System", "Current"};

// Counts up before it returns: the first number is 1, and 0 stays free for "none yet" in a new
// store or summary. Being atomic, it gives no number to two threads.
uint64_t newRevision() {
    static std::atomic<uint64_t> last{0};
    return ++last;
}

bool isOfItsOwn(VarType type) {
    return type == VarType::Expression || type == VarType::Local || type == VarType::System;
}

} // namespace

Variable::Variable(std::shared_ptr<VariableStore> store, VarType type, VarLocation location)
    : store_(std::move(store)), globalType_(type), location_(location) {
    // A component comes with its vector's store, which has a number already. A new one would void
    // the vector's summaries though no value changed.
    if (store_->revision == 0)
        store_->revision = newRevision();
}

Variable::~Variable() = default;

uint64_t Variable::getRevision() const {
    return store_->revision;
}

VarType Variable::getGlobalType() const {
    return globalType_;
}

void Variable::setGlobalType(VarType type) {
    if (globalType_ != type) {
        globalType_ = type;
        // No value changes, but "Current" may now stand for other ones, and whoever compares
        // revisions has to notice.
        store_->revision = newRevision();
    }
}

// With Conservative values alone, a request for Hybrid gives Conservative. With Hybrid alone, one
// for Conservative gives Current, that is, nothing. With Expression alone, both give Expression.
VarType Variable::resolve(VarType type) const {
    // A kind counts as present once it has an entry in the store, even if its lists are empty.
    const std::set<VarType> present = store_->types();
    if (type == VarType::Current)
        type = globalType_;
    if (present.contains(type))
        return type;
    if (type == VarType::Hybrid && present.contains(VarType::Conservative))
        return VarType::Conservative;
    if (type != VarType::Current)
        return present.size() == 1 && isOfItsOwn(*present.begin()) ? *present.begin() : VarType::Current;
    // Reached only when the global type is Current too, as in a component made before its vector
    // was first written. The order of the candidates decides.
    for (const VarType candidate :
         {VarType::Conservative, VarType::Hybrid, VarType::System, VarType::Local, VarType::Expression})
        if (present.contains(candidate))
            return candidate;
    return VarType::Current;
}

VarType Variable::typeToRead(VarType type) const {
    const VarType found = resolve(type);
    if (found == VarType::Current)
        throw data::notFound(UserMsg("Variable '%1' has no '%2' values.").arg(name_).arg(getVarTypeName(type)));
    return found;
}

// A named kind is taken literally: writing Hybrid beside Conservative values creates Hybrid. Only
// Current looks for a kind that exists, then takes the global type, and in an empty variable
// without one, Conservative.
VarType Variable::typeToWrite(VarType type) {
    if (type == VarType::Current)
        type = resolve(type);
    if (type == VarType::Current)
        type = globalType_ == VarType::Current ? VarType::Conservative : globalType_;
    if (globalType_ == VarType::Current)
        globalType_ = type;
    // The number changes when a list is handed out, not when it is filled. Finish writing before
    // asking for a minimum or sum, or ask for the list again before writing more.
    store_->revision = newRevision();
    return type;
}

bool Variable::isUndef(VarType type) const {
    // A named kind isn't resolved here, so Hybrid is undefined when absent, even where reading it
    // would give the Conservative values.
    return store_->isUndefined(type == VarType::Current ? resolve(type) : type);
}

void Variable::makeUndef(VarType type, size_t count) {
    store_->markUndefined(typeToWrite(type), count);
}

ValueSummary Variable::summary(VarType type, VarLocation location) const {
    const VarType found = resolve(type);
    if (found == VarType::Current)
        return {};
    // A new entry has revision 0, which no store of a variable has, so it is computed at once. The
    // key is the resolved kind; requests that end at the same kind share one entry.
    Summary& kept = summaries_[{found, location}];
    if (kept.revision != store_->revision) {
        kept.values = summariseValues(found, location);
        // Set after the values, so that a summary that throws is tried again next time.
        kept.revision = store_->revision;
    }
    return kept.values;
}

float Variable::getMin(VarType type, VarLocation location) const {
    return summary(type, location).min;
}

float Variable::getMax(VarType type, VarLocation location) const {
    return summary(type, location).max;
}

float Variable::getSum(VarType type, VarLocation location) const {
    return summary(type, location).sum;
}

size_t Variable::getSize(VarType type, VarLocation location) const {
    const VarType found = resolve(type);
    // Vertex values that are only marked undefined are counted without being made.
    return found == VarType::Current ? 0 : store_->size(found, location);
}

std::set<VarType> Variable::getAllTypes(VarLocation location) const {
    return store_->types(location);
}

std::vector<std::string> Variable::getElementSetNames() const {
    return store_->setNames(VarLocation::Element);
}

std::vector<std::string> Variable::getFaceSetNames() const {
    return store_->setNames(VarLocation::Face);
}

std::vector<Variable::Description> Variable::getLists() const {
    std::vector<Description> lists;
    const auto add = [&](VarLocation location, const std::vector<std::string>& sets) {
        // Set names are gathered over all kinds, so each kind is paired with each name. With set A
        // in one kind and B in another, four descriptions result, two of them for lists that read
        // as empty.
        for (const VarType type : getAllTypes(location))
            for (const std::string& set : sets)
                lists.push_back({type, location, set});
    };
    add(VarLocation::Vertex, {all});
    add(VarLocation::Element, getElementSetNames());
    add(VarLocation::Face, getFaceSetNames());
    return lists;
}

VarType Variable::getVarType(const std::string& name) {
    for (const VarType type : {VarType::Conservative, VarType::Hybrid})
        if (name == getVarTypeName(type))
            return type;
    return VarType::Current;
}

std::string Variable::getVarTypeName(VarType type) {
    return typeNames[static_cast<int>(type)];
}

// ---------------------------------------------------------------------------------------------------- VectorVariable

VectorVariable::VectorVariable(VarType type, VarLocation location)
    : Variable(std::make_shared<VariableValues<TripletYOLVector>>(), type, location) {}

VectorVariable::VectorVariable(TripletYOLVector values, VarType type, VarLocation location)
    : VectorVariable(type, location) {
    setTripletValues(std::move(values), {type, location, all});
}

// The cast holds because the constructors and clone give a vector no other store. The result is
// writable even for readers, since the store may have to make or join a list before it can return
// it.
VariableValues<TripletYOLVector>& VectorVariable::values() const {
    return static_cast<VariableValues<TripletYOLVector>&>(*store_);
}

std::unique_ptr<Variable> VectorVariable::clone() const {
    auto copy = std::make_unique<VectorVariable>(*this);
    // The copy constructor above shares the store, so until this line a write to the clone would
    // reach the original.
    copy->store_ = std::make_shared<VariableValues<TripletYOLVector>>(values());
    // The copied store brings the old number along. A new one tells the two apart and voids the
    // summaries copied with the variable.
    copy->store_->revision = newRevision();
    return copy;
}

const TripletYOLVector& VectorVariable::getTripletValues(const Description& which) const {
    // A named set that is absent gives an empty list, while an absent kind throws for "All". Any
    // location other than Face is looked up among the elements here.
    if (which.set != all)
        return which.location == VarLocation::Face ? getFaceValues(which.set, which.type)
                                                   : getElementValues(which.set, which.type);
    return values().list(typeToRead(which.type), which.location, all);
}

const TripletYOLVector& VectorVariable::getElementValues(const std::string& set, VarType type) const {
    static const TripletYOLVector none;
    const TripletYOLVector* found = values().findSet(resolve(type), VarLocation::Element, set);
    return found ? *found : none;
}

const TripletYOLVector& VectorVariable::getFaceValues(const std::string& set, VarType type) const {
    static const TripletYOLVector none;
    const TripletYOLVector* found = values().findSet(resolve(type), VarLocation::Face, set);
    return found ? *found : none;
}

TripletYOLVector& VectorVariable::editTripletValues(const Description& which) {
    return values().list(typeToWrite(which.type), which.location, which.set);
}

TripletYOLVector& VectorVariable::editFaceValues(const std::string& set, VarType type) {
    return editTripletValues({type, VarLocation::Face, set});
}

void VectorVariable::setTripletValues(TripletYOLVector newValues, const Description& which) {
    editTripletValues(which) = std::move(newValues);
}

void VectorVariable::editAll(const std::function<void(TripletYOLVector&)>& change) {
    // Goes past typeToWrite, for it touches all kinds and must not choose a global type; hence the
    // revision of its own below. Undefined vertex values not made yet are passed over.
    values().forEachList(change);
    store_->revision = newRevision();
}

TripletYOLVector& VectorVariable::getCopyOfValues(VarType from, VarType to) {
    // The source comes first: if it is absent, this throws before the global type or the revision
    // changes.
    const VarType source = typeToRead(from), target = typeToWrite(to);
    // From Hybrid to Conservative with only Conservative present, both are the same kind and
    // nothing is copied. Otherwise the target's face and element values are replaced too, not just
    // those at the vertices.
    if (source != target)
        values().copyKind(source, target);
    return values().list(target, VarLocation::Vertex, all);
}

ValueSummary VectorVariable::summariseValues(VarType type, VarLocation location) const {
    // The kind was resolved by summary, so asking for the list can't create a new kind.
    return summariseLengths(values().list(type, location, all));
}

// ---------------------------------------------------------------------------------------------------- ScalarVariable

ScalarVariable::ScalarVariable(VarType type, VarLocation location)
    : Variable(std::make_shared<VariableValues<FloatYOLVectorConcrete>>(), type, location) {}

ScalarVariable::ScalarVariable(FloatYOLVectorConcrete values, VarType type, VarLocation location)
    : ScalarVariable(type, location) {
    setFloatValues(std::move(values), {type, location, all});
}

// Global type, location, domain and timestep are taken over once and don't follow the vector
// later. The name stays empty until setName; only vectorName_ is filled.
ScalarVariable::ScalarVariable(const VectorVariable& vector, int component)
    : Variable(vector.store_, vector.getGlobalType(), vector.getLocation()), component_(component),
      vectorName_(vector.getName()) {
    if (component < 0 || component > 2) // it would pass for a scalar with values of its own
        throw data::invalid(
            UserMsg("The Component Index of a part of '%1' is 1, 2 or 3, not %2.").arg(vectorName_).arg(component + 1));
    setDomain(vector.getDomain());
    setTimestep(vector.getTimestep());
}

ScalarVariable::ScalarVariable(const TripletYOLVector& list, int component)
    : Variable(std::make_shared<VariableValues<TripletYOLVector>>(), VarType::System, VarLocation::Vertex),
      component_(component) {
    // The only kind is System, so requests for Conservative or Hybrid are answered with it as
    // well.
    vectorValues().list(typeToWrite(VarType::System), VarLocation::Vertex, all).share(list, 0, list.size());
}

VariableValues<FloatYOLVectorConcrete>& ScalarVariable::values() const {
    // Throws std::bad_cast for a component, whose store holds triplets. Ask isComponent() first,
    // and use vectorValues() only when it is true.
    return dynamic_cast<VariableValues<FloatYOLVectorConcrete>&>(*store_);
}

VariableValues<TripletYOLVector>& ScalarVariable::vectorValues() const {
    return static_cast<VariableValues<TripletYOLVector>&>(*store_);
}

std::unique_ptr<Variable> ScalarVariable::clone() const {
    auto copy = std::make_unique<ScalarVariable>(getGlobalType(), getLocation());
    copy->setName(getName());
    copy->setDomain(getDomain());
    copy->setTimestep(getTimestep());
    if (!isComponent()) {
        // Keeps the number that the new variable drew, because the copied store carries that of
        // the original.
        const uint64_t revision = copy->getRevision();
        copy->store_ = std::make_shared<VariableValues<FloatYOLVectorConcrete>>(values());
        copy->store_->revision = revision;
        return copy;
    }
    // Copying the store would take all three components along, so each list is drawn out as
    // floats. The copy has component_ -1 and therefore accepts them.
    for (const Description& list : getLists())
        copy->setFloatValues(FloatYOLVectorConcrete(getFloatValues(list)), list);
    return copy;
}

// The view is made anew each time, because the list below may have moved.
FloatYOLVector& ScalarVariable::view(const TripletYOLVector& list, const Description& which) const {
    const auto key = std::tuple(which.type, which.location, which.set);
    // The map keeps its entries in place, so views of other lists stay valid, and an earlier
    // reference for this key sees the renewed view. Callers pass the resolved kind, never Current,
    // lest one list get two views.
    return views_.insert_or_assign(key, FloatYOLVectorComponent(list, component_)).first->second;
}

const FloatYOLVector& ScalarVariable::getFloatValues(const Description& which) const {
    if (which.set != all)
        return which.location == VarLocation::Face ? getFaceValues(which.set, which.type)
                                                   : getElementValues(which.set, which.type);
    const VarType type = typeToRead(which.type);
    if (isComponent())
        return view(vectorValues().list(type, which.location, all), {type, which.location, all});
    return values().list(type, which.location, all);
}

const FloatYOLVector& ScalarVariable::getElementValues(const std::string& set, VarType type) const {
    return findSet({resolve(type), VarLocation::Element, set});
}

const FloatYOLVector& ScalarVariable::getFaceValues(const std::string& set, VarType type) const {
    return findSet({resolve(type), VarLocation::Face, set});
}

const FloatYOLVector& ScalarVariable::findSet(const Description& which) const {
    static const FloatYOLVectorConcrete none;
    if (isComponent()) {
        const TripletYOLVector* found = vectorValues().findSet(which.type, which.location, which.set);
        // The cast gives both branches one type, so that a reference comes out and not a copy.
        return found ? static_cast<const FloatYOLVector&>(view(*found, which)) : none;
    }
    const FloatYOLVectorConcrete* found = values().findSet(which.type, which.location, which.set);
    return found ? *found : none;
}

FloatYOLVector& ScalarVariable::editFloatValues(const Description& which) {
    // For a component this stamps the shared store, so the vector and its other components renew
    // their summaries too, but only this component's own global type can change.
    const VarType type = typeToWrite(which.type);
    if (isComponent())
        return view(vectorValues().list(type, which.location, which.set), {type, which.location, which.set});
    return values().list(type, which.location, which.set);
}

FloatYOLVector& ScalarVariable::editFaceValues(const std::string& set, VarType type) {
    return editFloatValues({type, VarLocation::Face, set});
}

void ScalarVariable::setFloatValues(FloatYOLVectorConcrete newValues, const Description& which) {
    // A list of floats can't take the place of triplets. Change a component through
    // editFloatValues.
    if (isComponent())
        throw internal::error("The values of a component belong to its vector.");
    values().list(typeToWrite(which.type), which.location, which.set) = std::move(newValues);
}

FloatYOLVector& ScalarVariable::getCopyOfValues(VarType from, VarType to) {
    const VarType source = typeToRead(from), target = typeToWrite(to);
    // For a component the whole triplets are copied, so the other two components of the target
    // kind are overwritten as well.
    if (source != target)
        isComponent() ? vectorValues().copyKind(source, target) : values().copyKind(source, target);
    return editFloatValues({target, VarLocation::Vertex, all});
}

ValueSummary ScalarVariable::summariseValues(VarType type, VarLocation location) const {
    // Going through getFloatValues serves owned values and components alike.
    return summarise(getFloatValues({type, location, all}));
}

} // namespace yol
