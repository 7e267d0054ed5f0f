/*
 * Looks a parameter up in two stores: a list that runs parallel to the type's definition, and a
 * list of others with an index by name. The type's parameters are tried first throughout, and an
 * empty place among them means the default from the shared facets. Reading leaves such a place
 * empty, while getParam fills it. Lookups are noted with Reads, and setValueWithoutPending reports
 * changes there, after handing the old text to StepRecord.
 */
#include "yol/ZAQCore/DataZAQObject.h"

#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/ResultParameters.h"
#include "yol/ZAQCore/StepRecord.h"

namespace yol {

// Clearing first drops the old values; resizing alone would leave them at positions that now mean
// other parameters. The list must stay as long as the definition's, since both are accessed with
// one index.
void DataZAQObject::typeChanged() {
    declared_.clear();
    declared_.resize(getDefinition() ? getDefinition()->parameters.size() : 0);
}

// The position among the type's parameters, -1 for others.
static int declaredIndex(const DataZAQObject& object, const std::string& name) {
    return object.getDefinition() ? object.getDefinition()->indexOf(name) : -1;
}

const ParameterFacets* DataZAQObject::findFacets(const std::string& name) const {
    if (const int index = declaredIndex(*this, name); index >= 0)
        return getDefinition()->parameters[static_cast<std::size_t>(index)].get();
    // An indexed position is never a gap, because removal erases the index entry along with the
    // parameter.
    const auto other = otherIndex_.find(name);
    return other == otherIndex_.end() ? nullptr : &others_[other->second]->getFacets();
}

bool DataZAQObject::hasParam(const std::string& name) const {
    // Noted before the search, so asking for a parameter that is absent counts as a read too.
    if (Reads::areNoted())
        Reads::noteParameter(*this, name);
    return findFacets(name) != nullptr;
}

std::string DataZAQObject::getValue(const std::string& name) const {
    if (Reads::areNoted())
        Reads::noteParameter(*this, name);
    if (const int index = declaredIndex(*this, name); index >= 0) {
        const ParameterFacets& facets = *getDefinition()->parameters[static_cast<std::size_t>(index)];
        // A result parameter gets its value from a function, and only for an object in the
        // database; elsewhere its default stands in.
        if (const ResultParameters::Find find = ResultParameters::get(facets))
            return isInDatabase() ? find(*this, name) : facets.defaultValue;
        const auto& parameter = declared_[static_cast<std::size_t>(index)];
        return parameter ? parameter->getText() : facets.defaultValue;
    }
    const auto other = otherIndex_.find(name);
    // An unknown name gives an empty text, just like an empty value; hasParam tells them apart.
    return other == otherIndex_.end() ? std::string() : others_[other->second]->getText();
}

// Asking for a declared parameter gives it an object of its own, even if nothing is written. The
// pointer survives growth of the lists, but not the removal or replacement of the parameter, nor,
// for a declared one, a change of type.
ParamDefinition* DataZAQObject::getParam(const std::string& name) {
    if (const int index = declaredIndex(*this, name); index >= 0) {
        auto& parameter = declared_[static_cast<std::size_t>(index)];
        if (!parameter)
            parameter = std::make_unique<ParamDefinition>(getDefinition()->parameters[static_cast<std::size_t>(index)]);
        return parameter.get();
    }
    const auto other = otherIndex_.find(name);
    return other == otherIndex_.end() ? nullptr : others_[other->second].get();
}

ParamDefinition& DataZAQObject::getOrAddParameter(const std::string& name) {
    if (ParamDefinition* known = getParam(name))
        return *known;
    const auto common = TypeDefinitions::instance().findParameter(name);
    // Facets known from the common definitions are shared, unless the object's type is open; then
    // the parameter is a plain one in the group "Other".
    const bool isPlain = !common || (getDefinition() && getDefinition()->isOpen);
    auto* added = isPlain ? new ParamDefinition(name, "", "", "", "", "Other") : new ParamDefinition(common);
    added->setText(""); // a default is for objects that declare the parameter
    addParameter(added);
    return *added;
}

void DataZAQObject::setValueWithoutPending(const std::string& name, const std::string& value) {
    ParamDefinition& parameter = getOrAddParameter(name);
    const Reads::Fact fact = Reads::parameter(*this, name);
    // An equal value is reported as written but not as changed, and leaves no step record.
    if (parameter.getText() == value)
        return Reads::written(fact);
    // Must come before setText, as it needs the old text.
    StepRecord::valueWritten(*this, parameter.getFacets(), parameter.getText());
    parameter.setText(value);
    Reads::changed(fact);
    // Also reaches readers that depend on this name in whatever object.
    Reads::changed(Reads::named("parameter of any", name));
}

// The visitor must not add or remove parameters, since that can move the lists under the loops.
void DataZAQObject::visitParameters(const ParameterVisitor& visit) const {
    for (std::size_t i = 0; i < declared_.size(); ++i) {
        const ParameterFacets& facets = *getDefinition()->parameters[i];
        visit(facets, declared_[i] ? declared_[i]->getText() : facets.defaultValue);
    }
    for (const auto& parameter : others_)
        if (parameter)
            visit(parameter->getFacets(), parameter->getText());
}

void DataZAQObject::addParameter(ParamDefinition* parameter) {
    std::unique_ptr<ParamDefinition> owned(parameter);
    const std::string& name = parameter->getName();
    if (const int index = declaredIndex(*this, name); index >= 0) {
        declared_[static_cast<std::size_t>(index)] = std::move(owned);
        return;
    }
    // The position offered is that of the next append. If the name is known the offer is ignored,
    // and the new parameter takes the old one's place, which keeps the order.
    const auto [known, isNew] = otherIndex_.emplace(name, others_.size());
    if (isNew)
        others_.push_back(std::move(owned));
    else
        others_[known->second] = std::move(owned);
}

void DataZAQObject::removeParameter(const std::string& name) {
    if (const int index = declaredIndex(*this, name); index >= 0) {
        declared_[static_cast<std::size_t>(index)].reset();
        return;
    }
    const auto other = otherIndex_.find(name);
    if (other == otherIndex_.end())
        return;
    // Leaves a gap, so the positions of later parameters stay valid.
    others_[other->second].reset();
    otherIndex_.erase(other);
    // Of 40 places, 21 in use leave the gaps alone; at 20 they are closed.
    if (others_.size() < 32 || otherIndex_.size() > others_.size() / 2)
        return;
    std::erase(others_, nullptr); // gaps are closed only now and then, so that removing many stays cheap
    for (std::size_t i = 0; i < others_.size(); ++i)
        otherIndex_[others_[i]->getName()] = i;
}

// Makes separate copies, filed by name according to the target's type. Parameters still without an
// object are skipped, so the target keeps what it has for them.
void DataZAQObject::copyParameters(DataZAQObject& target) const {
    for (const auto* list : {&declared_, &others_})
        for (const auto& parameter : *list)
            if (parameter)
                target.addParameter(new ParamDefinition(*parameter));
}

} // namespace yol
