/*
 * Makes turbo and cylindrical variables on the vertices of a domain when they are asked for, and
 * puts them into the data store. A name found in the table of turbo variables is computed from the
 * mesh, if needed with the streamwise and span places of its vertices; other names are tried as
 * velocity components. Finding those places takes a search, so its two results are shared through
 * the store. Values for elements and the description of a velocity component are returned without
 * being stored here.
 */
#include "Corvane/src/turbo/TurboVariableGenerator.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/turbo/CTransformDB.h"
#include "Corvane/src/turbo/TurboVariables.h"
#include "Corvane/src/turbo/VelocityComponents.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "yol/ZAQCore/GenericZAQObject.h"

namespace yol {

namespace {

constexpr const char* streamwiseName = "Streamwise Location";
constexpr const char* spanName = "Span Normalized";

// Passes a failure on as null. Otherwise the store takes over the values, and the caller gets a
// pointer that it does not own.
Variable* keep(const std::string& name, const std::string& domain, std::unique_ptr<Variable> values) {
    return values ? VariableUtilities::storeGenerated(name, domain, std::move(values)) : nullptr;
}

// The vertices are searched once: the two variables that tell their places stay in the store for all the others.
TurboPlaces getPlaces(const std::string& domain, const Geometry& mesh) {
    DataStorage& store = *DataStorage::instance();
    // Both names must belong to the turbo table in this domain. Otherwise the stored values under
    // them cannot serve as places, and the search result is returned without being stored.
    const bool areOurs =
        TurboVariables::findEntry(streamwiseName, domain) && TurboVariables::findEntry(spanName, domain);
    const auto share = [&](FloatYOLVectorConcrete& list, const char* name) {
        const auto& stored = static_cast<const ScalarVariable&>(*store.getFundamentalVariable(name, domain));
        list.share(static_cast<const FloatYOLVectorConcrete&>(stored.getFloatValues()), 0, mesh.getVertices().size());
    };
    TurboPlaces places;
    if (!areOurs || !store.hasVariable(streamwiseName, domain) || !store.hasVariable(spanName, domain)) {
        places = CTransformDB::instance()->getCoordinates(domain)->find(mesh);
        if (!areOurs)
            return places;
        // Only what is missing is stored, so a variable that others may already use is not
        // replaced.
        for (auto [name, list] : {std::pair{streamwiseName, &places.streamwise}, {spanName, &places.span}})
            if (!store.hasVariable(name, domain))
                keep(name, domain, std::make_unique<ScalarVariable>(std::move(*list), VarType::System));
    }
    // Needed after a search too, because storing a list has moved it out of places.
    share(places.streamwise, streamwiseName);
    share(places.span, spanName);
    return places;
}

} // namespace

bool TurboVariableGenerator::canGenerateVariableInDomain(const std::string& name, const std::string& domain) const {
    const GenericZAQObject* object = DataStorage::instance()->getVariableObjectIn(domain, name);
    // A name without an object gives an empty type, which matches neither kind and yields false.
    const std::string type = object ? object->getValue("Turbo Variable Type") : "";
    return (type == "Turbo" || type == "Cylindrical") && !domain.empty() &&
           CTransformDB::instance()->isInitialized(domain, type == "Turbo" ? CTransform::ConversionType::Turbo
                                                                           : CTransform::ConversionType::Cylindrical);
}

Variable* TurboVariableGenerator::getVariable(const std::string& name, const std::string& domain) const {
    DataStorage& store = *DataStorage::instance();
    const Geometry* mesh = store.getGeometry(domain);
    if (!mesh)
        return nullptr;
    const TurboVariables::Entry* entry = TurboVariables::findEntry(name);
    if (!entry) {
        const std::optional<VelocityComponent> component = VelocityComponent::find(name, domain);
        return component ? keep(name, domain, component->makeValues(domain)) : nullptr;
    }
    // Cylindrical variables do without places, which spares them the search.
    const TurboPlaces places = entry->isCylindrical ? TurboPlaces() : getPlaces(domain, *mesh);
    // Has to follow getPlaces(), which may just have stored the very variable asked for, such as
    // the streamwise location.
    if (store.hasVariable(name, domain))
        return store.getFundamentalVariable(name, domain);
    return keep(name, domain, TurboVariables::makeValues(*entry, domain, *mesh, places.streamwise, places.span));
}

// The caller owns the result; null means that the name is no velocity component here.
std::unique_ptr<Variable> TurboVariableGenerator::makeInElements(const std::string& name,
                                                                 const std::string& domain) const {
    const std::optional<VelocityComponent> component = VelocityComponent::find(name, domain);
    return component ? component->makeInElements(domain) : nullptr;
}

std::optional<OfVelocity> TurboVariableGenerator::findOfVelocity(const std::string& name,
                                                                 const std::string& domain) const {
    const std::optional<VelocityComponent> component = VelocityComponent::find(name, domain);
    return component ? component->findOfVelocity(domain) : std::nullopt;
}

} // namespace yol
